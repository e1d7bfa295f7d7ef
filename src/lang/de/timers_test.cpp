/*
 * Holds ClockCommand to the intent it makes of German sentences, from setting and cancelling to
 * questions and reminders. Each case pairs one intent, written as text, with sentences that must
 * all yield it; "-" stands for no intent. Behind the capability the slots come in alphabetical
 * order, and a mark such as "+self_correction" comes last. The refused sentences matter as much as
 * the others, since a command understood only in part must give nothing.
 */
#include "lang/de/timers.h"

#include "core/corpus_for_tests.h"

namespace kesp::lang::de {
namespace {

// Told turns the optional intent into the notation of the cases, so a missing intent is compared
// in the same way as a found one.
void Expect(const std::vector<core::Case>& cases) {
  core::Expect([](std::string_view sentence) { return core::Told(ClockCommand(sentence)); }, cases);
}

// Compounds go through FindClockWord. "10-Minuten-Timer" leaves "10-minuten", a duration, whose
// hyphen becomes a space; "Pizzatimer" leaves a name; "Küchentimer" leaves a place from kPlaces
// and so no name. "Stell einen Timer" may lack a length, but "stell den Timer" may not.
TEST(ClockCommand, SetsTimers) {
  Expect({
      {"clock.timer", {"Stell einen Timer", "mach mir bitte mal einen Timer"}},
      {"clock.timer | duration 10 minuten",
       {"Stell einen Timer auf 10 Minuten", "Stell einen 10-Minuten-Timer", "10 Minuten Timer", "Timer 10 Minuten!",
        "Hey, kannst du mir bitte einen Timer auf 10 Minuten stellen?",
        "Stell bitte einen Timer für 10 Minuten, danke.", "Küchentimer 10 Minuten"}},
      {"clock.timer | duration zehn minuten", {"Stell einen Timer für zehn Minuten"}},
      {"clock.timer | definite true | duration 5 minuten",
       {"Stell den Timer auf 5 Minuten", "stell den Timer für mich auf 5 Minuten"}},
      {"clock.timer | duration 8 minuten | name Pizza", {"Pizzatimer 8 Minuten", "Timer namens Pizza auf 8 Minuten"}},
      {"clock.timer | duration 8 minuten | name Nudeln",
       {"stell einen Timer für die Nudeln auf 8 Minuten", "Timer 8 Minuten für die Nudeln"}},
      {"clock.timer | duration 8 minuten | name Äpfel", {"Timer für die Äpfel, 8 Minuten"}},
      {"-",
       {"stell den Timer", "Timer", "starte den Timer", "stell einen Timer auf blau", "stell den Timer und den Wecker",
        "stell einen Timer auf 25 Stunden", "stell den Timer nicht auf 5 Minuten"}},
  });
}

// kSeries rewrites "jeden Werktag" and "montag bis freitag" to "werktags", and " auf " between day
// and hour to " um ", hence "samstag um 10 uhr". "jeden Morgen" has no entry there and stays as
// spoken. "Geburtstagswecker" leaves "geburtstags", which is longer than 6 characters and ends in
// a single s, so NameBefore drops that s.
TEST(ClockCommand, SetsAlarms) {
  Expect({
      {"clock.alarm | definite true | time 7 uhr", {"Stell den Wecker auf 7 Uhr", "Stell den Wecker jetzt auf 7 Uhr"}},
      {"clock.alarm | definite true | time sieben", {"Stell den Wecker auf sieben"}},
      {"clock.alarm | definite true | time um zehn vor sieben", {"Stell den Wecker auf zehn vor sieben"}},
      {"clock.alarm | time morgen um 6", {"Weck mich morgen um 6", "Weck mich bitte morgen um 6 auf"}},
      {"clock.alarm | time werktags um 7", {"weck mich jeden Werktag um 7", "Wecker montag bis freitag um 7"}},
      {"clock.alarm | time jeden morgen um 7", {"weck mich jeden Morgen um 7"}},
      {"clock.alarm | time morgen früh", {"Stell einen Wecker für morgen früh"}},
      {"clock.alarm | name Pizza | time 7 uhr", {"Wecker Pizza 7 Uhr"}},
      {"clock.alarm | name Geburtstag | time 8 uhr", {"Geburtstagswecker auf 8 Uhr"}},
      {"clock.alarm | definite true | time samstag um 10 uhr", {"Stell den Wecker für Samstag auf 10 Uhr"}},
      {"clock.alarm | time um 7", {"Kannst du mich um 7 wecken?", "weck mich um 7 wieder", "Neuer Wecker um 7"}},
      {"clock.change | kind alarm | time 8 uhr", {"ändere den Wecker auf 8 Uhr"}},
      {"clock.change | duration 10 minuten | kind timer", {"verschiebe den Timer auf 10 Minuten"}},
      {"clock.alarm | time in 8 stunden", {"stell einen Wecker in 8 Stunden"}},
      {"-", {"Wecker", "weck mich wenn es regnet", "ändere den Wecker auf grün"}},
  });
}

// The words of comparison stay in the value: "5 minuten länger" differs from the new length "5
// minuten", and "um eine stunde" keeps its "um" because kChange strips that word only behind
// another preposition such as "auf". A shift needs an item that exists, so "einen Wecker eine
// Stunde später" is refused, as is "länger" without an amount.
TEST(ClockCommand, MakesThemLaterAndLonger) {
  Expect({
      {"clock.alarm | definite true | time eine stunde später", {"Stell den Wecker eine Stunde später"}},
      {"clock.change | kind alarm | time um eine stunde", {"Verschieb den Wecker um eine Stunde"}},
      {"clock.timer | definite true | duration 5 minuten länger", {"Mach den Timer 5 Minuten länger"}},
      {"clock.change | duration um 5 minuten | kind timer", {"Verlänger den Timer um 5 Minuten"}},
      {"-", {"Stell einen Wecker eine Stunde später", "Mach den Timer länger"}},
  });
}

// The later value replaces the earlier one, and the mark records that this happened. kCorrection
// repeats its inner group, so "nein, lieber" is taken as one correction, and plain spaces around
// "äh" do as well as commas. When the new value makes no sense, as "blau" does, the command fails
// instead of falling back to the 5 minutes.
TEST(ClockCommand, HearsCorrections) {
  Expect({
      {"clock.timer | duration 10 minuten | +self_correction",
       {"Stell einen Timer auf 5 Minuten, nein, 10 Minuten", "Timer 5 Minuten äh 10 Minuten",
        "Timer auf 5 Minuten – ich meine auf 10 Minuten"}},
      {"clock.alarm | definite true | time 8 uhr | +self_correction",
       {"stell den Wecker auf 7 Uhr, ich meine 8 Uhr", "stell den Wecker auf 7 Uhr, nein, lieber auf 8 Uhr"}},
      {"clock.alarm | time um 8 | +self_correction", {"weck mich um 7, nein, um 8"}},
      {"-", {"Stell einen Timer auf 5 Minuten, nein, blau"}},
  });
}

// The verb decides between deleting an item and stopping it, while "mach", "stell" and "brich"
// need their particle: "mach den Wecker" alone gives nothing, and "stopp den Timer an" has the
// wrong one. "7-Uhr-Wecker" is cut at its last hyphen to give the time "7 uhr", and
// "Samstagswecker" gives a day, not a name. In "5-Minuten-Timer" the length serves as the name of
// the timer to stop.
TEST(ClockCommand, CancelsWhatIsMeant) {
  Expect({
      {"clock.cancel | kind alarm | mode stop",
       {"mach den Wecker aus", "Mach den Wecker jetzt aus", "mach endlich den Wecker aus!",
        "Mach den Wecker bitte sofort aus", "Wecker aus", "stell den Wecker wieder ab"}},
      {"clock.cancel | kind timer | mode stop",
       {"Stopp den Timer einmal", "Stopp den Timer mal", "brich den Timer ab"}},
      {"clock.cancel | all true | kind timer | mode delete", {"Lösche alle Timer", "lösch beide Timer"}},
      {"clock.cancel | kind timer | mode delete | name Pizza", {"Lösch den Timer Pizza", "lösche den Pizzatimer"}},
      {"clock.cancel | kind alarm | mode delete | time morgen",
       {"lösche den Wecker für morgen", "Morgen brauche ich keinen Wecker", "Ich brauche morgen keinen Wecker",
        "Keinen Wecker morgen", "Ich brauche den Wecker nicht mehr für morgen"}},
      {"clock.cancel | kind alarm | mode delete | time samstag", {"Lösch den Samstagswecker"}},
      {"clock.cancel | kind alarm | mode delete | time 7 uhr", {"Lösch den 7-Uhr-Wecker", "Lösch den 7 Uhr Wecker"}},
      {"clock.cancel | kind timer | mode stop | name 5-Minuten",
       {"Stopp den 5-Minuten-Timer", "Stopp den 5 Minuten Timer"}},
      {"clock.cancel | kind alarm | mode stop | time um 7 uhr", {"stopp den Wecker um 7 Uhr"}},
      {"clock.cancel | kind alarm | mode delete | time um 7", {"lösch den Wecker um 7"}},
      {"clock.cancel | kind alarm | mode delete | time von heute", {"lösch den Wecker von heute"}},
      {"-",
       {"Anna braucht keinen Wecker", "Stell keinen Wecker", "Morgen den Wecker nicht vergessen",
        "Mach den Wecker nicht aus", "stopp den Timer nicht, bitte", "mach den Wecker", "mach den Wecker leiser",
        "beende den Timer gleich", "stopp den Timer an", "Beende alle Timer hier"}},
  });
}

// Alarms cannot be paused or resumed, though kPause and kResume name no kind themselves. "halt den
// Timer" lacks the "an" that its verb needs, whereas "pausiere den Timer" is complete. The word
// "kurz" makes a pause of "stopp den Timer kurz an".
TEST(ClockCommand, PausesAndResumesTimersAlone) {
  Expect({
      {"clock.pause", {"Halt den Timer an", "Timer pausieren", "pausiere den Timer", "stopp den Timer kurz an"}},
      {"clock.resume",
       {"setz den Timer fort", "starte den Timer wieder", "Timer weiter", "lass den Timer weiterlaufen",
        "weiter mit dem Timer"}},
      {"-", {"halt den Timer", "halt den Wecker an", "setz den Wecker fort"}},
  });
}

// "wie lange noch" names no item and is taken to ask about a timer. The day may stand before or
// behind the alarm, but it must be a time: "für Anna" fits the pattern and is still refused. Vague
// lengths from kAWhile, such as "ein bisschen", snooze without a duration; "etwas" is not among
// them.
TEST(ClockCommand, AnswersQuestionsAndTheRinging) {
  Expect({
      {"clock.query | kind timer",
       {"Wie lange läuft der Timer noch?", "Läuft noch ein Timer?", "wie lange noch",
        "Wie lange noch, bis der Timer klingelt?", "welche Timer laufen gerade", "zeig mir alle Timer"}},
      {"clock.query | kind timer | name Pizza", {"wie lange braucht der Pizzatimer noch"}},
      {"clock.query | kind alarm | time morgen",
       {"welche Wecker habe ich für morgen gestellt", "hab ich einen Wecker für morgen", "Hab ich morgen einen Wecker?",
        "Wann klingelt mein Wecker morgen?"}},
      {"clock.query | kind alarm",
       {"wann klingelt mein Wecker", "hab ich einen Wecker gestellt?", "Hab ich noch einen Wecker?",
        "Ist mein Wecker an?", "Um wie viel Uhr klingelt der Wecker?"}},
      {"clock.stop", {"Ich bin wach", "ich bin jetzt wach!", "gut, ich bin wach"}},
      {"clock.snooze", {"schlummern", "noch ein bisschen", "noch ein paar Minuten schlafen"}},
      {"clock.snooze | duration 5 minuten", {"noch 5 Minuten schlafen", "gib mir noch 5 Minuten"}},
      {"-", {"noch etwas", "hab ich einen Wecker für Anna", "ruf Anna an", ""}},
  });
}

// What follows "Erinnerung" may hold a name, a time or both: "an den Zahnarzt morgen um 9" is
// split into the two. Such names stay in lower case, unlike those of timers and alarms. In a move
// "auf" is dropped but "um" is kept, so that "um eine stunde" still reads as a shift. A request
// for a new reminder gives no intent here.
TEST(ClockCommand, SpeaksOfReminders) {
  Expect({
      {"clock.query | kind reminder",
       {"Welche Erinnerungen habe ich?", "Was sind meine Erinnerungen?", "Lies mir meine Erinnerungen vor",
        "Zeig mir alle Erinnerungen", "Woran muss ich noch denken?", "Hab ich noch Erinnerungen?"}},
      {"clock.query | kind reminder | time heute",
       {"Woran soll ich heute denken?", "Habe ich heute eine Erinnerung?", "Woran erinnerst du mich heute noch?"}},
      {"clock.query | kind reminder | name den müll", {"Wann erinnerst du mich an den Müll?"}},
      {"clock.cancel | kind reminder", {"Vergiss die Erinnerung", "Lösch die Erinnerung wieder"}},
      {"clock.cancel | all true | kind reminder", {"Lösch alle Erinnerungen"}},
      {"clock.cancel | kind reminder | name den zahnarzt",
       {"Lösch die Erinnerung an den Zahnarzt", "Erinnere mich nicht mehr an den Zahnarzt"}},
      {"clock.cancel | kind reminder | name den zahnarzt | time morgen um 9",
       {"Streich die Erinnerung an den Zahnarzt morgen um 9"}},
      {"clock.cancel | kind reminder | time morgen", {"Lösch die Erinnerung für morgen"}},
      {"clock.change | kind reminder | name zahnarzt | time montag um 8",
       {"Verschieb die Zahnarzterinnerung auf Montag um 8"}},
      {"clock.change | kind reminder | name den müll | time um eine stunde",
       {"Verschieb die Erinnerung an den Müll um eine Stunde"}},
      {"-", {"Erinnere mich an den Müll", "Verschieb die Erinnerung auf blau", "Neue Erinnerung"}},
  });
}

// The first sentence has exactly 15 words, the limit in max_words. The second adds only "mir",
// which kSet accepts elsewhere, so its 16 words are the sole reason for the refusal.
TEST(ClockCommand, RefusesLongUtterances) {
  Expect({
      {"clock.timer | duration 1 stunde und 2 minuten und 3 sekunden und 4 sekunden",
       {"stell einen timer auf 1 stunde und 2 minuten und 3 sekunden und 4 sekunden"}},
      {"-", {"stell mir einen timer auf 1 stunde und 2 minuten und 3 sekunden und 4 sekunden"}},
  });
}

}  // namespace
}  // namespace kesp::lang::de
