// Timers, alarms and reminders: what became of a request, what one of them is called, and what is said when it rings.
#include <algorithm>
#include <chrono>
#include <optional>
#include <string_view>
#include <vector>

#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

using clock::Item;
namespace kind = clock::kind;
namespace state = clock::state;
using std::chrono::minutes;
using std::chrono::seconds;

// By how the reason begins.
constexpr Phrase kRefusals[] = {
    {"duration", "Ich hab keine Dauer verstanden.", "I didn't catch how long."},
    {"recurrence", "Diese Wiederholung kann ich beim Wecker noch nicht.", "I can't repeat an alarm like that yet."},
    {"time is in the past", "Die Zeit ist schon vorbei.", "That time has already passed."},
    {"time missing", "Ich hab keine Uhrzeit verstanden.", "I didn't catch the time."},
};

bool IsAlarm(const Item& item) { return item.kind == kind::kAlarm; }
bool IsReminder(const Item& item) { return item.kind == kind::kReminder; }

// The nearest whole number of units, halves up.
template <class Unit>
Unit Nearest(Duration length) {
  // Adds half a unit and rounds down: 90 seconds plus 30 are 120, so 2 minutes; 89 seconds give 1.
  // Rounding down instead of cutting off keeps this right below zero: -90 seconds give -1 minute.
  return std::chrono::floor<Unit>(Plus(length, Duration(Unit(1)) / 2));
}

// How one of them is spoken of.
class Items : protected Grammar {
 public:
  explicit Items(const Grammar& grammar) : Grammar(grammar) {}

  // The English label brings its article, "the pizza timer", while the German one has none, so
  // sentences built on it must not add another in English.
  std::string Label(const Item& item) const { return Say("{}", "the {}", Called(item)); }

  std::string Ringing(const Item& item) const {
    // Reminders go this way whether they were missed or not; Late leaves out the time of those
    // that were not.
    if (item.state == state::kMissed || IsReminder(item)) return Late(item);
    const std::string called = Called(item);
    if (!IsAlarm(item)) {
      // The German article depends on the name: "Dein Timer über 5 Minuten", but "Der
      // Pizza-Timer". English has "Your" in both cases and skips the first value by asking for
      // {1}.
      return Say("{} {} ist abgelaufen.", "Your {1} is done.", item.name.empty() ? "Dein" : "Der", called);
    }
    // It may ring late, after a restart: what counts is the time that it is now.
    const std::string time = Reading(now());
    return item.name.empty() ? Say("Dein Wecker klingelt – es ist {}.", "Your alarm – it's {}.", time)
                             : Say("{} – es ist {}.", "Your {} – it's {}.", called, time);
  }

 protected:
  // What comes too late to ring, and reminders, which are told at any time: "Erinnerung von gestern 18 Uhr: Müll".
  std::string Late(const Item& item) const {
    const bool is_today = Day(item.end) == Day(now());  // or yesterday: nobody hears of older ones
    const std::string when = is_today ? Reading(item.end) : Say("gestern {}", "{} yesterday", Reading(item.end));
    if (IsReminder(item)) {
      // A reminder told on time needs no time, so `when` goes in only for a missed one. Otherwise
      // Led gets an empty text and the word " von" or " from" goes as well.
      return Say("Erinnerung{}: {}", "Reminder{}: {}",
                 Led(" von {}", " from {}", item.state == state::kMissed ? when : ""), item.name);
    }
    // German puts the name behind the noun and English before it, which is why the blank is in
    // front in one and behind in the other: "Dein Wecker „Sport“ von 7 Uhr", "Your sport alarm
    // from 7 AM".
    const std::string name = Led(" „{}“", "{} ", item.name);
    return IsAlarm(item)
               ? Say("Dein Wecker{} von {} hat nicht geklingelt.", "Your {}alarm from {} did not ring.", name, when)
               : Say("{} {} ist seit {} abgelaufen.", "Your {1} was done at {2}.", item.name.empty() ? "Dein" : "Der",
                     Called(item), when);
  }

