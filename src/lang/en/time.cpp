/*
 * Turns an English time phrase into a result or a search window. Translate rewrites the phrase
 * first, ReadPhrase parses that text, and a Resolver works out what it means at the given time.
 * Where English leaves a choice, as with "next friday" or "3/4", both readings are resolved, and
 * the one not taken is kept as an alternative with lowered certainty. ParseTime and Moved share
 * this path; WindowOf has its own and can fall back on MailWhen.
 */
#include "lang/en/time.h"

#include <algorithm>
#include <span>
#include <string>
#include <utility>

#include "base/text.h"
#include "lang/en/mail_when.h"
#include "lang/en/translate.h"
#include "lang/time/calendar.h"
#include "lang/time/days.h"
#include "lang/time/grammar.h"
#include "lang/time/moved.h"
#include "lang/time/question.h"
#include "lang/time/tokens.h"
#include "lang/time/window.h"

namespace kesp::lang::en {
namespace {

using namespace core::certainty;
using time::Result;

constexpr size_t kMaxBytes = 400;  // no time phrase is longer, and each byte of one is looked at many times

struct Reason {
  std::string_view german;
  std::string_view english;
};

// Looked up by the exact German text, quotation marks included, so a reason reworded where it
// arises must be reworded here too.
constexpr Reason kReasons[] = {
    {"„bis“ ohne Ziel", "\"by\" without a target"},
    {"6 und 7 Uhr: morgens oder abends", "6 or 7 o'clock: morning or evening"},
    {"6/7 Uhr ohne Tageszeit: morgens angenommen", "6/7 o'clock without am/pm: morning assumed (F3)"},
    {"Datum nicht eindeutig", "date is ambiguous"},
    {"ganztägig ohne Tag", "all day without a day"},
    {"kein passender Termin im Kalender", "no matching event in the calendar"},
    {"keine Zeitangabe gefunden", "no time expression found"},
    {"keine zulässige Lesart der Uhrzeit", "no valid reading of the clock time"},
    {"leerer Ausdruck", "empty expression"},
    {"liegt in der Vergangenheit", "lies in the past"},
    {"mehrere passende Termine", "several matching events"},
    {"nur das Ende genannt", "only the end is known"},
    {"orts- oder zustandsbezogener Auslöser wird nicht unterstützt", "location or state triggers are not supported"},
    {"Serie ohne Vorkommen", "recurrence without occurrence"},
    {"Termin läge in der Vergangenheit", "appointment would be in the past"},
    {"Termin ohne Uhrzeit", "appointment without a time"},
    {"Uhrzeit der Serie mehrdeutig", "time of the recurrence is ambiguous"},
    {"Uhrzeit heute schon vorbei", "time lies in the past"},
    {"Uhrzeit liegt in der Vergangenheit", "time lies in the past"},
    {"Uhrzeit ohne Tag mehrdeutig", "time without a day is ambiguous"},
    {"unbestimmt", "unspecified"},
    {"ungültiges Datum", "invalid date"},
    {"Zeitraum nicht eindeutig", "period is ambiguous"},
    {"Zeitraum nicht verstanden", "period not understood"},
};

std::string English(std::string_view reason) {
  constexpr std::string_view kUnknown = "nicht verstanden: ";
  if (reason.starts_with(kUnknown)) return Format("not understood: {}", reason.substr(kUnknown.size()));
  const auto found = std::ranges::find(kReasons, reason, &Reason::german);
  // A reason that is not in the table passes unchanged, as do those this file already sets in
  // English.
  return std::string(found == std::end(kReasons) ? reason : found->english);
}

// "Next friday" may be this week's or next week's: the United States mean the later one. False when there is no choice.
bool TakeNextWeeks(const time::Resolver& resolver, time::Phrase& phrase) {
  bool taken = false;
  for (auto* day : {&phrase.day, &phrase.day_end, &phrase.until}) {
    // Only a "next" day with a second reading is changed; otherwise the caller would have no real
    // choice to report.
    if (!*day || (*day)->modifier != time::Modifier::kNext || Day(resolver, **day).alternatives.empty()) continue;
    (*day)->modifier = time::Modifier::kNextWeek;
    taken = true;
  }
  return taken;
}

// What the phrase means, with the codes of what its translation has chosen.
Result Resolve(const time::Resolver& resolver, time::Phrase phrase, std::span<const std::string_view> codes) {
  Result nearest = resolver.Resolve(phrase);
  AddRules(nearest, codes);
  if (!TakeNextWeeks(resolver, phrase)) return nearest;
  Result result = resolver.Resolve(phrase);
  AddRules(result, codes);
  if (result == nearest) return nearest;  // the day does not count in "next friday after lunch"

  std::ranges::replace(result.rules, "W5", "W2");
  AddRules(result, {"US-W2"});
  Worsen(result, kRelevant);
  // A certainty that was already worse stays, and so does the reason that goes with it.
  if (result.certainty == kRelevant) result.reason = "\"next <weekday>\": the one in next week assumed";
  if (nearest.HasValue()) {
    // On a Wednesday, "next friday" gives the one in nine days, with the one in two days as first
    // alternative. That one's own alternatives are dropped to avoid nesting.
    nearest.alternatives.clear();
    result.alternatives.insert(result.alternatives.begin(), std::move(nearest));
  }
  return result;
}

std::string DayKey(const Result& result) {
  // A result without start may have dtstart; with neither, the date and from texts are the key.
  // The time of day does not count when start or dtstart is set.
  const auto& start = result.start ? result.start : result.dtstart;
  return start ? ToText(time::DayOf(*start)) : result.date + result.from;
}

// The reading of a date such as "3/4" with the day first.
void AddDayFirst(const time::Resolver& resolver, std::string_view text, Result& result) {
  auto phrase = ReadPhrase(time::Tokens(text, time::English()), time::English());
  if (!phrase) return;
  Result other = Resolve(resolver, *std::move(phrase), {});
  if (!other.HasValue()) return;
  Worsen(result, kMinor);
  // "3/4" is March 4 in one reading and April 3 in the other, so the choice matters. "5/5" is the
  // same day in both and adds no more than kMinor.
  if (DayKey(other) != DayKey(result)) {
    Worsen(result, kRelevant);
    result.reason = "numeric date read as month/day (US); day/month kept as alternative";
  }
  result.alternatives.push_back(std::move(other));
}

// What the translation has chosen between.
void AddChoices(const time::Resolver& resolver, const Translation& translation, Result& result) {
  if (result.certainty == kNotUnderstood || result.certainty == time::kUnsupported) return;
  if (translation.day_first) {
    Worsen(result, kRelevant);
    result.reason = "day/month order: only the day/month reading is a valid date";
  }
  if (!translation.alternative.empty()) AddDayFirst(resolver, translation.alternative, result);
}

// What the phrase means, or when the event takes place that is moved to it; null for none.
Result Parse(std::string_view phrase, const core::Event* moved, const Time& now, core::TimeKind kind,
             const time::Options& options) {
  if (phrase.size() > kMaxBytes) return time::NotUnderstood("no time expression found");
  Translation translation = Translate(phrase, kind);
  if (!translation.error.empty()) {
    Result result = time::NotUnderstood(translation.error);
    result.normalized = std::move(translation.text);
    return result;
  }
  const time::Tokens tokens(translation.text, time::English());
  auto parsed = ReadPhrase(tokens, time::English());
  Result result;
  if (parsed) {
    const time::Resolver resolver(time::English(), now, kind, options);
    // The event completes the phrase before it is resolved, while its length is added only after
    // the alternatives are in place.
    if (moved != nullptr) parsed = time::Completed(resolver, *std::move(parsed), *moved);
    result = Resolve(resolver, *std::move(parsed), translation.rules);
    AddChoices(resolver, translation, result);
    if (moved != nullptr) time::AddLength(resolver, *moved, result);
  } else {
    result = time::NotUnderstood(parsed.error());
  }
  result.normalized = tokens.Joined();
  result.reason = English(result.reason);
  for (Result& other : result.alternatives) other.reason = English(other.reason);
  return result;
}

}  // namespace

Result ParseTime(std::string_view phrase, const Time& now, core::TimeKind kind, const time::Options& options) {
  return Parse(phrase, nullptr, now, kind, options);
}

// Takes the same path as ParseTime, but with the event and fixed to an appointment.
Result Moved(std::string_view phrase, const core::Event& event, const Time& now, const time::Options& options) {
  return Parse(phrase, &event, now, core::TimeKind::kAppointment, options);
}

std::optional<core::Window> WindowOf(std::string_view phrase, const Time& now, const time::Options& options) {
  // Repeated here because this path does not go through Parse.
  if (phrase.size() > kMaxBytes) return std::nullopt;
  const time::Resolver resolver(time::English(), now, core::TimeKind::kDeadline, options);
  const Translation translation = Translate(phrase, core::TimeKind::kDeadline);
  auto question = translation.error.empty() ? time::ReadQuestion(translation.text, time::English()) : std::nullopt;
  if (question && question->special != time::Special::kPast) {
    // Only the later reading of "next" is used for the window; the nearer one is not kept.
    TakeNextWeeks(resolver, *question);
    return time::WindowOf(resolver, *question);
  }
  // Reached when the phrase was not understood as a question or speaks of the past. MailWhen gets
  // the original phrase, not the translation, and its window counts only with both ends set.
  const auto past = MailWhen(phrase, resolver.now);
  return past && past->from.IsSet() && past->to.IsSet() ? past : std::nullopt;
}

}  // namespace kesp::lang::en
