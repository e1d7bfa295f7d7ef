/*
 * Maps the JSON of entities, with their channels and phones, to the structs field by field, and
 * answers questions about the roles and mail addresses of one.
 */
#include "people/entity.h"

#include "base/contains.h"
#include "base/json_fields.h"

namespace kesp::people {

// A new member needs a row in its table here to be read from JSON. A key that a record leaves out
// keeps the member's default, so an entity without "active" is active.
JSON_FIELDS(Channel,
            Field("kind", &Channel::kind),
            Field("address", &Channel::address),
            Field("preferred", &Channel::preferred),
            Field("business", &Channel::business),
            Field("identity", &Channel::identity))

JSON_FIELDS(Phone,
            Field("label", &Phone::label),
            Field("number", &Phone::number),
            Field("preferred", &Phone::preferred))

JSON_FIELDS(Entity,
            Field("id", &Entity::id),
            Field("kind", &Entity::kind),
            Field("name", &Entity::name),
            Field("aliases", &Entity::aliases),
            Field("learned_aliases", &Entity::learned_aliases),
            Field("pronunciations", &Entity::pronunciations),
            Field("roles", &Entity::roles),
            Field("relations", &Entity::relations),
            Field("channels", &Entity::channels),
            Field("phones", &Entity::phones),
            Field("company", &Entity::company),
            Field("active", &Entity::active),
            Field("manual", &Entity::manual))

bool Entity::HasRole(std::string_view role) const { return Contains(roles, role); }

// Follows the order of the channels and takes no account of which is preferred. A mail channel
// without an address is left out.
std::vector<std::string> Entity::MailAddresses() const {
  std::vector<std::string> addresses;
  for (const Channel& channel : channels) {
    const bool is_mail = channel.kind == "mail" || channel.kind == "email";
    if (is_mail && !channel.address.empty()) addresses.push_back(channel.address);
  }
  return addresses;
}

}  // namespace kesp::people
