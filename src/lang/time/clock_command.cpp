/*
 * Reads a spoken or typed command about timers, alarms and reminders into an Intent, or gives none
 * when any needed part is not understood. ClockCommand filters and normalizes the text, settles
 * negated sentences, then tries a self-correction and finally Read, which offers the sentence to
 * one reader after another until one accepts it. The words and patterns come from ClockSpeech, so
 * the code holds the order and the checks while the language is a parameter. Lengths and times are
 * only tested here and go into the spans as text.
 */
#include "lang/time/clock_command.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/durations.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

using core::Intent;

constexpr size_t kMaxBytes = 400;  // more than the words of any command take

// At each place the first row that fits wins, so a longer phrase must stand before one it begins
// with. Replacements are not searched again. No row may have empty words: it would fit everywhere
// and the loop would never advance.
std::string Rewritten(std::string_view text, std::span<const Rewrite> rewrites) {
  std::string result;
  while (!text.empty()) {
    const auto found = std::ranges::find_if(rewrites, [&](const Rewrite& row) { return text.starts_with(row.words); });
    if (found == rewrites.end()) {
      result += text.front();
      text.remove_prefix(1);
    } else {
      result += found->replacement;
      text.remove_prefix(found->words.size());
    }
  }
  return result;
}

// Takes off a single comma, with the blanks on both sides of it. The result is a view into `text`.
std::string_view WithoutFinalComma(std::string_view text) {
  text = text::Trim(text);
  if (text.ends_with(',')) text.remove_suffix(1);
  return text::Trim(text);
}

// With single blanks and without courtesies. `text` is in lower case.
std::string Normalized(std::string_view text, const ClockSpeech& speech) {
  std::string plain = Rewritten(text, speech.spelling);
  // Of a text of nothing but blanks and full stops, npos + 1 is 0 and leaves the empty string.
  plain.resize(plain.find_last_not_of(" .") + 1);
  std::string normalized;
  for (const std::string_view word : text::Words(plain)) {
    // Compared without its comma, so a dropped word takes the comma along.
    if (Contains(speech.idle, WithoutFinalComma(word))) continue;
    if (!normalized.empty()) normalized += ' ';
    normalized += word;
  }
  // Courtesies of several words go last, when single blanks are certain and idle words no longer
  // stand between them.
  return std::string(WithoutFinalComma(speech.courtesies.Replace(normalized, "")));
}

// An intent with those spans that have a value.
Intent Command(std::string_view capability,
               std::initializer_list<std::pair<std::string_view, std::string_view>> spans) {
  Intent intent;
  intent.capability = capability;
  for (const auto& [name, value] : spans) {
    if (!value.empty()) intent.spans.emplace(name, value);
  }
  return intent;
}

// Read at a fixed time, so that a command means the same at any time: on the morning of New Year's Day in both
// languages' zones, when no date of the year has passed.
Result ReadTime(std::string_view phrase, const ClockSpeech& speech) {
  static const Time kAnyTime = *ParseRfc3339("2001-01-01T10:30:00Z");
  Result result = speech.parse_time(phrase, kAnyTime, core::TimeKind::kAlarm, {});
  // The failures all become an empty Result, so callers need to look only at its value or type.
  const bool is_understood = !result.certainty.empty() && result.certainty != core::certainty::kNotUnderstood &&
                             result.certainty != kUnsupported;
  return is_understood ? std::move(result) : Result();
}

// Any time phrase, such as a day.
bool IsTime(std::string_view text, const ClockSpeech& speech) { return ReadTime(text, speech).HasValue(); }

// A word that reads as a time, such as "morgen", is never a name.
bool IsName(std::string_view word, const ClockSpeech& speech) {
  return !word.empty() && speech.is_name(word) && !IsTime(word, speech);
}

std::string Name(std::string_view word, const ClockSpeech& speech) {
  return speech.capital_names ? text::Capitalized(word) : std::string(word);
}

