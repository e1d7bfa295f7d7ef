/*
 * Holds whole conversations with the application and compares its answers, in German and in
 * English, from the first request to the read-back and the yes that sends. A Talk owns one
 * application and carries the state of a conversation: who was meant last, what waits for a yes,
 * what was already heard. Expect plays turns on one Talk, and ExpectEach gives each dialogue a new
 * one. Where the answer alone proves too little, SentBy shows what went out through the messaging
 * backend held in memory. Some tests change the speaker, the room, the settings or the model
 * between turns to see that a waiting message is neither lost nor sent by the wrong word.
 */
#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "core/corpus_for_tests.h"
#include "messaging/memory.h"
#include "models/service_for_tests.h"
#include "pipeline/road/domain.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using testing::ElementsAre;

// What is said, and what kesp answers; an answer that ends in "…" only begins like that.
using Dialogue = std::vector<std::pair<std::string_view, std::string_view>>;

// Plays the turns in order on the given Talk, so state carries over from one turn to the next and
// also from one call of Expect to the next. Tests use that to change something between two calls.
void Expect(Talk& talk, const Dialogue& dialogue, std::string_view language = "de") {
  constexpr std::string_view kMore = "…";
  for (const auto& [said, answer] : dialogue) {
    std::string told = talk.Say(said, language);
    // Without this wait the next turn could still count as new what was just read out.
    talk.app().tasks.Join();  // what was heard is noted
    // Cuts the answer down to the expected length before comparing, in bytes: "…" takes three in
    // UTF-8, so "2 Nachrichten …" compares the first 14 bytes. A lone "…" accepts anything, and an
    // answer shorter than the expected beginning still fails. An empty expectation has no such
    // ending and demands silence.
    if (answer.ends_with(kMore)) told = told.substr(0, answer.size() - kMore.size()) + std::string(kMore);
    EXPECT_EQ(told, answer) << said;
  }
}

// Each dialogue starts with a new application, so links, waiting questions and read marks of one
// cannot help or disturb the next. Their order in a list therefore does not matter.
void ExpectEach(std::string_view language, const std::vector<Dialogue>& dialogues) {
  for (const Dialogue& dialogue : dialogues) {
    Talk talk({.messaging_path = "testdata/messaging.json"});
    Expect(talk, dialogue, language);
  }
}

// The cast is to a reference, so any other backend throws std::bad_cast instead of giving null.
// The result can be changed although the application is const, which lets a test put in messages;
// it must not outlive the application.
messaging::Memory& NetworksOf(const Application& app) { return dynamic_cast<messaging::Memory&>(*app.networks); }

// "mira: Ich komme", and " to" the message that it answers.
std::vector<std::string> SentBy(const Application& app) {
  std::vector<std::string> sent;
  for (const messaging::Outgoing& each : NetworksOf(app).Sent()) {
    // Keeps what follows the first "!", so "home/!mira-signal" becomes "mira-signal". Without a
    // "!" find gives npos, npos + 1 wraps to 0, and the whole id stays.
    const std::string chat = each.chat.substr(each.chat.find('!') + 1);
    // A reaction shows its emoji where a message shows its text, as in "bernd: 👍 to $bernd-1". The
    // word " to " appears only if there is a message it answers.
    sent.push_back(
        Format("{}: {}{}{}{}", chat, each.text, each.emoji, each.reply_to.empty() ? "" : " to ", each.reply_to));
  }
  return sent;
}

