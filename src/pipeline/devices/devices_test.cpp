/*
 * Plays orders against a small made-up home and compares what becomes of them, written as one line
 * of text, with a table. For each moment a new house is built, so a lamp switched in one does not
 * stay switched in the next. The order goes straight to the domain, which has the resolver below
 * find the entities, while targets bound to a home made from a fixture carry it out. Status,
 * error, reason, place, question, flags and labels of the reply then become the line that is
 * compared.
 */
#include "pipeline/devices/devices.h"

#include <gtest/gtest.h>

#include <chrono>
#include <utility>

#include "home/file_home.h"
#include "home/fixture.h"
#include "home/target.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

using std::chrono::minutes;

// Takes the words of a target for the names of lamps: "dark lit" are two. More than three need a yes.
class ResolverForTests final : public core::DeviceResolver {
 public:
  // The order of the checks matters: first the ambiguous word, then an unknown mode, then an
  // unknown target. What passes them becomes ids, without a look at whether the home has such an
  // entity.
  core::DeviceValue Resolve(const core::DeviceQuery& query) const override {
    const std::string target = Span(query, "target");
    if (target == "Lampe") {
      return {.certainty = core::certainty::kAmbiguous,
              .candidates = {{"Dunkle", "light.dark"}, {"Helle", "light.lit"}},
              .candidate_slot = "target"};
    }
    // The moments name "Kinomodus" as a target. It is a mode here when Devices has passed it on as
    // one, for which it is given the suffix "modus".
    const std::string mode = Span(query, "mode");
    const bool knows_mode = mode == "Kinomodus";
    if (!mode.empty() && !knows_mode) return {.error = "no_mode"};
    // A word in "modus" that is still a target was not taken for a mode. Switching "Kinomodus" off
    // ends here, switching it on does not.
    if (target == "Toaster" || target.ends_with("modus")) return {.error = "not_found"};
    // A known mode takes the place of the recent devices. Otherwise these come first and the words
    // of the target follow, so "dark lit" without recent ones gives light.dark and light.lit.
    std::vector<std::string> ids = knows_mode ? std::vector<std::string>{"scene.movie"} : query.recent;
    for (const std::string_view word : text::Words(target)) ids.push_back(Format("light.{}", word));
    if (ids.empty()) return {.certainty = core::certainty::kSure, .missing = {"area"}};
    const size_t count = ids.size();
    // light.stuck alone gets a label, which is why the replies call it "Spot". Four entities are
    // the fewest that ask for a yes.
    return {.params = {{"entities", json::Array(ids.begin(), ids.end())},
                       {"count", count},
                       {"lights", true},
                       {"labels", json::Object{{"light.stuck", "Spot"}}}},
            .certainty = core::certainty::kSure,
            .confirm = count > 3,
            .recent = target.empty() && !query.recent.empty()};
  }

 private:
  // A span that is absent and one that is empty look the same to the checks above.
  static std::string Span(const core::DeviceQuery& query, const std::string& name) {
    const auto span = query.spans.find(name);
    return span == query.spans.end() ? "" : span->second;
  }
};

// One entity for each way an order can end: off, already on, without effect, unreachable, and a
// scene that has no on or off to confirm.
home::Fixture Lamps() {
  home::Fixture lamps;
  // The first entry spells out std::pair, since the type of the braced ones is deduced from it.
  for (const auto& [id, state] : {std::pair("light.dark", "off"),
                                  {"light.lit", "on"},
                                  {"light.stuck", "off"},
                                  {"light.far_away", "unavailable"},
                                  {"scene.movie", "unknown"}}) {
    lamps.home.entities.push_back({.id = id, .name = id, .state = state});
  }
  lamps.fake = {{"light.stuck", "no_effect"}};
  return lamps;
}

// One device in one moment.
struct Moment {
  std::string_view intent;
  std::string_view action;  // its status, error and reason, and what the device shall ask
  std::string_view mode = core::mode::kInteractive;
  std::optional<minutes> since = {};  // "light.lit" was switched
};