  // "Pizza-Timer", "Timer über 5 Minuten", "Wecker „Sport“", "Wecker morgen 7 Uhr", "Erinnerung „Müll“ morgen 7 Uhr";
  // "pizza timer", "5 minute timer", "sport alarm", "alarm at 7 AM tomorrow", "reminder “call mum” at 7 AM tomorrow".
  std::string Called(const Item& item) const {
    // A reminder is called by title and time together. Alarms and timers go by their name if they
    // have one, else by the time or the length. English needs Size for the length, as "5 minutes
    // timer" would be wrong.
    if (IsReminder(item)) return Say("Erinnerung „{}“ {}", "reminder “{}” at {}", ShortTitle(item.name), Rings(item));
    if (IsAlarm(item)) {
      return item.name.empty() ? Say("Wecker {}", "alarm at {}", Rings(item))
                               : Say("Wecker „{}“", "{} alarm", item.name);
    }
    return item.name.empty() ? Say("Timer über {}", "{1} timer", Length(item.duration), Size(item.duration))
                             : Say("{}-Timer", "{} timer", item.name);
  }

  // "morgen 7 Uhr", "am 20. März 7 Uhr", "werktags um 7:05"; "7 AM tomorrow", "7:05 AM on weekdays".
  std::string Rings(const Item& alarm) const {
    // The end counts where it is set, which also covers a snoozed alarm; else the time it was set
    // for.
    const Time& time = alarm.end.IsSet() ? alarm.end : alarm.at;
    // A snoozed alarm must not be told by its series: one for weekdays at 7:00 that is put off to
    // 7:09 would become "werktags um 7:09", which is not its rule. With empty `days` the single
    // day is told instead.
    const std::string days = alarm.snoozed ? "" : OnDays(alarm.rrule, time);
    if (!days.empty()) return Say("{} um {}", "{1} {0}", days, Reading(time));
    const std::string day = Day(time);
    // Where To and Bare agree, as for "morgen", German uses the bare day; a date, where they
    // differ, keeps its full form, "am 20. März". English puts the time first and takes the day as
    // Day gives it.
    const bool is_date = To(day) != Bare(day);
    return Say("{} {}", "{1} {2}", is_date ? day : Bare(day), Reading(time), day);
  }

  // "eine Stunde und 30 Minuten"; "1 hour and 30 minutes".
  std::string Length(Duration length) const {
    // Rounded before it is split, so that a part cannot reach 60: 59.6 seconds become "1 minute",
    // not "60 seconds". Hours have no upper bound here, so a day is "24 hours".
    const std::chrono::hh_mm_ss parts(Nearest<seconds>(length));
    const int64_t hour = parts.hours().count();
    const int64_t minute = parts.minutes().count();
    const int64_t second = parts.seconds().count();
    std::vector<std::string> said;
    if (hour > 0) said.push_back(hour == 1 ? Say("eine Stunde", "1 hour") : Say("{} Stunden", "{} hours", hour));
    if (minute > 0) {
      said.push_back(minute == 1 ? Say("eine Minute", "1 minute") : Say("{} Minuten", "{} minutes", minute));
    }
    // Parts that are zero are left out, but something must be said: a length that rounds to
    // nothing becomes "0 seconds".
    if (second > 0 || said.empty()) {
      said.push_back(second == 1 ? Say("eine Sekunde", "1 second") : Say("{} Sekunden", "{} seconds", second));
    }
    return And(said);
  }

  // What is left of a timer, without the seconds when it is much.
  std::string Remaining(const Item& timer) const {
    const Duration left = Left(timer, now());
    // From ten minutes on it is rounded to whole minutes: 12 minutes and 40 seconds are told as 13
    // minutes, 9 minutes and 40 seconds in full.
    return Length(left < minutes(10) ? left : Nearest<minutes>(left));
  }