// Many short dialogues, each about one decision: which person, which account, which message, which
// way. The place of the full stop is part of the expectation: a clause such as "dass ich komme" is
// turned round into „Ich komme.“ with the stop inside, while a dictated "ich komme" gives „Ich
// komme“ with the stop outside.
TEST(MessagesTalk, German) {
  constexpr std::string_view kMiras = "4 Nachrichten in 2 Chats. In Familie: Mira Sommer: „Wir bringen Kuchen mit.“ …";
  // The numbers are those of an application that has read nothing out yet. After one part is heard
  // and the rest declined, the same question gives 4 messages in 4 chats.
  constexpr std::string_view kNews = "12 neue Nachrichten in 10 Chats. In Familie: Helga Sommer: …";
  // Where a person has two accounts, the question names both, and "Die erste" or "Die zweite"
  // counts in the order they were just named. An answer that names an unreachable network keeps
  // the text and asks again. A yes to a change of network is only consent to that way; the message
  // is still read back and needs a yes of its own.
  ExpectEach(
      "de",
      {
          // Who is meant.
          {{"Schreib Anna: der Schlüssel liegt unter der Matte",
            "An Anna Berg über WhatsApp Privat +49 171 3920012 oder WhatsApp Privat +49 171 3920011?"},
           {"Die erste",
            "An Anna Berg über WhatsApp Privat +49 171 3920012: „Der Schlüssel liegt unter der Matte.“ Senden?"},
           {"Ja", "Nachricht an Anna Berg über WhatsApp Privat +49 171 3920012 geschickt."}},
          {{"Lies die Nachrichten von Anna vor", "2 Nachrichten in 2 Chats. …"},
           {"Antworte ihr: gern",
            "An Anna Berg über WhatsApp Privat +49 171 3920012 oder WhatsApp Privat +49 171 3920011?"},
           {"Über Telegram",
            "Anna Berg ist über Telegram nicht erreichbar. Über WhatsApp Privat +49 171 3920012 oder WhatsApp Privat "
            "+49 171 3920011 schicken?"},
           {"Die zweite", "Antwort an Anna Berg über WhatsApp Privat +49 171 3920011: „Gern“. Senden?"}},
          {{"Schreib Nina: bin gleich da", "An Nina Roth über Telegram: „Bin gleich da“. Senden?"}},
          {{"Schreib Xaver: hallo", "Wem soll ich schreiben?"},
           {"Mira", "An Mira Sommer über WhatsApp Privat: „Hallo“. Senden?"},
           {"Nein, an Helga", "An Helga Sommer über WhatsApp Privat: „Hallo“. Senden?"}},
          {{"Lies die Nachrichten von Mira vor", kMiras},
           {"Antworte Dora: ich komme", "Der Chat mit Dora Lind ist verschlüsselt, das kann ich noch nicht."},
           {"Antworte der Gruppe: ich komme", "Wem soll ich schreiben?"},
           {"Die Familiengruppe", "In Familie über WhatsApp Privat: „Ich komme“. Senden?"}},

          {{"Hab ich neue Nachrichten von der Familie?", "In Familie: Helga Sommer: „Sonntag Kaffee bei mir?“ …"}},

          {{"Schreib in die Familiengruppe: Sonntag passt",
            "In Familie über WhatsApp Privat: „Sonntag passt“. Senden?"}},
          {{"Was hat Bernd geschrieben?", "2 Nachrichten in 2 Chats. …"},
           {"Schreib ihm, dass ich komme", "An Bernd Falk über Signal: „Ich komme.“ Senden?"},
           {"Nein", "Okay, verworfen."},
           {"Antworte: bis morgen", "Antwort an Bernd Falk über Signal: „Bis morgen“. Senden?"}},

          // What was heard.
          {{"Hab ich neue Nachrichten?", kNews},
           {"Lies die fünfte nochmal vor", "Jonas Wieland: „Samstag um 10 am Bootshaus?“"},
           {"Antworte auf die vierte Nachricht: ja", "Antwort an Mira Sommer über WhatsApp Privat: „Ja“. Senden?"}},
          {{"Was hat Bernd geschrieben?", "2 Nachrichten in 2 Chats. …"},
           {"Antworte auf die dritte Nachricht: ja", "Diese Nachricht habe ich dir gerade nicht vorgelesen."}},
          {{"Was gibt's Neues?", kNews},
           {"Ja", "Anna Berg auf WhatsApp: „Ist das Fahrrad noch zu haben?“ Sparbank: „Ihr Code…"},
           {"Nein", "Okay."},
           {"Was gibt's Neues?", "4 neue Nachrichten in 4 Chats. Im verschlüsselten Chat mit Dora Lind …"}},

          // Whom no chat knows, and who is asked for next.
          {{"Was hat Carla geschrieben?", "In Klasse 4b: Carla Lutz: „Wer bringt am Montag Kuchen mit?“"},
           {"Und Mama?", "2 Nachrichten in 2 Chats. …"}},
          {{"Hab ich neue Nachrichten von Nina?", "Von Nina Roth ist keine neue Nachricht da."},
           {"Schreib ihr: bis bald", "An Nina Roth über Telegram: „Bis bald“. Senden?"}},

          // As a question, and what is dictated.
          {{"Kannst du Mira schreiben, dass ich später komme?",
            "An Mira Sommer über WhatsApp Privat: „Ich komme später.“ Senden?"}},
          {{"Schreib Mira: ja, mach ich", "An Mira Sommer über WhatsApp Privat: „Ja, mach ich“. Senden?"}},
          {{"Schreib Mira: nein, heute nicht", "An Mira Sommer über WhatsApp Privat: „Nein, heute nicht“. Senden?"}},

          // Which way.
          {{"Schreib Mira: ich komme", "An Mira Sommer über WhatsApp Privat: „Ich komme“. Senden?"},
           {"Nein, lieber per Signal", "An Mira Sommer über Signal: „Ich komme“. Senden?"},
           {"Ja", "Nachricht an Mira Sommer über Signal geschickt."}},
          {{"Schreib Helga per Signal: ruf mich an",
            "Helga Sommer ist über Signal nicht erreichbar. Über WhatsApp Privat schicken?"},
           {"Ja", "An Helga Sommer über WhatsApp Privat: „Ruf mich an“. Senden?"},
           {"Ja", "Nachricht an Helga Sommer über WhatsApp Privat geschickt."}},
          {{"Schreib Siobhan von meinem Geschäftskonto: der Termin passt",
            "An Siobhan Keller über WhatsApp Business: „Der Termin passt“. Senden?"}},
          {{"Schreib Mira ab jetzt per Signal", "Mira Sommer ab jetzt immer über Signal schreiben?"},
           {"Ja", "Okay, Mira Sommer schreibe ich ab jetzt über Signal."},
           {"Schreib Mira: ich komme später", "An Mira Sommer über Signal: „Ich komme später“. Senden?"}},
          {{"Schreib Jonas ab jetzt per Telegram",
            "Wie ich Jonas Wieland schreibe, steht fest in den Einstellungen: über Matrix."}},
          {{"gerda_kocht auf Telegram ist Gerda", "gerda_kocht auf Telegram ist Gerda. Speichern?"},
           {"Ja", "Gespeichert: gerda_kocht auf Telegram ist Gerda."},
           {"Schreib Gerda: danke", "An Gerda über Telegram: „Danke“. Senden?"},
           {"Nein", "Okay, verworfen."},
           {"Vergiss die Verknüpfung von Gerda", "Die Verknüpfung mit Gerda vergessen?"},
           {"Ja", "Verknüpfung vergessen."}},
          {{"Schreib Werkstatt Kranz: komme um drei",
            "An Werkstatt Kranz über WhatsApp Business: „Komme um drei“. Senden?"},
           {"Ja",
            "WhatsApp Business antwortet gerade nicht. Ob die Nachricht an Werkstatt Kranz rausgegangen ist, weiß ich "
            "nicht."}},
          {{"Markiere alles als gelesen", "Als gelesen markiert."},
           {"Fass das Dokument von Siobhan zusammen", "Dokumente zusammenfassen ist nicht eingerichtet."}},
      });
}

