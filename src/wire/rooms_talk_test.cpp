// Words that mails, chats and calls share mean what was heard last.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

// What is said, and how kesp's answer begins.
using Dialogue = std::vector<std::pair<std::string_view, std::string_view>>;

// Plays each dialogue with a Talk of its own, so nothing heard or left open in one reaches the
// next. Within a dialogue the order counts: a line such as "Ruf sie an" has its meaning only from
// the lines before it.
void ExpectEach(std::string_view language, const std::vector<Dialogue>& dialogues) {
  for (const Dialogue& dialogue : dialogues) {
    // A fixed moment keeps the answers independent of the day on which the test runs.
    const Time start = *ParseRfc3339("2026-12-31T10:00:00+01:00");
    // No two looks see the same time: the first gets 10:00:01, the second 10:00:02. So there is an
    // order between a mail and a message that were heard one right after the other. It is atomic
    // because work in the background may look at the clock, too.
    std::atomic<int> seconds = 0;  // each look at the clock takes one
    // The clock refers to the two variables above, which must therefore be declared before the
    // Talk and outlive it. The paths are relative, so the test has to run in the folder that they
    // start from.
    Talk talk({.calls_path = "config/calls.example.json",
               .messaging_path = "testdata/messaging.json",
               .mail_path = "testdata/mail.json",
               .now = [&] { return start + std::chrono::seconds(++seconds); }});
    for (const auto& [said, answer] : dialogue) {
      const std::string told = talk.Say(said, language);
      // Has to come before the next line is said: otherwise "ihr" or "the second one" could still
      // be resolved by what was heard earlier, and the test would fail now and then.
      talk.app().tasks.Join();  // what was heard is noted
      // Only the beginning is compared, so a long list can be expected by its first words. A
      // mismatch does not end the dialogue, and later ones may just follow from it: look at the
      // first that is reported.
      EXPECT_TRUE(told.starts_with(answer)) << said << "\n" << told;
    }
  }
}

// Pronouns and places move with what was heard last. "Lies die zweite vor" reads a mail after the
// list of mails and a message from the family chat after the list of messages. A person who was
// asked for without success takes the place of the one before: after Mira and then Peter, "ihm"
// must not fall back to anybody, and the answer is "Wem soll ich schreiben?".
TEST(RoomsTalk, German) {
  // An answer also depends on what is waiting for a yes. "Nein, ich gehe schnell rüber" asks for a
  // new text while a message is waiting, but goes to the inbox while a call is, and a "Ja" after
  // that finds nothing to confirm. Likewise "Nein, per Mail" changes the way and keeps the person.
  // "Mail an ... schreiben" is only noted for Steuerberater, while for Mira it starts a message.
  ExpectEach(
      "de",
      {
          {{"Hab ich neue Mails?", "Du hast 7 neue Mails"},
           {"Lies die zweite vor", "Mail von Mira Sommer"},
           {"Ruf sie an", "Mira Sommer, Handy, anrufen?"},
           {"Nein", "Okay, verworfen."},
           {"Sag ihr Bescheid, dass ich komme", "An Mira Sommer über WhatsApp Privat: „Ich komme.“"},
           {"Nein, per Mail", "Mail an Mira Sommer"},
           {"Lieber per WhatsApp", "An Mira Sommer über WhatsApp Privat: „Ich komme.“"},
           {"Nein", "Okay, verworfen."},
           {"Antworte ihr per WhatsApp: bis gleich", "Antwort an Mira Sommer über WhatsApp Privat"},
           {"Nein", "Okay, verworfen."},
           {"Hat sich jemand gemeldet?", "12 neue Nachrichten"},
           {"Lies die zweite vor", "In Familie: Mira Sommer: „Wir bringen Kuchen mit.“"},
           {"Lies sie nochmal vor", "In Familie: Mira Sommer: „Wir bringen Kuchen mit.“"}},
          // Whoever has written may have done so in either.
          {{"Hat Helga geschrieben?",
            "2 neue Nachrichten in 2 Chats. In Familie: Helga Sommer: „Sonntag Kaffee bei mir?“ Helga "
            "Sommer auf WhatsApp hat eine Sprachnachricht geschickt, 14 Sekunden. Dazu eine neue Mail: "
            "„Heute Abend“."},
           {"Und Olga?", "Von Olga Novak ist keine neue Nachricht da."},
           {"Hab ich neue Mails?", "Du hast 7 neue Mails"},
           {"Die zweite", "Mail von Mira Sommer"},
           {"Hat mir jemand wegen dem Paket geschrieben?", "Ich finde eine Mail. Paketbote"}},
          {{"Lies die letzte Nachricht vor", "In Familie: Mira Sommer: „Wir bringen Kuchen mit.“"}},
          // What was said no to is not asked again.
          {{"Ruf Mira an", "Mira Sommer, Handy, anrufen?"},
           {"Nein, schreib ihr lieber, dass ich komme", "An Mira Sommer über WhatsApp Privat: „Ich komme.“"},
           {"Nein, ich gehe schnell rüber", "Was soll ich schreiben?"},
           {"Nichts", "Okay, verworfen."},
           {"Ruf Mira an", "Mira Sommer, Handy, anrufen?"},
           {"Nein, ich gehe schnell rüber", "Hab ich in den Eingangskorb gelegt."},
           {"Ja", "Da wartet nichts mehr auf ein Ja."}},
          // Only the mailbox knows him.
          {{"Hat Tom geschrieben?", "Eine Mail von Tom Wright."}},
          // Nobody gets what was meant for somebody else.
          {{"Lies die Mail von Anna vor", "Mail von Anna Berg"},
           {"Hat Peter geschrieben?", "Von Peter ist keine neue Nachricht da."},
           {"Antworte ihm: toll", "Wem soll ich schreiben?"}},
          {{"Hat Mira geschrieben?", "3 neue Nachrichten"},
           {"Hat Peter geschrieben?", "Von Peter ist keine neue Nachricht da."},
           {"Antworte ihm: toll", "Wem soll ich schreiben?"}},
          {{"Hat Mira geschrieben?", "3 neue Nachrichten"},
           {"Ruf Peter an", "Ich finde Peter nicht im Adressbuch."},
           {"Schreib ihm: bis morgen", "Wem soll ich schreiben?"}},
          {{"Hat Mira geschrieben?", "3 neue Nachrichten"},
           {"Hab ich neue Mails?", "Du hast 7 neue Mails"},
           {"Antworte ihr: mach ich", "Wem soll ich schreiben?"},
           {"Anna", "Antwort an Anna Berg, anna punkt berg at lindenhof punkt example."}},
          {{"Mail an Steuerberater schreiben", "Notiert."}, {"Mail an Mira schreiben", "Was soll ich schreiben?"}},
          {{"Schreib Mama, dass ich sie vom Bahnhof abhole", "Was soll ich schreiben?"},
           {"Ich hole dich ab", "An Helga Sommer über WhatsApp Privat: „Ich hole dich ab.“"}},
      });
}

