/*
 * Sorts failed model answers into unreadable ones and others, and estimates the size of a
 * question.
 */
#include "mail/model.h"

#include "base/text.h"
#include "models/failure.h"

namespace kesp::mail {

// A refusal is excluded by its type, because its kind alone need not tell it from an unreadable
// answer.
bool IsUnreadable(const Error& error) { return models::KindOf(error) == "other" && !error.Is<models::Refused>(); }

int64_t TokensOf(const models::JsonQuestion& question) {
  constexpr size_t kCharactersOfToken = 4;
  // Characters are counted, not bytes, so "ü" is one. The division rounds down: 7 characters give
  // 1 token.
  const size_t characters = text::CountCharacters(question.system) + text::CountCharacters(question.user);
  return static_cast<int64_t>(characters / kCharactersOfToken);
}

}  // namespace kesp::mail
