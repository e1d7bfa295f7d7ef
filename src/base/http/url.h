// Texts as they stand in URLs.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/http/message.h"

namespace kesp::http {

// An address to which paths are added, without the slashes at its end.
std::string WithoutSlash(std::string url);

// As one part of a path.
std::string EncodeSegment(std::string_view text);

// As a name or value of a query, or of a form that is sent like one: a blank is "+".
std::string EncodeValue(std::string_view text);

// Reads the %xx of a part of a path; none where they are wrong.
std::optional<std::string> DecodeSegment(std::string_view encoded);

// "a=1&b=2", as a query or a form.
std::string WriteQuery(const std::vector<Parameter>& parameters);

// Reads such a text; none where its %xx are wrong.
std::optional<std::vector<Parameter>> ReadQuery(std::string_view query);

}  // namespace kesp::http
