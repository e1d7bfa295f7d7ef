// Requests that are no command by their form.
#pragma once

#include <string>
#include <string_view>

namespace kesp::lang::de {

// The command in them: "Ruf Mama an" for "Kannst du bitte Mama anrufen?", "Erinnere mich daran, Mama anzurufen" for
// "Vergiss nicht, Mama anzurufen". Empty for any other text.
std::string PlainCommand(std::string_view text);

}  // namespace kesp::lang::de
