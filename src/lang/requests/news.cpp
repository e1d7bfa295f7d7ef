/*
 * Decides whether a sentence asks for messages, for a search of the web or for news. The groups of
 * NewsWords are tried in a fixed order and the first that fits settles the answer, so the narrow
 * ones must come before the vague ones. Nothing comes back for a correction, for a topic of the
 * user's own, or when no group fits.
 */
#include "lang/requests/news.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {
namespace {

core::Intent News(std::string topic, std::vector<std::string> features = {}) {
  return MakeIntent("query.news", {{"topic", std::move(topic)}}, std::move(features));
}

// Whether the intent asks for new messages in general, of nobody in particular.
bool AsksForMessages(const std::optional<core::Intent>& intent) {
  // Any span besides "scope" narrows the question, and then it does not count as a general one.
  return intent && intent->capability == "query.messages" && intent->spans.size() == 1 &&
         intent->spans.contains("scope");
}

bool IsPersonal(std::string_view topic, const std::vector<std::string_view>& personal) {
  // The blank at the end lets an entry that itself ends in a blank match the last word of the
  // topic too. Entries are also found inside longer words: "chat" in "chatbots".
  const std::string lower = text::Lower(topic) + " ";
  return std::ranges::any_of(personal, [&lower](std::string_view word) { return lower.contains(word); });
}

}  // namespace

std::optional<core::Intent> NewsRequest(const Sentence& sentence, const Identities& identities, const NewsWords& words,
                                        const MessageWords& messages) {
  if (words.correction.In(sentence)) return std::nullopt;
  // Other kinds of message requests are not returned from here; the sentence goes on to the
  // expressions below.
  if (auto asked = MessageRequest(sentence, identities, messages); AsksForMessages(asked)) return asked;
  if (const auto match = words.web.Find(sentence)) return MakeIntent("query.web", {{"question", Group(*match, "q")}});
  if (const auto match = words.about.Find(sentence)) {
    std::string topic = Group(*match, "t");
    // Ends the search at once, so a personal topic is not tried again as a kind of news or as
    // headlines.
    if (NamesAccount(topic, identities, messages) || IsPersonal(topic, words.personal)) return std::nullopt;
    return News(std::move(topic));
  }
  if (const auto match = words.kind.Find(sentence)) {
    std::string kind = Group(*match, "w");
    // With the ending "s", "wirtschafts" becomes "wirtschaft". An empty ending cuts nothing.
    if (kind.ends_with(words.kind_ending)) kind.resize(kind.size() - words.kind_ending.size());
    return News(std::move(kind));
  }
  if (words.headlines.In(sentence)) return News("");
  if (words.vague.In(sentence)) return News("", {"ambiguous"});
  return std::nullopt;
}

}  // namespace kesp::lang::requests