// A model leaves such a clause as it was said: "ich sie abhole".
TEST(MessagesTalk, NoHalfSentenceIsSent) {
  // The model's answer is fixed: a subordinate clause with its verb at the end, which would make
  // no sense as a message. The service is declared before the Talk, so it is still there while the
  // Talk is taken down.
  const models::TestService service(R"({"intents": [{"capability": "message.send", "spans": {"person": "Mira",
                                        "text": "ich sie abhole"}}], "out_of_scope": false, "reply": null})");
  Talk talk({.messaging_path = "testdata/messaging.json",
             .llm_url = service.line.url(),
             .llm_key = service.kKey,
             .llm_models = {"a"}});
  // Asking for the text keeps the person: the second turn names nobody and is still read back for
  // Mira.
  Expect(talk, {{"Kannst du der Mira noch ganz schnell schreiben, dass ich sie abhole", "Was soll ich schreiben?"},
                {"Ich hole dich ab", "An Mira Sommer über WhatsApp Privat: „Ich hole dich ab.“ Senden?"}});
}

// The same decisions in English, with the names of chats and the quoted messages left in their own
// language. Only the frame around them changes, so kMiras still quotes a German sentence.
TEST(MessagesTalk, English) {
  constexpr std::string_view kMiras = "4 messages in 2 chats. In Familie: Mira Sommer: “Wir bringen Kuchen mit.” …";
  // In the last dialogue "And eggs" gives no text that could be sent, so the question for the text
  // comes back. The yes after it must not fall back on the sentence read out earlier; it gets the
  // same question again.
  ExpectEach(
      "en",
      {
          {{"Text Anna: the key is under the mat",
            "To Anna Berg on WhatsApp Privat +49 171 3920012 or WhatsApp Privat +49 171 3920011?"},
           {"The second one", "To Anna Berg on WhatsApp Privat +49 171 3920011: “The key is under the mat.” Send it?"},
           {"Yes", "Message to Anna Berg on WhatsApp Privat +49 171 3920011 sent."}},
          {{"React with a thumbs up", "Whose message?"},
           {"Mira", "React to Mira Sommer's message with a thumbs up?"},
           {"Yes", "Reacted to Mira Sommer on WhatsApp Privat."}},
          {{"Read me the messages from Mira", kMiras},
           {"Reply to the fifth message: yes", "I haven't read you that message just now."},
           {"Reply to her: I'm coming", "Reply to Mira Sommer on WhatsApp Privat: “I'm coming”. Send it?"}},
          {{"Message Mira via business: the appointment works",
            "Mira Sommer isn't reachable on WhatsApp Business. Send it on WhatsApp Privat?"},
           {"No", "Okay, cancelled."}},
          {{"From now on text Mira on Signal", "Always write Mira Sommer on Signal from now on?"},
           {"Yes", "Okay, from now on I'll write Mira Sommer on Signal."}},
          {{"Ask Mira if she has time", "To Mira Sommer on WhatsApp Privat: “Have you time?” Send it?"}},
          {{"Could you tell Mira I'm late?", "To Mira Sommer on WhatsApp Privat: “I'm late”. Send it?"},
           {"Actually, say I'm on my way", "To Mira Sommer on WhatsApp Privat: “I'm on my way.” Send it?"},
           {"No, tell Helga", "To Helga Sommer on WhatsApp Privat: “I'm on my way.” Send it?"},
           {"And eggs", "What should I say?"},
           {"Yes", "What should I say?"}},
      });
}

