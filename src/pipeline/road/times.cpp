/*
 * Turns the words for a time into the params of an action. FillTime sends a calendar query to
 * FillWindow, which sets a span with two ends, and other commands to FillPoint, which sets a
 * single time through SetTime. What is not sure is also noted as an assumption, and LacksHour
 * later reads the rule codes from there. A time that cannot be worked out lands in `missing`.
 */
#include "pipeline/road/times.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// What their time means depends on the events that are there.
constexpr std::string_view kOwnTime[] = {"event.cancel", "event.delete", "event.move", "query.event_search",
                                         "query.free_time"};

constexpr int kDaysOfNext = 14;

// Falls back from the start to the date, then to the recurrence rule, and last to the bare type,
// so an assumption has a text even when the time has no start.
std::string Told(const core::TimeValue& time) {
  if (!time.start) return !time.date.empty() ? time.date : !time.rrule.empty() ? time.rrule : time.type;
  return ToText(CivilMinute(time.start->Reading()));
}

// "Bald", "später": nobody has to say more of a deadline that need not be there.
bool IsVague(const core::TimeValue& time) {
  // With alternatives there is something to choose from, so such a time is not vague even when it
  // is ambiguous.
  return time.alternatives.empty() &&
         (time.certainty == core::certainty::kAmbiguous || time.certainty == core::certainty::kNotUnderstood);
}

// Words that name no time belong to the title again, as they were said: "Fotos von gestern sortieren".
std::string WithPhrase(const std::string& title, std::string_view phrase, std::string_view utterance) {
  // Cuts the stretch from the title's first word to its last out of the utterance, with the phrase
  // inside. "Bitte Fotos von gestern sortieren" with the title "Fotos sortieren" gives "Fotos von
  // gestern sortieren": four words, two of the title and two of the phrase. With more than one
  // word extra the stretch holds something else, and the phrase is put behind the title instead.
  // The title needs at least one word.
  const std::vector<std::string_view> words = text::Words(title);
  const size_t place = utterance.find(phrase);
  if (place == utterance.npos) return Format("{} {}", title, phrase);
  const size_t before = utterance.rfind(Format(" {} ", words.front()), place);
  const size_t behind = utterance.find(Format(" {}", words.back()), place + phrase.size());
  const size_t first = before == utterance.npos ? place : before + 1;
  const size_t end = behind == utterance.npos ? place + phrase.size() : behind + 1 + words.back().size();
  const std::string_view said = utterance.substr(first, end - first);
  const size_t least = words.size() + text::Words(phrase).size();
  const size_t count = text::Words(said).size();
  const bool is_whole = count == least || count == least + 1;  // an article may have gone
  return is_whole ? std::string(said) : Format("{} {}", title, phrase);
}

// A time in its own slot wins; only without one is the title or content searched. A vague time is
// set only when one is required. Otherwise its words stay in the text or go back there.
void FillPoint(Command& command, bool is_required) {
  const core::TimeResolver& times = *command.language.times;
  const Time& now = command.request().recorded_at;
  const core::TimeKind kind = words::TimeKindOf(command.intent.capability);
  const char* const slot = command.Said("title").empty() ? "content" : "title";
  if (const std::string said = command.Said("time"); !said.empty()) {
    const core::TimeValue time = times.Resolve(said, now, kind);
    if (kind == core::TimeKind::kAppointment && time.type == "no_due") {  // "irgendwann" is none for an appointment
      command.missing.emplace_back("time");
      return;
    }
    if (is_required || !IsVague(time)) return SetTime(command.action, time);
    if (!command.Said(slot).empty()) {
      command.intent.spans[slot] = WithPhrase(command.Said(slot), said, command.request().text);
    }
    return;
  }
  // It may stand in the title or content, too: "Steuern machen bis Freitag".
  if (command.intent.Has("capture")) return;
  std::optional<core::TimeResolver::Extraction> found = times.Extract(command.Said(slot), now, kind);
  if (!found || (!is_required && IsVague(found->value))) return;
  SetTime(command.action, found->value);
  // The phrase moves out of the text into the slot "time", so the title keeps only the rest. The
  // value has to be used before, as `found` is emptied here.
  command.intent.spans["time"] = std::move(found->phrase);
  command.intent.spans[slot] = std::move(found->rest);
}

// What a question for appointments looks at; the rest of today when it names no time.
void FillWindow(Command& command) {
  // The day is taken in the speaker's zone, since "today" ends at local midnight.
  const Time now = command.request().recorded_at.In(command.language.zone);
  const CivilDay today(now.Reading());
  const std::string said = command.Said("time");
  core::Params& params = command.action.params;
  std::optional<core::Window> window;
  if (command.intent.Has("next")) {
    params.Set("next", true);
    // Added to the local reading: from 12 March, 15:00, the window runs to 26 March, 15:00. "next"
    // goes before a time that was said.
    window = {now, Time::At(now.Reading() + kDaysOfNext * 24 * 3600, now.zone())};
  } else if (said.empty()) {
    window = {now, Time::At(CivilSecond(today + 1), now.zone())};
  } else {
    window = command.language.times->WindowOf(said, now);
  }
  if (!window) {
    command.missing.emplace_back("time");
    return;
  }
  // An end that is not set is left out of the params, so the window stays open on that side.
  if (window->from.IsSet()) params.Set("from", Rfc3339(window->from.WholeSeconds()));
  if (window->to.IsSet()) params.Set("to", Rfc3339(window->to.WholeSeconds()));
  if (!said.empty()) params.Set("when", said);
  if (command.intent.Has("customer")) params.Set("filter", "customer");
}

}  // namespace

void FillTime(Command& command, bool is_required) {
  const std::string& capability = command.intent.capability;
  if (capability == "query.calendar") {
    FillWindow(command);
  } else if (!Contains(kOwnTime, capability)) {
    FillPoint(command, is_required);
  }
}

// Leaves out the parts that the time does not have. A sure time ends here; another one adds an
// assumption, and the action takes the worse of the two certainties, so an earlier doubt is kept.
void SetTime(core::Action& action, const core::TimeValue& time) {
  json::Object value = {{"type", time.type}};
  if (time.start) value.Set("start", Rfc3339(time.start->WholeSeconds()));
  if (time.end) value.Set("end", Rfc3339(time.end->WholeSeconds()));
  if (!time.date.empty()) value.Set("date", time.date);
  if (!time.rrule.empty()) value.Set("rrule", time.rrule);
  action.params.Set("time", std::move(value));
  if (time.certainty == core::certainty::kSure) return;
  action.assumptions.push_back({.slot = "time",
                                .chosen = Told(time),
                                .rule = text::Join(time.rules, ","),
                                .certainty = time.certainty,
                                .alternatives = time.alternatives});
  action.certainty = core::Worst(action.certainty, time.certainty);
}

// Needs SetTime to have run, because the code is looked for in the joined rules of the "time"
// assumption, as in "T2,T4". Without such an assumption the answer is no, and likewise for a
// range.
bool LacksHour(const core::Action& action) {
  constexpr std::string_view kNoClock = "T4";  // the resolver's code for it
  const bool has_day = action.params.values()["time"]["type"].TextOrEmpty() != "range";
  return has_day && std::ranges::any_of(action.assumptions, [&](const core::Assumption& assumption) {
           return assumption.slot == "time" && assumption.rule.contains(kNoClock);
         });
}

}  // namespace kesp::pipeline
