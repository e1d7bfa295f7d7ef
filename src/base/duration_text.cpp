/*
 * Carries durations through JSON as strings, with ToText and ParseDuration doing the conversion.
 */
#include "base/duration_text.h"

#include "base/json_fields.h"

namespace kesp {

void WriteJson(json::Writer& writer, const DurationText& span) { WriteJson(writer, ToText(span)); }

Result<> ReadJson(json::Reader& reader, DurationText& span) {
  json::Value value;
  TRY(ReadJson(reader, value));
  if (value.Text() == nullptr) return Error("expected a duration string such as \"5s\"");
  const Duration read = TRY(ParseDuration(*value.Text()));
  // Assigned last, so a failed read leaves `span` as it was.
  span = read;
  return {};
}

}  // namespace kesp
