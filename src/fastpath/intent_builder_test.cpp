/*
 * Checks the builder through the matcher, from a typed sentence to the finished intent or refusal.
 * A small made-up language and a fake time extractor stand in for real ones, and Built turns each
 * outcome into one line of text. The tables list that expected line first, then the sentences that
 * must produce it. One test runs with the fake extractor and two with none, as a missing extractor
 * changes what the builder can decide.
 */
#include "fastpath/intent_builder.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {
namespace {

// Knows these phrases; an earlier one wins.
class FewTimes final : public TimeExtractor {
 public:
  // The order of the phrases decides the outcome. "tomorrow at 8" must come before "tomorrow", or
  // the hour would be left over. "at 10" comes before "friday", so in "Friday to leave at 10" the
  // hour is the found time and the day is what remains, which leads to the G08 refusal. The kind
  // of time and the reference are ignored.
  std::optional<Phrase> FindTime(std::string_view text, core::TimeKind, const Time&) const override {
    for (const std::string_view phrase :
         {"every monday", "tomorrow at 8", "at 10", "friday", "tomorrow", "christmas", "weekly"}) {
      // Finds the phrase inside longer words as well. The offset from the lowered copy is used on
      // the original text, so lowering must not change the length of what comes before.
      const size_t start = text::Lower(text).find(phrase);
      // The end is exclusive, as the builder takes end - start for the length.
      if (start != text.npos) return Phrase{.start = start, .end = start + phrase.size()};
    }
    return std::nullopt;
  }
};

// Each template is there for a different path through the builder. "reminder" lets the time decide
// between reminder and to-do, "task" can capture a time of its own ahead of the slot, "plain" has
// a slot but wants no time, and "event" is an appointment, which gets no courtesies back. The last
// three differ in how strictly they take a time. "to" is both a dangling end and a title lead on
// purpose: "to call Anna" must not pass for a time. Changing a word list here can change the
// expected lines of several tests.
const Language kLanguage = {
    .code = "xx",
    .lexicon = {.conjunctions = {"and"},
                .dangling_ends = {"at", "to", "with"},
                .recurrence = {"every", "weekly"},
                .max_words = 14,
                .title_leading = {"the", "a", "to"},
                .reminder_leading = {"about", "that"},
                .no_content = {"that", "list", "down"},
                .noun_times = {"christmas", "weekly"},
                .time_leads = {"for"},
                .time_fillers = {"still", "planned"},
                .hour_lead = "at",
                .polite_prefixes = {"please", "could you"},
                .trailing_fillers = {"please", "thanks", "thank you"}},
    .slot_kinds = {{.name = "tt", .punctuation = true, .content = Content::kTitle},
                   {.name = "rt", .punctuation = true, .content = Content::kTitle},
                   {.name = "item", .max = 6, .content = Content::kTitle},
                   {.name = "text", .punctuation = true, .content = Content::kMessage},
                   {.name = "clause", .max = 1, .content = Content::kMessage},
                   {.name = "content", .punctuation = true, .content = Content::kFree},
                   {.name = "person1", .max = 1},
                   {.name = "time", .max = 6}},
    .templates =
        {{.id = "list", .capability = "list.add", .patterns = {"add {item} to {_l=my list}"}, .features = {"new"}},
         {.id = "verbatim",
          .capability = "message.send",
          .patterns = {"write {person1} : {text}", "write {person1} , {text}"},
          .verbatim = true},
         {.id = "reported", .capability = "message.send", .patterns = {"tell {person1} {clause=(to|that)} {text}"}},
         {.id = "note", .capability = "note.create", .patterns = {"[( new )] note [:] {content}"}, .capture = true},
         {.id = "reminder",
          .capability = "reminder.create",
          .patterns = {"remind me {rt}"},
          .time_slot = "rt",
          .time_kind = core::TimeKind::kReminder,
          .time_decides = true},
         {.id = "task",
          .capability = "todo.create",
          .patterns = {"task by {time=friday} {tt}", "task [:] {tt}"},
          .capture = true,
          .time_slot = "tt"},
         {.id = "plain", .capability = "entry.create", .patterns = {"entry {tt}"}, .time_slot = "tt", .no_time = true},
         {.id = "event",
          .capability = "event.create",
          .patterns = {"book {tt}"},
          .time_slot = "tt",
          .time_kind = core::TimeKind::kAppointment},
         {.id = "calendar",
          .capability = "calendar.show",
          .patterns = {"show {time}"},
          .time_capture = TimeCapture::kTimeOrNothing},
         {.id = "free", .capability = "calendar.free", .patterns = {"free {time}"}, .time_capture = TimeCapture::kTime},
         {.id = "move",
          .capability = "event.move",
          .patterns = {"move it to {time}"},
          .time_capture = TimeCapture::kTimeOrHour}},
};

// Gives the intent or the refusal as one line. The matcher is compiled anew for each sentence, so
// no state carries over between them.
std::string Built(std::string_view text, const TimeExtractor* time) {
  const auto matcher = Matcher::Compile(kLanguage, {.time = time});
  // A language that does not compile shows up as a mismatch with the error's text instead of a
  // crash.
  if (!matcher) return matcher.error().text();
  const auto [understanding, report] = (*matcher)->Match(text, "", {});
  // A refusal reads as guard, space, reason, which is why expected lines begin with "G12" or the
  // like. Of several intents, the first alone is compared.
  return report.matched ? core::Told(understanding.intents.front()) : report.guard + " " + report.reason;
}

// Runs without an extractor, as none of these templates has a time slot. The cases pin down which
// marks and courtesies belong to the text. "Write Anna, come please!" keeps everything because the
// template is verbatim, while "Tell Anna to say thank you please" keeps "thank you" and stops at
// "please". "Tell Anna that is it on?" keeps its question mark since the request was not polite;
// "Could you tell Anna to call me?" loses it.
TEST(IntentBuilder, TakesTextsAsTheyWereWritten) {
  core::Expect(
      [](std::string_view text) { return Built(text, nullptr); },
      {
          {"list.add | item milk (fresh) | +new", {"Add milk (fresh) to my list."}},
          {"list.add | item 5 $ | +new", {"Add 5 $ to my list", "Add \"5 $\" to my list"}},
          {"message.send | person Anna | text it costs 5 $ :) | verbatim", {"Write Anna: it costs 5 $ :)"}},
          {"message.send | person Anna | text -5 degrees! 🥶 | verbatim", {"Write Anna: -5 degrees! 🥶"}},
          {"message.send | person Anna | text hello. | verbatim",
           {"Write Anna: „hello.“", "Write Anna, \"hello.\"", "\"Write Anna: hello.\"", "Write Anna: hello."}},
          {"message.send | person Anna | text hello | verbatim", {"Write Anna: 'hello'.", "Write Anna, - hello -"}},
          {"message.send | person Anna | text \"a\" or \"b\" | verbatim", {"Write Anna: \"a\" or \"b\""}},
          {"note.create | content milk (2 €)",
           {"Note milk (2 €).", "(Note) milk (2 €)!", "Note… milk (2 €)…", "Note … milk (2 €)"}},

          {"message.send | person Anna | text got it, thank you. | verbatim", {"Write Anna: got it, thank you."}},
          {"message.send | person Anna | text come please! | verbatim", {"Write Anna, come please!"}},
          {"note.create | content say thanks, please", {"Note say thanks, please"}},
          {"message.send | clause to | person Anna | text say thank you", {"Tell Anna to say thank you please"}},
          {"message.send | clause to | person Anna | text call me",
           {"Tell Anna to call me, thank you", "Could you tell Anna to call me?", "Tell Anna to call me please"}},
          {"message.send | clause that | person Anna | text is it on?", {"Tell Anna that is it on?"}},
          {"G12 empty content", {"Note that", "Note list down"}},
      });
}

// Covers the split into title and time, and the captures that may hold a time alone. In "The milk
// for tomorrow", dictated with a second sentence, "The" stays but the time lead "for" still goes.
// "Remind me tomorrow" succeeds without a title, whereas "Remind me about Christmas" fails,
// because "about" shows that a title was meant and none is left. "Move it to 10" finds its hour
// through the added "at", but "Free 10" gets no such help and is refused.
TEST(IntentBuilder, PartsTitleAndTime) {
  const FewTimes time;
  core::Expect(
      [&](std::string_view text) { return Built(text, &time); },
      {
          {"reminder.create | time tomorrow at 8 | title rubbish",
           {"Remind me tomorrow at 8 about the rubbish", "Remind me about the rubbish tomorrow at 8.",
            "Remind me that, the rubbish (tomorrow at 8)", "Remind me about rubbish for tomorrow at 8 thank you"}},
          {"reminder.create | time Friday | title call | title_rest Anna", {"Remind me to call Friday Anna"}},
          {"todo.create | title say thank you", {"Remind me to say thank you"}},
          {"todo.create | title buy milk", {"Remind me to buy milk, thanks", "Remind me to buy milk. Thanks!"}},
          {"reminder.create | time Christmas | title call Anna", {"Remind me at Christmas to call Anna"}},
          {"event.create | time Christmas | title dinner | title_rest with Anna", {"Book dinner Christmas with Anna"}},
          {"G12 the time may belong to the next word",
           {"Remind me to buy a Christmas tree", "Task send the weekly report"}},
          {"reminder.create | time tomorrow", {"Remind me tomorrow"}},
          {"G12 empty title",
           {"Remind me about Christmas", "Task for tomorrow", "Task list", "Task list tomorrow", "Entry the",
            "Remind me the"}},
          {"G12 series word left in the title: the time is only partly understood", {"Task every second Friday swim"}},
          {"todo.create | time Friday | title milk", {"Task milk (Friday)"}},
          {"G12 title begins with „and“", {"Remind me and Anna to buy milk tomorrow"}},
          {"todo.create | time friday | title swim tomorrow", {"Task by friday swim tomorrow"}},
          {"G08 more than one time expression", {"Remind me Friday to leave at 10", "Task by friday at 10 swim"}},
          {"entry.create | title swim tomorrow", {"Entry swim tomorrow"}},
          {"event.create | time at 10 | title dinner", {"Book a dinner at 10 thanks"}},

          {"todo.create | body And thank you. | time tomorrow | title The milk | +capture",
           {"Task: The milk tomorrow. And thank you.", "Task: The milk for tomorrow. And thank you."}},
          {"todo.create | body Or run. | title swim every Monday | +capture", {"Task swim every Monday. Or run."}},
          {"todo.create | title a b c d e f g h i j k l m n, thanks | +capture",
           {"Task a b c d e f g h i j k l m n, thanks"}},
          {"note.create | content Milk. And bread (2)! | +capture", {"Note Milk. And bread (2)!"}},

          {"calendar.show | time tomorrow", {"Show tomorrow still", "Show planned still tomorrow"}},
          {"calendar.show", {"Show still planned"}},
          {"calendar.free | time tomorrow", {"Free tomorrow still"}},
          {"event.move | time 10", {"Move it to 10"}},
          {"event.move | time Friday", {"Move it to Friday"}},
          {"G12 more than a time where only a time is expected",
           {"Show tomorrow evening", "Show forgotten", "Free still", "Free 10", "Move it to the shopping list"}},
      });
}

// Shows the three outcomes without an extractor: a slot is passed on whole as time_and_title, a
// time capture is taken unchecked, even "forgotten", and a template whose capability depends on
// the time refuses.
TEST(IntentBuilder, DoesWithoutTimes) {
  core::Expect([](std::string_view text) { return Built(text, nullptr); },
               {{"todo.create | time_and_title milk tomorrow", {"Task milk tomorrow"}},
                {"calendar.show | time forgotten", {"Show forgotten"}},
                {"G12 reminder vs. to-do needs a time extractor", {"Remind me tomorrow"}}});
}

}  // namespace
}  // namespace kesp::fastpath
