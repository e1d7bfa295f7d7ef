/*
 * Takes the title of a new event apart and brings the event's time in line with it. ReadTitle
 * first moves a calendar and a length out of the title, then uses the bare name to settle an
 * evening hour, and last works out the end or makes the event fill its day. The steps pass their
 * results on through the command alone, so each builds on what the earlier ones wrote and their
 * order matters. AskHalfOfDay changes nothing: it offers both halves of the day as choices while
 * the hour of a series is open.
 */
#include "pipeline/calendar/new_event.h"

#include <algorithm>
#include <chrono>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/language.h"
#include "base/text.h"
#include "pipeline/road/filling.h"
#include "pipeline/road/times.h"

namespace kesp::pipeline {
namespace {

// Writes the intent's span and the action's parameter together, so that the two cannot drift
// apart.
void Set(Command& command, const char* slot, const std::string& said) {
  command.intent.spans[slot] = said;
  command.action.params.Set(slot, said);
}

// Moves what stands behind the last of these words into a slot of its own, if that is what belongs there.
template <class Belongs>
void CutOff(Command& command, const char* slot, std::initializer_list<std::string_view> words, Belongs belongs) {
  const std::string title = command.action.params.Text("title");
  // A slot that is already filled wins, and the title then stays whole.
  if (!command.Said(slot).empty()) return;
  for (const std::string_view word : words) {
    // The blanks make it match whole words only. In "Kino im Teamkalender" the match is at 4, the
    // rest starts at 4 + 2 + 2 = 8, and "Kino" remains as the title.
    const size_t place = title.rfind(Format(" {} ", word));
    if (place == title.npos) continue;
    const std::string rest = title.substr(place + word.size() + 2);
    // "Treffen im Büro" stays whole, since "Büro" is no calendar. The next word gets its turn
    // then.
    if (!belongs(rest)) continue;
    Set(command, slot, rest);
    return Set(command, "title", title.substr(0, place));
  }
}

bool IsCalendar(std::string_view said) {
  constexpr size_t kMostWords = 3;  // "meinen privaten Kalender"
  const std::string lower = text::Lower(said);
  return (lower.ends_with("kalender") || lower.ends_with("calendar")) && text::Words(said).size() <= kMostWords;
}

// "Termin Kino" is "Kino", while "Termin beim Zahnarzt" says it best.
void CutKind(Command& command) {
  constexpr std::string_view kKinds[] = {"appointment", "termin"};
  const std::string title = command.action.params.Text("title");
  const std::vector<std::string_view> words = text::Words(title);
  // A title of one word is kept, or nothing would be left of "Termin".
  if (words.size() < 2 || !Contains(kKinds, text::Lower(words[0]))) return;
  const bool goes_on = Contains(command.language.speech->Words("calendar:generic"), text::Lower(words[1]));
  // The words are views into the title, so the distance between the pointers is the offset of the
  // second word: 7 in "Termin Kino". The title must outlive them unchanged.
  if (!goes_on) Set(command, "title", title.substr(static_cast<size_t>(words[1].data() - title.data())));
}

// The time is beyond doubt now.
void Settle(core::Action& action) {
  std::erase_if(action.assumptions, [](const core::Assumption& assumption) { return assumption.slot == "time"; });
  // Doubts about other slots still count: the action is as uncertain as the worst that is left,
  // and sure if none is.
  core::Certainty certainty = core::certainty::kSure;
  for (const core::Assumption& other : action.assumptions) certainty = core::Worst(certainty, other.certainty);
  action.certainty = certainty;
}

// Whole days have no hour that could be in doubt.
void SetDays(Command& command, json::Object time, const CivilDay& first, int64_t count) {
  time.Set("type", "range");
  // The end is the midnight behind the last day: three days from Monday end on Thursday at 0:00,
  // in the zone of the command.
  time.Set("end", Rfc3339(Time::At(CivilSecond(first + count), command.language.zone)));
  command.action.params.Set("time", std::move(time));
  Settle(command.action);
}

// "Helgas Geburtstag", and not "Helga's birthday party"
bool TakesWholeDay(std::string_view title) {
  constexpr std::string_view kDays[] = {"geburtstag", "jahrestag", "hochzeitstag", "todestag", "feiertag", "urlaub",
                                        "ferien",     "birthday",  "anniversary",  "vacation", "holiday",  "holidays"};
  constexpr std::string_view kLeads[] = {"der", "des", "for", "in", "mit", "of", "von", "vom", "with"};
  const std::vector<std::string_view> words = text::Words(title);
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string word = text::Lower(words[i]);
    const bool is_day = std::ranges::any_of(kDays, [&](std::string_view day) { return word.ends_with(day); });
    // The first word with such an ending decides, and later ones are not looked at. "Urlaub in
    // Rom" passes because "in" may follow, "birthday party" does not.
    if (is_day) return i + 1 == words.size() || Contains(kLeads, text::Lower(words[i + 1]));
  }
  return false;
}

void SetWholeDay(Command& command) {
  const json::Value time = command.action.params.values()["time"];
  if (!LacksHour(command.action) || !TakesWholeDay(command.action.params.Text("title"))) return;
  std::optional<CivilDay> day = ParseDay(time["date"].TextOrEmpty());
  const Result<Time> start = ParseRfc3339(time["start"].TextOrEmpty());  // of a series, with an hour that nobody said
  // The zone comes first, because the same instant can fall on another date elsewhere. A start
  // overrides the date read above.
  if (start) day = CivilDay(start->In(command.language.zone).Reading());
  if (!day) return;
  // Built anew rather than copied, so that a start with its unsaid hour is dropped. Only the rule
  // of a series is carried over.
  json::Object whole = {{"date", ToText(*day)}};
  if (!time["rrule"].IsNull()) whole.Set("rrule", time["rrule"]);
  SetDays(command, std::move(whole), *day, 1);
}

bool IsInEvening(std::string_view title) {
  constexpr std::string_view kNames[] = {"abendessen", "abendbrot", "concert", "dinner", "disco",  "evening", "kino",
                                         "konzert",    "movie",     "movies",  "oper",   "supper", "theater"};
  return std::ranges::any_of(text::Words(title), [&](std::string_view word) {
    const std::string lower = text::Lower(word);
    // The ending also covers compounds such as "Spieleabend", while the listed names must be the
    // whole word.
    return lower.ends_with("abend") || Contains(kNames, lower);
  });
}

// Whether the hour may be the morning's or the evening's.
bool HasBareHour(const core::Action& action) {
  constexpr std::string_view kBareHour = "U4";  // the resolver's code for it
  return std::ranges::any_of(action.assumptions, [&](const core::Assumption& assumption) {
    return assumption.slot == "time" && assumption.rule.contains(kBareHour);
  });
}

// What the halves of the day are called.
std::pair<const char*, const char*> Halves(const Command& command) {
  if (IsEnglish(command.request().language)) return {"in the morning", "in the evening"};
  return {"morgens", "abends"};
}

core::TimeValue Resolve(const Command& command, std::string_view time) {
  return command.language.times->Resolve(time, command.request().recorded_at, core::TimeKind::kAppointment);
}

// Nobody has dinner at seven in the morning.
void SetEvening(Command& command) {
  core::Action& action = command.action;
  if (!IsInEvening(action.params.Text("title")) || !HasBareHour(action)) return;
  const core::TimeValue time = Resolve(command, Format("{} {}", command.Said("time"), Halves(command).second));
  // Unless the longer phrase gives a sure start, the old time stays, together with its doubt.
  if (!time.start || time.certainty != core::certainty::kSure) return;
  Settle(action);
  SetTime(action, time);
}

void SetLength(Command& command) {
  constexpr std::chrono::hours kDay(24);
  const std::optional<Duration> length = LengthOf(command, command.Said("duration"));
  const json::Object* const time = command.action.params.values()["time"].Object();
  // A missing, zero or negative length leaves the time untouched, as does a time that is no
  // object.
  if (!length || *length <= Duration() || time == nullptr) return;
  json::Object lasting = *time;
  if (const Result<Time> start = ParseRfc3339(lasting["start"].TextOrEmpty())) {
    lasting.Set("end", Rfc3339(*start + *length));
    command.action.params.Set("time", std::move(lasting));
  } else if (const auto day = ParseDay(lasting["date"].TextOrEmpty()); day && *length % kDay == Duration()) {
    // Without an hour only full days can be added: 72 hours make 3 days, while two hours change
    // nothing here.
    SetDays(command, std::move(lasting), *day, *length / kDay);
  }
}

}  // namespace

