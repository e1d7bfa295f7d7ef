/*
 * Plays conversations turn by turn against a test house and checks what becomes of the question
 * left open between turns: answered, asked again, closed or kept. That question lives in the
 * house's session, so the turns of a dialogue depend on their order, and a dialogue that must
 * start fresh gets its own house. Tables of German and English utterances go through Expect, which
 * compares the text that Told makes of each card. Tests that vary the speaker, look into an action
 * or the inbox, or answer from several threads drive the house themselves. The small domains
 * defined here ask back or record in a fixed way, so that a card shows which slot an answer
 * filled.
 */
#include "pipeline/road/dialogue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <vector>

#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

// Utterances that are to be understood through the translation service, each with the intent that
// Read parses. What an intent lacks decides the question that follows: "Schreib ihr" brings a text
// but no recipient, so the next card asks whom to write to.
const std::map<std::string_view, std::string_view> kTranslations = {
    {"Schreib ihr", "message.send | text bin da"},    {"Der Timer kann weg", "clock.cancel"},
    {"Im Bad ist es dunkel", "light.set | area Bad"}, {"Die Lampe blendet", "light.set"},
    {"Sag mir nachher Bescheid", "clock.timer"},      {"Hier ist es dunkel", "light.set | mode dunkel"},
};

// Takes the place of the translation service. The lookup needs the exact text, punctuation
// included, and anything else is an error. "Mach es gemütlich" has no entry, for instance, and the
// tables expect it in the inbox.
Result<core::Understanding> Translate(const Context&, const core::Inquiry& inquiry) {
  const auto known = kTranslations.find(inquiry.request.text);
  if (known == kTranslations.end()) return Error("who knows");
  return core::Understanding{.intents = {Read(known->second)}};
}

// "Frag Zededa, ob …" hands it work, and it asks back until it has heard enough. While `rings` it is silenced first.
class Zededa final : public Domain {
 public:
  // The flag stays with the caller. Handle is const and the domain keeps no changing state of its
  // own, so the flag is cleared through this pointer.
  explicit Zededa(bool* rings) : rings_(rings) {}

  // "agent.reply" is listed because the question in CarryOut is asked for that capability, so the
  // answers come back to this domain. "system.stop" lets it hear a "Stopp" before the open
  // question does.
  std::vector<std::string_view> Capabilities() const override {
    return {"agent.delegate", "agent.reply", "system.stop"};
  }
  // A delegation is carried out at once, without Decide or a yes. Every other command falls
  // through to the flag and is left to the next domain when nothing rings.
  std::optional<Reply> Handle(Command command) const override {
    if (command.intent.capability == "agent.delegate") {
      // CarryOut prints this parameter, which gives the "zededa" in "zededa hört …".
      command.action.params.Set("agent", "zededa");
      return CarryOut(std::move(command));
    }
    // Reads and clears the flag in one expression: the first "Stopp" finds true and is done, the
    // second finds false and is left, so that it reaches the open question.
    if (!std::exchange(*rings_, false)) return std::nullopt;
    return End(command, core::status::kDone);
  }
  // Serves both the first delegation and each answer after it. "Weiter" comes in as the text of an
  // "agent.reply" and gives "zededa hört „Weiter“." with a new question behind it; "Das ist genug"
  // gives the sentence alone, and with no question open the next "Ja" finds nothing.
  std::optional<Reply> CarryOut(Command command) const override {
    Reply reply = End(command, core::status::kDone);
    reply.say = Format("{} hört „{}“.", command.action.params.Text("agent"), command.Said("text"));
    if (command.action.params.Flag("ended")) reply.say = "Okay.";
    // Comparing the words is enough to recognise the end, since a sentence built from what was
    // heard contains "hört" and can't equal "Okay.".
    if (reply.say == "Okay." || command.Said("text").contains("genug")) return reply;
    // The question belongs to a command of its own. Its fresh intent has no spans, so the "text"
    // of this turn is gone and the answer can fill the slot, while agent and conversation travel
    // on in the action.
    Command asking = command;
    asking.intent = {.capability = "agent.reply"};
    asking.action = {.capability = "agent.reply", .params = {{"agent", "zededa"}, {"conversation", "c1"}}};
    // Just the question is taken from what Ask returns. The reply keeps its own action, which is
    // why the card reads "done" and still ends in "Und?".
    reply.question = Ask(asking, {.slot = "text", .text = "Und?"}).question;
    return reply;
  }

