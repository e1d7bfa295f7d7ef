#include "fastpath/objections.h"

#include <algorithm>

namespace kesp::fastpath {
namespace {

bool IsPerson(const SlotKind& kind, Tokens run) { return kind.check == nullptr || kind.check(run); }

// "Peter", and "my wife" where two words may be one name.
bool BeginsWithPerson(const SlotKind& kind, Tokens run, size_t words) {
  for (size_t length = 1; length <= std::min(words, run.size()); ++length) {
    if (IsPerson(kind, run.Part(0, length))) return true;
  }
  return false;
}

// "Peter und Max, …": at least two names, each with a conjunction or punctuation behind it.
bool BeginsWithPeople(const SlotKind& kind, Tokens run) {
  size_t names = 0;
  size_t start = 0;
  for (size_t i = 0; i < run.size(); ++i) {
    if (!run[i].punctuation && !run[i].word.In(List::kConjunctions)) continue;
    if (i == start || !IsPerson(kind, run.Part(start, i))) return false;
    if (++names == 2) return true;
    start = i + 1;
  }
  return false;
}

// What the person is told or is to do; it stands behind the person.
const Capture* TextOf(const Taken& taken) {
  const Capture* text = taken.Find("text");
  return text != nullptr ? text : taken.Find(taken.form.time_slot);
}

bool IsNumber(const Token& token) {
  return token.word.In(List::kNumbers) || token.norm.find_first_not_of("0123456789.:") == token.norm.npos;
}

bool HoldsTime(Tokens run) {
  for (size_t i = 0; i < run.size(); ++i) {
    const Word& word = run[i].word;
    if (word.In(List::kDayWords) || word.In(List::kClockWords) || word.In(List::kTimeWords)) return true;
    if (i > 0 && word.In(List::kHourWords) && IsNumber(run[i - 1])) return true;
  }
  return false;
}

bool IsTime(const Token& token) {
  const Word& word = token.word;
  return word.In(List::kDayWords) || word.In(List::kClockWords) || word.In(List::kTimeWords) ||
         word.In(List::kHourWords) || word.In(List::kTimeFillers) || IsNumber(token);
}

bool TellsOfNothing(const Token& token) {
  const Word& word = token.word;
  return word.In(List::kEventWords) || word.In(List::kNoContent) || word.In(List::kDanglingEnds);
}

}  // namespace

std::optional<Refusal> UnclearText(const Taken& taken) {
  const Capture* text = taken.Find("text");
  if (text == nullptr || text->run.data()[-1].punctuation) return std::nullopt;
  const auto start = std::ranges::find_if_not(text->run, IsTime);
  const bool is_plain = start != text->run.end() && !start->word.In(List::kTextLeads) && !text->run.HasColon();
  if (is_plain) return std::nullopt;
  return Refusal{"G12", "no plain start of the text " + Quote(text->run.front().raw)};
}

std::optional<Refusal> FinishedTask(const Taken& taken) {
  const Tokens task = taken.Find(taken.form.time_slot)->run;
  if (task.data()[-1].IsColon() || !task.back().word.In(List::kFinished)) return std::nullopt;
  return Refusal{"G12", "tells of a task that is done"};
}

std::optional<Refusal> UnclearRecipient(const Taken& taken) {
  if (auto refusal = UnclearText(taken)) return refusal;
  const Capture* person = taken.Find("person");
  const Capture* text = TextOf(taken);
  if (person == nullptr || text == nullptr || !IsPerson(*person->kind, person->run)) return std::nullopt;
  const Token& before = text->run.data()[-1];
  if (before.IsColon()) return std::nullopt;

  Tokens rest = text->run;
  const bool joined = rest.size() > 1 && rest.front().word.In(List::kConjunctions);
  if (joined) rest = rest.Part(1, rest.size());
  const bool nothing_between = &before == &person->run.back();
  const bool unclear = nothing_between || joined ? BeginsWithPerson(*person->kind, rest, 1)
                                                 : BeginsWithPeople(*person->kind, rest) ||
                                                       (rest.HasColon() && BeginsWithPerson(*person->kind, rest, 2));
  if (!unclear) return std::nullopt;
  return Refusal{"G12", "recipient may go on with " + Quote(rest.front().raw)};
}

std::optional<Refusal> NoTask(const Taken& taken) {
  const Tokens task = taken.Find(taken.form.time_slot)->run;
  if (!task.front().word.In(List::kBeing) && !task.back().word.In(List::kBeing)) return std::nullopt;
  return Refusal{"G12", "tells what shall become of something"};
}

std::optional<Refusal> TimedSwitching(const Taken& taken) {
  for (const auto& [name, kind, run] : taken.captures) {
    if (!name.starts_with("target") && name != "area") continue;
    if (HoldsTime(run)) return Refusal{"G08", "a time in the name of a device or room"};
    if (run.back().word.In(List::kDanglingEnds)) return Refusal{"G09", "the name of a device or room goes on"};
  }
  return std::nullopt;
}

std::optional<Refusal> NoNewEvent(const Taken& taken) {
  const Tokens title = taken.Find(taken.form.time_slot)->run;
  if (std::ranges::all_of(title, TellsOfNothing)) return Refusal{"G12", "empty title"};
  const auto off = std::ranges::find_if(
      title, [](const Token& token) { return token.word.In(List::kDeleteVerbs) || token.word.In(List::kCancelled); });
  // Behind a verb that makes one, such a word is a part of the title.
  if (taken.pattern != 0 || off == title.end()) return std::nullopt;
  return Refusal{"G13", "an appointment that is called off or moved " + Quote(off->raw)};
}

}  // namespace kesp::fastpath
