// A role is what models do for kesp: understand, answer, search, read mails, polish. Several models can stand behind
// it.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/first_of.h"
#include "models/failure.h"
#include "models/health.h"
#include "models/model.h"

namespace kesp::models {

// All operations may run at once from any thread.
class Role final {
 public:
  struct Options {
    std::string name;                                  // under which its health is noted: "llm", "answer" …
    std::vector<std::shared_ptr<const Model>> models;  // in the order of preference
    Pace pace;
    std::shared_ptr<Health> health = {};  // null notes nothing
  };

  explicit Role(Options options) : options_(std::move(options)) {}

  // How long each model may take; zero where the role has no limit.
  Duration limit() const { return options_.pace.limit; }

  // What `read` makes of the first answer that it can read: one that it cannot counts as a failure of that model, and
  // so does a blank one. The next model starts then, or beside a slow one where somebody waits for the answer.
  template <class T>
  Result<T> Ask(const Context& ctx, const Prompt& prompt, const std::function<Result<T>(const Said&)>& read) const {
    auto first =
        FirstOf<T>(ctx, options_.models.size(), PaceOf(prompt), [&](const Context& attempt, size_t place) -> Result<T> {
          const Said said = TRY(AskOne(attempt, place, prompt));
          return Wrap(prompt.purpose, read(said));
        });
    if (!first) return Failed(prompt, std::move(first).error());
    Succeeded(prompt);
    return *std::move(first);
  }

 private:
  Pace PaceOf(const Prompt& prompt) const;
  Result<Said> AskOne(const Context& ctx, size_t place, const Prompt& prompt) const;

  std::string NotedAs(const Prompt& prompt) const;

  // These note the outcome. The error is one for all of the models.
  void Succeeded(const Prompt& prompt) const;
  Error Failed(const Prompt& prompt, std::vector<Error> errors) const;

  Options options_;
};

}  // namespace kesp::models
