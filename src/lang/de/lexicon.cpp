/*
 * Gathers the German words by which the fast path tells apart corrections, questions, commands,
 * times, series and filler. Lexicon() fills one field for each role, partly from lists written
 * here and partly from shared lists in words.h, which Joined appends. JoinedDays adds the
 * compounds of weekday and part of the day, so that they needn't be written out. A word may have
 * several roles and then stands in several fields; "bitte", for one, is a courtesy, a lead and a
 * polite prefix.
 */
#include "lang/de/fast_path_parts.h"
#include "lang/de/words.h"

namespace kesp::lang::de {
namespace {

using fastpath::Joined;
using fastpath::Words;

// "montagabend" of each weekday and part of the day; with the ending "s" they make a series.
std::vector<std::string> JoinedDays(std::string_view ending) {
  // The result grows weekday by weekday, with all parts of one day side by side. Its size follows
  // kWeekdays: seven words for each entry there.
  std::vector<std::string> words;
  // The spelling of each weekday is taken over as it stands in kWeekdays, so a change there
  // reaches the compounds as well as the plain day words.
  for (const std::string_view weekday : kWeekdays) {
    // Compounds exist only for the parts named here. A new part of the day, once added, appears
    // with each weekday in both the single and the series form, but it still needs its own entry
    // in time_words to be known when it stands alone.
    for (const std::string_view daypart : {"früh", "morgen", "vormittag", "mittag", "nachmittag", "abend", "nacht"}) {
      // The weekday is a view and can't grow, so it is copied into a string first. The parts
      // follow without a space or hyphen: "montag", "abend" and "s" give "montagabends", and with
      // an empty ending the word stops at "montagabend".
      words.push_back(std::string(weekday).append(daypart).append(ending));
    }
  }
  return words;
}

}  // namespace

// clang-format off
fastpath::Lexicon Lexicon() {
  // Single days such as "montagabend" go into day_words alone, since they name one date and must
  // not start a series. Both lists are static: they are built on the first call, which the
  // language makes safe across threads, and their strings stay in place until the program ends, so
  // views of them would outlast the call. The lexicon around them is put together anew on each
  // call.
  static const std::vector<std::string> kDays = JoinedDays("");
  // The series forms go into day_words and into recurrence. "Montagabends" therefore names a day
  // and at the same time says that it repeats, just as the weekday adverbs do, which stand in the
  // same two fields. Leaving them out of recurrence would make such a task look like a single
  // date.
  static const std::vector<std::string> kSeries = JoinedDays("s");
  // The fields must keep the order in which the struct declares them, or the designated
  // initializers don't compile. Shared lists reach further than one field: a word added to kFate
  // turns up in cancelled, text_leads and fate, and one added to kHandling in handling and
  // no_content. Entries are in lowercase, nouns included, and forms are written out one by one, so
  // a new verb with particles needs both "sag" and "sage". The numbers run from "eins" to
  // "vierundzwanzig". Some phrases carry their comma, such as ", besser", which sets them apart
  // from the bare word.
  return {
      .corrections = Joined(Words(), kCorrections),
      .correction_phrases = Joined(Words{"also doch", "doch nicht", "doch lieber", ", besser", "warte mal",
                                         "nicht für", "stopp"}, kCorrectionPhrases),
      .hedges = {"vielleicht", "eventuell", "evtl", "möglicherweise", "wahrscheinlich", "könnte", "könnten",
                 "irgendwie", "glaube"},
      .hedge_phrases = {"oder so", "mal sehen", "weiß nicht"},
      .negations = {"kein", "keine", "keinen", "keinem", "nicht", "nichts", "nie", "niemals"},
      .courtesies = {"bitte", "mal", "doch"},
      .question_words = {"was", "wann", "wo", "wer", "wen", "wem", "wie", "welche", "welcher", "welches", "welchen",
                         "warum", "wieso", "weshalb", "wozu", "woran"},
      .question_verbs = {"hab", "habe", "hast", "hat", "haben", "bin", "bist", "ist", "sind", "gibt", "kannst", "kann",
                         "muss", "musst", "soll", "sollte", "steht", "stehen", "läuft"},
      .imperatives = Joined(Words{"kauf", "kaufe", "bestell", "bestelle", "notier", "notiere", "prüf", "prüfe", "buch",
                                  "buche", "plan", "plane", "erstell", "erstelle", "check", "checke", "meld", "melde",
                                  "zahl", "zahle", "überweis", "überweise", "hol", "hole", "bring", "bringe", "weck",
                                  "wecke", "lad", "lade", "start", "starte", "öffne", "schließ", "schließe", "zeig",
                                  "zeige", "lies", "such", "suche"}, kServiceVerbs, kCommandVerbs),
      .intent_words = {"todo", "todos", "aufgabe", "termin", "meeting", "idee", "notiz", "erinnerung", "nachricht",
                       "erinner", "erinnere"},
      .conjunctions = {"und", "dann", "außerdem", "danach"},
      .either = "oder",
      .own_doing = {"ich", "e"},
      .pause = "warte",
      .conditions = {"wenn", "sobald", "falls", "sofern"},
      .calculations = {"wie viel", "wie viele", "rechne", "ausrechnen", "insgesamt wie", "rechne aus"},
      .delete_verbs = {"lösch", "lösche", "löschen", "entfern", "entferne", "streich", "streiche", "storniere",
                       "stornier"},
      .cancelled = Joined(Words{"absagen", "streichen", "stornieren", "verschieben", "verlegen",
                                "abgesagt", "gestrichen", "storniert", "verschoben", "verlegt", "gelöscht",
                                "ausfallen", "ausgefallen", "fällt", "entfällt", "canceln", "gecancelt", "vorverlegen",
                                "ändern", "umbenennen", "annehmen", "zusagen", "bestätigen", "ablehnen", "anzeigen",
                                "suchen", "vereinbaren", "ausmachen", "beginnt", "startet", "läuft", "geht", "dauert",
                                "passt", "klappt", "bestätigt", "hat", "wird", "vergessen", "verpasst", "verschwitzt",
                                "verloren", "gefunden", "verworfen", "erledigt", "vorbei", "statt"}, kFate),
      .event_words = {"termin", "meeting", "besprechung", "call", "telko", "jour", "fixe"},
      .being = {"werden", "leider"},
      .day_words = Joined(Words{"heute", "morgen", "übermorgen", "gestern"}, kWeekdays, kWeekdayAdverbs, kDays,
                          kSeries),
      .clock_words = {"um", "halb", "viertel", "dreiviertel"},
      .time_words = {"sofort", "gleich", "nachher", "später", "nach",
                     "vormittag", "mittag", "nachmittag", "abend", "mitternacht",
                     "früh", "morgens", "vormittags", "mittags", "nachmittags", "abends", "nachts",
                     "sekunde", "sekunden", "minute", "minuten", "stunde", "stunden"},
      .numbers = {"eins", "zwei", "drei", "vier", "fünf", "sechs", "sieben", "acht", "neun", "zehn", "elf", "zwölf",
                  "dreizehn", "vierzehn", "fünfzehn", "sechzehn", "siebzehn", "achtzehn", "neunzehn", "zwanzig",
                  "einundzwanzig", "zweiundzwanzig", "dreiundzwanzig", "vierundzwanzig"},
      .hour_words = {"uhr"},
      .up_to = {"bis"},
      .dangling_ends = {"am", "um", "bis", "für", "mit", "zum", "zur", "in", "im", "vom", "beim", "der", "die", "das", "den",
                        "dem", "ein", "eine", "einen", "und", "oder", "dass", "ob", "von", "nach", "wegen", "über"},
      .verb_ends = {"mit"},
      .particles = {
          {"sag", {"ab", "zu"}},
          {"sage", {"ab", "zu"}},
          {"schreib", {"ab", "auf"}},
          {"schreibe", {"ab", "auf"}},
          {"ruf", {"an", "zurück"}},
          {"rufe", {"an", "zurück"}},
          {"mach", {"aus", "zu", "an", "auf"}},
          {"mache", {"aus", "zu", "an", "auf"}},
          {"schalt", {"aus", "an", "ein"}},
          {"schalte", {"aus", "an", "ein"}},
          {"leg", {"ab", "auf", "an"}},
          {"lege", {"ab", "auf", "an"}},
          {"trag", {"aus", "ein"}},
          {"trage", {"aus", "ein"}},
          {"frag", {"nach"}},
          {"frage", {"nach"}},
      },
      .recurrence = Joined(Words{"täglich", "wöchentlich", "monatlich", "jährlich", "stündlich", "werktags", "jeden",
                                 "jede", "jedes", "alle", "immer", "vierzehntägig", "vierzehntäglich",
                                 "14-tägig"}, kWeekdayAdverbs, kSeries),
      .max_words = 40,

      .text_leads = Joined(Words{"dass", "ob", "nicht", "bitte", "per", "auf", "über", "von", "vom", "wegen", "einem",
                                 "einer", "und", "oder", "mit", "ohne", "weil", "damit", "bevor", "nachdem", "sowie",
                                 "erstellen", "formulieren", "aufsetzen", "entwerfen", "beantworten", "übersetzen",
                                 "stoppen"}, kFate),
      .handling = Joined(Words{"schreiben", "schicken", "abschicken", "rausschicken", "verschicken", "losschicken",
                               "senden", "absenden", "versenden", "verfassen", "diktieren", "aufnehmen", "abbrechen",
                               "denken"}, kHandling),
      .fate = Joined(Words{"sind", "waren", "wird", "geht", "läuft", "kommt", "dauert", "klappt", "klingt", "gefällt",
                           "macht", "verschoben"}, kFate),
      .finished = {"erledigt", "abgehakt", "abhaken", "fertig", "gelöst", "geschafft", "gemacht"},
      .open_times = {"gleich", "vor", "vorher", "davor", "danach", "bevor", "nachdem",
                     "sekunde", "sekunden", "minute", "minuten", "stunde", "stunden", "woche", "wochen", "monat",
                     "monate", "monaten", "tagen", "stündlich", "zweimal", "dreimal", "tage", "lang", "zwischen"},
      .no_item = {"ich", "du", "er", "sie", "es", "wir", "ihr", "man", "das", "alles", "möchte", "möchten", "will",
                  "wollen", "gehört", "kommt", "kommen", "geht", "schau", "schaue", "guck", "kuck", "sieh", "geh",
                  "gehe", "blick"},

      .title_leading = {"das", "die", "den", "dem", "der", "einen", "ein", "eine", "mir", "uns"},
      .reminder_leading = {"an", "ans", "daran", "dass", "bitte", "mal", "doch", "noch", "nochmal", "wieder",
                           "so", "dran"},
      .clause_lead = "dass",
      .speakers = {"ich", "wir"},
      .no_content = Joined(Words{"anlegen", "notieren", "aufschreiben", "eintragen", "erstellen", "festhalten",
                                 "merken", "speichern", "bitte", "mal", "das", "es", "was", "alles", "liste"}, kHandling),

      .noun_days = {"heutige", "heutigen", "heutiger", "morgige", "morgigen", "morgiger", "nikolaus", "rosenmontag",
                    "gründonnerstag", "fronleichnam", "muttertag", "valentinstag"},
      .time_leads = {"für", "zu", "und zwar", "bitte"},
      .time_fillers = {"am", "im", "in", "noch", "so", "denn", "eigentlich", "alles", "für", "vor", "jetzt", "gleich"},
      .hour_lead = "um",

      .polite_prefixes = {"bitte", "hey kesp", "hallo kesp", "ok kesp", "okay kesp", "kesp"},
      .trailing_fillers = {", bitte", "danke", "danke schön"},  // not "bitte" alone: "Wie bitte?"
      .greetings = {"hallo", "hey", "hi", "moin", "servus", "guten morgen", "guten tag", "guten abend",
                    "gute nacht"},
  };
}
// clang-format on

}  // namespace kesp::lang::de
