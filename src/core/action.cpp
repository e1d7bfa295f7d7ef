/*
 * Reads the loosely typed parameters of a call, sums up the statuses of a card's actions into one,
 * and lists the JSON fields of actions and assumptions. The readers look a key up and give an
 * empty or zero result, or none, when the value is absent or of another kind. Aggregate first
 * checks whether all actions agree and then goes by a fixed order of precedence.
 */
#include "core/action.h"

#include <algorithm>

#include "base/json_fields.h"

namespace kesp::core {

std::string Params::Text(std::string_view key) const { return values_[key].TextOrEmpty(); }

bool Params::Flag(std::string_view key) const {
  const bool* flag = values_[key].Flag();
  return flag != nullptr && *flag;
}

int64_t Params::Int(std::string_view key) const {
  // An integer is taken as it is, since a detour through double would round large ones.
  if (const int64_t* number = values_[key].Int()) return *number;
  const double number = Number(key).value_or(0);
  constexpr double kLimit = 0x1p63;  // the first that does not fit
  // The cast drops the fraction, so -2.7 becomes -2. Casting a double that is out of range is
  // undefined, so that gives 0, as does NaN, which fails the comparison.
  return -kLimit <= number && number < kLimit ? static_cast<int64_t>(number) : 0;
}

std::optional<double> Params::Number(std::string_view key) const {
  const json::Value& value = values_[key];
  if (const double* number = value.Float()) return *number;
  if (const int64_t* number = value.Int()) return static_cast<double>(*number);
  return std::nullopt;
}

bool Params::Has(std::string_view key) const { return !values_[key].IsNull(); }

std::vector<std::string> Params::Texts(std::string_view key) const {
  std::vector<std::string> texts;
  const json::Value& value = values_[key];
  // An empty single text adds nothing, whereas empty texts inside a list are kept.
  if (const std::string* text = value.Text(); text != nullptr && !text->empty()) texts.push_back(*text);
  for (const json::Value& item : value.ListOrEmpty()) {
    if (const std::string* text = item.Text()) texts.push_back(*text);
  }
  return texts;
}

void WriteJson(json::Writer& writer, const Params& params) { WriteJson(writer, params.values()); }

Result<> ReadJson(json::Reader& reader, Params& params) {
  // Read into a local first, so that `params` stays as it was on failure.
  json::Object values;
  TRY(ReadJson(reader, values));
  params = Params(std::move(values));
  return {};
}

Status Aggregate(std::span<const Action> actions) {
  if (actions.empty()) return status::kDiscarded;
  const Status& first = actions.front().status;
  if (std::ranges::all_of(actions, [&](const Action& action) { return action.status == first; })) return first;

  const auto any = [actions](auto... words) {
    return std::ranges::any_of(actions, [=](const Action& action) { return ((action.status == words) || ...); });
  };
  // From here on the statuses differ. Clarify beats everything; done with error gives partial, and
  // so does done with draft, though neither failed; error with rejected gives error.
  if (any(status::kClarify)) return status::kClarify;
  if (any(status::kDone, status::kDraft, status::kInbox, status::kPartial, status::kScheduled, status::kHandedOver)) {
    return status::kPartial;
  }
  if (any(status::kError)) return status::kError;
  if (any(status::kRejected)) return status::kRejected;
  return status::kDiscarded;
}

JSON_FIELDS(Assumption,
            Field("slot", &Assumption::slot),
            Field("chosen", &Assumption::chosen),
            Field("rule", &Assumption::rule, kOmitEmpty),
            Field("certainty", &Assumption::certainty),
            Field("alternatives", &Assumption::alternatives, kOmitEmpty))

JSON_FIELDS(Action,
            Field("capability", &Action::capability),
            Field("params", &Action::params),
            Field("status", &Action::status),
            Field("certainty", &Action::certainty, kOmitEmpty),
            Field("assumptions", &Action::assumptions, kOmitEmpty),
            Field("message_level", &Action::message_level, kOmitEmpty),
            Field("reason", &Action::reason, kOmitEmpty),
            Field("target_id", &Action::target_id, kOmitEmpty),
            Field("rules", &Action::rules, kOmitEmpty),
            Field("retry", &Action::retry, kOmitEmpty))

}  // namespace kesp::core
