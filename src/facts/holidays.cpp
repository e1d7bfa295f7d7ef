/*
 * Answers which holidays lie ahead, asking the service as rarely as it can. Public and School
 * describe what they need as a Question; Find looks for the answer in memory, then in a file less
 * than a week old, then asks the service through Ask, and falls back on an older file when that
 * fails. Answers are kept whole, and ended holidays are dropped only on the way out, so one answer
 * serves on later days. No lock is held during a request, so threads that miss at the same time
 * may each send one.
 */
#include "facts/holidays.h"

#include <algorithm>
#include <filesystem>

#include "base/expression.h"
#include "base/file.h"
#include "base/json_fields.h"
#include "base/language.h"
#include "base/text.h"
#include "base/time.h"

namespace kesp::facts {

// The names used in the kept files, which WriteList writes and ReadFile reads. Those of the
// service belong to Holiday.
JSON_FIELDS(Period, Field("name", &Period::name), Field("start", &Period::start), Field("end", &Period::end))

namespace {

// What the service tells of a holiday, as far as it matters here.
struct Name {
  std::string text;
};
JSON_FIELDS(Name, Field("text", &Name::text))

struct Holiday {
  std::string start;
  std::string end;
  std::vector<Name> names;
};
JSON_FIELDS(Holiday,
            Field("startDate", &Holiday::start),
            Field("endDate", &Holiday::end),
            Field("name", &Holiday::names))

template <json::Record T>
Result<std::vector<T>> ReadList(std::string_view text) {
  const json::Value value = TRY(json::Parse(text));
  if (value.List() == nullptr) return Error("no list");
  std::vector<T> list;
  for (const json::Value& item : *value.List()) {
    // One item that cannot be read fails the whole list, so no answer with gaps is kept.
    T record = TRY(json::FromValue<T>(item));
    list.push_back(std::move(record));
  }
  return list;
}

std::string WriteList(const std::vector<Period>& periods) {
  json::Array list;
  for (const Period& period : periods) list.push_back(json::ToValue(period));
  return json::Write(list);
}

bool IsFresh(const std::string& path) {
  std::error_code error;
  const auto written = std::filesystem::last_write_time(path, error);
  // A missing file sets the error and counts as not fresh.
  return !error && std::filesystem::file_time_type::clock::now() - written < std::chrono::days(7);
}

Result<std::vector<Period>> ReadFile(const std::string& path) {
  const std::string text = TRY(file::Read(path));
  return ReadList<Period>(text);
}

std::string Upper(std::string text) {
  // Changes ASCII letters only, whatever the locale, which is enough for region codes.
  for (char& c : text) c = 'a' <= c && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return text;
}

std::vector<Period> Upcoming(std::vector<Period> periods, const CivilDay& today) {
  // Dates written as "2026-04-03" sort as text just as they do as days. A holiday that ends today
  // stays.
  std::erase_if(periods, [date = ToText(today)](const Period& period) { return period.end < date; });
  return periods;
}

}  // namespace

bool IsRegion(std::string_view code) {
  static const Expression kCode("(?i)^[a-z]{2}(-[a-z0-9]+)*$");
  return kCode.In(code);
}

// The answer serves every day of the month in which it is asked. Easter, and what moves with it, may come a month later
// than the year before.
struct OpenHolidays::Question {
  // This view and that of the language point to literals, so a Question may be passed on freely.
  std::string_view kind;
  CivilMonth first;
  CivilMonth last;
  std::string_view language;

