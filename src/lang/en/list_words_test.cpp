/*
 * Runs example sentences through ListRequest with the English list words and compares the outcome,
 * written as text by core::Told, with the expected line. Each row pairs one expected outcome with
 * the sentences that must lead to it.
 */
#include "core/corpus_for_tests.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

TEST(EnglishLists, LoseWhatIsBoughtAndStruck) {
  requests::Filter filter;
  // The words are registered before any sentence is read, and the lambda uses the same filter for
  // every sentence.
  const requests::ListWords words = ListWords(filter);
  const auto understood = [&](std::string_view text) {
    return core::Told(ListRequest(requests::Sentence(text, filter), words));
  };
  // A row shows the kind of request, then its fields. Bought milk names no list, so that row has
  // no list field, while missing things go to the shopping list by default. Sentences under "-"
  // must give no list request, even close ones such as "Clear the list" or "Take the day off".
  core::Expect(
      understood,
      {
          {"list.remove | list shopping list | title milk",
           {"Take milk off the shopping list", "Can you remove the milk from our shopping list?",
            "Cross off milk from the shopping list please"}},
          {"list.remove | list list | title milk and eggs", {"Take milk and eggs off the list"}},
          {"list.remove | title milk | +told", {"The milk is already bought", "The milk has been bought."}},
          {"list.add | list shopping list | title milk", {"We need some more milk", "We're almost out of milk."}},
          {"list.add | list shopping list | title milk, bread and two cans of beans",
           {"We need milk, bread and two cans of beans"}},
          {"list.clear | list shopping list",
           {"Take everything off the shopping list", "Clear the shopping list",
            "Delete everything on the shopping list"}},
          {"query.list | list shopping list", {"What do we need to buy?", "What do I still have to buy?"}},
          {"-",
           {"We need help", "We need to talk", "We need a plan", "We're out of luck",
            "We need butter and turn on the light", "Don't take milk off the shopping list", "Clear the list",
            "Delete the to-do list", "Is the milk bought?", "I bought a car", "What should I buy for Anna?",
            "Take Anna off the call", "Take the day off", "Put milk on the shopping list",
            "Delete the meeting with Anna"}},
      });
}

}  // namespace
}  // namespace kesp::lang::en
