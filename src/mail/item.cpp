/*
 * Ties the fields of Item and Citation to their names in JSON, with kOmitEmpty on those that a
 * mail or a citation can do without.
 */
#include "mail/item.h"

#include "base/json_fields.h"

namespace kesp::mail {

// id, from and date are the ones without kOmitEmpty. A new member of Item needs its own entry here
// to be part of the table.
JSON_FIELDS(Item,
            Field("id", &Item::id),
            Field("thread", &Item::thread, kOmitEmpty),
            Field("account", &Item::account, kOmitEmpty),
            Field("from", &Item::from),
            Field("email", &Item::email, kOmitEmpty),
            Field("subject", &Item::subject, kOmitEmpty),
            Field("date", &Item::date),
            Field("gist", &Item::gist, kOmitEmpty),
            Field("text", &Item::text, kOmitEmpty),
            Field("cut", &Item::cut, kOmitEmpty),
            Field("attachments", &Item::attachments, kOmitEmpty),
            Field("kind", &Item::kind, kOmitEmpty),
            Field("unread", &Item::unread, kOmitEmpty))

JSON_FIELDS(Citation,
            Field("message_id", &Citation::message_id),
            Field("attachment", &Citation::attachment, kOmitEmpty),
            Field("page", &Citation::page, kOmitEmpty))

}  // namespace kesp::mail
