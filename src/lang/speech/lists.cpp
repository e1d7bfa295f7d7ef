// Answers that are lists: open to-dos, what stands on a list, and appointments.
#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include "core/event.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// A to-do or what stands on a list: "Brot kaufen|2026-03-12" where it is due.
struct Entry {
  std::string title;
  std::string due;
};

// Items whose title is empty after ShortTitle are dropped here, before anything is counted, so
// totals and offsets refer to what is left. "Rad flicken|2026-03-11" gives that title and day;
// parts behind the second are ignored.
std::vector<Entry> Entries(std::span<const std::string> items) {
  std::vector<Entry> entries;
  for (const std::string& item : items) {
    const std::vector<std::string_view> parts = text::Split(item, "|");
    std::string title = ShortTitle(parts.front());
    if (!title.empty()) entries.push_back({std::move(title), parts.size() > 1 ? std::string(parts[1]) : ""});
  }
  return entries;
}

// What an earlier answer did not name; empty when there is nothing more.
std::string Further(const Grammar& grammar, std::span<const std::string> named) {
  // Led drops the whole sentence when the joined text is empty, so an offset at or beyond the end
  // of the list says nothing.
  return grammar.Led("Außerdem: {}.", "Also: {}.", text::Join(named, ", "));
}

class Open final : Grammar {
 public:
  // The base is built first, so speaker() and Name() can already be used for person_. The
  // parameters are kept by reference and must outlive this object.
  Open(const Grammar& grammar, const core::Params& params)
      : Grammar(grammar),
        params_(params),
        offset_(params.Int("offset")),
        entries_(Entries(params.Texts("items"))),
        person_(params.Text("person") == speaker() ? "" : Name(params.Text("person"))) {}

  std::string Todos() const {
    // German sorts by urgency, English keeps the order of the items. With nothing open, a topic
    // decides the answer before a person does.
    if (!entries_.empty()) return german() ? ByUrgency() : Listed();
    if (!params_.Text("topic").empty()) return Say("Dazu ist nichts offen.", "Nothing open about that.");
    return person_.empty() ? Say("Du hast nichts offen.", "Nothing open.")
                           : Say("{} hat nichts offen.", "{} has nothing open.", person_);
  }

  std::string Listed() const {
    if (entries_.empty()) return Say("Nichts offen.", "Nothing open.");
    std::vector<std::string> titles;
    for (const Entry& entry : entries_) titles.push_back(entry.title);
    const Excerpt part(titles, params_);
    const std::string named = text::Join(part.items, ", ");
    // German uses the bare total, "9: A, B, C.", where English has Count() in its place. The total
    // covers all entries, the titles just the excerpt.
    return Joined(
        {offset_ != 0 ? Further(*this, part.items) : Say("{}: {}.", "{2}: {1}.", titles.size(), named, Count()),
         part.has_more ? Say("Mehr?", "Want more?") : ""});
  }

 private:
  // "Du hast 3 offene To-dos"; "You have 3 open items".
  std::string Count() const {
    const size_t count = entries_.size();
    const std::string what =
        count == 1 ? Say("ein offenes To-do", "one open item") : Say("{} offene To-dos", "{} open items", count);
    return person_.empty() ? Say("Du hast {}", "You have {}", what) : Say("{} hat {}", "{} has {}", person_, what);
  }

