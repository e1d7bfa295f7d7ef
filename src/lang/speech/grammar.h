// How a sentence is put together: in one language, at one moment, for one listener. Every sentence stands where it is
// decided, German first:
//
//   class Messages final : Grammar {  // in the unnamed namespace of a domain's file
//     std::string Sent() const {
//       const std::string who = Name(action.params.Text("person"));
//       return Say("Nachricht an {}{} geschickt.", "Message to {}{} sent.", who, Led(" über {}", " on {}", route));
//     }
//
// A language may leave a value out, or take them in another order: "{1} … {0}".
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "base/time.h"
#include "core/action.h"
#include "core/list.h"
#include "lang/speech/language.h"

namespace kesp::lang::speech {

// What the user's own capture settings add to a language.
struct Custom {
  WordMap words;                                          // behind those of the language
  std::map<std::string, std::string, std::less<>> noted;  // by the id of a capture kind: what is said when it is kept
  std::map<std::string, bool, std::less<>> due;           // whether that sentence names the day by which it is due

  bool operator==(const Custom&) const = default;
};

struct Settings {
  std::optional<Zone> zone;                                // in which times are spoken
  std::function<std::string(std::string_view id)> person;  // the name of one of the directory; empty for nobody
  Custom custom;
  Now now = SystemNow;  // for cards that tell no time of their own
};

// A row of a fixed table: what is said of one kind of failure, state or thing.
struct Phrase {
  std::string_view kind;
  std::string_view german;
  std::string_view english;
};

// What is read out at once of a long list, from the parameter "offset" on. Where there is more, the user is asked
// whether to go on, unless the action is "closed": nobody can answer, or another question comes first.
template <class T>
struct Excerpt {
  Excerpt(const std::vector<T>& list, const core::Params& params) {
    const size_t start = std::min(static_cast<size_t>(params.Int("offset")), list.size());
    items = std::span(list).subspan(start, core::ListChunk(start, list.size()));
    has_more = start + items.size() < list.size() && !params.Flag("closed");
  }

  std::span<const T> items;  // of the list
  bool has_more;
};

// Copies are cheap; `language` and `settings` outlive them. Nothing here changes, and nothing fails: what is missing
// leaves its words out.
class Grammar {
 public:
  // `speaker` is the id of the person who is answered; empty when nobody is known.
  Grammar(const Language& language, const Settings& settings, const Time& now, std::string_view speaker = {});

  // One sentence in this language. What is a template here is checked when compiled.
  template <class... V>
  std::string Say(Pattern<const V&...> german, Pattern<const V&...> english, const V&... values) const {
    return Format(this->german() ? german : english, values...);
  }

  // A part of a sentence that is left out when its value is empty: Led(", Betreff „{}“", ", subject “{}”", subject).
  std::string Led(Pattern<const std::string&> german, Pattern<const std::string&> english,
                  const std::string& value) const {
    return value.empty() ? "" : Say(german, english, value);
  }

  // What a fixed table says of `kind`; empty when it has no such row.
  std::string Find(std::span<const Phrase> table, std::string_view kind) const;

  // A text at the end of a sentence, which needs no full stop behind a mark of its own: „Bin da“. „Bist du da?“
  std::string QuotedSentence(const std::string& text) const;

  // For what differs by more than words.
  bool german() const { return language_.german; }

  const Time& now() const { return now_; }
  const std::string& speaker() const { return speaker_; }
  const Custom& custom() const { return settings_.custom; }
  Zone zone() const;

  // A person of the directory by id; anybody else as said, with a capital letter.
  std::string Name(std::string_view person) const;

  std::string Day(const Time& time) const;    // "heute", "am Freitag", "am 5. März"; "today", "on Friday", "on March 5"
  std::string Clock(const Time& time) const;  // "15 Uhr 30"; "3:30 PM"
  std::string Clock(const CivilSecond& reading) const;
  std::string Moment(const Time& time) const;     // "morgen um 15 Uhr"; "tomorrow at 3 PM"
  std::string Date(const CivilDay& day) const;    // "5. März"; "March 5"
  std::string Bare(std::string_view when) const;  // without the "am" or "on" before a day: "Freitag um 15 Uhr"

  // As it stands behind "auf" and "to": "Freitag um 15 Uhr", "den 5. März"; "Friday at 3 PM", "March 5".
  std::string To(std::string_view when) const;

  // How long something has lasted: "seit 5 Minuten", "seit gerade eben"; "for 5 minutes", "for a moment".
  std::string Since(int64_t minutes) const;

  // When the action takes place, by its parameter "time": "morgen um 15 Uhr", "tomorrow at 3 PM", and of a series
  // "werktags um 8 Uhr". A to-do is due: "bis Freitag", "due Friday". Empty when it has none.
  std::string When(const core::Action& action) const;

  // On which days of the week something happens by this rule: "werktags", "montags und mittwochs"; "on weekdays", "on
  // Mondays and Wednesdays". Empty for a rule that needs more than that, and for none.
  std::string OnDays(std::string_view rrule, const Time& first) const;

  // The same with the hour, "täglich um 8 Uhr", and for any other rule "am 3. Mai und dann jedes Jahr". `once` is when
  // it first happens, in words; all of it where nothing is repeated.
  std::string Repeated(std::string_view rrule, const Time& first, bool has_hour, const std::string& once) const;

  std::string_view DayName(Weekday day) const;  // "Freitag"; "Friday"
  std::string_view MonthName(int month) const;  // 1 is "Januar"; "January"
  std::string Number(double number) const;      // "21,5"; "21.5"

  // Where a room or floor is, by its name or as the user said it: "im Büro", "auf dem Balkon", "oben"; "in the office",
  // "on the ground floor", "upstairs".
  std::string InRoom(std::string_view room) const;

  // Which messages or mails were asked for: "new" is "neue", "unread" is "ungelesene"; empty for any other word.
  std::string Scope(std::string_view scope) const;

  // "sms" is "SMS"; other names of channels begin with a capital letter, but "mail" is an "email" in English.
  std::string Channel(std::string_view channel) const;

  std::string And(std::span<const std::string> parts) const;  // "A, B und C"; "A, B and C"
  std::string Or(std::span<const std::string> parts) const;

 private:
  // Parts of what Repeated tells.
  std::string OnDates(std::string_view dates, std::string_view interval) const;
  std::string Until(std::string_view stamp) const;

  std::string Listed(std::span<const std::string> parts, std::string_view last) const;

  const Language& language_;
  const Settings& settings_;
  const Time now_;
  const std::string speaker_;
};

// Who took the work over: the parameter "agent", else "via", else the agent that is always there.
std::string AgentName(const core::Action& action);

// Words of the user, told back: "my office" is "your office", and "meine Mutter" "deine Mutter".
std::string ToldBack(std::string_view said);

// Where the user said that a device is, told back: "In my office" is "in your office".
std::string PlaceSaid(const core::Action& action);

// Whether a question was about more than one day, by the parameters "from" and "to".
bool IsOverDays(const core::Params& params);

// The parts that are not empty, with single blanks between them.
std::string Joined(std::initializer_list<std::string_view> parts);

// Without the marks at its end.
std::string_view WithoutStop(std::string_view sentence);

// The first eight words of a title, without what follows in brackets.
std::string ShortTitle(std::string_view title);

}  // namespace kesp::lang::speech
