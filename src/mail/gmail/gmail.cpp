/*
 * Reads and sends mail through Gmail's REST interface, with one API client for each account, made
 * in the constructor and looked up in Ask. A search takes two steps, because a listing yields only
 * ids: List finds them, FetchEach loads the messages, and Read turns the JSON into a Message that
 * knows its account. Drafts are kept out of searches and threads. Send and Draft go through Hand
 * instead of Ask, so that a mail already accepted is not reported as failed.
 */
#include "mail/gmail/gmail.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/each_of.h"
#include "base/hash.h"
#include "base/http/url.h"
#include "base/text.h"
#include "mail/gmail/message.h"

namespace kesp::mail {
namespace {

using http::EncodeSegment;

constexpr char kUrl[] = "https://gmail.googleapis.com/gmail/v1/";
// Handed to EachOf for listings and for messages alike, to bound how many requests run side by
// side.
constexpr size_t kAtOnce = 4;
constexpr size_t kUsualLimit = 10;
constexpr char kDraft[] = "DRAFT";
// Asks for headers and the parsed body parts, which Read needs; a listing has neither.
const http::Parameter kWhole = {"format", "full"};

google::Api::Options ApiOptions(const google::Account& account, Duration limit) {
  google::Api::Options api = {
      .url = account.base_url.empty() ? kUrl : account.base_url,
      .tokens = google::TokensOf(account),
      .service = "the mailbox",
      .failed = Failed,
  };
  // A limit of zero or less leaves the default of google::Api in force.
  if (limit > Duration()) api.limit = limit;
  return api;
}

// Gmail takes the finished mail as base64url text. Without a thread the field is left out, and the
// mail starts a new conversation.
json::Object RawMail(std::string_view raw, const std::string& thread) {
  json::Object mail = {{"raw", Base64Url(raw)}};
  if (!thread.empty()) mail.Set("threadId", thread);
  return mail;
}

// The two values differ for drafts, where the id is the draft's own and the thread stands in the
// nested message. When Hand returns null, the id stays empty and the thread is the one the caller
// asked for.
Sent SentOf(const json::Value& answer, const json::Value& message, const std::string& thread) {
  const std::string& joined = message["threadId"].TextOrEmpty();
  return {.id = answer["id"].TextOrEmpty(), .thread = joined.empty() ? thread : joined};
}

}  // namespace

Gmail::Gmail(Options options) : newsletter_senders_(std::move(options.newsletter_senders)), zone_(options.zone) {
  for (const auto& [id, account] : options.accounts) apis_.try_emplace(id, ApiOptions(account, options.limit));
}

Result<Found> Gmail::Search(const Context& ctx, const std::string& account, const Query& query, size_t limit) {
  const json::Value list = TRY(List(ctx, account, query, limit));
  std::vector<std::string> ids;
  for (const json::Value& item : list["messages"].ListOrEmpty()) ids.push_back(item["id"].TextOrEmpty());
  std::vector<Message> messages = TRY(FetchEach(ctx, account, ids));
  const int64_t* estimate = list["resultSizeEstimate"].Int();
  // Gmail's figure is an estimate and may be too low or absent, so the total is at least what was
  // loaded: an estimate of 3 with 5 messages gives 5.
  const int64_t all = std::max<int64_t>(estimate != nullptr ? *estimate : 0, std::ssize(messages));
  // Listed ids without a message in the result: 10 listed and 8 loaded make 2. Must be counted
  // before messages is moved from in the next statement.
  const size_t gone = ids.size() - messages.size();
  return Found{.messages = std::move(messages), .estimate = all, .gone = gone};
}

// The limit holds for each query, so three queries with a limit of 10 can bring up to 30 mails. A
// mail found by several queries is loaded once, at the place where it first turned up.
Result<std::vector<Message>> Gmail::SearchAll(const Context& ctx, const std::string& account,
                                              const std::vector<Query>& queries, size_t limit) {
  std::vector<std::string> ids;
  const auto list = [&](const Context& life, size_t place) { return List(life, account, queries[place], limit); };
  for (Result<json::Value>& listed : EachOf<json::Value>(ctx, queries.size(), kAtOnce, list)) {
    // One failed listing fails the whole search, rather than passing off a partial result as
    // complete.
    const json::Value found = TRY(std::move(listed));
    for (const json::Value& item : found["messages"].ListOrEmpty()) {
      if (!Contains(ids, item["id"].TextOrEmpty())) ids.push_back(item["id"].TextOrEmpty());
    }
  }
  return FetchEach(ctx, account, ids);
}

Result<json::Value> Gmail::List(const Context& ctx, const std::string& account, const Query& query,
                                size_t limit) const {
  // Leaving out drafts in the query keeps them from using up the limit: "from:lena" becomes
  // "from:lena -in:drafts". A query without words still needs that part, and a limit of 0 means
  // kUsualLimit.
  const std::string words = GmailSearch(query);
  return Ask(ctx, account,
             {.path = "users/me/messages",
              .query = {{"maxResults", std::to_string(limit > 0 ? limit : kUsualLimit)},
                        {"q", words.empty() ? "-in:drafts" : words + " -in:drafts"}}});
}

Result<std::vector<Message>> Gmail::FetchEach(const Context& ctx, const std::string& account,
                                              const std::vector<std::string>& ids) const {
  const auto fetch = [&](const Context& life, size_t place) -> Result<Message> {
    // Encoded, so that no character of an id can be read as part of the path.
    const std::string path = "users/me/messages/" + EncodeSegment(ids[place]);
    const json::Value message = TRY(Ask(life, account, {.path = path, .query = {kWhole}}));
    return Read(account, message);
  };
  std::vector<Message> messages;
  for (Result<Message>& message : EachOf<Message>(ctx, ids.size(), kAtOnce, fetch)) {
    // Has to come before the general check: a single deleted mail must not fail the rest, while
    // any other error does. The result may therefore be shorter than ids, and places in the two do
    // not correspond.
    if (!message && capability::FailureKind(message.error()) == "not_found") continue;  // deleted since it was listed
    if (!message) return std::move(message).error();
    if (!message->HasLabel(kDraft)) messages.push_back(*std::move(message));
  }
  return messages;
}

// Gmail returns a thread with its messages in full, so one request is enough and FetchEach is not
// needed.
Result<std::vector<Message>> Gmail::Thread(const Context& ctx, const std::string& account, const std::string& thread) {
  const json::Value answer =
      TRY(Ask(ctx, account, {.path = "users/me/threads/" + EncodeSegment(thread), .query = {kWhole}}));
  std::vector<Message> messages;
  for (const json::Value& item : answer["messages"].ListOrEmpty()) {
    Message message = Read(account, item);
    if (!message.HasLabel(kDraft)) messages.push_back(std::move(message));
  }
  // A thread that holds nothing but drafts counts as missing, too.
  if (messages.empty()) return Failed("not_found", "no such thread", true);
  return messages;
}

Result<std::string> Gmail::Fetch(const Context& ctx, const std::string& account, const std::string& message,
                                 const Attachment& attachment) {
  // An empty id would leave a gap in the path and address something else, so it is refused before
  // a request is made.
  if (message.empty() || attachment.id.empty()) return Failed("not_found", "no attachment id", true);
  const json::Value answer = TRY(Ask(
      ctx, account,
      {.path = Format("users/me/messages/{}/attachments/{}", EncodeSegment(message), EncodeSegment(attachment.id))}));
  std::optional<std::string> bytes = FromBase64(answer["data"].TextOrEmpty());
  if (!bytes) return Failed("unavailable", "attachment not decodable");
  return *std::move(bytes);
}

Result<Sender> Gmail::SenderOf(const Context& ctx, const std::string& account) {
  const json::Value answer = TRY(Ask(ctx, account, {.path = "users/me/settings/sendAs"}));
  const json::Array& senders = answer["sendAs"].ListOrEmpty();
  if (senders.empty()) return Failed("not_found", "no send-as identity", true);
  // The primary address wins even when another is marked as default; among equals the first one
  // listed is taken. A missing field does not equal true and so counts as not set.
  const auto rank = [](const json::Value& sender) {
    return sender["isPrimary"] == true ? 0 : sender["isDefault"] == true ? 1 : 2;
  };
  // Refers into answer, which lives until the return. The check above guarantees that there is an
  // element to point to.
  const json::Value& usual = *std::ranges::min_element(senders, {}, rank);
  return Sender{.email = usual["sendAsEmail"].TextOrEmpty(),
                .name = usual["displayName"].TextOrEmpty(),
                .signature_html = usual["signature"].TextOrEmpty()};
}

Result<Sent> Gmail::Send(const Context& ctx, const std::string& account, const std::string& raw,
                         const std::string& thread) {
  const json::Value answer =
      TRY(Hand(ctx, account, {.method = "POST", .path = "users/me/messages/send", .body = RawMail(raw, thread)}));
  return SentOf(answer, answer, thread);
}

Result<Sent> Gmail::Draft(const Context& ctx, const std::string& account, const std::string& raw,
                          const std::string& thread) {
  const json::Value answer =
      TRY(Hand(ctx, account,
               {.method = "POST", .path = "users/me/drafts", .body = json::Object{{"message", RawMail(raw, thread)}}}));
  // The id of a draft is not the id of its message, so the two are read from different levels of
  // the answer.
  Sent draft = SentOf(answer, answer["message"], thread);
  draft.draft = true;
  return draft;
}

Result<> Gmail::MarkRead(const Context& ctx, const std::string& account, const std::vector<std::string>& messages) {
  // With nothing to mark no request is made, and an unknown account goes unnoticed.
  if (messages.empty()) return {};
  json::Object body = {{"ids", json::Array(messages.begin(), messages.end())},
                       {"removeLabelIds", json::Array{"UNREAD"}}};
  // On success Gmail answers this call with an empty body, so no JSON is expected.
  TRY(Ask(ctx, account,
          {.method = "POST", .path = "users/me/messages/batchModify", .body = std::move(body), .answered = false}));
  return {};
}

Result<json::Value> Gmail::Ask(const Context& ctx, const std::string& account, const google::Api::Call& call) const {
  const auto api = apis_.find(account);
  if (api == apis_.end()) return Failed("no_account", "no such account", true);
  return api->second.Ask(ctx, call);
}

// For what the mailbox takes: it has done so, too, when only its answer got lost. Null then.
Result<json::Value> Gmail::Hand(const Context& ctx, const std::string& account, const google::Api::Call& call) const {
  Result<json::Value> answer = Ask(ctx, account, call);
  const auto* failure = answer ? nullptr : answer.error().As<capability::Failure>();
  // A 2xx status with an error means that the request was accepted but its answer could not be
  // used. Passing the error on would invite the caller to send the same mail twice. A failure with
  // status 503, or one without a status in this range, is returned as it is.
  if (failure != nullptr && failure->status >= 200 && failure->status < 300) return json::Value();
  return answer;
}

Message Gmail::Read(const std::string& account, const json::Value& message) const {
  Message read = ReadMessage(message, zone_, newsletter_senders_);
  // ReadMessage is not told the account, so it is set here; a Message obtained without Read would
  // lack it.
  read.account = account;
  return read;
}

}  // namespace kesp::mail
