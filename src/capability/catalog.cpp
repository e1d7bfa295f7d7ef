// The built-in catalogue. The translator chooses by its descriptions, so a changed word can change what is understood.
#include <initializer_list>

#include "base/text.h"
#include "capability/capability.h"

namespace kesp::capability {
namespace {

// One slot as the table writes it; Make turns it into a Slot. The views refer to string literals,
// which last as long as the program, so the table can be constexpr. Slot itself owns strings and a
// vector, and memory allocated for those cannot outlast constant evaluation.
struct SlotRow {
  std::string_view name;
  // One of the eight types listed at Slot::type. Rows are filled by position, and name, type and
  // doc are all views, so swapped values still compile; the catalogue test notices a type that is
  // not among the eight.
  std::string_view type;
  bool required;
  std::string_view doc;
  // Make splits this, so "stop delete" becomes two values, and no single value can contain a
  // blank. Left out, it stands for a slot that takes words of the utterance.
  std::string_view choices = "";  // with blanks between them
};
// These two names stand for the third value of a slot, where a bare true or false would tell the
// reader of the table nothing.
constexpr bool kRequired = true;
constexpr bool kOptional = false;

// What a row says about the capability as a whole, apart from its description. The values with
// defaults come last, so a short row such as idea.create can stop after the risk.
struct Head {
  // Becomes the key of the catalogue as well as Capability::id, so each row needs an id of its
  // own.
  std::string_view id;
  // Stands before the risk. Both are views, so a row with the two in the wrong order would compile
  // and carry a risk called "P1".
  std::string_view phase;
  // The rows take it from the constants in namespace risk, so that a mistyped name does not
  // compile.
  std::string_view risk;
  // Room for one trait, although Capability::needs is a list: "due" becomes a list of one, and ""
  // an empty list. Two names in this string would end up as a single trait with a blank in it.
  std::string_view needs = "";
  // Comes after needs, so a fast-only row without a trait has to write the empty one:
  // message.react has "" before kFastOnly, list.remove has "strike" there.
  bool fast_only = false;
};
// Has no counterpart for false, as the other rows simply leave the value out.
constexpr bool kFastOnly = true;

// One capability of the table. An initializer_list only refers to its elements, and copying a Row
// does not copy them. They last here because kCatalog lives at namespace scope; a Row built inside
// a function must not be used after its lists are gone.
struct Row {
  Head head;
  std::string_view doc;
  // Make keeps this order in Capability::slots. A shared slot named here is copied into the list,
  // so a row that needs a different description or a stricter rule writes its own slot instead of
  // changing the shared one.
  std::initializer_list<SlotRow> slots;
  // Utterances in German and English where a row has them. Left out, Capability::examples is
  // empty.
  std::initializer_list<std::string_view> examples = {};
};

// The slots that several capabilities share.
constexpr SlotRow kTitle = {"title", "text", kRequired, "what it is about, verbatim"};
// The single slot of idea.create and note.create. As there is no slot for a person or a time
// beside it, everything that was said about them has to stay in this text.
constexpr SlotRow kContent = {"content", "text", kRequired, "full content, verbatim"};
// The slot is named "text", so a row that takes it can have no other slot of that name;
// mail.compose therefore keeps the subject in a slot called "subject".
constexpr SlotRow kDictated = {"text", "text", kRequired, "message body, verbatim as dictated"};
constexpr SlotRow kMailbox = {"account", "text", kOptional, "mailbox or mail account, verbatim, only when named"};
// Serves both mail.ask and query.web: the capability, not the slot, decides where the answer is
// looked for.
constexpr SlotRow kQuestion = {"question", "text", kRequired, "the question, verbatim"};
// Shares its name with kPerson, so a row takes one or the other. This one is for message.send,
// mail.compose and mail.forward, which need somebody to send to.
constexpr SlotRow kRecipient = {"person", "person", kRequired, "recipient"};
// Optional even in rows whose description speaks of a person, such as message.react and
// message.default, so the catalogue alone does not guarantee that these have one.
constexpr SlotRow kPerson = {"person", "person", kOptional, "who it is for / to"};
// For rows that make sense without a time, such as query.calendar. The name "time" is also that of
// kWhen, kWhenSaid and kEventDay, so a row can take just one of the four.
constexpr SlotRow kTime = {"time", "time", kOptional, "time expression, verbatim"};
constexpr SlotRow kWhen = {"time", "time", kRequired, "when"};
// Differs from kWhen in its description alone, which asks for the words as they were spoken. An
// edit of one does not reach the rows of the other: kWhen serves reminder.create and event.create,
// this one query.free_time and clock.alarm.
constexpr SlotRow kWhenSaid = {"time", "time", kRequired, "when, verbatim"};
// list.clear does not use this slot but has a required one of the same name: an item can be added
// without naming a list, while emptying one asks for its name.
constexpr SlotRow kList = {"list", "list", kOptional, "list name, verbatim"};
constexpr SlotRow kProject = {"project", "project", kOptional, "which project, verbatim, only when named"};

// The two raw literals join into one text; the blank at the end of the first keeps the examples
// apart. They are raw because the examples contain quotation marks.
constexpr SlotRow kEvent = {"event", "text", kRequired,
                            R"(which event, verbatim (title, person, day: "der Termin beim Zahnarzt", )"
                            R"("der Termin mit Anna morgen"))"};
// Tells on which day the event lies, for event.cancel and event.delete. event.move cannot take it,
// as its own "time" holds the new time; there the old day has to stay in the words of kEvent, as
// in "der Termin mit Anna morgen".
constexpr SlotRow kEventDay = {"time", "time", kOptional, "the day of the event, verbatim, only when said"};
// A length has the type "time" too, as there is no separate type for durations; the slot name
// tells the two apart.
constexpr SlotRow kEventLength = {"duration", "time", kOptional, "duration expression"};

// Gives three choices. It is for clock.query, clock.cancel and clock.change, which deal with
// several kinds; clock.timer and clock.alarm name the kind by their id.
constexpr SlotRow kClockKind = {"kind", "text", kOptional, "timer, alarm or reminder", "timer alarm reminder"};
// For clock.pause and clock.resume this is the only slot, and an optional one, so these two may
// arrive without saying which timer is meant.
constexpr SlotRow kClockName = {"name", "text", kOptional, "label, e.g. Pizza, Training"};
// Optional in each row that has it, clock.timer included, so a timer may come without a length.
// The name "duration" is also that of kEventLength, and a row can hold only one of them.
constexpr SlotRow kClockLength = {"duration", "time", kOptional, R"(duration, verbatim ("2:30", "zehn Minuten"))"};

// An empty target has a meaning of its own, the light of the room, and the description says so.
// The sentence is split over two raw literals, which the language joins without adding a blank.
constexpr SlotRow kDevice = {"target", "device", kOptional,
                             R"(device, light or group as spoken, verbatim ("das Licht", "Deckenlampe", )"
                             R"("alle Lampen"); empty = the room's light)"};
// Holds a room or a floor but has the type "device", as the types know none for places. It goes
// with kDevice in four of the five device rows; scene.activate has neither and puts the scene into
// "mode".
constexpr SlotRow kArea = {"area", "device", kOptional,
                           R"(room or floor as spoken, without preposition ("Büro", "EG", "Annas Zimmer"))"};

// The rows are grouped by subject; their order here does not matter, as the catalogue sorts by id.
// Within a row each slot name may occur once. A row that needs "device" must also be listed in
// kDevice of capability.cpp, and no other row may be. The number of rows is fixed in the catalogue
// test, so it changes with each row that is added or removed.
constexpr Row kCatalog[] = {
    // Captures.
    {{"todo.create", "P0", risk::kInternal, "due"},
     "Create a to-do, optionally for another person (E2: created immediately).",
     {kTitle, kPerson, kTime, {"body", "text", kOptional, "further dictated sentences, verbatim"}},
     {"To-do Winterreifen wechseln", "Anna soll bis Freitag die Blumen gießen", "Add a to-do to renew my passport"}},
    {{"todo.complete", "P1", risk::kInternal, "complete"}, "Mark a to-do as done.", {kTitle}},
    {{"query.todos", "P1", risk::kRead, "query"},
     R"(Open to-dos, optionally of a person or about a topic ("Gibt es ein To-do für Anna?").)",
     {kPerson,
      kTime,
      {"topic", "text", kOptional, "what the to-dos are about, verbatim; only to-dos that mention it are read"}}},
    {{"reminder.create", "P0", risk::kInternal, "reminder"}, "Remind someone at a time.", {kTitle, kPerson, kWhen}},
    {{"idea.create", "P0", risk::kInternal}, "Capture an idea.", {kContent}},
    {{"note.create", "P0", risk::kInternal}, "Capture a note.", {kContent}},
    {{"list.add", "P1", risk::kInternal}, "Add an item to a named list.", {kTitle, kList}},
    {{"list.remove", "P1", risk::kInternal, "strike", kFastOnly}, "Take an item off a list.", {kTitle, kList}},
    {{"list.clear", "P1", risk::kDestroy, "strike", kFastOnly},
     "Take everything off a list.",
     {{"list", "list", kRequired, "list name, verbatim"}}},
    {{"query.list", "P1", risk::kRead, "query"}, "Read a list.", {kList}},

    // The calendar.
    {{"event.create", "P0", risk::kInternal, "duration"},
     "Create a calendar event.",
     {kTitle,
      kPerson,
      kWhen,
      kEventLength,
      {"location", "text", kOptional, R"(where, verbatim ("im Büro", "at the office"))"},
      {"invite", "text", kOptional,
       R"(who to invite, verbatim, only when the sentence says to invite ("lade Anna ein", "invite Anna"))"},
      {"calendar", "text", kOptional, R"(which calendar, verbatim, only when named ("im Teamkalender"))"}}},
    {{"event.move", "P1", risk::kInternal},
     "Move an existing event; time = the new time only.",
     {kEvent, {"time", "time", kRequired, "the new day or time only, verbatim (not the old one)"}, kEventLength}},
    {{"event.cancel", "P1", risk::kOutward}, "Cancel an existing event; the attendees are told.", {kEvent, kEventDay}},
    {{"event.delete", "P1", risk::kDestroy}, "Delete an event without telling anyone.", {kEvent, kEventDay}},
    {{"query.calendar", "P1", risk::kRead, "query"}, "What is on the calendar.", {kTime}},
    {{"query.event_search", "P1", risk::kRead, "query"},
     "When a named event is.",
     {kEvent, {"time", "time", kOptional, "the day to look on, verbatim, only when said"}}},
    {{"query.free_time", "P1", risk::kRead, "query"},
     "Whether the speaker is free at a time or on a day.",
     {kWhenSaid}},

    // Chat messages.
    {{"message.send", "P0", risk::kOutward, "body"}, "Send a message to a person.", {kRecipient, kDictated}},
    {{"query.messages", "P1", risk::kRead},
     "Read new or recent messages, optionally of a person or account.",
     {kPerson, {"account", "text", kOptional, "account or messenger, verbatim"}}},
    {{"message.react", "P1", risk::kOutward, "", kFastOnly},
     "React to the last message of a chat with an emoji.",
     {kPerson, {"emoji", "text", kRequired, "the emoji words, verbatim"}}},
    {{"message.mark_read", "P1", risk::kInternal, "", kFastOnly}, "Mark messages as read at the messenger.", {kPerson}},
    {{"message.summarize", "P1", risk::kRead, "", kFastOnly}, "Summarize a document someone sent.", {kPerson}},
    {{"message.link", "P1", risk::kInternal, "", kFastOnly},
     R"(Link a chat handle to a person ("sonnenblume7 auf Telegram 2 ist Anna").)",
     {kPerson, {"handle", "text", kRequired, "handle"}}},
    {{"message.unlink", "P1", risk::kInternal, "", kFastOnly}, "Forget a link of a chat handle.", {kPerson}},
    {{"message.default", "P1", risk::kInternal, "", kFastOnly},
     "Set how a person is written to from now on.",
     {kPerson}},

    // Mail.
    {{"query.mail", "P2", risk::kRead}, "Read e-mails (not chat messages).", {kPerson, kMailbox}},
    {{"mail.search", "P2", risk::kRead, "", kFastOnly},
     "Search e-mails by sender, recipient, subject, date or words.",
     {{"from", "text", kOptional, "sender, verbatim"},
      {"to", "text", kOptional, "recipient, verbatim"},
      {"subject", "text", kOptional, "words of the subject, verbatim"},
      {"when", "text", kOptional, R"(date phrase, verbatim ("letzte Woche"))"},
      {"text", "text", kOptional, "words of the e-mail, verbatim"}}},
    {{"mail.ask", "P2", risk::kRead}, "Question answered from the user's e-mails.", {kQuestion, kMailbox}},
    {{"mail.compose", "P2", risk::kOutward, "", kFastOnly},
     "Write a new e-mail to a person (always read back before it is sent).",
     {kRecipient, {"subject", "text", kOptional, "subject, verbatim, only when said"}, kDictated}},
    {{"mail.reply", "P2", risk::kOutward, "", kFastOnly}, "Reply to the e-mail just read.", {kDictated}},
    {{"mail.forward", "P2", risk::kOutward, "", kFastOnly},
     "Forward the e-mail just read to a person.",
     {kRecipient, kDictated}},

    // Timers and alarms.
    {{"clock.timer", "P1", risk::kInternal},
     R"(Start a countdown timer, optionally named ("Pizza-Timer 12 Minuten").)",
     {kClockLength, kClockName},
     {"Timer 10 Minuten", "Set a pasta timer for nine minutes"}},
    {{"clock.alarm", "P1", risk::kInternal},
     "Set an alarm (Wecker) at a time, optionally recurring or named.",
     {kWhenSaid, kClockName},
     {"Weck mich morgen um 6:30", "Wecker jeden Werktag um 7", "Wake me at seven"}},
    {{"clock.query", "P1", risk::kRead},
     "Remaining time of timers, or the alarms or reminders that are set.",
     {kClockKind, kClockName, {"time", "time", kOptional, "day filter, verbatim"}}},
    {{"clock.cancel", "P1", risk::kInternal},
     "Delete or turn off timers/alarms/reminders.",
     {kClockKind,
      kClockName,
      {"time", "time", kOptional, R"(which one, verbatim ("für morgen"))"},
      {"all", "text", kOptional, R"("true" for all)", "true"},
      {"mode", "text", kOptional, "stop or delete", "stop delete"}}},
    {{"clock.pause", "P1", risk::kInternal}, "Pause a running timer.", {kClockName}},
    {{"clock.resume", "P1", risk::kInternal}, "Resume a paused timer.", {kClockName}},
    {{"clock.snooze", "P1", risk::kInternal}, "Snooze the ringing alarm or timer.", {kClockLength}},
    {{"clock.stop", "P1", risk::kInternal}, "Turn off what is ringing.", {}},
    {{"clock.change", "P1", risk::kInternal},
     "Move an alarm or a reminder to another time or set a timer to a new length.",
     {kClockKind, kClockName, {"time", "time", kOptional, "new time, verbatim"}, kClockLength}},

    // The home.
    {{"device.on", "P1", risk::kInternal, "device"},
     "Switch a light or device on (no target: the light of the room).",
     {kDevice, kArea},
     {"Licht an", "Mach die Stehlampe im Büro an", "Turn on the lights in the kitchen"}},
    {{"device.off", "P1", risk::kInternal, "device"},
     R"(Switch a light or device off ("Lampen im EG aus").)",
     {kDevice, kArea}},
    {{"light.set", "P1", risk::kInternal, "device"},
     "Set brightness (absolute or heller/dunkler) or color of lights.",
     {kDevice,
      kArea,
      {"brightness", "number", kOptional, R"(brightness verbatim ("30 Prozent"))"},
      {"change", "text", kOptional, R"(relative change verbatim ("heller", "dunkler"))"},
      {"color", "text", kOptional, R"(color or white tone verbatim ("blau", "warmweiß", "3000 Kelvin"))"}},
     {"Licht im Flur auf 30 Prozent", "Mach es etwas heller", "Make the desk lamp blue"}},
    {{"scene.activate", "P1", risk::kInternal, "device"},
     R"(Activate a mode or scene ("Abendmodus", "Szene Kino").)",
     {{"mode", "device", kRequired, "mode or scene, verbatim"}}},
    {{"query.device_state", "P1", risk::kRead, "device"},
     R"(Is a device on, or a sensor value of a room ("Ist das Licht im Büro an?", "Wie warm ist es im Wohnzimmer?").)",
     {kDevice,
      kArea,
      {"property", "text", kOptional,
       R"(what is asked verbatim ("warm", "Temperatur", "Luftfeuchtigkeit"); empty = on/off)"},
      {"state", "text", kOptional, R"(asked state verbatim ("an", "aus"))"}}},

    // The user's phone.
    {{"call.start", "P3", risk::kOutward},
     "Phone someone now (click-to-call: the user's own phone rings first, then the contact is dialed). "
     R"(Not for later: "ruf X morgen an" is a to-do.)",
     {{"person", "person", kRequired, "who to call: person or company, verbatim"},
      {"phone", "text", kOptional, "which number (mobile, work, home), verbatim"}},
     {"Ruf Anna an", "Ruf Anna auf dem Handy an", "Call the dentist"}},
    {{"nav.route", "P1", risk::kInternal},
     "Route/directions to a place or address (a maps link for the phone).",
     {{"destination", "text", kRequired, R"(destination verbatim ("Lindenstraße 12 in Köln", "Flughafen München"))"},
      {"mode", "text", kOptional, "car, transit, walk or bike", "car transit walk bike"}},
     {"Route zum Hauptbahnhof", "Wie komme ich zu Fuß zum Rathaus?", "Directions to the airport"}},
    {{"share.self", "P2", risk::kInternal, "", kFastOnly}, "Send the last answer to the user's own phone.", {}},

    // Questions about the world.
    {{"query.time", "P0", risk::kRead},
     "Current time, date or weekday (answered by the clock, not the model).",
     {{"what", "text", kOptional, "time or date", "time date"}}},
    {{"calc", "P2", risk::kRead},
     "Arithmetic and conversions, computed by code.",
     {{"expression", "number", kRequired, "operands verbatim"}}},
    {{"query.news", "P2", risk::kRead},
     R"(News of the world: headlines, optionally of a region or topic ("Nachrichten aus Deutschland", )"
     R"("business news"). Not personal messages.)",
     {{"topic", "text", kOptional,
       R"(region or topic of the news, verbatim ("Deutschland", "der Wirtschaft"); empty for the general headlines)"}},
     {"Was gibt es Neues in der Welt?", "Nachrichten aus der Wirtschaft", "Sports news"}},
    {{"query.web", "P2", risk::kRead, "", kFastOnly},
     R"(Search the web for something the user names ("Such im Internet nach …").)",
     {kQuestion}},

    // Work for agents.
    {{"agent.delegate", "P2", risk::kOutward},
     "Hand a complex task to the agent (Zededa).",
     {{"text", "text", kRequired, "the task, verbatim"}}},
    {{"agent.status", "P2", risk::kRead},
     R"(Status of delegated work ("Wie weit ist Zededa mit …?"), answered from the task register.)",
     {{"topic", "text", kOptional, "which task, verbatim"}}},
    {{"coder.request", "P2", risk::kOutward, "", kFastOnly},
     "Give the coding agent work in a project (read back, done only after a yes).",
     {{"project", "project", kRequired, "which project, verbatim"},
      {"text", "text", kRequired, "the work, verbatim as dictated"}},
     {"Sag dem Coder in der Wetterstation, er soll die Tests reparieren",
      "Tell the coder in weather station to update the readme"}},
    {{"coder.status", "P2", risk::kRead},
     "Coding sessions status.",
     {kProject, {"what", "text", kOptional, "all, waiting (needs the user) or done (finished?)", "all waiting done"}},
     {"Was machen die Coding-Sessions?", "Ist der Coder mit der Wetterstation fertig?",
      "Is any coding session waiting?"}},
    {{"coder.notify", "P2", risk::kInternal, "", kFastOnly},
     "Tell the user when the coding agent is done or needs them.",
     {kProject, {"event", "text", kOptional, "done or needs"}}},

    // The dialogue itself.
    {{"system.stop", "P1", risk::kSystem}, "Stop speaking.", {}},
    {{"system.cancel", "P1", risk::kSystem}, "Cancel the pending dialog; nothing is executed.", {}},
    {{"system.undo", "P1", risk::kSystem}, R"(Undo the last own action ("Rückgängig").)", {}},
    {{"system.repeat", "P1", risk::kSystem}, "Repeat the last output.", {}},
    {{"system.help", "P1", risk::kSystem}, "Short help for this device.", {}},
    {{"system.next", "P1", risk::kSystem}, "Next/more in a list being read.", {}},
    {{"system.select", "P1", risk::kSystem},
     R"(Choose an option ("der zweite").)",
     {{"ordinal", "ordinal", kRequired, "position or feature"}}},
    {{"feedback", "P0", risk::kInternal},
     R"(Feedback on the previous result ("das war falsch", "verbessere dich"); logged for review and new test cases.)",
     {{"text", "text", kOptional, "the feedback, verbatim"},
      {"refers_to", "text", kOptional, "previous request id (set by the core)"}}},
};

// Copies a row into a Capability that owns its strings, so the result can be changed or kept
// without regard to the table. The fields that need more than a copy, slots and needs, start out
// empty and are filled below.
Capability Make(const Row& row) {
  Capability made{.id = std::string(row.head.id),
                  .doc = std::string(row.doc),
                  .slots = {},
                  .risk = std::string(row.head.risk),
                  .needs = {},
                  .phase = std::string(row.head.phase),
                  .examples = {row.examples.begin(), row.examples.end()},
                  .fast_only = row.head.fast_only};
  for (const SlotRow& slot : row.slots) {
    // "timer alarm reminder" becomes three words, "true" just one. A slot without choices has to
    // end up with an empty list, because that is what marks it as taking words of the utterance.
    const std::vector<std::string_view> choices = text::Words(slot.choices);
    // The words are views, so the slot builds strings of its own from them.
    made.slots.push_back({.name = std::string(slot.name),
                          .type = std::string(slot.type),
                          .required = slot.required,
                          .doc = std::string(slot.doc),
                          .choices = {choices.begin(), choices.end()}});
  }
  // Without the check, a row such as idea.create would need a trait with an empty name instead of
  // none. device.on gets {"device"}, which the catalogue test compares as a whole list.
  if (!row.head.needs.empty()) made.needs.emplace_back(row.head.needs);
  return made;
}

}  // namespace

// Builds a new catalogue at each call, which the caller owns and may extend; the table stays as it
// is.
Catalog DefaultCatalog() {
  Catalog catalog;
  // For an id that is already there, emplace keeps the first row and drops the later one without a
  // word. The size expected in the test would then be one short.
  for (const Row& row : kCatalog) catalog.emplace(row.head.id, Make(row));
  return catalog;
}

}  // namespace kesp::capability
