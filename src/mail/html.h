// Texts of HTML mails.
#pragma once

#include <string>
#include <string_view>

namespace kesp::mail {

// The text of an HTML mail, a line for each that its tags make; those of quotations begin with "> ". Time and memory
// grow with the length alone, whatever stands there.
std::string TextOfHtml(std::string_view html);

// With the characters that references such as "&amp;" and "&#39;" stand for.
std::string WithoutReferences(std::string_view text);

// Without what nobody sees: soft hyphens, marks of direction and blanks without a width.
std::string Visible(std::string_view text);

}  // namespace kesp::mail
