/*
 * Finds the words of an answer that fill an open slot of a waiting command. The functions work by
 * trial: they build a candidate text, alone or joined to what was said before, let the resolver,
 * the duration parser, the directory or the home judge it, and return the first that is
 * understood. Most give back words rather than values, so the slot can be filled and resolved
 * again like any spoken one. The order of candidates decides: the fuller reading comes before the
 * shorter.
 */
#include "pipeline/road/filling.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/expression.h"
#include "base/text.h"
#include "lang/time/durations.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

std::string Filling(const Command& waiting, std::string_view utterance, std::string_view slot) {
  return words::Filling(utterance, slot, *waiting.language.words);
}

core::TimeValue Resolve(const Command& command, std::string_view phrase) {
  return command.language.times->Resolve(phrase, command.request().recorded_at,
                                         words::TimeKindOf(command.intent.capability));
}

// Also one that is over, or not sure: then the question comes again.
bool IsTime(const core::TimeValue& time) { return time.certainty != core::certainty::kNotUnderstood; }

// A part of the text from which the words were taken.
std::string Part(std::span<const std::string_view> words) {
  // Runs from the start of the first word to the end of the last, with whatever stands between
  // them. The views must therefore be neighbours in one text that is still alive.
  return words.empty() ? "" : std::string(words.front().data(), words.back().data() + words.back().size());
}

// The part of an answer that fits, when hardly more is said: "Fünf Minuten" of "Fünf Minuten reichen". Empty for none.
template <class Fits>
std::string Within(std::string_view answer, Fits fits) {
  constexpr size_t kMostBeside = 2;  // words beside it
  const std::vector<std::string_view> words = text::Words(answer);
  // Goes from the whole answer to shorter runs, so the longest fit wins. "Fünf Minuten reichen"
  // fails as a whole; with one word beside, the first run is "Fünf Minuten". The bound on the word
  // count keeps a run from being empty.
  for (size_t beside = 0; beside <= kMostBeside && beside < words.size(); ++beside) {
    for (size_t first = 0; first <= beside; ++first) {
      std::string part = Part(std::span(words).subspan(first, words.size() - beside));
      if (fits(part)) return part;
    }
  }
  return "";
}

// The time in "Sagen wir Freitag" and "Make it 4 pm".
std::string TimeAmong(const Command& command, std::string_view answer) {
  constexpr size_t kMostBeside = 3;
  const auto found = command.language.times->Extract(answer, command.request().recorded_at,
                                                     words::TimeKindOf(command.intent.capability));
  // A time with more than three words around it is taken for part of another sentence and gives
  // nothing; the search by runs of words is for answers in which no time was found at all.
  if (found) return text::Words(found->rest).size() <= kMostBeside ? found->phrase : "";
  return Within(answer, [&](std::string_view part) { return IsTime(Resolve(command, part)); });
}

// "Freitag" of "Freitag um 15 Uhr": another hour leaves the day as it was.
std::string DayIn(const Command& command, std::string_view phrase) {
  // Drops words from the end until what is left is a date without an hour. Words ahead of the day
  // are not dropped.
  for (std::vector<std::string_view> words = text::Words(phrase); !words.empty(); words.pop_back()) {
    std::string day = Part(words);
    if (const core::TimeValue time = Resolve(command, day); !time.start && !time.date.empty()) return day;
  }
  return "";
}

// "um 3" of "morgen um 3" when the day was "morgen" before. Said twice, the second would be the time of day.
std::string_view BehindDay(std::string_view answer, std::string_view day) {
  const std::vector<std::string_view> known = text::Words(day);
  for (const std::string_view word : text::Words(answer)) {
    const auto is_word = [word](std::string_view other) { return text::EqualIgnoringCase(word, other); };
    // The word is a view into the answer, so the distance between the pointers is its offset. If
    // each word belongs to the day, the answer stays whole.
    if (std::ranges::none_of(known, is_word)) return answer.substr(static_cast<size_t>(word.data() - answer.data()));
  }
  return answer;
}

}  // namespace

