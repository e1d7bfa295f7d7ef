/*
 * Turns spoken commands about timers, alarms and reminders into changes of the clock or the
 * reminder store, and into the reply. `Clocks` makes a new `Handler` for a command; its
 * constructor copies the active items and gathers from the command's spans what is meant. The
 * entry methods then pick the items that fit and put them through `Apply`, or end in a question
 * where the words leave a choice. Operation, results and earlier states travel in the params of
 * the command's action, and from there `Undo` later restores what was changed.
 */
#include "pipeline/clock/clocks.h"

#include <algorithm>
#include <chrono>
#include <expected>
#include <functional>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/durations.h"
#include "pipeline/clock/meant.h"

namespace kesp::pipeline {
namespace {

using clock::Item;
using core::status::kDone;
using core::status::kRejected;
namespace kind = clock::kind;
namespace state = clock::state;

constexpr std::chrono::minutes kSnooze(9);

constexpr char kBefore[] = "before";  // how the items were that a command has changed

// Capabilities, and the kind that each is about; empty where the command says it.
constexpr struct {
  // The part after the dot becomes the operation. The constructor uses the row it finds without a
  // check, so a `Handler` may be made only for a capability that stands here.
  std::string_view capability;
  std::string_view kind;
} kOperations[] = {
    {"clock.alarm", kind::kAlarm}, {"clock.cancel", ""},           {"clock.change", ""}, {"clock.pause", kind::kTimer},
    {"clock.query", ""},           {"clock.resume", kind::kTimer}, {"clock.snooze", ""}, {"clock.stop", ""},
    {"clock.timer", kind::kTimer}, {"system.cancel", ""},          {"system.stop", ""},
};

// What a timer or an alarm is set to.
struct Value {
  // A timer fills `length` alone; an alarm or a reminder fills `time`, and `rrule` where it
  // repeats. An empty `rrule` means a single ring.
  Duration length{};
  Time time = {};
  std::string rrule = {};
};

// One command, and what becomes of it.
class Handler final {
 public:
  Handler(clock::Clock& clock, clock::Reminders& reminders, Command command)
      : clock_(clock),
        reminders_(reminders),
        command_(std::move(command)),
        device_(command_.request().device),
        active_(command_.Said("kind") == kind::kReminder ? reminders.Active(command_.request().speaker)
                                                         : clock.Active()) {
    const auto* const operation =
        std::ranges::find(kOperations, command_.intent.capability, [](const auto& row) { return row.capability; });
    // An "id" is there once somebody has answered which one he means, or when `Undo` names the
    // item. The kind from the table goes before the one that was said.
    meant_ = {.id = command_.Said("id"), .kind = std::string(operation->kind), .name = command_.Said("name")};
    if (meant_.kind.empty()) meant_.kind = command_.Said("kind");
    // "clock.snooze" gives "snooze", and both "clock.cancel" and "system.cancel" give "cancel".
    Became(operation->capability.substr(operation->capability.find('.') + 1));
    if (!meant_.kind.empty()) params().Set("kind", meant_.kind);
    if (!meant_.name.empty()) params().Set("name", meant_.name);
    // A timer's name that reads as a duration is looked for by its length. The params keep the
    // name as it was said, since they were filled before it is cleared here.
    if (meant_.kind == kind::kTimer) meant_.length = command_.language.duration(meant_.name);
    if (meant_.length) meant_.name.clear();  // "den 5-Minuten-Timer"
  }

  // Setting and changing come before `ReadWhen`, because there the time is the new value and not a
  // mark of the item to look for. `Cancel` reads the time itself, after it has looked for what
  // rings. For the rest, a time that cannot be read ends as nothing found.
  Reply Handle() {
    if (Is("alarm") || Is("timer")) return Set();
    if (Is("change")) return Change(Find(active_, meant_, device_));
    if (Is("snooze") || Is("stop")) return Quiet();
    if (Is("cancel")) return Cancel(false);
    if (!ReadWhen()) return Found({});
    if (Is("query")) return Found(Find(active_, meant_, device_));
    const bool pauses = Is("pause");
    // Pausing looks among the running timers and resuming among the paused ones, so with one of
    // each there is nothing to ask.
    meant_.state = pauses ? state::kRunning : state::kPaused;
    const std::vector<Item> items = Find(active_, meant_, device_);
    if (items.size() > 1 && !MeansAll()) return AskWhich(items);
    return Apply(items, [pauses](const Item&) { return pauses ? clock::Pause() : clock::Resume(); });
  }

