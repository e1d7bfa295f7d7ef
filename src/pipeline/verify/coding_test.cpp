/*
 * Runs utterances with coder intents through the checks and compares what is left: nothing, a
 * status query or the request itself.
 */
#include "pipeline/verify/coding.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Coding, WorkIsGivenOnlyWhenAsked) {
  // Wetterstation alone neither names an agent nor speaks of coding, so the first intent is
  // dropped. The last one ends with a question mark too, but "Kannst du" makes it a request.
  ExpectVerified(true, {{"Wie viel Grad hat die Wetterstation?", {"coder.status | project Wetterstation"}, {}},
                        {"Ist Claude mit der Wetterstation fertig?",
                         {"coder.request | project Wetterstation | text fertig"},
                         {"coder.status | project Wetterstation"}},
                        {"Hallo kesp, woran arbeitet Claude", {"coder.request | text arbeitet"}, {"coder.status"}},
                        {"Kannst du Claude in der Wetterstation die Tests reparieren lassen?",
                         {"coder.request | project Wetterstation | text die Tests reparieren"},
                         {"coder.request | project Wetterstation | text die Tests reparieren"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
