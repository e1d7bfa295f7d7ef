// People hear their mail.
#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using Lines = std::vector<std::pair<std::string_view, std::string_view>>;

// The clock stands still on the last day of 2026, so "gestern" is 30 December, "vorgestern" the
// 29th, and dates in January belong to 2027. The directory can be exchanged, because who is known
// decides whom a name means.
Options WithMail(std::string directory) {
  return {.directory_path = std::move(directory),
          .mail_path = "testdata/mail.json",
          .timezone = "Europe/Berlin",
          .now = [] { return *ParseRfc3339("2026-12-31T10:00:00+01:00"); }};
}

// Each answer begins so. Every conversation has a mailbox of its own.
void Expect(std::string_view language, const std::vector<Lines>& conversations,
            const std::string& directory = "config/directory.example.json") {
  for (const Lines& lines : conversations) {
    // What was heard is remembered and changes later answers, so a shared mailbox would make the
    // conversations depend on their order.
    Talk talk(WithMail(directory));
    for (const auto& [said, answer] : lines) {
      // Said once and kept, since saying it again for the message of a failure would move the
      // conversation on.
      const std::string spoken = talk.Say(said, language);
      // An empty expectation fits any answer. Such a line only moves the conversation on, as "Und
      // die nächste" does where nothing was heard.
      EXPECT_TRUE(spoken.starts_with(answer)) << said << "\n" << spoken;
    }
  }
}

// These are beginnings, cut where the rest does not matter: this one stops within the first
// sentence of the mail.
constexpr std::string_view kMira = "Mail von Mira Sommer, heute um 8:40, Betreff „Einkauf“: Bringst du noch Brot";
constexpr std::string_view kAnna = "Mail von Anna Berg, gestern, Betreff „Re: Katze füttern“: Das mache ich gern.";
// Ends with the subject, so the text of Tom's mail is not checked.
constexpr std::string_view kTom = "Mail von Tom Wright, gestern, Betreff „Re: Visiting in February“";
// The question that comes back when a mail is meant by its place or its attachment and none was
// heard before.
constexpr std::string_view kWhich = "Welche Mail meinst du?";