 private:
  bool* const rings_;
};

// Two timers run, a lamp stands on the desk and one on the floor, and there are two bathrooms.
class Asking final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"clock.cancel", "clock.timer", "light.set"}; }
  // Asks until one slot names something, then says that slot's content. The checks depend on their
  // order: each question is for a gap that the checks before it have ruled out or left open.
  std::optional<Reply> Handle(Command command) const override {
    const bool is_timer = command.intent.capability == "clock.cancel";
    // Has neither choices nor a text, so the card shows the language's own words, "Für wie
    // lange?".
    if (command.intent.capability == "clock.timer" && command.Said("duration").empty()) {
      return Ask(command, {.slot = "duration"});
    }
    // Slots that nothing fills add nothing, so this is normally the one that was filled. After a
    // choice it is the choice's value: "10 Minuten, bitte." gives "1", and a duration filled by
    // mistake would show up beside it.
    const std::string chosen =
        command.Said(is_timer ? "timer" : "entity") + command.Said("area") + command.Said("duration");
    if (is_timer && chosen.empty()) {
      return Ask(command, {.slot = "timer",
                           .choices = {{"Timer über 10 Minuten", "1"}, {"Timer über 25 Minuten", "2"}},
                           .text = "Welchen?"});
    }
    // Has to come before the next check, which is also true here and would ask for a lamp instead
    // of a room.
    if (chosen.empty() && command.Said("mode") == "dunkel") return Ask(command, {.slot = "area"});
    if (chosen.empty()) {
      return Ask(command, {.slot = "entity", .choices = {{"Tischlampe", "1"}, {"Stehlampe", "2"}}, .text = "Welche?"});
    }
    // Matches the bare word alone. When "im Keller" is the answer, the slot becomes "Bad im
    // Keller", which passes this check and ends the command; a chosen value such as "1" passes as
    // well.
    if (chosen == "Bad") {
      return Ask(command, {.slot = "area", .choices = {{"Kinderbad", "1"}, {"Gästebad", "2"}}, .text = "Welches?"});
    }
    Reply reply = End(command, core::status::kDone);
    reply.say = chosen;
    return reply;
  }
};

// Knows a single room, the one that "Bad" and "im Keller" make together. For "Im Hobbyraum" it
// would report "area_not_found", yet the table expects those words to be taken as the room. A
// query must carry an "area" span, since at() has no fallback.
class Rooms final : public core::DeviceResolver {
 public:
  core::DeviceValue Resolve(const core::DeviceQuery& query) const override {
    return {.error = query.spans.at("area") == "Bad im Keller" ? "" : "area_not_found"};
  }
};

// One conversation in a single house. `shows` names the rule it demonstrates and is printed when a
// card differs.
struct Dialogue {
  std::string_view shows;
  std::vector<std::pair<std::string_view, std::string_view>> said;  // and the card that follows
};

// Runs every dialogue from an empty start, with all its requests in the given language. A wrong
// card doesn't stop the dialogue, so later turns may fail merely because an earlier one left
// another question open.
void Expect(std::string_view language, std::span<const Dialogue> dialogues, bool rings = false) {
  const Rooms rooms;
  for (const auto& [shows, said] : dialogues) {
    // A new house for each dialogue keeps questions and to-dos apart: a "Brot kaufen" from one
    // dialogue would otherwise be counted among the "2 offene To-dos" of another. The house gets a
    // pointer to `rooms`, which is declared outside the loop and outlives it.
    House house([&](Parts& parts) {
      parts.services.translate = Translate;
      parts.home = &rooms;
    });
    house.road().Add(std::make_unique<Asking>());
    // Zededa clears the flag, so each dialogue needs its own copy; with a shared one just the
    // first dialogue would begin with something ringing.
    bool still_rings = rings;
    house.road().Add(std::make_unique<Zededa>(&still_rings));
    for (const auto& [utterance, card] : said) {
      core::Request request = house.Request(utterance);
      request.language = language;
      EXPECT_EQ(Told(house.Handle(request)), card) << shows << ": " << utterance;
    }
  }
}