std::string TimeFrom(const Command& waiting, std::string_view utterance, bool is_request) {
  constexpr size_t kLongest = 20;  // in words
  if (text::Words(utterance).size() > kLongest) return "";
  const std::string_view spoken = text::Trim(words::Corrected(utterance));
  // A shift such as "eine Stunde später" is returned as said, before the search for a point in
  // time can read it as one.
  if (waiting.intent.capability == "event.move" && LaterBy(waiting, spoken)) return std::string(spoken);
  std::string answer = Filling(waiting, utterance, "time");
  if (!IsTime(Resolve(waiting, answer)) && IsTime(Resolve(waiting, spoken))) answer = spoken;  // "Am 20."
  if (!IsTime(Resolve(waiting, answer))) {
    // A new request gets no search for a time inside longer wording, which could belong to the
    // request itself. For an answer the code goes on even when nothing is found, as the words may
    // make sense behind the earlier time.
    if (is_request) return "";
    std::string time = TimeAmong(waiting, spoken);
    if (time.empty()) time = TimeAmong(waiting, answer);
    if (!time.empty()) answer = std::move(time);
  }
  std::string before = waiting.Said("time");
  // With no time in the slot, the part of the utterance ahead of its correction serves as the
  // earlier time.
  if (before.empty()) before = utterance.substr(0, utterance.size() - words::Corrected(utterance).size());
  const std::string day = DayIn(waiting, before);
  if (!day.empty() && Resolve(waiting, answer).start && !DayIn(waiting, answer).empty()) return answer;  // another day
  // First all that was said before, then just its day. With "Freitag um 15 Uhr" before and "um 16
  // Uhr" now, the second round tries "Freitag um 16 Uhr".
  for (const std::string& kept : {before, day}) {
    if (kept.empty()) continue;
    std::string both = Format("{} {}", kept, BehindDay(answer, day));
    const core::TimeValue first = Resolve(waiting, kept);
    const core::TimeValue whole = Resolve(waiting, both);
    // If both together resolve to the same as the earlier words alone, the answer was not taken
    // in, and the next candidate has its turn.
    const bool is_new = whole.start != first.start || whole.date != first.date || whole.certainty != first.certainty;
    if (IsTime(whole) && is_new) return both;
  }
  return IsTime(Resolve(waiting, answer)) ? answer : "";
}

std::optional<Duration> LengthOf(const Command& command, std::string_view said) {
  if (said.empty()) return std::nullopt;
  if (const std::optional<Duration> hours = command.language.duration(said)) return hours;
  // Days and weeks are what the resolver counts from any day on, behind a word of both languages.
  const auto count = [&](const Time& from) -> std::optional<int64_t> {
    // Counted in calendar days of the user's zone, from the day of `from` to the day the resolver
    // finds.
    const core::TimeValue then =
        command.language.times->Resolve(Format("in {}", said), from, core::TimeKind::kDeadline);
    const std::optional<CivilDay> day = ParseDay(then.date);
    if (!day || then.start) return std::nullopt;  // "um Mittag" is a time
    return *day - CivilDay(from.Reading());
  };
  constexpr std::chrono::hours kDay(24);
  const Time now = command.request().recorded_at.In(command.language.zone);
  const std::optional<int64_t> days = count(now);
  // The count is made from now and from 24 hours later. "Drei Tage" gives 3 both times and so 72
  // hours, while a fixed date is a day nearer the second time and gives none.
  return days && days == count(now + kDay) ? std::optional(*days * kDay) : std::nullopt;  // "April" is no length
}

std::optional<Duration> LaterBy(const Command& command, std::string_view said) {
  return lang::time::Difference(said, [&command](std::string_view length) { return LengthOf(command, length); });
}

std::string LengthFrom(const Command& waiting, std::string_view utterance, bool is_request) {
  const auto is_length = [&](std::string_view text) { return waiting.language.duration(text).has_value(); };
  std::string answer = Filling(waiting, utterance, "duration");
  if (is_length(answer)) return answer;
  // A bare number gets its unit here: "Zehn" is no length, but "Zehn min" is, and that text is
  // returned. It comes after the check of the answer itself, so a unit that was said is kept.
  if (std::string minutes = answer + " min"; is_length(minutes)) return minutes;
  return is_request ? "" : Within(answer, is_length);
}

