/*
 * Turns the plan that a model made for a question into replies. The routes a plan may use are
 * worked out anew when it is carried out, so a step outside them is passed over. Steps run one
 * after another: each that yields a reply takes the next place in the card, and a refused one
 * leaves just a note in the trace's checks. If the plan wants it and at least two looked-up
 * results are there, a further model call words one answer from them, which counts only if its
 * numbers occur in the request or the results.
 */
#include "pipeline/road/plan.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/answers.h"
#include "pipeline/road/backed.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/unserved.h"

namespace kesp::pipeline {
namespace {

// Steps that are no commands of the catalogue, or that a plan knows by another name.
constexpr char kAgent[] = "agent.zededa";
constexpr char kCoder[] = "coder.request";
constexpr char kWeb[] = "web.answer";

// The steps of a plan; all that asks for the web is one.
std::vector<core::Intent> StepsOf(const core::Answer& plan) {
  // A live plan becomes the single web step, whatever steps it carries itself.
  return plan.kind == "live" ? std::vector<core::Intent>{{.capability = kWeb}} : plan.steps;
}

// A capability that passes the first test gets in by one of two ways: the road serves it, or there
// is a target that lacks none of the traits it needs.
bool CanRead(const Road& road, const Context& ctx, const capability::Capability& capability) {
  if (capability.risk != capability::risk::kRead || capability.fast_only || capability.id == "query.news") return false;
  if (road.Serves(capability.id)) return true;
  // Probed with an intent that holds the id alone, since no step exists yet when the routes are
  // listed.
  if (Unserved(road.Begin(ctx, {.capability = capability.id}))) return false;
  const std::shared_ptr<capability::Target> target = road.parts().targets.For(capability.id);
  return target != nullptr && capability::MissingTraits(*target, capability.needs).empty();
}

// The state of one run of a plan. The constructor dereferences the request, the card's trace and
// the trace's tier, so all three must exist before, and neither trace nor tier may be replaced
// while this object refers into them. The run moves its replies out at the end, so an object
// serves one plan.
class Steps final {
 public:
  Steps(const Road& road, const Context& ctx, int first, core::Card& card)
      : road_(road),
        parts_(road.parts()),
        ctx_(ctx),
        request_(*ctx.Get<core::Request>()),
        first_(first),
        card_(card),
        checks_(card.trace->checks),
        tier_(*card.trace->tier) {}

  std::vector<Reply> CarryOut(const core::Answer& plan) {
    constexpr size_t kMostSteps = 3;
    const std::vector<core::Intent> steps = StepsOf(plan);
    if (steps.size() > kMostSteps) checks_.emplace_back("V58:plan cut to the step limit");
    const std::map<std::string, std::string> routes = Routes(road_, ctx_);
    const size_t count = std::min(steps.size(), kMostSteps);
    for (size_t i = 0; i < count; ++i) {
      const core::Intent& step = steps[i];
      const std::string& route = step.capability;
      if (!routes.contains(route)) {
        checks_.push_back("V58:unknown route " + route);
        continue;
      }
      const Monotonic::time_point start = Monotonic::now();
      std::optional<Reply> reply = CarryOut(step);
      if (!reply) continue;
      replies_.push_back(*std::move(reply));
      tier_.steps.push_back(route);
      // The key holds the step's position in the plan, not among the replies: if step 1 is
      // refused, the next is still timed as "2:" and its route. This also keeps two steps of the
      // same route apart.
      tier_.step_ms[Format("{}:{}", i + 1, route)] = Milliseconds(Monotonic::now() - start);
    }
    // A plan of one catalogue step that gave a reply is noted whole, with its intent, as a
    // candidate. The agent, coder and web routes are left out.
    if (count == 1 && replies_.size() == 1 && !Contains(kOwn, steps.front().capability)) {
      tier_.fastpath_candidate = steps.front();
    }
    if (plan.compose && read_.size() > 1 && !has_searched_) Compose();
    // A member is not moved by a plain return; without std::move the replies would be copied.
    return std::move(replies_);
  }

 private:
  static constexpr std::string_view kOwn[] = {kAgent, kCoder, kWeb};

  // The card place of the next reply. With first_ 1 and two replies so far it is 3; a refused step
  // uses up no place.
  int place() const { return first_ + static_cast<int>(replies_.size()); }

