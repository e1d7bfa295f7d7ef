/*
 * Checks what German sentences about chat messages are turned into. Each table row pairs one
 * expected result with the sentences that must yield it, and core::Expect runs a text-to-text
 * function over them. Understood covers whole requests, from reading to reacting, linking and
 * sending; Split covers commands to write that name a channel, an account or an emoji beside the
 * text itself. Both build their filter and words once, on the first call, and share the account
 * names in kIdentities. A row headed "-" holds sentences in which nothing may be recognised.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

// One name is the beginning of another, so the longer one has to win: "von der Arbeit zwei" is
// identity "Arbeit zwei", not "Arbeit". The entries are lower case while the sentences write
// "Arbeit" and "Café", so the comparison has to ignore case; the result keeps the spelling of the
// sentence.
const requests::Identities kIdentities = {"arbeit", "arbeit zwei", "café"};

// Gives the request as one line: the capability, then the slots in alphabetical order, then flags
// such as "+all". An article spoken with an account stays in the slot, so "auf der Arbeit" gives
// "account der Arbeit".
std::string Understood(std::string_view text) {
  // The filter comes first because the words are made with it, and each Sentence is then built
  // against it. Being static, they are set up once and not again for every sentence in the tables.
  static requests::Filter filter;
  static const requests::MessageWords words = MessageWords(filter);
  return core::Told(requests::MessageRequest(requests::Sentence(text, filter), kIdentities, words));
}

// The form of the question decides the scope. "Hat sich Anna gemeldet?" gives new, "Was hat Anna
// geschrieben?" gives recent, and "zuletzt", "gerade" or "die letzte Nachricht" gives latest.
// "Lies die Nachrichten von Anna vor" names no scope, so none is set; "alle Nachrichten" sets the
// flag "+all" instead.
TEST(GermanMessages, AreReadAndAskedFor) {
  // The refusals in the last row differ by little from sentences that are accepted. "gerade" is
  // understood but "gerade eben" is not, "WhatsApp-Nachrichten" names an account but
  // "Familien-Nachrichten" does not, and "in der Familiengruppe" is a chat but "in der Zeitung" is
  // not. An expression that is loosened too far shows up here.
  core::Expect(
      Understood,
      {
          {"query.messages | scope new",
           {"Welche Nachrichten hab ich noch?", "meine neuen Nachrichten", "Gibt's neue Nachrichten?",
            "lies mir bitte alle neuen Nachrichten vor", "Hat jemand geschrieben?", "Hat mir schon jemand geschrieben?",
            "Wer hat mir geschrieben?", "Wer hat geschrieben?", "Hat sich jemand gemeldet?",
            "Hat sich schon jemand bei mir gemeldet?", "Hab ich was verpasst?"}},
          {"query.messages | scope unread",
           {"Was sind meine ungelesenen Nachrichten?", "Was hab ich noch an offenen Nachrichten",
            "Hey hab ich ungelesene Nachrichten?", "Lies die offenen Nachrichten vor."}},
          {"query.messages | account WhatsApp | scope new",
           {"Hab ich neue Nachrichten auf WhatsApp?", "Hab ich neue Nachrichten auf WhatsApp bekommen?",
            "Lies die WhatsApp-Nachrichten vor", "Gibt es neue WhatsApp-Nachrichten?", "Hab ich WhatsApp-Nachrichten?",
            "Was gibt's Neues auf WhatsApp?", "Was ist neu auf WhatsApp?", "Gibt es was Neues auf WhatsApp?"}},
          {"query.messages | account SMS | scope new", {"Hab ich neue SMS?"}},
          {"query.messages | account Signal | person Mira | scope recent",
           {"Was hat Mira auf Signal geschrieben?", "Was hat Mira mir über Signal geschrieben?",
            "Was schreibt Mira auf Signal?"}},
          {"query.messages | person die Werkstatt Kranz | scope new", {"Hat die Werkstatt Kranz geschrieben?"}},
          {"query.messages | account Signal | person Mira | scope latest",
           {"Was hat Mira zuletzt auf Signal geschrieben?"}},
          {"query.messages | person Familiengruppe | scope recent",
           {"Was steht in der Familiengruppe?", "Was gibt's Neues in der Familiengruppe?"}},
          {"query.messages | account der Arbeit | scope new", {"Gibt es neue Nachrichten auf der Arbeit?"}},
          {"query.messages | account Arbeit auf WhatsApp | scope new",
           {"Gibt es neue Nachrichten auf Arbeit auf WhatsApp"}},
          {"query.messages | person Anna Berg | scope new",
           {"Hab ich neue Nachrichten von Anna Berg?", "Habe ich neue Nachrichten von Anna Berg erhalten?",
            "Hat Anna Berg mir schon geantwortet?", "Hab ich eine Nachricht von Anna Berg?"}},
          {"query.messages | person Ursula von der Leyen | scope new",
           {"Gibt es neue Nachrichten von Ursula von der Leyen?"}},
          // One person's messages on one account, not everybody's there.
          {"query.messages | account WhatsApp | person Anna | scope unread",
           {"Hab ich ungelesene Nachrichten von Anna auf WhatsApp?",
            "Gibt es ungelesene Nachrichten auf WhatsApp von Anna"}},
          {"query.messages | account WhatsApp | person Anna | +all",
           {"Lies alle Nachrichten von Anna auf WhatsApp vor"}},
          {"query.messages | person Anna", {"Lies die Nachrichten von Anna vor"}},
          {"query.messages | person Chor", {"Lies die Nachrichten vom Chor vor"}},
          {"query.messages | person Anna | scope recent",
           {"Was hat Anna geschrieben?", "Was hat Anna mir geschrieben?", "Was schreibt Anna?",
            "Was gibt's Neues von Anna?"}},
          {"query.messages | person Anna | scope new", {"Hat sich Anna gemeldet?", "Hat Anna sich schon gemeldet?"}},
          {"query.messages | person Anna | scope unread", {"Lies die ungelesenen Nachrichten von Anna vor"}},
          {"query.messages | person Anna | scope latest",
           {"Was hat Anna zuletzt geschrieben?", "was hat Anna gerade geschrieben",
            "Lies die letzte Nachricht von Anna vor", "Was steht in der Nachricht von Anna?"}},
          {"query.messages | ordinal zweite",
           {"Lies die Zweite nochmal", "Lies mir die zweite Nachricht noch mal vor.", "Lies die zweite Nachricht vor"}},
          {"-",
           {"Lies die Familien-Nachrichten vor", "Hab ich neue Nachrichten von Anna von heute?",
            "Gibt es neue Nachrichten von Anna, nein, von Bob?", "Was hat Anna gerade eben geschrieben?",
            "Was hat Anna auf Englisch geschrieben?", "Was steht in der Zeitung?", "Gibt es neue Sprachnachrichten?",
            "Hat Anna die Rechnung geschrieben?", "Hat Anna auf meine Mail geantwortet?", "Lies die Nachrichten"}},
      });
}

// An account is linked from either side: "Anna ist anna_b bei Telegram" and "anna_b auf Telegram
// ist Anna" both give handle anna_b and person Anna. A genitive loses its ending, so "Annas
// Nachricht" gives person Anna, while the pronoun "ihre" is passed on as it stands.
TEST(GermanMessages, AreAnsweredAndSorted) {
  // "Immer per Signal" sets a default, but "immer mit Kommas" names no channel and is refused.
  // "Schick Anna ein Herz" is a message to send, whereas the same with "morgen" is refused, so
  // that the time is not silently dropped.
  core::Expect(
      Understood,
      {
          {"message.react | emoji einem Herz | ordinal zweite", {"Reagiere auf die zweite Nachricht mit einem Herz!"}},
          {"message.react | emoji Daumen hoch | person Anna",
           {"Reagier bei Anna mit Daumen hoch", "Reagiere auf Annas Nachricht mit Daumen hoch",
            "Reagiere auf die Nachricht von Anna mit Daumen hoch"}},
          {"message.react | emoji Daumen hoch | person ihre", {"Reagiere auf ihre letzte Nachricht mit Daumen hoch"}},
          {"message.react | emoji Daumen hoch", {"Reagiere auf die Nachricht mit Daumen hoch"}},
          {"message.react | emoji Applaus", {"reagiere mit Applaus"}},
          {"message.mark_read", {"Markiere alles als gelesen", "Markier die Neuen-Nachrichten als gelesen."}},
          {"message.mark_read | person Anna", {"Markiere die Nachrichten von Anna als gelesen"}},
          {"message.mark_read | account Signal", {"Markiere die Signal-Nachrichten als gelesen"}},
          {"message.summarize | person Anna", {"Fass mir das PDF von Anna zusammen"}},
          {"message.link | account Telegram | handle anna_b | person Anna",
           {"Anna ist dieselbe wie anna_b auf Telegram", "anna_b auf Telegram ist Anna",
            "Anna ist anna_b bei Telegram."}},
          {"message.unlink", {"Vergiss die Verknüpfung"}},
          {"message.unlink | person Anna", {"Vergiss die Verknüpfung mit Anna."}},
          {"message.default | account Signal | person Anna",
           {"Schreib Anna ab jetzt immer über Signal", "Schreib Anna immer per Signal",
            "Schreib Anna in Zukunft über Signal"}},
          {"message.send | emoji Herz | person Anna",
           {"Schick Anna ein Herz", "Schick Anna jetzt bitte ein Herz!", "Schick ein Herz an Anna"}},
          {"message.send | person Anna | text danke", {"Sag Anna danke", "Sag der Anna danke."}},
          {"-",
           {"Reagiere mit einer Rakete", "Markiere die alten Nachrichten als gelesen", "Was ist neu auf Netflix?",
            "Anna ist im Urlaub auf Mallorca", "anna ist anna_b auf telegram", "Schreib Anna ab jetzt mit Kommas",
            "Schreib Anna immer mit Kommas", "Schick Anna einen Brief", "Schick Anna morgen ein Herz"}},
      });
}

// Shows what is cut out of a command to write, and what is left of it. The remaining command goes
// into the capability field only so that core::Told prints it ahead of the spans. Without a split
// the result is "-".
std::string Split(std::string_view text) {
  static requests::Filter filter;
  static const requests::ViaWords words = ViaWords(filter);
  static const requests::MessageVia via(words, kIdentities);
  const auto split = via.Take(requests::Sentence(text, filter));
  return split ? core::Told(core::Intent{.capability = split->rest, .spans = split->spans}) : "-";
}

// Before the colon "auf WhatsApp" is the channel and is taken out; behind it "ich bin auf Signal"
// is dictated and stays. An emoji is taken from the end of the dictated text all the same: "bin
// da, mit einem Herz!" leaves "bin da", without the comma and the exclamation mark.
TEST(GermanMessages, LoseWhatIsNotTheirText) {
  // Compounds count by their second part: "Café-Konto" gives the identity and "WhatsApp-Nachricht"
  // the channel, but "SMS-Kosten" gives nothing. With "dass ich komme" in place of a colon, "mit
  // einem Herz" is left alone, and so are endings that name no emoji, such as "und Konfetti".
  core::Expect(
      Split,
      {
          {"Schreib Anna: bin da | emoji einem Herz", {"Schreib Anna: bin da, mit einem Herz!"}},
          {"Schreib Anna: bin da | emoji ein Herz", {"Schreib Anna: bin da und ein Herz"}},
          {"Schreib Anna: bin da | emoji Daumen hoch", {"Schreib Anna: bin da und Daumen hoch"}},
          {"Schreib Anna: von Arbeit aus | identity Arbeit zwei", {"Schreib Anna von der Arbeit zwei: von Arbeit aus"}},
          {"Schreib Anna: hallo | emoji Herz | identity Café", {"Schreib Anna aus dem Café: hallo mit Herz"}},
          {"Schreib Anna: hallo | identity Café", {"Schreib Anna über das Café-Konto: hallo"}},
          {"Schreib Anna: hallo | channel WhatsApp",
           {"Schreib Anna auf WhatsApp: hallo", "Schreib Anna eine WhatsApp-Nachricht: hallo"}},
          {"Schreib Anna dass ich komme | channel SMS", {"Schreib Anna per SMS dass ich komme"}},
          {"-",
           {"Schreib Anna dass ich eine SMS bekommen habe", "Schreib Anna: ich bin auf Signal",
            "Schreib Anna über die SMS-Kosten: hallo", "Schreib Anna: wir brauchen Luftballons und Konfetti",
            "Schreib Anna: ich freue mich auf dich und der Party", "Schreib Anna, wir kommen mit Kindern",
            "Schreib Anna dass ich komme mit einem Herz", "Schreib Anna: ich komme von der Arbeit",
            "Schreib Anna per Arbeitskonto: hallo"}},
      });
}

}  // namespace
}  // namespace kesp::lang::de
