// German for the fast path.
#pragma once

#include "fastpath/language.h"

namespace kesp::lang::de {

const fastpath::Language& FastPath();

}  // namespace kesp::lang::de