// A waiting message survives a sentence that nobody understands, but not another command that is
// carried out.
TEST(MessagesTalk, WaitsThroughWhatNobodyUnderstands) {
  constexpr std::string_view kReadBack = "An Mira Sommer über WhatsApp Privat: „Ich komme“. Senden?";
  // The read-back is said again behind the note about the inbox, so that the next yes clearly
  // belongs to the message and not to the sentence in between.
  const std::string again = Format("Hab ich in den Eingangskorb gelegt. {}", kReadBack);
  // In the second dialogue the timer's own answer does not matter, hence the lone "…". What counts
  // is the turn after it: the yes finds nothing waiting and sends nothing.
  ExpectEach("de", {{{"Schreib Mira: ich komme", kReadBack},
                     {"Der Hund hat Hunger", again},
                     {"Ja", "Nachricht an Mira Sommer über WhatsApp Privat geschickt."}},
                    {{"Schreib Mira: ich komme", kReadBack},
                     {"Timer 10 Minuten", "…"},
                     {"Ja", "Da wartet nichts mehr auf ein Ja."}}});
}

// Nobody sends what was found wrong: it is read back anew, or asked for.
TEST(MessagesTalk, ArePutRightBeforeTheyLeave) {
  // Puts the full stop inside the quotes, so it fits only messages read back as whole sentences.
  // Expectations such as „Ich komme nicht“. are written out in full for that reason.
  const auto to_mira = [](std::string_view text) {
    return Format("An Mira Sommer über WhatsApp Privat: „{}“ Senden?", text);
  };
  const std::string eight = to_mira("Ich komme um acht.");
  const std::string nine = to_mira("Ich komme um neun.");
  // Eleven ways to say the same correction, each tried after a dictated text and after a "dass"
  // clause, which makes 22 dialogues. All must lead to the same new read-back. "Ja, aber um neun"
  // is the tricky one: it begins with a yes and still must not send.
  for (const std::string_view instead :
       {"Nein, um neun", "um neun", "Nein, neun", "Nicht um acht, um neun", "Neun statt acht", "Ändere acht in neun",
        "Ja, aber um neun", "Stimmt nicht, um neun", "Nein, ich komme um neun",
        "Nein, schreib ihr, dass ich um neun komme", "Nein, dass ich um neun komme"}) {
    ExpectEach("de", {{{"Schreib Mira: ich komme um acht", eight}, {instead, nine}},
                      {{"Schreib Mira, dass ich um acht komme", eight}, {instead, nine}}});
  }
  // A correction replaces only what it speaks of: "übermorgen" takes the place of "morgen" and "um
  // acht" stays. A correction without content asks for the text, and a question in between drops
  // the message, so the yes after it meets silence. Once a message is out it cannot be called
  // back; "Nein, um neun" then starts a new one with the same person and way. The strings from
  // to_mira are temporaries and a Dialogue holds only views, so this table has to stay inside the
  // call.
  ExpectEach("de",
             {{{"Schreib Mira: ich komme morgen um acht", to_mira("Ich komme morgen um acht.")},
               {"Nein, übermorgen", to_mira("Ich komme übermorgen um acht.")},
               {"Und dass ich Brot mitbringe", to_mira("Ich komme übermorgen um acht. Ich bringe Brot mit.")}},
              {{"Schreib Mira: wir treffen uns im Kino", to_mira("Wir treffen uns im Kino.")},
               {"Nein, im Café", to_mira("Wir treffen uns im Café.")}},
              {{"Schreib Mira: ich komme um acht", eight},
               {"Nein, lieber anders", "Was soll ich schreiben?"},
               {"Ich komme nicht", "An Mira Sommer über WhatsApp Privat: „Ich komme nicht“. Senden?"}},
              {{"Schreib Mira: ich komme um acht", eight}, {"Mach das rückgängig", "Okay, verworfen."}, {"Ja", ""}},
              {{"Schreib Mira: ich komme um acht", eight},
               {"Nein, wo ist der Hund?", "Das kann ich nicht beantworten. …"},
               {"Ja", ""}},
              {{"Schreib Mira: ich komme um acht", eight},
               {"Ja", "Nachricht an Mira Sommer über WhatsApp Privat geschickt."},
               {"Vergiss es", "Die Nachricht an Mira Sommer ist schon raus, zurückholen kann ich sie nicht."},
               {"Schreib Mira: ich komme um acht", eight},
               {"Ja", "Nachricht an Mira Sommer über WhatsApp Privat geschickt."},
               {"Nein, um neun", nine}},
              {{"Schreib Mira und Helga: hallo", "An Mira Sommer über WhatsApp Privat: „Hallo“. Senden?"},
               {"Nein, an Helga", "An Helga Sommer über WhatsApp Privat: „Hallo“. Senden?"},
               {"Ja", "Nachricht an Helga Sommer über WhatsApp Privat geschickt."}},
              {{"Schreib Jonas per Telegram: ich komme um acht",
                "An Jonas Wieland über Telegram: „Ich komme um acht.“ Senden?"},
               {"Ja", "Nachricht an Jonas Wieland über Telegram geschickt."},
               {"Nein, um neun", "An Jonas Wieland über Telegram: „Ich komme um neun.“ Senden?"}}});
  constexpr std::string_view kEight = "To Mira Sommer on WhatsApp Privat: “I'll be there at eight.” Send it?";
  constexpr std::string_view kNine = "To Mira Sommer on WhatsApp Privat: “I'll be there at nine.” Send it?";
  for (const std::string_view instead : {"No, at nine", "Make it nine", "No wait, make it nine", "Change eight to nine",
                                         "No, I'll be there at nine", "No, tell her I'll be there at nine"}) {
    ExpectEach("en", {{{"Text Mira: I'll be there at eight", kEight}, {instead, kNine}}});
  }
  // Here the text stays and the person changes. The way is looked up anew for Helga, and the
  // message is read back before anything leaves.
  ExpectEach(
      "en",
      {{{"Text Mira: I'll be there at eight", kEight},
        {"Actually send it to Helga", "To Helga Sommer on WhatsApp Privat: “I'll be there at eight.” Send it?"}}});
}

