// When a mail must have come, in English.
#pragma once

#include <optional>
#include <string_view>

#include "base/time.h"
#include "lang/requests/mail_window.h"

namespace kesp::lang::en {

// The time that a phrase such as "since last week" names, counted from `now` by the days of its zone; nothing for a
// phrase that is not understood.
std::optional<core::Window> MailWhen(std::string_view phrase, const Time& now);

}  // namespace kesp::lang::en
