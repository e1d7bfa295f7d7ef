// What a search for mails looks for.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::pipeline {

// The words that tell something, in their order: of "Mails von der Bank über die Rechnung" they are "Bank" and
// "Rechnung".
std::vector<std::string> SearchTerms(std::string_view text);

}  // namespace kesp::pipeline
