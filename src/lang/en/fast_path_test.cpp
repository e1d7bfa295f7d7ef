/*
 * Feeds English sentences to a matcher compiled from FastPath and compares what it tells with an
 * expected line. Such a line holds an intent, its slots in alphabetical order, then flags with a
 * plus sign and the word verbatim; a dash or a G code stands where no intent is expected. One
 * matcher and one fixed time serve all the matching tests, so an outcome depends on the words and
 * on whether "list" is passed along with them. The feedback pattern is tested directly, without
 * the matcher.
 */
#include "lang/en/fast_path.h"

#include "fastpath/matcher_for_tests.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/en/time.h"

namespace kesp::lang::en {
namespace {

// A fixed moment, Wednesday at ten in the morning, keeps phrases such as "tomorrow" or "on Friday
// at 10" from depending on the day of the test run.
const Time kWednesday = *ParseRfc3339("2026-03-11T10:00:00-05:00");
// Compile gets the address of this object, so it must outlive the matcher. It does: the matcher is
// a local static built later, and statics are destroyed in reverse order.
const fastpath::TimeExtractorForTests<ExtractTime> kTime;

// Compiled on the first call and reused by the tests after it. "Big Bertha" is the one device name
// given by hand, which is why "Big Bertha on" can be understood below, while "Kitchen on" is
// refused. Any other device in these tests has to be recognized by the words themselves.
const fastpath::Matcher& Matcher() {
  static const auto matcher =
      fastpath::Matcher::Compile(FastPath(), {.names = {{"devalias", {"Big Bertha"}}}, .time = &kTime}).value();
  return *matcher;
}

// Matches with an empty second argument, as opposed to UnderstoodInList. The difference shows in
// "Next", which gives G01 here and system.next there.
std::string Understood(std::string_view sentence) { return Told(Matcher().Match(sentence, "", kWednesday)); }
std::string UnderstoodInList(std::string_view sentence) { return Told(Matcher().Match(sentence, "list", kWednesday)); }

// Neither "barbecue" nor "haircut" is among the event words of Rules, so here the verb or the time
// has to show that an event is meant.
TEST(EnglishFastPath, MovesAndPlansWhatHasAnyName) {
  // The preposition is part of the time where it matters: "by an hour" tells how far to move,
  // whereas the "for" of "for Friday at 3" is left out. "Set a reminder for" takes a time, as in
  // "for 6 pm", but not a thing, as in "for the dentist". A message to be sent at 6 pm must not
  // turn into an event by way of "schedule".
  core::Expect(Understood,
               {
                   {"event.move | event barbecue | time by an hour", {"Move the barbecue back by an hour"}},
                   {"event.create | time Friday at 3 | title haircut", {"Schedule a haircut for Friday at 3"}},
                   {"event.create | time Friday at 3 | title Dentist appointment", {"Dentist appointment Friday at 3"}},
                   {"query.calendar | time this weekend", {"What are we doing this weekend?"}},
                   {"reminder.create | time 6 pm", {"Set a reminder for 6 pm"}},
                   {"G12", {"Schedule a message to Anna for 6 pm", "Set a reminder for the dentist"}},
               });
}

TEST(EnglishFastPath, System) {
  // Politeness and a leading "OK," or "No," do not change the command, and "don’t bother" must
  // work with a curly apostrophe too. A bare "Meeting" says too little to act on and is treated
  // like an empty sentence or a lone question mark: all of them give G01.
  core::Expect(Understood, {
                               {"system.stop", {"Stop!", "OK, stop it", "Be quiet", "Stop talking please"}},
                               {"system.cancel", {"Never mind", "Okay, forget it", "No, cancel", "don’t bother"}},
                               {"system.repeat", {"What did you just say?", "Say that again please"}},
                               {"system.help", {"Help", "What can you do?"}},
                               {"system.undo", {"Take that back"}},
                               {"G01", {"Next", "Meeting", "", "?"}},
                               {"-", {"Okay cancel that"}},
                           });
  // These refer to entries of a list and are matched with "list" as the second argument. An entry
  // can be picked by its place or by a name, but the ordinals have a limit: "second" is understood
  // and "sixth" is not.
  core::Expect(UnderstoodInList, {
                                     {"system.next", {"Next", "Show me more"}},
                                     {"system.select | ordinal second", {"Take the second one"}},
                                     {"system.select | name Anna Berg", {"The one with Anna Berg"}},
                                     {"-", {"Take the sixth one"}},
                                 });
}

TEST(EnglishFastPath, Questions) {
  core::Expect(
      Understood,
      {
          {"query.list | list shopping list", {"What's on my shopping list?", "Whats on the shopping list"}},
          {"-", {"Read me the groceries"}},
          {"query.todos | person i", {"what do i have to do?", "what do i have open"}},
          {"query.todos", {"What's on my to-do list?", "What are my to-dos?", "What are my tasks"}},
          {"query.todos | person my wife", {"What does my wife have left?"}},
          {"agent.status | topic quote", {"Is Zededa done with the quote?", "How far along is Zededa with the quote?"}},
          {"query.calendar | time this week | +customer", {"What customer appointments do I have this week?"}},
          {"query.calendar | +next", {"When is my next appointment?"}},
          {"query.calendar | time tomorrow",
           {"What do I have tomorrow, thanks", "Hey kesp, what do I have tomorrow", "What's on my calendar tomorrow?",
            "Do I have anything tomorrow?", "Do I have any meetings tomorrow?",
            "What are my appointments for tomorrow?", "What do I have planned for tomorrow?"}},
          {"query.calendar", {"What's on my calendar?", "What do I have coming up?"}},
          {"query.free_time | time on Friday at 10", {"Am I free on Friday at 10?"}},
          {"query.free_time | time Friday evening", {"Is Friday evening free?"}},
          {"G12", {"What's on TV tonight?", "What do I have forgotten?", "Am I free to go?"}},
          {"query.event_search | event next dentist appointment", {"When's my next dentist appointment?"}},
          {"query.event_search | event dentist", {"When is the dentist?"}},
          {"-", {"When is the doctor back?"}},
          {"query.event_search | event appointment with Dr. Miller", {"When is my appointment with Dr. Miller?"}},
          {"query.event_search | event dentist",
           {"When do I have the dentist?", "When do I have to be at the dentist?"}},
          {"-", {"When do I have the delivery?"}},
      });
}

// Slots keep the words as they were said, capitals included: "Milk on the shopping list, please"
// gives "Milk", and "add milk" gives "milk". One thing to add goes into item, several go together
// into items, with their commas and the "and".
TEST(EnglishFastPath, ListsAndEvents) {
  // Words behind the time do not join those before it: "Meeting the day after tomorrow at 10 with
  // Anna" gives the title "Meeting" and the title_rest "with Anna". A number in a title must not
  // be taken for an hour, so "dinner for two tomorrow" has only "tomorrow" as its time. A sentence
  // with two orders, such as "Cancel the meeting and tell Anna", is refused as a whole rather than
  // half done. "Meeting on Monday at 10 is cancelled" reports something and must not create that
  // meeting.
  core::Expect(
      Understood,
      {
          {"list.add | item milk | list shopping list",
           {"Can you please add milk to my shopping list?", "Put milk on the shopping list",
            "Add also milk to the shopping list", "Add milk to my shopping list too"}},
          {"list.add | item Milk | list shopping list", {"Milk on the shopping list, please"}},
          {"G12", {"Look on the shopping list", "I need milk on the shopping list"}},
          {"list.add | items bread, eggs and salt | list shopping list",
           {"Put bread, eggs and salt on the shopping list", "For the shopping list: bread, eggs and salt"}},
          {"event.create | time tomorrow at 10 | title Meeting with Anna", {"Meeting with Anna tomorrow at 10"}},
          {"event.create | time the day after tomorrow at 10 | title Meeting | title_rest with Anna",
           {"Meeting the day after tomorrow at 10 with Anna"}},
          {"event.create | time next Wednesday at noon | title lunch with Anna",
           {"Schedule lunch with Anna next Wednesday at noon",
            "Add lunch with Anna next Wednesday at noon to my calendar"}},
          {"event.create | time May 3rd | title Helga's birthday", {"Put Helga's birthday on my calendar for May 3rd"}},
          {"event.create | time tomorrow at noon | title lunch with Anna",
           {"Add lunch with Anna to my calendar tomorrow at noon"}},
          {"event.create | time on Thursday at 2 pm | title Appointment at the dentist",
           {"Appointment at the dentist on Thursday at 2 pm"}},
          {"event.create | time tomorrow | title dinner for two", {"Book dinner for two tomorrow"}},
          {"event.create | time tomorrow at 10 | title Dentist", {"Dentist tomorrow at 10"}},
          {"event.create | time on Saturday at 10 | title haircut", {"Book me a haircut on Saturday at 10"}},
          {"event.create | time from Monday to Friday | title vacation", {"Schedule vacation from Monday to Friday"}},
          {"event.cancel | event meeting on Monday", {"Cancel the meeting on Monday"}},
          {"event.move | event meeting | time 3pm", {"Move the meeting to 3pm"}},
          {"event.move | event dentist | time Thursday", {"Move the dentist to Thursday"}},

          {"G03", {"Cancel the meeting and tell Anna", "Move the meeting to Friday and tell Anna"}},
          {"G12",
           {"Move the milk to the shopping list", "Add lunch to my calendar before the meeting",
            "Put it on my calendar", "Add an appointment to the calendar"}},
          {"G13", {"Meeting on Monday at 10 is cancelled", "Delete the meeting"}},
      });
}

// The names behind "Tell" decide between two intents: Zededa and Claude Code are agents from Rules
// and get a task, while other people get a message, as the next test shows.
TEST(EnglishFastPath, AgentsAndCalls) {
  // A full stop that was said stays in the delegated text, hence the two separate expectations for
  // "check the logs". "Research trains to Rome" names no agent, and its verb stays in the text.
  // Calls accept "mom", "him" and "our landlord" in small letters, but not "anna", whose spelling
  // does not show a name. The full stop of "Dr." must not end the sentence. "On her mobile" goes
  // to the phone slot and not to the person.
  core::Expect(Understood, {
                               {"agent.delegate | text check the logs", {"Tell Zededa to check the logs"}},
                               {"agent.delegate | text check the logs.",
                                {"Tell Zededa: check the logs.", "Let Zededa check the logs.",
                                 "Claude Code: check the logs.", "Task for Claude Code: check the logs."}},
                               {"agent.delegate | text Research trains to Rome", {"Research trains to Rome"}},
                               {"call.start | person mom", {"call mom", "Ring mom back", "please give mom a call"}},
                               {"call.start", {"Make a call"}},
                               {"call.start | person our landlord", {"Please call our landlord now"}},
                               {"call.start | person Dr. Anna Miller", {"Call Dr. Anna Miller"}},
                               {"call.start | person my wife | phone mobile", {"Call my wife on her mobile"}},
                               {"call.start | person him", {"Call him", "Please call him back"}},
                               {"call.start | person Boss", {"Call the Boss", "I'd like to call the Boss"}},
                               {"-", {"call anna"}},
                           });
}

// How the text is attached decides what becomes of it. Behind a colon it is marked verbatim.
// Behind "that", "to" or "when" it is reported speech: the clause slot then holds that word and
// verbatim is absent, so "Tell Anna to call me" yields "call me" with the clause "to".
TEST(EnglishFastPath, Messages) {
  core::Expect(Understood,
               {
                   {"message.send | person Anna | text I'm late. | verbatim",
                    {"Text Anna: I'm late.", "Text Anna, I'm late.", "Message to Anna I'm late.",
                     "Send Anna a quick message: I'm late."}},
                   {"message.send | person Anna Berg | text I'm late | verbatim",
                    {"Message to Anna Berg: I'm late", "Send a message to Anna Berg, I'm late"}},
                   {"message.send | channel Signal | person Anna Berg | text I'm late | verbatim",
                    {"Send a message to Anna Berg via Signal I'm late", "Signal to Anna Berg: I'm late",
                     "Text Anna Berg on Signal: I'm late", "Send Anna Berg a Signal message: I'm late"}},
                   {"message.send | person Anna | text I got the package, thank you | verbatim",
                    {"Write Anna: I got the package, thank you"}},
                   {"message.send | clause that | person my wife | text I am late", {"Tell my wife that I am late"}},
                   {"message.send | clause to | person Anna | text call me", {"Could you tell Anna to call me?"}},
                   {"message.send | channel WhatsApp | clause that | person Anna | text I'm late",
                    {"WhatsApp to Anna that I'm late", "Tell Anna on WhatsApp that I'm late",
                     "Write to Anna via WhatsApp that I'm late"}},
                   {"message.send | channel email | person my boss | text about the invoice",
                    {"email my boss about the invoice"}},
                   {"message.send | person Anna | text yes! | +override_direct | verbatim",
                    {"Text Anna right away, without asking: yes!"}},
                   {"message.send | person him | text on my way | +reply | verbatim", {"Reply to him on my way"}},
                   {"message.send | text works for me | +reply | verbatim", {"Reply: works for me"}},
                   {"message.send | clause that | person her | text I'm late", {"Tell her that I'm late"}},
                   {"message.send | person family group | text Sunday works | verbatim",
                    {"Text the family group: Sunday works", "Write in the family group: Sunday works"}},
                   {"message.send | ordinal second | +reply | verbatim", {"Respond to the second message"}},
                   {"message.send | ordinal second | text yes | +reply | verbatim", {"Answer the second message: yes"}},

                   {"message.send | person Anna | text I'm running late",
                    {"Tell Anna I'm running late", "Let Anna know I'm running late"}},
                   {"message.send | person my wife | text I'll be late", {"Text my wife I'll be late"}},
                   {"message.send", {"Send a message", "Write a new message"}},
                   {"G12", {"Tell Anna I'll wait for her"}},

                   // Whom it is for, and where the text begins, must be plain.
                   {"G12",
                    {"Reply to Anna, Bob: yes", "Text Anna right away, Bob and Carl: yes",
                     "Message to Mrs. Berg I'm late", "Message to Anna Berg I'm late"}},
                   {"message.send | person Anna, Bob and Carl | text party at 8 | verbatim",
                    {"Write Anna, Bob and Carl: party at 8"}},
                   {"message.send | clause when | person Anna | text she's coming", {"Ask Anna when she's coming"}},
                   {"message.send | person Anna | text I'm late | verbatim",
                    {"Send a message to Anna saying I'm late", "Shoot Anna a text saying I'm late"}},
                   {"G09", {"Text Anna: count me in"}},
                   {"G15", {"Text Anna: how much is it"}},
                   {"-", {"Text Everybody: hello", "Tell Dad we arrived safely"}},
               });
}

TEST(EnglishFastPath, TasksAndReminders) {
  // The title must neither lose nor gain words. "Remind me in ten minutes to buy tickets for
  // Friday" keeps "for Friday" in the title, since the time has already been given. A "thank you"
  // behind a comma is politeness, but in "Remind me to say thank you" it is the task itself. "To
  // not forget" stays a title, while "not to buy" is a negation and gives G07. An assignee with a
  // surname needs the colon: "Task for Anna Berg: write the report" works, a comma or nothing in
  // its place gives G12.
  core::Expect(
      Understood,
      {
          {"todo.create | title buy milk",
           {"New task: buy milk", "To-do buy milk", "Add a to do to buy milk", "Add buy milk to my todo list",
            "task colon buy milk", "Add this as a task: buy milk"}},
          {"todo.create | time by Friday | title buy milk", {"To-do by Friday: buy milk", "Task: buy milk by Friday"}},
          {"todo.create | time tomorrow | title buy milk",
           {"Task for tomorrow: buy milk", "Task: buy milk for tomorrow"}},
          {"todo.create | person my wife | title buy milk", {"Todo for my wife: buy milk"}},
          {"todo.create | person me | title buy milk", {"Add a task for me: buy milk"}},
          {"todo.create | person Anna Berg | title write the report", {"Task for Anna Berg: write the report"}},
          {"todo.create | person Anna | time by tomorrow | title take out the trash",
           {"Anna should take out the trash by tomorrow"}},
          {"todo.complete | title buy milk", {"Check off buy milk", "Mark the task buy milk as done"}},
          {"reminder.create | person me | time tomorrow at 8 | title call Anna",
           {"Remind me tomorrow at 8 to call Anna", "Remind me to call Anna tomorrow at 8",
            "Remind me please tomorrow at 8 to call Anna"}},
          {"reminder.create | person me | time biweekly | title water the plants",
           {"Remind me to water the plants biweekly"}},
          {"reminder.create | person me | time a week from tomorrow | title call Anna",
           {"Remind me a week from tomorrow to call Anna"}},
          {"reminder.create | person me | time on Easter Monday | title call Anna",
           {"Remind me on Easter Monday to call Anna"}},
          {"reminder.create | person me | time at five to three pm | title leave",
           {"Remind me at five to three pm to leave"}},
          {"reminder.create | person me | time on Friday at 3pm | title dentist",
           {"Remind me on Friday at 3pm about the dentist"}},
          {"reminder.create | person Anna | time tomorrow | title bring the keys",
           {"Remind Anna to bring the keys tomorrow"}},
          {"reminder.create | person me | time tonight | title check the oven again",
           {"Remind me to check the oven again tonight"}},
          {"reminder.create | person me | time in ten minutes | title buy tickets for Friday",
           {"Remind me in ten minutes to buy tickets for Friday"}},
          {"reminder.create | person me | time at eight | title pick up the kids ’ shoes",
           {"Remind me at eight to pick up the kids ’ shoes"}},
          {"todo.create | person me | title call Anna",
           {"Remind me to call Anna", "Remind me to call Anna, thank you"}},
          {"todo.create | person me | title say thank you", {"Remind me to say thank you"}},
          {"todo.create | person me | title not forget the milk", {"Remind me to not forget the milk"}},
          {"todo.create | title save the list", {"Task: save the list"}},

          {"G02", {"Task: buy milk, no wait, bread"}},
          {"G03", {"Remind me to buy milk and call Anna"}},
          {"G04", {"Task: buy milk?"}},
          {"G06", {"Remind me maybe tomorrow to buy milk"}},
          {"G07", {"Remind me not to buy milk"}},
          {"G08", {"Remind me on Monday or on Tuesday to buy milk"}},
          {"G09", {"Task: letter to the"}},
          {"G12",
           {"To-do list", "Add a task to my to-do list", "Remind me about Christmas",
            "Remind me to buy a Christmas tree", "Remind me to send the weekly report tomorrow",
            "Dinner should be ready by 7", "Task for Anna Berg, take out the trash",
            "Task for Anna Berg take out the trash", "Task for Anna and Bob take out the trash"}},
          {"G14", {"Remind me to buy milk when it rains"}},
          {"-", {"There should be milk", "Everything must go", "Lights should go on", "Remind my wife to buy milk"}},
      });
}

// The content of a note is kept as it was said. "Maybe" is harmless there, although it makes
// "Remind me maybe tomorrow to buy milk" a refusal, and the final full stop stays.
TEST(EnglishFastPath, NotesAndIdeas) {
  // The content may stand before the command, as in "Buy milk, note that down". A second sentence
  // belongs to the note if it merely continues it, as "And bread." does, and the result then
  // carries +capture. "And call Anna tomorrow." is an order of its own, so the whole gives G03.
  // "Note that" without content is refused, unlike "Take a note" in the next test.
  core::Expect(Understood,
               {
                   {"note.create | content the code is maybe 1234.",
                    {"Note: the code is maybe 1234.", "Note to self: the code is maybe 1234.",
                     "Take a note that the code is maybe 1234.", "Note that down: the code is maybe 1234."}},
                   {"note.create | content Buy milk",
                    {"Buy milk, note that down", "Note to self: Buy milk", "Jot down that Buy milk"}},
                   {"note.create | content Buy milk. And bread. | +capture", {"Note: Buy milk. And bread."}},
                   {"idea.create | content a tree house", {"New idea: a tree house", "I have an idea, a tree house"}},
                   {"G03", {"Note: buy milk. And call Anna tomorrow."}},
                   {"G12", {"Note that", "Note that down", "Idea, write it down"}},
               });
}

// What is missing is asked for.
TEST(EnglishFastPath, Beginnings) {
  // The intent comes out with only those slots that were given: "Remind me" has its person but
  // neither time nor title, and "Text Anna" lacks only the text. Greeting the assistant or adding
  // "please" does not turn such a beginning into content.
  core::Expect(Understood,
               {
                   {"todo.create", {"New task", "Hi kesp, new task", "Add a to-do", "Create a new task, please"}},
                   {"note.create", {"Take a note", "New note"}},
                   {"idea.create", {"I have an idea!"}},
                   {"reminder.create | person me", {"Remind me"}},
                   {"message.send | person Anna", {"Text Anna", "Send Anna a message", "New message to Anna"}},
               });
}

// A room said apart from the device is told twice: area has the bare name, "kitchen", and where
// the whole phrase, "in the kitchen". In "kitchen light" the room is part of the target, and
// neither slot appears.
TEST(EnglishFastPath, Devices) {
  // The verb may settle what a number means: "Dim the bedroom to 18" sets the brightness, whereas
  // "Set the living room to 50 percent" says so by its unit. "Is the garage open?" is about the
  // home, "Is the pharmacy open?" is not. The sentences under G08 end in a time or in "again".
  // Acting on them at once would be wrong, and so would looking for a device called "lights
  // tomorrow". "Turn it on again" is nevertheless fine and fills the again slot.
  core::Expect(
      Understood,
      {
          {"device.on | target kitchen light",
           {"Please turn on the kitchen light", "Turn the kitchen light on", "Turn the kitchen light back on",
            "kitchen light on"}},
          {"device.on | target Big Bertha", {"Big Bertha on"}},
          {"device.off | area kitchen | target lights | where in the kitchen",
           {"Turn off the lights in the kitchen", "Turn the lights in the kitchen off",
            "Turn off the lights in the kitchen thank you"}},
          {"device.on | again again | target it", {"Turn it on again"}},
          {"device.off | area here | target lights | where here", {"Turn off the lights here"}},
          {"device.off | area upstairs | target lights | where upstairs", {"Turn the lights off upstairs"}},
          {"light.set | brightness 30 | target bathroom light", {"Dim the bathroom light to 30 percent"}},
          {"light.set | brightness fifty percent | target light", {"Set the light fifty percent"}},
          {"light.set | color warm white | target lamp by the sofa", {"Set the lamp by the sofa to warm white"}},
          {"light.set | change brighter | target bedroom light",
           {"Make the bedroom light brighter", "Make the bedroom light a bit brighter"}},
          {"light.set | change brighter | target living room", {"Make the living room brighter"}},
          {"light.set | brightness 50 | target living room", {"Set the living room to 50 percent"}},
          {"light.set | brightness 18 | target bedroom", {"Dim the bedroom to 18"}},
          {"light.set | change Dim | target light", {"Dim the light"}},
          {"scene.activate | mode movie mode", {"Activate movie mode"}},
          {"scene.activate | mode Good Night", {"Start the Good Night scene", "Scene Good Night"}},
          {"query.device_state | state on | target light", {"Is the light on?"}},
          {"query.device_state | area bathroom | property warm | where in the bathroom",
           {"How warm is it in the bathroom?"}},
          {"query.device_state | opening windows | state open | target windows | which Which",
           {"Which windows are still open?"}},
          {"query.device_state | opening anything | state open | target anything", {"Is anything open?"}},
          {"query.device_state | area kitchen | state on | target light | where in the kitchen",
           {"Is the light on in the kitchen?"}},
          {"query.device_state | opening the front door | state locked | target the front door",
           {"Is the front door locked?"}},
          {"query.device_state | closable garage | state open | target garage", {"Is the garage open?"}},
          {"-", {"Is the pharmacy open?"}},

          // What is to happen later or for a while is no name of a device.
          {"G08",
           {"Turn off the lights tomorrow", "Turn off the lights again", "Turn on the light in ten minutes",
            "Turn off the lights seven o'clock", "Turn off the lights in the morning"}},
          {"-", {"Turn off the bedroom light at 7", "Kitchen on"}},
      });
}

// A model may understand these; by their wording alone something else would be done.
TEST(EnglishFastPath, RatherRefusesThanDoesWrong) {
  core::Expect(
      Understood,
      {
          {"-", {"The vet called at 10", "Cancel yoga tomorrow", "Dentist yesterday at 10", "Dentist with Anna"}},
          {"G12",
           {"Reply to her later", "Reply to her email: sure", "Reply to her with a heart", "Reply to him that I agree",
            "Send a message to Anna tomorrow that I'm late", "Send a message to Anna on Monday: I'm late"}},
          {"G02", {"Text Anna that I'll be there at eight or better nine", "Text Anna that I'm late never mind"}},
          {"G03", {"Text Anna that I'm late and turn off the lights", "Cancel my appointment and reschedule it"}},

          {"G07",
           {"Move the meeting with Anna not to Friday", "Remind me tomorrow not to call Anna",
            "Remind me please not to call Anna", "Remind me tomorrow please not to call Anna"}},
          {"G08", {"Cancel the meeting on Monday and Tuesday", "Remind me every day at 8 and 20 to call Anna"}},

          // A part of the time stands apart from the rest.
          {"G08",
           {"Meeting tomorrow with Anna at 3 pm", "Meeting next week with Anna at 3 pm",
            "Remind me on Friday to leave at 8", "Remind me on Friday to leave by 5", "Remind me at 5 or 6 to leave",
            "Remind me every day except Sunday to take my pills", "Remind me about tomorrow's meeting at 8",
            "Remind me tomorrow after work to buy milk", "Task for tomorrow at 8 call Anna",
            "Meeting tomorrow with Anna at noon", "Remind me at 7 p m to leave"}},
          {"G12",
           {"Remind me hourly to drink water", "Remind me in 30 seconds to check the oven",
            "Remind me to take my pills mornings and evenings", "Remind me again in ten minutes",
            "Remind me three times a day to take my drops", "Remind me at work tomorrow to call Anna"}},

          // When something happens is not when to be told of it.
          {"G12",
           {"Remind me that the plumber is coming on Friday", "Remind me that dinner is at seven",
            "Remind me to ask Anna about Saturday", "Remind me about the 7:30 train"}},
          {"reminder.create | person me | time at five | title I need to leave",
           {"Remind me that I need to leave at five"}},
          {"G13", {"Meeting tomorrow is at 11", "Meeting tomorrow at 10 won't happen"}},
          {"G12",
           {"Add call Anna to my todo list tomorrow", "Task take out the trash is done",
            "Remind me 10 minutes before the meeting", "Remind me to call Anna an hour before the meeting tomorrow",
            "Remind me to call Anna before Friday", "Remind me to take 2 pills every 4 hours"}},
          {"-",
           {"Cancel the meeting notes", "Set my alarm to 7", "Turn on the alarm",
            "Turn off everything except the fridge", "Turn off all the lights except in the kitchen",
            "Dim the lights a bit"}},
          {"G12", {"Put that on the shopping list", "Check off apples from my shopping list"}},
          {"G12",
           {"Set the bedroom to 68", "Make the bathroom warm", "Set the heater in the bathroom to 22",
            "Set the blinds to 50 percent", "Turn down the volume"}},
          {"G09", {"Dim the lights by 30 percent"}},

          // What is done with a message is no text of one.
          {"G12",
           {"Send a message to Anna when I leave", "Send a message to Anna after I leave", "Message to Anna in an hour",
            "Send a message to Anna right now", "Message to Anna was not delivered",
            "Message to Anna telling her I'm late", "Message to Anna from yesterday"}},
          {"message.send | person Anna | text when are you coming | verbatim",
           {"Send a message to Anna when are you coming"}},
          {"message.send | person Anna | text in ten minutes I'll be there | verbatim",
           {"Message to Anna in ten minutes I'll be there"}},

          // Neither is what follows a second thought.
          {"G08",
           {"Text Anna that I'll be there at eight hold on at nine",
            "Text Anna that I'll be there at eight wait nine"}},
          {"G02", {"Text Anna that I'm late don't send it yet"}},
          {"G03", {"Text Anna that I'm late and dim the lights", "Text Anna that I'm late and play some music"}},
          {"-", {"Write Note: buy milk"}},
          {"message.send | person Anna | text lunch at noon, dinner at seven | verbatim",
           {"Text Anna: lunch at noon, dinner at seven"}},
          {"message.send | clause to | person Anna | text wait at the station at eight",
           {"Tell Anna to wait at the station at eight"}},

          // Talk of a note, a task or an appointment makes none.
          {"G12",
           {"A note was on the door", "Note from yesterday", "Idea is stupid", "Task done", "Task moved to Friday",
            "Task for Anna is done"}},
          {"-", {"Task manager is frozen", "Put on your shoes"}},
          {"G13", {"Meeting ran over", "Appointment missed", "Appointment went well", "Meeting tomorrow works for me"}},
          {"G04", {"Remind me what Anna said", "Remind me tomorrow where I parked"}},
          {"note.create | content the meeting was moved", {"Note the meeting was moved"}},
          {"todo.create | title find a plumber", {"Task find a plumber", "Put find a plumber on my to-do list"}},
          {"reminder.create | time at five | title call Anna", {"Set a reminder to call Anna at five"}},
          {"event.create | time tomorrow at 10 | title Meeting | title_rest about the lost parcel",
           {"Meeting tomorrow at 10 about the lost parcel"}},

          {"message.send | person her | text tomorrow works | +reply | verbatim", {"Reply to her tomorrow works"}},
          {"message.send | person her | text on my way | +reply | verbatim", {"Reply to her on my way"}},
          {"reminder.create | person me | time tomorrow | title call Anna before the meeting",
           {"Remind me tomorrow to call Anna before the meeting"}},
          {"device.on | target alarm system", {"Turn on the alarm system"}},
      });
}

// Goes through the same file of sentences that the benchmark is given, so sentences added there
// count for both.
TEST(EnglishFastPath, KeepsWordsWhole) { fastpath::ExpectWholeSpans(Matcher(), "testdata/sentences_en.txt"); }

// Calls the function from the language description directly, so the sentences arrive without any
// change of spelling, curly apostrophe included.
TEST(EnglishFastPath, Feedback) {
  // A leading "No," is skipped, and more may follow the phrase, as behind "Feedback:".
  for (const std::string_view text : {"That's wrong", "No, that’s not what I meant", "You got it wrong", "Wrong answer",
                                      "suggestion for kesp", "Feedback: the timer was too short"}) {
    EXPECT_TRUE(FastPath().feedback(text)) << text;
  }
  // "Feedback" must be the first word and a whole one: the first sentence has it too late, and
  // "feedbacks" fails at the word boundary. "That's" counts only if "wrong" or a suitable "not"
  // follows.
  for (const std::string_view text : {"The feedback form is broken", "feedbacks", "that's right"}) {
    EXPECT_FALSE(FastPath().feedback(text)) << text;
  }
}

}  // namespace
}  // namespace kesp::lang::en
