#include "home/act.h"

#include <algorithm>

#include "base/contains.h"
#include "home/plan.h"

namespace kesp::home {
namespace {

using std::chrono::milliseconds;

// Who asks for light stands in the dark. A home system that is silent costs them two reads and a call.
constexpr Duration kReadLimit = milliseconds(1500);
constexpr Duration kCallLimit = std::chrono::seconds(2);

// Between the looks at what has not followed yet; the last one repeats.
constexpr milliseconds kPauses[] = {milliseconds(100), milliseconds(150), milliseconds(250), milliseconds(350),
                                    milliseconds(500)};

// What is on or off and says so.
constexpr std::string_view kSwitched[] = {"fan", "input_boolean", "light", "switch"};

constexpr std::string_view kUnavailable = "unavailable";
constexpr std::string_view kUnknown = "unknown";

class Stopwatch final {
 public:
  explicit Stopwatch(bool time_is_real) : time_is_real_(time_is_real) {}

  Duration Passed() const { return time_is_real_ ? Monotonic::now() - start_ : paused_; }

  Result<> Pause(const Context& ctx, Duration span) {
    paused_ += span;
    return time_is_real_ ? Sleep(ctx, span) : ctx.Alive();
  }

 private:
  const bool time_is_real_;
  const Monotonic::time_point start_ = Monotonic::now();
  Duration paused_{};
};

// The state that the order leads to from `before`, which is empty when it could not be read. Empty when none can be
// told.
std::string_view Expected(const core::Action& action, std::string_view domain, std::string_view before) {
  if (!Contains(kSwitched, domain) || action.capability == "scene.activate") return "";
  if (action.capability == "device.off") return "off";
  if (action.capability != "light.set") return "on";
  const core::Params data(LightData(action));
  if (data.Number("brightness_pct") == 0.0) return "off";
  return data.Int("brightness_step_pct") < 0 ? before : "on";  // a lamp that is off does not go on to be darker
}

// What of a light's attributes makes it shine as it does now, in the words of an order.
json::Object Shown(const Entity& light) {
  const core::Params attributes(light.attributes);
  const bool is_white = attributes.Text("color_mode") == "color_temp";
  json::Object shown;
  for (const char* const name : {"brightness", is_white ? "color_temp_kelvin" : "hs_color"}) {
    const json::Value& value = light.attributes[name];
    if (!value.IsNull()) shown.Set(name, value);
  }
  return shown;
}

class Order final {
 public:
  Order(const core::Action& action, const Checking& checking) : action_(action), checking_(checking) {}

  // Files an entity by its state before the calls.
  void Add(const std::string& id, const Result<Entity>& before) {
    const std::string_view state = before ? std::string_view(before->state) : "";
    const std::string_view expected = Expected(action_, DomainOf(id), state);
    const bool is_assumed =
        checking_.settings.Assumes(id) || (before && before->attributes["assumed_state"] == json::Value(true));
    const bool is_gone = !before && before.error().Is<UnknownEntity>();  // the home would take the call all the same
    if (is_gone || state == kUnavailable || (state == kUnknown && !expected.empty() && !is_assumed)) {
      outcome_.unavailable.push_back(id);
      return;
    }
    called_.push_back(id);
    const bool changes = state != expected || (action_.capability == "light.set" && state == "on");
    if (changes && Contains(kSwitched, DomainOf(id)) && (state == "on" || state == "off")) {
      json::Object was = state == "on" && DomainOf(id) == "light" ? Shown(*before) : json::Object();
      was.Set("state", state);
      outcome_.before.Set(id, std::move(was));
    }
    if (is_assumed || expected.empty()) {
      outcome_.unverified.push_back(id);
    } else if (state != expected) {
      awaited_.push_back({.id = id, .expected = std::string(expected)});
    } else if (action_.capability == "light.set" && state == "on") {
      outcome_.changed.push_back(id);  // its light still changes
    } else {
      outcome_.already.push_back(id);
    }
  }

