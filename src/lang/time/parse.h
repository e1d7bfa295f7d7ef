// The whole way of a time phrase in the grammar's own words. English phrases are translated first and take the same
// steps one by one (tokens.h, grammar.h, resolver.h).
#pragma once

#include <string_view>

#include "lang/time/resolver.h"

namespace kesp::lang::time {

// What the phrase means at `now`, which is given in any zone. Any thread may call this at any time.
Result Parse(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options,
             const Language& language);

}  // namespace kesp::lang::time
