/*
 * Puts whole German and English sentences to the rules and compares the answer, told as one line
 * of text, with the expected line. Both languages are compiled once and shared, while the tests
 * build their rules with the Reach they need, mostly an empty one. A table pairs an expected line
 * with the sentences that must give it, so a row also says that different wordings mean the same.
 * The rows with "-" or a guard matter as much as the others: they hold what must not be carried
 * out.
 */
#include "wire/rules.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/corpus_for_tests.h"
#include "wire/languages.h"

namespace kesp::wire {
namespace {

// The order of Sources() counts: German first, English second. Any code but "de" gives English.
// The first call compiles both languages, whichever is asked for.
std::shared_ptr<const Compiled> LanguageOf(std::string_view code) {
  static const std::shared_ptr<const Compiled> kGerman = Compile(Sources()[0]).value();
  static const std::shared_ptr<const Compiled> kEnglish = Compile(Sources()[1]).value();
  return code == "de" ? kGerman : kEnglish;
}

// The intent, the guard that held one back, or "-".
std::function<std::string(std::string_view)> Understood(std::string_view code, Reach reach = {}) {
  // Shared, because the function that is returned outlives this call and may be copied, and Rules
  // itself cannot be copied.
  const auto rules = std::make_shared<const Rules>(LanguageOf(code), std::move(reach));
  return [rules](std::string_view sentence) {
    // A fixed time and zone, so that words such as "morgen" resolve alike on whatever day the
    // tests run.
    const Time now = Time::At(CivilSecond(2026, 3, 11, 10), Zone::Load("Europe/Berlin").value());
    const core::FastPath::Outcome outcome = rules->Match(sentence, {.reference = now});
    // Tells the first intent only. A test that cares about further ones has to walk through the
    // outcome by itself, as the tests for lists and for several commands do.
    if (outcome.understanding) return core::Told(outcome.understanding->intents.front());
    return outcome.guard.empty() ? "-" : outcome.guard;
  };
}

// Every recogniser listens.
const Reach kAll = {.is_project = [](const std::string& name) { return name == "Wetterstation"; },
                    .accounts = {{"arbeit", "work"}},
                    .mail = true};

// Needs nothing from an application, so Reach stays empty. Filler such as "im Moment", "gerade" or
// "eigentlich" must not end up in a span: "Wie spät ist es in Lissabon gerade?" still has the
// place Lissabon. An empty "which" means that no particular school holidays were named. In the
// last rows KnowsDay plays its part: "Urlaub" resolves to no date, and "15 Uhr" is an hour and no
// day.
TEST(Rules, TellTheTime) {
  core::Expect(
      Understood("de"),
      {{"query.time | what time",
        {"Wie spät ist es?", "Wie spät ist es im Moment?", "Wie viel Uhr ist es im Augenblick gerade?",
         "Sag mir bitte, wie spät es ist", "Hallo kesp, wie spät haben wir es?", "Hallo, wie spät ist es?",
         "Uhrzeit, bitte", "Kannst du mir die Uhrzeit sagen?"}},
       {"query.time | place Lissabon | what time",
        {"Wie spät ist es in Lissabon?", "Wie spät ist es im Moment in Lissabon?",
         "Wie spät ist es in Lissabon gerade?", "Weißt du, wie spät es in Lissabon ist?"}},
       {"query.time | what date",
        {"Welcher Tag ist heute?", "Welches Datum haben wir?", "Den wievielten haben wir heute?",
         "Was für ein Tag ist heute?", "Was ist heute für ein Datum?"}},
       {"query.time | what school_next | which sommer",
        {"Wann sind die nächsten Sommerferien?", "Wie viele Tage noch bis zu den Sommerferien?"}},
       {"query.time | what school_next | which ",
        {"Wann sind die Ferien?", "Wann fangen die Ferien an?", "Wann haben wir wieder Ferien?", "Sind gerade Ferien?",
         "Wie lange sind noch Ferien?"}},
       {"query.time | what holiday_next", {"Wann ist der nächste Feiertag?", "Nächster gesetzlicher Feiertag"}},
       {"query.time | until morgen | what holiday_on",
        {"Ist morgen Feiertag?", "Ist morgen ein Feiertag?", "Haben wir morgen einen Feiertag?"}},
       {"query.time | until Fronleichnam | what holiday_on",
        {"Ist Fronleichnam frei?", "Ist an Fronleichnam Feiertag?",
         "Ist Fronleichnam bei uns ein gesetzlicher Feiertag?"}},
       {"query.time | until Ostern | what date_of",
        {"Wann ist Ostern?", "Wann ist dieses Jahr Ostern?", "Auf welchen Tag fällt Ostern?",
         "Wann ist eigentlich Ostern?", "Weißt du, wann Ostern ist?"}},
       {"query.time | until der 24. Dezember | what day_of",
        {"Welcher Tag ist der 24. Dezember?", "Auf welchen Wochentag fällt der 24. Dezember?"}},
       {"query.time | until am Freitag | what day_of", {"Welches Datum ist am Freitag?"}},
       {"calc | expression zwei plus drei", {"Was ist zwei plus drei?", "Und wie viel ist zwei plus drei?"}},
       {"calc | expression 20 Prozent von 80", {"Wie viel sind 20 Prozent von 80?", "Rechne mal 20 Prozent von 80"}},
       {"query.time | what holidays_next", {"Nächste Feiertage", "Was sind die nächsten Feiertage?"}},
       {"query.time | until Weihnachten | what days_until",
        {"Wie viele Tage sind es noch bis Weihnachten?", "Wie lange noch bis Weihnachten?"}},

       // Holidays of another region, days that only a calendar knows, and hours.
       {"-",
        {"Wann sind die Sommerferien in Bayern?", "Ist Fronleichnam in Berlin frei?",
         "Wie viele Tage noch bis zum Urlaub?", "Welcher Tag ist der schönste?", "Ist Freitag frei?",
         "Wie lange noch bis 15 Uhr?", "Was ist 10 durch 0?", "Was macht drei mal vier Freunde?"}}});
  // "How long until the timer rings?" begins like a question for days but has to reach the clock.
  // "How many days until my birthday?" names a day that cannot be told here, so nothing may come
  // of it. "this year" and "right now" leave no trace in the spans.
  core::Expect(
      Understood("en"),
      {{"query.time | what time",
        {"What time is it?", "What's the time at the moment?", "Can you tell me the time?",
         "Can you tell me what time it is, please?", "Hey kesp, what time is it right now?"}},
       {"query.time | place New York | what time",
        {"What time is it in New York right now?", "Do you know what time it is in New York?"}},
       {"query.time | what date", {"What's the date today?", "What day is it?", "What's today's date?"}},
       {"query.time | what school_next | which summer",
        {"When do the summer holidays start?", "How long until summer break?"}},
       {"query.time | until tomorrow | what holiday_on",
        {"Is tomorrow a public holiday?", "Is it a holiday tomorrow?"}},
       {"query.time | until Mother’s Day | what date_of", {"When’s Mother’s Day this year?", "When is Mother’s Day?"}},
       {"query.time | until December 24 | what day_of",
        {"What day is December 24?", "What day of the week is December 24?"}},
       {"query.time | what holiday_next", {"next holiday", "When is the next public holiday?"}},
       {"query.time | what holidays_next", {"What are the next holidays?"}},
       {"query.time | until Easter | what days_until", {"How many days until Easter?", "How long is it until Easter?"}},
       {"clock.query | kind timer", {"How long until the timer rings?"}},
       {"-", {"When is the next holiday in Texas?", "How many days until my birthday?", "When is the next break?"}}});
}

// The destination loses its preposition and, in German, the article: "zum Rathaus" gives
// "Rathaus". The mode is told even when it is empty. Anything behind the destination that does not
// belong to it holds the route back, be it a second command or "ich bin müde". "zu Fuß" alone is a
// mode and no place, so "Wie komme ich zu Fuß?" leads nowhere. With "nein, nach Bremen" the
// sentence takes itself back, and the guard keeps the first town from being used.
TEST(Rules, LeadSomewhere) {
  core::Expect(
      Understood("de"),
      {{"nav.route | destination Rathaus | mode walk",
        {"Wie komme ich zu Fuß zum Rathaus?", "Route zum Rathaus zu Fuß"}},
       {"nav.route | destination Hamburg | mode bike", {"Navigiere mich nach Hamburg mit dem Fahrrad"}},
       {"nav.route | destination Hause | mode ", {"Navigier nach Hause", "Bring mich bitte nach Hause!"}},
       {"nav.route | destination Lindenstraße 12, Köln | mode ", {"Zeig mir den Weg zur Lindenstraße 12, Köln"}},
       {"-",
        {"Navigier nach Hause und schreib Anna, dass ich komme", "Navigier nach Hause. Schreib Anna, dass ich komme.",
         "Navigier nach Hause, ich bin müde", "Bring mich zum Lachen", "Wie komme ich zu Geld?",
         "Wie komme ich zu Fuß?"}},
       {"G02", {"Navigier nach Hamburg, nein, nach Bremen"}}});
  // The mode may stand before the destination or behind it: "by bike to the lake" and "home by
  // train". English destinations keep their article. "get to sleep" has the form of a route but
  // must not become one.
  core::Expect(Understood("en"),
               {{"nav.route | destination the station | mode ", {"take me to the station"}},
                {"nav.route | destination home | mode transit", {"How do I get home by train?"}},
                {"nav.route | destination the lake | mode bike", {"How do I get by bike to the lake?"}},
                {"-", {"Take me to the station and call Anna", "How do I get to sleep?"}}});
}

// "Schreib Anna. Ich komme später." is held back for its two sentences, joined to "Schreib Anna:
// Ich komme später" and matched again, which is why the text ends without a full stop. Feedback
// keeps its second sentence and loses only the blank in front. Among the G11 rows, a head with a
// comma or colon is not joined at all, while "Schreib Anna. Abbrechen!" is stopped because the
// second sentence is a command. Match still tries to take such texts apart, so these rows also
// expect Several to leave them whole.
TEST(Rules, JoinTheHeadOfADictation) {
  core::Expect(
      Understood("de"),
      {{"message.send | person Anna | text Ich komme später | verbatim",
        {"Schreib Anna. Ich komme später.", "Nachricht an Anna. Ich komme später"}},
       {"note.create | content Der Zähler steht bei 48213. | +capture", {"Notiz. Der Zähler steht bei 48213."}},
       {"feedback | text Das war falsch. Ich wollte die Küche.", {" Das war falsch. Ich wollte die Küche."}},

       // Two commands, of which the first would take the second one with it.
       {"G11",
        {"Schreib Anna, ich komme später. Mach das Licht aus.", "Schreib Anna: ich komme. Mach das Licht aus.",
         "Schreib Anna. Mach das Licht aus.", "Schreib Anna. Abbrechen!",
         "Das war falsch. Mach das Licht im Bad aus."}}});
  // "Call Mom" could be a command too, yet a task stays in the house, so GoesOn is not asked and
  // the words become the title. The same kind of sentence behind "Text Anna." holds the message
  // back.
  core::Expect(Understood("en"),
               {{"todo.create | title Call Mom | +capture", {"New task. Call Mom."}},
                {"message.send | person Anna | text I'm running late | verbatim", {"Text Anna. I'm running late."}},
                {"G11", {"Text Anna, I'm running late. Turn off the lights.", "Text Anna. Turn off the lights."}}});
}

// Walks through all intents, as Understood would show just the first. The items keep the order in
// which they were said, an amount stays with its thing, and ", und" is one border, not two with an
// empty item between them.
TEST(Rules, PutEachItemOnItsList) {
  const Rules rules(LanguageOf("de"), {});
  std::vector<std::string> items;
  const auto outcome = rules.Match("Setz Brot, 2 Liter Milch, und Salz und Pfeffer auf die Einkaufsliste", {});
  // Has to stop the test here, because the loop below reads the understanding.
  ASSERT_TRUE(outcome.understanding) << outcome.guard;
  for (const core::Intent& intent : outcome.understanding->intents) items.push_back(core::Told(intent));
  EXPECT_EQ(items,
            (std::vector<std::string>{
                "list.add | list Einkaufsliste | title Brot", "list.add | list Einkaufsliste | title 2 Liter Milch",
                "list.add | list Einkaufsliste | title Salz", "list.add | list Einkaufsliste | title Pfeffer"}));
}

// Either all parts of a sentence are understood or none is carried out: with "putz dir die Zähne"
// at the end, the light stays as it is.
TEST(Rules, TakeSeveralCommandsApart) {
  // Lists the capabilities of all intents, each with a blank behind it, so the expected lines end
  // in a blank as well. Spans are left out, since the tests above look at these.
  const auto understood = [](std::string_view code) {
    const auto rules = std::make_shared<const Rules>(LanguageOf(code));
    return [rules](std::string_view sentence) {
      const core::FastPath::Outcome outcome = rules->Match(sentence, {});
      if (!outcome.understanding) return outcome.guard.empty() ? std::string("-") : outcome.guard;
      std::string capabilities;
      for (const core::Intent& intent : outcome.understanding->intents) capabilities += intent.capability + " ";
      return capabilities;
    };
  };
  // The order of the intents is that of the sentence, whichever command comes first. The wording
  // with "Kannst du" has to give the same pair as the plain one. Where it is open whether the
  // second part is meant for now or for when the alarm or timer rings, the first part is kept and
  // the second goes to the inbox instead of being done at once. A message or a note may hold an
  // "und" of its own, so G03 stays and nothing is cut out of it.
  core::Expect(
      understood("de"),
      {{"device.off clock.timer ",
        {"Mach das Licht aus und stell einen Timer auf zehn Minuten",
         "Kannst du das Licht ausmachen und einen Timer auf zehn Minuten stellen?",
         "Mach das Licht im Bad aus. Stell einen Timer auf zehn Minuten."}},
       {"list.add reminder.create ", {"Setz Milch auf die Liste und erinnere mich um fünf an den Müll"}},
       {"reminder.create list.add ", {"Erinnere mich um fünf an den Müll und setz Milch auf die Liste"}},
       {"device.off clock.timer list.add ",
        {"Licht im Bad aus, stell einen Timer auf fünf Minuten und setz Milch auf die Liste"}},
       {"device.on light.set ", {"Mach das Licht im Bad an und stell es auf 30 Prozent"}},

       // One message, one note.
       {"G03", {"Schreib Mira, ich komme um acht und bring Brot mit", "Aufgabe: Müll rausbringen und ruf Mama an"}},
       // Now, or then? Who wants to be woken is, in any case.
       {"clock.alarm inbox ",
        {"Weck mich um sieben und mach das Licht an", "Weck mich um sechs und mach dann das Licht an",
         "Weck mich um sechs und spiel Musik"}},
       {"clock.timer inbox ", {"Stell einen Timer auf zehn Minuten und mach das Licht aus"}},
       {"G02", {"Weck mich um sechs und mach das Licht an, nein, um sieben"}},
       // Here, or there?
       {"-", {"Mach das Licht im Bad aus und das Licht an", "Mach das Licht im Bad an und aus"}},
       {"-", {"Mach das Licht im Bad aus und putz dir die Zähne"}}});
  // One pair that is carried out as said, and one where the light may be meant for the moment of
  // waking.
  core::Expect(understood("en"),
               {{"device.off clock.timer ", {"Turn off the bathroom light and set a timer for ten minutes"}},
                {"clock.alarm inbox ", {"Wake me at seven and turn on the light"}}});
}

// Follows Complete through its branches. In "Termin morgen um 10 beim Zahnarzt" the time splits
// the title, which has to be whole again. "Termin. Zahnarzt am Freitag um 10." must give the same
// as the wording with a colon. Work for the coder remains agent.delegate because this Reach has no
// is_project; with one, CoderWork would replace the intent. "Frag Claude, ob die Tests
// durchlaufen" fits a message, which IsForCoder refuses, and nothing else takes it.
TEST(Rules, CompleteWhatTemplatesTake) {
  core::Expect(
      Understood("de"),
      {{"event.create | time morgen um 10 | title Termin beim Zahnarzt", {"Termin morgen um 10 beim Zahnarzt"}},
       {"list.add | list Einkaufsliste | title Milch", {"Setz Milch auf die Einkaufsliste"}},
       {"event.create | time am Freitag um 10 | title Zahnarzt",
        {"Neuer Termin: Zahnarzt am Freitag um 10", "Termin. Zahnarzt am Freitag um 10."}},
       {"reminder.create | time um 20 Uhr | title Müll", {"Neue Erinnerung: Müll um 20 Uhr"}},
       {"agent.delegate | agent coder | text räum die Logs auf", {"Claude, räum die Logs auf"}},
       {"agent.delegate | agent zededa | text frag Claude nach den Logs", {"Zededa, frag Claude nach den Logs"}},
       {"-", {"Frag Claude, ob die Tests durchlaufen"}}});
}

// In "Tell Zededa to do the taxes" just "to " is taken off the task, not "to do ", so the verb
// stays.
TEST(Rules, CompleteWhatEnglishTemplatesTake) {
  core::Expect(Understood("en"),
               {{"event.create | time Friday at 10 | title dentist", {"New event: dentist Friday at 10"}},
                {"reminder.create | time at 8 pm | title trash", {"New reminder: trash at 8 pm"}},
                {"agent.delegate | agent zededa | text do the taxes", {"Tell Zededa to do the taxes"}}});
}

// The same kinds of sentences are put to rules with everything and then to rules with nothing,
// which shows what hangs on the Reach.
TEST(Rules, AskTheRecognisersThatAreWanted) {
  // The identity does not come from a template: Message splits "von arbeit" off first, matches the
  // rest, and then adds the span to the intent. Neither the person nor the text may keep a word of
  // it.
  const std::string_view mine = "message.send | identity arbeit | person Anna | text ich komme | verbatim";
  // "Hey kesp" in front must not keep the clock from hearing the timer. The project is found
  // because is_project knows this one name. "Nachrichten aus Deutschland" has to stay news
  // although chats are there, which MessageRequest is asked about first.
  core::Expect(Understood("de", kAll),
               {{"clock.timer | duration zehn minuten", {"Hey kesp, stell einen Timer auf zehn Minuten"}},
                {"share.self | text Schick mir das aufs Handy", {"Schick mir das aufs Handy"}},
                {"coder.status | project Wetterstation | what all", {"Wie ist der Stand bei Wetterstation?"}},
                {"query.messages | person Anna | scope latest", {"Was hat Anna zuletzt geschrieben?"}},
                {"query.news | topic Deutschland", {"Nachrichten aus Deutschland"}},
                {"query.mail | scope new", {"Hab ich neue Mails?"}},
                {mine, {"Schreib Anna von arbeit: ich komme"}}});
  // Without accounts, MessageRequest is not asked, so the question about Anna gives nothing, while
  // the general one for new messages is still understood. Mail behaves alike: without a mailbox a
  // general wish for it gets through, so that the answer can tell there is none. The project is
  // unknown without is_project.
  core::Expect(Understood("de"),
               {{"query.news | topic Deutschland", {"Nachrichten aus Deutschland"}},
                {"query.messages | scope new", {"Hab ich neue Nachrichten?"}},
                {"-", {"Wie ist der Stand bei Wetterstation?", "Was hat Anna zuletzt geschrieben?"}},
                {"query.mail | scope new", {"Hab ich neue Mails?", "Lies mir meine neuen Mails vor"}}});
}

}  // namespace
}  // namespace kesp::wire