  const std::vector<std::string>& called() const { return called_; }

  void See(const Entity& entity) {
    for (Awaited& awaited : awaited_) {
      if (awaited.id == entity.id) awaited.is_there = entity.state == awaited.expected;
    }
  }

  // Whether the home system tells any state now, behind a call that it has not answered.
  bool Look(const Context& ctx, Device& device) {
    const std::vector<Result<Entity>> states = device.States(ctx.Within(kReadLimit), called_);
    for (const Result<Entity>& state : states) {
      if (state) See(*state);
    }
    // The lamps that were on may shine as they did.
    outcome_.unverified.insert(outcome_.unverified.end(), outcome_.changed.begin(), outcome_.changed.end());
    outcome_.changed.clear();
    return std::ranges::any_of(states, &Result<Entity>::has_value);
  }

  // Looks again and again at what has not followed yet.
  void Watch(const Context& ctx, Device& device) {
    Stopwatch watch(checking_.time_is_real);
    const Duration wait = checking_.settings.VerifyWait();
    for (size_t look = 0;; ++look) {
      const std::vector<std::string> missing = Missing();
      const Duration left = wait - watch.Passed();
      if (missing.empty() || left <= Duration()) break;
      const Duration pause = kPauses[std::min(look, std::size(kPauses) - 1)];
      if (!watch.Pause(ctx, std::min(left, pause))) break;
      for (const Result<Entity>& state : device.States(ctx.Within(kReadLimit), missing)) {
        if (state) See(*state);
      }
    }
    if (!awaited_.empty()) outcome_.waited_ms = std::chrono::floor<milliseconds>(watch.Passed()).count();
  }

  capability::DeviceOutcome Outcome() && {
    const bool was_looked_for = checking_.settings.VerifyWait() > Duration();
    for (Awaited& awaited : awaited_) {
      std::vector<std::string>& list = awaited.is_there ? outcome_.changed
                                       : was_looked_for ? outcome_.no_effect
                                                        : outcome_.unverified;
      list.push_back(std::move(awaited.id));
    }
    const bool reached = !outcome_.changed.empty() || !outcome_.already.empty() || !outcome_.unverified.empty();
    if (reached && action_.params.Flag("generic")) outcome_.unavailable.clear();
    return std::move(outcome_);
  }

 private:
  struct Awaited {
    std::string id;
    std::string expected;
    bool is_there = false;
  };

  std::vector<std::string> Missing() const {
    std::vector<std::string> missing;
    for (const Awaited& awaited : awaited_) {
      if (!awaited.is_there) missing.push_back(awaited.id);
    }
    return missing;
  }

  const core::Action& action_;
  const Checking& checking_;
  std::vector<std::string> called_;
  std::vector<Awaited> awaited_;
  capability::DeviceOutcome outcome_;
};

}  // namespace

Result<capability::DeviceOutcome> Act(const Context& ctx, Device& device, const core::Action& action,
                                      const Checking& checking) {
  const std::vector<std::string> ids = action.params.Texts("entities");
  TRY(Plan(action, ids));  // an order that cannot be followed as a whole moves nothing

  Order order(action, checking);
  const std::vector<Result<Entity>> before = device.States(ctx.Within(kReadLimit), ids);
  for (size_t i = 0; i < ids.size(); ++i) order.Add(ids[i], before[i]);
  if (order.called().empty()) return Error("device_offline", Offline());

  const std::vector<Call> calls = TRY(Plan(action, order.called()));
  for (const Call& call : calls) {
    const Result<std::vector<Entity>> changed = device.Send(ctx.Within(kCallLimit), call);
    if (changed) {
      for (const Entity& entity : *changed) order.See(entity);
    } else if (!changed.error().Is<DeadlinePassed>() || !order.Look(ctx, device)) {
      return changed.error();
    }
  }
  order.Watch(ctx, device);
  return std::move(order).Outcome();
}

}  // namespace kesp::home