// What timers and alarms are set to: a length or a time. The text as time phrases say it, so that "auf zehn vor acht"
// is "um zehn vor acht"; none when it is neither.
std::optional<std::string> Value(std::string_view kind, std::string_view text, const ClockSpeech& speech) {
  // A length is kept as it was said; it only has to be readable.
  if (kind == kTimer) return speech.duration(text) ? std::optional<std::string>(text) : std::nullopt;
  const std::string time(text::Trim(Rewritten(text, speech.series)));
  // The text is tried as it stands first, and with the lead only if that fails. The phrase that
  // worked is returned, so whoever parses it later finds the same time.
  for (const std::string_view lead : {std::string_view(), speech.hour_lead}) {
    std::string phrase = std::string(lead).append(time);
    const Result result = ReadTime(phrase, speech);
    // A day or a span gives no moment to ring at, and a series counts only with a start.
    if (result.type == type::kPoint || (result.type == type::kRecurrence && (result.dtstart || result.start))) {
      return phrase;
    }
  }
  return {};
}

// The same for one that is there already, which may also become later or longer.
std::optional<std::string> NewValue(std::string_view kind, std::string_view text, const ClockSpeech& speech) {
  // A difference such as "um 5 minuten" makes sense only against an existing value, so it is
  // accepted here and not in Value.
  return Difference(text, speech.duration) ? std::optional<std::string>(text) : Value(kind, text, speech);
}

std::string_view ValueSpan(std::string_view kind) { return kind == kTimer ? "duration" : "time"; }

// A command cut at the word for timer or alarm. Commas before it stand alone, those after it behind a word.
struct ClockPhrase {
  std::string_view kind;
  std::string name;
  std::string before;
  std::string after;

  // Puts "#" in place of the clock word, so that patterns need not know its forms: "stell den" and
  // "auf 8 minuten" give "stell den # auf 8 minuten". An empty side leaves no blank.
  std::string Sentence() const {
    return Format("{}{}#{}{}", before, before.empty() ? "" : " ", after.empty() ? "" : " ", after);
  }
};

// The first word and what follows it.
std::pair<std::string_view, std::string_view> Split(std::string_view text) {
  // Without a blank the find gives npos; the smaller of the two makes the whole text the first
  // word and leaves the rest empty.
  const size_t end = std::min(text.find(' '), text.size());
  return {text.substr(0, end), text::Trim(text.substr(end))};
}

void TakeLeadingName(ClockPhrase& phrase, const ClockSpeech& speech) {
  if (!speech.name_leads || !phrase.name.empty()) return;
  // With no blank, npos + 1 is 0: the only word is the last one.
  const size_t place = phrase.before.rfind(' ') + 1;
  const std::string_view last = std::string_view(phrase.before).substr(place);
  if (!IsName(last, speech)) return;
  // Must come before the resize below, as `last` is a view into the text that gets cut.
  phrase.name = Name(last, speech);
  // Takes the blank before the name away too: "set a pizza" becomes "set a".
  phrase.before.resize(place == 0 ? 0 : place - 1);
}

// None unless exactly one word names a timer or an alarm.
std::optional<ClockPhrase> Cut(std::string_view text, const ClockSpeech& speech) {
  // Commas become words of their own, so "timer," is still recognized as a clock word.
  static constexpr Rewrite kCommas[] = {{",", " , "}};
  std::optional<ClockPhrase> phrase;
  std::string before;
  for (const std::string_view word : text::Words(Rewritten(text, kCommas))) {
    if (auto clock = speech.clock_word(word)) {
      // Two clock words leave open which one is meant, so the text is given up.
      if (phrase) return {};
      // What a compound carries in front of the clock word joins the words before it.
      before += clock->before;
      phrase = ClockPhrase{clock->kind, Name(clock->name, speech), std::string(text::Trim(before)), ""};
    } else if (!phrase) {
      before.append(word).append(" ");
    } else if (word != ",") {
      phrase->after.append(phrase->after.empty() ? "" : " ").append(word);
    } else if (!phrase->after.empty()) {
      // A comma right behind the clock word is dropped; a later one is glued to the word before
      // it, so ", 5 minuten, danke" becomes "5 minuten, danke".
      phrase->after += word;
    }
  }
  if (phrase) TakeLeadingName(*phrase, speech);
  return phrase;
}