  // Gives nothing for a refused step, with the reason in the checks. The agent and the web are
  // taken before the test against the utterance, which thus applies to the coder and the
  // catalogue's commands.
  std::optional<Reply> CarryOut(const core::Intent& step) {
    const std::string& route = step.capability;
    if (route == kAgent) return ForAgent(road_, ctx_, true, place());
    if (route == kWeb) return Search();
    if (route == kCoder && request_.mode != core::mode::kInteractive) {
      checks_.emplace_back("V58:no coder.request from the router on a one-way device");
      return std::nullopt;
    }
    if (!IsBacked(parts_, request_, step)) {
      checks_.push_back("V58:step not backed by the utterance " + route);
      return std::nullopt;
    }
    Reply reply = road_.Handle(ctx_, step, place());
    const std::string_view status = reply.action.status;
    if (route == kCoder) {
      // This only leaves a note in the trace; the reply is returned as it came.
      if (status == core::status::kDone || status == core::status::kHandedOver) {
        checks_.emplace_back("V58:coder.request executed without a read-back");
      }
    } else if (status == core::status::kDone) {
      // The index this reply will get once the caller appends it, so the caller must push each
      // returned reply before the next step runs. It counts from 0 within replies_, without
      // first_.
      read_.push_back(replies_.size());
    }
    return reply;
  }

  Reply Search() {
    // Set before the search, so that even a failed one rules out composing. A failure becomes a
    // reply too and takes a place in the card.
    has_searched_ = true;
    ++tier_.model_calls;
    Result<Reply> found = FromWeb(road_, ctx_, place());
    return found ? *std::move(found) : CannotAnswer(parts_, request_, found.error());
  }

  // One answer in place of what the steps tell. With a number that none of them has it was invented.
  void Compose() {
    constexpr size_t kLongest = 300;  // characters of a result
    std::vector<std::string> results;
    // Here place is an index into replies_ and hides the method of that name, which counts places
    // in the card.
    for (const size_t place : read_) {
      results.emplace_back(text::First(text::Trim(Spoken(parts_, request_, replies_[place])), kLongest));
    }
    const Monotonic::time_point start = Monotonic::now();
    const Result<core::Answer> made = AskModel(parts_.services.plan, ctx_, parts_.windows.compose, {}, results);
    card_.timings["compose"] = Monotonic::now() - start;
    tier_.step_ms["compose"] = Milliseconds(Monotonic::now() - start);
    ++tier_.model_calls;
    // From here on each early return leaves the replies of the steps as they were, so a failed,
    // empty or rejected composition costs nothing but the call, which is already counted.
    if (!made) return;
    tier_.tokens_est += made->tokens;
    if (made->text.empty()) return;
    // Numbers from the request count as known. Asked whether it gets above 20 with results of 18
    // and 16, an answer may name 20, 18 and 16, but one with 17 is dropped.
    if (!HasOnlyNumbersOf(request_.text + " " + text::Join(results, " "), made->text)) {
      checks_.emplace_back("V58:composed answer with a number not in the results: dropped");
      return;
    }
    for (const size_t place : read_) {
      Reply& reply = replies_[place];
      if (reply.question) Close(reply);
      reply.say = made->text;  // what several say alike is said once
    }
    // Appended last, so the indices in read_ stay right.
    replies_.push_back(Told(*made));
    replies_.back().action.reason = "composed from the step results";
  }

  const Road& road_;
  const Parts& parts_;
  const Context& ctx_;
  const core::Request& request_;
  const int first_;  // place in the card
  core::Card& card_;
  std::vector<std::string>& checks_;
  core::TierTrace& tier_;
  std::vector<Reply> replies_;
  std::vector<size_t> read_;  // the places of the replies that tell what was looked up
  bool has_searched_ = false;
};

}  // namespace

std::map<std::string, std::string> Routes(const Road& road, const Context& ctx) {
  const Parts& parts = road.parts();
  std::map<std::string, std::string> routes;
  for (const auto& [id, capability] : parts.catalog) {
    if (!CanRead(road, ctx, capability)) continue;
    // The first line of the documentation is the description. Without a line break find gives
    // npos, and substr then takes the whole text.
    routes[id] = text::Trim(std::string_view(capability.doc).substr(0, capability.doc.find('\n')));
  }
  if (parts.services.search) routes[kWeb] = "answer from a web search: current facts, weather, news, opening hours";
  if (road.Serves("agent.delegate")) {
    routes[kAgent] = "hand real work to the assistant agent (research, documents, mail, bookings)";
  }
  if (road.Serves(kCoder)) {
    routes[kCoder] = "give the coding agent a change to make in a project (read back, only after a yes)";
  }
  return routes;
}

std::vector<Reply> CarryOut(const Road& road, const Context& ctx, const core::Answer& plan, int first,
                            core::Card& card) {
  return Steps(road, ctx, first, card).CarryOut(plan);
}

// Numbers are compared as whole strings, not as values: "12,5" does not match "12.5", nor "12" the
// "12:30" of the source. A full stop after a number is not part of it, as a separator needs a
// digit behind it. An answer without numbers passes.
bool HasOnlyNumbersOf(std::string_view source, std::string_view answer) {
  static const Expression number(R"(\d+(?:[.,:]\d+)*)");
  const std::vector<Match> known = number.FindAll(source);
  return std::ranges::all_of(number.FindAll(answer), [&](const Match& each) {
    return std::ranges::any_of(known, [&](const Match& other) { return other[0] == each[0]; });
  });
}

}  // namespace kesp::pipeline
