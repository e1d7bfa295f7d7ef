#include "models/role.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::models {
namespace {

constexpr Duration kPatience = std::chrono::seconds(30);  // with a model whose role has no limit

// Nobody waits in front of a device for what these prompts ask, so a slow model gets no company.
bool IsBackground(std::string_view purpose) { return purpose == "json" || purpose == "structure"; }

}  // namespace

Pace Role::PaceOf(const Prompt& prompt) const {
  Pace pace = options_.pace;
  if (pace.limit <= Duration()) pace.limit = kPatience;
  if (prompt.purpose == "structure") pace.limit = std::max(pace.limit, kPatience);  // by the models of spoken sentences
  if (IsBackground(prompt.purpose)) pace.hedge = {};
  return pace;
}

Result<Said> Role::AskOne(const Context& ctx, size_t place, const Prompt& prompt) const {
  Said said = TRY(options_.models[place]->Ask(ctx, prompt));
  if (text::Trim(said.text).empty()) return Error(prompt.purpose + ": empty answer");
  return said;
}

// The health that a prompt's outcome is noted under; empty for none. Models that understand may answer, too.
std::string Role::NotedAs(const Prompt& prompt) const {
  if (options_.health == nullptr || prompt.purpose == "structure") return "";
  const bool answers = prompt.purpose == "answer" || prompt.purpose == "router";
  return answers && options_.name == "llm" ? "answer" : options_.name;
}

void Role::Succeeded(const Prompt& prompt) const {
  if (const std::string name = NotedAs(prompt); !name.empty()) options_.health->Succeeded(name);
}

Error Role::Failed(const Prompt& prompt, std::vector<Error> errors) const {
  if (errors.empty()) errors.emplace_back(prompt.purpose + ": no provider");
  for (size_t i = 0; options_.models.size() > 1 && i < errors.size(); ++i) {
    errors[i] = Wrap(Format("provider {}", i + 1), errors[i]);  // they were asked in their order
  }
  Error error = AllFailed(std::move(errors));
  if (const std::string name = NotedAs(prompt); !name.empty()) options_.health->Failed(name, error);
  return error;
}

}  // namespace kesp::models
