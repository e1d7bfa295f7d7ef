// A house in which people talk to kesp: the pipeline with both languages, mocks for all that keeps things, and small
// stand-ins for people, policy and lamps. It is Wednesday, 11 March 2026, ten o'clock in Berlin, until a test says so.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/tasks.h"
#include "base/text.h"
#include "capability/mock.h"
#include "core/corpus_for_tests.h"
#include "pipeline/road/languages_for_tests.h"
#include "pipeline/road/pipeline.h"
#include "store/sessions.h"

namespace kesp::pipeline {

// Anna and Carla are colleagues, Ben is a friend, who has no mail. There are two Peters, and "Wibbi" may be Wibke.
class PeopleForTests final : public core::PersonResolver {
 public:
  std::vector<std::string> Names() const override { return {"Anna", "Ben", "Carla", "Peter", "Wibke"}; }

  core::PersonValue Resolve(std::string_view name, core::PersonPurpose, std::string_view speaker,
                            std::span<const std::string> recent) const override {
    const std::string said = text::Lower(name);
    if (Contains(std::initializer_list<std::string_view>{"ich", "mich", "mir", "i", "me"}, said)) {
      if (speaker.empty()) return {.certainty = core::certainty::kNotUnderstood, .stage = "self"};
      return Sure(speaker, "self");
    }
    const bool is_pronoun = said == "ihm" || said == "ihr";
    if (is_pronoun && !recent.empty()) return Sure(recent.front(), "team");
    if (is_pronoun) return {.certainty = core::certainty::kNotUnderstood, .stage = "pronoun"};
    if (said == "anna" || said == "carla") return Sure(said, "team");
    if (said == "ben" || said == "wibke" || said.starts_with("peter_")) return Sure(said, "private_trusted");
    core::PersonValue doubtful{.person_class = "unknown", .certainty = core::certainty::kNotUnderstood};
    if (said == "peter") doubtful.candidates = {{"Peter Alt", "peter_alt"}, {"Peter Neu", "peter_neu"}};
    if (said == "wibbi") doubtful.candidates = {{"Wibke", "wibke"}};
    if (!doubtful.candidates.empty()) doubtful.certainty = core::certainty::kAmbiguous;
    return doubtful;
  }

 private:
  static core::PersonValue Sure(std::string_view id, std::string_view person_class) {
    return {.id = std::string(id),
            .name = text::Capitalized(id),
            .person_class = std::string(person_class),
            .certainty = core::certainty::kSure,
            .channels = {id == "ben" ? "chat" : "mail"}};
  }
};

// Messages are read back, what is in doubt is asked about, and all else is done.
class PolicyForTests final : public core::Decider {
 public:
  core::Decision Decide(const core::DecideInput& input) const override {
    const bool is_message = input.intent.capability == "message.send";
    if (!input.missing.empty() || core::Rank(input.certainty) >= core::Rank(core::certainty::kAmbiguous)) {
      const bool can_ask = input.request.mode == core::mode::kInteractive;
      return {.verdict = can_ask ? core::Verdict::kAsk : core::Verdict::kInbox};
    }
    if (is_message) return {.verdict = core::Verdict::kDraft, .level = "J"};
    return {.verdict = core::Verdict::kExecute};
  }
};

// Switches whatever it is told to.
class LampsForTests final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"device.off", "device.on"}; }
  std::optional<Reply> Handle(Command command) const override {
    command.action.params.Set("entities", json::Array{"light.kitchen"});
    Reply reply = End(command, core::status::kDone);
    reply.say = "Okay.";
    return reply;
  }
};

using core::Read;

// "todo.create done, event.create clarify: Notiert. Wann?"
inline std::string Told(const core::Card& card) {
  std::string told;
  for (const core::Action& action : card.actions) {
    told += Format("{}{} {}", told.empty() ? "" : ", ", action.capability, action.status);
  }
  return card.spoken.empty() ? told : told + ": " + card.spoken;
}

class House final {
 public:
  // `change` completes the parts of the pipeline. `policy` takes the place of PolicyForTests, and outlives the house.
  explicit House(
      const std::function<void(Parts&)>& change = [](Parts&) {}, const core::Decider* policy = nullptr,
      std::unique_ptr<store::Cards> cards = std::make_unique<store::Cards>(0))
      : cards_(std::move(cards)), pipeline_(MakeParts(change, policy != nullptr ? *policy : policy_)) {
    pipeline_.road().Add(std::make_unique<LampsForTests>());
  }

  const Pipeline& pipeline() const { return pipeline_; }
  Road& road() { return pipeline_.road(); }
  Tasks& tasks() { return tasks_; }
  store::Cards& cards() const { return *cards_; }

  // A new request of Anna's in the kitchen.
  core::Request Request(std::string_view text) {
    return {.id = Format("r{}", ++requests_),
            .text = std::string(text),
            .language = "de",
            .device = "kitchen",
            .speaker = "anna",
            .mode = core::mode::kInteractive,
            .recorded_at = now};
  }

  core::Card Handle(const core::Request& request, const Context& ctx = {}) const {
    return pipeline_.Handle(ctx, request);
  }

  Time now = ParseRfc3339("2026-03-11T10:00:00+01:00")->In(kBerlin);
  capability::Registry targets;
  const capability::Mocks mocks = capability::DefaultMocks(targets);

 private:
  Parts MakeParts(const std::function<void(Parts&)>& change, const core::Decider& policy) {
    Parts parts{.cards = *cards_,
                .sessions = sessions_,
                .catalog = catalog_,
                .targets = targets,
                .people = people_,
                .policy = policy,
                .tasks = tasks_,
                .languages = Languages(),
                .now = [this] { return now; }};
    change(parts);
    return parts;
  }

  int requests_ = 0;
  const std::unique_ptr<store::Cards> cards_;
  store::Sessions sessions_{[this] { return now; }};
  const capability::Catalog catalog_ = capability::DefaultCatalog();
  const PeopleForTests people_;
  const PolicyForTests policy_;
  Pipeline pipeline_;
  Tasks tasks_;  // ends first
};

}  // namespace kesp::pipeline
