// Plans: up to three commands whose results answer a question. `ctx` holds the request and its session.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "core/card.h"
#include "core/ports/services.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What the steps of a plan may be: capabilities that can be used here, each with what it is good for.
std::map<std::string, std::string> Routes(const Road& road, const Context& ctx);

// Carries out the steps that are backed by what was said, and makes one answer of their results where the plan wants
// it. Their places in the card begin with `first`. The card's trace, which has a tier, tells what was done. Nothing
// when no step could be carried out.
std::vector<Reply> CarryOut(const Road& road, const Context& ctx, const core::Answer& plan, int first,
                            core::Card& card);

// Whether each number of an answer also stands in its source, written alike.
bool HasOnlyNumbersOf(std::string_view source, std::string_view answer);

}  // namespace kesp::pipeline