  // `is_confirmed` is true only when the call comes from `CarryOut`, and then the question below
  // is left out. Otherwise what rings here is tried first, then what rings elsewhere, and last
  // what is merely set.
  Reply Cancel(bool is_confirmed) {
    const bool silences = command_.Said("mode") == "stop";
    const bool is_plain = silences && meant_.id.empty() && command_.Said("time").empty() && !MeansAll();
    if (is_plain && meant_.name.empty() && !meant_.length) {
      // The kind is not looked at here: a "Wecker aus" beside a ringing timer silences the timer.
      if (const std::vector<Item> ringing = RingingHere(); !ringing.empty()) return Stop(ringing);
    }
    if (!ReadWhen()) return Found({});
    const std::vector<Item> items = Find(active_, meant_, device_);
    if (silences) {  // what rings is meant before what does not, also in another room
      // A copy, because `SilentHere` still compares with `meant_`, which must not be narrowed to
      // what rings.
      Meant loud = meant_;
      loud.state = state::kRinging;
      const std::vector<Item> ringing = Find(active_, loud, device_);
      // Something may ring, but in another room. Then a plain word is first tried on what was
      // snoozed or has just rung here, and stops the other room's alarm only if there is no such
      // thing.
      if (is_plain && OnDevice(ringing, device_).empty()) {
        if (std::optional<Reply> reply = SilenceAgain(items)) return *std::move(reply);
      }
      if (!ringing.empty()) return Stop(ringing);
    }
    if (items.empty()) return Found({});
    if (items.size() > 1 && !MeansAll()) return AskWhich(items);
    // A device that cannot answer gets no question because of the number: all that fit are
    // cancelled at once.
    const bool are_many = items.size() > 1 && command_.interactive();
    if (!is_confirmed && (are_many || MayBeOthers(items))) {
      // The items go into the params before the question, so that it can say what is about to be
      // cancelled.
      List(items);
      return Ask(command_, {});
    }
    Reply reply = Apply(items, [this, silences](const Item& item) { return Ending(item, silences); });
    const std::vector<Item> left = reply.action.params.List<Item>("items");
    // A series that has lost one ring is still active, and so this is told as a stop: "Wecker aus.
    // Der nächste klingelt ..." and not "gelöscht". The check for empty is needed because `all_of`
    // holds for an empty list.
    if (!left.empty() && std::ranges::all_of(left, clock::IsActive)) reply.action.params.Set("op", "stop");
    return reply;
  }

  // Each item goes back to the store of its kind. The first failure ends the loop, and items
  // restored before it stay restored.
  Reply Restore(const std::vector<Item>& before) {
    Became("restore");
    std::vector<Item> restored;
    for (const Item& item : before) {
      Result<Item> back = item.kind == kind::kReminder ? reminders_.Restore(item) : clock_.Restore(item);
      if (!back) return Fail(command_, back.error());
      restored.push_back(*std::move(back));
    }
    return Found(restored);
  }

  // "Stopp" is for what rings on the device, if anything does.
  std::optional<Reply> Silence() {
    const std::vector<Item> ringing = RingingHere();
    if (ringing.empty()) return std::nullopt;
    // The action is recorded as "clock.stop", whether "system.stop" or "system.cancel" came in.
    command_.action.capability = "clock.stop";
    return Stop(ringing);
  }

 private:
  core::Params& params() { return command_.action.params; }
  // The operation lives in the params and not in a member, so `Became` also decides what later
  // calls of `Is` see. `AskWhich`, for one, offers no "all" once `Change` has run, even if the
  // command began as "clock.alarm".
  bool Is(std::string_view operation) { return params().Text("op") == operation; }
  void Became(std::string_view operation) { params().Set("op", operation); }
  bool MeansAll() const { return !command_.Said("all").empty(); }

  // Guests speak in a public room, and somebody else wants to be woken in the morning.
  bool MayBeOthers(const std::vector<Item>& items) const {
    const auto is_elsewhere = [this](const Item& item) { return item.kind == kind::kAlarm && item.device != device_; };
    return command_.request().room_public && std::ranges::any_of(items, is_elsewhere);
  }