std::string AreaFrom(const Road& road, const Command& waiting, std::string_view utterance) {
  const std::string answer = Filling(waiting, utterance, "area");
  const std::string before = waiting.Said("area");
  // The joined form goes first: with "Bad" before and "im Keller" now, "Bad im Keller" is tried
  // ahead of "im Keller".
  for (const std::string& area : {before.empty() ? "" : Format("{} {}", before, answer), answer}) {
    if (area.empty()) continue;
    core::Intent intent = waiting.intent;
    intent.spans["area"] = area;
    const std::optional<core::DeviceValue> found = road.parts().DevicesOf(intent, waiting.request());
    const bool is_known = found && found->error.empty();
    // Several sockets in the room are another question.
    if (is_known && (found->candidates.empty() || found->candidate_slot == "target")) return area;
  }
  return "";
}

bool MayBePlace(const Road& road, const Command& waiting, const std::string& slot, const std::string& name) {
  core::Intent intent = waiting.intent;
  intent.spans[slot] = name;
  const std::optional<core::DeviceValue> found = road.parts().DevicesOf(intent, waiting.request());
  if (found && found->error.empty()) return true;
  // Three shapes pass: a single word, one or two words behind prepositions or articles, and a word
  // followed by one for a room, a light or a position, as in "Living room". Small talk is ruled
  // out afterwards, since a single word would fit the first shape.
  static const Expression kName(
      R"((?i)^(?:\S+|(?:(?:im|in|am|an|auf|beim|bei|on|at|the|der|die|den|dem|meine?[mnr]?|unsere?[mnr]?|my|our)\s+)+)"
      R"((?:\S+\s+)?\S+|\S+\s+(?:\pL*(?:raum|zimmer|licht|lampe)|room|lights?|lamp|oben|unten|upstairs|downstairs))$)");
  return kName.Find(name) && !words::IsSmallTalk(name, 0);
}

std::string NameFrom(const Road& road, const Command& waiting, std::string_view utterance) {
  static const Expression kAtEnd(R"((?:^|\s)(?i:an|to)\s+(?P<name>\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*){0,2}))"
                                 R"((?:\s+(?:bitte|please|instead|stattdessen))?[\s.!]*$)");
  const std::string_view answer = text::Trim(words::BehindNo(utterance));
  std::string name = Filling(waiting, answer, "person");
  const auto is_sure = [&](std::string_view said) {
    return road.Person(waiting, said, words::PurposeOf(waiting.intent.capability)).certainty == core::certainty::kSure;
  };
  if (is_sure(name)) return name;
  const std::optional<Match> to = kAtEnd.Find(answer);  // "Das sollte doch an Anna gehen" does not end so
  if (to && is_sure((*to)["name"])) return std::string((*to)["name"]);
  // A mailbox knows more people: "Nein, an Tom".
  constexpr size_t kLongestName = 3;  // in words
  constexpr std::string_view kTo[] = {"an", "für", "to", "for"};
  // Looks at the words ahead of the name, but only when a leading no was cut off and the name ends
  // the answer. "Nein, an Tom" leaves "an" there, which marks Tom as the recipient. Without the no
  // the list stays empty, and an unknown name is not accepted.
  const bool is_end = answer != text::Trim(utterance) && answer.ends_with(name);
  const std::vector<std::string_view> before = text::Words(answer.substr(0, is_end ? answer.size() - name.size() : 0));
  const bool is_addressed = std::ranges::any_of(before, [&](std::string_view word) {
    return std::ranges::any_of(kTo, [&](std::string_view to) { return text::EqualIgnoringCase(word, to); });
  });
  const bool is_for_mail = waiting.intent.capability.starts_with("mail.");
  return is_for_mail && is_addressed && text::Words(name).size() <= kLongestName ? name : "";
}

}  // namespace kesp::pipeline