 private:
  // As on a clock: "7 Uhr", "7:05".
  std::string Reading(const Time& time) const {
    const CivilSecond reading = time.In(zone()).Reading();
    // Off the full hour German shows hour and two-digit minute, "7:05", without "Uhr". English
    // leaves both forms to Clock.
    return reading.minute() == 0 ? Clock(reading)
                                 : Say("{}:{:02}", "{2}", reading.hour(), reading.minute(), Clock(reading));
  }

  // "5 minute", "2 hour", "1:30": a length as English says it before "timer".
  std::string Size(Duration length) const {
    const std::chrono::hh_mm_ss parts(Nearest<seconds>(length));
    const int64_t hour = parts.hours().count();
    const int64_t minute = parts.minutes().count();
    const int64_t second = parts.seconds().count();
    // Whole hours stay in the singular, "2 hour"; hours with a rest fall back to the long form, "1
    // hour and 30 minutes". This uses Format and not Say because only English sentences take the
    // result.
    if (hour > 0) return minute == 0 && second == 0 ? Format("{} hour", hour) : Length(length);
    if (minute == 0) return Format("{} second", second);
    // Minutes with a rest are written like a clock: 90 seconds give "1:30", 65 give "1:05".
    return second == 0 ? Format("{} minute", minute) : Format("{}:{:02}", minute, second);
  }
};

// Gives nothing where the general sentence of a status says it as well.
class Answer final : Items {
 public:
  // The action is kept by reference and `params_` refers into it, so an Answer must not outlive
  // the action. The items are read out once, here.
  Answer(const Grammar& grammar, const core::Action& action)
      : Items(grammar),
        action_(action),
        params_(action.params),
        items_(params_.List<Item>("items")),
        kind_(params_.Text("kind")),
        name_(params_.Text("name")) {}

  Sentence Said() const {
    if (action_.status == core::status::kRejected) return Refused();
    if (action_.status != core::status::kDone) return std::nullopt;
    // Done without items means that nothing fitted the request. From here on Changed can rely on a
    // first item.
    return items_.empty() ? NoneFound() : Changed(items_.front());
  }

  // The question before several are deleted at once, or what may be somebody else's.
  Sentence Asked() const {
    // Nothing found leaves the question to the general sentence.
    const int64_t found = params_.Int("found");
    if (found == 0) return std::nullopt;
    // One item is asked about by its label. For more, the number comes from "found" and not from
    // the length of the list.
    if (items_.size() == 1) return Say("{} löschen?", "Cancel {}?", Label(items_.front()));
    return Say("Alle {} {} löschen?", "Cancel all {} {}?", found, Kinds());
  }

 private:
  bool Is(std::string_view operation) const { return params_.Text("op") == operation; }

  // Of what the user spoke, else of what was found: "Timer", "Timer und Wecker".
  std::string Kinds() const {
    // The kind that the user spoke of decides alone; the items are looked at only when it is
    // empty. Then all of them must be of one kind, or the last sentence names both timers and
    // alarms.
    const auto are_all = [&](std::string_view kind) {
      return kind_ == kind ||
             (kind_.empty() && std::ranges::all_of(items_, [&](const Item& item) { return item.kind == kind; }));
    };
    if (are_all(kind::kTimer)) return Say("Timer", "timers");
    if (are_all(kind::kReminder)) return Say("Erinnerungen", "reminders");
    return are_all(kind::kAlarm) ? Say("Wecker", "alarms") : Say("Timer und Wecker", "timers and alarms");
  }

  std::string Refused() const {
    if (action_.reason == "several match") {
      // German needs the gender: "welche" for an Erinnerung, "welchen" for Timer and Wecker. The
      // English sentence does not use this value.
      return Say("Du hast mehrere {} – sag mir, {}.", "You have several {} – tell me which one.", Kinds(),
                 kind_ == kind::kReminder ? "welche" : "welchen");
    }
    for (const Phrase& refusal : kRefusals) {
      // The reason may go on after the beginning that is compared, so the lookup gets the key of
      // the table and not the reason itself. No key is the beginning of another, so their order
      // does not matter.
      if (action_.reason.starts_with(refusal.kind)) return Find(kRefusals, refusal.kind);
    }
    return Say("Timer und Wecker kann ich hier nicht stellen.", "I can't set timers or alarms here.");
  }

