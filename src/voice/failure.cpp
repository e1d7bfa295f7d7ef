/*
 * Copies the texts into one message before the errors themselves are moved into it, both in the
 * order given.
 */
#include "voice/failure.h"

#include <string>

#include "base/text.h"

namespace kesp::voice {

Error AllFailed(std::string_view service, std::vector<Error> errors) {
  std::vector<std::string> texts;
  for (const Error& error : errors) texts.push_back(error.text());
  return Error::Because(Format("{}: all providers failed: {}", service, text::Join(texts, " | ")), std::move(errors));
}

}  // namespace kesp::voice
