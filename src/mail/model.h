// Questions about mails to the model of the role "mail".
#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "base/context.h"
#include "mail/service.h"
#include "models/ask_json.h"

namespace kesp::mail {

// Whether the models answered, but nobody can read what they said.
bool IsUnreadable(const Error& error);

// About how many tokens the question takes.
int64_t TokensOf(const models::JsonQuestion& question);

// None when the answer is unreadable. The service must have a model.
template <json::Record T>
Result<std::optional<T>> AskMailModel(const Context& ctx, const Service& service,
                                      const models::JsonQuestion& question) {
  Result<T> answer = models::AskJson<T>(ctx.Within(service.config().llm_timeout), *service.model(), question);
  if (answer) return std::optional<T>(*std::move(answer));
  if (answer.error().template Is<Cancelled>()) return std::move(answer).error();  // nobody's failure
  if (IsUnreadable(answer.error())) return std::optional<T>();
  return ModelFailed(answer.error());
}

}  // namespace kesp::mail
