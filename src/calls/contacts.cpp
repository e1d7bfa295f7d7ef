/*
 * Gives numbers and contacts their JSON tables and builds the two strings by which a contact is
 * found again and shown; the doubtful mark is not among the JSON fields.
 */
#include "calls/contacts.h"

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::calls {

JSON_FIELDS(Number, Field("label", &Number::label), Field("number", &Number::number),
            Field("preferred", &Number::preferred, kOmitEmpty))

JSON_FIELDS(Contact, Field("source", &Contact::source), Field("id", &Contact::id), Field("name", &Contact::name),
            Field("org", &Contact::org, kOmitEmpty), Field("company", &Contact::company, kOmitEmpty),
            Field("numbers", &Contact::numbers, kOmitEmpty))

std::string Contact::Ref() const { return source + ":" + id; }

// An organisation that merely repeats the name is left out: name "Druckerei" with org "druckerei"
// gives "Druckerei", not "Druckerei (druckerei)".
std::string Contact::Label() const {
  return org.empty() || text::EqualIgnoringCase(org, name) ? name : Format("{} ({})", name, org);
}

}  // namespace kesp::calls