// Of the 7 new mails three are told at first: Helga's, Mira's and Anna's, so "die letzte" is
// Anna's and the next one is Tom's. That makes four heard, and 7 less 4 leaves the 3 of the later
// answer. From then on places count in the new, shorter list, which has no fourth mail. In the
// second conversation "Ja" goes on with Tom instead, and "die letzte" is then the end of all
// seven.
TEST(MailTalk, German) {
  // Being heard counts per mailbox: after the mail of the Verein was told, nothing is new there,
  // while the private mailbox still has its 7. A follow-up such as "Und die von Anna" keeps the
  // search and changes the name. A name that finds nothing is answered with that name, not with
  // the nearest mail.
  Expect(
      "de",
      {
          // What was read out is not new any more, and places count what was heard.
          {{"Hab ich neue Mails?", "Du hast 7 neue Mails, einen Newsletter und eine automatische Mail. Helga Sommer"},
           {"Lies die letzte vor", kAnna},
           {"Und die nächste", kTom},
           {"Von wann ist die?", "Die Mail von Tom Wright kam gestern."},
           {"Lies die zweite Mail vor", kMira},
           {"Lies die Mail von Anna ganz vor", kAnna},
           {"Neue Mails?", "Du hast 3 neue Mails"},
           {"Lies die vierte Mail vor", "So viele Mails waren es nicht."}},
          {{"Hab ich neue Mails?", "Du hast 7 neue Mails"},
           {"Ja", "Tom Wright"},
           {"Lies die letzte Mail vor", "Mail von Anna Kraus, am 17. Dezember"},
           {"Und die nächste", "Das war die letzte."}},
          // Nothing was heard yet.
          {{"Lies die zweite Mail vor", kWhich}, {"Wann kam die zweite Mail?", kWhich}, {"Und die nächste", ""}},
          {{"Lies die letzte Mail vor", "Mail von Helga Sommer"}, {"Lies die letzte Mail vor", "Mail von Helga"}},
          // By name: of both Annas, of a firm, of somebody at it, of nobody.
          {{"Such Mails von Anna", "Ich finde 2 Mails. Die neuesten: Anna Berg, gestern: „Re: Katze füttern“."},
           {"Such Mails von der Morgenrot", "Ich finde 2 Mails."},
           {"Lies die Mails von Nordlicht vor", "2 Mails von Nordlicht."},
           {"Lies die Mail vom Zahnarzt vor", "Mail von Zahnarztpraxis Dr. Lindner"},
           {"Was hat Mama geschrieben?", "Eine Mail von Helga Sommer."},
           {"Lies die Mail von der Sparbank vor", "Von der Sparbank finde ich keine Mail."}},
          {{"Lies die Mails von Mira vor", "Eine Mail von Mira Sommer."},
           {"Hab ich neue Mails von Mira?", "Keine neuen Mails von Mira Sommer."}},
          // In the other mailbox.
          {{"Hab ich neue Mails im Verein?", "Du hast eine neue Mail. Anna Kraus: „Kassenprüfung“"},
           {"Lies die erste Mail vor", "Mail von Anna Kraus, vorgestern, Betreff „Kassenprüfung“"},
           {"Such im Verein Mails über die Kassenprüfung", "Ich finde eine Mail. Anna Kraus"},
           {"Hab ich auf dem Vereinskonto neue Mails?", "Keine neuen Mails."},
           {"Hab ich neue Mails im privaten Postfach?", "Du hast 7 neue Mails"}},
          {{"Schreib Mira eine Mail vom Verein: ich komme",
            "Mail an Mira Sommer, mira at sommer punkt example. Vom Postfach „Verein“. Betreff: „Ich komme“."}},
          {{"Such Mails von Tom", "Ich finde 2 Mails."},
           {"Und die von Anna", "Ich finde 2 Mails. Die neuesten: Anna Berg"},
           {"Lies die Mail von Tom vor", kTom},
           {"Was steht im Anhang der Mail von Dirk?", "In der letzten Mail von Dirk Ahlers steht das nicht."}},
          // The user's own mails are no finds.
          {{"Such Mails über die Katze", "Ich finde eine Mail. Anna Berg"},
           {"Such Mails an Tom", "Ich finde eine Mail. Alex Sommer"}},
          {{"Such Mails über Rechnungen seit letzter Woche", "Ich finde eine Mail. Rheinstrom Kundenservice"},
           {"Lies die erste Mail vor", "Mail von Rheinstrom Kundenservice"},
           {"Wie viele neue Mails hab ich?", "Ich finde"}},
          {{"Was gibt es Neues im Postfach?", "Wichtig sind 10 Mails: Helga Sommer"},
           {"Lies die zweite Mail vor", kMira}},
      });
}

// Places and follow-ups work as in German: the second is Mira's, the next Anna's, and "it" means
// the mail read last. Subjects stay in the language they were written in.
TEST(MailTalk, English) {
  // Tom has two mails in all, yet none is new once they were told. "The latest" in the second
  // conversation is the newest in the mailbox and not the last one found.
  Expect("en", {
                   {{"Any new emails?", "You have 7 new emails, one newsletter and one automatic email. Helga Sommer"},
                    {"Read the second one", "Email from Mira Sommer, today at 8:40 AM, subject \"Einkauf\""},
                    {"And the next one", "Email from Anna Berg, yesterday"},
                    {"When did it arrive?", "The email from Anna Berg came yesterday."},
                    {"Read Tom's latest email", "Email from Tom Wright, yesterday"},
                    {"Did Tom email me?", "2 emails from Tom Wright."},
                    {"Any new emails from Tom?", "No new emails from Tom Wright."}},
                   {{"Do I have new mail in the choir account?", "You have one new email. Anna Kraus"},
                    {"Find emails about invoices", "I found 2 emails."},
                    {"Read the email from the plumber", "I can't find an email from the plumber."},
                    {"Read the latest email", "Email from Helga Sommer"}},
               });
}