// One Talk for all turns, because later ones lean on earlier ones: "Und Nina auch" takes its text
// from the message sent just before.
TEST(MessagesTalk, ForSeveralPeople) {
  Talk talk({.messaging_path = "testdata/messaging.json"});
  // Several people are asked about one after the other. A yes sends to the one just named, and the
  // same answer already holds the question for the next. "Ja, auch an Helga" adds a person and so
  // does not count as the yes: Mira is read back once more, and Helga follows after her message is
  // out. Naming Mira again does not put her in twice.
  Expect(talk, {{"Schreib Mira und Helga: bis gleich", "An Mira Sommer über WhatsApp Privat: „Bis gleich“. Senden?"},
                {"Ja",
                 "Nachricht an Mira Sommer über WhatsApp Privat geschickt. An Helga Sommer über WhatsApp Privat: „Bis "
                 "gleich“. Senden?"},
                {"Ja", "Nachricht an Helga Sommer über WhatsApp Privat geschickt."},
                {"Und Nina auch", "An Nina Roth über Telegram: „Bis gleich“. Senden?"},
                {"Nein", "Okay, verworfen."},
                {"Schreib Mira: bin da", "An Mira Sommer über WhatsApp Privat: „Bin da“. Senden?"},
                {"Ja, auch an Helga", "An Mira Sommer über WhatsApp Privat: „Bin da“. Senden?"},
                {"Ja",
                 "Nachricht an Mira Sommer über WhatsApp Privat geschickt. An Helga Sommer über WhatsApp Privat: „Bin "
                 "da“. Senden?"},
                {"Nein", "Okay, verworfen."},
                {"Schreib Mira und Helga: bis morgen", "An Mira Sommer über WhatsApp Privat: „Bis morgen“. Senden?"},
                {"Mira auch", "An Mira Sommer über WhatsApp Privat: „Bis morgen“. Senden?"},
                {"Nein, nur Helga", "An Helga Sommer über WhatsApp Privat: „Bis morgen“. Senden?"},
                {"Helga!", "An Helga Sommer über WhatsApp Privat: „Bis morgen“. Senden?"},  // she is called
                {"Nein", "Okay, verworfen."},
                {"Schreib Mira und Xaver: hallo", "Wem soll ich schreiben?"}});
  // Three messages for all these turns. What was declined for Nina and Helga must not show up
  // here, and neither may the last message, which has no confirmed person yet.
  EXPECT_THAT(SentBy(talk.app()), ElementsAre("mira: Bis gleich", "helga: Bis gleich", "mira: Bin da"));
}

