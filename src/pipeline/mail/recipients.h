// To whom a mail goes.
#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "core/ports/person_resolver.h"
#include "mail/message.h"
#include "mail/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Whether somebody was only found by a similar name, which may just as well be that of somebody else, who has written.
bool OnlyResembles(const core::PersonValue& person);

// A slot for what was settled about somebody. A question takes it along, and another name does not get it: "Nein, an
// Ben".
std::string SlotOf(std::string_view what, std::string_view name);

// Who gets the answer to a mail; nobody when it has no address.
std::vector<mail::Address> AnsweredBy(const mail::Message& original);

// Where to write to whom the command names as its "person"; one address, which its intent holds from now on. Or how the
// command ends: it asks who or which address is meant, or none is known. None is ever guessed.
std::variant<mail::Address, Reply> FindRecipient(Command& command, const Road& road, const mail::Service& mail);

}  // namespace kesp::pipeline