  // No for words that name no time, which fit nothing.
  bool ReadWhen() {
    // Without any words for a time the answer is yes, and `meant_.when` stays empty.
    const std::string said = command_.Said("time");
    if (!said.empty()) meant_.when = ReadWhenSet(command_, said);
    return said.empty() || meant_.when;
  }

  std::vector<Item> RingingHere() const {
    // What `Find` returns can lie in other rooms too, therefore the second filter.
    return OnDevice(Find(active_, {.state = state::kRinging}, device_), device_);
  }

  // Half asleep, people stop what they have snoozed, and what is silent already.
  std::optional<Reply> SilenceAgain(const std::vector<Item>& items) {
    const std::vector<Item> snoozed = Snoozed(items);
    // Snoozed items go first, as they would ring again. For silent ones `Found` changes nothing
    // and merely reports them as stopped.
    const std::vector<Item> silent = snoozed.empty() ? SilentHere(items) : std::vector<Item>();
    if (snoozed.empty() && silent.empty()) return std::nullopt;
    Became("stop");
    return snoozed.empty() ? Found(silent) : WakeUp(snoozed);
  }

  // That is not meant for tomorrow's alarm, and only who has stopped an alarm himself can mean the next one of this
  // morning.
  std::vector<Item> SilentHere(const std::vector<Item>& items) const {
    constexpr std::chrono::hours kSoon(3);
    std::vector<Item> silent;
    bool is_unheard = false;
    // `is_unheard` becomes true when an alarm on this device fell silent without anybody stopping
    // it. The kind is read before the item is moved away.
    for (auto& [item, by_itself] : clock_.JustRung()) {
      if (item.device != device_ || !meant_.Fits(item)) continue;
      is_unheard |= by_itself && item.kind == kind::kAlarm;
      silent.push_back(std::move(item));
    }
    const auto is_soon = [latest = clock_.now() + kSoon](const Item& item) { return item.end <= latest; };
    // With an unheard alarm the silent ones are meant in any case, else only if nothing that fits
    // is due here within three hours. Example: the alarm of 9:00 was stopped by a word and another
    // is set for 10:00. That is before 12:00, so the list comes back empty and "Wecker aus" goes
    // on to the coming alarms.
    const bool is_meant = is_unheard || std::ranges::none_of(OnDevice(items, device_), is_soon);
    return is_meant ? silent : std::vector<Item>();
  }

  Reply Set() {
    std::vector<Item> items;
    if (!meant_.id.empty()) return Change(Find(active_, meant_, device_));
    // "Den Wecker" changes the one on this device. If there is none here, a new one is set, even
    // if another room has one.
    if (!command_.Said("definite").empty()) items = OnDevice(Find(active_, meant_, device_), device_);
    if (!items.empty()) return Change(items);

    // The error is a finished reply already, either a question or a refusal.
    const std::expected<Value, Reply> value = ReadValue(meant_.kind);
    if (!value) return value.error();
    const core::Request& request = command_.request();
    return Add({.kind = meant_.kind,
                .name = meant_.name,
                .device = request.device,
                .device_name = request.origin.name.empty() ? request.device : request.origin.name,
                .area = request.origin.area},
               *value);
  }

  Reply Add(Item item, const Value& value) {
    // `is_same` below is for alarms alone. A timer command that is handled twice can be recognised
    // by this key.
    item.key = command_.Key();
    item.duration = value.length;
    item.at = value.time;
    item.rrule = value.rrule;
    item.language = command_.request().language;
    // Who is not sure that he was heard says it again, and wants to be woken once.
    const auto is_same = [&item](const Item& other) {
      // Both `end` and `at` must equal the new time, so an alarm whose next ring differs from its
      // set time does not count as the same.
      return item.kind == kind::kAlarm && other.device == item.device && other.name == item.name &&
             other.end == item.at && other.at == item.at && other.rrule == item.rrule;
    };
    const auto same = std::ranges::find_if(active_, is_same);
    const clock::Change none = [](Item&, const Time&) {
      return Result<>();
    };  // but what is not on the disk comes there
    const Result<Item> added = same != active_.end() ? clock_.Apply(same->id, none) : clock_.Add(std::move(item));
    if (!added) return Fail(command_, added.error());
    // `Undo` cancels a new item by this id.
    command_.action.target_id = added->id;
    return Found({*added});
  }