std::optional<Intent> Query(const ClockPhrase& phrase, const ClockSpeech& speech) {
  const std::string sentence = phrase.Sentence();
  for (const Expression& question : speech.questions) {
    const auto match = question.Find(sentence);
    if (!match) continue;
    const std::string_view day = (*match)["day"];
    // The first question that fits decides: with an unreadable day no further pattern is tried.
    if (!day.empty() && !IsTime(day, speech)) return {};
    return Command("clock.query", {{"kind", phrase.kind}, {"name", phrase.name}, {"time", day}});
  }
  return {};
}

std::optional<Intent> Cancel(ClockPhrase phrase, const ClockSpeech& speech) {
  // Where names do not lead, one may follow the clock word directly. `phrase` is a copy, so moving
  // words into the name leaves the caller's phrase intact for the next readers.
  if (const auto [first, rest] = Split(phrase.after);
      !speech.name_leads && phrase.name.empty() && IsName(first, speech)) {
    phrase.name = Name(first, speech);
    phrase.after = std::string(rest);
  }
  const std::string sentence = phrase.Sentence();
  const auto command = speech.cancel.Find(sentence);
  if (!command) return {};
  const bool deletes = command->Has("delete");
  // A `split` verb without its `particle` says something else: "stell den wecker" alone does not
  // switch anything off.
  if (command->Has("split") && !command->Has("particle")) return {};
  if (!deletes && !command->Has("stop") && !command->Has("particle")) return {};
  std::string time((*command)["time"]);
  // What was taken for a name may be a time. It is lowered because Name may have capitalized it,
  // while time phrases are read in lower case.
  if (time.empty() && !phrase.name.empty() && IsTime(text::Lower(phrase.name), speech)) {
    time = text::Lower(std::exchange(phrase.name, ""));  // "den Samstagswecker"
  }
  // A length names the timer that was set to it: where names are capitalized, "5 minuten" becomes
  // the name "5-Minuten", and the time is cleared.
  if (phrase.kind == kTimer && phrase.name.empty() && speech.duration(time)) {
    std::vector<std::string> words;  // "den 5-Minuten-Timer"
    for (const std::string_view word : text::Words(time)) words.push_back(Name(word, speech));
    phrase.name = text::Join(words, "-");
    time.clear();
  }
  // After these moves a timer may have no time left over, and that of an alarm must be readable.
  if (!time.empty() && (phrase.kind == kTimer || !IsTime(time, speech))) return {};
  return Command("clock.cancel", {{"kind", phrase.kind},
                                  {"name", phrase.name},
                                  {"time", time},
                                  {"all", command->Has("all") ? "true" : ""},
                                  {"mode", deletes ? "delete" : "stop"}});
}

std::optional<Intent> PauseOrResume(const ClockPhrase& phrase, const ClockSpeech& speech) {
  if (phrase.kind != kTimer) return {};
  const std::string sentence = phrase.Sentence();
  if (speech.pause.In(sentence)) return Command("clock.pause", {{"name", phrase.name}});
  if (speech.resume.In(sentence)) return Command("clock.resume", {{"name", phrase.name}});
  return {};
}

std::optional<Intent> Change(const ClockPhrase& phrase, const ClockSpeech& speech) {
  const std::string sentence = phrase.Sentence();
  const auto match = speech.change.Find(sentence);
  if (!match) return {};
  const auto value = NewValue(phrase.kind, (*match)["value"], speech);
  if (!value) return {};
  return Command("clock.change", {{"kind", phrase.kind}, {"name", phrase.name}, {ValueSpan(phrase.kind), *value}});
}

