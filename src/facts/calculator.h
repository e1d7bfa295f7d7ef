// Sums that are spoken: "Was ist zwei plus drei?", "20% of 80". Any thread may call this at any time.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kesp::facts {

struct Calculation {
  std::string expression;  // as it was read: "2 plus 3"
  std::string result;      // as it is spoken
};

// The sum that the text asks for, read and told as in this language. Nothing when it asks for none or for more than one
// operation on two numbers, and for a division by zero.
std::optional<Calculation> Eval(std::string_view text, std::string_view language);

// Whether the text is a sum and nothing else.
bool IsSum(std::string_view text);

}  // namespace kesp::facts
