// A small Gmail on the loopback for tests.
#pragma once

#include <algorithm>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/hash.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/text.h"
#include "base/time.h"
#include "google/api.h"
#include "google/login_for_tests.h"

namespace kesp::mail {

// Requests arrive in the handler of `service_`, pass the login check and are answered from
// `messages_`, under the same lock that Add and Taken use. What a client sends or changes goes
// into the same list, so later searches see it.
class TestGmail final {
 public:
  google::TestLogin& login() { return login_; }
  // Tests plant failures and count requests through this.
  http::TestService& service() { return service_; }

  // An account that may use it.
  google::Account account() const { return login_.account(service_.url() + "/gmail/v1"); }

  // Puts a message there as it stands, in front of those that came before.
  void Add(json::Object message) {
    const std::unique_lock lock(mutex_);
    messages_.insert(messages_.begin(), std::move(message));
  }

  // The part of a message that holds this text. Gmail keeps the type as it was sent, and gives the text as UTF-8.
  static json::Object Part(std::string_view type, std::string_view text) {
    // "text/plain; charset=UTF-8" becomes "text/plain" here, while the header below keeps it
    // whole. Without a semicolon find gives npos and the type stays as it is.
    return {{"mimeType", type.substr(0, type.find(';'))},
            {"headers", json::Array{json::Object{{"name", "Content-Type"}, {"value", type}}}},
            {"body", json::Object{{"data", Base64Url(text)}}}};
  }

  // The mails that it took, sent and drafts alike, as they came.
  std::vector<std::string> Taken() const {
    // Gives a copy, as the service may take another mail once the lock is released.
    const std::unique_lock lock(mutex_);
    return taken_;
  }

 private:
  static http::Response Show(json::Object answer) { return {.body = json::Write(json::Value(std::move(answer)))}; }

  static bool HasLabel(const json::Object& message, std::string_view label) {
    return Contains(message["labelIds"].ListOrEmpty(), json::Value(label));
  }

  // Picks the answer by method and path. The helpers called from here touch the messages without
  // locking, since the lock is already held.
  http::Response Answer(const http::Request& request) {
    if (!login_.Admits(request)) return google::Refuse(401, "Invalid Credentials");
    const std::unique_lock lock(mutex_);
    const std::string_view url = request.url;
    const std::vector<std::string_view> path = text::Split(url.substr(0, url.find('?')), "/");
    // The path starts with a slash, so piece 0 is empty, "messages" is piece 5 and the ID piece 6.
    // Shorter paths give empty names instead of reading past the end.
    const std::string_view kind = path.size() > 5 ? path[5] : "";  // "/gmail/v1/users/me/messages/ID"
    const std::string_view id = path.size() > 6 ? path[6] : "";
    // Goes before the checks of the kind, so a POST always ends in Change.
    if (request.method == "POST") return Change(kind, id, json::Parse(request.body).value());
    if (kind == "settings") return Senders();
    if (kind == "threads") return Thread(id);
    if (kind != "messages") return google::Refuse(404, "");
    if (id.empty()) return List(request);
    const auto message = std::ranges::find(messages_, json::Value(id), [](const auto& one) { return one["id"]; });
    if (message == messages_.end()) return google::Refuse(404, "Requested entity was not found.");
    // Anything behind the ID is taken for a request for an attachment. Its id, the last piece,
    // comes back as the content, so that a test can tell which one was fetched.
    return path.size() > 7 ? Show({{"size", 3}, {"data", Base64Url(path.back())}}) : Show(*message);
  }

  // Drafts and sent mails are both kept by Take and differ in their label and in the shape of the
  // answer. Any other POST is taken as a removal of labels.
  http::Response Change(std::string_view kind, std::string_view id, const json::Value& body) {
    if (kind == "drafts") return Show({{"id", "draft"}, {"message", Take(body["message"], "DRAFT")}});
    if (id == "send") return Show(Take(body, "SENT"));
    for (json::Object& message : messages_) {
      if (!Contains(body["ids"].ListOrEmpty(), message["id"])) continue;
      json::Array left;
      for (const json::Value& label : message["labelIds"].ListOrEmpty()) {
        // Builds the list of labels that stay: ["INBOX","UNREAD"] without "UNREAD" leaves
        // ["INBOX"]. Messages whose id isn't named are skipped above.
        if (!Contains(body["removeLabelIds"].ListOrEmpty(), label)) left.push_back(label);
      }
      message.Set("labelIds", std::move(left));
    }
    return {.status = 204};
  }

  // The default and the primary address differ on purpose of the data: a client that picks by the
  // wrong mark gets the one without a name or signature.
  static http::Response Senders() {
    return Show({{"sendAs", json::Array{json::Object{{"sendAsEmail", "chor@post.example"}, {"isDefault", true}},
                                        json::Object{{"sendAsEmail", "alex@post.example"},
                                                     {"displayName", "Alex Sommer"},
                                                     {"signature", "<b>Alex</b>"},
                                                     {"isPrimary", true}}}}});
  }

  http::Response Thread(std::string_view id) const {
    json::Array messages;
    for (const json::Object& message : messages_) {
      // Inserting in front turns the stored order around, so a thread runs from oldest to newest.
      if (message["threadId"] == id) messages.insert(messages.begin(), message);
    }
    return messages.empty() ? google::Refuse(404, "") : Show({{"messages", std::move(messages)}});
  }

