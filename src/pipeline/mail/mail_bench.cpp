/*
 * Times a single spoken request about mail, from the utterance to the finished card, against a
 * mailbox whose answers are delayed. Each round builds a new mailbox and a new house, replays the
 * earlier utterances of the dialogue untimed, and then measures the last one alone. The label
 * tells the tier of the answer, and a counter tells how many requests to the mailbox it took. A
 * card that isn't the expected finished action turns the run into an error, so that a quick wrong
 * answer can't pass for a fast one.
 */
#include <benchmark/benchmark.h>

#include "mail/far_mailbox_for_tests.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/rules_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

struct Dialogue {
  const char* name;
  int days;                           // the age of the mail with the price
  std::vector<std::string_view> led;  // what was said before
  std::string_view said;
  std::string_view capability;
};

// Where each answer of the mailbox takes 50 ms, the model none, and all is kept in memory.
void Answer(benchmark::State& state, const Dialogue& dialogue) {
  double requests = 0;
  for (auto _ : state) {
    const mail::FarMailbox mailbox(dialogue.days);  // what was read or sent is not so again
    House house(UnderstandMail);
    house.now = mail::FarMailbox::TheDay().In(kBerlin);
    house.road().Add(std::make_unique<Mail>(house.road(), mailbox.service()));
    for (const std::string_view led : dialogue.led) house.Handle(house.Request(led));
    // The delay and the count of requests start behind the earlier utterances, so that neither
    // figure holds what those cost.
    mailbox.Delay();
    const long before = mailbox.Requests();
    const Monotonic::time_point start = Monotonic::now();
    const core::Card card = house.Handle(house.Request(dialogue.said));
    state.SetIterationTime(std::chrono::duration<double>(Monotonic::now() - start).count());
    requests = static_cast<double>(mailbox.Requests() - before);
    const core::Action& action = card.actions.front();
    // A question can end as done though nothing was found, so for "mail.ask" the status alone
    // doesn't prove an answer.
    const bool is_answered = action.capability != "mail.ask" || action.params.Flag("found");
    if (action.capability != dialogue.capability || action.status != core::status::kDone || !is_answered) {
      return state.SkipWithError(card.spoken.c_str());
    }
    state.SetLabel(action.params.Text("tier"));
  }
  state.counters["requests"] = requests;
}

const Dialogue kDialogues[] = {
    {"ReadTheSecond", 3, {"Hab ich neue Mails?"}, "Lies die zweite vor", "query.mail"},
    {"SendAfterAYes", 3, {"Schreib Lena eine Mail: ich komme"}, "Ja", "mail.compose"},
    {"AskTheInbox", 3, {}, "Was kostet das Boot laut meinen Mails?", "mail.ask"},
    {"AskTheLastYear", 200, {}, "Was kostet das Boot mit Motor laut meinen Mails?", "mail.ask"},
};

// Runs before main, and behind kDialogues, as both are initialized in the order in which they
// stand here.
[[maybe_unused]] const bool kRegistered = [] {
  for (const Dialogue& dialogue : kDialogues) {
    benchmark::RegisterBenchmark(dialogue.name, Answer, dialogue)
        ->Unit(benchmark::kMillisecond)
        ->UseManualTime()
        ->Iterations(10);
  }
  return true;
}();

}  // namespace
}  // namespace kesp::pipeline