// "für die nudeln auf 8 minuten": not "für zehn minuten" and not "für morgen früh".
void TakeNameBefore(std::string_view& value, ClockPhrase& phrase, const ClockSpeech& speech) {
  const auto match = speech.named.Find(value);
  if (!match) return;
  const std::string_view rest = Split(value).second;
  const std::string_view name = (*match)["name"];
  // The first word is dropped to see whether the rest is already the value: in "für zehn minuten"
  // it is a length, so there is no name. The last test keeps a day from becoming one.
  if (speech.duration(rest) || Value(phrase.kind, rest, speech) || (!name.empty() && IsTime(name, speech))) return;
  phrase.name = Name(name, speech);
  value = text::Trim((*match)["rest"]);
}

// "8 minuten für die nudeln", "nudeln 8 minuten", "pizza 7 uhr".
void TakeNameInside(std::string_view& value, ClockPhrase& phrase, const ClockSpeech& speech) {
  if (phrase.kind == kTimer) {
    // Both halves must fit, a name and then a length, or the text stays whole.
    if (const auto [first, rest] = Split(value); !speech.name_leads && IsName(first, speech) && speech.duration(rest)) {
      phrase.name = Name(first, speech);
      value = rest;
      return;
    }
    const auto match = speech.named_after.Find(value);
    if (!match || !speech.duration((*match)["value"])) return;
    phrase.name = Name((*match)["name"], speech);
    // An alarm text that is a time as it stands is left alone; only otherwise is its first word
    // tried as a name, as in "pizza 7 uhr".
    value = (*match)["value"];
  } else if (const auto [first, rest] = Split(value); !speech.name_leads && !Value(kAlarm, value, speech)) {
    if (!IsName(first, speech) || !Value(kAlarm, rest, speech)) return;
    phrase.name = Name(first, speech);
    value = rest;
  }
}

std::optional<Intent> Set(ClockPhrase phrase, const ClockSpeech& speech) {
  // The blank ends the last word too, so patterns can expect one after each word.
  const std::string before = phrase.before + " ";
  const auto command = speech.set.Find(before);
  if (!command) return {};
  // A string of its own, since `said` is a view into it down to the end of the function.
  const std::string after = speech.set_end.Replace(phrase.after, "");
  std::string_view said = after;
  // Names come off first, because the `value` pattern below cuts `said` down to what it captures.
  if (phrase.name.empty()) TakeNameBefore(said, phrase, speech);
  // For an alarm "in 20 minuten" is the time itself, and "in" must not be cut from it.
  const bool tells_time = phrase.kind == kAlarm && said.starts_with("in ") && Value(kAlarm, said, speech);
  if (const auto match = speech.value.Find(said); match && !tells_time) said = (*match)["value"];
  if (phrase.name.empty()) TakeNameInside(said, phrase, speech);

  const std::string_view lead = text::Trim((*command)["lead"]);
  if (!lead.empty()) {
    // A length in front of the clock word fits only a timer, and only when nothing else is said
    // behind it.
    if (phrase.kind != kTimer || !said.empty()) return {};
    said = lead;
  }
  const bool is_definite = command->Has("definite");
  // Empty but present: a command without a value passes the check below and simply gets no such
  // span.
  std::optional<std::string> value = "";
  if (!said.empty()) {
    // "The" timer exists already and may be changed by a difference; a new one needs a full value.
    value = is_definite ? NewValue(phrase.kind, said, speech) : Value(phrase.kind, said, speech);
  } else if (!command->Has("verb") || is_definite) {
    return {};
  }
  if (!value) return {};
  return Command(phrase.kind == kTimer ? "clock.timer" : "clock.alarm",
                 {{ValueSpan(phrase.kind), *value}, {"name", phrase.name}, {"definite", is_definite ? "true" : ""}});
}

