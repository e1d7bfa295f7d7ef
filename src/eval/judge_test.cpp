/*
 * Plays cases and cards, both written as JSON fragments, through Judge and then Classify, and
 * checks both outcomes and the first line of the differences. Expect gives the case and the card
 * the same id, so a card belongs to its case unless a row says otherwise. The tests go from plain
 * differences through deferral, known issues and duplicates to cards of models, where Classify
 * departs from Judge.
 */
#include "eval/judge.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "eval/classify.h"

namespace kesp::eval {
namespace {

constexpr char kWantsTodo[] = R"("expect":[{"capability":"todo.create","status":"done","params":{"title":"Brot"}}])";
constexpr char kWantsNothing[] = R"("expect":[{"capability":"inbox","status":"inbox"}])";

// The braces around `action` are added here, so a text that joins two actions with "},{" makes a
// list of two.
std::string Card(std::string_view path, std::string_view status, std::string_view action) {
  return Format(R"("path":"{}","status":"{}","actions":[{{{}}}])", path, status, action);
}

const std::string kBread = R"("capability":"todo.create","status":"done","params":{"title":"Brot"})";
const std::string kMilk = R"("capability":"todo.create","status":"done","params":{"title":"Milch"})";
const std::string kKept = R"("capability":"inbox","status":"inbox")";
// The wording is that of CompareParams: the place counts from 0, and both texts are in quotes.
const std::string kMilkDiff = R"(#0 title: want "Brot" got "Milch")";

// Both outcomes stand in each row, so it shows where Classify changes what Judge found and where
// it leaves it alone.
struct Row {
  std::string test;  // what the case says beside its id
  std::string card;  // likewise
  Outcome judged;
  Outcome classified;  // where a model is played
  std::string diff;    // the first line
};

// `repeated` goes to Judge for all rows of a call, so rows that need it have a call of their own.
void Expect(const std::vector<Row>& rows, bool repeated = false) {
  for (const auto& [test, card, judged, classified, diff] : rows) {
    const auto read_test = json::Read<Case>(Format(R"({{"id":"A",{}}})", test));
    const auto read_card = json::Read<core::Card>(Format(R"({{"request_id":"A",{}}})", card));
    // A fragment that cannot be read ends this call and leaves its later rows unplayed; the
    // expectations further down let the loop go on.
    ASSERT_TRUE(read_test) << test << read_test.error().text();
    ASSERT_TRUE(read_card) << card << read_card.error().text();
    const Judged found = Judge(*read_test, *read_card, repeated);
    EXPECT_EQ(found.outcome, judged) << test << "\n" << card;
    EXPECT_EQ(found.diff.empty() ? "" : found.diff.front(), diff) << test << "\n" << card;
    EXPECT_EQ(Classify(*read_test, *read_card, found, true), classified) << test << "\n" << card;
  }
}

TEST(Judge, TellsWhatIsNotAsExpected) {
  using namespace outcome;
  // Any capability will do for this one as long as the action's status is "clarify".
  const std::string clarify = R"("expect":[{"capability":"clarify","status":"clarify"}])";
  // The card that is played against it has a time and also a minor assumption about it. The
  // assumption wins, so the certainty is not "sure".
  const std::string sure = R"("expect":[{"capability":"reminder.create","status":"done","time_certainty":"sure"}])";
  // All cards here come from the fast path or the system path, so each difference is silently
  // wrong and Classify keeps the outcome.
  Expect({
      {kWantsTodo, Card("fastpath", "done", kBread), kCorrect, kCorrect, ""},
      {kWantsTodo, Card("fastpath", "done", kMilk), kSilentlyWrong, kSilentlyWrong, kMilkDiff},
      {kWantsTodo, Card("fastpath", "done", kBread + "},{" + kMilk), kSilentlyWrong, kSilentlyWrong,
       "actions: want 1 got 2"},
      {kWantsTodo, Card("system", "discarded", R"("capability":"none","status":"discarded")"), kSilentlyWrong,
       kSilentlyWrong, "#0 capability: want todo.create got none"},
      {kWantsNothing, Card("fastpath", "inbox", R"("capability":"todo.create","status":"inbox")"), kCorrect, kCorrect,
       ""},
      {kWantsNothing, Card("fastpath", "done", kBread), kSilentlyWrong, kSilentlyWrong,
       "#0 capability: want inbox got todo.create"},
      {clarify, Card("fastpath", "clarify", R"("capability":"todo.create","status":"clarify")"), kCorrect, kCorrect,
       ""},
      {clarify, Card("fastpath", "done", kBread), kSilentlyWrong, kSilentlyWrong,
       "#0 status: want clarify got done (todo.create)"},
      {sure,
       Card("fastpath", "done",
            R"("capability":"reminder.create","status":"done","params":{"time":{"date":"2026-03-12"}},)"
            R"("assumptions":[{"slot":"time","certainty":"assumption_minor"}])"),
       kSilentlyWrong, kSilentlyWrong, "#0 time certainty: want sure got assumption_minor"},
      {std::string(kWantsTodo) + R"(,"says":["NOTIERT"])",
       Card("fastpath", "done", kBread) + R"(,"spoken":"Ist notiert.")", kCorrect, kCorrect, ""},
      {std::string(kWantsTodo) + R"(,"says":["Brot"])", Card("fastpath", "done", kBread) + R"(,"spoken":"Notiert.")",
       kSilentlyWrong, kSilentlyWrong, R"(spoken: want "Brot" in "Notiert.")"},
      {std::string(kWantsTodo) + R"(,"card_status":"partial")", Card("fastpath", "done", kBread), kSilentlyWrong,
       kSilentlyWrong, "card status: want partial got done"},
  });
}

TEST(Judge, DefersWhatNobodyUnderstood) {
  using namespace outcome;
  const std::string kept = Card("none", "inbox", kKept) + R"(,"spoken":"Notiert.")";
  // The last row has the same card as the first, but its case sets up a router. That rules out
  // deferral, so the actions are compared and the card is wrong.
  Expect({
      {kWantsTodo, kept, kDeferred, kDeferred, ""},
      {kWantsNothing, kept, kCorrect, kCorrect, ""},
      {std::string(kWantsNothing) + R"(,"says":["Postfach"])", kept, kDeferred, kDeferred,
       R"(spoken: want "Postfach" in "Notiert.")"},
      {std::string(kWantsNothing) + R"(,"card_status":"discarded")", kept, kDeferred, kDeferred,
       "card status: want discarded got inbox"},
      {kWantsTodo, Card("translator", "inbox", kKept), kDeferred, kInbox, ""},
      {std::string(kWantsTodo) + R"(,"setup":{"router":{"kind":"cannot"}})", kept, kWrong, kWrong,
       "#0 capability: want todo.create got inbox"},
  });
}

TEST(Judge, KeepsKnownIssuesApart) {
  using namespace outcome;
  // Begins with a comma, as it is appended to the expectation inside the same object.
  const std::string known = R"(,"known_issue":"numbers")";
  // A difference puts the issue's name in the first line. A match on the fast path turns into a
  // fault, while a match by the translator or on path "none" stays correct.
  Expect({
      {kWantsTodo + known, Card("fastpath", "done", kMilk), kKnownIssue, kKnownIssue, "known issue: numbers"},
      {kWantsTodo + known, Card("fastpath", "done", kBread), kWrong, kWrong,
       R"(known_issue "numbers" no longer fails: remove the field)"},
      {kWantsTodo + known, Card("translator", "done", kBread), kCorrect, kCorrect, ""},
      {kWantsNothing + known, Card("none", "inbox", kKept), kCorrect, kCorrect, ""},
  });
}

TEST(Judge, KnowsTheCardOfAnEarlierRequest) {
  using namespace outcome;
  const std::string twice = std::string(kWantsTodo) + R"(,"duplicate":true)";
  // Expect has already put request_id "A" in front, so this relies on the later of two equal keys
  // being the one that counts.
  const std::string other = R"("request_id":"A#1",)" + Card("fastpath", "done", kBread);
  const std::string wanted = "duplicate: want the earlier request's card, got a new one";
  const std::string unwanted = "duplicate: got the card of A#1, want a new request";
  Expect({{twice, other, kCorrect, kCorrect, ""},
          {twice, Card("fastpath", "done", kBread), kSilentlyWrong, kSilentlyWrong, wanted},
          {kWantsTodo, other, kSilentlyWrong, kSilentlyWrong, unwanted}});
  // The card has the case's own id here, so `repeated` alone makes it an earlier card.
  Expect({{twice, Card("fastpath", "done", kBread), kCorrect, kCorrect, ""}}, true);
}

TEST(Classify, TellsFaultsOfModelsFromTheirFailures) {
  using namespace outcome;
  // Judge sees the expected chat.reply with "done" and calls it correct; the kind of
  // provider_failure is what Classify goes by, with "timeout" kept apart from other kinds such as
  // "auth".
  const auto failed = [](std::string_view kind) {
    return Format(R"("capability":"chat.reply","status":"done","reason":"V57:question not answered",)"
                  R"("params":{{"provider_failure":"{}"}})",
                  kind);
  };
  const std::string chat = R"("expect":[{"capability":"chat.reply","status":"done"}])";
  // The reason is left open on purpose: each row adds its ending together with the closing quote.
  const std::string unavailable = R"("capability":"inbox","status":"inbox","reason":"translator unavailable: )";
  // With the error set up by the case itself, the failure is part of the play and the card stays
  // correct.
  const std::string scripted = R"(,"setup":{"router":{"error":"auth"}})";
  const std::string answer = R"("capability":"calc","status":"done")";
  Expect({
      {chat, Card("translator", "done", failed("auth")), kCorrect, kError, ""},
      {chat, Card("translator", "done", failed("timeout")), kCorrect, kTimeout, ""},
      {chat + scripted, Card("translator", "done", failed("auth")), kCorrect, kCorrect, ""},
      {kWantsTodo, Card("translator", "inbox", unavailable + "unreadable\""), kDeferred, kError, ""},
      {kWantsTodo, Card("translator", "inbox", unavailable + "deadline passed\""), kDeferred, kTimeout, ""},
      {kWantsTodo, Card("none", "inbox", unavailable + "no translator configured\""), kDeferred, kDeferred, ""},
      {kWantsTodo, Card("translator", "done", kMilk), kWrong, kSilentlyWrong, kMilkDiff},
      {kWantsTodo, Card("translator", "done", kMilk) + R"(,"question":"Welche?")", kWrong, kAsked, kMilkDiff},
      {kWantsTodo, Card("translator", "done", answer), kWrong, kWrong, "#0 capability: want todo.create got calc"},
      {kWantsTodo, Card("translator", "inbox", kKept + "},{" + kKept), kWrong, kInbox, "actions: want 1 got 2"},
  });
}

}  // namespace
}  // namespace kesp::eval