// The same rules in English, with two more. Reading a mail makes its sender the person meant, even
// right after a message to somebody else: "her" is Mira, not Jonas. And a person known from mail
// alone is written to by mail even without that word, whereas "Call him" has no number to go to
// and asks who is meant.
TEST(RoomsTalk, English) {
  // "The next one" counts on from the last one read: after the third message come the fourth and
  // the fifth. Naming the kind goes back to that list, so "Read the second email" finds the mail
  // although messages were heard since. The refusals differ on purpose in the expected texts: a
  // call that is turned down ends with "OK, discarded.", an email with "Okay, dropped.".
  ExpectEach("en", {
                       // Whoever wrote last is meant, in whichever room.
                       {{"Text Jonas: hi", "To Jonas Wieland"},
                        {"Yes", "Message to Jonas Wieland"},
                        {"Read Mira's email", "Email from Mira Sommer"},
                        {"Call her", "Call Mira Sommer, mobile?"},
                        {"No", "OK, discarded."},
                        {"Tell her I'm on my way", "To Mira Sommer on WhatsApp"},
                        {"By email", "Email to Mira Sommer"}},
                       // Nobody but his mail knows him.
                       {{"Text Jonas: hi", "To Jonas Wieland"},
                        {"Yes", "Message to Jonas Wieland"},
                        {"Read the email from Tom", "Email from Tom Wright"},
                        {"Email him: the sofa is free", "Email to Tom Wright"},
                        {"No", "Okay, dropped."},
                        {"Write him: the sofa is free", "Email to Tom Wright"},
                        {"No", "Okay, dropped."},
                        {"Call him", "Who should I call?"}},
                       // Places count what was heard last.
                       {{"Any new emails?", "You have 7 new emails"},
                        {"Read the second one", "Email from Mira Sommer"},
                        {"Read the second one again", "Email from Mira Sommer"},
                        {"Any new messages?", "12 new messages"},
                        {"Read the third one", "Mira Sommer: “Bringst du auf dem Heimweg Brot mit?”"},
                        {"The next one", "Mira Sommer: “Und Milch, falls du daran denkst.”"},
                        {"And the next one", "Jonas Wieland: “Samstag um 10 am Bootshaus?”"},
                        {"Read the one from Jonas", "Jonas Wieland: “Samstag um 10 am Bootshaus?”"},
                        {"Read the second email", "Email from Mira Sommer"}},
                       {{"Read my emails", "You have 7 new emails"},
                        {"Reply to the first one: I'll pick you up", "Reply to Helga Sommer"},
                        {"Yes", "Reply sent to Helga Sommer."},
                        {"Call her", "Call Helga Sommer, home?"}},
                       {{"Call Anna", "I can't find Anna in the contacts."}},  // who is no Joni
                   });
}

}  // namespace
}  // namespace kesp::wire
