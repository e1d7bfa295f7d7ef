// What time it is, what day, and how long it is until a day or the next holidays.
#include <optional>
#include <vector>

#include "base/contains.h"
#include "base/json_fields.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// A public holiday, or the school holidays; days as in "2026-04-03".
struct Holiday {
  std::string name;
  // For a single day start and end are the same, which SchoolHolidays uses to choose its wording.
  std::string start;
  std::string end;
};
JSON_FIELDS(Holiday, Field("name", &Holiday::name), Field("start", &Holiday::start), Field("end", &Holiday::end))

constexpr std::string_view kHolidays[] = {"holiday_next", "holidays_next", "school_next", "holiday_on"};

// Answers one time question. Said looks at what_ and either hands over to the method for that sort
// of question or reads the clock, at home or in the zone that the params name.
class Calendar final : Grammar {
 public:
  Calendar(const Grammar& grammar, const core::Params& params)
      : Grammar(grammar), params_(params), what_(params.Text("what")) {}

  std::string Said() const {
    if (what_ == "days_until") return DaysUntil();
    if (what_ == "date_of") return DateOf();
    if (what_ == "day_of") return DayOf();
    if (Contains(kHolidays, what_)) return Holidays();
    // A missing or unreadable "now" falls back to the current time, so tests can pin the moment by
    // setting it.
    const Time asked = ParseRfc3339(params_.Text("now")).value_or(now());
    const Result<Zone> there = Zone::Load(params_.Text("zone"));
    // A zone that can't be loaded gets the answer for home, and the place is dropped with it:
    // naming the place next to the time at home would be wrong.
    if (!there) return Reading(asked.In(zone()).Reading(), "");
    const std::string place = params_.Text("place");
    return Reading(asked.In(*there).Reading(), place.empty() ? Say("Dort", "There") : Say("In {}", "In {}", place));
  }

 private:
  // What clocks and calendars show there; empty for here.
  std::string Reading(const CivilSecond& reading, const std::string& there) const {
    // Works on the reading, not on a point in time, because what clocks show elsewhere need not
    // exist at home on that day.
    if (what_ == "date") {
      const CivilDay day(reading);
      const std::string date = Say("{}, der {}", "{}, {}", DayName(cctz::get_weekday(day)), Date(day));
      return there.empty() ? Say("Heute ist {}.", "Today is {}.", date) : Say("{} ist {}.", "{} it's {}.", there, date);
    }
    // The German text takes hour and padded minute, as in "9:05 Uhr"; the English one skips both
    // and takes the third argument, as in "9:05 AM".
    const std::string clock = Say("{}:{:02} Uhr", "{2}", reading.hour(), reading.minute(), Clock(reading));
    return there.empty() ? Say("Es ist {}.", "It's {}.", clock) : Say("{} ist es {}.", "{} it's {}.", there, clock);
  }

  std::string DaysUntil() const {
    const std::string day = ToldBack(params_.Text("until"));
    const int64_t days = params_.Int("days");
    // Without a day to name there is no sentence, so nothing is said.
    if (day.empty()) return "";
    // "bis zum 24. Dezember" has no subject for the other sentences.
    const bool is_led = german() && (day.starts_with("zum ") || day.starts_with("zur ") || day.starts_with("zu "));
    // A led phrase can't start a sentence, so "zum 12. März" one day ahead becomes "Das ist
    // morgen." The last sentence below keeps the phrase, as "bis" goes well with it.
    const std::string subject = is_led ? "Das" : text::Capitalized(day);
    // Days count down to the day and are negative once it is over: -3 is told as "vor 3 Tagen".
    if (days < -1) return Say("{} war vor {} Tagen.", "{} was {} days ago.", subject, -days);
    if (days == -1) return Say("{} war gestern.", "{} was yesterday.", subject);
    if (days == 0) return Say("{} ist heute!", "{} is today!", subject);
    // German puts the day inside the sentence and keeps its spelling; English begins with it and
    // so takes the capitalized subject.
    if (days == 1) return is_led ? "Das ist morgen." : Say("Morgen ist {}.", "{1} is tomorrow.", day, subject);
    return Say("Noch {} Tage bis {}.", "There are {} days until {}.", days, day);
  }

  // "Ostern ist am Sonntag, 5. April, in 25 Tagen."
  std::string DateOf() const {
    const int64_t days = params_.Int("days");
    const std::optional<CivilDay> day = ParseDay(params_.Text("date"));
    // Today, tomorrow and past days have wordings of their own in DaysUntil, which also serves
    // when the date can't be read.
    if (days < 2 || !day) return DaysUntil();
    return Say("{} ist am {}, {}, in {} Tagen.", "{} is on {}, {}, in {} days.",
               text::Capitalized(ToldBack(params_.Text("until"))), DayName(cctz::get_weekday(*day)), Date(*day), days);
  }

  // "Der 24. Dezember ist ein Freitag.", "Am Freitag ist der 5. März.", "In drei Wochen ist Mittwoch, der 24. März."
  std::string DayOf() const {
    const std::string said = ToldBack(params_.Text("until"));
    const std::optional<CivilDay> day = ParseDay(params_.Text("date"));
    if (said.empty() || !day) return "";
    const std::string_view weekday = DayName(cctz::get_weekday(*day));
    const std::string date = Date(*day);
    const std::string subject = text::Capitalized(said);
    // What the user already said is not told back as news: "am Freitag" holds the weekday, so only
    // the date is added. Both sides are lowered first, so that capitals don't matter.
    if (text::Lower(said).contains(text::Lower(weekday))) return Say("{} ist der {}.", "That's {1}.", subject, date);
    if (text::Lower(said).contains(text::Lower(date))) {
      // Here the user named the date, so the weekday is the news. German builds its subject from
      // the date, English from the user's own words.
      return Say("Der {1} ist ein {2}.", "{0} is a {2}.", subject, date, weekday);
    }
    return Say("{} ist {}, der {}.", "That's {1}, {2}.", subject, weekday, date);
  }

