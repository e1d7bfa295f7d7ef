/*
 * Ties the chat types to their JSON keys and tells by its MIME type whether a file is a document.
 * The tables name key and member side by side, so renaming a member leaves the JSON as it was,
 * while a changed string changes it for whoever reads it. They build on each other: a Group holds
 * an Endpoint and its Items, and an Item takes in the fields of its Message.
 */
#include "messaging/chat.h"

#include <algorithm>

#include "base/json_fields.h"

namespace kesp::messaging {
namespace {

// Beginnings of types, not whole ones: "application/vnd.oasis" covers
// "application/vnd.oasis.opendocument.text", and "text/plain" also covers "text/plain;
// charset=utf-8".
constexpr std::string_view kDocuments[] = {
    "application/msword",
    "application/pdf",
    "application/rtf",
    "application/vnd.oasis",
    "application/vnd.openxmlformats",
    "text/markdown",
    "text/plain",
};

}  // namespace

// The comparison minds upper and lower case, so "Application/PDF" is no document, and neither is
// an empty type. "text/html" and "image/png" begin with none of the entries and are refused too.
bool IsDocumentType(std::string_view mime) {
  return std::ranges::any_of(kDocuments, [mime](std::string_view type) { return mime.starts_with(type); });
}

// A member without a line in its table stays out of the JSON, so a new one needs an entry here as
// well. Item puts its message inline, beside its own keys: a new key of Message must therefore not
// be "name", "person", "transcript" or "secrets".
JSON_FIELDS(Endpoint,
            Field("key", &Endpoint::key),
            Field("person", &Endpoint::person),
            Field("name", &Endpoint::name),
            Field("network", &Endpoint::network),
            Field("identity", &Endpoint::identity, kOmitEmpty),
            Field("account", &Endpoint::account, kOmitEmpty),
            Field("chat", &Endpoint::chat),
            Field("handle", &Endpoint::handle, kOmitEmpty),
            Field("phone", &Endpoint::phone, kOmitEmpty),
            Field("group", &Endpoint::group, kOmitEmpty),
            Field("encrypted", &Endpoint::encrypted, kOmitEmpty),
            Field("e2ee", &Endpoint::e2ee, kOmitEmpty),
            Field("last_at", &Endpoint::last_at),
            Field("unread", &Endpoint::unread, kOmitEmpty),
            Field("alias", &Endpoint::alias, kOmitEmpty),
            Field("access", &Endpoint::access, kOmitEmpty),
            Field("linked", &Endpoint::linked, kOmitEmpty))

JSON_FIELDS(Message,
            Field("id", &Message::id),
            Field("chat", &Message::chat),
            Field("sender", &Message::sender),
            Field("sender_name", &Message::sender_name, kOmitEmpty),
            Field("own", &Message::own, kOmitEmpty),
            Field("at", &Message::at),
            Field("kind", &Message::kind),
            Field("text", &Message::text, kOmitEmpty),
            Field("caption", &Message::caption, kOmitEmpty),
            Field("duration", &Message::duration, kOmitEmpty),
            Field("mime", &Message::mime, kOmitEmpty),
            Field("size", &Message::size, kOmitEmpty),
            Field("filename", &Message::filename, kOmitEmpty),
            Field("media", &Message::media, kOmitEmpty),
            Field("thread", &Message::thread, kOmitEmpty),
            Field("reply_to", &Message::reply_to, kOmitEmpty),
            Field("edited", &Message::edited, kOmitEmpty),
            Field("unavailable", &Message::unavailable, kOmitEmpty),
            Field("forgotten", &Message::forgotten, kOmitEmpty),
            Field("unread", &Message::unread, kOmitEmpty),
            Field("undecryptable", &Message::undecryptable, kOmitEmpty))

JSON_FIELDS(Item,
            Inline(&Item::message),
            Field("name", &Item::name),
            Field("person", &Item::person, kOmitEmpty),
            Field("transcript", &Item::transcript, kOmitEmpty),
            Field("secrets", &Item::secrets, kOmitEmpty))

JSON_FIELDS(Group,
            Field("endpoint", &Group::endpoint),
            Field("label", &Group::label),
            Field("items", &Group::items, kOmitEmpty),
            Field("more", &Group::more, kOmitEmpty),
            Field("hidden", &Group::hidden, kOmitEmpty),
            Field("unread_only", &Group::unread_only, kOmitEmpty))

}  // namespace kesp::messaging