// Expected both for a filler while a question is open and for a "Ja" when none is. The card alone
// doesn't tell these apart, the turns after it do.
constexpr std::string_view kNothing = "none discarded";
// This and the next one show how much of the time is known: nothing usable asks "Wann?", a day
// without an hour asks for the hour. "Freitag, nein, Samstag" keeps Saturday, and "um 10, nein, um
// 9" then completes it to Saturday at 9.
constexpr std::string_view kWhen = "event.create clarify: Wann?";
constexpr std::string_view kWhichHour = "event.create clarify: Um wie viel Uhr?";
// The wording depends on the house's clock. Friday is told as "übermorgen", so its today is a
// Wednesday, and Saturday is far enough away to be called by its name.
constexpr std::string_view kAtNine = "event.create done: Termin am Samstag um 9 Uhr eingetragen.";
constexpr std::string_view kWhat = "message.send clarify: Was soll ich schreiben?";
// A "draft" stands for a message that is new or has just been changed. The next one has the same
// words as "clarify", for a question repeated because the answer settled nothing, as after
// "Danke".
constexpr std::string_view kReadBack = "message.send draft: An Anna: „bin da“. Abschicken?";
constexpr std::string_view kAskedToSend = "message.send clarify: An Anna: „bin da“. Abschicken?";
constexpr std::string_view kSent = "message.send done: Nachricht an Anna geschickt.";
constexpr std::string_view kUnsent = "message.send discarded: Okay, verworfen.";
constexpr std::string_view kInbox = "inbox inbox: Hab ich in den Eingangskorb gelegt.";
// Expected after another command has closed a question that waited for a yes. A "Ja" after a
// closed talk with an agent, or after a list that was not read on, gets kNothing instead.
constexpr std::string_view kTooLate = "none discarded: Da wartet nichts mehr auf ein Ja.";