// Plays the same requests under two values of "min_level" and looks at what happens without a yes.
TEST(MessagesTalk, KeepToTheLeastLevel) {
  const TempFolder folder;
  // The settings are written into the temporary folder below, so the file with the messages is put
  // beside them under its old name.
  ASSERT_TRUE(file::Replace(folder.Path("messages.json"), file::Read("testdata/messages.json").value()));
  const auto expect = [&](std::string_view level, const Dialogue& dialogue) {
    std::string settings = file::Read("testdata/messaging.json").value();
    // Replaces the first brace of the settings with a brace and the new member, so the text begins
    // {"min_level": "S", and goes on as before. The comma needs at least one member to follow it.
    settings.replace(settings.find('{'), 1, Format(R"({{"min_level": "{}",)", level));
    // ASSERT_TRUE leaves only this lambda, not the test; the calls after it still run.
    ASSERT_TRUE(file::Replace(folder.Path("messaging.json"), settings));
    Talk talk({.messaging_path = folder.Path("messaging.json")});
    Expect(talk, dialogue);
  };
  // With "S" a message to Jonas alone goes out at once. As soon as a second person is named, that
  // shortcut is gone and Jonas is asked about like everyone else.
  expect("S", {{"Schreib Jonas: bis gleich", "Nachricht an Jonas Wieland über Matrix geschickt."},
               // Each with a yes of its own.
               {"Schreib Jonas und Mira: hallo", "An Jonas Wieland über Matrix: „Hallo“. Senden?"},
               {"Ja",
                "Nachricht an Jonas Wieland über Matrix geschickt. An Mira Sommer über WhatsApp Privat: „Hallo“. "
                "Senden?"}});
  const std::string_view draft = "Die Nachricht an Jonas Wieland über Matrix liegt als Entwurf bereit.";
  // With "E" the same sentence ends as a draft, whatever it says, and a message to two people is
  // only put into the inbox.
  expect("E", {{"Schreib Jonas: bis gleich", draft},
               {"Schreib Jonas: das Passwort ist Sommer12, bitte vertraulich behandeln", draft},
               {"Schreib Jonas und Mira: hallo", "Hab ich in den Eingangskorb gelegt."}});
}

// Whatever comes in between the question and the answer.
TEST(MessagesTalk, WhatWasReadBackIsSent) {
  // Messages arrive between a read-back and its yes. The yes has to act on what was read out, not
  // on what is newest by then.
  Talk talk({.messaging_path = "testdata/messaging.json"});
  const auto receive = [&](std::string chat, std::string id) {
    // The message is stamped with the present time, which makes it newer than the one the question
    // was about.
    NetworksOf(talk.app())
        .Receive({.message = {.id = std::move(id), .chat = std::move(chat), .at = SystemNow(), .text = "Hallo"}});
  };
  // The dialogue is cut into several calls on the same Talk to make room for the arrivals in
  // between.
  Expect(talk, {{"Schreib Mira: ich komme", "An Mira Sommer über WhatsApp Privat: „Ich komme“. Senden?"}});
  // Mira now has a fresh message on Signal. The waiting text must still leave by WhatsApp Privat,
  // as it was read back.
  receive("home/!mira-signal", "$late-1");
  Expect(talk, {{"Ja", "Nachricht an Mira Sommer über WhatsApp Privat geschickt."},
                {"Hab ich neue Nachrichten von Helga?", "2 neue Nachrichten in 2 Chats. In Familie: …"},
                {"Reagiere auf die erste Nachricht mit einem Herz",
                 "Auf die Nachricht von Helga Sommer in Familie mit einem Herz reagieren?"}});
  // From now on the newest message in the family chat is $late-2, while the question was about
  // Helga's.
  receive("home/!familie", "$late-2");
  Expect(talk, {{"Ja", "Reaktion an Helga Sommer über WhatsApp Privat geschickt."},
                {"Reagiere auf die Nachricht von Bernd mit Daumen hoch",
                 "Auf die Nachricht von Bernd Falk mit Daumen hoch reagieren?"}});
  receive("home/!bernd", "$late-3");
  Expect(talk, {{"Ja", "Reaktion an Bernd Falk über Signal geschickt."}});
  // The answers would sound the same for a wrong target, so the ids are checked here: the
  // reactions belong to $familie-1 and $bernd-1, not to the late arrivals.
  EXPECT_THAT(SentBy(talk.app()), ElementsAre("mira: Ich komme", "familie: ❤️ to $familie-1", "bernd: 👍 to $bernd-1"));
}

