/*
 * Checks when a query for news or messages is dropped, exchanged or kept. A row holds the
 * utterance, the intents given and what is to be left.
 */
#include "pipeline/verify/web.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// The Dax question stays without a news word because it is not asked alone. A named person keeps
// the query for messages, whatever is said of the world.
TEST(Web, NewsAndOwnMessagesAreTwoThings) {
  ExpectVerified(true, {{"Wie hoch ist der Eiffelturm?", {"query.news"}, {}},
                        {"Mach das Licht aus, und wie steht der Dax?",
                         {"device.off | target das Licht", "query.news | topic der Dax"},
                         {"device.off | target das Licht", "query.news | topic der Dax"}},
                        {"Was ist in der Welt passiert?", {"query.messages"}, {"query.news"}},
                        {"Hat Anna aus der weiten Welt geschrieben?",
                         {"query.messages | person Anna"},
                         {"query.messages | person Anna"}},
                        {"Hab ich was Neues auf WhatsApp?", {"query.news"}, {"query.messages | scope new"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
