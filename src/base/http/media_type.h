// Headers that name a kind and its details, as Content-Type does: "audio/pcm; rate=16000".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/http/message.h"

namespace kesp::http {

struct MediaType {
  std::string type;                   // in lower case
  std::vector<Parameter> parameters;  // names in lower case
};

// None where the header is missing, names no type, or lacks a closing quote.
std::optional<MediaType> ParseMediaType(std::string_view header);

// The whole number that stands under a name; 0 when there is none.
uint32_t Number(const MediaType& media, std::string_view name);

}  // namespace kesp::http