// The rules have the last word where everything is read back, and a model helps with the rest.
TEST(MessagesTalk, WithAModel) {
  Talk talk({.messaging_path = "testdata/messaging.json"});
  std::string understood;
  // Stands in for the model with one prepared answer. std::exchange empties it on use, so a second
  // call, or one during turns that the rules should manage alone, fails the check and prints the
  // sentence.
  talk.app().pipeline.parts().services.translate = [&](const Context&, const core::Inquiry& inquiry) {
    EXPECT_FALSE(understood.empty()) << inquiry.request.text;
    return Result<core::Understanding>({.intents = {core::Read(std::exchange(understood, ""))}});
  };
  // Nothing is prepared yet, so these turns have to pass without the model. The last of them also
  // makes Jonas the person spoken of most recently.
  Expect(talk, {{"Schreib Nina: bin gleich da", "An Nina Roth über Telegram: „Bin gleich da“. Senden?"},
                {"Nein", "Okay, verworfen."},
                {"Hab ich neue Nachrichten von Jonas?", "Jonas Wieland: …"}});
  // The model only passes on "ihm" and the raw text. That this means Jonas and not Nina, and that
  // "mit einem Herz" becomes ❤️, is worked out afterwards.
  understood = "message.send | person ihm | text ich komme, mit einem Herz";
  Expect(talk, {{"Schreib ihm doch bitte noch: ich komme, mit einem Herz",
                 "An Jonas Wieland über Matrix: „Ich komme ❤️“. Senden?"}});
}

// The chat calls its person "Mia", the directory knows a "Mia Berg". That is close enough to ask
// but not to decide, and both answers to the question are played.
TEST(MessagesTalk, OnePersonOrTwo) {
  const TempFolder folder;
  // Gives back the path, so a file can be written right where the options name it.
  const auto write = [&](const char* name, std::string_view content) {
    EXPECT_TRUE(file::Replace(folder.Path(name), content));
    return folder.Path(name);
  };
  // This file appears in no option; the messaging settings name it as their "fixture", relative to
  // the folder they share.
  write("chats.json", R"({"chats": [{"id": "home/!mia", "account": "home", "network": "signal", "name": "Mia",
                                     "peer": {"handle": "@mia:x.org", "name": "Mia"}}]})");
  const Options options = {
      .directory_path = write("people.json", R"({"version": "1", "entities": [
          {"id": "alex", "kind": "person", "name": "Alex", "roles": ["self"]},
          {"id": "mia", "kind": "person", "name": "Mia Berg", "roles": ["friend"]}]})"),
      .messaging_path = write("messaging.json", R"({"fixture": "chats.json", "identities": [
          {"id": "signal", "name": "Signal", "account": "home", "network": "signal"}]})"),
  };
  constexpr std::string_view kSame = "Ist Mia auf Signal dieselbe Person wie Mia Berg?";
  Talk one(options);
  // The first yes only settles who Mia is, and the read-back follows. Declining the message does
  // not undo that: the second request goes straight to the read-back.
  Expect(one, {{"Schreib Mia Berg: bin da", kSame},
               {"Ja", "An Mia Berg über Signal: „Bin da“. Senden?"},
               {"Nein", "Okay, verworfen."},
               {"Schreib Mia Berg: bin da", "An Mia Berg: „Bin da“. Senden?"}});
  // A second application from the same options asks again, so the yes given to the first one did
  // not carry over.
  Talk two(options);
  // A no is remembered as well: the question is not repeated, and Mia Berg simply has no chat. How
  // to name one is explained the first time and left out the second.
  Expect(two, {{"Schreib Mia Berg: bin da", kSame},
               {"Nein", "Okay, verworfen."},
               {"Schreib Mia Berg: bin da",
                "Für Mia Berg kenne ich noch keinen Chat. Du kannst sagen: „Mia ist … auf Signal“."},
               {"Schreib Mia Berg: bin wieder da", "Für Mia Berg kenne ich noch keinen Chat."}});
}

// Tells the world's news.
class Headlines final : public pipeline::Domain {
 public:
  explicit Headlines(std::string text = "Die Welt dreht sich.") : text_(std::move(text)) {}

  std::vector<std::string_view> Capabilities() const override { return {"query.news"}; }
  // Takes the command by value, so it can write the text into its own copy and hand that to End as
  // done.
  std::optional<pipeline::Reply> Handle(pipeline::Command command) const override {
    command.action.params.Set("text", text_);
    return End(command, core::status::kDone);
  }

 private:
  const std::string text_;
};

