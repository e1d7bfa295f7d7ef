/*
 * Pins down how German sentences are read as mail requests, or as requests to send something to
 * the speaker, and which parts are taken out of them. Two helpers share one path: word tables are
 * registered in a filter, the sentence is wrapped with that same filter, a request is read from
 * it, and the result is told as a line of text. The tests are tables that pair one expected line
 * with the sentences that must give it. A sentence that is no request gives "-", as the empty one
 * does, so rejected wordings are tested beside accepted ones.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

// Both statics are built on the first call and kept, so the patterns are added to the filter once
// and not again for each sentence. The filter has to be declared first because MailWords writes
// into it, and the sentence must get this same filter, the one its words were registered in. In
// the expected lines the kind comes first, then named fields in alphabetical order, then flags
// with a plus. Flags follow no such order: +share stands before +attachment in one row and after
// it in another.
std::string Understood(std::string_view text) {
  static requests::Filter filter;
  static const requests::MailWords words = MailWords(filter);
  return core::Told(requests::MailRequest(requests::Sentence(text, filter), words));
}

// Works like Understood but with a filter of its own, so the sharing phrases and the mail words
// are never registered together and a sentence is tested against one set alone. A mail sentence
// passed here therefore gives "-" unless it also asks for sharing, as "Schick mir die Mail" shows.
std::string Shared(std::string_view text) {
  static requests::Filter filter;
  static const requests::Phrases words = ShareWords(filter);
  return core::Told(requests::ShareRequest(requests::Sentence(text, filter), words));
}

// Number decides the scope when a sender is named: "die Mails von der Bank" gives recent, "die
// Mail von der Bank" gives latest with +full. Articles stay in the name ("der Bank"), but "vom
// Vermieter" leaves just "Vermieter", and "Toms" becomes "Tom". Ordinals keep their spoken ending,
// so "zweiten" and "zweite" are different results. With no mail singled out, the ordinal is
// "diese". Dropping the noun adds +bare, as in "Lies die zweite vor", though "Lies das ganz vor"
// goes without it. Corrections, a lone "Die zweite" and broken UTF-8 must all give "-".
TEST(GermanMail, IsAskedForAndRead) {
  core::Expect(
      Understood,
      {
          {"-",
           {"", " \n", "nein, lies die zweite Mail vor", "Lies die Mails von Anna vor, ich meine von Bob", "Die zweite",
            "Wann kommt die Lieferung?", "\xFF\xFE Mails \xC3"}},
          {"query.mail | scope new",
           {"Hab ich neue Mails?", "Neue Mails?", "Mails", "Hab ich heute Mails bekommen?", "Ist Post da?",
            "Check mal meine Mails", "Hab ich eine neue Mail?", "Kam heute eine Mail?", "Sind neue Mails da?",
            "Lies mir die neuen Mails vor", "Kannst du mir meine Mails vorlesen?"}},
          {"query.mail | person Vermieter | scope unread", {"Gibt es ungelesene Mails vom Vermieter?"}},
          {"query.mail | person Anna | scope new",
           {"Hab ich neue Mails von Anna?", "Hab ich Mails von Anna bekommen?", "Hab ich Post von Anna erhalten?",
            "Ist Post von Anna da?"}},
          {"query.mail | person Frau Freitag | scope new", {"Hab ich neue Mails von Frau Freitag?"}},
          {"query.mail | person der Bank | scope recent", {"Lies mir die Mails von der Bank vor"}},
          {"query.mail | person der Vermieter | scope recent",
           {"Was hat der Vermieter geschrieben?", "Was hat der Vermieter mir per Mail geschrieben?",
            "Was hat der Vermieter per Mail geschrieben?"}},
          {"query.mail | person der Bank | scope latest | +full",
           {"Lies die letzte Mail von der Bank vor", "Lies mir die Mail von der Bank vor",
            "Lies die Mail von der Bank bitte vor"}},
          {"query.mail | person oma | scope latest | +full", {"was steht in der letzten mail von oma"}},
          {"query.mail | person Vermieter | scope latest | +full | +pick",
           {"Lies die Mail vom Vermieter ganz vor", "Lies die vom Vermieter vor"}},
          // A time is nobody's name.
          {"-",
           {"Was hat der Vermieter zuletzt geschrieben?", "Was hat Anna letzte Woche geschrieben?",
            "Lies die Mails von gestern vor", "Lies die Mail von heute vor", "Lies die Mails von letzter Woche vor",
            "Lies die Mails von Montag vor"}},
          {"query.mail | ordinal diese | +full", {"Lies die Mail vor", "Lies die ganze Mail vor", "Lies das ganz vor"}},
          {"query.mail | ordinal diese | +full | +bare", {"Lies sie vor", "Lies sie nochmal vor"}},
          {"-", {"Lies das nochmal vor"}},
          {"query.mail | person Tom | scope latest | +full", {"Lies Toms Mail vor", "Lies mir Toms letzte Mail vor"}},
          {"query.mail | person Tom | scope recent",
           {"Hat Tom mir eine Mail geschickt?", "Kam eine Mail von Tom?", "Ist eine Mail von Tom angekommen?"}},
          {"query.mail | scope latest | +full",
           {"Lies meine neueste Mail vor", "Was steht in der neuesten Mail?", "Welche Mail kam zuletzt?"}},
          {"query.mail | ordinal letzten | +full", {"Worum geht es in der letzten Mail?"}},
          {"query.mail | ordinal diese | person Anna | +date", {"Wann kam die Mail von Anna?"}},
          {"query.mail | person Tom | scope latest | +full", {"Was steht in Toms Mail?"}},
          {"query.mail | ordinal zweite | +full", {"Lies die zweite Mail vor"}},
          {"query.mail | ordinal zweite | +full | +bare", {"lies die ZWEITE", "Lies die zweite vor"}},
          {"query.mail | ordinal zweiten | +full", {"Was steht in der zweiten Mail?"}},
          {"query.mail | ordinal nächste | +full | +bare", {"Und die nächste", "Die nächste"}},
          {"query.mail | ordinal diese | +date", {"Wann kam die Mail?"}},
          {"query.mail | ordinal zweite | +date | +bare", {"Wann kam die zweite?"}},
      });
}

// A conjunction is split from the text: "dass ich komme" gives clause dass and text "ich komme",
// while text after a colon is kept as typed, with symbols and emoji. When forwarding, "von Anna an
// Tom" fills from and person, but in a reply the sender becomes the person. A comma can open the
// text, so "an Anna, Bob und Carl kommen später" writes to Anna, whereas "an Anna, Bob und Carl:
// hallo" lists three people and is refused. A second command or a retraction at the end also
// refuses the whole sentence, so nothing is sent on half of it.
TEST(GermanMail, IsWritten) {
  core::Expect(
      Understood,
      {
          {"mail.forward | ordinal zweite | person den Chef | text bitte prüfen",
           {"Leite die zweite Mail an den Chef weiter: bitte prüfen"}},
          {"mail.forward | person Anna",
           {"Leite sie an Anna weiter", "Leite die Mail an Anna weiter", "Weiterleiten an Anna."}},
          {"mail.reply | clause dass | ordinal letzte | person der Bank | text ich einverstanden bin",
           {"Antworte auf die letzte Mail von der Bank, dass ich einverstanden bin"}},
          {"mail.reply | pronoun ihr | text Danke! | +generic", {"Antworte ihr: Danke!", "Antworte ihr Danke!"}},
          {"mail.compose | person den Chef | subject Urlaub | text ich bin nächste Woche weg",
           {"Schreib eine Mail an den Chef mit dem Betreff Urlaub: ich bin nächste Woche weg"}},
          {"mail.compose | clause ob | person dem Chef | text das Treffen stattfindet",
           {"Schreib dem Chef eine Mail, ob das Treffen stattfindet"}},
          {"mail.forward | from Anna | person Tom",
           {"Leite die Mail von Anna an Tom weiter", "Leite Annas Mail an Tom weiter"}},
          {"mail.forward | ordinal zweite", {"Leite die zweite weiter"}},
          {"mail.forward | ordinal zweite | person Tom", {"Schick die zweite Mail an Tom"}},
          {"mail.reply | person Anna | text ja",
           {"Antworte auf Annas Mail: ja", "Antworte auf die Mail von Anna mit ja", "Antworte Anna auf ihre Mail: ja",
            "Antworte auf die von Anna: ja", "Antworte auf die Mail von Anna mit dem Text ja"}},
          {"mail.reply | clause dass | ordinal zweite | text ich komme | +generic",
           {"Antworte auf die zweite, dass ich komme"}},
          {"mail.reply | +generic", {"Antworte", "Antworte bitte darauf."}},
          {"mail.reply | person Anna | text ja | +generic", {"Schreib Anna zurück: ja"}},
          {"mail.compose | person Anna | subject Urlaub | text wir fahren",
           {"Schreib Anna eine Mail mit dem Betreff Urlaub und dem Text wir fahren"}},
          {"mail.compose | clause dass | person Anna | text ich komme",
           {"Schreib Anna bitte per Mail, dass ich komme", "Schick Anna eine Nachricht per Mail, dass ich komme",
            "Sag Anna per E-Mail, dass ich komme", "Kannst du Anna eine Mail schreiben, dass ich komme",
            "Mail an Anna, dass ich komme"}},
          {"mail.compose | person Anna",
           {"Schreib Anna eine Mail", "Schreib bitte eine Mail an Anna.", "Neue Mail an Anna",
            "Ich möchte Anna eine Mail schreiben", "Kannst du eine Mail an Anna schreiben?"}},
          {"mail.compose | person Anna | +task", {"Mail an Anna schreiben"}},
          {"-", {"Ich muss Anna eine Mail schreiben", "Schick Anna die Einkaufsliste per Mail"}},
          {"mail.compose", {"Schreib eine Mail", "Ich will eine Mail schreiben"}},
          {"mail.compose | person Anna Berg | text das kostet 5 $ (ohne Porto) 🙂",
           {"Schreib Anna Berg eine Mail: das kostet 5 $ (ohne Porto) 🙂",
            "Schreib Anna Berg bitte eine Mail: das kostet 5 $ (ohne Porto) 🙂"}},
          {"mail.compose | person Anna | text Bob und Carl kommen später",
           {"Schreib eine Mail an Anna, Bob und Carl kommen später"}},
          // Several people, or one and a time.
          {"-",
           {"Schreib eine Mail an Anna, Bob und Carl: hallo", "schreib eine mail an anna, bob und carl: hallo",
            "Schreib eine Mail an Anna und Bob, dass ich komme", "Schreib Anna und Bob eine Mail: hallo",
            "Leite sie an Anna und Bob weiter", "Weiterleiten an Anna, Bob und Carl",
            "Antworte auf die Mail von Anna, Bob und Carl: hallo", "Schreib Anna heute eine Mail: hallo",
            "Schreib eine Mail an Anna oder Bob: hallo", "Antworte auf die Mail mit dem Brot: bring ich mit",
            "Schreib eine Mail an Anna wegen Urlaub: hallo",
            "Schreib Anna eine Mail, dass ich krank bin, und sag den Termin ab",
            "Leite sie an Anna weiter, und lösch sie", "Leite sie an Anna weiter, ach doch nicht"}},
      });
}

// Filters may come in either order and must give the same line. Topics lose their preposition and
// article ("wegen dem Paket" gives "Paket"), but times keep theirs ("seit letzter Woche"). The
// same "von" can start a sender or a time: "von Anna von Anfang Mai" gives from Anna and when "von
// Anfang Mai". Words that look like dates can be topics, as in "50. Geburtstag" and "das letzte
// Treffen". A time that can't be read in full refuses the search instead of being dropped, since
// dropping it would search a wider range than was asked for.
TEST(GermanMail, IsSearched) {
  core::Expect(
      Understood,
      {
          {"mail.search", {"Such Mails"}},
          {"mail.search | text Paket",
           {"Hat mir jemand wegen dem Paket geschrieben?", "Wer hat uns was wegen dem Paket geschickt?"}},
          {"mail.search | from der Bank | text Kreditkarte | when seit letzter Woche",
           {"Such Mails von der Bank über die Kreditkarte seit letzter Woche",
            "Such Mails von der Bank seit letzter Woche über die Kreditkarte"}},
          {"mail.search | from der Bank | subject Steuer | when seit Montag",
           {"Such Mails mit dem Betreff Steuer von der Bank seit Montag"}},
          {"mail.search | filename pdf | label Steuern | +attachment",
           {"Finde Mails mit PDF-Anhang im Ordner Steuern"}},
          {"mail.search | label Arbeit | to den Chef", {"Zeig mir alle Mails an den Chef im Ordner Arbeit"}},
          {"mail.search | from der Bank | when aus der letzten Woche",
           {"Such Mails aus der letzten Woche von der Bank"}},
          {"mail.search | from Vermieter | to den Chef | +unread", {"Such ungelesene Mails vom Vermieter an den Chef"}},
          {"mail.search | text Steuerbescheid 2023", {"Such Mails Steuerbescheid 2023"}},
          {"mail.search | text Reise Rechnung", {"Such Mails Rechnung wegen der Reise"}},
          {"mail.search | text Reise mit Fotos", {"Such Mails wegen der Reise mit Fotos"}},
          {"mail.search | +unread | +count", {"Wie viele ungelesene Mails hab ich?"}},
          {"mail.search | from Tom | +count", {"Wie viele Mails von Tom hab ich?"}},
          {"mail.search | from Anna | text Reise", {"Hab ich eine Mail von Anna bekommen wegen der Reise?"}},
          {"mail.search | from Oma | text 50. Geburtstag", {"Such Mails zum 50. Geburtstag von Oma"}},
          {"mail.search | text letzte Treffen", {"Such Mails über das letzte Treffen"}},
          {"mail.search | from Anna | when aus dem letzten Monat", {"Such Mails von Anna aus dem letzten Monat"}},
          {"mail.search | from Anna | when von Anfang Mai", {"Such Mails von Anna von Anfang Mai"}},
          {"mail.search | when von gestern", {"Zeig mir die Mails von gestern"}},
          {"mail.search | when seit gestern", {"Hab ich eine Mail seit gestern bekommen?"}},
          {"mail.search | from Anna | when seit dem 3.5.",
           {"Such Mails von Anna seit dem 3.5.", "Such Mails seit dem 3.5. von Anna"}},
          {"mail.search | from Anna | when vor dem 1. März", {"Such Mails vor dem 1. März von Anna"}},
          {"mail.search | from Anna | when am 3.5.24", {"Such Mails von Anna am 3.5.24"}},
          // A time that is understood in part, or not at all.
          {"-",
           {"Such Mails seit März", "Such Mails von vor zwei Wochen", "Such Mails aus der vorletzten Woche",
            "Such Mails aus den letzten fünfzehn Tagen", "Such Mails vom 3. bis 5. März", "Such Mails bis Freitag"}},
      });
}

// A direct question is kept whole, and after "sag mir," just the clause is kept, so "bis wann ich
// zahlen muss" becomes the question. A closing "und schick es mir aufs Handy" is cut off and turns
// into +share. "Schau in den Anhang" asks nothing itself, so the question "Was steht im Anhang?"
// is supplied. Mentioning mail can decide the outcome: "Wie ist die Adresse vom Vermieter?" is
// refused, but with "laut meinen Mails" it is a lookup. It isn't always needed, though, as "Wann
// ist der Termin mit Anna?" is accepted without it.
TEST(GermanMail, AnswersQuestions) {
  core::Expect(
      Understood,
      {
          {"query.mail | scope briefing",
           {"Was gibt es Neues im Postfach?", "Was sind meine neuesten Mails?", "Gibt es heute neue Mails?",
            "Fass meine Mails zusammen"}},
          {"query.mail | scope briefing | +important", {"Welche wichtigen Mails gibt es?"}},
          {"mail.ask | fact address | person Vermieter | question Wie ist die Adresse vom Vermieter laut meinen Mails? "
           "| "
           "+lookup",
           {"Wie ist die Adresse vom Vermieter laut meinen Mails?"}},
          {"mail.ask | person der Versicherung | question Such die Kundennummer von der Versicherung in meinen Mails | "
           "term Kundennummer | +lookup",
           {"Such die Kundennummer von der Versicherung in meinen Mails"}},
          {"mail.ask | fact iban | person der Vermieter | question Welche IBAN hat der Vermieter? Schau in meinen "
           "Mails "
           "nach | +lookup",
           {"Welche IBAN hat der Vermieter? Schau in meinen Mails nach"}},
          {"mail.ask | person der Bank | question bis wann ich zahlen muss | +latest",
           {"Schau in die letzte Mail von der Bank und sag mir, bis wann ich zahlen muss"}},
          {"mail.ask | person der Bank | question was im Anhang steht | +latest | +share | +attachment",
           {"Schau in die Mail von der Bank und sag mir, was im Anhang steht, und schick es mir aufs Handy"}},
          {"mail.ask | question Was steht im Anhang? | +context | +attachment", {"Schau in den Anhang"}},
          {"mail.ask | question wie hoch der Betrag ist | +context | +attachment",
           {"Schau in den Anhang und sag mir, wie hoch der Betrag ist"}},
          {"mail.ask | person den Stadtwerken | question Bis wann muss ich laut der letzten Mail von den Stadtwerken "
           "zahlen? | +latest",
           {"Bis wann muss ich laut der letzten Mail von den Stadtwerken zahlen?"}},
          {"mail.ask | question Was steht in der Mail über die Kündigung? | +context",
           {"Was steht in der Mail über die Kündigung?"}},
          {"mail.ask | question Was steht in meinen Mails über den Flug | +share",
           {"Was steht in meinen Mails über den Flug, und schick es mir aufs Handy"}},
          {"mail.ask | person der Bank | question Was steht im Anhang der Mail von der Bank | +context | +attachment | "
           "+share",
           {"Was steht im Anhang der Mail von der Bank, und schick es mir aufs Handy"}},
          {"mail.ask | question Wann ist der Termin mit Anna?", {"Wann ist der Termin mit Anna?"}},
          {"mail.ask | question wann Tom landet",
           {"Schau mal in meine Mails, wann Tom landet", "Such in meinen Mails, wann Tom landet",
            "Kannst du in meinen Mails nachschauen, wann Tom landet?",
            "Guck im Postfach nach und sag mir, wann Tom landet"}},
          {"mail.ask | question Bis wann gilt das Kartenangebot von der Druckerei?",
           {"Bis wann gilt das Kartenangebot von der Druckerei?"}},
          {"mail.ask | question Hat der Vermieter schon geantwortet?", {"Hat der Vermieter schon geantwortet?"}},
          {"mail.ask | question Gibt's was Neues per Mail?", {"Gibt's was Neues per Mail?"}},
          {"-",
           {"Wie ist die Adresse vom Vermieter?", "Wie spät ist es, und schick es mir aufs Handy",
            "Was steht in der Post vom Amt?", "Bis wann muss ich zahlen?"}},
      });
}

// The text is the whole sentence, command and question mark included, with just the outer spaces
// trimmed; nothing is cut out of it as the mail requests do with their fields. What makes it a
// request is that the speaker is the one to receive: "mir" together with "aufs Handy" or "rüber",
// or else "an mich". "Schick mir die Mail" names no such destination and "Schick Anna das aufs
// Handy" names another person, so both give "-". A new pattern has to keep those two apart from
// the accepted ones.
TEST(GermanSharing, TakesTheWholeRequest) {
  core::Expect(Shared, {
                           {"share.self | text Schick mir das aufs Handy", {" Schick mir das aufs Handy "}},
                           {"share.self | text Kannst du mir die Adresse aufs Handy schicken?",
                            {"Kannst du mir die Adresse aufs Handy schicken?"}},
                           {"share.self | text Schick das an mich", {"Schick das an mich"}},
                           {"share.self | text Schick mir das bitte rüber", {"Schick mir das bitte rüber"}},
                           {"-", {"Schick mir die Mail", "Schick Anna das aufs Handy"}},
                       });
}

}  // namespace
}  // namespace kesp::lang::de