// Two people are called Anna, and Tom writes from an address that is not known as his.
TEST(MailTalk, AsksWhoIsMeant) {
  // Has to live as long as the conversations, which are played with the directory file inside it.
  const TempFolder folder;
  const std::string directory = folder.Path("people.json");
  // Without the file nobody would be known and the answers below would mean nothing, so the test
  // stops here if writing fails. Tom is listed under another domain than the one his mail comes
  // from.
  ASSERT_TRUE(file::Replace(directory, R"({"entities": [
      {"id": "anna_b", "kind": "person", "name": "Anna Berg",
       "channels": [{"kind": "mail", "address": "anna.berg@lindenhof.example"}]},
      {"id": "anna_k", "kind": "person", "name": "Anna Kraus",
       "channels": [{"kind": "mail", "address": "kraus@grundschule-am-see.example"}]},
      {"id": "tom", "kind": "person", "name": "Tom Wright",
       "channels": [{"kind": "mail", "address": "tom@wright.com"}]}]})"));
  // The order of the names is part of the expectation. Once a mail of Anna Kraus was told, she is
  // named first, and "Die erste" then means her.
  constexpr std::string_view kWho = "Meinst du Anna Berg oder Anna Kraus?";
  // The choice of Anna Berg holds for the next sentence, which is not asked about again. Tom's
  // mail is read with its domain after the name, as the sender does not match the address listed
  // for him.
  Expect("de",
         {
             {{"Such Mails von Anna", kWho},
              {"Anna Kraus", "Ich finde eine Mail. Anna Kraus, am 17. Dezember"},
              {"Such Mails von Tom an Anna", "Meinst du Anna Kraus oder Anna Berg?"},  // whose mail was just told of
              {"Die erste", "Ich finde keine Mail, die passt."}},
             {{"Lies die Mail von Anna vor", kWho}, {"Anna Berg", kAnna}, {"Lies die von Anna vor", kAnna}},
             {{"Lies Toms Mail vor", "Mail von Tom Wright (wright.example), gestern"}},
         },
         directory);
}

// Both conditions are needed: a known speaker and a room that is not public. An unknown voice in a
// private room is refused, and so is Mira where others may listen.
TEST(MailTalk, IsForTheHouseholdAlone) {
  // One application serves all three cases. The refused ones come first and must not mark anything
  // as heard, or the last would find fewer than 7 new mails.
  const auto app = Build(WithMail("config/directory.example.json")).value();
  const struct {
    const char* speaker;
    bool room_public;
    std::string_view answer;
  } cases[] = {{"", false, "Mails lese und schreibe ich nur für dich"},
               {"mira", true, "Mails lese und schreibe ich nur für dich"},
               {"mira", false, "Du hast 7 neue Mails"}};
  for (const auto& [speaker, room_public, answer] : cases) {
    // Built by hand rather than through a Talk, so that the speaker can be left empty.
    core::Request request = {.id = NewId(), .text = "Hab ich neue Mails?", .device = "hall", .speaker = speaker};
    request.mode = core::mode::kInteractive;
    request.room_public = room_public;
    const std::string spoken = app->pipeline.Handle({}, request).spoken;
    EXPECT_TRUE(spoken.starts_with(answer)) << spoken;
  }
}

// A draft belongs to the speaker who began it. Somebody unknown can neither confirm it nor make it
// go away, and it is still there when its writer speaks again.
TEST(MailTalk, WaitsForWhoeverWroteIt) {
  Talk talk(WithMail("config/directory.example.json"));
  // Sets the speaker on the kept request before each sentence; the device stays the same, so the
  // voice is the only difference.
  const auto expect = [&](std::string_view speaker, std::string_view said, std::string_view answer) {
    talk.request.speaker = speaker;
    const std::string spoken = talk.Say(said);
    EXPECT_TRUE(spoken.starts_with(answer)) << said << "\n" << spoken;
  };
  expect("alex", "Schreib Mira eine Mail: ich komme", "Mail an Mira");
  // A yes from an unknown voice on the same device, which would otherwise be the answer to the
  // open question.
  expect("", "Ja", "Das sage ich nur dir, nicht hier.");
  // What is not understood goes to the inbox, and the draft is told again instead of being
  // dropped.
  expect("alex", "mit Betreff Besuch", "Hab ich in den Eingangskorb gelegt. Mail an Mira");
  // The yes of the writer still reaches the draft after both interruptions.
  expect("alex", "Ja", "Mail an Mira");
}

