/*
 * Recognises what is to happen to a list by trying its forms in a fixed order: something missing,
 * then refusals, questions, clearing and removing. The first form that fits decides, and its
 * groups become the spans of the intent.
 */
#include "lang/requests/lists.h"

#include <string>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {

std::optional<core::Intent> ListRequest(const Sentence& sentence, const ListWords& words) {
  const auto missing = words.missing.Find(sentence);
  // Stands before the refusals, so they cannot stop it. If the thing is nothing one buys, the
  // sentence goes on to the other forms.
  if (missing && !words.no_things.In(sentence)) {
    return MakeIntent("list.add", {{"title", Group(*missing, "t")}, {"list", std::string(words.shopping)}});
  }
  if (words.refused.In(sentence)) return std::nullopt;
  if (words.to_buy.In(sentence)) return MakeIntent("query.list", {{"list", std::string(words.shopping)}});
  if (const auto match = words.on_list.Find(sentence)) {
    return MakeIntent("query.list", {{"list", Group(*match, "l")}});
  }
  if (const auto match = words.clear.Find(sentence)) return MakeIntent("list.clear", {{"list", Group(*match, "l")}});
  for (const Phrases* const gone : {&words.take_off, &words.bought}) {
    const auto match = gone->Find(sentence);
    if (!match) continue;
    const std::string what = text::Lower((*match)["t"]);
    // A pronoun ends the search at once, without trying the second set of phrases.
    if (Contains(words.pronouns, what)) return std::nullopt;
    if (Contains(words.everything, what)) return MakeIntent("list.clear", {{"list", Group(*match, "l")}});
    std::vector<std::string> features;
    // Marks that the removal follows from a statement about buying, not from an order to take
    // something off.
    if (gone == &words.bought) features.emplace_back("told");
    return MakeIntent("list.remove", {{"title", Group(*match, "t")}, {"list", Group(*match, "l")}}, features);
  }
  return std::nullopt;
}

}  // namespace kesp::lang::requests
