// What lang/de and lang/en bring for speaking. The sentences themselves stand where they are decided, both languages
// side by side.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lang/requests/emoji.h"

namespace kesp::lang::speech {

// Lists of words and phrases by their keys, as core::WordLists gives them out. In those that are searched for in a
// sentence ("verify:…", "feature:…"), "*" stands for a word or for the rest of one, "#" for a number, whose words are
// the list "number", and "…" for all that follows.
using WordMap = std::map<std::string, std::vector<std::string>, std::less<>>;

struct Language {
  bool german;                                  // else English
  std::string_view home_zone;                   // in which times are spoken when no zone is set
  std::string (*task)(std::string_view title);  // "Anna anrufen" of "Anna anzurufen"; null where it is the same
  std::optional<std::string> (*direct)(std::string_view word, std::string_view content, std::string_view recipient,
                                       bool informal);
  const requests::EmojiWords& (*emoji)();
  const WordMap& (*words)();
};

}  // namespace kesp::lang::speech