  // Asked in March 2026 with no months back, it spans March 2026 to April 2027.
  Question(std::string_view holidays, const CivilDay& today, int months_back, std::string_view spoken)
      : kind(holidays),
        first(CivilMonth(today) - months_back),
        last(CivilMonth(today) + 13),
        language(IsEnglish(spoken) ? "EN" : "DE") {}
};

// Reads the region from options_, as the parameter has been moved from by then; options_ must
// therefore stay declared before region_.
OpenHolidays::OpenHolidays(Options options) : options_(std::move(options)), region_(Upper(options_.region)) {}

Result<std::vector<Period>> OpenHolidays::Public(const Context& ctx, const CivilDay& today, std::string_view language) {
  std::vector<Period> periods = TRY(Find(ctx, Question("PublicHolidays", today, 0, language)));
  return Upcoming(std::move(periods), today);
}

Result<std::vector<Period>> OpenHolidays::School(const Context& ctx, const CivilDay& today, std::string_view language) {
  // Refused before a request is made; the payload lets the caller tell this from a failure of the
  // service.
  if (!region_.contains('-')) return Error("school holidays need a region like DE-HE", NeedsRegion());
  constexpr int kLongest = 3;  // months that holidays last: those that have begun count, too
  std::vector<Period> periods = TRY(Find(ctx, Question("SchoolHolidays", today, kLongest, language)));
  return Upcoming(std::move(periods), today);
}

Result<std::vector<Period>> OpenHolidays::Find(const Context& ctx, const Question& question) {
  // The month is part of the key, so a new month misses in memory and on disk. In April 2026,
  // school holidays of DE-HE in German have "schoolholidays-de-he-de-2026-01".
  const std::string key = text::Lower(Format("{}-{}-{}-{:04}-{:02}", question.kind, region_, question.language,
                                             question.first.year(), question.first.month()));
  {
    const std::unique_lock lock(mutex_);
    const auto known = known_.find(key);
    if (known != known_.end() && known->second.until > Monotonic::now()) return known->second.periods;
  }
  const std::string path = Format("{}/{}.json", options_.folder, key);
  const bool has_file = !options_.folder.empty();
  if (has_file && IsFresh(path)) {
    // A file that cannot be read is passed over, and the service is asked.
    if (Result<std::vector<Period>> kept = ReadFile(path)) {
      Remember(key, {*kept, Monotonic::time_point::max()});
      return kept;
    }
  }

  Result<std::vector<Period>> periods = Ask(ctx, question);
  if (!periods) {
    constexpr std::chrono::minutes kPause(10);
    // Age no longer matters here. Without a usable file the caller gets the error of the service,
    // not that of the file.
    Result<std::vector<Period>> kept = has_file ? ReadFile(path) : periods;
    if (!kept) return periods;
    // For ten minutes calls are served from memory, instead of each waiting for a service that is
    // away.
    Remember(key, {*kept, Monotonic::now() + kPause});
    return kept;
  }
  Remember(key, {*periods, Monotonic::time_point::max()});
  if (has_file) {
    // A lock of its own, so that those who look into known_ need not wait for the disk.
    const std::unique_lock lock(writing_);
    // Without the file the service is asked again after a restart.
    if (file::MakeFolder(options_.folder)) (void)file::Replace(path, WriteList(*periods));
  }
  return periods;
}

Result<std::vector<Period>> OpenHolidays::Ask(const Context& ctx, const Question& question) const {
  // The country is what stands before the first hyphen, or the whole code without one. The last
  // day is found as the day before the first of the following month, which spares the lengths of
  // months.
  const std::string url = Format("{}/{}?countryIsoCode={}&languageIsoCode={}{}&validFrom={}&validTo={}", options_.url,
                                 question.kind, region_.substr(0, region_.find('-')), question.language,
                                 region_.contains('-') ? "&subdivisionCode=" + region_ : "",
                                 ToText(CivilDay(question.first)), ToText(CivilDay(question.last + 1) - 1));
  const http::Request request = {.url = url, .headers = {{"Accept", "application/json"}, {"User-Agent", "kesp"}}};
  const http::Response response = TRY(options_.client.Fetch(ctx, request));
  if (response.status != 200) return Error(Format("openholidays: HTTP {}", response.status));
  const std::vector<Holiday> holidays = TRY(Wrap("openholidays", ReadList<Holiday>(response.body)));

  std::vector<Period> periods;
  for (const Holiday& holiday : holidays) {
    periods.push_back({holiday.names.empty() ? "" : holiday.names.front().text, holiday.start, holiday.end});
  }
  // Holidays that start on the same day keep the order of the service.
  std::ranges::stable_sort(periods, {}, &Period::start);
  return periods;
}

void OpenHolidays::Remember(const std::string& key, Answer answer) {
  // Takes the lock itself, so a caller must not hold mutex_, which cannot be locked twice by one
  // thread.
  const std::unique_lock lock(mutex_);
  known_[key] = std::move(answer);
}

}  // namespace kesp::facts
