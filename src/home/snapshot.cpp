/*
 * Gives the records of a home their JSON field names and answers questions about an entity from
 * its id and attributes. Nothing is cached: the answers are worked out anew from the fields, and
 * Domain returns a view into the id, valid only while the entity stays and its id is unchanged.
 */
#include "home/snapshot.h"

#include "base/json_fields.h"

namespace kesp::home {
namespace {

constexpr std::string_view kMembers = "entity_id";

std::vector<std::string> Texts(const json::Value& list) {
  std::vector<std::string> texts;
  for (const json::Value& item : list.ListOrEmpty()) {
    // Items of other kinds are skipped: ["light.a", 7, "light.b"] gives two texts.
    if (item.Text() != nullptr) texts.push_back(*item.Text());
  }
  return texts;
}

}  // namespace

JSON_FIELDS(Entity,
            Field("entity_id", &Entity::id),
            Field("name", &Entity::name),
            Field("area", &Entity::area),
            Field("state", &Entity::state),
            Field("attributes", &Entity::attributes),
            Field("hidden", &Entity::hidden),
            Field("satellite", &Entity::satellite),
            Field("category", &Entity::category),
            Field("area_from", &Entity::area_from))

JSON_FIELDS(Area,
            Field("id", &Area::id),
            Field("name", &Area::name),
            Field("floor", &Area::floor),
            Field("aliases", &Area::aliases),
            Field("main_light", &Area::main_light))

JSON_FIELDS(Floor,
            Field("id", &Floor::id),
            Field("name", &Floor::name),
            Field("aliases", &Floor::aliases))

JSON_FIELDS(Snapshot,
            Field("entities", &Snapshot::entities),
            Field("areas", &Snapshot::areas),
            Field("floors", &Snapshot::floors))

std::string_view Entity::Domain() const { return DomainOf(id); }
std::string_view Entity::DeviceClass() const { return attributes["device_class"].TextOrEmpty(); }
std::vector<std::string> Entity::ColorModes() const { return Texts(attributes["supported_color_modes"]); }
// The attribute alone decides, so a group with an empty list is still a group.
bool Entity::IsGroup() const { return attributes.Find(kMembers) != nullptr; }
std::vector<std::string> Entity::Members() const { return Texts(attributes[kMembers]); }

// Without a dot, find gives npos, and substr then takes the whole text.
std::string_view DomainOf(std::string_view id) { return id.substr(0, id.find('.')); }

}  // namespace kesp::home