// Each group of turns fixes one rule for reading an answer. "Ja, ruf sie an" is no plain yes: the
// first time the question is repeated, the second time the message is discarded. A request that is
// no command yields a card with two actions, its own and the question again. In "Den ersten, nein,
// den zweiten" what follows the no counts. "Die letzte" picks the third to-do although four exist,
// because three were read out. "morgen um 3" becomes 15 Uhr.
TEST(Dialogue, AnswersACommand) {
  constexpr std::string_view kWhichPeter = "message.send clarify: Meinst du Peter Alt oder Peter Neu?";
  // With a single candidate "Ja" is an answer and picks Wibke; with the two Peters above it picks
  // nobody, and the same question comes again.
  constexpr std::string_view kWibke = "message.send clarify: Meinst du Wibke?";
  const Dialogue dialogues[] = {
      {"what is dictated is taken as it is, and read back when it may be a command",
       {{"Schreib Anna", kWhat},
        {"[Musik]", kNothing},
        {"Wie bitte?", "system.repeat done: Was soll ich schreiben?"},
        {"Termin passt", "message.send draft: An Anna: „Termin passt“. Abschicken?"},
        {"Hm", kNothing},
        {"Ja, danke.", kSent},
        {"Ja", kNothing}}},
      {"a name in its place is none", {{"Schreib Ben", kWhat}, {"Nein, an Anna", kWhat}, {"bin da", kReadBack}}},
      {"a yes can be a message", {{"Schreib Anna", kWhat}, {"Ja", "message.send draft: An Anna: „Ja“. Abschicken?"}}},
      {"a no is none",
       {{"Schreib Anna", kWhat}, {"Nein, danke.", kUnsent}, {"Schreib Anna", kWhat}, {"Stopp!", kUnsent}}},
      {"a yes that says more is none",
       {{"Schreib Anna: bin da", kReadBack},
        {"Ja, ruf sie an", kAskedToSend},
        {"Ja, ruf sie an", kUnsent},
        {"Ja", kNothing}}},
      {"another command closes the question",
       {{"Schreib Anna: bin da", kReadBack},
        {"Licht an", "device.on done: Okay."},
        {"Ja", kTooLate},
        {"Schreib Anna: bin da", kReadBack},
        {"Ja", kSent}}},
      {"what is no command does not",
       {{"Schreib Anna: bin da", kReadBack},
        {"Der Hund hat Hunger",
         "inbox inbox, message.send clarify: Hab ich in den Eingangskorb gelegt. An Anna: „bin da“. Abschicken?"},
        {"Wie hoch ist der Eiffelturm?",
         "chat.reply done, message.send clarify: Das kann ich nicht beantworten. Ich kann dir aber Termine, To-dos und "
         "Erinnerungen sagen, Geräte schalten oder etwas notieren. An Anna: „bin da“. Abschicken?"},
        {"Ja", kSent},
        {"Ja", kNothing}}},
      {"what was found wrong does not leave",
       {{"Schreib Anna: bin da", kReadBack},
        {"Ändere den Text", kWhat},
        {"bin da", kReadBack},
        {"Und dann noch", kWhat},
        {"bin da", kReadBack},
        {"Ja, aber anders", kWhat}}},
      {"a yes does not tell which",
       {{"Schreib Peter: bin da", kWhichPeter},
        {"Ja", kWhichPeter},
        {"Den ersten, nein, den zweiten", "message.send draft: An Peter_neu: „bin da“. Abschicken?"},
        {"Nicht abschicken", kUnsent},
        {"Schreib Peter: bin da", kWhichPeter},
        {"Den anderen", kWhichPeter},
        {"Keinen von beiden", kUnsent}}},
      {"a yes picks the only one",
       {{"Schreib Wibbi: bin da", kWibke}, {"Ja", "message.send draft: An Wibke: „bin da“. Abschicken?"}}},
      {"it was somebody else",
       {{"Schreib Wibbi: bin da", kWibke},
        {"Nein, ich meine Anna", kReadBack},
        {"Nein, an Ben", "message.send draft: An Ben: „bin da“. Abschicken?"},
        {"Nicht an Ben, an Anna", kReadBack},
        {"Schick ab.", kSent}}},
      {"the words are put right",
       {{"Schreib Anna", kWhat},
        {"Schreib ihr, dass ich später komme", "message.send draft: An Anna: „Ich komme später.“ Abschicken?"},
        {"Nein, schreib: bin da", kReadBack},
        {"Nein, mach das Licht an", "device.on done: Okay."}}},
      {"who needs a moment, or did not listen, can still answer",
       {{"Schreib Anna", kWhat},
        {"Moment mal", kNothing},
        {"Was?", "system.repeat done: Was soll ich schreiben?"},
        {"bin da", kReadBack},
        {"Warte kurz", kNothing},
        {"Danke", kAskedToSend},
        {"Hey kesp, klingt gut", kSent}}},
      {"a title comes with fillers, too",
       {{"Neue Aufgabe", "todo.create clarify: Was genau?"},
        {"Ähm, Brot kaufen bitte", "todo.create done: Notiert."},
        {"Neue Aufgabe", "todo.create clarify: Was genau?"},
        {"Was muss ich noch machen?", "query.todos done: Du hast ein offenes To-do. Als Nächstes: „Brot kaufen“."}}},
      {"no to-do is called like a greeting",
       {{"Neue Aufgabe", "todo.create clarify: Was genau?"},
        {"Guten Morgen!", "chat.reply done, todo.create clarify: Guten Morgen! Was genau?"}}},
      {"one thing after the other is asked for",
       {{"Erinnere mich", "reminder.create clarify: Was genau?"},
        {"An die Wäsche", "reminder.create clarify: Wann?"},
        {"um 15 Uhr", "reminder.create done: Ich erinnere dich heute um 15 Uhr."}}},
      {"a name comes with fillers",
       {{"Schreib ihr", "message.send clarify: Wem soll ich schreiben?"},
        {"Erzähl mir einen Witz",
         "inbox inbox, message.send clarify: Hab ich in den Eingangskorb gelegt. Wem soll ich schreiben?"},
        {"Kathrin", "message.send clarify: Wem soll ich schreiben?"},
        {"Äh, an Anna bitte", kReadBack}}},
      {"day and hour are one time",
       {{"Termin am Freitag beim Friseur", kWhichHour},
        {"um 15 Uhr", "event.create done: Termin übermorgen um 15 Uhr eingetragen."},
        {"Termin beim Zahnarzt", kWhen},
        {"Ja", kWhen},
        {"Wann?", kNothing},
        {"Irgendwann", kWhen},
        {"Sagen wir Freitag", kWhichHour},
        {"Am Samstag, ähm, um 9", kAtNine},
        {"Termin beim Friseur", kWhen},
        {"Freitag, nein, Samstag", kWhichHour},
        {"um 10, nein, um 9", kAtNine},
        {"Termin beim Friseur", kWhen},
        {"heute um 9", kWhen},
        {"nein, am Wochenende", kWhen},
        {"Samstag Vormittag", kWhichHour},
        {"10 Uhr", "event.create done: Termin am Samstag um 10 Uhr eingetragen."},
        {"Termin beim Friseur", kWhen},
        {"später", kWhen},
        {"um 18 Uhr", "event.create done: Termin heute um 18 Uhr eingetragen."},
        {"Termin morgen Friseur", kWhichHour},
        {"morgen um 3", "event.create done: Termin morgen um 15 Uhr eingetragen."}}},
      {"what is no time is a new request",
       {{"Termin beim Friseur", kWhen},
        {"Mach es gemütlich", "inbox inbox, event.create clarify: Hab ich in den Eingangskorb gelegt. Wann?"},
        {"Am Samstag um 9", kAtNine}}},
      {"the words of one choice alone are no command",
       {{"Der Timer kann weg", "clock.cancel clarify: Welchen?"},
        {"Timer über 25 Minuten", "clock.cancel done: 2"},
        {"Der Timer kann weg", "clock.cancel clarify: Welchen?"},
        {"10 Minuten, bitte.", "clock.cancel done: 1"},
        {"Sag mir nachher Bescheid", "clock.timer clarify: Für wie lange?"},
        {"So zehn Minuten ungefähr", "clock.timer done: zehn Minuten"},
        {"Sag mir nachher Bescheid", "clock.timer clarify: Für wie lange?"},
        {"Zehn", "clock.timer done: Zehn min"}}},
      {"places count what was read out",
       {{"To-do: Erste Rate zahlen", "todo.create done: Notiert."},
        {"To-do: Zweite Rate zahlen", "todo.create done: Notiert."},
        {"To-do: Dritte Rate zahlen", "todo.create done: Notiert."},
        {"To-do: Vierte Rate zahlen", "todo.create done: Notiert."},
        {"Hake Rate ab",
         "todo.complete clarify: Meinst du Erste Rate zahlen, Zweite Rate zahlen oder Dritte Rate zahlen?"},
        {"Die letzte", "todo.complete done: Abgehakt."},
        {"Hake Rate ab",
         "todo.complete clarify: Meinst du Erste Rate zahlen, Zweite Rate zahlen oder Vierte Rate zahlen?"},
        {"Die zweite Rate", "todo.complete done: Abgehakt."},
        {"Was steht auf meiner To-do-Liste?",
         "query.todos done: Du hast 2 offene To-dos. Als Nächstes: „Erste Rate zahlen“ und „Vierte Rate zahlen“."}}},
      {"what names no room is a new request",
       {{"Hier ist es dunkel", "light.set clarify: In welchem Raum?"},
        {"Kauf Milch ein", "inbox inbox, light.set clarify: Hab ich in den Eingangskorb gelegt. In welchem Raum?"},
        {"Im Hobbyraum", "light.set done: Im Hobbyraum"}}},
      {"a room may be told in two parts",
       {{"Im Bad ist es dunkel", "light.set clarify: Welches?"}, {"im Keller", "light.set done: Bad im Keller"}}},
  };
  Expect("de", dialogues);

  // Goes through the same rules with English phrases. "Hold on" leaves the question open and
  // "Never mind" discards the message, while "uh, tomorrow" and "make it 3 pm" add up to one time.
  const Dialogue english[] = {
      {"in English",
       {{"Text Anna", "message.send clarify: What should I say?"},
        {"I'm here", "message.send draft: To Anna: “I'm here”. Send it?"},
        {"Yes, send it.", "message.send done: Message sent to Anna."},
        {"New appointment with Ben", "event.create clarify: When?"},
        {"Say that again", "system.repeat done: When?"},
        {"uh, tomorrow", "event.create clarify: What time?"},
        {"make it 3 pm", "event.create done: Added to your calendar tomorrow at 3 PM."},
        {"Text Anna", "message.send clarify: What should I say?"},
        {"Hold on", kNothing},
        {"Never mind", "message.send discarded: Okay, cancelled."},
        {"Text Anna: I'm here", "message.send draft: To Anna: “I'm here”. Send it?"},
        {"Lights on", "device.on done: Okay."},
        {"Yes, send it", "none discarded: Nothing is waiting for a yes any more."}}},
  };
  Expect("en", english);
}

