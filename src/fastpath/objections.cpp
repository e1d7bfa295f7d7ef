/*
 * Second looks at a template that already fits: each objection reads the captured words and either
 * returns nothing, which lets the template keep the utterance, or a Refusal with a guard's id and
 * a reason. They judge by word lists and by position, not by meaning. A captured run is a view
 * into the tokens of the whole utterance, so run.data()[-1] is the token before it; that may be
 * read only where something stands before the capture. Runs are taken to hold at least one token,
 * as front() and back() are used without a check.
 */
#include "fastpath/objections.h"

#include <algorithm>

#include "base/contains.h"

namespace kesp::fastpath {
namespace {

// A slot kind without a check of its own takes any words for a person, which makes the objections
// built on this stricter.
bool IsPerson(const SlotKind& kind, Tokens run) { return kind.check == nullptr || kind.check(run); }

// "Peter", and "my wife" where two words may be one name.
bool BeginsWithPerson(const SlotKind& kind, Tokens run, size_t words) {
  // Tries the first word, then the first two, up to `words`, but no more than there are; an empty
  // run gives false.
  for (size_t length = 1; length <= std::min(words, run.size()); ++length) {
    if (IsPerson(kind, run.Part(0, length))) return true;
  }
  return false;
}

// "Peter und Max, …": at least two names, each with a conjunction or punctuation behind it.
bool BeginsWithPeople(const SlotKind& kind, Tokens run) {
  // In "Peter und Max, …" the "und" at 1 closes the name from 0 to 1, the comma at 3 closes the
  // one from 2 to 3, and the second makes it true. "Peter und Max" alone is not enough, since
  // nothing closes the second name. Two separators in a row, or a part that is no person, end the
  // search at once.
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
  // May be null when the template has neither slot, so the caller has to check.
  const Capture* text = taken.Find("text");
  return text != nullptr ? text : taken.Find(taken.form.time_slot);
}

// Stricter than IsTime, because names of devices and rooms may hold numbers: a number alone does
// not count, and an hour word counts only directly behind a number.
bool HoldsTime(Tokens run) {
  for (size_t i = 0; i < run.size(); ++i) {
    const Word& word = run[i].word;
    if (word.In(List::kDayWords) || word.In(List::kClockWords) || word.In(List::kTimeWords)) return true;
    if (i > 0 && word.In(List::kHourWords) && run[i - 1].IsNumber()) return true;
  }
  return false;
}

// Judges one token without its neighbours, so bare numbers, hour words and fillers pass too. It
// serves to skip or measure stretches of time words, not to prove that a time was said.
bool IsTime(const Token& token) {
  const Word& word = token.word;
  return word.In(List::kDayWords) || word.In(List::kClockWords) || word.In(List::kTimeWords) ||
         word.In(List::kHourWords) || word.In(List::kTimeFillers) || token.IsNumber();
}

// Whether the words go on with the "note" or "task" before them instead of telling what is in it.
bool SpeaksOfItself(Tokens run) {
  // The order of the steps matters. A first word of handling or fate decides even if a colon
  // follows; after that a colon means that content is given. One word is settled before the last
  // step, where all_of over an empty rest would otherwise be true for a lone lead word.
  const Word& first = run.front().word;
  if (first.In(List::kHandling) || first.In(List::kFate)) return true;
  if (run.HasColon()) return false;
  if (run.size() == 1) return first.In(List::kCancelled) || first.In(List::kFinished);
  const auto leads_to_time = [](const Token& a, const Token& b) { return a.word.In(List::kTextLeads) && IsTime(b); };
  if (run.back().word.In(List::kHandling) && std::ranges::adjacent_find(run, leads_to_time) != run.end()) {
    return true;  // "Müll auf morgen verschieben"
  }
  return first.In(List::kTextLeads) && std::ranges::all_of(run.Part(1, run.size()), IsTime);  // "von gestern"
}

// "when I leave", and not "when are you coming"
bool BeginsWithCondition(Tokens run) {
  // A condition word with nothing behind it counts as a condition; a question verb right after it
  // turns it into a question.
  if (!run.front().word.In(List::kConditions)) return false;
  return run.size() == 1 || !run[1].word.In(List::kQuestionVerbs);
}

// "am Freitag", "nachher vom Büro schicken", and not "morgen kann ich dir das Foto schicken"
bool TellsWhenToSend(Tokens run) {
  // "nachher vom Büro schicken" begins with a time and ends with a handling verb, so it tells when
  // to send. In "morgen kann ich dir das Foto schicken" the question verb "kann" blocks that way,
  // and words such as "Foto" fail the second, so it stays a text.
  if (!IsTime(run.front())) return false;
  if (run.back().word.In(List::kHandling) && !run.AnyIn(List::kQuestionVerbs)) return true;
  return std::ranges::all_of(run,
                             [](const Token& token) { return IsTime(token) || token.word.In(List::kDanglingEnds); });
}

bool TellsOfNothing(const Token& token) {
  const Word& word = token.word;
  return word.In(List::kEventWords) || word.In(List::kNoContent) || word.In(List::kDanglingEnds);
}

}  // namespace

std::optional<Refusal> UnclearText(const Taken& taken) {
  const Capture* text = taken.Find("text");
  // Punctuation right before the text marks where it starts, so there is nothing left to doubt.
  // Reading that token needs a text that does not open the utterance.
  if (text == nullptr || text->run.data()[-1].punctuation) return std::nullopt;
  const auto opens_none = [](const Token& token) {
    return token.word.In(List::kTextLeads) || token.word.In(List::kHandling);
  };
  // Skips the times at the front, but stops at an opener even if that word could pass as a time.
  const auto start =
      std::ranges::find_if(text->run, [&](const Token& token) { return opens_none(token) || !IsTime(token); });
  // The test for the end must come first, as the later ones use *start and a run that is not
  // empty. A text of nothing but times is therefore not plain. The condition is looked for behind
  // the leading times, while TellsWhenToSend needs the whole run with them.
  const bool is_plain = start != text->run.end() && !opens_none(*start) && !text->run.HasColon() &&
                        !BeginsWithCondition(Tokens(start, text->run.end())) && !TellsWhenToSend(text->run);
  if (is_plain) return std::nullopt;
  return Refusal{"G12", "no plain start of the text " + Quote(text->run.front().raw)};
}

std::optional<Refusal> OldTask(const Taken& taken) {
  const Tokens task = taken.Find(taken.form.time_slot)->run;
  // Here only a colon settles it; a comma before the task does not.
  if (task.data()[-1].IsColon()) return std::nullopt;
  // SpeaksOfItself heeds a finished word only when it stands alone, so one at the end of a longer
  // task is checked here.
  if (!SpeaksOfItself(task) && !task.back().word.In(List::kFinished)) return std::nullopt;
  return Refusal{"G12", "tells of a task that there is"};
}

std::optional<Refusal> OldNote(const Taken& taken) {
  const Tokens note = taken.Find("content")->run;
  // Has to be tested before the token in front is read: a note that opens the utterance has none,
  // and is accepted.
  const bool opens = note.data() == taken.tokens.data();
  if (opens || note.data()[-1].IsColon()) return std::nullopt;
  // Catches "von Anna vorlesen", which SpeaksOfItself lets through because no time follows "von".
  const bool handled =
      !note.HasColon() && note.front().word.In(List::kTextLeads) && note.back().word.In(List::kHandling);
  if (!handled && !SpeaksOfItself(note)) return std::nullopt;  // "von Anna vorlesen"
  return Refusal{"G12", "tells of a note that there is"};
}

std::optional<Refusal> UnclearRecipient(const Taken& taken) {
  // The start of the text is judged first, so its refusal wins over a doubt about the recipient.
  if (auto refusal = UnclearText(taken)) return refusal;
  const Capture* person = taken.Find("person");
  const Capture* text = TextOf(taken);
  if (person == nullptr || text == nullptr || !IsPerson(*person->kind, person->run)) return std::nullopt;
  const Token& before = text->run.data()[-1];
  if (before.IsColon()) return std::nullopt;

  Tokens rest = text->run;
  // A conjunction is cut off only if more words follow, which keeps `rest` from becoming empty.
  const bool joined = rest.size() > 1 && rest.front().word.In(List::kConjunctions);
  if (joined) rest = rest.Part(1, rest.size());
  // Compares addresses: the token before the text is the last one of the person, so no word or
  // sign parts them. Then, or after a conjunction, one more name at the start of the text is
  // enough for doubt, as it may belong to the recipients. With something in between it takes two
  // closed names, or a colon in the rest and a person of up to two words at its start.
  const bool nothing_between = &before == &person->run.back();
  const bool unclear = nothing_between || joined ? BeginsWithPerson(*person->kind, rest, 1)
                                                 : BeginsWithPeople(*person->kind, rest) ||
                                                       (rest.HasColon() && BeginsWithPerson(*person->kind, rest, 2));
  if (!unclear) return std::nullopt;
  return Refusal{"G12", "recipient may go on with " + Quote(rest.front().raw)};
}

std::optional<Refusal> NoTask(const Taken& taken) {
  // Only the first and the last word are looked at; the same word in the middle of a task is no
  // objection.
  const Tokens task = taken.Find(taken.form.time_slot)->run;
  if (!task.front().word.In(List::kBeing) && !task.back().word.In(List::kBeing)) return std::nullopt;
  return Refusal{"G12", "tells what shall become of something"};
}

std::optional<Refusal> AskedReminder(const Taken& taken) {
  const Tokens title = taken.Find(taken.form.time_slot)->run;
  // Times at the front are passed over, so a question word behind them is still found. One that
  // can also open a condition is let through.
  const auto first = std::ranges::find_if_not(title, IsTime);
  const bool asks = first != title.end() && first->word.In(List::kQuestionWords) && !first->word.In(List::kConditions);
  if (!asks) return std::nullopt;
  return Refusal{"G04", "asks for what was said " + Quote(first->raw)};
}

// Takes the words of a language as arguments, so it cannot stand in a template itself; an
// objection with just the Taken has to call it. The template must capture "title".
std::optional<Refusal> TaskOfList(const Taken& taken, std::initializer_list<std::string_view> leads,
                                  std::string_view list) {
  const Tokens title = taken.Find("title")->run;
  // The list must come at or behind the first lead. With the leads {"auf"} and the list "liste",
  // "Milch auf die Einkaufsliste" is refused, as compounds count by their ending, and "Liste
  // prüfen" passes: without a lead the range searched is empty.
  const auto lead = std::ranges::find_if(title, [&](const Token& token) { return Contains(leads, token.norm); });
  const auto is_list = [&](const Token& token) { return token.norm.ends_with(list); };
  if (std::none_of(lead, title.end(), is_list)) return std::nullopt;
  return Refusal{"G12", "a list is no part of the title"};
}

std::optional<Refusal> NoItem(const Taken& taken) {
  const auto says_more = [](const Token& token) {
    const Word& word = token.word;
    return word.In(List::kImperatives) || word.In(List::kQuestionVerbs) || word.In(List::kQuestionWords) ||
           word.In(List::kNegations) || word.In(List::kNoItem);
  };
  // Slots that the template lacks are skipped. One such word anywhere in a capture refuses the
  // utterance, though the reason quotes the first word of the capture, not the one that was found.
  for (const char* const name : {"item", "items", "list"}) {
    const Capture* const item = taken.Find(name);
    if (item == nullptr || std::ranges::none_of(item->run, says_more)) continue;
    return Refusal{"G12", "no item for a list " + Quote(item->run.front().raw)};
  }
  return std::nullopt;
}

std::optional<Refusal> TimedSwitching(const Taken& taken) {
  for (const auto& [name, kind, run] : taken.captures) {
    // The prefix lets a template have several targets, each under its own name.
    if (!name.starts_with("target") && name != "area") continue;
    // Within a capture a time is reported before an unfinished name, so a run with both gets G08.
    if (HoldsTime(run)) return Refusal{"G08", "a time in the name of a device or room"};
    if (run.back().word.In(List::kDanglingEnds)) return Refusal{"G09", "the name of a device or room goes on"};
  }
  return std::nullopt;
}

std::optional<Refusal> NoNewEvent(const Taken& taken) {
  const Tokens title = taken.Find(taken.form.time_slot)->run;
  // Holds for all patterns, unlike the check below.
  if (std::ranges::all_of(title, TellsOfNothing)) return Refusal{"G12", "empty title"};
  // A handling verb counts only as the second word, found by its address, which works because the
  // lambda gets the tokens by reference. Delete verbs and cancelled words count anywhere in the
  // title. The result matters only for pattern 0, so a language must put its wording without a
  // creating verb first among the patterns of the template; moving another one there changes what
  // is refused.
  const auto off = std::ranges::find_if(title, [&](const Token& token) {
    const bool goes_on = &token == &title.front() + 1 && token.word.In(List::kHandling);  // "Termin vorlesen"
    return goes_on || token.word.In(List::kDeleteVerbs) || token.word.In(List::kCancelled);
  });
  // Behind a verb that makes one, such a word is a part of the title.
  if (taken.pattern != 0 || off == title.end()) return std::nullopt;
  return Refusal{"G13", "tells of an appointment that there is " + Quote(off->raw)};
}

}  // namespace kesp::fastpath
