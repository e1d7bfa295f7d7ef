#include "messaging/provider.h"

#include "base/json_fields.h"
#include "capability/target.h"

namespace kesp::messaging {

JSON_FIELDS(Peer,
            Field("handle", &Peer::handle),
            Field("name", &Peer::name, kOmitEmpty),
            Field("phone", &Peer::phone, kOmitEmpty))

JSON_FIELDS(Chat,
            Field("id", &Chat::id),
            Field("account", &Chat::account),
            Field("network", &Chat::network),
            Field("login", &Chat::login, kOmitEmpty),
            Field("name", &Chat::name, kOmitEmpty),
            Field("group", &Chat::group, kOmitEmpty),
            Field("encrypted", &Chat::encrypted, kOmitEmpty),
            Field("e2ee", &Chat::e2ee, kOmitEmpty),
            Field("peer", &Chat::peer, kOmitEmpty),
            Field("last_at", &Chat::last_at),
            Field("unread", &Chat::unread, kOmitEmpty),
            Field("alias", &Chat::alias, kOmitEmpty),
            Field("access", &Chat::access, kOmitEmpty))

Error Failed(std::string_view kind, std::string_view message) {
  return capability::Failed("messaging", kind, message, /*final=*/true, 0);
}

}  // namespace kesp::messaging
