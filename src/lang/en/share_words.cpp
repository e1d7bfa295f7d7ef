/*
 * Adds patterns for sending something just mentioned, such as "it" or "the address", to the
 * speaker's own phone; "send it to Anna" fits none of them.
 */
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

const std::string kStart = R"((?i)^(?:can\s+you\s+|could\s+you\s+|please\s+)?)";
const std::string kPleaseEnd = R"((?:\s+please)?)" + requests::kEnd;

}  // namespace

requests::Phrases ShareWords(requests::Filter& filter) {
  return filter.Add({
      kStart + R"((?:send|text|push)\s+(?:me\s+)?(?:it|that|this|the\s+(?:address|answer|number|info|result))\s+)" +
          R"((?:to\s+)?(?:my\s+)?(?:phone|mobile|iphone))" + kPleaseEnd,
      kStart + R"((?:send|text)\s+(?:it|that|this)\s+to\s+me)" + kPleaseEnd,
      kStart + R"((?:send|text)\s+me\s+(?:it|that|this))" + kPleaseEnd,
  });
}

}  // namespace kesp::lang::en
