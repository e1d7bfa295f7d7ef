// Requests that are no command by their form.
#pragma once

#include <string>
#include <string_view>

namespace kesp::lang::en {

// The command in them: "Remind me to water the plants" for "Don't forget to water the plants". Empty for any other
// text.
std::string PlainCommand(std::string_view text);

}  // namespace kesp::lang::en