// While an agent's question is open, even "Ja" and "Nein, danke" are passed on as text, where a
// message would be sent or discarded. "Hm" and "Wie bitte?" don't reach it. "Frag Zededa, was
// fehlt" continues the talk as "agent.reply", whereas "Sag Zededa, schreib Anna: bin da" is a new
// "agent.delegate", and no message is drafted. "Danke!" ends the talk, although it merely repeats
// the question about a draft.
TEST(Dialogue, TalksWithAnAgent) {
  constexpr std::string_view kWork = "Frag Zededa, ob alles läuft";
  constexpr std::string_view kAsks = "agent.delegate done: zededa hört „ob alles läuft“. Und?";
  constexpr std::string_view kEnded = "agent.reply done: Okay.";
  const Dialogue dialogues[] = {
      {"it hears all that is no command",
       {{kWork, kAsks},
        {"Ja", "agent.reply done: zededa hört „Ja“. Und?"},
        {"Hm", kNothing},
        {"Nein, danke", "agent.reply done: zededa hört „Nein, danke“. Und?"},
        {"Weiter", "agent.reply done: zededa hört „Weiter“. Und?"},
        {"Wie bitte?", "system.repeat done: zededa hört „Weiter“. Und?"},
        {"Frag Zededa, was fehlt", "agent.reply done: zededa hört „Frag Zededa, was fehlt“. Und?"},
        {"Das ist genug", "agent.reply done: zededa hört „Das ist genug“."},
        {"Ja", kNothing}}},
      {"others are to hear of it",
       {{kWork, kAsks},
        {"Sag Zededa, schreib Anna: bin da", "agent.delegate done: zededa hört „schreib Anna: bin da“. Und?"}}},
      {"people leave it",
       {{kWork, kAsks}, {"Das war’s.", kEnded}, {kWork, kAsks}, {"Danke!", kEnded}, {kWork, kAsks}, {"Stopp", kEnded}}},
      {"a command closes the talk", {{kWork, kAsks}, {"Licht an", "device.on done: Okay."}, {"Ja", kNothing}}},
  };
  // Nothing rings here, so Zededa leaves "system.stop" alone and "Stopp" ends the talk.
  Expect("de", dialogues);
}

