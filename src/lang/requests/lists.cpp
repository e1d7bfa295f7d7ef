#include "lang/requests/lists.h"

#include "lang/requests/intent.h"

namespace kesp::lang::requests {

std::optional<core::Intent> ListRequest(const Sentence& sentence, const ListWords& words) {
  if (words.refused.In(sentence)) return std::nullopt;
  if (words.to_buy.In(sentence)) return MakeIntent("query.list", {{"list", std::string(words.shopping)}});
  if (const auto match = words.clear.Find(sentence)) return MakeIntent("list.clear", {{"list", Group(*match, "l")}});
  for (const Phrases* const gone : {&words.take_off, &words.bought}) {
    const auto match = gone->Find(sentence);
    if (match) return MakeIntent("list.remove", {{"title", Group(*match, "t")}, {"list", Group(*match, "l")}});
  }
  return std::nullopt;
}

}  // namespace kesp::lang::requests
