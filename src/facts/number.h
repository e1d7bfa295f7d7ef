// Numbers as they are spoken.
#pragma once

#include <string>

namespace kesp::facts {

// At most two digits behind `point`, more only for a small number that would else be 0; never an exponent.
std::string SpokenNumber(double number, char point);

}  // namespace kesp::facts