std::string Play(const Moment& moment, bool dry = false) {
  const ResolverForTests resolver;
  const home::Fixture fixture = Lamps();
  home::FileHome lamps(fixture);
  const auto target = std::make_shared<home::Target>(
      "home", lamps, home::Checking{.settings = fixture.settings, .time_is_real = false});
  // The house gets a bare pointer, so the resolver is declared before it and outlives it.
  House house([&](Parts& parts) { parts.home = &resolver; });
  for (const char* const capability : {"device.off", "device.on", "query.device_state", "scene.activate"}) {
    if (dry) {
      // The dry run wraps the same target that is bound directly otherwise.
      house.targets.Bind(capability, std::make_shared<home::DryRun>(target));
    } else {
      house.targets.Bind(capability, target);
    }
  }
  const home::Vocabulary words{.mode_suffixes = {"modus"}};
  auto owned = std::make_unique<Devices>(house.road(), words);
  // Taken before the move: the road owns the object from then on, but its address stays the same.
  const Devices& devices = *owned;
  house.road().Add(std::move(owned));

  core::Request request = house.Request("");
  request.mode = moment.mode;
  core::Session session;
  if (moment.since) {
    // A negative age puts the last use after the present moment of the house.
    session.last_device = std::make_shared<core::DeviceRef>(
        core::DeviceRef{.entities = {"light.lit"}, .where = "im Flur", .at = house.now - *moment.since});
  }
  const Context ctx = Context().With(std::move(request)).With(std::move(session));
  // Throws when Devices has no reply, which fails the test.
  const Reply reply = devices.Handle(house.road().Begin(ctx, Read(moment.intent))).value();
  const core::Params& params = reply.action.params;
  std::string told = reply.action.status;
  // Empty parts are left out, so a plain success is just "done".
  for (const std::string& part : {params.Text("error"), reply.action.reason, params.Text("spoken_where"),
                                  reply.question ? reply.question->text : ""}) {
    if (!part.empty()) told += " | " + part;
  }
  for (const char* const flag : {"already", "dry_run"}) {
    if (params.Flag(flag)) told += Format(" | {}", flag);
  }
  for (const char* const list : {"no_effect_labels", "offline_labels"}) {
    if (params.Has(list)) told += " | " + text::Join(params.Texts(list), ", ");
  }
  return told;
}

// Interactive orders may end in a question. One way, the same orders go to the inbox or are
// rejected, as nobody is there to answer.
TEST(Devices, WhatBecomesOfOrders) {
  constexpr std::string_view kOneWay = core::mode::kOneWay;
  // The last six moments fix how long a device is remembered: without a target, 2 minutes are fine
  // and 3 are too many; with "wieder", 10 are fine and 11 are not. An area of its own or a use in
  // the future rules the memory out too. In "1 of 3", light.dark switches, light.stuck stays off
  // and light.far_away is unreachable.
  constexpr Moment kMoments[] = {
      {"device.on | target dark", "done | V56:state confirmed"},
      {"device.on | target lit", "done | V56:already in the asked state | already"},
      {"device.on | target dark stuck far_away", "partial | V56:1 of 3 reached the asked state | Spot | far away"},
      {"device.on | target stuck", "error | no_effect | V56:no state change within 1500 ms"},
      {"device.on | target far_away", "error | offline | V56:unreachable before the call: device_offline"},
      {"device.on | target Toaster", "error | not_found | home: not_found"},
      {"device.on | target Kinomodus", "done"},
      {"device.on | target Badmodus", "error | no_mode | home: no_mode"},
      {"device.off | target Kinomodus", "error | not_found | home: not_found"},

      {"device.on | target Lampe", "clarify | Meinst du Dunkle oder Helle?"},
      {"device.on", "clarify | In welchem Raum?"},
      {"query.device_state | target Lampe", "clarify | Meinst du Dunkle oder Helle?"},
      {"query.device_state", "clarify | In welchem Raum?"},
      {"device.on | target Lampe", "inbox", kOneWay},
      {"device.on", "rejected | no_room | home: no room", kOneWay},
      {"device.on | target dark lit stuck far_away", "clarify | Soll ich wirklich 4 Lampen einschalten?"},
      {"device.on | target dark lit stuck far_away",
       "rejected | confirm_needed | home: bulk action needs a confirmation", kOneWay},

      {"device.off", "done | V56:state confirmed | im Flur", kOneWay, minutes(2)},
      {"device.off", "rejected | no_room | home: no room", kOneWay, minutes(3)},
      {"device.off | again wieder", "done | V56:state confirmed | im Flur", kOneWay, minutes(10)},
      {"device.off | again wieder", "rejected | no_room | home: no room", kOneWay, minutes(11)},
      {"device.off | area Bad", "rejected | no_room | home: no room", kOneWay, minutes(1)},
      {"device.off", "rejected | no_room | home: no room", kOneWay, minutes(-1)},
  };
  for (const Moment& moment : kMoments) EXPECT_EQ(Play(moment), moment.action) << moment.intent;
  // The expected text of the moment stays empty because Play does not read it. No state is
  // confirmed in a dry run, so no reason follows.
  EXPECT_EQ(Play({"device.on | target dark", ""}, true), "done | dry_run");
}

}  // namespace
}  // namespace kesp::pipeline