  // Exactly one item can be changed. None ends as not found, several end in a question. The old
  // item goes into `ReadValue`, because "eine Stunde später" counts from it.
  Reply Change(const std::vector<Item>& items) {
    Became("change");
    if (items.empty()) return Found({});
    if (items.size() > 1) return AskWhich(items);
    const Item& item = items.front();
    const std::expected<Value, Reply> value = ReadValue(item.kind, &item);
    if (!value) return value.error();
    if (item.kind == kind::kTimer) {
      return Apply(items, [&value](const Item&) { return clock::SetLength(value->length); });
    }
    // A series of reminders has one time of day.
    const bool keeps_series = item.kind == kind::kReminder && value->rrule.empty();
    const Result<Item> moved = Apply(item, clock::MoveTo(value->time, keeps_series ? item.rrule : value->rrule));
    if (moved) return Found({*moved});
    // Only a series that cannot ring at the new time gets a further alarm: one for weekdays, moved
    // to Saturday 9:30, stays as it is, and a single alarm is added for Saturday. Any other
    // failure is reported.
    if (item.rrule.empty() || !moved.error().Is<clock::NotPossible>()) return Fail(command_, moved.error());
    // A series keeps its days, and another day gets an alarm of its own.
    Became("alarm");
    return Add({.kind = item.kind,
                .name = item.name,
                .device = item.device,
                .device_name = item.device_name,
                .area = item.area},
               *value);
  }

  // What the command says, for a new item or for `old`, or why that cannot be.
  std::expected<Value, Reply> ReadValue(std::string_view kind, const Item* old = nullptr) {
    // The slot that is read is also the one `Missing` asks for.
    const char* const slot = kind == kind::kTimer ? "duration" : "time";
    const std::string said = command_.Said(slot);
    const Language& language = command_.language;
    const std::optional<Duration> later =
        old != nullptr ? lang::time::Difference(said, language.duration) : std::nullopt;
    Value value;
    if (kind == kind::kTimer) {
      // A difference counts from what is left: 10 minutes left and "5 Minuten länger" make 15.
      // Words that are not understood give zero, which the next line treats like a missing
      // duration, as it does a difference that leaves nothing.
      value.length = later ? clock::Left(*old, clock_.now()) + *later : language.duration(said).value_or(Duration());
      return value.length > Duration() ? std::expected<Value, Reply>(value) : std::unexpected(Missing(slot));
    }
    if (later) {
      // An alarm for 6:30 moved by one hour gets 7:30. `rrule` stays empty here, so for an alarm
      // `Change` asks for a single moved ring.
      value.time = old->end + *later;
    } else {
      const bool is_alarm = kind == kind::kAlarm;
      // Words are read against the moment of recording and not of handling. "In 10 Minuten",
      // recorded an hour ago, therefore lies in the past and is refused below.
      core::TimeValue time = language.times->Resolve(said, command_.request().recorded_at,
                                                     is_alarm ? core::TimeKind::kAlarm : core::TimeKind::kReminder);
      if (!time.start || core::Rank(time.certainty) >= core::Rank(core::certainty::kAmbiguous)) {
        return std::unexpected(Missing(slot));
      }
      // An alarm can repeat by weekdays only; a rule such as every first Monday of the month is
      // refused. Reminders skip this check.
      if (is_alarm && !time.rrule.empty() && !clock::Weekdays(time.rrule)) {
        return std::unexpected(End(command_, kRejected, "recurrence not supported: " + time.rrule));
      }
      // Who moves one to another hour leaves the day as it was.
      const bool keeps_day = old != nullptr && command_.intent.capability == "clock.change" && !NamesDay(time);
      if (keeps_day && time.rrule.empty()) time.start = OnDayOf(old->end, time);
      SetTime(command_.action, time);
      value = {.time = *time.start, .rrule = time.rrule};
    }
    if (value.time > clock_.now()) return value;
    return std::unexpected(End(command_, kRejected, "time is in the past"));
  }

