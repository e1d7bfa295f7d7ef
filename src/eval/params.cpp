/*
 * Compares the parameters of an action with those that a case expects. A table ties each name that
 * a case may use to the form of its value, a comparing function and what that function reads from
 * the action. CheckParam turns down unknown names and values of the wrong form; CompareParams
 * looks up the same table and makes a line of each value that does not fit. The comparing
 * functions do not check the form again, so an expected value that CheckParam refuses can still be
 * compared, for instance as 0 in place of a number.
 */
#include "eval/params.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>

#include "base/duration.h"
#include "base/text.h"
#include "base/time.h"
#include "eval/content.h"
#include "pipeline/words/choice.h"

namespace kesp::eval {
namespace {

using core::Action;
using json::Value;

// What an expected value looks like.
enum class Form { kText, kClock, kDay, kNumber, kFlag, kTexts };

// What an action has in place of the expected value.
struct Found {
  // Shown in the difference as what was got, so it is filled even where nothing could be compared.
  std::string text;
  // False unless said otherwise, so a Found made from a text alone is a mismatch.
  bool fits = false;
};

// Declared ahead because a rule holds a function that takes a rule.
struct Rule;
using Compare = Found (*)(const Rule& rule, const Value& want, const Action& action);

// The function is handed its own rule, so one function can serve many names that differ only in
// what they read.
struct Rule {
  std::string_view name;
  Form form;
  Compare compare;
  // CompareTexts and ComparePlaces split this into several names; the others take it as one.
  // CompareTimes looks it up inside "time", and rules that leave it empty read "time" on their
  // own.
  std::string_view reads = {};  // the action's parameters, of which the first that says something counts
};

// A text as it is, and any other value as JSON has it.
std::string Plain(const Value& value) {
  // Null becomes an empty text rather than "null", and empty is what the comparisons take for
  // nothing said.
  if (value.IsNull()) return "";
  return value.Text() != nullptr ? *value.Text() : json::Write(value);
}

// A single value counts as a list of one, so callers need not tell them apart. An empty list
// accepts nothing.
std::vector<std::string> Accepted(const Value& want) {
  const json::Array* const list = want.List();
  if (list == nullptr) return {Plain(want)};
  std::vector<std::string> texts;
  std::ranges::transform(*list, std::back_inserter(texts), Plain);
  return texts;
}

// Whole and fractional numbers are compared alike; anything else reads as 0.
double Number(const Value& value) {
  if (value.Int() != nullptr) return static_cast<double>(*value.Int());
  return value.Float() != nullptr ? *value.Float() : 0;
}

bool Flag(const Value& value) { return value.Flag() != nullptr && *value.Flag(); }

const Value& TimeOf(const Action& action) { return action.params.values()["time"]; }

// A missing value and a text that is no RFC 3339 time both come back as nothing.
std::optional<Time> Instant(const Value& value) {
  const Result<Time> time = ParseRfc3339(value.TextOrEmpty());
  return time ? std::optional(*time) : std::nullopt;
}

// What there is of a time, where the expected part is missing.
std::string Describe(const Value& time) {
  if (time.Object() == nullptr) return "no time";
  std::vector<std::string> parts;
  // A time with nothing but a date reads as "date=2026-03-12" in the difference.
  for (const auto& [name, value] : *time.Object()) parts.push_back(Format("{}={}", name, Plain(value)));
  return text::Join(parts, " ");
}

Found CompareTexts(const Rule& rule, const Value& want, const Action& action) {
  std::string got;
  for (const std::string_view name : text::Words(rule.reads)) {
    // Later names are passed over once one has given a text: with "title item", the item counts
    // only where the title is empty.
    if (got.empty()) got = Plain(action.params.values()[name]);
  }
  // The action's text is normalized once and then held against each accepted text, so "BROT" fits
  // "Brot".
  const auto fits = [same = Normalize(got)](const std::string& text) { return Normalize(text) == same; };
  return {got, std::ranges::any_of(Accepted(want), fits)};
}

bool IsSameId(std::string_view a, std::string_view b) { return text::EqualIgnoringCase(text::Trim(a), text::Trim(b)); }

// Blanks around an id and its case do not matter, but punctuation does, unlike in CompareTexts.
Found CompareIds(const Rule& rule, const Value& want, const Action& action) {
  const std::string got = Plain(action.params.values()[rule.reads]);
  return {got, std::ranges::any_of(Accepted(want), [&got](std::string_view id) { return IsSameId(id, got); })};
}

Found CompareRecurrence(const Rule&, const Value& want, const Action& action) {
  const std::string got = Plain(TimeOf(action)["rrule"]);
  // Only case is forgiven: the same rule with its parts in another order does not fit.
  const auto fits = [&got](std::string_view rule) { return text::EqualIgnoringCase(rule, got); };
  return {got, std::ranges::any_of(Accepted(want), fits)};
}

// To the minute, as the time itself shows it; "08:00" alone says nothing of the day.
Found CompareClock(const Time& got, const Value& want) {
  // The first 16 characters of "2026-03-12T08:00:00+01:00" are "2026-03-12T08:00", and from the
  // 11th on "08:00" is left. Seconds and offset do not count.
  const std::string minute = Rfc3339(got).substr(0, 16);
  const bool is_clock_alone = want.TextOrEmpty().size() == 5;
  std::string text = is_clock_alone ? minute.substr(11) : minute;
  // Settled before the text is moved into the result; CompareDays keeps the same order.
  const bool fits = text == want.TextOrEmpty();
  return {std::move(text), fits};
}

Found CompareTimes(const Rule& rule, const Value& want, const Action& action) {
  const Value& time = TimeOf(action);
  const std::optional<Time> got = Instant(time[rule.reads]);
  return got ? CompareClock(*got, want) : Found{Describe(time)};
}

// Unlike start and end, this is a parameter of its own and not a part of "time".
Found CompareResolvedStart(const Rule& rule, const Value& want, const Action& action) {
  const Value& value = action.params.values()[rule.reads];
  const std::optional<Time> got = Instant(value);
  return got ? CompareClock(*got, want) : Found{Plain(value)};
}

Found CompareDays(std::string day, const Value& want) {
  const bool fits = day == want.TextOrEmpty();
  return {std::move(day), fits};
}

std::string DayOf(const Time& time) { return ToText(CivilDay(time.Reading())); }

Found CompareDue(const Rule&, const Value& want, const Action& action) {
  const Value& time = TimeOf(action);
  // A date wins over a start; the day of the start counts only where there is no date.
  if (std::string date = Plain(time["date"]); !date.empty()) return CompareDays(std::move(date), want);
  const std::optional<Time> start = Instant(time["start"]);
  return start ? CompareDays(DayOf(*start), want) : Found{Describe(time)};
}

Found CompareFrom(const Rule& rule, const Value& want, const Action& action) {
  const Value& value = action.params.values()[rule.reads];
  const std::optional<Time> got = Instant(value);
  return got ? CompareDays(DayOf(*got), want) : Found{Plain(value)};
}

// The end is the first moment that no longer counts, so midnight ends the day before.
Found CompareUntil(const Rule& rule, const Value& want, const Action& action) {
  const Value& value = action.params.values()[rule.reads];
  const std::optional<Time> got = Instant(value);
  // One tick less takes 2026-03-13T00:00 back to 2026-03-12, while an end at 08:00 on the 13th
  // stays on the 13th.
  return got ? CompareDays(DayOf(*got - Duration(1)), want) : Found{Plain(value)};
}

Found CompareLength(const Rule&, const Value& want, const Action& action) {
  const Value& time = TimeOf(action);
  const std::optional<Time> start = Instant(time["start"]);
  const std::optional<Time> end = Instant(time["end"]);
  // A length needs both ends; with one of them missing, the difference shows what there is of the
  // time.
  if (!start || !end) return {Describe(time)};
  const double minutes = std::chrono::duration<double, std::ratio<60>>(*end - *start).count();
  // Less than half a minute off still fits: 30 accepts 29.6 and 30.4, but not 30.5.
  return {Format("{}", minutes), std::abs(minutes - Number(want)) < 0.5};
}

Found CompareAllDay(const Rule&, const Value& want, const Action& action) {
  const Value& time = TimeOf(action);
  // A date beside a readable start is not all day. An action without any time gives false too, and
  // so fits an expected false.
  const bool got = !Plain(time["date"]).empty() && !Instant(time["start"]);
  return {got ? "true" : "false", got == Flag(want)};
}

Found CompareFlags(const Rule& rule, const Value& want, const Action& action) {
  const bool got = action.params.Flag(rule.reads);
  return {got ? "true" : "false", got == Flag(want)};
}

Found CompareCounts(const Rule& rule, const Value& want, const Action& action) {
  const int64_t got = action.params.Int(rule.reads);
  // Compared as floating point, so an expected 2.0 fits a count of 2.
  return {Format("{}", got), static_cast<double>(got) == Number(want)};
}

// Which one of a list, counted from 1: 2, "2" or "the second one".
Found ComparePlaces(const Rule& rule, const Value& want, const Action& action) {
  for (const std::string_view name : text::Words(rule.reads)) {
    const Value& value = action.params.values()[name];
    std::string got = Plain(value);
    // The first name that says something decides, even if it does not fit and a later one would.
    if (got.empty()) continue;
    if (value.Text() == nullptr) return {std::move(got), Number(value) == Number(want)};
    constexpr size_t kEndless = std::numeric_limits<int32_t>::max();  // "the last one" has no number
    const std::optional<size_t> place = pipeline::words::PlaceAmong(pipeline::words::AnswerTokens(got), kEndless);
    // Places count from 0 and cases from 1, so "the second one" is place 1 and fits an expected 2.
    // Words that name no place do not fit.
    return {std::move(got), place && static_cast<double>(*place + 1) == Number(want)};
  }
  return {};
}

// Sorting both sides makes the order irrelevant, but an id that is listed twice on one side only
// is still a difference.
Found CompareSets(const Rule& rule, const Value& want, const Action& action) {
  std::vector<std::string> wanted = Accepted(want);
  std::vector<std::string> got = action.params.Texts(rule.reads);
  std::ranges::sort(wanted);
  std::ranges::sort(got);
  return {Format("[{}]", text::Join(got, ",")), got == wanted};
}

// Names are those of the cases and may differ from what is read: "devices" reads "entities", and
// "until" reads "to" as a day while "to" reads it as an id. The lookup takes the first match, so a
// name must be unique; the order shows only in the error of CheckParam.
constexpr Rule kRules[] = {
    {"agent", Form::kText, CompareIds, "agent"},
    {"all_day", Form::kFlag, CompareAllDay},
    {"body", Form::kText, CompareTexts, "body"},
    {"channel", Form::kText, CompareIds, "channel"},
    {"chat", Form::kText, CompareIds, "chat"},
    {"content", Form::kText, CompareTexts, "content text"},
    {"count", Form::kNumber, CompareCounts, "count"},
    {"deliver", Form::kText, CompareIds, "deliver"},
    {"devices", Form::kTexts, CompareSets, "entities"},
    {"due", Form::kDay, CompareDue},
    {"duration_min", Form::kNumber, CompareLength},
    {"emoji", Form::kText, CompareIds, "emoji"},
    {"end", Form::kClock, CompareTimes, "end"},
    {"event", Form::kText, CompareTexts, "event"},
    {"found", Form::kFlag, CompareFlags, "found"},
    {"free", Form::kFlag, CompareFlags, "free"},
    {"from", Form::kDay, CompareFrom, "from"},
    {"identity", Form::kText, CompareIds, "identity"},
    {"index", Form::kNumber, ComparePlaces, "index ordinal"},
    {"kind", Form::kText, CompareIds, "kind"},
    {"list", Form::kText, CompareIds, "list"},
    {"name", Form::kText, CompareTexts, "name"},
    {"network", Form::kText, CompareIds, "network"},
    {"person", Form::kText, CompareIds, "person"},
    {"phone", Form::kText, CompareIds, "phone"},
    {"project", Form::kText, CompareIds, "project"},
    {"query", Form::kText, CompareIds, "query"},
    {"question", Form::kText, CompareTexts, "question"},
    {"reply", Form::kText, CompareIds, "reply"},
    {"resolved", Form::kText, CompareTexts, "resolved"},
    {"resolved_start", Form::kClock, CompareResolvedStart, "resolved_start"},
    {"route", Form::kText, CompareIds, "route"},
    {"rrule", Form::kText, CompareRecurrence},
    {"scope", Form::kText, CompareIds, "scope"},
    {"start", Form::kClock, CompareTimes, "start"},
    {"subject", Form::kText, CompareTexts, "subject"},
    {"task", Form::kText, CompareTexts, "task_name"},
    {"text", Form::kText, CompareTexts, "text content"},
    {"tier", Form::kText, CompareIds, "tier"},
    {"time", Form::kClock, CompareTimes, "start"},
    {"title", Form::kText, CompareTexts, "title item"},
    {"to", Form::kText, CompareIds, "to"},
    {"topic", Form::kText, CompareTexts, "topic"},
    {"until", Form::kDay, CompareUntil, "to"},
    {"what", Form::kText, CompareIds, "what"},
    {"when", Form::kText, CompareTexts, "when"},
};

// Points into the table, so it stays valid; null for a name that is not in it.
const Rule* RuleOf(std::string_view name) {
  const auto found = std::ranges::find(kRules, name, &Rule::name);
  return found == std::end(kRules) ? nullptr : found;
}

// True for an empty list as well, so whoever needs at least one text has to ask for that
// separately.
bool AreTexts(const Value& value) {
  const json::Array* const list = value.List();
  return list != nullptr && std::ranges::all_of(*list, [](const Value& item) { return item.Text() != nullptr; });
}

bool IsClock(std::string_view text) {
  // A clock alone borrows a day to become a whole time that the parser can check: "08:00" is read
  // as "2000-01-01T08:00:00Z". The size check keeps out texts that already have seconds or an
  // offset.
  const std::string minute = text.size() == 5 ? "2000-01-01T" + std::string(text) : std::string(text);
  return minute.size() == 16 && ParseRfc3339(minute + ":00Z");
}

// What is wanted in place of the value; empty when it is right.
std::string_view Complaint(Form form, const Value& value) {
  // Empty for a value that is no text, which then fails as a clock.
  const std::string& text = value.TextOrEmpty();
  switch (form) {
    case Form::kText:
      // An empty list is turned down because no action could ever fit it; for kTexts it is fine
      // and means that none are wanted.
      if (value.Text() != nullptr || (AreTexts(value) && !value.List()->empty())) return "";
      return "a string or a list of accepted strings";
    case Form::kClock: return IsClock(text) ? "" : "YYYY-MM-DDTHH:MM or HH:MM";
    case Form::kDay: return ParseDay(text) ? "" : "YYYY-MM-DD";
    case Form::kNumber: return value.Int() != nullptr || value.Float() != nullptr ? "" : "a number";
    case Form::kFlag: return value.Flag() != nullptr ? "" : "true or false";
    case Form::kTexts: return AreTexts(value) ? "" : "a list of entity ids";
  }
  return "";
}

// A text in quotes, several as "one of […]", unless all of them are wanted.
std::string Wanted(const Rule& rule, const Value& want) {
  if (want.Text() != nullptr) return text::Quote(*want.Text());
  // Has to come before the general case for lists: here every item is wanted, not one of them.
  if (rule.form == Form::kTexts) return Format("[{}]", text::Join(Accepted(want), ","));
  if (want.List() == nullptr) return Plain(want);
  std::vector<std::string> texts;
  for (const std::string& text : Accepted(want)) texts.push_back(text::Quote(text));
  return Format("one of [{}]", text::Join(texts, ", "));
}

}  // namespace

// Shares the table with CompareParams, so a name that passes here is one that can be compared
// there. The error for an unknown name lists all known ones.
Result<> CheckParam(std::string_view name, const Value& expected) {
  const Rule* const rule = RuleOf(name);
  if (rule == nullptr) {
    std::vector<std::string> known;
    for (const Rule& each : kRules) known.emplace_back(each.name);
    return Error(Format("param {} is not compared by the harness (known: {}); put documentation into notes",
                        text::Quote(name), text::Join(known, ", ")));
  }
  const std::string_view wanted = Complaint(rule->form, expected);
  if (wanted.empty()) return {};
  return Error(Format("param {}: want {}, got {}", name, wanted, json::Write(expected)));
}

std::vector<std::string> CompareParams(size_t place, const Expected& expected, const Action& action) {
  std::vector<std::string> diff;
  // Only what the case names is compared; other parameters of the action go unnoticed, except for
  // the body below.
  for (const auto& [name, want] : expected.params) {
    const Rule* const rule = RuleOf(name);
    // An unknown name is a difference, so it cannot pass for a match.
    if (rule == nullptr) {
      diff.push_back(Format("#{} {}: not comparable", place, name));
    } else if (const Found found = rule->compare(*rule, want, action); !found.fits) {
      diff.push_back(Format("#{} {}: want {} got {}", place, name, Wanted(*rule, want), text::Quote(found.text)));
    }
  }
  const std::string body = Plain(action.params.values()["body"]);
  // A body that the case does not mention is reported where the expected capability has content;
  // naming "body" in the case leaves it to the rule above.
  if (!body.empty() && expected.params.Find("body") == nullptr && HasContent(expected.capability)) {
    diff.push_back(Format("#{} body: want none got {}", place, text::Quote(body)));
  }
  return diff;
}

// Makes texts equal that differ only in case, punctuation or the blanks around symbols. It works
// on characters rather than bytes, so an umlaut is one letter.
std::string Normalize(std::string_view text) {
  const std::u32string characters = text::Characters(text::Lower(text));
  const auto is_in_word = [&characters](size_t at) {
    // For the first character, i - 1 wraps around to the largest size_t, which this bound turns
    // into "not in a word".
    return at < characters.size() && (text::IsLetter(characters[at]) || text::IsDigit(characters[at]));
  };
  std::string normal;
  for (size_t i = 0; i < characters.size(); ++i) {
    const char32_t character = characters[i];
    const bool is_symbol = text::IsSymbol(character);
    // Signs between two letters or digits stay, as in "8.30" or "e-mail"; a full stop at the end
    // does not.
    if ((!is_symbol && !text::IsPunctuation(character)) || (is_in_word(i - 1) && is_in_word(i + 1))) {
      text::Append(normal, character);
      continue;
    }
    // Punctuation leaves a blank, while a symbol is kept with a blank on either side, so "5€" and
    // "5 €" differ only in blanks when OneLine gets them.
    normal += ' ';
    if (!is_symbol) continue;
    text::Append(normal, character);
    normal += ' ';
  }
  return text::OneLine(normal);
}

}  // namespace kesp::eval
