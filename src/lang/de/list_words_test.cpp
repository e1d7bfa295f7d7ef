/*
 * Runs whole German sentences through the list phrases and compares the request that comes out,
 * written as one line of text. A sentence is read with the filter, matched against the words by
 * ListRequest and turned into text by core::Told, so a wrong group or a pattern that matches too
 * much shows up as a different line.
 */
#include "core/corpus_for_tests.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

TEST(GermanLists, LoseWhatIsBoughtAndStruck) {
  requests::Filter filter;
  // ListWords adds its patterns to this filter, and the sentences are read with it too, so it has
  // to be filled before the first sentence.
  const requests::ListWords words = ListWords(filter);
  // Holds filter and words by reference, so both must outlive the Expect call.
  const auto understood = [&](std::string_view text) {
    return core::Told(ListRequest(requests::Sentence(text, filter), words));
  };
  // Sentences in one row must give the same line; those under "-" must give no request. Several
  // things stay one title, as in "Brot, Eier und Salz", and without a named list "Wir brauchen
  // noch Milch" falls to "Einkaufsliste". "Lösch die Einkaufsliste" clears, "Lösch die Liste" does
  // not.
  core::Expect(
      understood,
      {
          {"list.remove | list Einkaufsliste | title Brot",
           {"Streich Brot von der Einkaufsliste", "Nimm das Brot bitte von der Einkaufsliste runter",
            "Lösch Brot von unserer Einkaufsliste", "Hak Brot auf der Einkaufsliste ab"}},
          {"list.remove | list Liste | title Brot, Eier und Salz", {"Streich Brot, Eier und Salz von der Liste"}},
          {"list.remove | title Brot | +told", {"Brot ist gekauft", "Das Brot ist schon gekauft."}},
          {"list.remove | list Einkaufsliste | title Milch", {"Milch von der Einkaufsliste streichen"}},
          {"list.add | list Einkaufsliste | title Milch",
           {"Wir brauchen noch Milch", "Die Milch ist fast alle", "Wir haben keine Milch mehr"}},
          {"list.add | list Einkaufsliste | title zwei Liter Milch, Eier und Brot",
           {"Wir brauchen zwei Liter Milch, Eier und Brot"}},
          {"query.list | list Einkaufsliste", {"Einkaufsliste", "Steht Milch auf der Einkaufsliste?"}},
          {"list.clear | list Einkaufsliste",
           {"Streich alles von der Einkaufsliste", "Einkaufsliste löschen", "Lösch die Einkaufsliste",
            "Leere die ganze Einkaufsliste", "Mach die Einkaufsliste leer", "Lösch alles von der Einkaufsliste"}},
          {"query.list | list Einkaufsliste",
           {"Was müssen wir einkaufen?", "Was muss ich heute noch alles einkaufen?"}},
          {"-",
           {"Wir brauchen Hilfe",
            "Wir brauchen keine Milch",
            "Wir brauchen nicht so viel Milch",
            "Wir brauchen einen Babysitter",
            "Wir brauchen morgen das Auto",
            "Wir sind alle",
            "Wir brauchen Milch für Oma",
            "Die Kinder sind alle im Bett",
            "Streich das von der Liste",
            "Streich Brot nicht von der Einkaufsliste",
            "Lösch die Liste",
            "Lösch die To-do-Liste",
            "Mach die Einkaufsliste",
            "Mach mir die Einkaufsliste fertig",
            "Ist Brot gekauft?",
            "Ich hab mir ein Auto gekauft",
            "Anna hat Brot gekauft",
            "Was müssen wir Anna sagen?",
            "Was soll ich Anna kaufen?",
            "Streich den Termin mit Anna",
            "Streich Brot von der Einkaufsliste und ruf Anna an",
            "Setz Brot auf die Einkaufsliste",
            "Lösch die Gästeliste, wenn alle da sind"}},
      });
}

}  // namespace
}  // namespace kesp::lang::de