  std::string Holidays() const {
    // Comes before the periods are read, or a missing region would sound as if there were no
    // holidays.
    if (params_.Text("missing") == "region") {
      return Say("Dafür muss ich wissen, wo du wohnst. Trag dein Bundesland als Region ein, zum Beispiel DE-HE.",
                 "I need to know your region for that. Set it, for example US-CA or DE-HE.");
    }
    const auto holidays = params_.List<Holiday>("periods");
    // These two go ahead of the check for an empty list because they have their own words for it.
    if (what_ == "school_next") return SchoolHolidays(holidays);
    if (what_ == "holiday_on") return HolidayOn(holidays);
    if (holidays.empty()) {
      return Say("Ich finde keinen Feiertag im nächsten Jahr.", "I can't find a public holiday in the next year.");
    }
    if (what_ == "holiday_next") {
      // The first entry is taken as the next one, so the periods must come with the earliest
      // first.
      const Holiday& next = holidays.front();
      return Say("Nächster Feiertag: {}{}.", "The next public holiday is {}{}.", Dated(next), Ahead(next));
    }
    std::vector<std::string> dated;
    for (const Holiday& holiday : holidays) dated.push_back(Dated(holiday));
    return Say("Die nächsten Feiertage: {}.", "The next public holidays: {}.", text::Join(dated, ", "));
  }

  // Whether there is one on the days that the user named.
  std::string HolidayOn(const std::vector<Holiday>& holidays) const {
    if (holidays.empty()) {
      const std::string said = ToldBack(params_.Text("until"));
      // In German a date needs its article, "der 1. November", while a name such as "Halloween"
      // stands alone. A leading digit tells them apart.
      const bool is_date = !said.empty() && '0' <= said.front() && said.front() <= '9';
      return Say("Nein, {}{} ist kein Feiertag.", "No, {1} isn't a public holiday.", is_date ? "der " : "", said);
    }
    const Holiday& holiday = holidays.front();
    const std::optional<CivilDay> date = ParseDay(holiday.start);
    // Day wants a point in time, so the date becomes midnight at home. A start that can't be
    // parsed is told as it is written.
    const std::string day = date ? Day(Time::At(CivilSecond(*date), zone())) : holiday.start;
    return Say("Ja, {} ist {}.", "Yes, {1} is {0}.", day, holiday.name);
  }

  std::string SchoolHolidays(const std::vector<Holiday>& holidays) const {
    if (holidays.empty()) {
      return Say("Ich finde keine passenden Schulferien im nächsten Jahr.",
                 "I can't find matching school holidays in the next year.");
    }
    const Holiday& next = holidays.front();
    // A range from a day to itself would sound odd, so a single day off is worded like a public
    // holiday.
    if (next.start == next.end) {
      return Say("Nächster Ferientag: {}{}.", "The next school holiday is {}{}.", Dated(next), Ahead(next));
    }
    const std::string end = Spoken(next.end);
    // Comparing the texts is enough, since days written as "2026-04-03" sort by date. On the first
    // day itself the holidays already count as running.
    if (next.start <= params_.Text("today")) {
      return Say("Gerade sind {}, noch bis {}.", "It's {} right now, until {}.", next.name, end);
    }
    return Say("{} sind vom {} bis {}{}.", "The next school holidays are {}, {} to {}{}.", next.name,
               Spoken(next.start), end, Ahead(next));
  }

  // "Karfreitag am Freitag, 3. April".
  std::string Dated(const Holiday& holiday) const {
    // If the start can't be parsed the weekday is left out, and Spoken gives the date back
    // unchanged.
    const std::optional<CivilDay> day = ParseDay(holiday.start);
    const std::string name = day ? Say("{}, ", "{}, ", DayName(cctz::get_weekday(*day))) : "";
    return Say("{} am {}{}", "{} on {}{}", holiday.name, name, Spoken(holiday.start));
  }

  std::string Spoken(const std::string& date) const {
    const std::optional<CivilDay> day = ParseDay(date);
    return day ? Date(*day) : date;
  }

  // ", in 10 Tagen"; empty when the holiday has begun.
  std::string Ahead(const Holiday& holiday) const {
    const std::optional<CivilDay> start = ParseDay(holiday.start);
    const std::optional<CivilDay> today = ParseDay(params_.Text("today"));
    if (!start || !today || *start < *today) return "";
    // The difference of civil days counts calendar days whatever the clocks do: from 2026-03-11 to
    // 2026-04-03 it is 23.
    const int64_t days = *start - *today;
    if (days == 0) return Say(", heute", ", today");
    return days == 1 ? Say(", morgen", ", tomorrow") : Say(", in {} Tagen", ", in {} days", days);
  }

  // Refers to the action's params, which must outlive the Calendar; TellTime uses it within a
  // single expression.
  const core::Params& params_;
  const std::string what_;
};

}  // namespace

std::string TellTime(const Grammar& grammar, const core::Action& action) {
  return Calendar(grammar, action.params).Said();
}

}  // namespace kesp::lang::speech
