#include "voice/failure.h"

#include <string>

#include "base/text.h"

namespace kesp::voice {

Error Refusal(std::string_view service, const http::Response& answer, std::string_view key, size_t length) {
  const std::string said = text::Without(answer.body, key);
  return Error(Format("{}: HTTP {}: {}", service, answer.status, text::First(said, length)), Refused(answer.status));
}

Error AllFailed(std::string_view service, std::vector<Error> errors) {
  std::vector<std::string> texts;
  for (const Error& error : errors) texts.push_back(error.text());
  return Error::Because(Format("{}: all providers failed: {}", service, text::Join(texts, " | ")), std::move(errors));
}

http::Headers Bearer(std::string_view key) {
  if (key.empty()) return {};
  return {{"Authorization", "Bearer " + std::string(key)}};
}

}  // namespace kesp::voice
