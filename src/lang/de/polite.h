// Requests in the form of a question.
#pragma once

#include <string>
#include <string_view>

namespace kesp::lang::de {

// The command in them: "Ruf Mama an" for "Kannst du bitte Mama anrufen?" Empty for any other text.
std::string PlainCommand(std::string_view text);

}  // namespace kesp::lang::de
