/*
 * Answers two questions about capability ids and gives Slot and Capability their JSON tables. Both
 * answers come from ids written out here, not from a Catalog, so they have to be kept in step with
 * the built-in rows. An id that is not listed gives false or an empty view.
 */
#include "capability/capability.h"

#include "base/contains.h"
#include "base/json_fields.h"

namespace kesp::capability {
namespace {

// Must name exactly the rows of the catalogue whose need is "device"; the test compares the two.
constexpr std::string_view kDevice[] = {"device.on", "device.off", "light.set", "scene.activate", "query.device_state"};

}  // namespace

bool IsDeviceCapability(std::string_view id) { return Contains(kDevice, id); }

// The views refer to literals and stay valid. Three calendar queries lead to the one capability
// that creates events.
std::string_view QueriedCapability(std::string_view query) {
  if (query == "query.todos") return "todo.create";
  if (query == "query.list") return "list.add";
  if (query == "query.calendar" || query == "query.event_search" || query == "query.free_time") return "event.create";
  return "";
}

JSON_FIELDS(Slot,
            Field("name", &Slot::name),
            Field("type", &Slot::type),
            Field("required", &Slot::required),
            Field("doc", &Slot::doc),
            Field("choices", &Slot::choices, kOmitEmpty))

JSON_FIELDS(Capability,
            Field("id", &Capability::id),
            Field("doc", &Capability::doc),
            Field("slots", &Capability::slots),
            Field("risk", &Capability::risk),
            Field("needs", &Capability::needs, kOmitEmpty),
            Field("phase", &Capability::phase),
            Field("examples", &Capability::examples, kOmitEmpty),
            Field("fast_only", &Capability::fast_only, kOmitEmpty))

}  // namespace kesp::capability
