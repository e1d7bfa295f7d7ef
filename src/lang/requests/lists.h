// What becomes of the things on a list: "Streich Brot von der Einkaufsliste", "Milch ist alle", "Was müssen wir
// einkaufen?"
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "core/intent.h"
#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

// Groups: "t" what is on the list, "l" how the list is called.
struct ListWords {
  Phrases refused;                           // corrections, denials and second commands
  Phrases take_off;                          // t, l
  Phrases bought;                            // t
  Phrases clear;                             // l
  std::vector<std::string_view> everything;  // as "t" it clears the list
  std::vector<std::string_view> pronouns;    // as "t" they say nothing alone
  Phrases to_buy;                            // asks for the shopping list
  Phrases on_list;                           // l, asks for this one
  Phrases missing;                           // t, which is to be bought
  Phrases no_things;                         // nobody buys what is missing
  std::string_view shopping;                 // which is called so
};

// Any thread may call this at any time.
std::optional<core::Intent> ListRequest(const Sentence& sentence, const ListWords& words);

}  // namespace kesp::lang::requests
