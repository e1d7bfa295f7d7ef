/*
 * Words the pieces that sentences are built from, in German or English: days, hours, durations,
 * repetitions, lists and names. A time is brought into the user's zone and compared with the
 * present given to the Grammar, which yields phrases such as "morgen um 15 Uhr". When reads a
 * request's time and hands any rule to Repeated, which tries weekdays, then days of the month,
 * then the plain unit. Phrases for days carry their preposition; Bare and To adapt it to other
 * sentences. An empty text stands for nothing to say, and callers build on that.
 */
#include "lang/speech/grammar.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <set>
#include <utility>

#include "clock/item.h"
#include "facts/number.h"

namespace kesp::lang::speech {
namespace {

// Indexed by the value of cctz's weekday, which counts from Monday as 0, so the order must stay.
constexpr std::array<std::pair<std::string_view, std::string_view>, 7> kDays = {{
    {"Montag", "Monday"},
    {"Dienstag", "Tuesday"},
    {"Mittwoch", "Wednesday"},
    {"Donnerstag", "Thursday"},
    {"Freitag", "Friday"},
    {"Samstag", "Saturday"},
    {"Sonntag", "Sunday"},
}};

constexpr std::array<std::pair<std::string_view, std::string_view>, 12> kMonths = {{
    {"Januar", "January"},
    {"Februar", "February"},
    {"März", "March"},
    {"April", "April"},
    {"Mai", "May"},
    {"Juni", "June"},
    {"Juli", "July"},
    {"August", "August"},
    {"September", "September"},
    {"Oktober", "October"},
    {"November", "November"},
    {"Dezember", "December"},
}};

// Whose something is: as the user says it, and as it is told back.
constexpr std::pair<std::string_view, std::string_view> kOwners[] = {
    {"mein", "dein"},     {"meine", "deine"},   {"meinem", "deinem"}, {"meinen", "deinen"},
    {"meiner", "deiner"}, {"my", "your"},       {"our", "your"},      {"unser", "euer"},
    {"unsere", "eure"},   {"unserem", "eurem"}, {"unseren", "euren"}, {"unserer", "eurer"},
};

// How often something is repeated, by the unit of its rule.
constexpr Phrase kEvery[] = {
    {"DAILY", "jeden Tag", "every day"},       {"HOURLY", "jede Stunde", "every hour"},
    {"MONTHLY", "jeden Monat", "every month"}, {"WEEKLY", "jede Woche", "every week"},
    {"YEARLY", "jedes Jahr", "every year"},
};
// Plurals for rules with an INTERVAL, as in "alle 2 Wochen"; kEvery serves those without one. A
// unit has to be in both tables.
constexpr Phrase kUnits[] = {
    {"DAILY", "Tage", "days"},     {"HOURLY", "Stunden", "hours"}, {"MONTHLY", "Monate", "months"},
    {"WEEKLY", "Wochen", "weeks"}, {"YEARLY", "Jahre", "years"},
};

constexpr Phrase kScopes[] = {
    {"new", "neue", "new"},
    {"unread", "ungelesene", "unread"},
};

}  // namespace

Grammar::Grammar(const Language& language, const Settings& settings, const Time& now, std::string_view speaker)
    : language_(language), settings_(settings), now_(now), speaker_(speaker) {}

// The user's own zone comes first, then the home zone of the language; if that cannot be loaded, a
// default Zone stands in.
Zone Grammar::zone() const {
  return settings_.zone ? *settings_.zone : Zone::Load(language_.home_zone).value_or(Zone());
}

std::string Grammar::QuotedSentence(const std::string& text) const {
  if (text.empty()) return "";
  // The ellipsis needs ends_with because it takes several bytes in UTF-8 and back() sees only one.
  // A text without an end mark gets its stop behind the closing quote.
  const bool has_mark = std::string_view(".!?").contains(text.back()) || text.ends_with("…");
  return Say("„{}“{}", "“{}”{}", text, std::string(has_mark ? "" : "."));
}

std::string Grammar::Find(std::span<const Phrase> table, std::string_view kind) const {
  const auto row = std::ranges::find(table, kind, &Phrase::kind);
  return row == table.end() ? "" : std::string(german() ? row->german : row->english);
}

std::string Grammar::Name(std::string_view person) const {
  const std::string known = settings_.person ? settings_.person(person) : "";
  return known.empty() ? text::Capitalized(person) : known;
}

std::string Grammar::Day(const Time& time) const {
  constexpr int64_t kHalfYear = 183;
  const CivilDay day(time.In(zone()).Reading());
  // Counts calendar days, not hours, with both dates read in the same zone: at 23:30 an event at
  // 0:30 is one day ahead and thus "morgen".
  const int64_t ahead = day - CivilDay(now_.In(zone()).Reading());
  if (ahead == 0) return Say("heute", "today");
  if (ahead == 1) return Say("morgen", "tomorrow");
  if (ahead == 2 && german()) return "übermorgen";
  // Ends at 6 because 7 days ahead is today's weekday again. A past day fails this test and is
  // told by its date.
  if (2 <= ahead && ahead <= 6) return Say("am {}", "on {}", DayName(cctz::get_weekday(day)));
  // The year is told only if it differs and the day is more than 183 days away: in December,
  // January 3 is clear without it.
  const bool is_far = day.year() != CivilDay(now_.In(zone()).Reading()).year() && std::abs(ahead) > kHalfYear;
  return is_far ? Say("am {} {}", "on {}, {}", Date(day), day.year()) : Say("am {}", "on {}", Date(day));
}

std::string Grammar::Clock(const Time& time) const { return Clock(time.In(zone()).Reading()); }

std::string Grammar::Clock(const CivilSecond& reading) const {
  const int hour = reading.hour();
  const int minute = reading.minute();
  if (german()) return minute == 0 ? Format("{} Uhr", hour) : Format("{} Uhr {}", hour, minute);
  // Hours 0 and 12 both read 12, as AM and PM; 15 becomes 3 PM.
  const int twelve = hour % 12 == 0 ? 12 : hour % 12;
  const char* const half = hour < 12 ? "AM" : "PM";
  return minute == 0 ? Format("{} {}", twelve, half) : Format("{}:{:02} {}", twelve, minute, half);
}

std::string Grammar::Moment(const Time& time) const { return Say("{} um {}", "{} at {}", Day(time), Clock(time)); }

std::string Grammar::Date(const CivilDay& day) const {
  return Say("{}. {}", "{1} {0}", day.day(), MonthName(day.month()));
}

std::string Grammar::Bare(std::string_view when) const {
  const std::string_view led = german() ? "am " : "on ";
  return std::string(when.starts_with(led) ? when.substr(led.size()) : when);
}

std::string Grammar::To(std::string_view when) const {
  const std::string bare = Bare(when);
  // A date starts with its number and needs the article: "am 3. April" gives "den 3. April", but
  // "am Montag" just "Montag". front() requires that the text is not empty.
  const bool is_date = german() && !bare.empty() && '0' <= bare.front() && bare.front() <= '9';
  return is_date ? "den " + bare : bare;
}

std::string Grammar::Since(int64_t minutes) const {
  if (minutes <= 0) return Say("seit gerade eben", "for a moment");
  if (minutes == 1) return Say("seit einer Minute", "for a minute");
  if (minutes < 60) return Say("seit {} Minuten", "for {} minutes", minutes);
  if (minutes < 120) return Say("seit einer Stunde", "for an hour");
  constexpr int64_t kDay = int64_t{24} * 60;
  // Hours last until two full days, so 47 hours stay hours and the count of days starts at 2. The
  // divisions round down: 150 minutes are "2 Stunden".
  if (minutes < 2 * kDay) return Say("seit {} Stunden", "for {} hours", minutes / 60);
  return Say("seit {} Tagen", "for {} days", minutes / kDay);
}

// A start with an hour wins over a bare date; with neither readable the result is empty. The date
// becomes midnight in the user's zone, so that Day, which reads it in that zone, finds the same
// date.
std::string Grammar::When(const core::Action& action) const {
  const json::Value& time = action.params.values()["time"];
  const std::string& rrule = time["rrule"].TextOrEmpty();
  if (const Result<Time> start = ParseRfc3339(time["start"].TextOrEmpty())) {
    return Repeated(rrule, *start, true, Moment(*start));
  }
  const std::optional<CivilDay> date = ParseDay(time["date"].TextOrEmpty());
  if (!date) return "";
  const Time first = Time::At(CivilSecond(*date), zone());
  const std::string day = Day(first);
  if (!rrule.empty()) return Repeated(rrule, first, false, day);
  return action.capability == "todo.create" ? Say("bis {}", "due {}", Bare(day)) : day;
}

std::string Grammar::OnDays(std::string_view rrule, const Time& first) const {
  std::optional<std::set<Weekday>> days = clock::Weekdays(rrule);
  if (!days) return "";
  // With no weekdays given, that of the first time is used. The set keeps its days in order from
  // Monday, which gives lists like "montags und freitags".
  if (days->empty()) days->insert(cctz::get_weekday(CivilDay(first.In(zone()).Reading())));
  const auto weekend = days->count(Weekday::saturday) + days->count(Weekday::sunday);
  if (days->size() == 7) return Say("täglich", "every day");
  if (days->size() == 5 && weekend == 0) return Say("werktags", "on weekdays");
  if (days->size() == 2 && weekend == 2) return Say("am Wochenende", "on weekends");
  std::vector<std::string> names;
  for (const Weekday day : *days) names.push_back(Say("{0}s", "{1}s", text::Lower(DayName(day)), DayName(day)));
  return Say("{}", "on {}", And(names));
}

std::string Grammar::Repeated(std::string_view rrule, const Time& first, bool has_hour, const std::string& once) const {
  std::map<std::string_view, std::string_view> rule;
  std::vector<std::string> endless;  // all but how often or until when
  for (const std::string_view part : text::Split(rrule, ";")) {
    const std::string_view name = part.substr(0, part.find('='));
    // A part without '=' is all name; the minimum keeps substr from throwing when the value would
    // start past the end.
    rule[name] = part.substr(std::min(name.size() + 1, part.size()));
    if (name != "COUNT" && name != "UNTIL") endless.emplace_back(part);
  }
  // COUNT and UNTIL are held back from the weekday reading and told at the end, as ", 10-mal" or
  // ", bis 31. Mai". A name missing from the map yields an empty view, so absent parts add
  // nothing.
  std::string days = OnDays(text::Join(endless, ";"), first);
  if (days.empty()) days = OnDates(rule["BYMONTHDAY"], rule["INTERVAL"]);
  const std::string end = Led(", {}-mal", ", {} times", std::string(rule["COUNT"])) + Until(rule["UNTIL"]);
  if (!days.empty()) return (has_hour ? Say("{} um {}", "{} at {}", days, Clock(first)) : days) + end;
  const std::string every = Find(kEvery, rule["FREQ"]);
  if (every.empty()) return once;
  const std::string_view interval = rule["INTERVAL"];
  if (interval.empty()) return Say("{} und dann {}", "{} and then {}", once, every) + end;
  return Say("{} und dann alle {} {}", "{} and then every {} {}", once, interval, Find(kUnits, rule["FREQ"])) + end;
}

// "1,15" is "am 1. und 15. jeden Monat". A single date is told with the first time.
std::string Grammar::OnDates(std::string_view dates, std::string_view interval) const {
  // Two-digit dates with a leading 1 take "th", so 11 to 13 do not follow 1 to 3; 21 takes "st".
  // back() needs a character, which is why the loop skips empty dates.
  const auto ending = [](std::string_view date) {
    if (date.size() > 1 && date.front() == '1') return "th";
    return date.back() == '1' ? "st" : date.back() == '2' ? "nd" : date.back() == '3' ? "rd" : "th";
  };
  std::vector<std::string> named;
  for (const std::string_view date : text::Split(dates, ",")) {
    if (!date.empty()) named.push_back(Say("{}.", "{}{}", date, ending(date)));
  }
  if (named.size() < 2) return "";
  return interval.empty() ? Say("am {} jeden Monat", "on the {} of every month", And(named))
                          : Say("am {} alle {} Monate", "on the {} every {} months", And(named), interval);
}

// "20260531T215959Z" is ", bis 31. Mai".
std::string Grammar::Until(std::string_view stamp) const {
  // Only the full form in UTC is told; its fixed length makes the offsets below valid. In a zone
  // two hours ahead, 21:59:59 UTC is the last second of May 31, so the day comes out right.
  if (stamp.size() != 16) return "";
  const auto part = [stamp](size_t start, size_t size) { return stamp.substr(start, size); };
  const Result<Time> last = ParseRfc3339(
      Format("{}-{}-{}T{}:{}:{}Z", part(0, 4), part(4, 2), part(6, 2), part(9, 2), part(11, 2), part(13, 2)));
  return last ? Say(", bis {}", ", until {}", Bare(Day(*last))) : "";
}

std::string_view Grammar::DayName(Weekday day) const {
  const auto& [german_name, english_name] = kDays.at(static_cast<size_t>(day));
  return german() ? german_name : english_name;
}

std::string_view Grammar::MonthName(int month) const {
  const auto& [german_name, english_name] = kMonths.at(static_cast<size_t>(month - 1));
  return german() ? german_name : english_name;
}

std::string Grammar::Number(double number) const { return facts::SpokenNumber(number, german() ? ',' : '.'); }

std::string Grammar::Scope(std::string_view scope) const { return Find(kScopes, scope); }

std::string Grammar::Channel(std::string_view channel) const {
  if (channel == "sms") return "SMS";
  if (channel == "whatsapp") return "WhatsApp";
  if (channel == "mail") return Say("Mail", "email");
  return text::Capitalized(channel);
}

std::string Grammar::And(std::span<const std::string> parts) const { return Listed(parts, Say(" und ", " and ")); }

std::string Grammar::Or(std::span<const std::string> parts) const { return Listed(parts, Say(" oder ", " or ")); }

std::string Grammar::Listed(std::span<const std::string> parts, std::string_view last) const {
  // Fewer than two parts are settled first, since size() - 1 would wrap around for an empty list.
  // Three parts give "Eva, Max und Ida".
  if (parts.size() < 2) return parts.empty() ? "" : parts.front();
  return text::Join(parts.first(parts.size() - 1), ", ") + std::string(last) + parts.back();
}

std::string AgentName(const core::Action& action) {
  for (const std::string_view key : {"agent", "via"}) {
    if (const std::string name = action.params.Text(key); !name.empty()) return text::Capitalized(name);
  }
  return "Zededa";
}

std::string ToldBack(std::string_view said) {
  std::string told;
  for (std::string_view word : text::Words(said)) {
    const std::string lower = text::Lower(word);
    // Compares with the word as it was said, not with its replacement, so a word changes at most
    // once: "in meinem Kalender" becomes "in deinem Kalender". The table holds both languages,
    // whichever is spoken.
    for (const auto& [owner, listener] : kOwners) {
      if (lower == owner) word = listener;
    }
    told = Joined({told, word});
  }
  return told;
}

bool IsOverDays(const core::Params& params) {
  const Result<Time> from = ParseRfc3339(params.Text("from"));
  const Result<Time> to = ParseRfc3339(params.Text("to"));
  return from && to && *to - *from > std::chrono::hours(26);  // a day has 25 when clocks are set back
}

std::string Joined(std::initializer_list<std::string_view> parts) {
  std::string joined;
  for (const std::string_view part : parts) {
    // An empty part adds neither text nor space, so callers can pass "" for what does not apply.
    if (!part.empty() && !joined.empty()) joined += ' ';
    joined += part;
  }
  return joined;
}

std::string_view WithoutStop(std::string_view sentence) { return text::TrimEnd(sentence, " .!?"); }

std::string ShortTitle(std::string_view title) {
  constexpr size_t kWords = 8;
  // The search starts at 1 so that a title beginning with a bracket is not cut down to nothing.
  if (const size_t bracket = title.find_first_of("([", 1); bracket != std::string_view::npos) {
    title = title.substr(0, bracket);
  }
  std::string shortened;
  size_t count = 0;
  for (const std::string_view word : text::Words(title)) {
    if (count++ == kWords) break;
    if (!shortened.empty()) shortened += ' ';
    shortened += word;
  }
  // If only separators are left, or nothing at all, find_last_not_of gives npos; adding 1 wraps it
  // to 0, and everything is erased.
  shortened.erase(shortened.find_last_not_of(" ,;:-") + 1);
  return shortened;
}

}  // namespace kesp::lang::speech