  // The same reading of the clock on the old day, or as it is where that has passed. Of a bare hour the half of the day
  // is meant that is nearer to the old time.
  Time OnDayOf(const Time& old, const core::TimeValue& time) const {
    const Time now = clock_.now();
    const Zone& zone = now.zone();
    const CivilSecond reading = time.start->In(zone).Reading();
    // The reading is carried over as civil time since midnight, so 7:00 stays 7:00 whatever day it
    // is moved to.
    const CivilSecond midnight(CivilDay(old.In(zone).Reading()));
    Time moved = Time::At(midnight + (reading - CivilSecond(CivilDay(reading))), zone);
    const Time other = moved + (reading.hour() < 12 ? std::chrono::hours(12) : std::chrono::hours(-12));
    const auto distance = [&old](const Time& each) { return each > old ? each - old : old - each; };
    // Example: the old time is 19:00 and a bare 8 was read as 8:00. 20:00 is one hour away and
    // 8:00 is eleven, so 20:00 wins. At equal distance the first reading stays.
    if (Contains(time.rules, "U3") && distance(other) < distance(moved)) moved = other;
    return moved > now ? moved : *time.start;
  }

  Reply Missing(const char* slot) {
    if (!command_.interactive()) return End(command_, kRejected, Format("{} missing", slot));
    // The words that could not be used leave the intent, so that the slot is empty for the answer.
    command_.intent.spans.erase(slot);
    return Ask(command_, {.slot = slot});
  }

  Reply AskWhich(const std::vector<Item>& items) {
    List(items);
    if (!command_.interactive()) return End(command_, kRejected, "several match");
    // The answer fills "id", which the next `Handler` reads into `meant_`. "All" is not offered
    // for a change, since `Change` takes one item.
    core::Question question{.slot = "id", .takes_all = !Is("change")};
    for (const Item& item : items) {
      question.choices.push_back({command_.language.speech->ClockLabel(item, command_.request().recorded_at), item.id});
    }
    return Ask(command_, std::move(question));
  }

  Reply Quiet() {
    std::vector<Item> items = Find(active_, {.state = state::kRinging}, device_);
    // With nothing ringing, a stop goes to what is snoozed on this device. If that list is empty
    // too, `WakeUp` reports that nothing was found.
    if (items.empty() && Is("stop")) return WakeUp(Snoozed(OnDevice(active_, device_)));
    if (items.empty()) return Found({});
    std::optional<Duration> length = kSnooze;
    if (const std::string said = command_.Said("duration"); Is("snooze") && !said.empty()) {
      length = command_.language.duration(said);
      if (!length) return End(command_, kRejected, "duration not understood");
    }
    params().Set("snooze_s", std::chrono::floor<std::chrono::seconds>(*length).count());
    if (Is("stop")) return Stop(items);
    return Apply(items, [&length](const Item&) { return clock::Snooze(*length); });
  }

  // Whoever is up does not need the alarm that he has snoozed.
  Reply WakeUp(const std::vector<Item>& snoozed) {
    return Apply(snoozed, [this](const Item& item) { return Ending(item, true); });
  }

  // Not those that will ring at another time than usual.
  std::vector<Item> Snoozed(std::vector<Item> items) const {
    // With `at` at 8:15 a snoozed item counts at 8:20; with `at` at 9:00 it is dropped.
    std::erase_if(items, [now = clock_.now()](const Item& item) { return !item.snoozed || item.at > now; });
    return items;
  }

  Reply Stop(const std::vector<Item>& items) {
    Became("stop");
    return Apply(items, [](const Item&) { return clock::Stop(); });
  }

  // `item` is the state from before the change, and it is kept for `Undo` only if the change
  // succeeded.
  Result<Item> Apply(const Item& item, const clock::Change& change) {
    Result<Item> changed =
        item.kind == kind::kReminder ? reminders_.Apply(item.id, change) : clock_.Apply(item.id, change);
    if (changed && item.state != state::kRinging) {  // what rang does not ring again, whoever takes that back
      // One command can change several items, so the list is read, extended and written back;
      // `Set` alone would leave just the last one.
      json::Array before = params().values()[kBefore].ListOrEmpty();
      before.push_back(json::ToValue(item));
      params().Set(kBefore, std::move(before));
    }
    return changed;
  }

