/*
 * Checks what German sentences about a coding agent come to, from the raw text to the told result.
 * Understood reads a sentence with a filter and the words that CoderWords made for it, asks
 * CoderRequest and writes the answer as one line; "-" stands for no request. Much turns on whether
 * a project is known: Alpha and "die Heizung" are, Beta is not.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

bool IsProject(std::string_view text) { return text == "Alpha" || text == "die Heizung"; }

std::string Understood(std::string_view text) {
  // Both are kept between calls, so the patterns are added only once. The filter has to be defined
  // first, as CoderWords adds to it.
  static requests::Filter filter;
  // One name begins with a blank, one is only a blank, and "r2.d2+" has characters with a meaning
  // of their own in a pattern. "R2xD2+" is expected to fail below, so the dot has to stand for
  // itself.
  static const requests::CoderWords words =
      CoderWords(filter, std::vector<std::string>{"claude", " claude code", "r2.d2+", " "});
  return core::Told(requests::CoderRequest(requests::Sentence(text, filter), IsProject, words));
}

// "in Beta" after the agent's name is taken without knowing the project. "Wie ist der Stand bei
// Beta?" names no agent and comes to nothing, while the same question about Alpha works. A
// sentence that corrects itself with "ich meine Codex" is refused too.
TEST(GermanCoder, IsAskedAndWaitedFor) {
  core::Expect(
      Understood,
      {
          {"coder.status | what all",
           {"Was macht Claude gerade?", "Was gibt's Neues von Claude?", "Hey, woran arbeitet claude code denn",
            "Was läuft auf dem Dev-Server?", "Was wird gerade entwickelt?", "Was tut R2.D2+?", "Wie weit ist Claude?",
            "Frag Claude, wie weit er ist"}},
          {"coder.status | project Beta | what all",
           {"Was macht Claude gerade in Beta?", "Was programmieren wir in Beta"}},
          {"coder.status | project Alpha | what all", {"Wie ist der Stand bei Alpha?"}},
          {"coder.status | what done", {"Ist Claude schon fertig?"}},
          {"coder.status | project Beta | what done",
           {"Ist Claude mit Beta fertig?", "Ist Claude schon fertig mit Beta", "Ist Claude schon mit Beta fertig?"}},
          {"coder.status | what waiting",
           {"Wartet Claude auf mich?", "Braucht Claude was von mir", "Hat Claude eine Frage an mich?",
            "Was will Claude von mir?"}},
          {"coder.notify | event done",
           {"Sag mir Bescheid, wenn Claude fertig ist", "Meld dich sobald Claude durch ist.",
            "Sag mir, wenn Claude fertig ist", "Sag Bescheid, wenn er fertig ist"}},
          {"coder.notify | event needs | project Beta", {"Melde dich, wenn Claude in Beta auf mich wartet"}},
          {"-",
           {"Wie ist der Stand bei Beta?", "Was macht Anna gerade?", "Was tut R2xD2+?",
            "Ist Claude, ich meine Codex, fertig?"}},
      });
}

// A project is cut out of the work even from its middle: "Lass Claude die Tests in Beta
// reparieren" leaves "die Tests reparieren". The form "Claude soll ..." is stricter: it works with
// "die Heizung" but is refused with the unknown Beta. Also refused are a message for Anna, a
// negation, a speaker who takes it back, and a second command in the same sentence.
TEST(GermanCoder, IsToldWhatToDo) {
  core::Expect(
      Understood,
      {
          {"coder.request | text die Tests reparieren",
           {"Sag Claude, er soll bitte die Tests reparieren.", "Sag Claude, dass er die Tests reparieren soll!",
            "Lass Claude Code mal die Tests reparieren", "Kannst du Claude sagen, dass er die Tests reparieren soll?",
            "Neue Aufgabe für Claude: die Tests reparieren"}},
          {"coder.request | project Beta | text repariere die Tests!?", {"Sag Claude in Beta: repariere die Tests!?"}},
          {"coder.request | project Beta | text die Tests reparieren",
           {"Lass Claude in Beta die Tests reparieren", "Lass Claude die Tests in Beta reparieren"}},
          {"coder.request | project Projekt Beta | text die Tests reparieren",
           {"Lass Claude für Projekt Beta die Tests reparieren"}},
          // A known project goes before what may be one.
          {"coder.request | project Alpha | text in Ruhe die Tests reparieren",
           {"Lass Claude in Ruhe die Tests für Alpha reparieren"}},
          {"coder.request | project die Heizung | text in Tests den Fehler suchen",
           {"Claude soll in Tests den Fehler für die Heizung suchen"}},
          {"coder.request | text einen Bericht für mich schreiben", {"Lass Claude einen Bericht für mich schreiben"}},
          {"coder.request | text in Ruhe", {"Lass Claude in Ruhe"}},
          {"coder.request | text in 10 Minuten neu starten", {"Sag Claude, er soll in 10 Minuten neu starten"}},
          {"coder.request | project Alpha | text der Export langsam ist",
           {"Sag Claude, dass der Export in Alpha langsam ist"}},
          {"coder.request | project Alpha | text der Export ist langsam",
           {"Neue Aufgabe für Alpha: der Export ist langsam",
            "Leg für das Projekt Alpha eine Aufgabe an: der Export ist langsam."}},
          {"coder.request | project Alpha | text schreiben, dass der Export langsam ist",
           {"Sag Claude, er soll in Alpha schreiben, dass der Export langsam ist"}},
          {"coder.request | project Alpha | text einen Schalter einbauen", {"Bau einen Schalter in Alpha ein"}},
          {"coder.request | project Alpha | text einen Test hinzufügen", {"Füge einen Test zu Alpha hinzu."}},
          {"coder.request | project Alpha | text einen Test ergänzen", {"Ergänze einen Test in Alpha"}},
          {"-",
           {"Sag Claude, er soll Anna schreiben, dass ich komme", "Lass Claude nicht deployen", "Sag Claude nichts",
            "Claude soll die Tests in Beta reparieren", "Neue Aufgabe für Beta: der Export ist langsam",
            "Füge Milch zu Einkaufsliste hinzu", "Sag Claude, er soll äh nein, lass es",
            "Sag Claude, er soll die Tests reparieren, und ruf Anna an"}},
      });
}

// Without names the agent still answers to Claude. The question names no project, so the test gets
// by without a function that knows projects.
TEST(GermanCoder, IsCalledClaudeWithoutNames) {
  requests::Filter filter;
  const requests::CoderWords words = CoderWords(filter, {});
  EXPECT_TRUE(requests::CoderRequest(requests::Sentence("Was macht Claude?", filter), nullptr, words));
}

}  // namespace
}  // namespace kesp::lang::de
