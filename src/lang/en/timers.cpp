/*
 * Recognises English commands for timers, alarms and reminders. There is little logic here: word
 * lists, rewrites, patterns and a few functions are gathered in kSpeech, and the shared
 * time::ClockCommand works through the text with them. Many patterns have a `#` where a speaker
 * says "timer" or "alarm", so they expect text in which that word has been replaced. Named groups
 * such as `time`, `value` and `name` hand over the words that matter.
 */
#include "lang/en/timers.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/en/durations.h"
#include "lang/en/time.h"
#include "lang/en/words.h"
#include "lang/requests/expressions.h"
#include "lang/time/clock_command.h"
#include "lang/time/words.h"

namespace kesp::lang::en {
namespace {

using time::ClockWord;
using time::kAlarm;
using time::kTimer;

constexpr std::string_view kSigns[] = {
    // clang-format off
    "timer", "alarm", "wake", "get me", "get us", "snooze", "more", "awake", "m up", "left", "longer", "long to go",
    "add ", "give it ", "how long",
    "reminder", "remember", "when will you remind", "not remind", "don't remind", "stop reminding",
    // clang-format on
};

constexpr std::string_view kIdle[] = {"please", "now", "just", "immediately", "finally", "recurring", "repeating"};

constexpr std::string_view kNegations[] = {"not", "don't", "dont", "never", "from"};

// The patterns below know only the straight apostrophe and "am" without dots. They rely on these
// rewrites for "don’t" and "a.m.".
constexpr time::Rewrite kSpelling[] = {
    {"“", ""},      {"”", ""},      {"\"", ""},           {"!", ""}, {"?", ""}, {"…", " "}, {";", ","}, {"’", "'"},
    {"a.m.", "am"}, {"p.m.", "pm"}, {"right now", "now"},
};

// The order matters for "on weekdays at 6": the first entry makes it "every weekday at 6", whereas
// the second alone would leave the "on" in front.
constexpr time::Rewrite kSeries[] = {
    {"on weekdays", "every weekday"},
    {"weekdays at", "every weekday at"},
    {"monday through friday", "every weekday"},
    {"monday to friday", "every weekday"},
};

constexpr std::string_view kValueLeads[] = {"for ", "to ", "at "};

// Takes in a polite opening or closing thanks, as in "hey, can you" and ", thanks". Each part of
// the opening may be missing, so it can also match nothing at the start of a text.
const Expression kCourtesies(
    R"(^(?:(?:hey|ok|okay|so),? )?(?:(?:can|could|would|will) you |i(?: need|'d like| would like| want) )?|(?:,? (?:thanks|thank you))+$)");

// Needs a separator on both sides, so "wait" is not seen in "waiter". The group repeats, which
// lets "5 minutes, wait, make that 10" lose both corrections in one match.
const Expression kCorrection(R"((?:\s*[,–—]\s*|\s+-\s+|\s+))"
                             R"((?:(?:wait|i mean|make (?:that|it)|scratch that|)" +
                             requests::AnyPhrase(kCorrections) + R"()(?:\s*[,:]\s*|\s+))+)");

const Expression kWake(R"(^(?:wake|get) (?:me|us)(?: up)? (?P<time>.+)$)");

// Words before "timer" that no timer is called by, beside numbers and those that tell a time.
constexpr std::string_view kNoNames[] = {
    // clang-format off
    "a", "an", "the", "my", "your", "this", "that", "another", "new", "any", "all", "both", "every", "each", "next",
    "last", "first", "third", "current", "of", "on", "off", "to", "for", "up", "me", "us", "what", "which", "many",
    "half", "quarter", "am", "pm", "hour", "hours", "minute", "minutes", "second", "seconds",
    "set", "start", "make", "create", "add", "cancel", "stop", "delete", "remove", "clear", "kill", "end", "dismiss",
    "disable", "pause", "hold", "freeze", "resume", "continue", "unpause", "restart", "change", "move", "update",
    "reset", "push", "switch", "adjust", "turn", "shut", "show", "list", "check",
    // clang-format on
};

// Tells "pasta" in "pasta timer" from words that only belong to the command. "10-minute" fails
// because of its digits and hyphen.
bool IsName(std::string_view word) {
  return std::ranges::all_of(text::Characters(word), text::IsLetter) && !Contains(kNoNames, word) && !IsNumber(word);
}

const Expression kNotWoken(R"(^(?:don't|dont|do not) (?:wake|get) (?:me|us)(?: up)? (?P<time>.+)$)");
const Expression kCooking(R"(^how (?:long|much longer) (?:do|does|will|for|on) (?:the )?(?P<name>[\p{L}-]+))"
                          R"((?: (?:still )?(?:need|take|have)(?: left| still)?| left)?$)");
// The value is matched as short as possible, so "add 5 minutes more" gives "5 minutes" without the
// "more".
const Expression kLonger(R"(^(?:add (?:another )?|give it another )(?P<value>.+?)(?: more| extra)?$)");

// "A few more minutes" fills neither `count` nor `length`, as it names no amount.
const Expression kSnooze(R"(^(?:snooze(?: it| the alarm)?(?: for (?P<length>.+))?|)"
                         R"((?:give me )?(?:a few|(?P<count>.+?)) more(?P<unit> minutes?)?)$)");

const Expression kAwake(R"(^i(?:'?m| am) (?:up|awake)$)");

const Expression kTimeLeft(
    R"(^how (?:much (?:time(?: is|'s) left|longer|time do i have left)|long (?:(?:is )?left|to go))$)");

// Nothing means that this is no snooze, and an empty text that it is one without a length. "5
// more" and "5 more minutes" both give "5 minutes". In "5 minutes more" the count already holds
// the unit, so none is added.
std::optional<std::string> Snooze(std::string_view text) {
  const auto snooze = kSnooze.Find(text);
  if (!snooze) return {};
  const std::string_view count = (*snooze)["count"];
  if (count.empty()) return std::string((*snooze)["length"]);
  const std::string_view unit = snooze->Has("unit") ? (*snooze)["unit"] : " minutes";
  return Format("{}{}", count, count.contains("minute") ? "" : unit);
}

// Reminders are no clock words here. They have patterns of their own further down, which spell the
// word out instead of using `#`.
std::optional<ClockWord> FindClockWord(std::string_view word) {
  if (word == "timer" || word == "timers") return ClockWord{kTimer};
  if (word == "alarm" || word == "alarms") return ClockWord{kAlarm};
  return {};
}

// In the third pattern `day` drops a "for" but keeps an "on": "for friday" gives "friday", "on
// friday" stays whole.
const Expression kQuestions[] = {
    Expression(R"(^(?:is|are) (?:my|the|there an?|there any) # (?:on|set|running|active)$)"),
    Expression(R"(^how (?:much (?:time(?: is|'s) left on|longer (?:is|on|for)|time (?:does|is on))|)"
               R"(long (?:(?:is )?left on|until|till|does)) (?:the|my) #)"
               R"((?: (?:goes off|go off|is done|rings|have left|has left|left|ends|finished))?$)"),
    Expression(
        R"(^(?:what|which|how many|what are my|do i have (?:an?|any)|are there any|check my|any|)"
        R"((?:show(?: me)?|list)(?: all)?(?: my)?) #)"
        R"((?:(?: do i have| have i got| are there)?(?: set| running| on)?| (?:are|is) (?:set|running|on|active)))"
        R"((?: for (?P<day>.+)| (?P<day>(?:at|on|today|tonight|tomorrow).*))?$)"),
    Expression(R"(^(?:when(?: is|'s| does)|what time (?:is|does)) (?:my|the)(?: next)? #)"
               R"((?: (?:set(?: for)?|go off|going off|ring))?(?:(?: for)? (?P<day>today|tomorrow|on \pL+))?$)"),
};

// A verb of the third kind stops nothing alone: "turn the alarm" needs its "off".
const Expression kCancel(
    R"(^(?:(?:(?P<delete>cancel|delete|remove|clear|disable)|)"
    R"((?P<stop>stop|turn off|switch off|shut off|kill|end|dismiss)|(?P<split>turn|switch|shut)) )?)"
    R"((?:(?:the|my|that|(?P<all>(?:all|both)(?: of)?(?: the| my)?|every|each)) )?(?:(?P<time>.+) )?#)"
    R"((?: (?:for|on) (?P<time>.+?)| (?P<time>at .+?))?)"
    R"((?: (?:(?P<delete>cancel|delete)|(?P<particle>off)|(?P<stop>stop)))?$)");

const Expression kPause(R"(^(?:(?:pause|hold|freeze)(?: the| my)? #(?: pause| hold)?|# pause)$)");

// "Start the timer" starts a new one.
const Expression kResume(
    R"(^(?:(?:resume|continue|unpause)(?: the| my)? #(?: again| resume)?|(?:re)?start(?: the| my)? # again|# resume)$)");

// "Change the timer to 10 minutes" gives "10 minutes", but "add 5 minutes to the timer" keeps its
// "add", which sets an extension apart from a new length.
const Expression kChange(
    R"(^(?:(?:change|move|update|reset|push|switch|adjust|extend) (?:the|my) # (?:(?:to|for|until) )?(?P<value>.+)|)"
    R"((?P<value>add .+) to (?:the|my) #)$)");

// Every part is optional, so a match alone proves nothing and the groups have to be looked at. "A
// new" stands before "a", or "new" would end up in `lead`.
const Expression kSet(R"(^(?:(?P<verb>set|start|make|create|add|put on)(?: me| us)?(?: up)? )?)"
                      R"((?:(?:another|a new|an|a|new|(?P<definite>the|my)) )?(?P<lead>.*?)$)");
const Expression kSetEnd(R"( (?:on|going)$)");
const Expression kValue(R"(^(?:for|to|at|of|on) (?P<value>.+)$)");
// "For pasta, 10 minutes" gives the name "pasta" and the rest "10 minutes". Digits are no letters,
// so "for 10 minutes" does not match.
const Expression kNamed(R"(^(?:called|named|labell?ed|for(?: the| my)?) (?P<name>\p{L}{3,}),?(?: (?P<rest>.*))?$)");
const Expression kNamedAfter(R"(^(?P<value>.+) (?:for|called|named) (?:the )?(?:my )?(?P<name>\p{L}+)$)");

// A fragment for the patterns below. It is built at program start in order of definition, so it
// has to stay above them.
const std::string kReminder = R"((?:(?P<name>[\p{L}'-]+?) )?reminders?(?: (?P<about>.+))?)";

// Each branch has its own `about`, which keeps its preposition: "what reminders do i have for
// tomorrow" gives "for tomorrow".
const Expression kWhichReminders(
    R"(^(?:(?:what|which|how many)(?: other)? reminders?(?: do i have| have i got| are there| are coming up| are set)?)"
    R"((?: left| set| coming up)?(?: (?P<about>.+))?|)"
    R"((?:what are|what is|what's|show(?: me)?|list|read(?: me)?|tell me|when is|when's)(?: all)?(?: of)? (?:my|the) )"
    R"((?:next |upcoming )?reminders?(?: (?P<about>.+))?|)"
    R"((?:do i have|have i got|are there|is there|any)(?: an?| any)?(?: other)? reminders?(?: set)?(?: (?P<about>.+))?|)"
    R"(my reminders(?: (?P<about>.+))?|when will you remind me(?: (?P<about>.+))?|)"
    R"(what (?:do i (?:need|have) to|should i|am i supposed to) remember(?: (?P<about>.+))?)$)");
const Expression kCancelReminder(R"(^(?:cancel|delete|remove|clear|forget|drop|dismiss|turn off|get rid of) )"
                                 R"((?:(?:(?P<all>all(?: of)?(?: the| my)?|every)|the|my|that|this|both) )?)" +
                                 kReminder + "$");
// The last "to" divides the sentence: "move my reminder to call mom to 5pm" is about "to call mom"
// and has the value "5pm". A shift keeps its "by", so "by an hour" differs from a new time.
const Expression kMoveReminder(R"(^(?:move|change|reschedule|push|shift|postpone) (?:the|my|that) )" + kReminder +
                               R"( (?:(?:to|until|till) (?P<value>.+)|(?P<value>by .+))$)");
// "Don't remind me" counts only with a closing "any more", while "stop reminding me" needs none.
const Expression kNoReminder(R"(^(?:stop reminding me (?P<about>(?:to|about|of) .+)|)"
                             R"((?:don't|do not) remind me (?P<about>(?:to|about|of) .+) any ?more)$)");
// Used twice in kNoAlarm because the time may come first or last: "tomorrow i don't need an
// alarm", "no alarm for tomorrow".
const std::string kNotNeeded = "(?:i (?:don't|dont|do not) need|no) (?:an |the |my |any )?alarm(?: any ?more)?";
const Expression kNoAlarm("^(?:(?P<time>.+?),? " + kNotNeeded + "|" + kNotNeeded + "(?: (?:for )?(?P<time>.+))?)$");
constexpr std::string_view kAboutLeads[] = {"to", "about", "for", "of", "on", "at", "from"};

// Entries have to follow the order in which ClockSpeech declares its members, as C++ demands of
// designated initializers. The table stands last because it uses the objects above, which are set
// up from top to bottom. Times go through the same ParseTime as other English phrases.
const time::ClockSpeech kSpeech = {
    .signs = kSigns,
    .idle = kIdle,
    .negations = kNegations,
    .max_words = 17,
    .spelling = kSpelling,
    .courtesies = kCourtesies,
    .correction = kCorrection,
    .value_leads = kValueLeads,
    .snooze = Snooze,
    .awake = kAwake,
    .time_left = kTimeLeft,
    .wake = kWake,
    .longer = kLonger,
    .cooking = kCooking,
    .not_woken = kNotWoken,
    .clock_word = FindClockWord,
    .is_name = IsName,
    .name_leads = true,
    .capital_names = false,
    .questions = kQuestions,
    .cancel = kCancel,
    .pause = kPause,
    .resume = kResume,
    .change = kChange,
    .set = kSet,
    .set_end = kSetEnd,
    .value = kValue,
    .named = kNamed,
    .named_after = kNamedAfter,
    .which_reminders = kWhichReminders,
    .cancel_reminder = kCancelReminder,
    .move_reminder = kMoveReminder,
    .no_reminder = kNoReminder,
    .no_alarm = kNoAlarm,
    .about_leads = kAboutLeads,
    .duration = SpokenDuration,
    .parse_time = ParseTime,
    .hour_lead = "at ",
    .series = kSeries,
};

}  // namespace

std::optional<core::Intent> ClockCommand(std::string_view text) { return time::ClockCommand(text, kSpeech); }

}  // namespace kesp::lang::en