  // Whether the message fits one word of a search; a word without an operator stands in its preview.
  static bool Fits(const json::Object& message, std::string_view word) {
    // The "0" in front makes a missing date read as 0, where stoll would throw on an empty text.
    // Milliseconds become seconds, the unit that `moment` reads from the search.
    const auto date = [&message] { return std::stoll("0" + message["internalDate"].TextOrEmpty()) / 1000; };
    const auto moment = [word] { return std::stoll(std::string(word.substr(word.find(':') + 1))); };
    if (word == "-in:drafts") return !HasLabel(message, "DRAFT");
    if (word == "in:inbox") return HasLabel(message, "INBOX");
    if (word == "in:sent") return HasLabel(message, "SENT");
    if (word == "is:unread") return HasLabel(message, "UNREAD");
    // The moment itself belongs to "after:" and not to "before:", so two searches that meet at one
    // moment share no mail.
    if (word.starts_with("after:")) return date() >= moment();
    if (word.starts_with("before:")) return date() < moment();
    if (word.starts_with("newer_than:")) return true;      // the days of tests are not those of the clock
    if (word == "OR" || word.ends_with(')')) return true;  // of a group its first word counts
    if (word.starts_with("from:")) {
      // Takes what follows the last colon or bracket, so "from:anna" and "from:(anna" both give
      // "anna".
      const std::string_view name = word.substr(word.find_last_of(":(") + 1);
      // Looks through the text of all headers without regard to case, so a name in To or Cc fits
      // as well.
      return text::Lower(json::Write(message["payload"]["headers"])).contains(text::Lower(name));
    }
    // In "(Plan OR Karte)" this leaves "Plan" to be looked up, while "OR" and "Karte)" have
    // already passed above.
    if (word.starts_with('(')) word.remove_prefix(1);
    return message["snippet"].TextOrEmpty().contains(word);
  }

  http::Response List(const http::Request& request) const {
    const std::string search = http::ParameterOf(request, "q");
    // The request must carry maxResults, as stoul throws on an empty text.
    const size_t most = std::stoul(http::ParameterOf(request, "maxResults"));
    json::Array ids;
    for (const json::Object& message : messages_) {
      const auto fits = [&message](std::string_view word) { return Fits(message, word); };
      // Every word has to fit, and a search without words fits every message. The newest come
      // first, up to the limit.
      if (ids.size() < most && std::ranges::all_of(text::Words(search), fits)) {
        // Only the ids are given, so a client has to fetch each message with a request of its own.
        ids.push_back(json::Object{{"id", message["id"]}, {"threadId", message["threadId"]}});
      }
    }
    // Has no "messages" field at all, so a client must cope with its absence.
    if (ids.empty()) return Show({{"resultSizeEstimate", 0}});
    // A fixed number unlike the length of the list, so that a test can tell the estimate from a
    // count.
    return Show({{"messages", std::move(ids)}, {"resultSizeEstimate", 201}});
  }

  // Keeps the mail, to be found from now on.
  json::Object Take(const json::Value& mail, std::string_view label) {
    // A mail that is no Base64 fails the request here, before anything is kept.
    std::string raw = FromBase64(mail["raw"].TextOrEmpty()).value();
    // Counts from 1 over sent mails and drafts together, so the first mail taken is "taken-1".
    const std::string id = Format("taken-{}", taken_.size() + 1);
    const std::string& thread = mail["threadId"].TextOrEmpty();
    const size_t end = raw.find("\r\n\r\n");
    std::string head = raw.substr(0, end);
    // Joins folded header lines. Only the line break goes; the blank behind it stays and parts the
    // words.
    for (size_t fold = head.find("\r\n "); fold != std::string::npos; fold = head.find("\r\n ")) head.erase(fold, 2);

    json::Array headers;
    for (const std::string_view line : text::Split(head, "\r\n")) {
      // Each line is expected to read "Name: value"; the 2 skips the colon and the blank.
      const size_t colon = line.find(": ");
      headers.push_back(json::Object{{"name", line.substr(0, colon)}, {"value", line.substr(colon + 2)}});
    }
    std::string body = raw.substr(end);
    // The body is stored as data without being decoded, so it has to be Base64 in the mail
    // already. Only its line breaks and the blank line above it are removed.
    std::erase_if(body, [](char c) { return c == '\r' || c == '\n'; });
    // In front like the mails from Add, which keeps the newest first. A mail sent without a thread
    // starts one under its own id.
    messages_.insert(messages_.begin(), {{"id", id},
                                         {"threadId", thread.empty() ? id : thread},
                                         {"labelIds", json::Array{label}},
                                         {"internalDate", std::to_string(SystemNow().seconds() * 1000)},
                                         {"payload", json::Object{{"mimeType", "text/plain"},
                                                                  {"headers", std::move(headers)},
                                                                  {"body", json::Object{{"data", body}}}}}});
    // Moved only now, since the head and the body were copied out of it above.
    taken_.push_back(std::move(raw));
    return {{"id", id}, {"threadId", messages_.front()["threadId"]}};
  }

  google::TestLogin login_;
  mutable std::mutex mutex_;            // guards what follows, up to the blank line
  std::vector<json::Object> messages_;  // newest first
  std::vector<std::string> taken_;

  // Stays the last member: it is built after the state that its handler uses and destroyed before
  // it, so no request can meet members that are gone.
  http::TestService service_{[this](const http::Request& request) { return Answer(request); }};
};

}  // namespace kesp::mail
