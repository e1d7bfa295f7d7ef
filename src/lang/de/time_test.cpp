/*
 * Checks which stretch of a sentence ExtractTime takes for the time and which words it leaves to
 * the title. Brackets enclose the phrase expected; a sentence without them holds none.
 */
#include "lang/de/time.h"

#include "lang/time/corpus_for_tests.h"

namespace kesp::lang::de {
namespace {

// The number cases follow IsCount. In "morgen 2 Eier" no number lead stands before the 2, so it
// counts eggs. After "Uhr" only values below 10 may count: 30 is minutes, and so is 05 for its
// leading zero, while "fünf an" stays a time because "an" leads on to the purpose. "um 8 20 Leute"
// splits at 20, yet "um 8 30" does not, as 30 is above 24. A unit such as "Tage" wins even behind
// "um".
constexpr std::string_view kMarked[] = {
    "erinnere mich [morgen um 9] an den Müll",
    "Grüße [am Freitag um 15 Uhr] an Anna",
    "Müll rausbringen [jeden zweiten Dienstag um 18 Uhr]!",
    "ruf Anna [heute Abend] an",
    "die Steuer muss [bis Ende nächster Woche] fertig sein",
    "Termin [von 14 bis 16 Uhr] beim Zahnarzt",
    "Termin [am Donnerstag 14-16 Uhr] in der Werkstatt",
    "Termin [am Samstagnachmittag um drei] bei Oma",
    "erinnere mich [Montagmorgen] an den Müll",
    "gieß die Blumen [gegen Abend]",
    "der Bericht ist [am 15.] fällig.",
    "trag [ca. um 7 Uhr] Joggen ein",
    "Licht aus, [wenn ich zuhause bin]",
    "[vierzehntägig] die Blumen gießen",
    "[jeden Monat am letzten Tag] die Miete zahlen",
    "[in zwei Wochen am Freitag] die Blumen gießen",
    "Steuer [jeden April] machen",
    "Steuer [jedes Quartal] machen",
    "ruf den Mann an",
    "",

    // Words without effect belong to the title.
    "[bis morgen] bitte",
    "[Morgen] noch Brot kaufen",
    "Brief [morgen] von der Post holen",
    "Laufen [am Montag] ab der Brücke",
    "mich [morgen um 9] vom Bahnhof abholen",
    "Erinnere mich [morgen] einen Kuchen zu backen",
    "schreib [um 16 Uhr] eine Mail",
    "[Morgen] gleich losfahren",
    "erinnere mich [täglich einmal] zu lüften",

    // A number that counts things is no hour.
    "Erinnere mich [morgen] 2 Eier zu kaufen",
    "[am Freitag] zwölf Leute einladen",
    "[morgen um 7] joggen",
    "Joggen [morgen 7]",
    "Joggen [von 7 bis 8] im Park",
    "Steuer [am 3. März 2027] machen",
    "[um 16 Uhr] 2 Pakete abholen",
    "[um 16 Uhr 30] joggen",
    "[um 10 Uhr 05] an den Bus",
    "[um sieben Uhr fünf] an den Bus",
    "[um 8 30] zum Zahnarzt",
    "[um 8] 20 Leute einladen",
    "den Urlaub um 3 Tage verlängern",
    "die Mail von zwei Kunden",
    "Rechnung innerhalb von zwei Wochen bezahlen",

    // Nor is a place in a row a day of the month.
    "Erinnere mich [morgen] den zweiten Teil zu lesen",
    "Miete [den 2.] zahlen",

    // The longest, and the first of equally long ones.
    "[heute] oder morgen",
    "heute oder [morgen früh]",
};

// The moment is a Wednesday morning, with the offset written out.
TEST(ExtractTime, FindsTheWholePhraseAndNothingOfTheTitle) {
  time::ExpectFound(ExtractTime, "2026-03-11T10:00:00+01:00", kMarked);
}

}  // namespace
}  // namespace kesp::lang::de