// On another device, where nothing was heard.
TEST(MailTalk, ReadsTheNewestMailThoughAllAreRead) {
  // The first sentence uses up what is new in the Verein. "Die letzte" must then mean the newest
  // mail in that mailbox, read or not, instead of ending in a question which one is meant.
  Talk talk(WithMail("config/directory.example.json"));
  talk.Say("Hab ich neue Mails im Verein?");
  // A request of its own, with another device and speaker, so that nothing carries over from the
  // conversation of the Talk.
  core::Request request = {
      .id = NewId(), .text = "Lies die letzte Mail im Verein vor", .device = "hall", .speaker = "mira"};
  const std::string spoken = talk.app().pipeline.Handle({}, request).spoken;
  EXPECT_TRUE(spoken.starts_with("Mail von Anna Kraus")) << spoken;
}

// Questions are answered from the text of the mails, with the mail named as the source in many of
// the answers. That mail becomes the one spoken of, so "Ja" reads it and "Antworte auf die Mail"
// writes to its sender.
TEST(MailTalk, AnswersQuestions) {
  // Holds the answer, its source and the offer to read on. The offer is what the "Ja" in the first
  // conversation replies to.
  constexpr std::string_view kParents =
      "Der Elternabend ist am Dienstag, 12. Januar, um 19 Uhr in Raum 2.14. Das steht in "
      "der Mail von Anna Kraus vom 17. Dezember. Soll ich dir die ganze Mail vorlesen?";
  constexpr std::string_view kBill = "Die Nachzahlung von 144,60 Euro ist am 15. Januar 2027 fällig.";
  // The answer about the Elternabend does not replace the list heard before, so "die zweite" is
  // still Mira's at the end. The frame number stands in a mail from 2024: the first search finds
  // nothing, and only the yes widens it. An attachment cannot be asked about before a mail was
  // chosen; once the one of Rheinstrom was read, the question reaches its attachment.
  Expect("de",
         {
             // What was heard keeps its places, and the mail of the answer is the one that is spoken of.
             {{"Hab ich neue Mails?", "Du hast 7 neue Mails"},
              {"Wann ist der Elternabend laut meinen Mails?", kParents},
              {"Ja", "Mail von Anna Kraus, am 17. Dezember"},
              {"Antworte auf die Mail: ich komme", "Antwort an Anna Kraus"},
              {"Nein", "Okay, verworfen."},
              {"Lies die zweite vor", kMira}},
             // The whole mailbox only after a yes.
             {{"Wo steht in meinen Mails die Rahmennummer vom Fahrrad?", "Dazu finde ich keine Mail."},
              {"Ja", "Die Rahmennummer ist 88214. Das steht in der Mail von Radhaus Lenz vom 5. November 2024."},
              {"Nein danke", "Okay."}},
             {{"Wann ist mein Termin laut meinen Mails?", "Meinst du den Zahnarzt oder die Ablesung der Heizung?"},
              {"Beim Zahnarzt", "Der Termin ist am Donnerstag, 14. Januar, um 8:30 Uhr."}},
             {{"Hat Anna schon geantwortet?", "Meinst du Anna Berg (lindenhof.example) oder Anna Kraus"},
              {"Anna Kraus", kParents}},
             // Others write of her parcel.
             {{"Wann kommt das Paket für Anna?", "Das Paket kommt am 2. Januar zwischen 10 und 13 Uhr."}},
             {{"Was steht im Anhang?", kWhich},
              {"Lies die Mail von Rheinstrom vor", "Mail von Rheinstrom Kundenservice"},
              {"Und was steht im Anhang?", ""},
              {"Schau in den Anhang und sag mir, wann ich zahlen muss", kBill}},
             {{"Wann ist die Kassenprüfung im Verein laut meinen Mails?", "Die Kassenprüfung soll am 20. Januar"}},
         });
  // The fact is told in the language of the mail and the source in that of the speaker, so one
  // answer holds a German and an English sentence. A mail of the day before is dated "yesterday",
  // an older one with its full date.
  Expect("en",
         {{{"When does Tom's flight land? Check my emails",
            "Tom's flight lands on Friday 12 February at 6:40 pm. That's from the email from Tom Wright yesterday."},
           {"Yes", "Email from Tom Wright, yesterday"}},
          {{"What is the frame number of my Fahrrad? Check my emails", "I can't find an email about that."},
           {"Yes", "Die Rahmennummer ist 88214. That's from the email from Radhaus Lenz November 5, 2024."},
           {"No thanks", "Okay."}}});
}

}  // namespace
}  // namespace kesp::wire
