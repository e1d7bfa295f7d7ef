#include "capability/target.h"

#include <algorithm>

#include "base/json_fields.h"

namespace kesp::capability {
namespace {

// Without a copy: a query asks this of every stored action.
std::string_view TextOf(const core::Params& params, std::string_view key) {
  const std::string* text = params.values()[key].Text();
  return text != nullptr ? std::string_view(*text) : std::string_view();
}

}  // namespace

std::string FailureKind(const Error& error) {
  std::string kind;
  error.Each([&kind](const Error& part) {
    const Failure* failure = part.As<Failure>();
    if (kind.empty() && failure != nullptr) kind = failure->kind;
  });
  if (kind.empty() && error.Is<DeadlinePassed>()) return "timeout";
  return kind;
}

bool IsFinal(const Error& error) {
  bool final = false;
  error.Each([&final](const Error& part) {
    const Failure* failure = part.As<Failure>();
    final = final || (failure != nullptr && failure->final);
  });
  return final;
}

std::vector<Trait> MissingTraits(const Target& target, const std::vector<Trait>& needs) {
  const std::vector<Trait> offered = target.Traits();
  std::vector<Trait> missing;
  for (const Trait& need : needs) {
    if (std::ranges::find(offered, need) == offered.end()) missing.push_back(need);
  }
  return missing;
}

std::string_view QueriedPerson(const core::Action& query) {
  return query.capability == "query.todos" ? TextOf(query.params, "person") : "";
}

bool Answers(std::string_view capability, const core::Params& params, const core::Action& query) {
  const std::string_view queried = QueriedCapability(query.capability);
  if (queried.empty() || capability != queried) return false;
  const std::string_view person = QueriedPerson(query);
  return person.empty() || TextOf(params, "person") == person;
}

std::string AnswerLine(std::string_view capability, const core::Params& params) {
  for (const std::string_view key : {"title", "content", "text"}) {
    if (const std::string_view text = TextOf(params, key); !text.empty()) return std::string(text);
  }
  return std::string(capability);
}

JSON_FIELDS(DeviceOutcome,
            Field("changed", &DeviceOutcome::changed, kOmitEmpty),
            Field("already", &DeviceOutcome::already, kOmitEmpty),
            Field("no_effect", &DeviceOutcome::no_effect, kOmitEmpty),
            Field("unavailable", &DeviceOutcome::unavailable, kOmitEmpty),
            Field("unverified", &DeviceOutcome::unverified, kOmitEmpty),
            Field("waited_ms", &DeviceOutcome::waited_ms))

}  // namespace kesp::capability
