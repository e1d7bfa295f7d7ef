// The whole way of a time phrase in the grammar's own words. English phrases are translated first and take the same
// steps one by one (tokens.h, grammar.h, resolver.h).
#pragma once

#include <string_view>

#include "core/event.h"
#include "lang/time/resolver.h"

namespace kesp::lang::time {

// What the phrase means at `now`, which is given in any zone. Any thread may call this at any time.
Result Parse(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options,
             const Language& language);

// When the event takes place that is moved to the phrase. What that leaves out is the event's own.
Result ParseMove(std::string_view phrase, const core::Event& event, const Time& now, const Options& options,
                 const Language& language);

}  // namespace kesp::lang::time
