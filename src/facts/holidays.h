// Public and school holidays of one region, as the OpenHolidays service knows them.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "base/http/client.h"
#include "base/json.h"
#include "base/zone.h"

namespace kesp::facts {

// A public holiday, or school holidays; days as in "2026-04-03".
struct Period {
  std::string name;
  std::string start;
  std::string end;  // the last day
};
const json::Table& JsonTable(const Period*);

// Whether this is written like the code of a country or of a part of one, in any letter case.
bool IsRegion(std::string_view code);

// The payload of the error that the region must be named, or more closely: each part of a country has school holidays
// of its own.
struct NeedsRegion : Error::Detail {};

// Asks the service once a month, and again after a restart when the answer is a week old. While it is away an old
// answer serves, and nobody waits for it more than once in some minutes. All operations may run at once from any
// thread.
class OpenHolidays final {
 public:
  struct Options {
    std::string region;       // "DE", or "DE-HE" for a part of the country, as IsRegion has it
    std::string folder = {};  // keeps the answers, also for times without the service; nothing does when empty
    std::string url = "https://openholidaysapi.org";
    http::Client client{{.limit = std::chrono::seconds(5)}};
  };

  explicit OpenHolidays(Options options);

  const std::string& region() const { return region_; }

  // What has not ended before `today`, for at least a year ahead and by its start. Names are in the language in which
  // who speaks `language` is answered.
  Result<std::vector<Period>> Public(const Context& ctx, const CivilDay& today, std::string_view language);
  Result<std::vector<Period>> School(const Context& ctx, const CivilDay& today, std::string_view language);

 private:
  struct Question;
  struct Answer {
    std::vector<Period> periods;
    Monotonic::time_point until;  // then the service is asked again
  };

  Result<std::vector<Period>> Find(const Context& ctx, const Question& question);
  Result<std::vector<Period>> Ask(const Context& ctx, const Question& question) const;
  void Remember(const std::string& key, Answer answer);

  const Options options_;
  const std::string region_;  // in upper case

  std::mutex writing_;  // held while a file is put in place
  std::mutex mutex_;    // guards what stands below
  std::map<std::string, Answer> known_;
};

}  // namespace kesp::facts
