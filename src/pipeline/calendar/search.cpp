#include "pipeline/calendar/search.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "calendar/listing.h"
#include "people/phonetic.h"

namespace kesp::pipeline {
namespace {

using core::Window;
using namespace std::chrono_literals;

Window Days(const Time& first, int count) {
  const CivilDay day(first.Reading());
  return {.from = Time::At(CivilSecond(day), first.zone()), .to = Time::At(CivilSecond(day + count), first.zone())};
}

// An event as it was named, with its time apart.
struct Named {
  std::string words;
  std::string when;
  std::optional<Window> window;
};

// "Das morgige Meeting", "tomorrow's meeting" with the day as a word of its own.
std::string WithPlainDays(std::string_view said, const core::TimeResolver& times, const Time& now) {
  constexpr std::pair<std::string_view, std::string_view> kDays[] = {{"heutige", "heute"}, {"morgige", "morgen"}};
  constexpr std::string_view kOwners[] = {"'s", "’s"};
  const auto plain = [&](std::string_view word) {
    const std::string lower = text::Lower(word);
    for (const auto& [adjective, day] : kDays) {
      if (lower.starts_with(adjective)) return day;
    }
    for (const std::string_view ending : kOwners) {
      const std::string_view owner = word.substr(0, word.size() - std::min(word.size(), ending.size()));
      if (word.ends_with(ending) && times.WindowOf(owner, now)) return owner;
    }
    return word;
  };
  std::vector<std::string> words;
  for (const std::string_view word : text::Words(said)) words.emplace_back(plain(word));
  return text::Join(words, " ");
}

// Takes the hour out of the words of "das 10-Uhr-Meeting", beside what is known of the day.
void ReadHour(const core::TimeResolver& times, const Time& now, Named& named) {
  std::string spaced = named.words;
  std::ranges::replace(spaced, '-', ' ');
  std::vector<std::string_view> words = text::Words(spaced);
  for (auto word = words.begin(); word != words.end() && word + 1 != words.end(); ++word) {
    if (word->front() < '0' || word->front() > '9') continue;
    std::string when = Format("{}{}{} {}", named.when, named.when.empty() ? "" : " ", word[0], word[1]);
    const std::optional<Window> window = times.WindowOf(when, now);
    if (!window || !window->clock) continue;
    words.erase(word, word + 2);
    named = {text::Join(std::vector<std::string>(words.begin(), words.end()), " "), std::move(when), window};
    return;
  }
}

Named Read(const Command& command, const Time& now) {
  const core::TimeResolver& times = *command.language.times;
  Named named = {.words = WithPlainDays(command.Said("event"), times, now)};
  for (int part = 0; part < 2; ++part) {  // "das morgige Meeting um 9" has two
    auto found = times.Extract(named.words, now, core::TimeKind::kDeadline);
    if (!found) break;
    std::string when = text::OneLine(Format("{} {}", found->phrase, named.when));
    const std::optional<Window> window = times.WindowOf(when, now);
    if (window) named = {std::move(found->rest), std::move(when), window};
  }
  if (!named.window || !named.window->clock) ReadHour(times, now, named);
  if (const auto day = ParseDay(command.Said("event_day")); day && !named.window) {  // of the one spoken of before
    named.window = Days(Time::At(CivilSecond(*day), command.language.zone), 1);
  }
  if (named.window || command.intent.capability == "event.move") return named;  // whose time is the new one
  named.when = command.Said("time");
  if (!named.when.empty()) named.window = times.WindowOf(named.when, now);
  if (!named.window) named.when.clear();
  return named;
}

// "Das Meeting mit Anna" is above all what is called so, whatever else Anna comes to. A single word may be any of them.
void KeepCalledSo(std::string_view said, std::vector<Match>& matches) {
  const std::string words = Format(" {} ", people::Normalize(said));
  const auto is_called_so = [&words](const Match& match) {
    const std::string title = people::Normalize(match.event.title);
    return title.contains(' ') && words.contains(Format(" {} ", title));
  };
  if (std::ranges::any_of(matches, is_called_so)) std::erase_if(matches, std::not_fn(is_called_so));
}

// Leaves what begins in the hour that was said, or else twelve hours from it: "um 8" is also in the evening. Where
// neither does, a name may still be right.
void KeepHour(const Time& hour, bool is_named, std::vector<Match>& matches) {
  for (const Duration half : {0h, 12h, -12h}) {
    const Time from = hour + half;
    const auto begins_then = [&from](const Match& match) {
      return !match.event.all_day && match.event.start >= from && match.event.start < from + 1h;
    };
    if (std::ranges::none_of(matches, begins_then)) continue;
    std::erase_if(matches, std::not_fn(begins_then));
    return;
  }
  if (!is_named) matches.clear();
}

// "Das nächste Teammeeting" is the first that is still to begin.
void KeepNext(std::string_view said, const Time& now, std::vector<Match>& matches) {
  constexpr std::string_view kNext[] = {"nächste", "nächsten", "nächster", "nächstes", "next"};
  const bool means_next =
      std::ranges::any_of(text::Words(said), [&](std::string_view word) { return Contains(kNext, text::Lower(word)); });
  if (!means_next) return;
  std::erase_if(matches, [&now](const Match& match) { return match.event.start < now; });
  matches = Likeliest(std::move(matches));
  const auto next = std::ranges::min_element(matches, {}, [](const Match& match) { return match.event.start; });
  if (next != matches.end()) matches = {*next};
}

// The events of the window that the command may mean, the best first.
Result<std::vector<Match>> Fitting(Command& command, capability::EventQuerier& calendar, const Named& named,
                                   const Window& window) {
  const std::vector<core::Event> events = TRY(List(command, calendar, window));
  std::vector<Match> matches;
  if (const std::string chosen = command.Said("event_id"); !chosen.empty()) {
    const auto event = std::ranges::find(events, chosen, IdentityOf);
    if (event != events.end()) matches.push_back({.event = *event, .score = 1});
    return matches;
  }
  const calendar::Query query(named.words, command.language.speech->Words("calendar:generic"));
  command.action.params.Set("query", query.text());
  for (const calendar::Candidate& found : calendar::Find(query, events)) {
    matches.push_back({.event = events[found.index], .score = found.score});
  }
  KeepCalledSo(named.words, matches);
  if (named.window && named.window->clock) KeepHour(named.window->from, !query.text().empty(), matches);
  KeepNext(named.words, command.request().recorded_at, matches);
  return matches;
}

}  // namespace

std::string IdentityOf(const core::Event& event) { return event.id.empty() ? calendar::KeyOf(event) : event.id; }

Result<std::vector<core::Event>> List(Command& command, capability::EventQuerier& calendar, const Window& window) {
  const core::Params span = {{"from", Rfc3339(window.from.WholeSeconds())}, {"to", Rfc3339(window.to.WholeSeconds())}};
  for (const auto& [name, value] : span.values()) command.action.params.Set(name, value);
  return calendar.QueryEvents(command.ctx, {.capability = "query.calendar", .params = span});
}

Result<std::vector<Match>> Search(Command& command, capability::EventQuerier& calendar, int days) {
  const Time now = command.request().recorded_at.In(command.language.zone);
  Named named = Read(command, now);
  core::Params& params = command.action.params;
  params.Set("search_days", days);
  if (!named.when.empty()) params.Set("when", named.when);
  if (!named.window) {
    constexpr int kYear = 365;
    std::vector<Match> matches = TRY(Fitting(command, calendar, named, Days(now, days)));
    if (!matches.empty() || days >= kYear) return matches;
    params.Set("search_days", kYear);
    return Fitting(command, calendar, named, Days(now, kYear));  // "Wann ist der Urlaub?"
  }
  if (!named.window->clock) return Fitting(command, calendar, named, *named.window);
  const Window day = Days(named.window->from, 1);
  std::vector<Match> matches = TRY(Fitting(command, calendar, named, day));
  if (!matches.empty()) return matches;
  // Where no day was said, the hour comes again on the next one.
  named.window = command.language.times->WindowOf(named.when, day.to - 1min);
  if (!named.window || named.window->from < day.to) return matches;
  return Fitting(command, calendar, named, Days(named.window->from, 1));
}

std::vector<Match> Likeliest(std::vector<Match> matches) {
  constexpr double kClose = 0.1;
  const double best = matches.empty() ? 0 : matches.front().score;
  std::erase_if(matches, [best](const Match& match) { return best - match.score >= kClose; });
  return matches;
}

}  // namespace kesp::pipeline
