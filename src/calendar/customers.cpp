/*
 * Picks the appointments with customers out of a list of events. Among first puts all events to
 * the model in one numbered question; without a usable answer it searches the normalized text of
 * each event for the signs that the constructor has prepared. An event already marked as a
 * customer's counts in either case.
 */
#include "calendar/customers.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::calendar {
namespace {

// Counted in bytes after normalizing.
constexpr size_t kShortestName = 3;  // shorter ones stand in too many words and abbreviations

constexpr char kQuestion[] =
    "Which of these calendar events are appointments with customers or clients (external business contacts)? Reply "
    "only with a JSON array of their numbers, e.g. [1,3], or [] if none.\n";

// "1. Mon 09:00 Review @ Office (with Anna, Ben)".
std::string Line(size_t number, const core::Event& event) {
  // Begins with Monday, as cctz numbers its weekdays from there.
  constexpr const char* kDays[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};
  const CivilSecond start = event.start.Reading();
  std::string line =
      Format("{}. {} {:02}:{:02} {}", number, kDays[static_cast<int>(cctz::get_weekday(CivilDay(start)))], start.hour(),
             start.minute(), event.title);
  if (!event.location.empty()) line += " @ " + event.location;
  if (!event.attendees.empty()) line += Format(" (with {})", text::Join(event.attendees, ", "));
  // A line break in a title would otherwise look like a further entry of the numbered list.
  return text::OneLine(line) + "\n";
}

}  // namespace

Customers::Customers(Options options) : model_(std::move(options.model)) {
  if (options.keywords.empty()) options.keywords = {"kunde", "kundin", "customer", "client"};
  for (const std::string& keyword : options.keywords) {
    // The blank in front ties the keyword to the beginning of a word: " kunde" is in "
    // kundentermin " but not in " sekundentakt ". A keyword that normalizes to nothing is left
    // out, since a lone blank would match every event.
    if (const std::string word = people::Normalize(keyword); !word.empty()) signs_.push_back(" " + word);
  }
  for (const std::string& name : options.names) {
    const std::string words = people::Normalize(name);
    // Blanks on both sides ask for whole words: " zumbo " is not in " zumbomann ".
    if (words.size() >= kShortestName) signs_.push_back(Format(" {} ", words));
  }
}

std::vector<core::Event> Customers::Among(const Context& ctx, const std::vector<core::Event>& events) const {
  const std::vector<bool> asked = Asked(ctx, events);
  std::vector<core::Event> found;
  for (size_t i = 0; i < events.size(); ++i) {
    const core::Event& event = events[i];
    const bool is_marked = event.kind == "customer" || !event.customer.empty();
    // With events at hand, an empty answer means that the model gave none; otherwise it has one
    // entry per event, so the index fits.
    if (is_marked || (asked.empty() ? IsKnown(event) : asked[i])) found.push_back(event);
  }
  return found;
}

// What the model says of each event; nothing when it says nothing that can be used.
std::vector<bool> Customers::Asked(const Context& ctx, const std::vector<core::Event>& events) const {
  if (!model_ || events.empty()) return {};
  std::string question = kQuestion;
  for (size_t i = 0; i < events.size(); ++i) question += Line(i + 1, events[i]);
  const Result<json::Value> answer = model_(ctx, question);
  const json::Array* numbers = answer ? answer->List() : nullptr;
  if (numbers == nullptr) return {};

  std::vector<bool> is_customer(events.size());
  for (const json::Value& value : *numbers) {
    const int64_t* number = value.Int();
    // One entry that is no whole number discards the entire answer, and names and keywords decide.
    if (number == nullptr) return {};
    // Numbers start at 1, and those outside the list are passed over: of [2, 9, 0] for three
    // events only the second is marked.
    if (*number >= 1 && std::cmp_less_equal(*number, events.size())) is_customer[*number - 1] = true;
  }
  return is_customer;
}

bool Customers::IsKnown(const core::Event& event) const {
  const std::string said = Format("{} {} {}", event.title, event.location, text::Join(event.attendees, " "));
  // The outer blanks let the first and the last word match as well.
  const std::string words = Format(" {} ", people::Normalize(said));
  return std::ranges::any_of(signs_, [&words](const std::string& sign) { return words.contains(sign); });
}

}  // namespace kesp::calendar
