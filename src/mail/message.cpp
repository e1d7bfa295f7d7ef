/*
 * The tables tie the members of the mail structs to their JSON names, and two small methods answer
 * how an address is spoken and whether a mail has a label. A JSON name can differ from its member,
 * as "thread_id" does from thread, so a member can be renamed without touching the format as long
 * as its string stays.
 */
#include "mail/message.h"

#include <algorithm>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::mail {

JSON_FIELDS(Address,
            Field("name", &Address::name, kOmitEmpty),
            Field("email", &Address::email),
            Field("stranger", &Address::stranger, kOmitEmpty))

JSON_FIELDS(Attachment,
            Field("name", &Attachment::name),
            Field("mime", &Attachment::mime, kOmitEmpty),
            Field("size", &Attachment::size, kOmitEmpty),
            Field("id", &Attachment::id, kOmitEmpty))

JSON_FIELDS(Message,
            Field("id", &Message::id),
            Field("thread_id", &Message::thread, kOmitEmpty),
            Field("account", &Message::account, kOmitEmpty),
            Field("message_id", &Message::message_id, kOmitEmpty),
            Field("references", &Message::references, kOmitEmpty),
            Field("from", &Message::from),
            Field("reply_to", &Message::reply_to, kOmitEmpty),
            Field("to", &Message::to, kOmitEmpty),
            Field("cc", &Message::cc, kOmitEmpty),
            Field("subject", &Message::subject, kOmitEmpty),
            Field("date", &Message::date),
            Field("snippet", &Message::snippet, kOmitEmpty),
            Field("text", &Message::text, kOmitEmpty),
            Field("labels", &Message::labels, kOmitEmpty),
            Field("unread", &Message::unread, kOmitEmpty),
            Field("attachments", &Message::attachments, kOmitEmpty),
            Field("kind", &Message::kind, kOmitEmpty),
            Field("own", &Message::own, kOmitEmpty))

std::string Address::Label() const {
  // A name of nothing but blanks counts as none, so the address is spoken instead.
  const std::string_view spoken = text::Trim(name);
  if (spoken.empty()) return email;
  // The last @ counts, since a quoted local part may hold one too. Without any, npos + 1 wraps to
  // 0 and the whole address stands in the brackets.
  return stranger ? Format("{} ({})", spoken, email.substr(email.rfind('@') + 1)) : std::string(spoken);
}

bool Message::HasLabel(std::string_view label) const {
  // The whole label has to agree: "Sent" matches "SENT", but not "SENT_MAIL".
  return std::ranges::any_of(labels, [label](const std::string& own) { return text::EqualIgnoringCase(own, label); });
}

}  // namespace kesp::mail
