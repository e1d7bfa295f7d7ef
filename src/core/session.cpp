/*
 * Derives the key under which a device's session is kept, and gives the session and its records
 * their JSON form. The tables of the small records come before that of Session, which nests them.
 */
#include "core/session.h"

#include "base/json_fields.h"

namespace kesp::core {

// "device:" and the device, then the connector's own id unless the device already ends in it.
// Device "hub" with id "kitchen" gives "device:hub:kitchen", and so does device "hub:kitchen" with
// the same id.
std::string SessionKey(const Request& request) {
  std::string key = "device:" + request.device;
  const std::string& id = request.origin.device_id;
  // The colon belongs to the comparison: "bigkitchen" does not count as ending in the id
  // "kitchen", so the id is still added.
  if (!id.empty() && !request.device.ends_with(":" + id)) key += ":" + id;
  return key;
}

// `closed`, `heard` and `writer` have no field under Session, so a session read back comes without
// them.
JSON_FIELDS(Turn,
            Field("question", &Turn::question),
            Field("answer", &Turn::answer),
            Field("capability", &Turn::capability),
            Field("what", &Turn::what, kOmitEmpty),
            Field("at", &Turn::at))

JSON_FIELDS(DeviceRef,
            Field("entities", &DeviceRef::entities),
            Field("where", &DeviceRef::where, kOmitEmpty),
            Field("at", &DeviceRef::at))

JSON_FIELDS(MessageRef,
            Field("endpoint", &MessageRef::endpoint),
            Field("chat", &MessageRef::chat),
            Field("message", &MessageRef::message),
            Field("person", &MessageRef::person, kOmitEmpty),
            Field("name", &MessageRef::name, kOmitEmpty),
            Field("group", &MessageRef::group, kOmitEmpty))

JSON_FIELDS(MessageContext,
            Field("items", &MessageContext::items),
            Field("listed", &MessageContext::listed, kOmitEmpty),
            Field("at", &MessageContext::at))

JSON_FIELDS(ShareItem,
            Field("text", &ShareItem::text),
            Field("source", &ShareItem::source, kOmitEmpty),
            Field("kind", &ShareItem::kind, kOmitEmpty),
            Field("at", &ShareItem::at))

JSON_FIELDS(Session,
            Field("question", &Session::question, kOmitEmpty),
            Field("last_spoken", &Session::last_spoken, kOmitEmpty),
            Field("last_is_private", &Session::last_is_private, kOmitEmpty),
            Field("last_card", &Session::last_card, kOmitEmpty),
            Field("history", &Session::history, kOmitEmpty),
            Field("last_device", &Session::last_device, kOmitEmpty),
            Field("messages", &Session::messages, kOmitEmpty),
            Field("share", &Session::share, kOmitEmpty),
            Field("expires", &Session::expires))

}  // namespace kesp::core
