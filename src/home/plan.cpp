/*
 * Turns a device order into service calls, one per domain of its entities. Plan finds the service
 * by capability, groups the ids by domain and lets CallOf settle each group's call. The first
 * group that cannot follow ends the whole order with its error, so a caller never gets a part of
 * the calls.
 */
#include "home/plan.h"

#include <algorithm>
#include <initializer_list>
#include <map>

#include "base/contains.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::home {
namespace {

constexpr std::string_view kAnyDomain = "homeassistant";

struct Service {
  std::string_view capability;
  std::string_view name;
  std::initializer_list<std::string_view> domains;  // with a service of their own; others share that of kAnyDomain
  // Whether the order's light data goes along; even then only the domain "light" receives it.
  bool sets_light = false;
};
constexpr Service kServices[] = {
    {"device.off", "turn_off", {"fan", "input_boolean", "light", "switch"}},
    {"device.on", "turn_on", {"fan", "input_boolean", "light", "switch"}},
    {"light.set", "turn_on", {"light"}, true},
    {"scene.activate", "turn_on", {"automation", "light", "scene", "script"}, true},
};

// A home system takes "turn_on" for these as well, says that all is well, and moves nothing.
constexpr std::string_view kNeitherOnNorOff[] = {"alarm_control_panel", "binary_sensor", "button", "cover",
                                                 "input_button",        "lock",          "sensor", "valve"};

Result<Call> CallOf(const Service& service, std::string_view domain, const json::Object& light_data) {
  const bool has_own = Contains(service.domains, domain);
  // Comes before the next check, so "light.set" for a cover gives this plain error and no
  // capability::Failure.
  if (service.capability == "light.set" && !has_own) return Error(Format("home: {} cannot be dimmed", domain));
  if (Contains(kNeitherOnNorOff, domain)) {
    return Error(Format("home: {} cannot be turned on or off", domain), capability::Failure("unsupported", true));
  }
  const bool is_run = has_own && domain == "automation";  // turning it on would only allow it to run
  // "scene.activate" for a switch, which that row does not list, becomes "homeassistant.turn_on".
  return Call{.domain = std::string(has_own ? domain : kAnyDomain),
              .service = std::string(is_run ? "trigger" : service.name),
              .data = service.sets_light && domain == "light" ? light_data : json::Object()};
}

}  // namespace

Result<std::vector<Call>> Plan(const core::Action& action, std::span<const std::string> entities) {
  if (entities.empty()) return Error("home: no entities");
  const auto* const service = std::ranges::find(kServices, action.capability, &Service::capability);
  if (service == std::end(kServices)) return Error(Format("home: {} is not a device action", action.capability));

  // Sorted, so the calls come in alphabetical order of the domains, and the ids within a call in
  // the order given.
  std::map<std::string_view, json::Array> ids;  // by domain
  for (const std::string& entity : entities) ids[DomainOf(entity)].emplace_back(entity);

  std::vector<Call> calls;
  for (auto& [domain, list] : ids) {
    Call call = TRY(CallOf(*service, domain, LightData(action)));
    // Set after the light data, so an "entity_id" in there is overwritten and cannot redirect the
    // call.
    call.data.Set("entity_id", std::move(list));
    calls.push_back(std::move(call));
  }
  return calls;
}

const json::Object& LightData(const core::Action& action) { return action.params.values()["data"].ObjectOrEmpty(); }

}  // namespace kesp::home
