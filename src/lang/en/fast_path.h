// English for the fast path.
#pragma once

#include "fastpath/language.h"

namespace kesp::lang::en {

const fastpath::Language& FastPath();

}  // namespace kesp::lang::en
