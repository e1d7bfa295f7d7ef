#include "lang/requests/intent.h"

#include <utility>

namespace kesp::lang::requests {

core::Intent MakeIntent(std::string_view capability, std::map<std::string, std::string> spans,
                        std::vector<std::string> features) {
  std::erase_if(spans, [](const auto& span) { return span.second.empty(); });
  return {.capability = std::string(capability), .spans = std::move(spans), .features = std::move(features)};
}

}  // namespace kesp::lang::requests
