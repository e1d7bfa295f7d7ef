/*
 * Puts the time of an intent right and makes a to-do of an event that is only a deadline.
 * UtteranceTime drops a time that belongs to a greeting and may fill the empty slot of a lone
 * reminder; TimeRepair widens or shortens a time that stands once in the utterance; Deadline looks
 * at the whole clause and may change the capability. Phrases are found in a part of the text and
 * moved back to offsets of the utterance before they are compared or stored. Each change is noted
 * for the trace, under V17 or V10.
 */
#include "pipeline/verify/times.h"

#include <algorithm>
#include <optional>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

// "Guten [Morgen], erinner mich an den Müll"
bool InGreeting(Scene& scene, std::string_view time) {
  const std::vector<Span>& places = scene.Places(time);
  const std::span<const Token> command = scene.utterance.command();
  // The last place decides: if the word is said again after the command begins, it may well be a
  // time.
  return !places.empty() && !command.empty() && places.back().end <= command.front().place.start;
}

// The longest time phrase in a part of the utterance that means a time.
std::optional<Span> TimeIn(const Scene& scene, const Span& part, core::TimeKind kind) {
  const std::string_view text = part.In(scene.utterance.text);
  const Scene::TimePhrase found = scene.background.times.Extract(text, scene.background.request.recorded_at, kind);
  if (!found || found->phrase.empty() || !IsUnderstood(found->value)) return std::nullopt;
  // The phrase was found inside the part, so the part's start is added to get its place in the
  // utterance.
  const size_t start = part.start + text.find(found->phrase);
  return Span{start, start + found->phrase.size()};
}

// Where the rest of a time may stand. In "Move lunch from 7 to 8" the old one goes before it.
Span AroundTime(const Scene& scene, const Intent& intent, const Span& time) {
  Span part = scene.ClauseOf(time.start);
  if (intent.capability != "event.move") return part;
  // Moves the start behind the last such word before the time. In "Move lunch from 7 to 8", with
  // the time "8" at 21, the part begins at 20, behind "to", and the "7" is out of reach.
  for (const Span& word : scene.words["verify:move_to"].Find(scene.utterance.text)) {
    if (part.start < word.end && word.end <= time.start) part.start = word.end;
  }
  return part;
}

// Whether the longer phrase says more of the time: "morgen um 8" does beside "um 8", "am Freitag" not beside "Freitag".
bool SaysMore(const Scene& scene, const Span& longer, const Span& time) {
  return longer.Holds(time) && std::ranges::any_of(scene.utterance.Within(longer), [&](const Token& token) {
           return !time.Holds(token.place) && !scene.words["verify:time_preposition"].Is(token.word);
         });
}

// "Morgen" [den ganzen Tag].
bool JoinAllDay(Scene& scene, Intent& intent, const Span& time) {
  const std::string_view duration = Said(intent, "duration");
  if (!scene.words["verify:allday"].In(duration)) return false;
  const std::string_view text = scene.utterance.text;
  for (const Span& place : scene.Places(duration)) {
    // The duration must follow the time with nothing but blanks between them, for the new time is
    // one unbroken piece of the utterance.
    if (place.start < time.end || !text::Trim(Span{time.end, place.start}.In(text)).empty()) continue;
    intent.spans["time"] = Span{time.start, place.end}.In(text);
    intent.spans.erase("duration");
    scene.Note("V17", "all-day phrase joined to the time");
    return true;
  }
  return false;
}

// Whether a phrase tells how long something is: "um eine Stunde", "by two days".
bool IsLength(const Scene& scene, std::string_view phrase, core::TimeKind kind) {
  const std::vector<Token> tokens = words::Tokens(phrase);
  if (tokens.size() < 2) return false;
  // Puts "in" in place of the first word: "um eine Stunde" becomes "in eine Stunde". If that can
  // be understood as a time, the phrase was a length. A single word leaves nothing to try and is
  // none.
  const std::string from_now = Format("in {}", phrase.substr(tokens[1].place.start));  // so both languages say it
  return IsUnderstood(scene.background.times.Resolve(from_now, scene.background.request.recorded_at, kind));
}

bool HasNumber(const Scene& scene, std::string_view text) {
  return scene.words["number"].In(text) || text.find_first_of("0123456789") != std::string_view::npos;
}

// Whether words of the clause say how long a state lasts, and not when something is due: "Oma ist bis Sonntag hier".
bool IsState(const Scene& scene, const Span& clause) {
  constexpr std::string_view kStates[] = {"are",   "bin",  "bleiben", "bleibt",  "he's",  "i'm",     "is",   "ist",
                                          "she's", "sind", "stay",    "staying", "stays", "they're", "we're"};
  return std::ranges::any_of(scene.utterance.Within(clause),
                             [&](const Token& token) { return Contains(kStates, token.word); });
}

}  // namespace

