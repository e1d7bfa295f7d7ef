/*
 * Small helpers that turn the groups of a match into the parts of an intent, in a uniform form.
 */
#include "lang/requests/intent.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

core::Intent MakeIntent(std::string_view capability, Spans spans, std::vector<std::string> features) {
  // Recognisers can thus set a span from any group, whether it took part in the match or not; a
  // reader finds either a value or no span.
  std::erase_if(spans, [](const auto& span) { return span.second.empty(); });
  return {.capability = std::string(capability), .spans = std::move(spans), .features = std::move(features)};
}

std::string Ordinal(const Match& match) { return text::Lower(Group(match, "o")); }

std::string Scope(const Match& match, const std::vector<std::string_view>& unread) {
  const std::string word = text::Lower(Group(match, "s"));
  // Comparing beginnings covers inflected forms: "ungelesen" also fits "ungelesenen".
  return std::ranges::any_of(unread, [&word](std::string_view start) { return word.starts_with(start); }) ? "unread"
                                                                                                          : "new";
}

}  // namespace kesp::lang::requests
