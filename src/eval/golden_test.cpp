// The golden cases of both languages, played with the rules alone.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "base/log.h"
#include "base/tasks.h"
#include "base/text.h"
#include "eval/sets.h"
#include "eval/theatre.h"
#include "eval/trial.h"

namespace kesp::eval {
namespace {

// What is wrong with a case. The gate lets pass what nobody understood, as a model might; here a rule that got lost
// shall be seen, so that a case which needs a model has to say so.
std::string FaultOf(const Trial& trial) {
  if (trial.outcome == outcome::kCorrect || trial.outcome == outcome::kKnownIssue) return "";
  if (trial.outcome != outcome::kDeferred) return text::Join(trial.diff, "\n  ") + trial.error;
  if (trial.of->fast_path == "may" || !trial.of->known_issue.empty()) return "";
  return R"(no rule understands it; where only a language model can, the case says "fast_path": "may")";
}

std::string Told(const log::Record& record) {
  std::string told = record.message;
  for (const log::Field& field : record.fields) told += Format(" {}={}", field.key, field.value);
  return told;
}

TEST(Golden, Cases) {
  log::Capture log;
  const Result<Theatre> theatre = OpenTheatre({.directory_path = "testdata/directory.json"}, "testdata/home.json");
  ASSERT_TRUE(theatre) << theatre.error().text();
  const Result<std::vector<Set>> sets = LoadSets("testdata/cases.jsonl,testdata/cases-en.jsonl", "", theatre->catalog);
  ASSERT_TRUE(sets) << sets.error().text();
  Tasks tasks;
  for (const Trial& trial : RunTrials(tasks, *sets, theatre->runner, {.is_gate = true})) {
    const std::string fault = FaultOf(trial);
    if (!fault.empty()) ADD_FAILURE() << Format("{} {} {}\n  ", trial.set, trial.id, text::Quote(trial.text)) << fault;
  }
  for (const log::Record& record : log.Take()) {
    if (record.level == log::Level::kError) ADD_FAILURE() << Told(record);
  }
}

}  // namespace
}  // namespace kesp::eval
