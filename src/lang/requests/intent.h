// How recognisers put an intent together.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/expression.h"
#include "core/intent.h"

namespace kesp::lang::requests {

using Spans = std::map<std::string, std::string>;

// An intent without the spans that hold nothing.
core::Intent MakeIntent(std::string_view capability, Spans spans, std::vector<std::string> features = {});

// Which one of a list: the word in group "o".
std::string Ordinal(const Match& match);

// "unread" when the word in group "s" begins with one of these, else "new".
std::string Scope(const Match& match, const std::vector<std::string_view>& unread);

}  // namespace kesp::lang::requests
