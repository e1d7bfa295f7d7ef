/*
 * Reads the calendar settings, refuses those that cannot work, and fills in the calendar that new
 * events go to. Load parses the file by the field tables at the end, has Check look over the
 * result, and supplies defaults after that. The checks stop at the first fault, so an error tells
 * of one problem at a time.
 */
#include "calendar/config.h"

#include <algorithm>
#include <set>

#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

using text::Quote;

constexpr std::chrono::seconds kLongestCache(30);
constexpr int64_t kMostDays = 366;

// Whether a provider has what it needs is worked out for all three up front, but only the row of
// the chosen one counts. Names are compared exactly: "Google" is unknown.
Result<> CheckProvider(const Config& config) {
  const struct {
    std::string_view provider;
    bool is_complete;
    std::string_view needs;
  } providers[] = {
      {"ics", !config.ics.empty(), "\"ics\" feeds"},
      {"agent", !config.agent.empty(), "\"agent\""},
      {"google", config.google.has_value(), "a \"google\" section"},
  };
  if (config.provider.empty()) return Error("\"provider\" is required (google, ics, agent)");
  for (const auto& [provider, is_complete, needs] : providers) {
    if (provider != config.provider) continue;
    if (!is_complete) return Error(Format("provider {} needs {}", provider, needs));
    // The row's is_complete has just shown that the section exists; without that test first, the
    // dereference would be undefined.
    return provider == "google" ? Wrap("google", google::Check(*config.google)) : Result<>();
  }
  return Error("unknown provider " + Quote(config.provider));
}

Result<> CheckCalendars(const std::vector<Named>& calendars) {
  // Holds views into the ids of the calendars, which outlive this set.
  std::set<std::string_view> ids;
  for (const Named& calendar : calendars) {
    // Trimming serves this test alone. The id is kept as written, so " work " and "work" are two
    // calendars.
    if (text::Trim(calendar.id).empty()) return Error("every entry of \"calendars\" needs an id");
    if (!ids.insert(calendar.id).second) return Error(Format("calendar {} listed twice", Quote(calendar.id)));
  }
  // None at all is fine here, since Load then picks the first.
  if (std::ranges::count(calendars, true, &Named::usual) > 1) return Error("only one calendar can be the default");
  return {};
}

Result<> Check(const Config& config) {
  TRY(CheckProvider(config));
  const std::string& confirm = config.confirm_move;
  if (!confirm.empty() && confirm != "attendees" && confirm != "always") {
    return Error(Format("confirm_move is \"attendees\" or \"always\", not {}", Quote(confirm)));
  }
  // Both ends are allowed: 0s and 30s pass, -1s and 31s do not.
  if (config.cache < Duration() || config.cache > kLongestCache) {
    return Error(Format("cache must be between 0s and {} (the calendar is read live)", ToText(kLongestCache)));
  }
  // 0 passes too, as the value of a file that leaves the member out.
  if (config.search_days < 0 || config.search_days > kMostDays) {
    return Error(Format("search_days must be 1–{}", kMostDays));
  }
  return CheckCalendars(config.calendars);
}

}  // namespace

Result<Config> Config::Load(const std::string& path) {
  Config config = TRY(ReadSettings<Config>(path));
  TRY(Check(config));

  // Comes before the next line, whose front() needs at least one calendar.
  if (config.calendars.empty()) config.calendars.push_back({.id = "primary"});
  if (std::ranges::none_of(config.calendars, &Named::usual)) config.calendars.front().usual = true;
  return config;
}

// Keys beyond these are refused, so a misspelt "search_day" is an error and is not silently
// dropped.
JSON_FIELDS(Named, kNoOtherKeys,
            Field("id", &Named::id),
            Field("name", &Named::name),
            Field("aliases", &Named::aliases),
            Field("default", &Named::usual))

JSON_FIELDS(Config, kNoOtherKeys,
            Field("provider", &Config::provider),
            Field("google", &Config::google),
            Field("ics", &Config::ics),
            Field("agent", &Config::agent),
            Field("calendars", &Config::calendars),
            Field("timeout", &Config::timeout),
            Field("cache", &Config::cache),
            Field("search_days", &Config::search_days),
            Field("confirm_move", &Config::confirm_move),
            Field("classify", &Config::classify),
            Field("customer_keywords", &Config::customer_keywords))

JSON_FIELDS(Section,
            Field("agent", &Section::agent),
            Field("create", &Section::create),
            Field("query", &Section::query),
            Field("timeout", &Section::timeout),
            Field("cache", &Section::cache),
            Field("ics", &Section::ics),
            Field("classify", &Section::classify),
            Field("customer_keywords", &Section::customer_keywords))

}  // namespace kesp::calendar
