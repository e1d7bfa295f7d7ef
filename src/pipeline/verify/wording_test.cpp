/*
 * Holds commands against the words they need. The same intent is verified with an utterance that
 * has such a word and with one that lacks it, so a difference in the result comes from the
 * wording.
 */
#include "pipeline/verify/wording.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Wording, OfWhatIsToBeDone) {
  // The last column is for the utterance without the word: an intent marked as unsure, an action
  // for the inbox, or nothing where the command is dropped rather than doubted.
  const struct {
    std::string_view understood, said, not_said;
    std::vector<std::string> instead;
  } cases[] = {
      {"message.send | person Anna | text Essen ist fertig",
       "Gib Anna Bescheid: Essen ist fertig",
       "Anna, Essen ist fertig",
       {"message.send | person Anna | text Essen ist fertig | +unsure:V03"}},
      {"list.add | title Milch", "Milch ist alle", "Milch", {"list.add | title Milch | +unsure:V03"}},
      {"list.add | title Dübel", "Dübel für den Baumarkt", "Dübel", {"list.add | title Dübel | +unsure:V03"}},
      {"agent.delegate | text nach Flügen",
       "Frag Claude nach Flügen",
       "Schau nach Flügen",
       {"agent.delegate | text nach Flügen | +unsure:V03"}},
      {"device.on | target die Pumpe",
       "Schalte die Pumpe ein",
       "Jetzt die Pumpe",
       {"inbox inbox: V03: no device word"}},
      {"feedback", "Nein, das war falsch", "Nein, das war gut", {}},
      {"query.device_state | target Pumpe", "Läuft die Pumpe noch?", "Was ist eine Pumpe?", {}},
  };
  for (const auto& [understood, said, not_said, instead] : cases) {
    // With the word said, the intent has to come back unchanged.
    ExpectVerified(true, {{said, {understood}, {std::string(understood)}}, {not_said, {understood}, instead}});
  }
}

// The room is looked for as part of the text in lower case, so "küche" is found within
// "Küchenlicht". "Büro" was not said, and "where" goes along with it.
TEST(Wording, OfRooms) {
  ExpectVerified(true, {{"Mach das Küchenlicht an",
                         {"device.on | area Küche | target das Küchenlicht"},
                         {"device.on | area Küche | target das Küchenlicht"}},
                        {"Mach das Licht an",
                         {"device.on | area Büro | target das Licht | where hier"},
                         {"device.on | target das Licht"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