  // The German answer begins with what is overdue, but leaves room for what comes next.
  std::string ByUrgency() const {
    // The day is taken in the listener's zone and compared as text, which works because year,
    // month and day stand in that order with leading zeros.
    const std::string today = ToText(CivilDay(now().In(zone()).Reading()));
    std::vector<std::string> titles;
    ptrdiff_t overdue = 0;
    for (const auto& [title, due] : entries_) {
      const bool is_overdue = !due.empty() && due < today;
      // An overdue title goes behind the overdue ones already found, any other to the end, so both
      // groups keep the order of the list.
      titles.insert(is_overdue ? titles.begin() + overdue++ : titles.end(),
                    Format("„{}“{}", title, due == today ? " (heute)" : ""));
    }
    // The size of the first excerpt, whatever the offset: the order must come out the same when
    // the user hears more, or titles would be repeated or skipped.
    const auto named = static_cast<ptrdiff_t>(core::ListChunk(0, titles.size()));
    // With 6 titles, 5 of them overdue, and 3 to name, next is min(1, 3 - 2) = 1 and late is 2.
    // With 5 titles, all overdue, next is min(0, 1) = 0, so late takes all 3 places.
    const ptrdiff_t next = std::min(std::ssize(titles) - overdue, named - std::min<ptrdiff_t>(overdue, 2));
    const ptrdiff_t late = named - next;
    // Those that are named at first stand before those that follow when the user wants to hear more.
    std::rotate(titles.begin() + late, titles.begin() + overdue, titles.begin() + overdue + next);

    // In the first of these cases A B C D E F has become A B F C D E, so offset 3 goes on with C.
    const Excerpt part(titles, params_);
    const std::string more = part.has_more ? "Soll ich weiterlesen?" : "";
    // This must return before `late` is used below: it counts within the first excerpt and may
    // exceed the size of a later one.
    if (offset_ != 0) return Joined({Further(*this, part.items), more});
    // When all overdue titles are named their number is not needed; otherwise the total is told,
    // as in "5 sind überfällig, zum Beispiel".
    const std::string which = late == overdue ? "Überfällig:" : Format("{} sind überfällig, zum Beispiel", overdue);
    return Joined({Count() + ".", late > 0 ? Format("{} {}.", which, And(part.items.first(late))) : "",
                   next > 0 ? Format("Als Nächstes: {}.", And(part.items.subspan(late))) : "", more});
  }

  const core::Params& params_;
  const int64_t offset_;
  const std::vector<Entry> entries_;
  const std::string person_;  // whose to-dos they are; empty for those of the user
};

class Appointments final : Grammar {
 public:
  // several_ is built from one_, which therefore has to be declared before it: "Termin" becomes
  // "Termine".
  Appointments(const Grammar& grammar, const core::Params& params)
      : Grammar(grammar),
        params_(params),
        is_next_(params.Flag("next")),
        one_(params.Text("filter") == "customer" ? Say("Kundentermin", "customer appointment")
                                                 : Say("Termin", "appointment")),
        several_(Say("{}e", "{}s", one_)),
        when_(params.Text("when").empty() ? Say("heute", "today") : ToldBack(params.Text("when"))),
        events_(params.List<core::Event>("events")) {}

  std::string Said() const {
    if (events_.empty()) {
      return is_next_ ? Say("Du hast keine anstehenden {}.", "You have no upcoming {}.", several_)
                      : Say("{2} hast du keine {0}.", "You have no {} {}.", several_, when_, text::Capitalized(when_));
    }
    const int64_t offset = params_.Int("offset");
    const Excerpt part(events_, params_);
    // Without a day the hours would be ambiguous when the appointments may fall on different
    // dates.
    const bool has_days = is_next_ || IsOverDays(params_);
    std::vector<std::string> named;
    for (const core::Event& event : part.items) named.push_back(Named(event, has_days));
    return Joined({offset != 0 ? Further(*this, named) : Format("{}: {}.", Heading(), text::Join(named, ", ")),
                   part.has_more ? Say("Soll ich weiterlesen?", "Want me to keep going?") : ""});
  }

 private:
  std::string Heading() const {
    if (is_next_) return Say("Deine nächsten {}", "Your next {}", several_);
    const size_t count = events_.size();
    // The count is of all events, even when the excerpt names fewer.
    return Say("{} hast du {}", "{}, you have {}", text::Capitalized(when_),
               count == 1 ? Say("einen {}", "one {}", one_) : Say("{} {}", "{} {}", count, several_));
  }

  std::string Named(const core::Event& event, bool has_day) const {
    // Joined leaves out the empty parts, so an all-day event has no hour: "morgen Ausflug".
    return Joined({has_day ? Day(event.start) : "", event.all_day ? "" : Clock(event.start),
                   event.title.empty() ? Say("ohne Titel", "untitled") : event.title});
  }

  const core::Params& params_;
  const bool is_next_;  // the next ones were asked for, not those of a day
  const std::string one_;
  const std::string several_;
  const std::string when_;
  const std::vector<core::Event> events_;
};

}  // namespace

std::string TellTodos(const Grammar& grammar, const core::Action& action) {
  return Open(grammar, action.params).Todos();
}

std::string TellCalendar(const Grammar& grammar, const core::Action& action) {
  const core::Params& params = action.params;
  // What counts is whether "events" is there, not whether it holds anything: an empty list still
  // gets the answer about appointments.
  return params.Has("events") ? Appointments(grammar, params).Said() : Open(grammar, params).Listed();
}

}  // namespace kesp::lang::speech
