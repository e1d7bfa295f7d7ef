/*
 * Sends a question to a service with the Responses protocol and makes a short, speakable answer of
 * what returns. Ask sets the time limit, calls Search, shortens the text and notes the outcome in
 * Health. Search posts what Body builds and hands the response to ReadAnswer, which gathers text,
 * sources and queries. After the constructor has filled in the defaults, nothing changes the
 * options, so calls share no changing state here except Health. FromWeb adapts any such function
 * to the answer type of the core.
 */
#include "models/web_search.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/http/url.h"
#include "base/text.h"
#include "models/failure.h"
#include "models/house.h"
#include "models/service.h"
#include "models/speakable.h"
#include "models/web_prompts.h"

namespace kesp::models {
namespace {

constexpr size_t kLargestAnswer = 4 << 20;
constexpr size_t kLongestRefusal = 200;  // characters of it that are told
constexpr size_t kMostSources = 5;
constexpr size_t kSentences = 4;
constexpr size_t kSentencesOfNews = 6;

// Replaces what is empty, zero or negative: no string but the empty one is <= "", and a limit of
// -1 s is as good as none.
template <class T>
void SetDefault(T& option, T value) {
  if (option <= T()) option = std::move(value);
}

// The page is either the annotation itself or nested in its "url_citation", which wins where both
// have a "url". Pages without a proper address, repeated ones and those after the fifth are passed
// over.
void AddSource(json::Array& sources, const json::Value& annotation) {
  const json::Value& page = annotation["url_citation"].IsNull() ? annotation : annotation["url_citation"];
  const std::string_view url = text::Trim(page["url"].TextOrEmpty());
  // The dereference relies on each source having a "url", which holds because it is set below
  // before a source is added.
  const bool is_new =
      std::ranges::none_of(sources, [&](const json::Value& other) { return *other["url"].Text() == url; });
  if (!http::IsAddress(std::string(url)) || !is_new || sources.size() == kMostSources) return;
  json::Object source = {{"url", url}};
  if (const auto title = text::Trim(page["title"].TextOrEmpty()); !title.empty()) source.Set("title", title);
  sources.emplace_back(std::move(source));
}

// What a message says; empty for what is none. The pages that it names join the sources.
std::string ReadMessage(const json::Value& item, json::Array& sources) {
  if (item["type"].TextOrEmpty() != "message") return "";
  std::vector<std::string> texts;
  for (const json::Value& part : item["content"].ListOrEmpty()) {
    // Parts of other types, such as "refusal", are skipped along with their annotations.
    constexpr std::string_view kTexts[] = {"output_text", "text"};
    if (!Contains(kTexts, part["type"].TextOrEmpty())) continue;
    texts.push_back(part["text"].TextOrEmpty());
    for (const json::Value& annotation : part["annotations"].ListOrEmpty()) AddSource(sources, annotation);
  }
  return std::string(text::Trim(text::Join(texts, " ")));
}

// The last message counts: those before it tell how the search goes.
Result<WebAnswer> ReadAnswer(std::string_view body) {
  const json::Value answer = TRY(json::Parse(body));
  // A service may report an error with status 200, so the body is checked for one before anything
  // else is read.
  if (const std::string& message = answer["error"]["message"].TextOrEmpty(); !message.empty()) return Error(message);
  WebAnswer read;
  for (const json::Value& item : answer["output"].ListOrEmpty()) {
    if (const std::string& query = item["action"]["query"].TextOrEmpty(); !query.empty()) read.queries.push_back(query);
    // A later message replaces the text only if it says something, so an empty last one does not
    // erase the answer. Sources pile up from all messages, including those whose text is replaced.
    if (std::string text = ReadMessage(item, read.sources); !text.empty()) read.text = std::move(text);
  }
  if (read.text.empty()) read.text = answer["output_text"].TextOrEmpty();
  // An answer that ran into the token limit ends anywhere. "Werder hat gewonnen. Das Spiel endete
  // mit" becomes "Werder hat gewonnen."
  const bool is_cut = answer["status"].TextOrEmpty() == "incomplete";
  if (is_cut) read.text = WholeSentences(read.text);
  return read;
}

}  // namespace

// The client gets no limit of its own, since Ask puts `options_.limit` on the context of each
// call.
WebSearch::WebSearch(Options options) : options_(std::move(options)), client_({.limit = {}, .cap = kLargestAnswer}) {
  SetDefault<std::string>(options_.url, kPublicUrl);
  SetDefault<std::string>(options_.model, kUsualModel);
  SetDefault<std::string>(options_.engine, "native");
  SetDefault<int64_t>(options_.results, 5);
  SetDefault<std::string>(options_.reasoning, "low");
  SetDefault<int64_t>(options_.tokens, 600);
  SetDefault<Duration>(options_.limit, std::chrono::seconds(12));
  // Search appends "/responses", so a slash at the end would be doubled.
  options_.url = http::WithoutSlash(std::move(options_.url));
}

Result<WebAnswer> WebSearch::Ask(const Context& ctx, const WebQuestion& question) const {
  // The inner Wrap names the service and the last one the role, which gives errors such as "web:
  // openrouter: HTTP 502: ...".
  Result<WebAnswer> answer = Wrap(kKind, Search(ctx.Within(options_.limit), question));
  if (answer) {
    answer->text = Speakable(answer->text, question.news ? kSentencesOfNews : kSentences);
    answer->by = Format("{} {} +web", kKind, options_.model);
    // Checked after Speakable, because a text of nothing but markers and links is empty only then.
    // It counts as a failure in Health too.
    if (answer->text.empty()) answer = Error("empty answer");
  }
  // Health must hear of the result before the return below moves it away. It gets the error
  // without the "web" in front, as the role is passed separately.
  if (options_.health != nullptr && answer) options_.health->Succeeded("web");
  if (options_.health != nullptr && !answer) options_.health->Failed("web", answer.error());
  return Wrap("web", std::move(answer));
}

// "Today" is when the request was recorded, not when it is answered. The queries are not passed
// on.
Result<core::Answer> FromWeb(const Context& ctx, const AskWeb& ask, const core::Inquiry& inquiry) {
  const core::Request& request = inquiry.request;
  WebAnswer found = TRY(ask(
      ctx,
      {.text = request.text, .language = request.language, .today = request.recorded_at, .history = inquiry.history}));
  return core::Answer{.kind = "answer",
                      .text = std::move(found.text),
                      .sources = std::move(found.sources),
                      .model = std::move(found.by)};
}

// Errors never repeat the key, even where the service does.
Result<WebAnswer> WebSearch::Search(const Context& ctx, const WebQuestion& question) const {
  http::Request request = http::PostJson(options_.url + "/responses", json::Write(Body(question)));
  http::Authorize(request, options_.key);
  request.headers.push_back({"X-Title", "kesp"});
  const http::Response response = TRY(client_.Fetch(ctx, std::move(request)));
  // The key is taken out before the text is shortened. The other way round, a key across the 200th
  // character would be cut, no longer match, and leave its beginning in the error.
  const auto told = [this](std::string_view message) {
    const std::string safe = text::Without(message, options_.key);
    return std::string(text::First(text::Trim(safe), kLongestRefusal));
  };
  if (response.status != 200) {
    // Where the body holds no complaint that can be read, such as an HTML page, the start of the
    // body itself is told.
    const std::string complaint = Complaint(response.body);
    return Error(Format("HTTP {}: {}", response.status, told(complaint.empty() ? response.body : complaint)));
  }
  Result<WebAnswer> answer = ReadAnswer(response.body);
  // This error is made anew as well, since its text comes from the body or from parsing it.
  if (!answer) return Error(told(answer.error().text()));
  return answer;
}

json::Value WebSearch::Body(const WebQuestion& question) const {
  // The date is that of the user's zone: 23:30 UTC on December 24 is already December 25 in
  // Berlin.
  const CivilDay today(question.today.In(options_.zone).Reading());
  std::string rules = WebRules(question.language, today, options_.country, options_.place);
  json::Array messages;
  // The rules come first, then the earlier turns, then the task, so the question to be answered is
  // the last message.
  for (const Message& message : Conversation(std::move(rules), question.history, WebTask(question, options_.country))) {
    messages.push_back(json::Object{{"type", "message"}, {"role", message.role}, {"content", message.text}});
  }

  const json::Object search = {{"engine", options_.engine}, {"max_results", options_.results}};
  json::Object body = {{"model", options_.model},
                       {"input", std::move(messages)},
                       {"tools", json::Array{json::Object{{"type", "openrouter:web_search"}, {"parameters", search}}}},
                       {"max_output_tokens", options_.tokens}};
  // For "default" the field is left out altogether, and the service chooses.
  if (options_.reasoning != "default") body.Set("reasoning", json::Object{{"effort", options_.reasoning}});
  if (options_.zero_retention) body.Set("provider", json::Object{{"zdr", true}, {"data_collection", "deny"}});
  return body;
}

}  // namespace kesp::models
