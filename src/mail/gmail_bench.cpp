/*
 * Measures a search for unread mail when the service takes 50 ms for each answer. The mailbox
 * holds 20 HTML mails of about 90 kB, so the time covers waiting, parsing and turning messages
 * into items.
 */
#include <benchmark/benchmark.h>

#include "mail/gmail/gmail.h"
#include "mail/gmail_for_tests.h"
#include "mail/letter.h"

namespace kesp::mail {
namespace {

constexpr int kMails = 20;

void HearWhatIsNewWhereEachAnswerTakes50Ms(benchmark::State& state) {
  TestGmail service;
  std::string html = "<html><body><p>Hallo Alex,</p>";
  while (html.size() < 90'000) {
    html += "<p style=\"margin:0\">die Rechnung f&uuml;r den <b>Umbau</b> kommt am Montag um 10:30 Uhr.</p>\n";
  }
  for (int i = 0; i < kMails; ++i) {
    service.Add({{"id", std::to_string(i)},
                 {"labelIds", json::Array{"INBOX", "UNREAD"}},
                 {"payload", TestGmail::Part("text/html", html)}});
  }
  Gmail gmail({.accounts = {{"a", service.account()}}});
  const Query unread = {.unread = true, .inbox = true};
  // Done outside the timed loop, so that logging in isn't measured.
  if (!gmail.Search({}, "a", unread, kMails)) return state.SkipWithError("the mailbox does not answer");  // logs in
  for (auto _ : state) {
    // One delay for the list and one for each of the 20 mails, 21 in all. Each is used up by one
    // request, so they are set anew for every round.
    for (int i = 0; i <= kMails; ++i) service.service().Fail("", {.wait = std::chrono::milliseconds(50)});
    const Result<Found> found = gmail.Search({}, "a", unread, kMails);
    if (!found || found->messages.size() != kMails) return state.SkipWithError("the mailbox does not answer");
    for (const Message& message : found->messages) benchmark::DoNotOptimize(ItemOf(message));
  }
}
// Wall time counts here, since waiting for answers uses hardly any CPU time.
BENCHMARK(HearWhatIsNewWhereEachAnswerTakes50Ms)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::mail