  std::string NoneFound() const {
    // The operation is looked at before kind and name, since nothing ringing is the whole answer
    // to "stop" and "snooze".
    if (Is("stop") || Is("snooze")) return Say("Gerade klingelt nichts.", "Nothing is ringing.");
    // Brings its own hyphen or blank: "kein Pizza-Timer", "No pizza timer"; without a name just
    // "kein Timer".
    const std::string named = Led("{}-", "{} ", name_);
    if (Is("pause")) return Say("Es läuft kein {}Timer.", "No {}timer is running.", named);
    if (Is("resume")) return Say("Kein {}Timer ist pausiert.", "No {}timer is paused.", named);
    if (kind_ == kind::kReminder) return NoReminder();
    if (!name_.empty()) {
      // By the first letter: "an egg timer", "a pizza timer". Reading that letter needs the check
      // for an empty name above.
      const std::string_view a = std::string_view("AEIOaeio").contains(name_.front()) ? "an" : "a";
      return kind_ == kind::kAlarm ? Say("Ich finde keinen Wecker „{}“.", "I can't find {1} {0} alarm.", name_, a)
                                   : Say("Ich finde keinen {}-Timer.", "I can't find {1} {0} timer.", name_, a);
    }
    // A time can be asked about for alarms but not for timers. This stands before the sentences by
    // kind, which would otherwise say that there are no alarms at all.
    if (kind_ != kind::kTimer && params_.Has("when")) return Say("Dann klingelt kein Wecker.", "No alarm rings then.");
    if (kind_ == kind::kAlarm) return Say("Du hast keinen Wecker gestellt.", "You don't have any alarms set.");
    if (kind_ == kind::kTimer) return Say("Gerade läuft kein Timer.", "No timers are running.");
    return Say("Du hast keine Timer und keine Wecker.", "You don't have any timers or alarms.");
  }

  std::string NoReminder() const {
    // The name is checked first, so a reminder asked for by name and time is answered by name.
    if (!name_.empty()) return Say("So eine Erinnerung finde ich nicht.", "I can't find that reminder.");
    return params_.Has("when") ? Say("Dann hast du keine Erinnerung.", "You have no reminders then.")
                               : Say("Du hast keine Erinnerungen.", "You have no reminders.");
  }

