#include "people/entity.h"

#include <algorithm>

#include "base/json_fields.h"

namespace kesp::people {

JSON_FIELDS(Channel,
            Field("kind", &Channel::kind),
            Field("address", &Channel::address),
            Field("preferred", &Channel::preferred, kOmitEmpty),
            Field("business", &Channel::business, kOmitEmpty),
            Field("identity", &Channel::identity, kOmitEmpty))

JSON_FIELDS(Phone,
            Field("label", &Phone::label, kOmitEmpty),
            Field("number", &Phone::number),
            Field("preferred", &Phone::preferred, kOmitEmpty))

JSON_FIELDS(Entity,
            Field("id", &Entity::id),
            Field("kind", &Entity::kind),
            Field("name", &Entity::name),
            Field("aliases", &Entity::aliases, kOmitEmpty),
            Field("learned_aliases", &Entity::learned_aliases, kOmitEmpty),
            Field("pronunciations", &Entity::pronunciations, kOmitEmpty),
            Field("roles", &Entity::roles, kOmitEmpty),
            Field("relations", &Entity::relations, kOmitEmpty),
            Field("channels", &Entity::channels, kOmitEmpty),
            Field("phones", &Entity::phones, kOmitEmpty),
            Field("company", &Entity::company, kOmitEmpty),
            Field("active", &Entity::active),
            Field("manual", &Entity::manual, kOmitEmpty))

bool Entity::HasRole(std::string_view role) const { return std::ranges::find(roles, role) != roles.end(); }

}  // namespace kesp::people
