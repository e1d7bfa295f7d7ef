// What an expectation has to say of the content: that a to-do was made proves little without its title.
#pragma once

#include <string>
#include <string_view>

#include "eval/case.h"

namespace kesp::eval {

// Whether actions of this capability carry content.
bool HasContent(std::string_view capability);

// What the expectations of success leave out, such as "todo.create without title/person"; empty when nothing.
std::string MissingContent(const Case& test);

}  // namespace kesp::eval