  // `item` is the first of those that were changed or found.
  std::string Changed(const Item& item) const {
    // Must come before the general query, because reminders are read out in parts and with their
    // count. The first item decides for the whole list.
    if (Is("query") && IsReminder(item)) return Reminders();
    if (Is("query")) return items_.size() == 1 ? Single(item) : Listed();
    if (Is("timer")) {
      // A named timer is told with both, "Pizza-Timer, 5 Minuten, läuft."; an unnamed one would
      // repeat its length, so Led gets an empty text and only the length is left.
      const std::string length = Led("{}, ", "{}, ", item.name.empty() ? "" : Called(item)) + Length(item.duration);
      return Say("{}, läuft.", "{}, starting now.", text::Capitalized(length));
    }
    if (Is("alarm")) {
      const std::string when = Rings(item);
      // A single ring takes "für" and the form that To makes for it: "für morgen 7 Uhr". A series
      // stands without it: "werktags um 7:05 gestellt". English uses {2}, the time as Rings gives
      // it, for both.
      return Say("Wecker{} {} gestellt.", "Your{0} alarm is set for {2}.", Led(" „{}“", " {}", item.name),
                 item.rrule.empty() ? "für " + To(when) : when, when);
    }
    if (Is("pause")) return Say("Timer pausiert, noch {}.", "Paused, {} left.", Remaining(item));
    if (Is("resume")) return Say("Timer läuft weiter, noch {}.", "Resumed, {} left.", Remaining(item));
    if (Is("snooze")) {
      // The length comes from the params, in seconds, and not from the item.
      return Say("Okay, noch {}.", "Okay, snoozing for {}.", Length(Times(seconds(1), params_.Int("snooze_s"))));
    }
    if (Is("cancel")) return Cancelled(item);
    if (Is("change") && IsReminder(item)) {
      const std::string when = Rings(item);
      return Say("Erinnerung „{}“ auf {} verschoben.", "Your reminder “{0}” is now set for {2}.", ShortTitle(item.name),
                 To(when), when);
    }
    if (Is("change")) {
      // A changed timer starts again from the beginning, so its full duration is told and not what
      // is left.
      return IsAlarm(item)
                 ? Say("Wecker auf {} umgestellt.", "Your alarm is now set for {1}.", To(Rings(item)), Rings(item))
                 : Say("{} neu gestartet: {}.", "Okay, {1}, starting now.", Label(item), Length(item.duration));
    }
    if (Is("restore")) return Restored(item);
    // An operation that is not listed here gives an empty text, not nullopt.
    return Is("stop") ? Stopped(item) : "";
  }

  std::string Restored(const Item& item) const {
    // Several are told by number and kind, a single one by its label.
    return items_.size() > 1
               ? Say("Okay, alle {} {} sind wieder gestellt.", "Okay, all {} {} are set again.", items_.size(), Kinds())
               : Say("Okay, {} ist wieder gestellt.", "Okay, {} is set again.", Label(item));
  }

  std::string Cancelled(const Item& item) const {
    if (items_.size() > 1) return Say("Alle {} {} gelöscht.", "All {} {} canceled.", items_.size(), Kinds());
    const bool is_timer = item.kind == kind::kTimer;
    // German stops a timer but deletes an alarm or a reminder; English has one word for all and
    // leaves the last value unused.
    return Say("{} {}.", "{} is canceled.", text::Capitalized(Label(item)), is_timer ? "gestoppt" : "gelöscht");
  }

  std::string Stopped(const Item& item) const {
    if (IsReminder(item)) {
      // Without Once a repeated reminder would be told by its rule, "werktags um 7:05", instead of
      // the day on which it comes next.
      return Say("Okay, ich erinnere dich erst wieder {}.", "Okay, the next reminder comes at {}.", Rings(Once(item)));
    }
    if (!IsAlarm(item)) return Say("Timer aus.", "Timer off.");
    // Another ring is promised only for an alarm that has a series and is running again; otherwise
    // it is simply off.
    if (item.state != state::kRunning || item.rrule.empty()) return Say("Wecker aus.", "Alarm off.");
    return Say("Wecker aus. Der nächste klingelt {}.", "Alarm off. The next one is at {}.", Rings(Once(item)));
  }

  // Tells on which day it rings next, which may not be the next of its series.
  static Item Once(Item item) {
    item.rrule.clear();
    return item;
  }

  std::string Reminders() const {
    const Excerpt part(items_, params_);
    std::vector<std::string> named;
    for (const Item& item : part.items) {
      // German tells the time first and then the title, English the other way round.
      named.push_back(Say("{1} „{0}“", "“{}” at {}", ShortTitle(item.name), Rings(item)));
    }
    const std::string list = text::Join(named, ", ");
    // Counts all the reminders, not just those of the excerpt, so the user hears how many there
    // are even when the list is cut.
    const std::string count = items_.size() == 1 ? Say("eine Erinnerung", "one reminder")
                                                 : Say("{} Erinnerungen", "{} reminders", items_.size());
    // A later part starts with "Also:" and does not repeat the count. The offer to go on is made
    // only when more are left.
    return Joined({params_.Int("offset") != 0 ? Say("Außerdem: {}.", "Also: {}.", list)
                                              : Say("Du hast {}: {}.", "You have {}: {}.", count, list),
                   part.has_more ? Say("Soll ich weiterlesen?", "Want me to keep going?") : ""});
  }

