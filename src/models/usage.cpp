/*
 * Reads what a service reports about tokens and cost and sums it up over many calls.
 * UsageMeter::Add parses a body before it takes the lock, then adds the numbers and the line for
 * the call together, so that Get copies a state in which both agree.
 */
#include "models/usage.h"

#include <algorithm>

#include "base/json_fields.h"
#include "base/text.h"
#include "core/action.h"

namespace kesp::models {
namespace {

// A body that is no JSON or has no usage still counts as one response, with zero tokens.
Usage Told(std::string_view body) {
  Usage usage{.responses = 1};
  const Result<json::Value> response = json::Parse(body);
  const json::Object* const told = response ? (*response)["usage"].Object() : nullptr;
  if (told == nullptr) return usage;
  const core::Params numbers(*told);
  usage.prompt_tokens = numbers.Int("prompt_tokens");
  usage.completion_tokens = numbers.Int("completion_tokens");
  // Tells reported zeros from tokens that were not reported at all; either number suffices.
  usage.has_tokens = numbers.Number("prompt_tokens") || numbers.Number("completion_tokens");
  usage.cost = numbers.Number("cost").value_or(0);
  usage.has_cost = numbers.Number("cost").has_value();
  return usage;
}

}  // namespace

// True for "llm 2 localhost:8080 200", but not for "llm 1 openrouter.ai 200" or a failed call. The
// space after the 1 keeps "llm 10 " from passing as first.
bool Usage::Fallback() const {
  return std::ranges::any_of(calls, [](std::string_view call) {
    return call.starts_with("llm ") && !call.starts_with("llm 1 ") && call.ends_with(" 200");
  });
}

Usage& Usage::operator+=(const Usage& other) {
  responses += other.responses;
  prompt_tokens += other.prompt_tokens;
  completion_tokens += other.completion_tokens;
  cost += other.cost;
  has_cost = has_cost || other.has_cost;
  has_tokens = has_tokens || other.has_tokens;
  return *this;
}

void UsageMeter::Add(std::string_view caller, int status, std::string_view body) {
  // Other statuses add zeros, so such a call appears in `calls` but not in `responses`.
  const Usage told = status == 200 ? Told(body) : Usage();
  std::string call = status == 0 ? Format("{} failed", caller) : Format("{} {}", caller, status);
  const std::lock_guard lock(mutex_);
  usage_ += told;
  usage_.calls.push_back(std::move(call));
}

Usage UsageMeter::Get() const {
  const std::lock_guard lock(mutex_);
  return usage_;
}

JSON_FIELDS(Usage,
            Field("responses", &Usage::responses),
            Field("prompt_tokens", &Usage::prompt_tokens),
            Field("completion_tokens", &Usage::completion_tokens),
            Field("cost", &Usage::cost, kOmitEmpty),
            Field("has_cost", &Usage::has_cost, kOmitEmpty),
            Field("has_tokens", &Usage::has_tokens, kOmitEmpty),
            Field("calls", &Usage::calls, kOmitEmpty))

}  // namespace kesp::models