// Both dialogues start with the flag set. The first "Stopp" uses it up and leaves the draft
// waiting, so a "Ja" still sends it; a second "Stopp" finds nothing ringing and discards the
// message.
TEST(Dialogue, SilencesWhatRingsFirst) {
  const Dialogue dialogues[] = {
      {"the question stays", {{"Schreib Anna: bin da", kReadBack}, {"Stopp", "system.stop done"}, {"Ja", kSent}}},
      {"until nothing rings", {{"Schreib Anna: bin da", kReadBack}, {"Stopp", "system.stop done"}, {"Stopp", kUnsent}}},
  };
  Expect("de", dialogues, true);
}

// Words that make sense just as answers are dropped when no question is open. They must not end up
// in the inbox like other text that is no command.
TEST(Dialogue, KeepsNoAnswerToNothing) {
  const Dialogue dialogues[] = {
      {"nobody has asked",
       {{"Weiter", kNothing}, {"Ja bitte", kNothing}, {"Yes please", kNothing}, {"Moment", kNothing}}}};
  Expect("de", dialogues);
}

// Whoever lives there may answer, and it stays Anna's message.
TEST(Dialogue, AnybodyMayAnswer) {
  // Leaves the decision to the general road, which asks for the yes, and steps in when the command
  // is carried out. What it records is therefore the command as it was kept from the first turn to
  // the second.
  class Postman final : public Domain {
   public:
    explicit Postman(std::string* sent) : sent_(sent) {}
    std::vector<std::string_view> Capabilities() const override { return {"message.send"}; }
    std::optional<Reply> Handle(Command) const override { return std::nullopt; }
    std::optional<Reply> CarryOut(Command command) const override {
      *sent_ = Format("from {} to {}", command.request().speaker, command.person.value().name);
      // Returning a reply keeps the command from going on to the capability's target.
      return End(command, core::status::kDone);
    }

   private:
    std::string* const sent_;
  };
  // Declared before the house, so that it outlives the Postman, which writes to it through a
  // pointer.
  std::string sent;
  House house;
  house.road().Add(std::make_unique<Postman>(&sent));
  house.Handle(house.Request("Schreib Ben: bin da"));
  core::Request yes = house.Request("Ja");
  yes.speaker = "carla";
  // The card belongs to whoever said yes, the message to whoever dictated it. The two checks
  // together would notice if the answering request replaced the first one in the command.
  EXPECT_EQ(house.Handle(yes).speaker, "carla");
  EXPECT_EQ(sent, "from anna to Ben");
}