  std::string Single(const Item& item) const {
    if (IsAlarm(item)) {
      return Say("Dein Wecker{} klingelt {}.", "You have an alarm{} at {}.", Led(" „{}“", " {}", item.name),
                 Rings(item));
    }
    // The German state can stand alone, "Noch 5 Minuten." or "Pausiert, noch 5 Minuten.". The
    // English one is a verb that needs a subject, so only a running timer is cut to "5 minutes
    // left."; a paused or ringing one is told with its label.
    const bool goes_unnamed = item.name.empty() && (german() || item.state == state::kRunning);
    return goes_unnamed ? Say("{}.", "{1} left.", text::Capitalized(State(item)), text::Capitalized(Remaining(item)))
                        : text::Capitalized(Progress(item)) + ".";
  }

  std::string Listed() const {
    std::vector<std::string> timers;
    std::vector<std::string> alarms;
    for (const Item& item : items_) {
      // Whatever is no alarm is told as a timer, with its progress.
      if (IsAlarm(item)) {
        alarms.push_back(Say("{}{}", "{}at {}", Led("„{}“ ", "{} ", item.name), Rings(item)));
      } else {
        timers.push_back(Progress(item));
      }
    }
    // The count of timers begins its sentence and has a capital; that of alarms follows "You have"
    // in English, hence the small "one alarm". A count of zero is made as well but not used, as
    // its sentence is left out.
    const std::string timer_count =
        timers.size() == 1 ? Say("Ein Timer", "One timer") : Say("{} Timer", "{} timers", timers.size());
    const std::string alarm_count =
        alarms.size() == 1 ? Say("Ein Wecker", "one alarm") : Say("{} Wecker", "{} alarms", alarms.size());
    return Joined({timers.empty() ? "" : Say("{}: {}.", "{}: {}.", timer_count, text::Join(timers, "; ")),
                   alarms.empty() ? "" : Say("{}: {}.", "You have {}: {}.", alarm_count, And(alarms))});
  }

  // "Pizza-Timer: noch 5 Minuten"; "the pizza timer has 5 minutes left".
  std::string Progress(const Item& timer) const { return Say("{}: {}", "{} {}", Label(timer), State(timer)); }

  std::string State(const Item& timer) const {
    // Comes first because a ringing timer has nothing left to tell. The English texts are verbs
    // that continue a label, as Progress uses them.
    if (timer.state == state::kRinging) return Say("ist abgelaufen", "is done");
    return timer.state == state::kPaused ? Say("pausiert, noch {}", "is paused with {} left", Remaining(timer))
                                         : Say("noch {}", "has {} left", Remaining(timer));
  }

  const core::Action& action_;
  const core::Params& params_;
  // Set in the order of declaration: items, kind and name are read through `params_`, which must
  // stay before them.
  const std::vector<Item> items_;
  const std::string kind_;  // as the user said, and the name too
  const std::string name_;
};

}  // namespace

Sentence SayClock(const Grammar& grammar, const core::Action& action) {
  // Takes every capability of the clock, so that a new one is answered here too; what Changed does
  // not know gets an empty text.
  if (!action.capability.starts_with("clock.")) return std::nullopt;
  return Answer(grammar, action).Said();
}

Sentence ConfirmClock(const Grammar& grammar, const core::Action& action) {
  // Cancelling is the one request about the clock with a question of its own.
  if (action.capability != "clock.cancel") return std::nullopt;
  return Answer(grammar, action).Asked();
}

std::string ClockLabel(const Grammar& grammar, const clock::Item& item) { return Items(grammar).Label(item); }

std::string RingText(const Grammar& grammar, const clock::Item& item) { return Items(grammar).Ringing(item); }

}  // namespace kesp::lang::speech
