// "Und um acht", "Lösch den um acht", "Und an die Wäsche" behind an alarm, a timer or a reminder.
#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/behind.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

using Intents = std::vector<core::Intent>;

// What was spoken of is called so; empty when it was neither alarms alone nor timers alone.
std::string_view Called(const Behind& behind, bool are_many) {
  // Takes the kind from the items of the actions. The first kind found sets it, and a different
  // one ends with nothing: an alarm and a timer together have no common name, and a sentence built
  // with either would miss the other.
  std::string_view kind;
  for (const core::Action& action : behind.done) {
    for (const json::Value& item : action.params.values()["items"].ListOrEmpty()) {
      if (!kind.empty() && kind != item["kind"].TextOrEmpty()) return "";
      kind = item["kind"].TextOrEmpty();
    }
  }
  if (kind == "alarm") return behind.is_english() ? (are_many ? "alarms" : "alarm") : "Wecker";
  if (kind == "timer") return behind.is_english() ? (are_many ? "timers" : "timer") : "Timer";
  return "";
}

// "Lösch den um acht", "Lösch sie alle", "Stell ihn auf neun": with the word that was left out.
std::string InFull(const Behind& behind) {
  // Each pattern stands for one way of leaving the noun out, and each is rewritten as a complete
  // order for ByRules. Behind an alarm, "Lösch den um acht" becomes "lösch den Wecker um acht",
  // and "Stell ihn auf neun" becomes "Stell den Wecker auf neun". The language of the request, not
  // that of the matched words, chooses the noun and the article.
  static const Expression kAll(R"((?i)^\s*(?:lösche?|stoppe?|cancel|delete|stop)\s+(?:sie\s+)?)"
                               R"((?:alle|beide|them\s+all|all\s+of\s+them|both)(?:\s+of\s+them)?\s*[.!]*\s*$)");
  static const Expression kOne(R"((?i)^\s*(?:lösche?|stoppe?|cancel|delete|stop)\s+(?:den|the\s+one)\s+)"
                               R"((?P<which>(?:am|für|um|von|at|for|on)\s.+?)\s*[.!]*\s*$)");
  if (kAll.In(behind.request.text)) {
    return Format("{} {}", behind.is_english() ? "cancel all" : "lösch alle", Called(behind, true));
  }
  static const Expression kIt(
      R"((?i)^\s*(?P<verb>(?:stell|verschieb|mach|änder)e?|set|move|make|change)\s+(?:ihn|es|it)\s+)"
      R"((?P<value>.+?)\s*[.!]*\s*$)");
  if (const std::optional<Match> it = kIt.Find(behind.request.text)) {
    return Format("{} {} {} {}", (*it)["verb"], behind.is_english() ? "the" : "den", Called(behind, false),
                  (*it)["value"]);
  }
  const std::optional<Match> one = kOne.Find(behind.request.text);
  if (!one) return "";
  return Format("{} {} {}", behind.is_english() ? "cancel the" : "lösch den", Called(behind, false), (*one)["which"]);
}

// " um 7:00" for "Montag": an alarm on another day rings at the same hour.
std::string HourFor(const Behind& behind, std::string_view when) {
  const core::TimeValue day =
      behind.language.times->Resolve(when, behind.request.recorded_at, core::TimeKind::kAppointment);
  // `done` has an action here, because AboutClock goes on only when Called has found a name in it.
  const Result<Time> before = ParseRfc3339(behind.done.back().params.values()["time"]["start"].TextOrEmpty());
  // Nothing is added when the last action has no readable time, when the new words bring a time of
  // their own, or when they name no day. "Montag um acht" must not get a second hour.
  if (!before || day.start || day.date.empty()) return "";
  // The hour is read in the zone of the language, as it was spoken, and not in that of the stored
  // time. The minute is padded, so five past seven is "7:05".
  const CivilSecond reading = before->In(behind.language.zone).Reading();
  return Format(" {} {}:{:02}", behind.is_english() ? "at" : "um", reading.hour(), reading.minute());
}

}  // namespace

std::vector<core::Intent> AboutClock(const Behind& behind) {
  constexpr std::string_view kSetting[] = {"clock.alarm", "clock.change", "clock.timer"};
  static const Expression kOne(R"((?i)^(?:noch\s+)?(?:einen|eins|another(?:\s+one)?|one)(?:\s+|$))");
  // The name is needed by every sentence built below. A card with alarms and timers together, or
  // with neither, is therefore given up at once.
  if (!behind.command.capability.starts_with("clock.") || Called(behind, false).empty()) return {};
  // Comes before the test for `kSetting`, since changing or deleting also makes sense behind a
  // clock command that has set nothing. Once an order was recognised, its result is final, even
  // when the rules make nothing of it.
  if (const std::string order = InFull(behind); !order.empty()) return behind.ByRules(order);
  const bool has_set = Contains(kSetting, behind.command.capability);
  if (behind.said.empty() || behind.instead || !has_set) return {};  // another time is no further alarm
  const std::optional<Match> one = kOne.Find(behind.said);
  // Cuts off "einen" or "another one", as the new sentence brings its own noun. Of "Und noch einen
  // um acht", `said` is "einen um acht" and `when` is "um acht". "Und noch einen" alone leaves
  // nothing, and no time is made up for it.
  const std::string_view when = std::string_view(behind.said).substr(one ? (*one)[0].size() : 0);
  if (when.empty()) return {};
  const std::string_view called = Called(behind, false);
  const std::string_view set = !behind.is_english() ? "neuer" : called == "alarm" ? "set an" : "set a";
  // Behind an alarm for seven, "Und Montag" becomes "neuer Wecker Montag um 7:00".
  const Intents intents = behind.ByRules(Format("{} {} {}{}", set, called, when, HourFor(behind, when)));
  // The sentence is made up, so the rules may read it as something else. Only exactly one new
  // alarm or timer is accepted.
  const bool is_new =
      intents.size() == 1 && (intents[0].capability == "clock.alarm" || intents[0].capability == "clock.timer");
  return is_new ? intents : Intents();
}

std::vector<core::Intent> AboutReminder(const Behind& behind) {
  static const Expression kAbout(R"((?i)(?:^|[\s,])(?P<about>(?:ans?|to|about)\s.+?)(?:\s+(?:auch|too))?\s*[.!]*\s*$)");
  const std::optional<Match> about = kAbout.Find(behind.request.text);
  // With a single action it is certain which reminder is copied, and which one `instead_of` has to
  // name.
  const bool is_one = behind.command.capability == "reminder.create" && behind.done.size() == 1;
  if (!about || !is_one || behind.said.empty()) return {};
  // The rules are used only to find the title. "Und an die Wäsche" becomes "erinnere mich an die
  // Wäsche", which without a time is a to-do, and its title goes into the copied reminder.
  const Intents named =
      behind.ByRules(Format("{} {}", behind.is_english() ? "remind me" : "erinnere mich", (*about)["about"]));
  if (named.size() != 1 || named[0].capability != "todo.create") return {};  // with a time of its own it is another one
  // The copy keeps the other spans of the first reminder, its time among them.
  core::Intent reminder = behind.command;
  reminder.spans["title"] = words::Said(named[0], "title");
  // The first reminder may itself have replaced another one. Its mark must not be inherited, or a
  // reminder that is only added would claim to replace that one too.
  reminder.spans.erase("instead_of");
  if (behind.instead) reminder.spans["instead_of"] = behind.done.front().target_id;
  return {std::move(reminder)};
}

}  // namespace kesp::pipeline
