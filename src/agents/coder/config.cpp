/*
 * Reads the file that names a coding agent's bridge and lets a Config out only after its values
 * are checked. Load stops at the first error, so a caller sees one at a time.
 */
#include "agents/coder/config.h"

#include "agents/coder/service.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::agents::coder {
namespace {

using text::Quote;

Result<> Check(const Config& config) {
  constexpr std::chrono::seconds kShortestPoll(5);
  const Notify& notify = config.notify;
  // A url of blanks alone counts as missing.
  if (text::Trim(config.url).empty()) return Error("url is required");
  // Compared exactly, so "Linear" is refused.
  if (!config.request.empty() && config.request != "linear") {
    return Error(Format("request {}: want \"\" or \"linear\"", Quote(config.request)));
  }
  // Zero and negative durations are refused; a file that leaves the timeout out keeps the default
  // of three seconds.
  if (config.timeout <= Duration()) return Error("timeout: a duration such as 3s");
  if (notify.poll < kShortestPoll) return Error("notify.poll: a duration of at least 5s");
  // Parsed only to find errors early; the text itself stays in the config.
  TRY(QuietHours::Parse(notify.quiet_hours));
  // An empty list passes and has a meaning of its own.
  for (const State& state : notify.states) {
    if (!IsKnown(state)) return Error(Format("notify state {} unknown", Quote(state)));
  }
  return {};
}

}  // namespace

JSON_FIELDS(Notify, kNoOtherKeys,
            Field("proactive", &Notify::proactive),
            Field("states", &Notify::states),
            Field("quiet_hours", &Notify::quiet_hours),
            Field("poll", &Notify::poll),
            Field("push", &Notify::push),
            Field("device", &Notify::device))

JSON_FIELDS(Config, kNoOtherKeys,
            Field("name", &Config::name),
            Field("url", &Config::url),
            Field("key_file", &Config::key_file),
            Field("ca_file", &Config::ca_file),
            Field("timeout", &Config::timeout),
            Field("request", &Config::request),
            Field("projects", &Config::projects),
            Field("notify", &Config::notify))

Result<Config> Config::Load(const std::string& path) {
  Config config = TRY(ReadSettings<Config>(path));
  TRY(Check(config));
  return config;
}

}  // namespace kesp::agents::coder
