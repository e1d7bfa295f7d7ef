// What is wanted once more: the last question's messages or mails of somebody else, one of them, or the last message
// for another recipient.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/context.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What "Und von Anna?" means right behind "Hat Mira geschrieben?", and "Und die von Anna" or "Die zweite" behind a list
// of mails, and "Und Helga auch" behind a message. Nothing for any other utterance.
std::optional<core::Understanding> AnotherOne(const Road& road, const Context& ctx);

// Who is to get a message as well: "Ja, auch an Mira", "Send the same to Helga". Empty for nobody.
std::string AlsoTo(std::string_view utterance);

// "Jonas" of "Nein, nur Jonas"; empty for any other utterance.
std::string OnlyTo(std::string_view utterance);

}  // namespace kesp::pipeline