  // A word about one ring does not end the series, and "aus" is one: who means all of them deletes the alarm.
  clock::Change Ending(const Item& item, bool silences) const {
    // A single item is cancelled outright. For a series, named days are skipped: "Lösch den Wecker
    // für morgen" costs one ring. "Lösch den Wecker um 7 Uhr 15" names no day and deletes the
    // series.
    if (item.rrule.empty()) return clock::Cancel();
    if (meant_.when && meant_.when->days) return clock::Skip(*meant_.when->days);
    return silences && !MeansAll() ? clock::Skip() : clock::Cancel();
  }

  // A failure does not keep the remaining items from being changed. If at least one succeeded, the
  // reply is done and carries the text of the last failure; it fails only if none did. An empty
  // list counts as done, with nothing found.
  Reply Apply(const std::vector<Item>& items, const std::function<clock::Change(const Item&)>& change) {
    std::vector<Item> changed;
    std::optional<Error> failure;
    for (const Item& item : items) {
      Result<Item> result = Apply(item, change(item));
      if (result) {
        changed.push_back(*std::move(result));
      } else {
        failure = result.error();
      }
    }
    List(changed);
    if (changed.empty() && failure) return Fail(command_, *failure);
    return End(command_, kDone, failure ? failure->text() : "");
  }

  Reply Found(const std::vector<Item>& items) {
    List(items);
    const bool has_others = std::ranges::any_of(active_, [](const Item& item) { return item.kind != kind::kTimer; });
    // The time is passed on only when nothing fits although alarms or reminders exist, so that the
    // answer can be about that time.
    if (const std::string when = command_.Said("time"); items.empty() && has_others && !when.empty()) {
      params().Set("when", when);
    }
    const bool may_be_many = Is("query") && meant_.kind == kind::kReminder;
    return may_be_many ? ReadOut(command_, items.size()) : End(command_, kDone);
  }

  // Replaces what an earlier call has listed: `Cancel` lists the candidates before it asks, and
  // `Apply` lists the results.
  void List(const std::vector<Item>& items) {
    json::Array list;
    for (const Item& item : items) list.push_back(json::ToValue(item));
    params().Set("found", static_cast<int64_t>(list.size()));
    params().Set("items", std::move(list));
  }

  clock::Clock& clock_;
  clock::Reminders& reminders_;
  // Declared before `device_` and `active_`, which are initialised from it in this order.
  Command command_;
  const std::string device_;
  // The state when the command came in; changes made by this object do not show here.
  const std::vector<Item> active_;
  Meant meant_;
};

}  // namespace

std::vector<std::string_view> Clocks::Capabilities() const {
  std::vector<std::string_view> capabilities;
  for (const auto& row : kOperations) capabilities.push_back(row.capability);
  return capabilities;
}

std::optional<Reply> Clocks::Handle(Command command) const {
  // Read first, because the command is moved away in the next line.
  const bool is_for_all = command.intent.capability.starts_with("system.");
  Handler handler(clock_, reminders_, std::move(command));
  return is_for_all ? handler.Silence() : handler.Handle();
}

std::optional<Reply> Clocks::CarryOut(Command command) const {
  // `Cancel` is the only one that asks for a yes. The new `Handler` looks the items up again, so
  // what has ended since the question is left alone.
  if (command.intent.capability != "clock.cancel") return std::nullopt;
  return Handler(clock_, reminders_, std::move(command)).Cancel(true);
}

std::optional<Reply> Clocks::Undo(const Command& undo, const core::Action& done) const {
  Command back = undo;
  back.action = {.capability = done.capability, .certainty = core::certainty::kSure};
  // This comes before the look at `target_id`: a "clock.alarm" may have changed an existing alarm,
  // which must be restored and not cancelled.
  if (const std::vector<Item> before = done.params.List<Item>(kBefore); !before.empty()) {
    // The intent carries no spans, so nothing from the words of the undo command narrows the work.
    back.intent = {.capability = done.capability};
    return Handler(clock_, reminders_, std::move(back)).Restore(before);
  }
  const bool is_new = (done.capability == "clock.alarm" || done.capability == "clock.timer") && !done.target_id.empty();
  if (!is_new) return std::nullopt;
  back.action.capability = "clock.cancel";
  // The id picks the one item that was added, whatever else is set by now.
  back.intent = {.capability = "clock.cancel", .spans = {{"id", done.target_id}}};
  return Handler(clock_, reminders_, std::move(back)).Handle();
}

}  // namespace kesp::pipeline
