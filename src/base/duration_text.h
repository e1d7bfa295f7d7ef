// Durations in files that people write.
#pragma once

#include "base/duration.h"
#include "base/json.h"

namespace kesp {

// A duration that JSON has as a text: "1h30m", "0s". As a field of a record it is written and read so.
struct DurationText : Duration {
  using Duration::Duration;
  DurationText(Duration span = {}) : Duration(span) {}
};
void WriteJson(json::Writer& writer, const DurationText& span);
Result<> ReadJson(json::Reader& reader, DurationText& span);

}  // namespace kesp
