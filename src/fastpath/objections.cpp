#include "fastpath/objections.h"

#include <algorithm>

#include "fastpath/guards.h"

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

// What the person is told or is to do.
const Capture* TextOf(const Taken& taken) {
  const Capture* text = taken.Find("text");
  return text != nullptr ? text : taken.Find(taken.form.time_slot);
}

Refusal GoesOn(Tokens rest) { return {"G12", "recipient may go on with " + Quote(rest.front().raw)}; }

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

}  // namespace

std::optional<Refusal> UnclearRecipient(const Taken& taken) {
  const Capture* person = taken.Find("person");
  const Capture* text = TextOf(taken);
  if (person == nullptr || person->kind == nullptr || text == nullptr) return std::nullopt;
  if (text->run.data() <= &person->run.back() || !IsPerson(*person->kind, person->run)) return std::nullopt;
  const Token& before = text->run.data()[-1];
  if (before.IsColon()) return std::nullopt;

  Tokens rest = text->run;
  const bool joined = rest.front().word.In(List::kConjunctions);
  if (joined) rest = rest.Part(1, rest.size());
  if (rest.empty()) return std::nullopt;
  const bool nothing_between = &before == &person->run.back();
  const bool unclear = nothing_between || joined ? BeginsWithPerson(*person->kind, rest, 1)
                                                 : BeginsWithPeople(*person->kind, rest) ||
                                                       (rest.HasColon() && BeginsWithPerson(*person->kind, rest, 2));
  if (!unclear) return std::nullopt;
  return GoesOn(rest);
}

std::optional<Refusal> UnclearAssignee(const Taken& taken) {
  const Capture* person = taken.Find("person");
  const Capture* title = TextOf(taken);
  if (person == nullptr || person->kind == nullptr || title == nullptr) return std::nullopt;
  if (title->run.data() != &person->run.back() + 1 || !IsPerson(*person->kind, person->run)) return std::nullopt;
  Tokens rest = title->run;
  if (rest.size() > 1 && rest.front().word.In(List::kConjunctions)) {
    rest = rest.Part(1, rest.size());
    if (BeginsWithPerson(*person->kind, rest, 1)) return GoesOn(rest);
    return std::nullopt;
  }
  const auto comma = std::ranges::find(rest, true, &Token::punctuation);
  if (comma == rest.end() || !IsPerson(*person->kind, Tokens(rest.begin(), comma))) return std::nullopt;
  return GoesOn(rest);
}

std::optional<Refusal> NoTask(const Taken& taken, Traits being) {
  const Capture* title = TextOf(taken);
  if (title == nullptr || !(title->run.front().word.Is(being) || title->run.back().word.Is(being))) return std::nullopt;
  return Refusal{"G12", "tells how something shall be"};
}

std::optional<Refusal> ReportedReply(const Taken& taken, Traits clause) {
  const Capture* text = taken.Find("text");
  if (text == nullptr || !text->run.front().word.Is(clause) || text->run.data()[-1].IsColon()) return std::nullopt;
  return Refusal{"G12", "reported reply " + Quote(text->run.front().raw)};
}

std::optional<Refusal> TimedSwitching(const Taken& taken) {
  for (const auto& [name, kind, run] : taken.captures) {
    if ((name.starts_with("target") || name == "area") && HoldsTime(run)) {
      return Refusal{"G08", "a time in the name of a device or room"};
    }
  }
  return std::nullopt;
}

std::optional<Refusal> CancelledEvent(const Taken& taken) {
  const Capture* title = taken.Find("tt");
  if (taken.pattern != 0 || title == nullptr) return std::nullopt;
  const auto word = std::ranges::find_if(title->run, [](const Token& token) {
    return token.word.In(List::kDeleteVerbs) || token.word.In(List::kCancelled);
  });
  if (word == title->run.end()) return std::nullopt;
  return Refusal{"G13", "an appointment that is called off or moved " + Quote(word->raw)};
}

std::optional<Refusal> EmptyEvent(const Taken& taken, Traits empty) {
  const Capture* title = taken.Find("tt");
  const auto says_nothing = [&](const Token& token) { return token.word.Is(empty) || token.word.In(List::kNoContent); };
  if (title == nullptr || !std::ranges::all_of(title->run, says_nothing)) return std::nullopt;
  return Refusal{"G12", "empty title"};
}

}  // namespace kesp::fastpath
