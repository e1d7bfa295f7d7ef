/*
 * Checks which request the German fast path makes of a sentence, and which sentences it must leave
 * alone. A table pairs one expected outcome with the sentences that lead to it; core::Expect
 * passes them to Understood or UnderstoodInList, which run the shared matcher and turn its match
 * into text. The matcher is compiled from the complete German data and reads times with the German
 * ExtractTime. As templates, rules and word sets act together, a change made for one kind of
 * request can show up in the table of another.
 */
#include "lang/de/fast_path.h"

#include "fastpath/matcher_for_tests.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/de/time.h"

namespace kesp::lang::de {
namespace {

// A fixed moment in place of the clock, so that words such as "morgen" or "am Freitag" are read
// against the same day in each run.
const Time kWednesday = *ParseRfc3339("2026-03-11T10:00:00+01:00");
// The matcher is given the address of this object, so it has to outlive the matcher's last use.
const fastpath::TimeExtractorForTests<ExtractTime> kTime;

const fastpath::Matcher& Matcher() {
  // Compiled on first use and then shared by the tests, which only read it. The one name given to
  // it is the device "Leselampe links", which the Devices test switches on with "Leselampe links
  // an". "Küche an" has the same build but no such name behind it, and is expected to give
  // nothing.
  static const auto matcher =
      fastpath::Matcher::Compile(FastPath(), {.names = {{"devalias", {"Leselampe links"}}}, .time = &kTime}).value();
  return *matcher;
}

// Told writes the name of the request first, then the slots with their values, then marks such as
// "+reply" and "verbatim", divided by " | ". Slots stand in alphabetical order, whatever their
// order in the sentence: "Mach im Wohnzimmer das Licht an" gives area, target and where. A new
// expectation has to be written the same way. Outcomes such as "G12" or "-" carry no request and
// no slots.
std::string Understood(std::string_view sentence) { return Told(Matcher().Match(sentence, "", kWednesday)); }
// The second argument of Match is empty above and "list" here. It stands for what the conversation
// is about, and some sentences mean something only with it.
std::string UnderstoodInList(std::string_view sentence) { return Told(Matcher().Match(sentence, "list", kWednesday)); }

TEST(GermanFastPath, System) {
  // A courtesy or filler around the command leaves the outcome as it is, as in "Danke, aus" or
  // "Vergiss es einfach". The last row holds words that ask for nothing by themselves, with the
  // empty sentence and a lone "?" among them.
  core::Expect(Understood, {
                               {"system.stop", {"Stopp!", "Danke, aus", "Hör auf bitte", "Sei jetzt still"}},
                               {"system.cancel", {"Ach, egal", "Vergiss es einfach", "Lass das gut sein"}},
                               {"system.repeat", {"Wie bitte?", "Noch einmal", "Was hast du gerade gesagt?"}},
                               {"system.help", {"Hilfe", "Was kannst du alles?"}},
                               {"system.undo", {"Mach das rückgängig"}},
                               {"G01", {"Weiter", "Modus", "Termin", "", "?"}},
                           });
  // "Weiter" gives no request in the table above, but moves on to the next entries once a list is
  // being talked about. An entry is picked by ordinal or by name, and the ordinal keeps its
  // ending, as in "zweiten". "Nimm den zehnten" shows that not every ordinal is taken.
  core::Expect(UnderstoodInList, {
                                     {"system.next", {"Weiter", "Zeig mir mehr"}},
                                     {"system.select | ordinal zweiten", {"Nimm den zweiten Eintrag"}},
                                     {"system.select | name Anna Berg", {"Den mit Anna Berg"}},
                                     {"-", {"Nimm den zehnten"}},
                                 });
}

TEST(GermanFastPath, Questions) {
  // The slot time keeps its preposition, as in "am Wochenende", except for the "für" of "Termine
  // für morgen". In a search for an event the day belongs to the event instead: "Wann hab ich den
  // Zahnarzt am Montag?" gives the event "Zahnarzt am Montag" and no time, because the day tells
  // which one is meant. A small word like "noch" or "schon" does not change the question. "Was
  // habe ich vergessen?" begins like a question about the calendar, but its last word makes it
  // another one, so it must not be answered with appointments.
  core::Expect(
      Understood,
      {
          {"query.list | list Einkaufsliste",
           {"Was steht auf meiner Einkaufsliste?", "Lies mir die Einkaufsliste vor"}},
          {"-", {"Was steht auf meiner Einkaufstasche?"}},
          {"query.todos | person ich",
           {"Was hab ich noch offen?", "Was muss ich noch machen?", "Welche Aufgaben habe ich noch?"}},
          {"query.todos", {"Was sind meine Aufgaben?"}},
          {"query.todos | person meine Frau", {"Was hat meine Frau gerade offen?"}},
          {"agent.status | topic Angebot", {"Wie weit ist Zededa mit dem Angebot?"}},
          {"agent.status", {"Gibt's was Neues von Zededa?"}},
          {"-", {"Gibt’s was Neues von Zededa?"}},
          {"query.calendar | time morgen | +customer", {"Welche Kundentermine hab ich morgen?"}},
          {"query.calendar | +next", {"Was sind meine nächsten Termine?"}},
          {"query.calendar | time morgen",
           {"Was habe ich morgen vor?", "Welche Termine stehen morgen an?", "Meine Termine morgen",
            "Was steht morgen an?", "Hab ich morgen Termine?", "Hab ich morgen schon was vor?",
            "Was steht morgen in meinem Kalender?", "Was sind meine Termine für morgen?", "Was habe ich für morgen?"}},
          {"query.calendar | time nächste Woche", {"Was hab ich nächste Woche?"}},
          {"query.calendar | time am Wochenende",
           {"Was haben wir am Wochenende vor?", "Haben wir am Wochenende schon was vor?"}},
          {"query.calendar | time am Montag", {"Was habe ich am Montag noch vor?"}},
          {"query.calendar", {"Was habe ich vor?", "Was habe ich noch vor?"}},
          {"query.free_time | time am Freitag um 10", {"Bin ich am Freitag um 10 noch frei?"}},
          {"query.free_time | time Freitagabend", {"Ist Freitagabend noch frei?"}},
          {"G12", {"Was habe ich vergessen?", "Was hab ich gestern gegessen?", "Hab ich noch Zeit?"}},
          {"query.event_search | event Zahnarzttermin", {"Wann ist mein Zahnarzttermin?"}},
          {"query.event_search | event Zahnarzt", {"Wann muss ich zum Zahnarzt?"}},
          {"query.event_search | event Zahnarzt am Montag", {"Wann hab ich den Zahnarzt am Montag?"}},
          {"query.event_search | event Zahnarzt um 9", {"Wann hab ich den Zahnarzt um 9?"}},
          {"query.event_search | event Zahnarzt", {"Wann ist mein Zahnarzt?", "Wann muss ich wieder zum Zahnarzt?"}},
          {"query.event_search | event nächste Elternabend", {"Wann ist der nächste Elternabend?"}},
          {"-", {"Wann hab ich die Aufgabe für Anna?", "Wann hab ich die zähne dran?", "Wann ist der Arzt wieder da?"}},
      });
}

TEST(GermanFastPath, ListsAndEvents) {
  // One thing for a list comes out as item, several as items in a single text, "Brot, Eier und
  // Salz", which is not split here. An event's title may be cut in two by its time: "Termin morgen
  // um 10 beim Zahnarzt" gives the title "Termin" and the title_rest "beim Zahnarzt", while
  // "Meeting mit Anna morgen um 10" needs no rest. When an event is moved, "auf" is dropped from
  // the new time but "um" is kept, since "um eine Stunde" shifts by an hour and "10 Uhr" is a time
  // of day. A second command after "und" stops the whole sentence.
  core::Expect(
      Understood,
      {
          {"list.add | item Milch | list Einkaufsliste",
           {"Setz Milch auf die Einkaufsliste", "Füg Milch zur Einkaufsliste hinzu",
            "Schreib mal Milch auf die Einkaufsliste", "Schreib mir bitte noch Milch auf die Einkaufsliste",
            "Schreib Milch bitte noch auf die Einkaufsliste", "Setz Milch auf die Einkaufsliste, bitte",
            "Milch auf die Einkaufsliste", "Noch Milch auf die Einkaufsliste bitte", "Einkaufsliste: Milch"}},
          {"list.add | items Brot, Eier und Salz | list Einkaufsliste",
           {"Setz Brot, Eier und Salz auf die Einkaufsliste", "Brot, Eier und Salz auf die Einkaufsliste"}},
          {"event.create | time morgen um 10 | title Termin | title_rest beim Zahnarzt",
           {"Termin morgen um 10 beim Zahnarzt"}},
          {"event.create | time morgen um 10 | title Meeting mit Anna", {"Meeting mit Anna morgen um 10 eintragen"}},
          {"event.create | time 24. März 19 Uhr | title Termin Elternabend", {"Termin Elternabend 24. März 19 Uhr"}},
          {"event.create | time am Freitag um 15 Uhr | title Zahnarzttermin", {"Zahnarzttermin am Freitag um 15 Uhr"}},
          {"event.create | time letzten Freitag um 10 | title Termin", {"Termin letzten Freitag um 10"}},
          {"event.create | time am Samstagnachmittag um drei | title Termin | title_rest Kaffee bei Oma",
           {"Termin am Samstagnachmittag um drei Kaffee bei Oma"}},
          {"event.create | time morgen um 8 30 | title Termin | title_rest Zahnarzt",
           {"Termin morgen um 8 30 Zahnarzt"}},
          {"event.create | time am Freitag um 15 Uhr | title Besuch von Anna",
           {"Trag am Freitag um 15 Uhr den Besuch von Anna ein",
            "Trag mir für am Freitag um 15 Uhr Besuch von Anna ein"}},
          {"event.create | time morgen um 8 | title Frühstück mit Max",
           {"Leg mir einen Termin an: morgen um 8 Frühstück mit Max"}},
          {"event.create | time morgen um 10 | title Zahnarzt", {"Zahnarzt morgen um 10"}},
          {"event.create | time Morgen um 10 | title Friseur", {"Morgen um 10 Friseur"}},
          {"event.create | time am Samstag 15 Uhr | title Kindergeburtstag bei Ben",
           {"Kindergeburtstag bei Ben am Samstag 15 Uhr"}},
          {"event.create | time von Montag bis Freitag | title Urlaub",
           {"Urlaub von Montag bis Freitag", "Trag Urlaub von Montag bis Freitag ein"}},
          {"event.create | time vom 3. bis zum 10. August | title Urlaub",
           {"Neuer Termin: Urlaub vom 3. bis zum 10. August"}},
          {"event.cancel | event Termin mit Anna", {"Sag den Termin mit Anna ab", "Den Termin mit Anna absagen"}},
          {"event.cancel | event Zahnarzt am Montag", {"Sag den Zahnarzt am Montag ab"}},
          {"event.move | event Termin mit Anna | time Freitag um 10",
           {"Verschieb den Termin mit Anna auf Freitag um 10"}},
          {"event.move | event Meeting | time 10 Uhr", {"Verschieb das Meeting auf 10 Uhr"}},
          {"event.move | event Zahnarzt | time morgen", {"Verschieb den Zahnarzt auf morgen"}},
          {"event.move | event Grillen | time um eine Stunde", {"Verschieb das Grillen um eine Stunde"}},
          {"event.move | event Meeting | time um zwei Tage", {"Verschieb das Meeting um zwei Tage"}},

          {"G03", {"Verschieb das Meeting auf Freitag und sag Anna Bescheid"}},
          {"G12",
           {"Verschieb das Meeting auf die Einkaufsliste", "Termin bitte", "Jour fixe anlegen", "Trag einen Termin ein",
            "Anna muss auf die Gästeliste", "Schau mal auf die Einkaufsliste"}},
          {"G13", {"Meeting am Montag um 10 absagen", "Termin mit Anna ist abgesagt", "Lösch den Termin mit Anna"}},
      });
}

TEST(GermanFastPath, AgentsAndCalls) {
  // The small words of the rule "callnow" may stand before or after the person and leave no trace
  // in the slots. A place or a device after the name becomes phone, and "Annas Handy" is split the
  // same way, with the person keeping the "s". "Ruf an" and "Ruf mal jemanden an" are still calls,
  // but without a person. Nobody may be called on a wrong reading, so "nicht", "oder" and a time
  // such as "um zehn" each make the sentence fail. In lower case "mama" is still taken as a
  // person, but "anna" is not.
  core::Expect(
      Understood,
      {
          {"agent.delegate | text das Angebot schreiben",
           {"Zededa soll mal das Angebot schreiben", "Lass Zededa mal das Angebot schreiben"}},
          {"agent.delegate | text prüf die Logs.",
           {"Sag Zededa: prüf die Logs.", "Sag mal Zededa: prüf die Logs.", "Aufgabe für Claude Code: prüf die Logs."}},
          {"agent.delegate | text Recherchiere Züge nach Wien", {"Recherchiere Züge nach Wien"}},
          {"call.start | person Mama",
           {"Ruf Mama an", "Ruf bitte mal die Mama gleich an", "Ruf schnell Mama an", "Ruf mal bitte bei Mama an",
            "Ruf Mama nochmal an", "Ruf Mama bitte zurück", "Telefonier mal mit Mama"}},
          {"call.start | person mama", {"ruf mama an"}},
          {"call.start | person meine Schwester", {"Ruf meine Schwester an"}},
          {"call.start | person ihn", {"Ruf ihn an", "Ruf ihn bitte zurück"}},
          {"call.start | person Anna | phone büro", {"Ruf Anna im büro an"}},
          {"call.start | person Anna | phone Handy", {"Ruf Anna auf dem Handy an"}},
          {"call.start | person Anna | phone Festnetz", {"Ruf Anna auf dem Festnetz an"}},
          {"call.start | person Annas | phone Handy", {"Ruf Annas Handy an"}},
          {"call.start", {"Ruf an", "Ruf mal jemanden an"}},
          {"-", {"Ruf Anna nicht an", "Ruf Anna um zehn an", "Ruf Anna oder Ben an", "Ruf meine an", "ruf anna an"}},
      });
}

TEST(GermanFastPath, Messages) {
  // A message that is given word for word is marked verbatim, and its text keeps its closing
  // marks. Reported speech is not: "Sag Anna, dass ich komme" gives the clause "dass" and the text
  // "ich komme", which leaves room to rephrase it. Without a colon or comma the start of the text
  // must show in another way. "Nachricht an Anna ich komme später." is clear enough, but after a
  // name of two words the same text is refused, unless a channel stands between them. "Antworte"
  // and "Schreib zurück" add +reply, and then a message may even go without a person.
  core::Expect(
      Understood,
      {
          {"message.send | person Anna | text ich komme später. | verbatim",
           {"Schreib Anna: ich komme später.", "Schreib Anna, ich komme später.", "Nachricht an Anna ich komme später.",
            "Schick Anna eine Nachricht: ich komme später."}},
          {"message.send | person Anna Berg | text ich komme später | verbatim",
           {"Nachricht an Anna Berg: ich komme später", "Schick eine Nachricht an Anna Berg: ich komme später"}},
          {"message.send | channel WhatsApp | person Anna Berg | text ich komme später | verbatim",
           {"Nachricht an Anna Berg per WhatsApp: ich komme später",
            "Nachricht an Anna Berg per WhatsApp ich komme später", "WhatsApp an Anna Berg, ich komme später",
            "Schreib Anna Berg auf WhatsApp: ich komme später", "Schreib Anna Berg eine WhatsApp: ich komme später"}},
          {"message.send | person Anna | text Essen ist fertig | verbatim", {"Schreib Anna, Essen ist fertig"}},
          {"message.send | person Anna | text das kostet 5 $ | verbatim", {"Schreib Anna: das kostet 5 $"}},
          {"message.send | clause dass | person Anna | text ich komme",
           {"Sag Anna, dass ich komme", "Zededa soll Anna schreiben, dass ich komme",
            "Sag Claude, er soll bitte der Anna schreiben, dass ich komme", "Sag Anna Bescheid, dass ich komme",
            "Gib der Anna bitte Bescheid, dass ich komme"}},
          {"message.send | clause dass | person ihr | text ich komme",
           {"Sag ihr, dass ich komme", "Gib ihr Bescheid, dass ich komme"}},
          {"message.send | person Anna", {"Schreib Anna", "Sag Anna Bescheid"}},
          {"message.send | person Anna | text ja | +reply | verbatim",
           {"Antworte auf die letzte Nachricht von Anna: ja"}},
          {"message.send | channel WhatsApp | clause dass | person Anna | text ich komme",
           {"WhatsApp an Anna dass ich komme", "Schreib Anna über WhatsApp, dass ich komme",
            "Schick Anna eine WhatsApp Nachricht, dass ich komme"}},
          {"message.send | clause sie soll | person Anna | text anrufen", {"Sag der Anna, sie soll anrufen"}},
          {"message.send | channel Mail | person Anna | text wegen Montag", {"Mail an Anna wegen Montag"}},
          {"message.send | person Anna | text ja! | +override_direct | verbatim",
           {"Schreib Anna direkt, ohne Nachfrage: ja!"}},
          {"message.send | person ihr | text bis gleich | +reply | verbatim", {"Antworte ihr bis gleich"}},
          {"message.send | person Anna | text kommst du? | +reply | verbatim", {"Antworte Anna: kommst du?"}},
          {"message.send | text passt | +reply | verbatim", {"Antworte: passt", "Schreib zurück: passt"}},
          {"message.send | person ihm | text bin da | verbatim", {"Schreib ihm: bin da"}},
          {"message.send | clause dass | person ihr | text ich komme", {"Schreib ihr, dass ich komme"}},
          {"message.send | person Familiengruppe | text Sonntag passt | verbatim",
           {"Schreib in die Familiengruppe: Sonntag passt"}},
          {"message.send | ordinal zweite | +reply | verbatim", {"Beantworte die zweite Nachricht"}},
          {"message.send | ordinal zweite | text ja | +reply | verbatim",
           {"Beantworte die zweite Nachricht: ja", "Antworte auf die zweite Nachricht mit ja"}},

          // Whom it is for, and where the text begins, must be plain.
          {"G12",
           {"Antworte Anna, Peter: ja", "Schreib Anna sofort, Peter und Max: ja",
            "Nachricht an Frau Berg ich komme später", "Nachricht an Anna Berg ich komme später"}},
          {"message.send | person Anna, Peter und Max | text Party um 8 | verbatim",
           {"Schreib Anna, Peter und Max: Party um 8", "Nachricht an Anna, Peter und Max: Party um 8"}},
          {"message.send | clause dass | person Anna und Max | text die Party um 8 ist",
           {"Schreib Anna und Max, dass die Party um 8 ist"}},
          {"message.send | clause wann | person Anna | text sie kommt", {"Frag Anna, wann sie kommt"}},
          {"message.send | person Anna | text ich bin da und bringe Brot mit | verbatim",
           {"Schreib Anna, ich bin da und bringe Brot mit"}},
          {"G03", {"Schreib Anna, ich bin da und bring Brot mit", "Schreib Anna: bin da und bringe Brot mit"}},
          {"G12", {"Antworte auf die letzte Mail, dass ich komme"}},
          {"G15", {"Schreib Anna: das macht insgesamt wie viel"}},
          {"G05", {"Schreib Anna, ich schreib das ab"}},
          {"message.send | person Anna | text ich hole dich ab | verbatim", {"Schreib Anna: ich hole dich ab"}},
          {"message.send | person Anna | text ich bringe Brot mit | verbatim",
           {"Schreib Anna: ich bringe Brot mit", "Sag Anna, ich bringe Brot mit"}},
          {"message.send | person Anna | text alles Gute zum Geburtstag | verbatim",
           {"Schreib Anna alles Gute zum Geburtstag"}},
          {"message.send | person ihr | text ja | verbatim", {"Sag ihr ja", "Sag ihr, ja"}},
          {"-", {"Schreib jemandem: hallo", "Sag Anna ja nicht, dass ich komme"}},
      });
}

TEST(GermanFastPath, TasksAndReminders) {
  // Whether a time is given decides the kind of request: "Erinnere mich morgen an den Müll" is a
  // reminder, and without "morgen" the same sentence makes a task for "mich". The title loses "an
  // den" or "daran", and a time loses "für" but keeps "bis", because a deadline is not a day.
  // Numbers after the time belong to the title, so "jeden Tag um 7 zwei Tabletten zu nehmen" is
  // set for 7 and has two tablets in its title. In the refused rows a single word is often enough:
  // "nee", "vielleicht", "nicht", "oder" or "wenn".
  core::Expect(
      Understood,
      {
          {"todo.create | title Milch kaufen",
           {"Aufgabe: Milch kaufen", "To-do Milch kaufen", "to do anlegen: Milch kaufen",
            "Leg eine Aufgabe an: Milch kaufen", "Als Todo notieren: Milch kaufen", "Todo Doppelpunkt Milch kaufen"}},
          {"todo.create | time morgen | title Milch kaufen",
           {"Aufgabe für morgen: Milch kaufen", "Aufgabe: Milch kaufen (morgen)"}},
          {"todo.create | time bis Freitag | title Steuer machen",
           {"Aufgabe bis Freitag: Steuer machen", "Aufgabe: bis Freitag Steuer machen"}},
          {"todo.create | person Mama | title Bericht schreiben",
           {"Aufgabe für Mama: Bericht schreiben", "Aufgabe für Mama Bericht schreiben"}},
          {"todo.create | person mich | title Bericht schreiben", {"Aufgabe fuer mich Bericht schreiben"}},
          {"todo.create | person Anna | title Milch, Brot und Butter kaufen",
           {"Aufgabe für Anna Milch, Brot und Butter kaufen"}},
          {"todo.create | person Anna | time um 8 | title da sein", {"Anna soll um 8 da sein"}},
          {"todo.create | person Anna | time bis morgen | title Müll rausbringen",
           {"Anna soll bis morgen den Müll rausbringen"}},
          {"todo.create | person Anna | title Angebot", {"Delegiere das an Anna: das Angebot"}},
          {"todo.complete | title Milch kaufen", {"Hak die Aufgabe Milch kaufen ab"}},
          {"reminder.create | person mich | time morgen um 8 | title Müll",
           {"Erinnere mich morgen um 8 an den Müll", "Erinner mich an den Müll morgen um 8",
            "Erinnere mich bitte morgen um 8 an den Müll"}},
          {"reminder.create | person mich | time morgen | title Anna anzurufen",
           {"Erinnere mich morgen daran, Anna anzurufen"}},
          {"reminder.create | person mich | time morgen | title Müll", {"Erinnere mich für morgen an den Müll"}},
          {"reminder.create | person mich | time Montagmorgen | title Müll", {"Erinner mich Montagmorgen an den Müll"}},
          {"reminder.create | person mich | time vierzehntägig | title Blumen",
           {"Erinner mich vierzehntägig an die Blumen"}},
          {"reminder.create | person mich | time jede zweite Woche am Montag | title Müll",
           {"Erinner mich jede zweite Woche am Montag an den Müll"}},
          {"reminder.create | person mich | time jede Woche | title Müll", {"Erinner mich jede Woche an den Müll"}},
          {"reminder.create | person mich | time jeden April | title Steuer",
           {"Erinner mich jeden April an die Steuer"}},
          {"reminder.create | person mich | time jeden Tag um 7 | title zwei Tabletten zu nehmen",
           {"Erinner mich jeden Tag um 7 zwei Tabletten zu nehmen"}},
          {"reminder.create | person mich | time in 10 Minuten | title Karten für Freitag",
           {"Erinner mich in 10 Minuten an die Karten für Freitag"}},
          {"reminder.create | person mich | time heute | title Müll", {"Erinner mich heute noch mal an den Müll"}},
          {"todo.create | person mich | title Müll", {"Erinnere mich an den Müll"}},
          {"todo.create | person mich | title alle Fenster zu schließen",
           {"Erinner mich daran, alle Fenster zu schließen"}},
          {"reminder.create | person Anna | time heute Abend | title Müll", {"Erinnere Anna heute Abend an den Müll"}},

          {"G02", {"Aufgabe: Milch, nee, Brot kaufen"}},
          {"G03", {"Erinnere mich an den Müll und ruf Anna an"}},
          {"G04", {"Aufgabe: Milch kaufen?"}},
          {"G05", {"Leg eine Aufgabe Milch kaufen an"}},
          {"G06", {"Erinnere mich vielleicht morgen an den Müll"}},
          {"G07", {"Erinnere mich nicht an den Müll"}},
          {"G08", {"Erinnere mich am Montag oder am Dienstag an den Müll"}},
          {"G09", {"Aufgabe: Brief an den"}},
          {"G12",
           {"Todo bitte", "To-do Liste", "Erinnere mich daran", "Erinnere mich morgen an",
            "Aufgabe für Anna und Peter Bericht schreiben", "Erinnere Anna und Peter an den Müll",
            "Milch muss gekauft werden"}},
          {"-", {"Licht soll angehen"}},
          {"G14", {"Erinnere mich an den Müll, wenn es regnet"}},
          {"todo.create | person Anna | title Berg an den Müll", {"Erinnere Anna Berg an den Müll"}},
      });
}

TEST(GermanFastPath, NotesAndIdeas) {
  // A note is kept as it was spoken, with its article, its closing point and even a "vielleicht",
  // which would stop a reminder. After "dass" the German word order stays too, so the verb remains
  // last in "der Schlüssel bei Anna liegt". A second sentence is part of the note while it only
  // adds words, as in "Und Brot.", and the outcome is then marked +capture. "Und ruf morgen Anna
  // an." is a command of its own and makes the whole sentence fail, as the call would otherwise
  // end up inside the note.
  core::Expect(
      Understood,
      {
          {"note.create | content WLAN-Passwort ist vielleicht 1234.",
           {"Notiz: WLAN-Passwort ist vielleicht 1234.", "Merk dir bitte, dass WLAN-Passwort ist vielleicht 1234."}},
          {"note.create | content Milch kaufen. Und Brot. | +capture", {"Notiz: Milch kaufen. Und Brot."}},
          {"idea.create | content ein Baumhaus", {"Idee: ein Baumhaus", "Ich hab eine Idee, ein Baumhaus"}},
          {"note.create | content die Liste", {"Notiz: die Liste", "Notiz an mich: die Liste"}},
          {"note.create | content der Schlüssel bei Anna liegt",
           {"Notier dir, dass der Schlüssel bei Anna liegt", "Mach eine Notiz, dass der Schlüssel bei Anna liegt"}},
          {"G03", {"Notiz: Milch kaufen. Und ruf morgen Anna an."}},
          {"G12", {"Notiz bitte", "Notier das", "Idee festhalten"}},
      });
}

// What is missing is asked for.
TEST(GermanFastPath, Beginnings) {
  // These outcomes name the request but lack the slot that matters most, be it title, content or
  // text. A vague "was" in "Schreib mal was auf" is not taken for content. "Erinnere mich" stays a
  // reminder although it has no time; it turns into a task only when it says what to remember, as
  // in "Erinnere mich an den Müll". What is known already is kept, so "Schick Anna eine Nachricht"
  // comes with its person.
  core::Expect(
      Understood,
      {
          {"todo.create", {"Neue Aufgabe", "Aufgabe anlegen", "Neues To-do anlegen", "Leg eine Aufgabe an"}},
          {"note.create", {"Neue Notiz", "Nimm eine Notiz auf", "Schreib mal was auf"}},
          {"idea.create", {"Ich hab eine Idee!"}},
          {"reminder.create | person mich", {"Erinnere mich"}},
          {"message.send | person Anna",
           {"Schreib Anna", "Schick Anna eine Nachricht", "Neue Nachricht an Anna", "Nachricht an Anna schicken"}},
      });
}

TEST(GermanFastPath, Devices) {
  // A room named with a preposition gives two slots, the bare room in area and the whole phrase in
  // where, as "Wohnzimmer" and "im Wohnzimmer". A room that is itself the object of the command is
  // the target: "Mach die Küche an" has no area. After "auf" the number is stored without
  // "Prozent", but "Stell das Licht 50 Prozent" keeps the word. Values are handed on as spoken, so
  // 150 passes as a brightness, and whoever acts on it has to mind the range. "auf 30 Prozent"
  // sets a level, while "um 10 Prozent" would be a change and is refused.
  core::Expect(
      Understood,
      {
          {"device.on | area Wohnzimmer | target Licht | where im Wohnzimmer",
           {"Mach bitte das Licht im Wohnzimmer an", "Mach im Wohnzimmer das Licht an", "Licht im Wohnzimmer an"}},
          {"device.on | again wieder | area Flur | target Licht | where im Flur",
           {"Schalte im Flur das Licht wieder an"}},
          {"device.on | target Küche", {"Mach die Küche an"}},
          {"device.on | target Leselampe links", {"Leselampe links an"}},
          {"device.off | target alles", {"alles aus"}},
          {"device.off | area hier | target Licht | where hier", {"Mach das Licht hier aus", "Licht aus hier"}},
          {"query.device_state | area Keller | state aus | target Licht | where im Keller",
           {"Ist im Keller das Licht aus?"}},
          {"device.off | area Wohnzimmer | target Licht", {"Wohnzimmer, Licht aus"}},
          {"light.set | area Bad | brightness 30 | target Licht | where im Bad",
           {"Dimm das Licht im Bad auf 30 Prozent"}},
          {"light.set | brightness halb | target Licht", {"Stell das Licht auf halb"}},
          {"light.set | brightness 18 | target Schlafzimmer", {"Dimm das Schlafzimmer auf 18"}},
          {"light.set | brightness 50 | target Wohnzimmer", {"Stell das Wohnzimmer auf 50 Prozent"}},
          {"light.set | color warmweiß | target Bad", {"Mach das Bad warmweiß"}},
          {"light.set | change heller | target Wohnzimmer", {"Mach das Wohnzimmer heller"}},
          {"light.set | brightness 50 Prozent | target Licht", {"Stell das Licht 50 Prozent"}},
          {"light.set | brightness 150 | target Licht", {"Stell das Licht auf 150"}},
          {"light.set | color 2700 Kelvin | target Lampe", {"Stell die Lampe auf 2700 Kelvin"}},
          {"light.set | color blau | target Lampe", {"Mach die Lampe blau"}},
          {"light.set | change heller | target Licht", {"Mach das Licht heller", "Mach das Licht etwas heller"}},
          {"light.set | change Dimm | target Licht", {"Dimm das Licht", "Dimm mal das Licht"}},
          {"scene.activate | mode Filmmodus", {"Filmmodus", "Starte den Filmmodus", "Filmmodus an"}},
          {"scene.activate | mode Gute Nacht", {"Starte die Szene Gute Nacht"}},
          {"query.device_state | state an | target Licht", {"Ist das Licht an?"}},
          {"query.device_state | area Bad | property warm | where im Bad", {"Wie warm ist es im Bad?"}},
          {"query.device_state | opening Fenster | state offen | target Fenster | which Welche",
           {"Welche Fenster sind noch offen?"}},
          {"query.device_state | opening irgendwas | state offen | target irgendwas", {"Ist irgendwas offen?"}},
          {"query.device_state | area oben | opening ein Fenster | state offen | target ein Fenster | where oben",
           {"Ist oben ein Fenster offen?"}},
          {"query.device_state | opening das Badezimmerfenster | state offen | target das Badezimmerfenster",
           {"Ist das Badezimmerfenster offen?"}},
          {"query.device_state | opening die Haustür | state abgeschlossen | target die Haustür",
           {"Ist die Haustür abgeschlossen?"}},
          {"query.device_state | closable Haus | state zu | target Haus", {"Ist das Haus zu?"}},
          {"-", {"Ist die Apotheke offen?"}},

          // What is to happen later or for a while is no name of a device.
          {"G08",
           {"Schalte die Schlafzimmerlampe um 7 aus", "Mach das Licht morgen aus", "Mach das Licht 10 Minuten an",
            "Mach das Licht am Abend an", "Schalte das Licht sieben Uhr an", "Dimm das Licht um 10 Prozent"}},
          {"-", {"Küche an"}},
      });
}

// A model may understand these; by their wording alone something else would be done.
TEST(GermanFastPath, RatherRefusesThanDoesWrong) {
  // Rows are set in pairs that differ by little, so loosening a pattern for one side can let the
  // other through. "Dimm das Schlafzimmer auf 18" sets a brightness in the Devices test, but
  // "Stell das Schlafzimmer auf 18" could as well mean the heating. "Schreib Anna dass ich warte"
  // is a message, while in "ich um acht komme warte um neun" the same verb takes back what was
  // said. "Nachricht an Anna um acht geht klar" has a text of its own; "Nachricht an Anna am
  // Freitag" only has a time. One outcome may fill several rows, grouped by the reason for it.
  core::Expect(
      Understood,
      {
          {"G12",
           {"Antworte ihr später", "Antworte ihr noch nicht", "Antworte ihr per Mail ja", "Antworte ihr mit einem Herz",
            "Beantworte die erste Nachricht später", "Nachricht an Anna dass ich komme",
            "Schreib Anna sofort, dass ich komme"}},
          {"G02", {"Schreib Anna, dass ich um 8 komme, oder besser um 9", "Schreib Anna, dass ich komme, vergiss es"}},
          {"G03", {"Schreib Anna, dass ich komme, und stell einen Timer auf zehn Minuten"}},
          {"-", {"Setz Milch auf die Einkaufsliste und Öl auf die Autoliste"}},

          {"G07",
           {"Sag den Termin mit Anna nicht ab", "Verschieb den Termin mit Anna nicht auf Freitag",
            "Hak den Müll nicht ab", "Setz Milch nicht auf die Einkaufsliste", "Erinnere mich morgen nicht an den Müll",
            "Erinner mich bitte nicht an den Müll", "Trag morgen um 10 bitte keinen Zahnarzt ein",
            "Aufgabe für Mira bitte nicht anlegen"}},
          {"G08",
           {"Sag den Termin am Montag und am Dienstag ab", "Meeting morgen um 10 auf 11 Uhr",
            "Erinnere mich jeden Tag um 8 und 20 Uhr an die Tabletten"}},

          // A part of the time stands apart from the rest.
          {"G08",
           {"Termin am Freitag Essen mit Anna um 19 Uhr", "Leg einen Termin an: am Freitag Essen mit Anna um 19 Uhr",
            "Termin nächste Woche mit Anna um 10", "Termin am Samstag mit Anna gegen acht",
            "Erinner mich jeden Tag außer Sonntag an die Tabletten", "Erinner mich morgens und abends an die Tabletten",
            "Erinner mich um 8 an das morgige Meeting", "Termin Rosenmontag Party um 11",
            "Erinner mich morgen vor der Arbeit an den Brief", "Erinner mich um 8 20 Euro mitzunehmen",
            "Erinner mich in 1 Stunde 30 an den Kuchen", "Erinner mich in zwei Tagen 5 Stunden an den Kuchen",
            "Aufgabe bis heute Abend Bericht schreiben"}},
          {"G12",
           {"Erinner mich stündlich ans Trinken", "Erinner mich in 30 Sekunden an den Herd",
            "Erinner mich nächsten Monat an die Steuer", "Erinner mich 18 Uhr an Sport",
            "Erinner mich immer um 8 an die Tabletten", "Erinner mich 3 mal am Tag an die Tropfen",
            "Erinner mich zwischen acht und neun an den Anruf", "Erinner mich eine Woche lang jeden Tag an die Tropfen",
            "Termin zwei Tage vor Ostern Großputz", "Erinner mich in der Mittagspause an das Geld"}},

          // When something happens is not when to be told of it.
          {"G12", {"Erinner mich daran dass morgen Müllabfuhr ist", "Erinner mich dass Oma am Sonntag kommt"}},
          {"reminder.create | person mich | time morgen | title Müllabfuhr ist",
           {"Erinner mich morgen daran dass Müllabfuhr ist"}},
          {"reminder.create | person mich | time am Freitag | title ich | title_rest zum Zahnarzt muss",
           {"Erinner mich daran dass ich am Freitag zum Zahnarzt muss"}},
          {"G13", {"Meeting morgen um 10 fällt aus", "Meeting morgen ist erst um 11"}},
          {"G12",
           {"Trag Milch in die Einkaufsliste ein", "Aufgabe Müll rausbringen ist erledigt", "Notiz vorlesen",
            "Erinnere mich eine Stunde vor dem Termin", "Erinnere mich eine Stunde vor dem Termin morgen",
            "Erinnere mich nach dem Essen an die Tabletten", "Erinnere mich zweimal täglich an die Tabletten"}},

          {"G12", {"Setz das auf die Einkaufsliste", "Hake Putzen von meiner Liste Haushalt ab"}},

          {"-",
           {"Stell den Wecker auf 7", "Mach den Wecker an", "Mach alle Lichter außer im Bad aus",
            "Dimm das Licht ein bisschen"}},
          {"G12",
           {"Stell das Schlafzimmer auf 18", "Mach das Bad warm", "Stell die Heizung im Bad auf 22",
            "Mach die Musik auf 50 Prozent", "Dimm die Heizung"}},

          // What is done with a message is no text of one.
          {"G12",
           {"Nachricht an Anna abschicken", "Nachricht an Anna morgen früh schicken",
            "Nachricht an Anna morgen Glückwünsche schicken", "Nachricht an Anna von gestern",
            "Nachricht an Anna ist angekommen", "Nachricht an Anna hab ich schon geschickt",
            "Nachricht an Anna am Freitag", "Nachricht an Anna in zehn Minuten",
            "Nachricht an Anna wenn ich losfahre"}},
          {"message.send | person Anna | text hab dich lieb | verbatim", {"Nachricht an Anna hab dich lieb"}},
          {"message.send | person Anna | text um acht geht klar | verbatim", {"Nachricht an Anna um acht geht klar"}},
          {"message.send | person Anna | text kannst du mir das Foto schicken | verbatim",
           {"Nachricht an Anna kannst du mir das Foto schicken"}},

          // Neither is a list, nor what follows a second thought.
          {"G12", {"Schreib Einkaufsliste: Milch"}},
          {"-", {"Schreib Notiz: Müll rausbringen"}},
          {"message.send | person Anna | text Milch steht auf der Liste | verbatim",
           {"Schreib Anna, Milch steht auf der Liste"}},
          {"G08",
           {"Schreib Anna dass ich um acht komme warte um neun", "Schreib Anna, ich komme um 8 Moment um 9",
            "Schreib Anna dass ich um acht komme warte neun"}},
          {"G03", {"Schreib Anna dass ich komme und spiel Musik", "Termin morgen um 10 mit Max und lade Anna dazu"}},
          {"G02", {"Schreib Anna dass ich komme noch nicht senden"}},
          {"message.send | person Anna | text um 8 Kino, um 11 Bar | verbatim", {"Schreib Anna: um 8 Kino, um 11 Bar"}},
          {"message.send | clause dass | person Anna | text ich warte", {"Schreib Anna dass ich warte"}},
          {"message.send | clause dass | person Anna | text ich mich um Max kümmere und um acht komme",
           {"Schreib Anna dass ich mich um Max kümmere und um acht komme"}},

          // Talk of a note, a task or an appointment makes none.
          {"G12",
           {"Notiz suchen", "Notiz von gestern vorlesen", "Notiz von gestern", "Eine Notiz hab ich verloren",
            "Idee ist doof", "Aufgabe verschieben", "Aufgabe gelöst", "Aufgabe Müll auf morgen verschieben",
            "Aufgabe für Anna ist erledigt", "Aufgabe an Anna abgeben", "Mama muss morgen zum Arzt"}},
          {"G13", {"Meeting war langweilig", "Termin vergessen", "Termin morgen passt", "Termin teilen mit Anna"}},
          {"G04", {"Erinner mich was Anna gesagt hat", "Heute Training?"}},
          {"-",
           {"Zahnarzt am Montag anrufen", "Training morgen fällt aus", "Verleg Yoga morgen", "Zahnarzt gestern um 10",
            "Zahnarzt mit Anna", "Anna hat morgen Training"}},
          {"note.create | content hab den Schlüssel bei Anna", {"Notiz hab den Schlüssel bei Anna"}},
          {"note.create | content morgen ist Müllabfuhr", {"Notiz morgen ist Müllabfuhr"}},
          {"todo.create | title Schlüssel suchen", {"Aufgabe Schlüssel suchen", "Neue Aufgabe: Schlüssel suchen"}},
          {"todo.create | title Reifen wechseln", {"Leg eine Aufgabe an Reifen wechseln"}},
          {"todo.create | person Anna | title Reifen wechseln",
           {"Aufgabe an Anna: Reifen wechseln", "Leg eine Aufgabe für Anna an Reifen wechseln"}},
          {"event.create | title Termin beim Friseur", {"Termin beim Friseur"}},
          {"event.create | time morgen um 10 | title Termin | title_rest Wohnung zeigen",
           {"Termin morgen um 10 Wohnung zeigen"}},

          {"message.send | person ihr | text morgen um 10 passt | +reply | verbatim",
           {"Antworte ihr morgen um 10 passt"}},
          {"todo.complete | title Anna nicht vergessen", {"Hak die Aufgabe Anna nicht vergessen ab"}},
          {"todo.create | person mich | title nach dem Paket zu fragen",
           {"Erinnere mich daran, nach dem Paket zu fragen"}},
          {"todo.create | time bis Freitag | title Bericht | title_rest fertig machen",
           {"Aufgabe Bericht bis Freitag fertig machen"}},
      });
}

TEST(GermanFastPath, LeavesOutCourtesies) {
  // Greetings, "bitte" and thanks are dropped when they stand around a command, and the outcome is
  // the same as for the bare sentence. Behind the colon of a message they are the sender's own
  // words: "ich komme, danke" must reach Anna complete, while the "Bitte" before "schreib" goes.
  core::Expect(
      Understood,
      {{"device.off | target Licht",
        {"Bitte mach das Licht aus", "Mach das Licht aus, bitte.", "Hey kesp, mach das Licht aus",
         "Guten Morgen, mach das Licht aus", "Hallo kesp, bitte mach das Licht aus", "Mach das Licht aus. Danke!"}},
       {"message.send | person Anna | text ich komme, danke | verbatim", {"Bitte schreib Anna: ich komme, danke"}}});
}

// Reads the same file of sentences as the benchmark, so a sentence added there is both timed and
// checked.
TEST(GermanFastPath, KeepsWordsWhole) { fastpath::ExpectWholeSpans(Matcher(), "testdata/sentences_de.txt"); }

TEST(GermanFastPath, Feedback) {
  // These call the function stored in the language directly, without the matcher. What follows the
  // phrase may be anything, as in "Verbesserungsvorschlag: antworte kürzer", and a leading "nein,"
  // is passed over. For "merk dir das" only a point, an exclamation mark and spaces may follow,
  // which the last but one case tries with a space at the very end.
  for (const std::string_view text :
       {"Das war falsch", "nein, das ist leider nicht richtig", "Hast du mich falsch verstanden?",
        "Verbesserungsvorschlag: antworte kürzer", "Feedback: zu langsam", "merk dir das", "merk dir das!",
        "Merk dir das. ", "merk dir das für das nächste Mal"}) {
    EXPECT_TRUE(FastPath().feedback(text)) << text;
  }
  // Each begins like a phrase of feedback and must still fail: the first goes on after "das", the
  // second continues the word "Feedback", and the third has "richtig" without the "nicht" that the
  // pattern asks for.
  for (const std::string_view text : {"merk dir das Passwort", "Feedbackbogen ausfüllen", "das war richtig"}) {
    EXPECT_FALSE(FastPath().feedback(text)) << text;
  }
}

}  // namespace
}  // namespace kesp::lang::de