// A refused answer must leave the question as it was, which Anna's last "Ja" proves by still
// sending the message. The stranger's "Licht an" is carried out without closing her question, and
// "Ändere den Text" is filed as a request of its own instead of changing the draft. A plain "Nein"
// from a stranger does discard, but "Nein, an Carla" would redirect the message and is refused.
TEST(Dialogue, NoStrangerAnswersForTheOwner) {
  constexpr std::string_view kNotHere = "none rejected: Das sage ich nur dir, nicht hier.";
  constexpr std::string_view kLight = "device.on done: Okay.";
  struct Said {
    std::string_view speaker;  // empty for a voice that nobody knows
    std::string_view text;
    std::string_view card;
    // Refuses Anna as well: her "Schick ab" in a public room gets the same card as a stranger's
    // "Ja". It comes last with a default, so that the other rows can omit it.
    bool room_public = false;
  };
  const std::vector<Said> dialogues[] = {
      {{"anna", "Schreib Ben: bin da", "message.send draft: An Ben: „bin da“. Abschicken?"},
       {"", "Ja", kNotHere},
       {"", "Wie bitte?", kNotHere},
       {"", "Nein, an Carla", kNotHere},
       {"anna", "Schick ab", kNotHere, true},
       {"", "Licht an", kLight},
       {"", "Ändere den Text", kInbox},
       {"anna", "Ja", "message.send done: Nachricht an Ben geschickt."}},
      {{"anna", "Schreib Anna", kWhat}, {"", "bin da", kNotHere}, {"", "Nein", kUnsent}},
      // Where nobody is told apart.
      {{"", "Schreib Anna: bin da", kReadBack}, {"", "Ja", kSent}},
      // What is not private.
      {{"anna", "Neue Aufgabe", "todo.create clarify: Was genau?"},
       {"", "Brot kaufen", "todo.create done: To-do für Anna angelegt."}},
  };
  for (const std::vector<Said>& dialogue : dialogues) {
    House house;
    for (const Said& said : dialogue) {
      core::Request request = house.Request(said.text);
      // Set on every turn, also to an empty name, because the request otherwise comes with the
      // house's usual speaker.
      request.speaker = said.speaker;
      request.room_public = said.room_public;
      EXPECT_EQ(Told(house.Handle(request)), said.card) << said.text;
    }
  }
}

