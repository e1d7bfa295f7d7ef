/*
 * Finds the devices that an order or a question means, has them switched and tells what was seen
 * to happen. Handle fills gaps from the last question, resolves the devices into the action's
 * params and then passes on, refuses, asks back or concludes. CarryOut executes the action with
 * those params, and Told sorts the outcome into done, partly done or failed. Told also stores how
 * the devices were before, from which Undo builds its orders, so the names of the params tie these
 * steps together and have to stay the same in all of them.
 */
#include "pipeline/devices/devices.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "capability/target.h"
#include "home/act.h"
#include "home/named.h"
#include "people/phonetic.h"
#include "pipeline/road/history.h"

namespace kesp::pipeline {
namespace {

using capability::DeviceOutcome;

constexpr char kChecked[] = "V56";  // the rule that an order is done when its effect was seen
constexpr char kQuestion[] = "query.device_state";
constexpr char kBefore[] = "before";  // how the devices were that an order has changed

constexpr Duration kWindow = std::chrono::minutes(2);  // in which an order may be about what was said before it

// Whether the order says neither what nor where: "Mach es aus", "Heller"; with `or_light` also "Licht aus".
bool NamesNothing(const Command& command, const home::Vocabulary& words, bool or_light = false) {
  const home::Wanted wanted = home::WantedBy(words, command.Said("target"));
  // A plural or a room already narrows the order, so neither counts as naming nothing, even if no
  // device is named.
  return (or_light ? wanted.generic : wanted.text.empty()) && !wanted.plural && command.Said("area").empty();
}

// The devices that "Licht aus" may mean behind "Licht an"; null for none. Whoever names a room means that one.
std::shared_ptr<const core::DeviceRef> Before(const Command& command, const home::Vocabulary& words) {
  constexpr Duration kWindowAgain = std::chrono::minutes(10);  // for "Mach es wieder an"
  const auto* const switched = command.ctx.Get<Switched>();
  // Devices handed over in the context go before those of the session, and no time limit applies
  // to them.
  if (switched != nullptr && NamesNothing(command, words)) return switched->devices;
  std::shared_ptr<const core::DeviceRef> before = command.session().last_device;
  if (before == nullptr || !command.Said("area").empty()) return nullptr;
  const Duration age = command.request().recorded_at - before->at;
  const Duration window = command.Said("again").empty() ? kWindow : kWindowAgain;
  // Five minutes after a lamp was switched, "Mach es an" no longer means it, but "Mach es wieder
  // an" does. A negative age, from a request recorded before the devices were noted, never counts.
  return age >= Duration() && age <= window ? before : nullptr;
}

// "Alle Lampen", in words that the home understands.
std::string AllLights(const home::Vocabulary& words) {
  // Takes the first word of each list, so neither list of the vocabulary may be empty.
  return Format("{} {}", words.all.front(), words.generic.front());
}

// "Ist das Licht im Bad an?" – "Mach es aus", "Heller": what the order leaves open is what was just asked about.
void TakeFromQuestion(Command& command, const home::Vocabulary& words, const store::Cards& cards) {
  constexpr std::string_view kOrders[] = {"device.off", "device.on", "light.set"};
  // With Switched in the context, Before already knows the devices, and the question must not
  // overrule them.
  if (!Contains(kOrders, command.intent.capability) || command.ctx.Get<Switched>() != nullptr) return;
  const store::Cards::CardPtr last = cards.Card(command.session().last_card);
  if (last == nullptr || last->actions.empty() || command.request().recorded_at - last->recorded_at > kWindow) return;
  const core::Action& asked = last->actions.back();
  const bool is_state = asked.capability == kQuestion && !asked.params.Has("property") &&
                        !asked.params.Flag("from_context");  // which the order has, too
  if (!is_state || asked.status != core::status::kDone) return;
  // "Licht aus" is taken for the lights just asked about only if at least one of them was on. If
  // all were off, it more likely means others and is resolved by its own words.
  const bool is_told_on = command.intent.capability == "device.off" && asked.params.Int("on") > 0;
  if (!NamesNothing(command, words, is_told_on)) return;  // else "Licht an" may mean the one here
  for (const char* const slot : {"area", "target", "where"}) {
    // Find stored the words of the question under these names. After "Ist das Licht im Bad an?"
    // the order "Mach es aus" thus gets the room from spoken_area, while a slot the question left
    // empty keeps what the order says.
    if (std::string said = asked.params.Text(Format("spoken_{}", slot)); !said.empty()) {
      command.intent.spans[slot] = std::move(said);
    }
  }
  const bool are_several = asked.params.Flag("generic") && asked.params.Int("count") > 1;
  if (command.intent.capability == "device.off" && are_several) {  // "Ja, 1 von 4 ist an" tells not which one
    command.intent.spans["target"] = AllLights(words);
  }
}

// Which devices are meant. What is known of them joins the action.
core::DeviceValue Find(Command& command, const home::Vocabulary& words, const core::DeviceResolver& home) {
  const core::Request& request = command.request();
  // Has to run before the params are filled, since it judges the order by what was said and not by
  // what was found.
  const std::shared_ptr<const core::DeviceRef> before = Before(command, words);
  core::DeviceValue found = home.Resolve({
      .capability = command.intent.capability,
      .spans = command.intent.spans,
      .room = request.origin.area.empty() ? request.room : request.origin.area,
      .recent = before != nullptr ? before->entities : std::vector<std::string>(),
      .speaker = request.speaker,
  });
  core::Params& params = command.action.params;
  // Spoken words go in before the resolver's params, so that on the same name the resolver wins.
  // The prefix keeps what was said apart from what was found; a later order reads it in
  // TakeFromQuestion.
  for (const auto& [slot, said] : command.intent.spans) params.Set("spoken_" + slot, said);
  for (const auto& [name, value] : found.params.values()) params.Set(name, value);
  // Marked only when the resolver did fall back on the recent devices, not whenever there were
  // some to offer. TakeFromQuestion and TurnOffOthers both hold back on this flag.
  if (found.recent && before != nullptr) {
    params.Set("from_context", true);
    if (!before->where.empty()) params.Set("spoken_where", before->where);
  }
  command.action.certainty = found.certainty;
  return found;
}

// "Im ganzen Haus das Flurlicht an" is done in the hall, and told so.
bool MeansHome(const home::Vocabulary& words, std::string_view area) {
  return std::ranges::any_of(people::Tokens(area),
                             [&](const std::string& word) { return Contains(words.everywhere, word); });
}

Reply Refuse(Command command, core::Status status, std::string_view error, std::string_view reason) {
  command.action.params.Set("error", error);
  return End(command, std::move(status), reason);
}

// Which of several devices or rooms is meant, or what was not said at all.
Reply AskBack(Command command, const core::DeviceValue& found) {
  // Needs at least one candidate or one missing slot, which Handle ensures; with neither, front()
  // would read from an empty list. Candidates go first.
  const std::string slot = found.candidates.empty() ? found.missing.front() : found.candidate_slot;
  // A device that cannot ask gets a refusal when the room is missing, since no answer could ever
  // fill it in.
  if (!command.interactive() && slot == "area" && found.candidates.empty()) {
    return Refuse(std::move(command), core::status::kRejected, "no_room", "home: no room");
  }
  // Taking all is offered only from two candidates on. Handle finds that answer in the span `all`.
  return Ask(command, {.slot = slot, .choices = found.candidates, .takes_all = found.candidates.size() > 1});
}

// Without a label of its own, "switch.coffee_machine" is called "coffee machine".
json::Array Labels(const core::Params& params, std::span<const std::string> entities) {
  json::Array labels;
  for (const std::string& entity : entities) {
    std::string label = params.values()["labels"][entity].TextOrEmpty();
    if (label.empty()) {
      // For an entity without a dot, find gives npos, and npos + 1 wraps around to 0, so the whole
      // name is kept.
      label = entity.substr(entity.find('.') + 1);
      std::ranges::replace(label, '_', ' ');
    }
    labels.emplace_back(std::move(label));
  }
  return labels;
}

Reply Checked(Command command, core::Status status, std::string_view reason) {
  command.action.rules.emplace_back(kChecked);
  return End(command, std::move(status), Format("{}:{}", kChecked, reason));
}

// What became of an order, as it was seen in the home.
Reply Told(Command command, const DeviceOutcome& outcome) {
  core::Params& params = command.action.params;
  params.Set("verified", json::ToValue(outcome));
  // Undo finds the earlier states under this name. Without them, and without the flag `already`,
  // it cannot take the order back.
  if (!outcome.before.empty()) params.Set(kBefore, outcome.before);
  const size_t seen = outcome.changed.size() + outcome.already.size();
  // Unverified devices count as good but not as seen. With 2 changed, 1 already right, 1
  // unverified and 1 without effect, seen is 3, good 4 and failed 1, which is told as "4 of 5".
  const size_t good = seen + outcome.unverified.size();
  const size_t failed = outcome.no_effect.size() + outcome.unavailable.size();
  if (failed == 0) {
    // Nothing failed, but nothing was seen either: the order is done, without the rule that claims
    // a confirmed state.
    if (seen == 0) return End(command, core::status::kDone);
    // One device that changed or is unverified is enough to make this more than "already". Only if
    // all were as asked before the order is the flag set, by which Undo knows that there is
    // nothing to put back.
    if (outcome.already.size() < good) return Checked(std::move(command), core::status::kDone, "state confirmed");
    params.Set("already", true);
    return Checked(std::move(command), core::status::kDone, "already in the asked state");
  }
  if (good > 0) {
    params.Set("ok_count", good);
    params.Set("total_count", good + failed);
    if (!outcome.no_effect.empty()) params.Set("no_effect_labels", Labels(params, outcome.no_effect));
    if (!outcome.unavailable.empty()) params.Set("offline_labels", Labels(params, outcome.unavailable));
    const std::string reason = Format("{} of {} reached the asked state", good, good + failed);
    return Checked(std::move(command), core::status::kPartial, reason);
  }
  // If some devices had no effect and others were unreachable, the missing effect is told, because
  // the call did reach something.
  const bool was_reached = !outcome.no_effect.empty();
  params.Set("error", was_reached ? "no_effect" : "offline");
  return Checked(
      std::move(command), core::status::kError,
      was_reached ? Format("no state change within {} ms", outcome.waited_ms) : "unreachable before the call");
}

Reply Failed(Command command, const Error& error) {
  // Only an unreachable home is told as a checked outcome with the error "offline"; other errors
  // keep the general wording of Fail.
  if (!error.Is<home::Offline>()) return Fail(command, error);
  command.action.params.Set("error", "offline");
  return Checked(std::move(command), core::status::kError, "unreachable before the call: " + error.text());
}

// The orders after which devices are as they were, one for all that were alike.
std::vector<core::Action> Restoring(const json::Object& before) {
  // Two lamps that were on at the same brightness and a third that was off give two orders: one
  // light.set for the pair and one device.off. A plain list with a search keeps the groups in the
  // order in which they first turn up.
  std::vector<std::pair<json::Object, json::Array>> alike;
  for (const auto& [entity, was] : before) {
    const json::Object& state = was.ObjectOrEmpty();
    auto same = std::ranges::find(alike, state, [](const auto& each) { return each.first; });
    // The insertion may move the list in memory, so `same` has to take the iterator that insert
    // returns before it is used below.
    if (same == alike.end()) same = alike.insert(same, {state, {}});
    same->second.emplace_back(entity);
  }
  std::vector<core::Action> orders;
  for (auto& [state, entities] : alike) {
    // Any state other than "on" is put back by switching off, including one that is absent.
    const bool is_on = state["state"].TextOrEmpty() == "on";
    json::Object light = state;
    light.Remove("state");
    // Once "state" is removed, anything left over is a setting of the light, which a bare
    // device.on would not bring back.
    const char* const capability = !is_on ? "device.off" : light.empty() ? "device.on" : "light.set";
    orders.push_back(
        {.capability = capability, .params = {{"entities", std::move(entities)}, {"data", std::move(light)}}});
  }
  return orders;
}

// For how many minutes doors and windows have been open, where the home tells since when.
void AddMinutes(const Time& now, core::Params& params) {
  const json::Object& since = params.values()["since"].ObjectOrEmpty();
  if (since.empty()) return;
  json::Object minutes;
  for (const auto& [entity, at] : since) {
    const Result<Time> opened = ParseRfc3339(at.TextOrEmpty());
    // A time that cannot be read or lies in the future leaves its entity without minutes, instead
    // of with wrong ones. The others are still told.
    if (!opened || *opened > now) continue;
    // Rounded down: open for 119 seconds tells 1 minute.
    minutes.Set(entity, std::chrono::floor<std::chrono::minutes>(now - *opened).count());
  }
  params.Set("open_minutes", std::move(minutes));
}

}  // namespace

// "Mach den Abendmodus an" is no order to a device of that name, nor is "Mach Filmabend an" where the home has that
// scene.
bool Devices::IsMode(const Command& command) const {
  if (command.intent.capability != "device.on") return false;
  const std::string target = people::Normalize(command.Said("target"));
  const auto ends = [&](const std::string& word) { return target.ends_with(word); };
  // The ending alone is enough, whether or not the home has such a scene. Other names count only
  // if the home resolves them to a scene without an error.
  return std::ranges::any_of(words_.mode_suffixes, ends) ||
         road_.parts()
             .home->Resolve({.capability = "scene.activate", .spans = {{"mode", command.Said("target")}}})
             .error.empty();
}

// Whether the home has what is to be switched, but as something that it does not switch: a gate, a shutter.
bool Devices::IsNoSwitch(const Command& command) const {
  if (command.intent.capability == "light.set") return false;
  // Asks for the same words as a question about the state. If the home can answer that, although
  // it found nothing to switch, the thing exists but takes no such order.
  core::Intent question{.capability = kQuestion, .spans = command.intent.spans};
  question.spans["state"] = "on";
  const std::optional<core::DeviceValue> found = road_.parts().DevicesOf(question, command.request());
  const bool is_lock = found && found->error == "no_openings";  // of which nobody can ask this
  return is_lock || (found && found->error.empty() && found->missing.empty());
}

std::optional<Reply> Devices::Handle(Command command) const {
  // Must come before Find, which resolves the spans that are filled in here and copies them into
  // the params.
  TakeFromQuestion(command, words_, road_.parts().cards);
  const core::DeviceValue found = Find(command, words_, *road_.parts().home);
  // The room is told back only if it had a part in the finding: the resolver gave a scope,
  // everything was meant, or the target is itself one of the entities. A `where` that was said
  // keeps it, too.
  const bool is_no_room = found.params.Text("scope").empty() && !found.params.Flag("everywhere") &&
                          !Contains(found.params.Texts("entities"), command.Said("target"));
  if (found.error.empty() && is_no_room && command.Said("where").empty()) {
    command.action.params.Remove("spoken_area");  // "In welchem Raum?" – "Die Stehlampe"
  }
  if (found.error.empty() && !found.params.Flag("everywhere") && MeansHome(words_, command.Said("area"))) {
    for (const char* const place : {"spoken_area", "spoken_where"}) command.action.params.Remove(place);
  }
  // Tried only after no device was found, so a real device whose name ends like a mode is still
  // switched.
  if (found.error == "not_found" && IsMode(command)) {
    return road_.Handle(road_.Begin(
        command.ctx, {.capability = "scene.activate", .spans = {{"mode", command.Said("target")}}}, command.place));
  }
  // Follows the test for a mode, since the refusal here would otherwise catch orders that a scene
  // can carry out.
  if (found.error == "not_found" && IsNoSwitch(command)) {
    command.action.params.Set("label", command.Said("target"));
    return Fail(command, Error("home: no switch", capability::Failure("unsupported", true)));
  }
  if (!found.error.empty()) {
    command.action.certainty = core::certainty::kNotUnderstood;
    return Refuse(std::move(command), core::status::kError, found.error, "home: " + found.error);
  }
  if (!found.candidates.empty() && !command.Said("all").empty()) {  // "Meinst du … oder …?" – "Beide"
    std::vector<std::string> values;
    for (const core::Choice& choice : found.candidates) values.push_back(choice.value);
    core::Intent both = command.intent;
    // Without this, a new command that is still ambiguous would come back to this branch again and
    // again. The chosen values are joined into one slot: "a" and "b" become "a b".
    both.spans.erase("all");
    both.spans[found.candidate_slot] = text::Join(values, " ");
    return road_.Handle(road_.Begin(command.ctx, std::move(both), command.place));
  }
  // Set before Decide, which gets the command and so can take the gaps into account.
  command.missing = found.missing;
  core::Decision decision = road_.Decide(command);
  // A rejection goes first: nobody is asked which lamp is meant if the order would be turned down
  // anyway.
  if (decision.verdict != core::Verdict::kReject && (!found.missing.empty() || !found.candidates.empty())) {
    command.action.reason = decision.reason;
    command.action.rules = decision.rules;
    return AskBack(std::move(command), found);
  }
  // Reached only when the devices are settled, so a confirmation is about a definite set. Where
  // nobody can say yes, the order is refused instead of being carried out unasked.
  if (found.confirm && !command.interactive()) {
    command.action.rules.emplace_back("V48");
    return Refuse(std::move(command), core::status::kRejected, "confirm_needed",
                  "home: bulk action needs a confirmation");
  }
  if (found.confirm) AskFirst(decision);
  return road_.Conclude(command, decision);
}

std::optional<Reply> Devices::CarryOut(Command command) const {
  if (command.action.capability == kQuestion) {
    Result<Reply> answer = road_.Try(command);
    if (!answer) return Failed(std::move(command), answer.error());
    AddMinutes(command.request().recorded_at, answer->action.params);
    return *std::move(answer);
  }
  const std::shared_ptr<capability::Target> target = road_.parts().targets.For(command.action.capability);
  // The cast gives null both for a missing target and for one that cannot execute devices; either
  // way the command is declined. `target` has to stay in scope, since it holds the object that
  // `home` points to.
  auto* const home = dynamic_cast<capability::DeviceExecutor*>(target.get());
  if (home == nullptr) return std::nullopt;
  const std::string key = command.Key();
  const Result<DeviceOutcome> outcome = home->ExecuteDevice(command.ctx, key, command.action);
  if (!outcome) return Failed(std::move(command), outcome.error());
  // Undo builds its own keys from this one.
  command.action.target_id = key;
  // Has to come before Told, which takes the command away. Whatever keeps the other lights from
  // changing, this gives nothing, and the first outcome is told as it was.
  if (std::optional<Reply> others = TurnOffOthers(command, *outcome, *home)) return others;
  return Told(std::move(command), *outcome);
}

std::optional<Reply> Devices::Undo(const Command& undo, const core::Action& done) const {
  const std::shared_ptr<capability::Target> target = road_.parts().targets.For(done.capability);
  auto* const home = dynamic_cast<capability::DeviceExecutor*>(target.get());
  const json::Object& before = done.params.values()[kBefore].ObjectOrEmpty();
  // An order that found all devices as asked has no earlier states but the flag `already`. It
  // passes here, the loop below has nothing to do, and the undo is told as done.
  if (home == nullptr || (before.empty() && !done.params.Flag("already"))) return std::nullopt;

  int count = 0;
  for (const core::Action& order : Restoring(before)) {
    Command back = undo;
    back.action = done;
    back.action.capability = order.capability;
    // These describe the order being taken back. Left in, they would mix with the entities and
    // data set next and with what Told says of a failure.
    for (const char* const name : {kBefore, "verified", "count"}) back.action.params.Remove(name);
    for (const auto& [name, value] : order.params.values()) back.action.params.Set(name, value);
    // The counter gives each order a key of its own, ending in 1, 2 and so on; with one key for
    // all, the executor could not tell them apart.
    const std::string key = Format("{} {} {}", undo.Key(), done.target_id, ++count);
    const Result<DeviceOutcome> outcome = home->ExecuteDevice(undo.ctx, key, back.action);
    if (!outcome) return Failed(std::move(back), outcome.error());
    // The first order that does not fully succeed ends the undo and is told. Orders before it
    // remain done, and those after it are not sent.
    if (!outcome->no_effect.empty() || !outcome->unavailable.empty()) return Told(std::move(back), *outcome);
  }
  Command restored = undo;
  restored.action.params.Set("restored", true);
  return End(restored, core::status::kDone);
}

std::optional<Reply> Devices::TurnOffOthers(const Command& command, const DeviceOutcome& outcome,
                                            capability::DeviceExecutor& home) const {
  const core::Params& params = command.action.params;
  // "Licht aus" meant the one main light of a room, but that was off already. Then the speaker
  // probably means another light still burning there. Several lights, a plural or devices taken
  // from the context do not lead here.
  const bool is_main_light = params.Flag("generic") && params.Flag("lights") && !params.Flag("plural") &&
                             !params.Flag("from_context") && params.Int("count") == 1;
  if (command.action.capability != "device.off" || !is_main_light || outcome.already.size() != 1) return std::nullopt;
  core::Intent all = command.intent;
  all.spans["target"] = AllLights(words_);
  // If no room was said as such, the one of the light that was found is used; otherwise the wider
  // target would not be tied to that room.
  if (command.Said("area").empty()) all.spans["area"] = params.Text("room_name");  // of "Küchenlicht aus", "Bad aus"
  Command others = road_.Begin(command.ctx, std::move(all), command.place);
  const core::DeviceValue found = Find(others, words_, *road_.parts().home);
  const std::vector<std::string> lights = found.params.Texts("entities");
  // The light that was already off must be among those found, next to at least one more. Otherwise
  // the wider search has landed somewhere else, and nothing is switched.
  const bool are_beside = lights.size() > 1 && Contains(lights, outcome.already.front());
  if (!found.error.empty() || found.confirm || !are_beside) return std::nullopt;
  // The command's own key was used for the first call, so this second one needs another.
  others.action.target_id = Format("{} others", command.Key());
  const Result<DeviceOutcome> off = home.ExecuteDevice(command.ctx, others.action.target_id, others.action);
  // If nothing changed, the other lights were off as well, and CarryOut goes on to say that the
  // light was already off.
  if (!off || off->changed.empty()) return std::nullopt;
  return Told(std::move(others), *off);
}

}  // namespace kesp::pipeline
