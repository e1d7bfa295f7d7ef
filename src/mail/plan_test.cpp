/*
 * Checks the forms of words, the searches of each step and the ranking of messages. The searches
 * are compared as Gmail text in their exact order, so a change in how queries are written shows
 * here too. The ranking runs over one set of messages at a fixed time, and its expectations list
 * the threads in order.
 */
#include "mail/plan.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "mail/ranking.h"

namespace kesp::mail {
namespace {

using testing::ElementsAre;

TEST(PlanTest, KnowsTheFormsOfWords) {
  // "Kunden" has six characters and loses its ending, "Daten" has five and gets an "e" instead,
  // and "Haus" with four stays as it is.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"Rechnungen", "Rechnungen, rechnung, invoice, abrechnung"},
      {"appointment", "appointment, appointments, termin"},
      {" Paket ", "Paket, sendung, lieferung, package"},
      {"Verträge", "Verträge, verträgen"},
      {"Kunden", "Kunden, kunde, kund"},
      {"Daten", "Daten, datene"},
      {"Wohnung", "Wohnung, wohnungen"},
      {"Haus", "Haus"},
      {" ", ""},
  };
  for (const auto& [word, forms] : cases) EXPECT_EQ(text::Join(Variants(word), ", "), forms);
}

TEST(PlanTest, SearchesFromNarrowToWide) {
  const Plan haus = {.senders = {"vera@haus.example"}, .terms = {"Haus"}};
  const struct {
    Plan plan;
    std::string_view step;
    std::vector<std::string> searches;
  } cases[] = {
      {haus,
       "inbox",
       {"from:vera@haus.example newer_than:30d in:inbox Haus", "from:vera@haus.example newer_than:30d in:inbox"}},
      {haus,
       "deep",
       {"from:vera@haus.example Haus", "from:vera@haus.example", "to:vera@haus.example in:sent", "subject:Haus",
        "Haus"}},
      {{.sender_names = {"Vera"}}, "wide", {"from:Vera newer_than:365d", "newer_than:365d Vera"}},
      {{.sender_names = {"Vera"}, .terms = {"Haus"}},
       "inbox",
       {"from:Vera newer_than:30d in:inbox Haus", "from:Vera newer_than:30d in:inbox",
        "newer_than:30d in:inbox Vera Haus", "newer_than:30d in:inbox Haus"}},
      {{.terms = {"Haus", " ", "Tür"}, .attachment = true, .after = Time(86'400)},
       "wide",
       {"after:86400 Haus Tür", "after:86400 subject:Haus", "after:86400 Haus", "after:86400 Tür",
        "after:86400 has:attachment Haus"}},
      {{.sender_names = {"Vera"}, .terms = {"Haus"}}, "latest", {"from:Vera newer_than:365d"}},
      {{.terms = {"Haus"}}, "latest", {}},
  };
  for (const auto& [plan, step, searches] : cases) {
    std::vector<std::string> written;
    // Two different limits show which window a step took; the 365 days of "latest" come from
    // Queries itself, not from here.
    for (const Query& query : Queries(plan, step, {.inbox_days = 30, .wide_days = 365})) {
      written.push_back(GmailSearch(query));
    }
    EXPECT_EQ(written, searches);
  }
}

// The threads in their order, with "-" in front of those that do not look relevant.
std::vector<std::string> Ranked(const Plan& plan) {
  const Time now = ParseRfc3339("2026-12-31T10:00:00Z").value();
  const Time old = now - std::chrono::days(90);
  const Address vera = {"Vera Haus", "vera@haus.example"};
  // The address in "joan" contains the one in "vera", and "vera" has two messages but is expected
  // once in each ranking.
  const std::vector<Message> messages = {
      {.thread = "news", .from = {"", "x@news.example"}, .subject = "Miete", .date = old, .kind = "newsletter"},
      {.thread = "joan", .from = {"", "avera@haus.example"}, .date = now, .text = "Die Miete: 980 Euro"},
      {.thread = "vera", .from = vera, .date = old, .text = "Hallo"},
      {.thread = "vera", .from = vera, .subject = "Miete", .date = now},
      {.thread = "me", .to = {vera}, .date = old, .own = true},
      {.thread = "mention", .from = {"Max", "max@home.example"}, .date = old, .text = "Frag Vera Haus."},
  };
  std::vector<std::string> ranked;
  for (const Candidate& candidate : Rank(plan, messages, now)) {
    ranked.push_back((candidate.relevant ? "" : "-") + candidate.thread);
  }
  return ranked;
}

TEST(PlanTest, RanksWhatWasFound) {
  // The term stands in three threads, and the one that also names an amount is expected first; the
  // other two threads are not relevant.
  EXPECT_THAT(Ranked({.terms = {"Miete"}, .fact = "amount"}), ElementsAre("joan", "vera", "news", "-me", "-mention"));
  // An address asked for in full must not make the longer one in "joan" relevant, while the user's
  // own mail to it counts.
  EXPECT_THAT(Ranked({.senders = {"vera@haus.example"}, .terms = {"Miete"}}),
              ElementsAre("vera", "-news", "-joan", "me", "-mention"));
  // A name also counts where it merely stands in the text, as in "mention".
  EXPECT_THAT(Ranked({.sender_names = {"Vera Haus"}}), ElementsAre("vera", "me", "-joan", "mention", "-news"));
}

}  // namespace
}  // namespace kesp::mail