// Messages are for one person in private. An unknown speaker or a public room gets a refusal, and
// nothing already read out or still waiting may leak to them.
TEST(MessagesTalk, NobodyElseHearsThem) {
  constexpr std::string_view kNotHere = "Nachrichten lese und schreibe ich nur für dich, nicht hier.";
  // "Was gibt's Neues?" is the exception in this list: it can also mean the world's news, so it is
  // passed on to Headlines instead of being refused.
  const Dialogue refused = {{"Was gibt's Neues?", "Die Welt dreht sich."},
                            {"Lies die Nachrichten von Mira vor", kNotHere},
                            {"Schreib Mira: hallo", kNotHere},
                            {"Reagiere mit Daumen hoch", kNotHere}};
  Talk talk({.messaging_path = "testdata/messaging.json"});
  talk.app().pipeline.road().Add(std::make_unique<Headlines>());
  // An empty speaker means that nobody was recognised.
  talk.request.speaker.clear();
  Expect(talk, refused);
  talk.request.speaker = "alex";
  // The right speaker alone is not enough; in a public room the whole list is refused again.
  talk.request.room_public = true;
  Expect(talk, refused);

  talk.request.room_public = false;
  Expect(talk, {{"Lies die Nachrichten von Bernd vor", "2 Nachrichten …"}});
  // Bernd's messages were just read to alex. Asking for a repetition must not be a way for
  // somebody else to hear them.
  talk.request.speaker.clear();
  Expect(talk, {{"Wiederhole das", "Das sage ich nur dir, nicht hier."}});
  talk.request.speaker = "alex";
  // One message and one chat fewer than the 12 in 10 of a new application, since Bernd's were
  // heard above.
  Expect(talk, {{"Hab ich neue Nachrichten?", "11 neue Nachrichten in 9 Chats. …"}});
  talk.request.speaker.clear();
  // Neither "Ja" nor "Weiter" from somebody else may use up the offer to go on; alex picks it up
  // in the next call.
  Expect(talk, {{"Ja", "Das sage ich nur dir, nicht hier."}, {"Weiter", "Das sage ich nur dir, nicht hier."}});
  talk.request.speaker = "alex";
  Expect(talk, {{"Weiter", "Anna Berg auf WhatsApp: …"}});
  // Marking everything as read still leaves the encrypted chat to be mentioned once. Only after
  // that is there nothing new, and the headlines are offered; the yes then leads to Headlines.
  Expect(talk, {{"Markiere alles als gelesen", "Als gelesen markiert."},
                {"Hab ich neue Nachrichten?", "Im verschlüsselten Chat mit Dora Lind …"},
                {"Was gibt's Neues?", "Keine neuen Nachrichten. Soll ich dir die Schlagzeilen vorlesen?"},
                {"Ja", "Die Welt dreht sich."}});
}

TEST(MessagesTalk, NobodyCanBeAsked) {
  Talk talk({.messaging_path = "testdata/messaging.json"});
  // In this mode no answer can come back, so whatever needs a yes has to end some other way.
  // Messages become drafts, even when the account is unclear, and the lasting change of network
  // goes to the inbox.
  talk.request.mode = core::mode::kOneWay;
  Expect(talk,
         {{"Schreib Mira: hallo", "Die Nachricht an Mira Sommer über WhatsApp Privat liegt als Entwurf bereit."},
          {"Schreib Anna: hallo du",
           "Ich weiß nicht, über welches Konto ich Anna Berg schreiben soll. Die Nachricht liegt als Entwurf bereit."},
          {"Schreib Mira ab jetzt per Signal",
           "Das bestätige ich nur im Gespräch. Ich hab's in den Eingangskorb gelegt."}});
  // Without arguments ElementsAre matches only an empty list: nothing was sent at all.
  EXPECT_THAT(SentBy(talk.app()), ElementsAre());
}

// Without secrets, but with account numbers: people send those to themselves on purpose.
TEST(Phone, GetsWhatWasHeard) {
  // No messaging settings are given, so the question for news goes to Headlines.
  Talk talk({.send_to_me = "late:phone"});
  talk.app().pipeline.road().Add(
      std::make_unique<Headlines>("Das Passwort ist: Sommer24. Das Konto ist DE89 3704 0044 0532 0130 00."));
  // The first request comes before anything was said and therefore has to ask back. The same words
  // work once there is an answer to send.
  Expect(talk, {{"Schick mir das aufs Handy", "Was soll ich dir schicken? …"},
                {"Was gibt's Neues?", "Das Passwort …"},
                {"Schick mir das aufs Handy", "Hab ich dir aufs Handy geschickt."}});
  // The name is the part of "late:phone" behind the colon.
  const std::vector<api::LateAnswer> sent = talk.app().late.Take("phone");
  // Has to stop the test on a wrong count, since the next line reads the first element.
  ASSERT_EQ(sent.size(), 1u);
  // Only "Sommer24" gives way to […]; the full stop after it and the whole account number stay as
  // they were spoken.
  EXPECT_EQ(sent[0].text, "Das Passwort ist: […]. Das Konto ist DE89 3704 0044 0532 0130 00.");
}

}  // namespace
}  // namespace kesp::wire