std::optional<Intent> WithoutClockWord(std::string_view text, const ClockSpeech& speech) {
  if (const auto length = speech.snooze(text)) {
    // Snoozing without a length is fine, but a length that was said must be readable.
    if (!length->empty() && !speech.duration(*length)) return {};
    return Command("clock.snooze", {{"duration", *length}});
  }
  if (speech.awake.In(text)) return Command("clock.stop", {});
  if (speech.time_left.In(text)) return Command("clock.query", {{"kind", kTimer}});
  // If the captured name is a clock word, the sentence is left to the readers that cut at it.
  if (const auto cooking = speech.cooking.Find(text); cooking && !speech.clock_word((*cooking)["name"])) {
    Intent question = Command("clock.query", {{"kind", kTimer}, {"name", Name((*cooking)["name"], speech)}});
    question.features = {kIfNamed};
    return question;
  }
  const auto longer = speech.longer.Find(text);
  if (longer && speech.duration((*longer)["value"])) {
    // With "um" the length is added to the timer; the bare length would be its new total.
    return Command("clock.change", {{"kind", kTimer}, {"duration", Format("um {}", (*longer)["value"])}});
  }
  const auto wake = speech.wake.Find(text);
  // Being woken needs a time to ring at, so a phrase that gives only a day is not taken here.
  const auto time = wake ? Value(kAlarm, (*wake)["time"], speech) : std::nullopt;
  if (!time) return {};
  return Command("clock.alarm", {{"time", *time}});
}

std::string_view WithoutLead(std::string_view text, const ClockSpeech& speech) {
  const auto [first, rest] = Split(text);
  return Contains(speech.about_leads, first) ? rest : text;
}

// What a reminder is about, and when it comes: the longest end that is a time.
std::pair<std::string_view, std::string_view> NameAndTime(std::string_view about, const ClockSpeech& speech) {
  // Starts with the whole text and drops one word at a time from the front, so the first hit is
  // the longest.
  for (std::string_view end = about; !end.empty(); end = Split(end).second) {
    for (const std::string_view time : {end, WithoutLead(end, speech)}) {
      if (!IsTime(time, speech)) continue;
      // `end` remains a view into `about`, so the distance of their pointers is the length of what
      // stands before. A copy would break this.
      const std::string_view before = about.substr(0, static_cast<size_t>(end.data() - about.data()));
      return {WithoutLead(text::Trim(before), speech), time};
    }
  }
  return {WithoutLead(about, speech), ""};
}

// A new `time` is all that can be said of it.
Intent ReminderCommand(std::string_view capability, const Match& match, const ClockSpeech& speech,
                       std::string_view time = "") {
  const auto [about, when] = NameAndTime(match["about"], speech);
  const std::string_view name = match["name"];
  // A name captured by itself goes before the one worked out from `about`, and a time handed in
  // before the one found there.
  return Command(capability, {{"kind", kReminder},
                              {"name", name.empty() ? about : name},
                              {"time", time.empty() ? when : time},
                              {"all", match.Has("all") ? "true" : ""}});
}

std::optional<Intent> Reminder(std::string_view text, const ClockSpeech& speech) {
  if (const auto match = speech.which_reminders.Find(text)) return ReminderCommand("clock.query", *match, speech);
  if (const auto match = speech.cancel_reminder.Find(text)) return ReminderCommand("clock.cancel", *match, speech);
  const auto match = speech.move_reminder.Find(text);
  // Any kind but a timer is read as a time, so reminders follow the rules of alarms. An unreadable
  // new time means no command.
  const auto time = match ? NewValue(kReminder, (*match)["value"], speech) : std::nullopt;
  if (!time) return {};
  return ReminderCommand("clock.change", *match, speech, *time);
}

// `text` is normalized.
std::optional<Intent> Read(std::string_view text, const ClockSpeech& speech) {
  // Each reader returns none for what it does not accept, and the next one gets the same text.
  // These two need no clock word and run before Cut, which does. Set comes last and sees only what
  // was no question, cancelling, pause or change.
  if (auto intent = WithoutClockWord(text, speech)) return intent;
  if (auto intent = Reminder(text, speech)) return intent;
  const auto phrase = Cut(text, speech);
  if (!phrase) return {};
  if (auto intent = Query(*phrase, speech)) return intent;
  if (auto intent = Cancel(*phrase, speech)) return intent;
  if (auto intent = PauseOrResume(*phrase, speech)) return intent;
  if (auto intent = Change(*phrase, speech)) return intent;
  return Set(*phrase, speech);
}