void UtteranceTime(Scene& scene, Intent& intent) {
  // Comes first, so that a reminder that loses its greeting here can still get a time from the
  // utterance below.
  if (InGreeting(scene, Said(intent, "time"))) {
    intent.spans.erase("time");
    scene.Note("V17", "a greeting is no time");
  }
  // With more than one intent, the time found may belong to another one.
  if (intent.capability != "reminder.create" || scene.intents.size() != 1 || !Said(intent, "time").empty()) return;
  if (!scene.corrections.empty()) return;  // the first time may be the wrong one
  const Scene::TimePhrase& found = scene.TimeFor(core::TimeKind::kReminder);
  if (!found || !IsUnderstood(found->value)) return;
  intent.spans["time"] = found->phrase;
  scene.Note("V17", "time from the utterance");
}

void TimeRepair(Scene& scene, Intent& intent) {
  const std::string time(Said(intent, "time"));
  const std::vector<Span>& places = scene.Places(time);
  // With several places it is open which is meant, and with none there is nothing to start from.
  // Once the all-day phrase is joined, the slot has changed and the place no longer fits it.
  if (places.size() != 1 || JoinAllDay(scene, intent, places.front())) return;
  const Span& place = places.front();
  const core::TimeKind kind = words::TimeKindOf(intent.capability);
  const Span clause = AroundTime(scene, intent, place);
  const auto repair = [&](const Span& phrase, std::string_view reason) {
    intent.spans["time"] = phrase.In(scene.utterance.text);
    scene.Note("V17", reason);
  };

  // Widening is tried even when the time is understood by itself: "um 8" is, but loses the day of
  // "morgen um 8".
  const std::optional<Span> whole = TimeIn(scene, clause, kind);
  if (whole && SaysMore(scene, *whole, place)) return repair(*whole, "time span widened");

  if (IsUnderstood(scene.background.times.Resolve(time, scene.background.request.recorded_at, kind))) return;
  // From here on the time could not be understood as it stands, so a shorter one is looked for
  // from its start. The maximum keeps the part from running backwards if the clause ends earlier.
  const std::optional<Span> part = TimeIn(scene, {place.start, std::max(place.start, clause.end)}, kind);
  // Only a phrase that starts with the slot and ends before it does is a cut. A length stays
  // whole, as it tells by how much and not when.
  if (!part || part->start != place.start || part->end >= place.end || IsLength(scene, time, kind)) return;
  const Span rest = {part->end, place.end};
  // What would be cut off must not matter: a number there is part of the time, and for an
  // appointment a second time is a choice the user left open.
  if (HasNumber(scene, rest.In(scene.utterance.text))) return;                    // "morgen zwischen 8 und 12"
  if (kind == core::TimeKind::kAppointment && TimeIn(scene, rest, kind)) return;  // "Montag oder Dienstag"
  repair(*part, "time span repaired");
}

void Deadline(Scene& scene, Intent& intent) {
  if (intent.capability != "event.create" || !Said(intent, "location").empty()) return;
  if (NamesPerson(scene, Said(intent, "title"))) return;  // "Heute noch Kino mit Anna"
  const std::vector<Span>& times = scene.Places(Said(intent, "time"));
  const std::vector<Span>& titles = scene.Places(Said(intent, "title"));
  if (times.empty() && titles.empty()) return;
  // The place of the time picks the clause; the title stands in when the time was not found.
  const Span clause = scene.ClauseOf((times.empty() ? titles : times).front().start);
  const std::string_view text = clause.In(scene.utterance.text);
  if (scene.words["verify:event_word"].In(text) || scene.words["verify:clock"].In(text)) return;

  const Scene::TimePhrase time =
      scene.background.times.Extract(text, scene.background.request.recorded_at, core::TimeKind::kDeadline);
  // A deadline word that is no preposition is enough by itself. One that opens with a preposition
  // must also stand in the phrase found as a deadline, in a clause that tells no state. The
  // offsets count from the start of the clause, as the search ran on its text.
  const auto is_due = [&](const Span& place) {
    const std::string_view word = place.In(text);
    if (!scene.words["verify:time_preposition"].Is(words::Tokens(word).front().word)) return true;
    return time && time->value.type == "deadline" && !words::Places(time->phrase, word).empty() &&
           !IsState(scene, clause);
  };
  // Also ends here when the clause has no deadline word at all.
  if (std::ranges::none_of(scene.words["verify:deadline"].Find(text), is_due)) return;
  // Time and title stay as they are; only the duration goes.
  intent.capability = "todo.create";
  intent.spans.erase("duration");
  scene.Note("V10", "deadline without an event: to-do");
}

}  // namespace kesp::pipeline::verify
