/*
 * Builds errors as shared, unchangeable nodes. Wrap and Combine put a new node above the old ones,
 * so payloads stay reachable through the causes.
 */
#include "base/error.h"

namespace kesp {

Error::Error(std::string text) : Error(std::move(text), nullptr, {}) {}

Error::Error(std::string text, std::shared_ptr<const Detail> detail, std::vector<Error> causes)
    : node_(std::make_shared<const Node>(std::move(text), std::move(detail), std::move(causes))) {}

Error Error::Because(std::string text, std::vector<Error> causes) {
  return Error(std::move(text), nullptr, std::move(causes));
}

Error Wrap(std::string_view prefix, Error error) {
  std::string text(prefix);
  text += ": ";
  text += error.text();
  // The text is complete before `error` is moved away, as it was copied from that error.
  return Error::Because(std::move(text), {std::move(error)});
}

Result<> Combine(std::vector<Error> errors) {
  if (errors.empty()) return {};
  // A single error is handed on as it is, without another node above it.
  if (errors.size() == 1) return std::move(errors.front());
  std::string text;
  for (const Error& error : errors) {
    if (!text.empty()) text += '\n';
    text += error.text();
  }
  return Error::Because(std::move(text), std::move(errors));
}

}  // namespace kesp
