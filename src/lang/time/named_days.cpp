/*
 * Finds a day by comparing the cleaned phrase with a fixed table of names. NamedDay lowers the
 * case, straightens the apostrophe, drops closing marks and leading articles, and only then
 * searches, so the table has to hold names in just that form. The row it finds goes to NextDate,
 * which works out the year and the date.
 */
#include "lang/time/named_days.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/holidays.h"

namespace kesp::lang::time {
namespace {

using enum Weekday;

// Unused places in `more` are empty strings, so an empty name would match them.
struct Row {
  Holiday day;  // whose first name it has
  std::array<std::string_view, 6> more = {};
};

// The fields set tell how a day is reckoned. Month and day alone are a fixed date; a day without a
// month counts from Easter Sunday, so Good Friday is -2; with a weekday it is the first such
// weekday from that date on. Mother's Day, the second Sunday in May, starts from the 8th: in 2026
// that is a Friday, which gives the 10th. A name that began with one of kLeads could not be found.
constexpr Row kDays[] = {
    {{.name = "weihnachten", .month = 12, .day = 25},
     {"christmas", "christmas day", "xmas", "erster weihnachtstag", "1. weihnachtstag"}},
    {{.name = "zweiter weihnachtstag", .month = 12, .day = 26}, {"2. weihnachtstag", "boxing day"}},
    {{.name = "heiligabend", .month = 12, .day = 24}, {"heiliger abend", "christmas eve"}},
    {{.name = "silvester", .month = 12, .day = 31}, {"new year's eve", "new years eve"}},
    {{.name = "neujahr", .month = 1, .day = 1},
     {"new year", "new year's", "new years", "new year's day", "new years day"}},
    {{.name = "heilige drei könige", .month = 1, .day = 6}, {"heiligen drei könige", "dreikönigstag", "epiphany"}},
    {{.name = "valentinstag", .month = 2, .day = 14}, {"valentine's day", "valentines day"}},
    {{.name = "frauentag", .month = 3, .day = 8}, {"internationaler frauentag", "women's day", "womens day"}},
    {{.name = "tag der arbeit", .month = 5, .day = 1}, {"maifeiertag", "erster mai", "may day"}},
    {{.name = "independence day", .month = 7, .day = 4}, {"fourth of july", "4th of july"}},
    {{.name = "mariä himmelfahrt", .month = 8, .day = 15}, {"assumption day"}},
    {{.name = "weltkindertag", .month = 9, .day = 20}},
    {{.name = "tag der deutschen einheit", .month = 10, .day = 3}, {"german unity day"}},
    {{.name = "halloween", .month = 10, .day = 31}},
    {{.name = "reformationstag", .month = 10, .day = 31}, {"reformation day"}},
    {{.name = "allerheiligen", .month = 11, .day = 1}, {"all saints' day", "all saints day"}},

    {{.name = "karfreitag", .day = -2}, {"good friday"}},
    {{.name = "ostern", .day = 0}, {"ostersonntag", "easter", "easter sunday"}},
    {{.name = "ostermontag", .day = 1}, {"easter monday"}},
    {{.name = "christi himmelfahrt", .day = 39}, {"himmelfahrt", "vatertag", "ascension day"}},
    {{.name = "pfingsten", .day = 49}, {"pfingstsonntag", "pentecost", "whitsun"}},
    {{.name = "pfingstmontag", .day = 50}, {"whit monday"}},
    {{.name = "fronleichnam", .day = 60}, {"corpus christi"}},

    {{.name = "muttertag", .month = 5, .day = 8, .weekday = sunday}, {"mother's day", "mothers day"}},
    {{.name = "memorial day", .month = 5, .day = 25, .weekday = monday}},
    {{.name = "father's day", .month = 6, .day = 15, .weekday = sunday}, {"fathers day"}},
    {{.name = "labor day", .month = 9, .day = 1, .weekday = monday}},
    {{.name = "buß- und bettag", .month = 11, .day = 16, .weekday = wednesday}, {"buss- und bettag", "buß und bettag"}},
    {{.name = "thanksgiving", .month = 11, .day = 22, .weekday = thursday}, {"thanksgiving day"}},
};

constexpr std::string_view kEnds = " ?.!";
// Each is tried once and in this order, so "zu den" loses both words. The space at the end keeps
// longer words such as "derby" whole.
constexpr std::string_view kLeads[] = {"zum ", "zu ", "the ", "der ", "die ", "das ", "den "};
constexpr std::string_view kCurved = "’";

}  // namespace

std::optional<CivilDay> NamedDay(std::string_view phrase, const CivilDay& from) {
  std::string name = text::Lower(text::Trim(phrase));
  // The curved apostrophe takes several bytes in UTF-8 and the straight one a single byte.
  // Replacing the first is enough, as no name in the table has two.
  if (const size_t curved = name.find(kCurved); curved != name.npos) name.replace(curved, kCurved.size(), "'");
  while (!name.empty() && kEnds.contains(name.back())) name.pop_back();
  for (const std::string_view lead : kLeads) {
    if (name.starts_with(lead)) name.erase(0, lead.size());
  }
  // A phrase such as "?" has nothing left here and would otherwise match the unused place in the
  // first row, which is Christmas.
  if (name.empty()) return std::nullopt;
  const auto is_called = [&name](const Row& row) { return row.day.name == name || Contains(row.more, name); };
  const auto* const row = std::ranges::find_if(kDays, is_called);
  if (row == std::end(kDays)) return std::nullopt;
  return NextDate(row->day, from);
}

}  // namespace kesp::lang::time