// A new command of the same kind, or a new value for the first one.
std::optional<Intent> ReadCorrected(std::string_view text, const ClockSpeech& speech) {
  const auto correction = speech.correction.Find(text);
  // A correction at the very start has nothing before it to correct.
  if (!correction || correction->start() == 0) return {};
  std::string_view meant = text::Trim(text.substr(correction->start() + (*correction)[0].size()));
  if (meant.empty()) return {};
  // Leads are taken off in the order of the table, possibly several in turn.
  for (const std::string_view lead : speech.value_leads) {
    if (meant.starts_with(lead)) meant = text::Trim(meant.substr(lead.size()));
  }

  auto intent = Read(WithoutFinalComma(text.substr(0, correction->start())), speech);
  if (!intent) return {};
  // In "timer 5 minuten nein 10 minuten" the second part is no command, so its length replaces the
  // first. If the second part is a command of the same capability, it replaces the first one
  // entirely.
  if (auto other = Read(meant, speech); other && other->capability == intent->capability) {
    intent = std::move(other);
  } else {
    // The capability is asked as well as the spans, because a timer set without a length has no
    // span that would tell.
    const bool is_length = intent->capability == "clock.timer" || intent->spans.contains("duration");
    const bool is_time = intent->capability == "clock.alarm" || intent->spans.contains("time");
    const std::string_view kind = is_length ? kTimer : kAlarm;
    const auto value = is_length || is_time ? Value(kind, meant, speech) : std::nullopt;
    // None here does not end the search: ClockCommand then reads the uncorrected sentence as a
    // whole.
    if (!value) return {};
    intent->spans[std::string(ValueSpan(kind))] = *value;
  }
  intent->features = {"self_correction"};
  return intent;
}

}  // namespace

std::optional<Intent> ClockCommand(std::string_view text, const ClockSpeech& speech) {
  if (text.size() > kMaxBytes) return {};
  const std::string lower = text::Lower(text);
  // A cheap test that spares unrelated text the patterns and time parsing below.
  if (std::ranges::none_of(speech.signs, [&](std::string_view sign) { return lower.contains(sign); })) return {};

  // The words and the captured parts further down refer to this string, so it has to live until
  // the return.
  const std::string normalized = Normalized(lower, speech);
  const std::vector<std::string_view> words = text::Words(normalized);
  if (words.empty() || words.size() > speech.max_words) return {};
  // Negated sentences with a meaning of their own, three kinds of them, are settled before the
  // general check for negations, which would turn them away.
  if (const auto match = speech.no_reminder.Find(normalized)) return ReminderCommand("clock.cancel", *match, speech);
  if (const auto match = speech.not_woken.Find(normalized)) {
    const std::string_view time = (*match)["time"];
    // Here a time is required, whereas the next pattern also works without one and then cancels
    // with no time span.
    if (!IsTime(time, speech)) return {};
    return Command("clock.cancel", {{"kind", kAlarm}, {"time", time}, {"mode", "delete"}});
  }
  if (const auto match = speech.no_alarm.Find(normalized)) {
    const std::string_view time = (*match)["time"];
    if (!time.empty() && !IsTime(time, speech)) return {};
    return Command("clock.cancel", {{"kind", kAlarm}, {"time", time}, {"mode", "delete"}});
  }
  // In any other sentence a negation reverses the sense, so nothing is read rather than the
  // opposite of what was said.
  if (std::ranges::any_of(words, [&](auto word) { return Contains(speech.negations, WithoutFinalComma(word)); }))
    return {};
  // Before Read, which would otherwise meet the withdrawn value and the new one in a single
  // sentence.
  if (auto intent = ReadCorrected(normalized, speech)) return intent;
  return Read(normalized, speech);
}

}  // namespace kesp::lang::time