void ReadTitle(Command& command) {
  const auto is_length = [&command](std::string_view said) { return LengthOf(command, said).has_value(); };
  // In "Kino im Teamkalender für zwei Stunden" the calendar is hidden behind the length at first.
  // The first round cuts the length, the second finds the calendar at the end.
  for (int part = 0; part < 2; ++part) {  // either may be the last
    CutOff(command, "calendar", {"im", "in", "on", "to"}, IsCalendar);
    CutOff(command, "duration", {"for", "für"}, is_length);
  }
  // Comes after the cuts: "Termin im Teamkalender" is down to "Termin" by now, which is kept as a
  // single word.
  CutKind(command);
  SetEvening(command);
  // Needs the hour that SetEvening settled, since the end is counted from the start: seven in the
  // evening and two hours give nine.
  SetLength(command);
  SetWholeDay(command);
}

std::optional<core::Question> AskHalfOfDay(const Command& command) {
  const bool is_decided = !command.action.params.values()["time"]["type"].TextOrEmpty().empty();
  if (is_decided || !HasBareHour(command.action)) return std::nullopt;
  core::Question question{.slot = "time"};
  const auto [morning, evening] = Halves(command);
  for (const char* const half : {morning, evening}) {
    std::string time = Format("{} {}", command.Said("time"), half);
    // Both halves must resolve to a series. If either does not, nothing is asked at all.
    if (Resolve(command, time).rrule.empty()) return std::nullopt;
    // The label is only the half, but the value is the whole phrase, "jeden Dienstag um 7 abends",
    // so the answer can stand in for the time.
    question.choices.push_back({.label = half, .value = std::move(time)});
  }
  return question;
}

}  // namespace kesp::pipeline