// Eight to-dos are read as three, three and two. After six there are still more, so the question
// is asked again; after "Tee 8" it is not, and a "Ja" finds nothing. Asking for the list anew
// starts at "Tee 1", however far the last reading got.
TEST(Dialogue, ReadsAListOn) {
  constexpr std::string_view kAsked = "Was steht auf meiner To-do-Liste?";
  constexpr std::string_view kFirst =
      "query.todos done: Du hast 8 offene To-dos. Als Nächstes: „Tee 1“, „Tee 2“ und „Tee 3“. Soll ich weiterlesen?";
  constexpr std::string_view kSecond = "query.todos done: Außerdem: „Tee 4“, „Tee 5“, „Tee 6“. Soll ich weiterlesen?";
  // "Die nächste" and "Lies mir mehr" count as a yes here. A no or "Stopp" ends the reading as
  // "done: Okay.", not as "discarded", which is what a message gets.
  const std::pair<std::string_view, std::string_view> said[] = {
      {kAsked, kFirst},
      {"Ja, bitte", kSecond},
      {"Ähm", kNothing},
      {"Wie bitte?", "system.repeat done: Außerdem: „Tee 4“, „Tee 5“, „Tee 6“. Soll ich weiterlesen?"},
      {"Die nächste", "query.todos done: Außerdem: „Tee 7“, „Tee 8“."},
      {"Ja", kNothing},
      {kAsked, kFirst},
      {"Lies mir mehr", kSecond},
      {"Nein, danke", "query.todos done: Okay."},
      {kAsked, kFirst},
      {"Stopp", "query.todos done: Okay."},
      {kAsked, kFirst},
      {"Licht an", "device.on done: Okay."},
      {"Ja", kNothing},
  };
  House house;
  for (int i = 1; i <= 8; ++i) house.Handle(house.Request(Format("To-do: Tee {}", i)));
  // All turns share one house, since they need the eight to-dos and the place where the last
  // reading stopped.
  for (const auto& [utterance, card] : said) EXPECT_EQ(Told(house.Handle(house.Request(utterance))), card) << utterance;
}

TEST(Dialogue, TellsWhichDeviceWasMeant) {
  House house([](Parts& parts) { parts.services.translate = Translate; });
  house.road().Add(std::make_unique<Asking>());
  EXPECT_TRUE(house.Handle(house.Request("Die Lampe blendet")).expects_reply);
  // A filler has to keep `expects_reply` set. Otherwise the device would stop listening while the
  // question is still open.
  EXPECT_TRUE(house.Handle(house.Request("Hm")).expects_reply) << "the device listens on";
  const core::Card card = house.Handle(house.Request("Die Stehlampe"));
  // The action carries the choice's label, "Stehlampe", while the slot is filled with its value
  // "2".
  EXPECT_EQ(card.actions.front().params.Text("label"), "Stehlampe");
  // The answer is understood without the translation service, whose table has no entry for "Die
  // Stehlampe".
  EXPECT_EQ(card.path, core::path::kFastPath);
}

// What ends in the inbox after a dialogue must make sense by itself, so the text handed over joins
// the words of all three turns and not just the last "um 9".
TEST(Dialogue, KeepsAllThatWasSaid) {
  std::vector<std::string> kept;
  House house([&](Parts& parts) {
    parts.inbox = [&](const Context& ctx, std::string_view id, const core::Action&) {
      kept.push_back(Format("{}: {}", id, ctx.Get<core::Request>()->text));
      return Result<std::string>("");
    };
  });
  // Takes the target away from "event.create", so that the event, once complete, can't be carried
  // out and goes to the inbox.
  house.targets.Bind("event.create", nullptr);
  for (const char* const said : {"Termin beim Friseur", "Freitag", "um 9"}) house.Handle(house.Request(said));
  // Exactly one entry is expected: the first two turns merely ask back, and the id starts with
  // "r3" because the third request completes the event.
  EXPECT_EQ(kept, std::vector<std::string>{"r3#inbox0: Termin beim Friseur Freitag um 9"});
}

// Eight people answer the same question at once. Whichever answer takes it out of the session
// first sends the message, and the other seven must find nothing to confirm.
TEST(Dialogue, TakesOneYes) {
  House house;
  house.Handle(house.Request("Schreib Anna: bin da"));
  Tasks people;
  for (const char* const yes : {"Ja", "Ja bitte", "Ja, danke", "Gern", "Klar", "Schick ab", "Okay", "Passt"}) {
    // The request is built here, on the test's own thread, and moved into the task, so that the
    // threads share nothing but the house.
    people.Go("person", [&house, request = house.Request(yes)](const Context&) { house.Handle(request); });
  }
  // Has to come before the counting, as tasks still running could add to the mocks.
  people.Join();
  size_t sent = 0;
  // Adds up over all mocks, so that a second message is noticed whichever of them received it.
  for (const auto& [name, mock] : house.mocks) {
    sent += static_cast<size_t>(
        std::ranges::count(mock->Items(), "message.send", [](const auto& item) { return item.action.capability; }));
  }
  EXPECT_EQ(sent, 1u);
}

}  // namespace
}  // namespace kesp::pipeline
