/*
 * Lays down the German sentences that the fast path recognises, in groups by what is asked, along
 * with objections that turn down a sentence that fits a pattern but means something else.
 * Templates() joins the groups, and their order matters: a narrow template has to stand before a
 * wider one that would take the same words. An objection reads the captures and the tokens around
 * them, then answers nullopt to let the match stand or a Refusal to stop it. The German objections
 * make their own tests and otherwise leave the verdict to those in fastpath.
 */
#include <algorithm>

#include "fastpath/objections.h"
#include "lang/de/fast_path_parts.h"

namespace kesp::lang::de {
namespace {

// "…, dass ich komme" is no text as it stands.
std::optional<fastpath::Refusal> ReportedSpeech(const fastpath::Taken& taken) {
  // Find gives null when the pattern that matched has no such slot, as with the replies that name
  // only an ordinal.
  const fastpath::Capture* text = taken.Find("text");
  // After a colon the words are meant literally, so "Sag Ben sofort: ob das klappt" may stand. The
  // index -1 reaches the token in front of the capture, so this may serve only patterns in which
  // some word precedes {text}.
  if (text == nullptr || text->run.data()[-1].IsColon()) return std::nullopt;
  const std::string_view first = text->run.front().norm;
  // Only the first word decides: "Sag Ben sofort, dass ich komme" leaves "dass ich komme" as the
  // text and is refused, while a "dass" further on does no harm.
  if (first != "dass" && first != "ob") return std::nullopt;
  return fastpath::Refusal{"G12", "reported speech in place of a text"};
}

// The override patterns have no {clause} slot to take a "dass" or "ob" away, so it would end up at
// the head of the text. That is why reported speech is looked for here, before the recipient is
// judged.
std::optional<fastpath::Refusal> UnclearOverride(const fastpath::Taken& taken) {
  auto refusal = ReportedSpeech(taken);
  return refusal ? refusal : fastpath::UnclearRecipient(taken);
}

// "Eine Notiz [hab ich verloren]", and not "[hab dich lieb]"
bool TellsOfMyDoing(fastpath::Tokens run) {
  // The size is tested first, as run[1] is read next. "hab dich lieb" fails at its second word,
  // which is "dich" and not "ich".
  return run.size() > 1 && (run[0].norm == "hab" || run[0].norm == "habe") && run[1].norm == "ich";
}

// "… auf die Einkaufsliste", and not "… steht auf der Einkaufsliste"
bool EndsInList(fastpath::Tokens run) {
  const std::string_view last = run.back().norm;
  // The three last words are read below, so a shorter run must leave here. "zettel" lets
  // "Einkaufszettel" count as a list.
  if (run.size() < 3 || (!last.ends_with("liste") && !last.ends_with("zettel"))) return false;
  // Exactly one word may stand between "auf" and the list. In "Eier und Brot auf die Liste" the
  // run has six words, run[3] is "auf" and run[4] is "die", so it holds; with "der" in that place
  // something is already on the list.
  return run[run.size() - 3].norm == "auf" && run[run.size() - 2].norm != "der";
}

// "Schreib Milch, Eier und Brot auf die Liste" is for nobody called Milch.
std::optional<fastpath::Refusal> UnclearMessage(const fastpath::Taken& taken) {
  // Used without a test for null, so each pattern of message.verbatim has to capture {text}, and
  // has to put at least one token before it for the look back in the next line.
  const fastpath::Tokens text = taken.Find("text")->run;
  const fastpath::Token& before = text.data()[-1];
  // In the example above, "Milch" passes as a person because of its capital letter, and the comma
  // makes the rest look like a message: "Eier und Brot auf die Liste". Its ending gives it away.
  // After a colon the same words are left alone.
  if (before.punctuation && !before.IsColon() && EndsInList(text)) return fastpath::Refusal{"G12", "goes on a list"};
  // "Nachricht an Ben hab ich geschrieben" would otherwise send "hab ich geschrieben" to Ben. Any
  // punctuation before the text rules this reading out.
  if (!before.punctuation && TellsOfMyDoing(text)) return fastpath::Refusal{"G12", "tells of a message that there is"};
  return fastpath::UnclearRecipient(taken);
}

// Guards note.create, whose patterns all capture {content}; a new pattern there must do the same,
// as the capture is used without a test for null.
std::optional<fastpath::Refusal> OldNote(const fastpath::Taken& taken) {
  const fastpath::Tokens note = taken.Find("content")->run;
  // "…, notiere das" has its content at the very start, where no token stands before it. The
  // addresses are compared to find this out.
  const bool opens = note.data() == taken.tokens.data();
  // The order of the tests matters: opens must come before the look at index -1. "Notiz: hab ich
  // verloren" has a colon and is left to the shared check, while "Notiz hab ich verloren" is
  // refused below.
  if (opens || note.data()[-1].IsColon() || !TellsOfMyDoing(note)) return fastpath::OldNote(taken);
  return fastpath::Refusal{"G12", "tells of a note that there is"};
}

// "Mama muss morgen zum Arzt" is no task of hers: it ends in no verb.
std::optional<fastpath::Refusal> NoTask(const fastpath::Taken& taken) {
  const fastpath::Tokens task = taken.Find("tt")->run;
  const fastpath::Token& last = task.back();
  // Words for days and times can be capitalized and stand last without being a place, so they must
  // not count as the noun that ends the sentence.
  const bool in_time = last.word.In(fastpath::List::kDayWords) || last.word.In(fastpath::List::kTimeWords) ||
                       last.word.In(fastpath::List::kHourWords);
  // "Ben muss Milch kaufen" ends in "kaufen", in lower case, and goes on to the shared check.
  // "Mama muss morgen zum Arzt" ends in "Arzt", which is capitalized and no time, so it is
  // refused.
  if (!last.capitalized || in_time) return fastpath::NoTask(taken);
  return fastpath::Refusal{"G12", "tells where somebody must go"};
}

// "Antworte auf die zweite Mail …" means no message.
std::optional<fastpath::Refusal> ReplyToOther(const fastpath::Taken& taken) {
  // Three tests in turn, and the first refusal wins: the shared one for the text, then reported
  // speech, then the noun behind the ordinal.
  if (auto refusal = fastpath::UnclearText(taken)) return refusal;
  if (auto refusal = ReportedSpeech(taken)) return refusal;
  const fastpath::Capture* text = taken.Find("text");
  // The addresses are equal only if the text starts right behind the ordinal, with no "Nachricht",
  // colon or "mit" between them. The patterns without {text} leave by the first half. {ordinal} is
  // in all patterns of this template, so it is read without a test.
  if (text == nullptr || &text->run.data()[-1] != &taken.Find("ordinal")->run.back()) return std::nullopt;
  // A noun there says what the ordinal counts: in "Antworte auf die zweite Mail mit ja" the text
  // would begin with "Mail". A word in lower case, as in "die zweite ja gerne", can be the answer
  // itself.
  if (!text->run.front().capitalized) return std::nullopt;
  return fastpath::Refusal{"G12", "reply to something else " + fastpath::Quote(text->run.front().raw)};
}

// "Trag Milch in die Einkaufsliste ein" makes no appointment.
std::optional<fastpath::Refusal> UnclearEvent(const fastpath::Taken& taken) {
  // The two endings cover compounds such as "Einkaufsliste" and "Tagebuch", while "kalender" must
  // be the whole word.
  const auto is_place = [](const fastpath::Token& token) {
    return token.norm.ends_with("liste") || token.norm.ends_with("buch") || token.norm == "kalender";
  };
  // "(trag|trage) {tt} ein" would take "Milch in die Einkaufsliste" as its title. An entry "in den
  // Kalender" has patterns of its own that keep those words outside {tt}. All patterns with this
  // objection capture {tt}, which is needed here.
  if (std::ranges::none_of(taken.Find("tt")->run, is_place)) return fastpath::NoNewEvent(taken);
  return fastpath::Refusal{"G12", "a list or a calendar is no part of the title"};
}

std::optional<fastpath::Refusal> TaskOfList(const fastpath::Taken& taken) {
  return fastpath::TaskOfList(taken, {"von", "vom", "auf"}, "liste");
}

// Short commands that steer the conversation itself: stop, cancel, repeat, help, undo, go on and
// pick one of several. In the patterns, square brackets hold what may be left out, round ones hold
// alternatives, angle brackets name a class of words and braces name a slot. "ok, vergiss es
// wieder" thus fits the second pattern of sys.cancel with both of its optional parts filled.
std::vector<fastpath::Template> SystemTemplates() {
  // "die nächste" belongs to sys.next and not to sys.select, because kOrdinal has "erste" to
  // "fünfte", "letzte" and "vorletzte" but no "nächste". Adding it there would make both templates
  // fit. In sys.select the noun after {ordinal} may be missing, so "die zweite" is enough, and the
  // other way to pick is by a name: "der mit Ben".
  return {
      {.id = "sys.stop",
       .patterns =
           {
               "[(danke|ok|okay|ja|jaja)] [,] (stopp|stop|halt|ruhe|aufhören|still|aus) [(jetzt|danke)] [<please>]",
               "(hör|hoer) auf [<please>]",
               "sei [(jetzt|mal)] (still|ruhig|leise)",
               "halt (die klappe|den mund)",
           }},
      {.id = "sys.cancel",
       .patterns =
           {
               "[(ach|ok|okay|nein)] [,] (abbrechen|abbruch|egal) [<please>]",
               "[(ach|ok|okay)] [,] vergiss (es|das) [(wieder|einfach)]",
               "[(ach|ok|okay)] [,] (lass|lassen) (es|das) [(gut sein|sein)]",
               "schon gut",
           }},
      {.id = "sys.repeat",
       .patterns =
           {
               "was hast du [(gerade|eben)] gesagt",
               "(wie bitte|was|wie|hä|wie war das)",
               "(lies|sag) [(das|es|sie|ihn)] [mir] [bitte] (nochmal|noch mal|noch einmal) [vor] [<please>]",
               "(nochmal|noch mal|noch einmal) [<please>]",
               "(wiederhol|wiederhole) [(das|es)] [(nochmal|noch mal|bitte)]",
               "kannst du das [(nochmal|noch mal)] wiederholen",
               // The answer is what was told of the message last.
               "hast du (es|das|sie|die nachricht|die mail) [schon] (abgeschickt|verschickt|geschickt|gesendet)",
               "ist (es|sie|die nachricht|die mail) [schon] (raus|rausgegangen|weg|verschickt)",
               "an wen (geht|ging) (es|das|sie|die nachricht|die mail)",
           }},
      {.id = "sys.help",
       .patterns =
           {
               "hilfe",
               "was kannst du [(alles|so)] [(machen|tun)]",
               "was kann ich [(dich|alles)] (fragen|sagen)",
               "wie funktionierst du",
           }},
      {.id = "sys.undo",
       .patterns =
           {
               "rückgängig [<please>]",
               "[(ach|oh|ups)] [nein] [,] doch nicht",
               "[bitte] mach (das|es) [(bitte|wieder|bitte wieder)] rückgängig [<please>]",
               "[bitte] nimm (das|es) [(bitte|wieder|bitte wieder)] zurück [<please>]",
               "(kannst|könntest) du das [bitte] [wieder] (rückgängig machen|zurücknehmen)",
           }},
      {.id = "sys.next",
       .patterns =
           {
               "[und] (weiter|mehr|nächster|nächste) [<please>]",
               "(zeig|lies) [mir] mehr",
               "(der|die|das) (nächste|nächsten)",
           }},
      {.id = "sys.select",
       .patterns =
           {
               "[(nimm|nehm)] [(der|die|das|den)] {ordinal} [(eintrag|termin|punkt|aufgabe|todo|eins)]",
               "(der|die|das|den) mit [(dem|der)] {name}",
           }},
  };
}

std::vector<fastpath::Template> QueryTemplates() {
  // {time} is checked only by BeginsWithWord, so it accepts far more than times, and the fixed
  // words around it have to carry the meaning. query.event_search has three grades of event:
  // {event} wants an event word such as "Zahnarzttermin", _occasion also knows "Friseur" by
  // itself, and _eventref accepts names with links and dates. "Wann hab ich Zahnarzt" needs the
  // last: no event word, but one capitalized name.
  return {
      {.id = "query.list",
       .patterns =
           {
               "was steht [<aside>] [<aside>] auf (der|meiner|die|unserer) {list}",
               "(lies|zeig|sag|nenn) [<aside>] [<aside>] [<aside>] (die|meine|unsere) {list} [vor] [<please>]",
           }},
      {.id = "query.todos",
       .patterns =
           {
               "was (hat|haben) {person} [(gerade|noch|aktuell|so)] offen",
               "was (hab|habe) {person=ich} [(gerade|noch|aktuell|so)] offen",
               "was sind meine [(offenen|nächsten)] (todos|aufgaben)",
               "lies [mir] [<please>] (die|meine) [(offenen|nächsten)] (todos|to-dos|aufgaben) vor",
               "(welche|was für) (todos|aufgaben) (hab|habe) {person=ich} [(gerade|noch|aktuell|so)] [offen]",
               "was (hab|habe) {person=ich} [noch] [alles] zu (machen|tun|erledigen)",
               "was muss {person=ich} [heute] noch [alles] (machen|tun|erledigen)",
               "was ist noch (offen|zu tun)",
               "(hab|habe) {person=ich} noch (was|etwas) zu tun",
               "(hab|habe) {person=ich} (ein|eine|einen|noch ein) <todo> (für|zu|wegen|zum) {topic}",
           }},
      {.id = "agent.status",
       .patterns =
           {
               "wie weit ist <agent> [(mit|bei)] [(dem|der|den|meiner|meinem)] {topic}",
               "wie weit ist <agent> [(gerade|schon|jetzt)]",
               "was macht <agent> [(gerade|eigentlich|jetzt)]",
               "ist <agent> [schon] fertig [(mit|bei)] [(dem|der|den)] {topic}",
               "ist <agent> [schon] fertig",
               "[was] (gibt es|gibt's|gibts) [(was|etwas)] neues von <agent>",
               "was (hat|sagt) <agent> [(zu|wegen)] [(dem|der|den)] {topic}",
           }},
      {.id = "query.calendar.customer",
       .patterns =
           {
               "(was für|welche) kundentermine (stehen|hab ich|habe ich) {time} [an]",
               "(hab|habe) ich {time} kundentermine",
           }},
      {.id = "query.calendar.next",
       .patterns =
           {
               "was sind [(meine|die)] nächsten termine",
               "[(was|wann) ist] [(mein|der)] nächster termin",
               "[(meine|die)] nächsten termine",
           }},
      {.id = "query.calendar",
       .patterns =
           {
               "was (hab|habe) ich {time} [(vor|an|für termine|im kalender)]",
               "welche termine (hab|habe) ich {time}",
               "welche termine stehen {time} an",
               "was sind meine (kalendereinträge|termine|einträge) [für] {time}",
               "was haben wir {time} (vor|geplant|im kalender)",
               "was (mache ich|mach ich|machen wir) {time}",
               "was ist {time} [noch] geplant",
               "welche termine haben wir {time}",
               "haben wir {time} [(noch|schon)] (termine|was vor|etwas vor)",
               "was steht [{time}] (im|in meinem) kalender [an]",
               "lies [mir] [<please>] (die|meine) termine [(für|von)] [{time}] vor",
               "(zeig|zeige|sag|sage|nenn|nenne) mir [<please>] (die|meine|unsere) termine [(für|von)] [{time}]",
               "wie sieht [es] {time} aus",
               "wie sieht mein tag aus",
               "gibt es {time} [(noch|schon)] termine",
               "was steht [{time}] an",
               "steht {time} [noch] (was|etwas) an",
               "(hab|habe) ich {time} [(noch|schon)] (termine|einen termin|was|etwas) [vor]",
               "[(meine|die)] termine {time}",
           }},
      {.id = "query.free_time",
       .patterns =
           {
               "(bin ich|sind wir) {time} [noch] frei",
               "(hab|habe|haben) (ich|wir) {time} [noch] zeit",
               "ist {time} noch frei",
           }},
      {.id = "query.event_search",
       .patterns =
           {
               "wann (ist|sind) [(der|die|das|mein|meine|meinen|unser|unsere)] {event}",
               "wann (ist|sind) [(der|die|das|mein|meine|unser|unsere)] "
               "{event=[(nächste|nächster|nächstes)] {_occasion}}",
               "wann (muss|müssen) (ich|wir) [(wieder|das nächste mal)] (zum|zur|in die|ins) {event={_occasion}}",
               "(um wie viel uhr|um wieviel uhr) (ist|beginnt) (der|die|das|mein|meine|unser|unsere) "
               "{event={_occasion}}",
               "(hab|habe|haben) (ich|wir) {time} (einen|eine|ein) {event={_occasion}}",
               "wann (hab|habe) ich [(den|die|das|meinen|meine|mein)] {event={_eventref}} [(termin|dran)]",
               "wann (muss ich|müssen wir) zum {event=(arzt|friseur|tierarzt|zahnarzt)}",
           }},
  };
}

// Small words that stand behind a verb and belong to nothing: "schreib mir bitte noch Milch auf die Liste".
const std::string kAsides = "[<aside>] [<aside>] [<aside>] ";

// Puts things on lists and cancels or moves events. The patterns are glued together from pieces,
// so a round bracket opened in one string may be closed in another; count them over the whole sum
// when changing one. kAsides adds up to three small words wherever it stands and ends in a space,
// so the next piece needs none in front. It is a std::string built at program start, so this must
// not be called while other files still set up their globals.
std::vector<fastpath::Template> ListAndEventTemplates() {
  // event.move.by has to come before event.move. "Verschieb den Termin um eine Stunde" fits both,
  // but the second would read "um" as the lead-in and "eine Stunde" as the new time. The first
  // hands "um eine Stunde" as a whole to _later, whose check finds "um" in front and the unit at
  // the end. In event.cancel the article is required, so "sag Ben ab" is not read as the name of
  // an event.
  return {
      {.id = "list.add",
       .patterns =
           {
               "(setz|setze|schreib|schreibe|pack|packe|tu|tue) " + kAsides + "({item} " + kAsides +
                   "auf (die|meine|der|unsere|den|meinen|unseren)|{items} " + kAsides +
                   "auf (die|meine|unsere|den|meinen|unseren)) {list} [<please>]",
               "(setz|setze|schreib|schreibe|pack|packe|tu|tue) " + kAsides +
                   "auf (die|meine|unsere|den|meinen|unseren) {list} " + kAsides + "({item}|{items})",
               "(füg|füge) " + kAsides + "({item}|{items}) " + kAsides +
                   "(zu der|zu meiner|zu unserer|zur|der|meiner|unserer) {list} hinzu",
           }},
      {.id = "event.cancel",
       .patterns =
           {
               "(sag|sage) (den|das|die|meinen|mein|unseren|unser) {event} ab",
               "(sag|sage) (den|das|die|meinen|mein|unseren|unser) {event={_eventref}} ab",
               "(den|das|die|mein|meinen) {event} absagen",
           }},
      {.id = "event.move.by",
       .patterns = {"(verschieb|verschiebe|verleg|verlege|leg|lege) (den|das|die|mein|meinen|unser|unseren) "
                    "{event={_eventref}} {time={_later}}"}},
      {.id = "event.move",
       .patterns =
           {
               "(verschieb|verschiebe|leg|lege) (den|das|die|mein|meinen) {event} (auf|nach|um) {time} [(vor|um)]",
               "(verschieb|verschiebe) (den|das|die|mein|meinen) {event={_eventref}} (auf|nach) {time}",
           }},
  };
}

// Work handed to the agent or the coder, and phone calls. These stand before the plain messages,
// because "sag" and "frag" open both kinds, and a message pattern might take the agent for one
// more person to write to.
std::vector<fastpath::Template> AgentAndCallTemplates() {
  // message.clause leads, or "<agent> soll {text}" would take "Ben sagen, dass …" as a job. Its id
  // appears again among the messages, so one id may have templates at several places in the order.
  // Where no agent is named, as with "recherchier", the verb is kept inside {text}, since it says
  // what to do. In call.start the pattern with "handy" directly behind the name comes first:
  // "Mamas Handy" has two capital letters and would pass as a person.
  return {
      // What others are told is a message, whoever is to write it.
      {.id = "message.clause",
       .patterns =
           {
               "(<agent>|<coder>) soll [mal] [<please>] [<article>] {person} [<via>] (schreiben|sagen|ausrichten) [,] "
               "{clause=dass} {text}",
               "(sag|sage|bitte) [mal] (<agent>|<coder>) [,] (er|sie|es) soll [mal] [<please>] [<article>] {person} "
               "[<via>] (schreiben|sagen|ausrichten) [,] {clause=dass} {text}",
           }},
      {.id = "agent.delegate",
       .patterns =
           {
               "(frag|frage|sag|sage|bitte) [mal] <agent> [,] [:] {text}",
               "[an] <agent> (:|,) {text}",
               "<agent> soll [mal] {text}",
               "(lass|lasse) <agent> [mal] {text}",
               "gib <agent> (die aufgabe|den auftrag) [(:|,)] {text}",
               "(übergib|uebergib|gib) [das] [mal] an <agent> [:] [,] {text}",
               "<coder> (:|,) {text}",
               "[eine] (aufgabe|todo) (für|an) <coder> [:] [,] {text}",
               "<coder> soll [mal] {text}",
               "{text=(recherchier|recherchiere) {_}}",
               "{text=(schreib|schreibe|erstell|erstelle) [mir] (ein|einen|das|den) (angebot|konzept|entwurf) {_}}",
           }},
      {.id = "call.start",
       .patterns =
           {
               "<callverb> {person} {phone=(handy|mobiltelefon)} an",  // "Mamas Handy"
               "<callverb> {person} [<callnow>] [<callnow>] (an|zurück)",
               "<callverb> {person} [<callnow>] (auf|unter) (dem|der|seinem|seiner|ihrem|ihrer|sein|ihr) "
               "{phone=(handy|mobiltelefon|festnetz|arbeit|handynummer|mobilnummer)} an",
               "<callverb> {person} {phone=(mobil|privat|geschäftlich|dienstlich|daheim|zuhause|zu hause)} an",
               "<callverb> {person} (im|ins) {phone=büro} an",
               "<callverb> {person} auf {phone=arbeit} an",
               "<callverb> [jemanden] an",
               "<callverb> {person=(ihn|sie)} [<callnow>] [<callnow>] (an|zurück)",
               "(telefonier|telefoniere) [<callnow>] mit {person}",
               "ich (möchte|will|würde gern|würde gerne) [<callnow>] mit [<article>] {person} telefonieren",
               "(verbind|verbinde) mich [<callnow>] mit [<article>] {person}",
               "(ruf|rufe) [<callnow>] zurück",
           }},
  };
}

// Messages, from a bare recipient up to a full text. message.open has no {text} slot and so covers
// sentences that say whom to write to but not what. Pronouns are spelled out as {person=(ihm|ihr)}
// or {person=(ihn|sie)}, because kNotName bars them from a bare {person}. {person={_group}} and
// {person={_chat}} do the same for chats, with checks that know "Familiengruppe".
std::vector<fastpath::Template> MessageTemplates() {
  // message.clause must stay before message.verbatim. "Sag Ben, dass ich komme" fits both: the
  // first splits off "dass" and keeps "ich komme" as the text, the second would keep "dass ich
  // komme". The last verbatim pattern has no mark between name and text, so "ich" or "wir" with a
  // listed verb shows where the text begins: "Sag Ben ich komme später" gives "Ben" and "ich komme
  // später". {person} cannot run on into it, as neither pronoun is a name.
  return {
      {.id = "message.open",
       .patterns =
           {
               "(schreib|schreibe) [mal] [<please>] {person}",
               "(schreib|schreibe) [mal] [<please>] {person=(ihm|ihr)} [(lieber|besser|doch|bitte)]",
               "(frag|frage) [mal] [<please>] [<article>] {person}",
               "(schreib|schreibe|schick|schicke|sende) [mal] [<please>] (eine|ne) [neue] nachricht [<please>]",
               "(sag|sage|gib) [mal] [<please>] [<article>] {person} [<please>] [<via>] bescheid",
               "(sag|sage|gib) [mal] [<please>] {person=(ihm|ihr)} [<via>] bescheid",
               "(<msgverb>|sende) [mal] [<please>] {person} [(eine|ne)] [kurze] nachricht [<via>]",
               "(<msgverb>|sende) [mal] [<please>] {person} (eine|ne) {channel=(<chan>)}",
               "[(<msgverb>|sende)] [(eine|ne)] [neue] nachricht (an|für) {person} [<via>] "
               "[(schreiben|schicken|senden)]",
           }},
      {.id = "message.reply",
       .patterns =
           {
               "(antworte|antwort|beantworte) [<article>] {person} [<via>] (:|,) {text}",
               "(antworte|antwort) {person=(ihm|ihr)} [(:|,|mit)] {text}",
               "(antworte|antwort) auf (die|ihre|seine) [letzte] nachricht von {person} (:|,) {text}",
               "(antworte|antwort|schreib zurück) : {text}",
               "(antworte|antwort) [<article>] {person} [<via>]",
               "(antworte|antwort) {person=(ihm|ihr)} [<via>]",
           }},
      // Without a text first, or "Nachricht" would be one.
      {.id = "message.reply.ordinal",
       .patterns =
           {
               "beantworte (die|der|den) {ordinal} [nachricht]",
               "(antworte|antwort) auf (die|der|den) {ordinal} [nachricht]",
               "beantworte (die|der|den) {ordinal} [nachricht] [(:|,|mit)] {text}",
               "(antworte|antwort) auf (die|der|den) {ordinal} [nachricht] [(:|,|mit)] {text}",
           },
       .objection = ReplyToOther},
      {.id = "message.channel",
       .patterns =
           {
               "[(schreib|schreibe|schick|schicke)] [(eine|ne|einen)] {channel=(<chan>)} an {person} (:|,) {text}",
               "[(schreib|schreibe|schick|schicke)] [(eine|ne|einen)] {channel=(<chan>)} an {person=<people>} (:|,) "
               "{text}",
           }},
      {.id = "message.channel.about",
       .patterns =
           {
               "[(schreib|schreibe|schick|schicke)] [(eine|ne|einen)] {channel=(<chan>)} an {person} [,] "
               "{clause=dass} {text}",
               "[(schreib|schreibe|schick|schicke)] [(eine|ne|einen)] {channel=(<chan>)} an {person} "
               "{text=wegen {_}}",
           }},
      {.id = "message.override",
       .patterns =
           {
               "<sayverb> [<article>] {person} [<via>] (direkt|sofort) [[,] ohne nachfrage] (:|,) {text}",
           },
       .objection = UnclearOverride},
      {.id = "message.clause",
       .patterns =
           {
               "<sayverb> [mal] [<please>] [<article>] {person} [<via>] [,] {clause=(dass|ob)} {text}",
               "<sayverb> [mal] [<please>] {person=<people>} [<via>] [,] {clause=(dass|ob)} {text}",
               "(frag|frage) [mal] [<please>] [<article>] {person} [<via>] [,] {clause=<asking>} {text}",
               "(frag|frage) [mal] [<please>] {person=(ihn|sie)} [<via>] [,] {clause=<asking>} {text}",
               "(sag|sage|schreib|schreibe) [<article>] {person} [<via>] [,] "
               "{clause=(er|sie) (soll|sollte|muss|möchte|kann)} {text}",
               "(<msgverb>|sende) [<article>] {person} (eine|ne) {channel=(<chan>)} [nachricht] [,] "
               "{clause=(dass|ob)} {text}",
               "(<msgverb>|sende) [<article>] {person} [(eine|ne)] [kurze] nachricht [<via>] [,] "
               "{clause=(dass|ob)} {text}",
               "(<msgverb>|sende) [(eine|ne)] [neue] nachricht (an|für) {person} [<via>] [,] "
               "{clause=(dass|ob)} {text}",
               "(richte|richt) [<article>] {person} [<via>] aus [,] {clause=(dass|ob)} {text}",
               "(teil|teile) [<article>] {person} [<via>] mit [,] {clause=(dass|ob)} {text}",
               "(<msgverb>|sag|sage) {person=(ihm|ihr)} [(lieber|besser|doch|bitte)] [<via>] [,] {clause=(dass|ob)} "
               "{text}",
               "(frag|frage) {person=(ihn|sie)} [<via>] [,] {clause=ob} {text}",
               "(sag|sage|gib) [mal] [<please>] [<article>] {person} [<please>] [<via>] bescheid [,] "
               "{clause=(dass|ob)} {text}",
               "(sag|sage|gib) [mal] [<please>] {person=(ihm|ihr)} [<via>] bescheid [,] {clause=(dass|ob)} {text}",
               "<msgverb> in (den|die) {person={_group}} [,] {clause=(dass|ob)} {text}",
           }},
      // What stands before ":" or "per" is the whole name, so these come first.
      {.id = "message.verbatim",
       .patterns =
           {
               "(<msgverb>|sag|sage) [<article>] {person} [<via>] : {text}",
               "(<msgverb>|sag|sage) {person=<people>} [<via>] : {text}",
               "(<msgverb>|sende) {person=<people>} (eine|ne) {channel=(<chan>)} [nachricht] (:|,) {text}",
               "[(<msgverb>|sende)] [(eine|ne)] [neue] nachricht (an|für) {person=<people>} [<via>] : {text}",
               "(wünsch|wünsche) [<article>] {person} {text=<greeting>}",
               "(wünsch|wünsche) [<article>] {person} {text=<greeting> {_}}",
               "(<msgverb>|sag|sage) {person=(ihm|ihr)} [(noch|bitte|auch)] (:|,) {text}",
               "(sag|sage) [<article>] {person} [<via>] , {text}",
               "(<msgverb>|sag|sage) [<article>] {person} [,] {text=(ja|nein|hallo|<greeting>)}",
               "(<msgverb>|sag|sage) [<article>] {person} [,] {text=<greeting> {_}}",
               "(<msgverb>|sag|sage) {person=(ihm|ihr)} [,] {text=(ja|nein|hallo|<greeting>)}",
               "(<msgverb>|sag|sage) {person=(ihm|ihr)} [,] {text=<greeting> {_}}",
               "(sag|sage|gib) [<article>] {person} [<please>] [<via>] bescheid : {text}",
               "<msgverb> in [(den|die|das)] {person={_chat}} : {text}",
               "<msgverb> [an] [<article>] {person={_numbered}} : {text}",
               "[(<msgverb>|sende)] [(eine|ne)] [neue] nachricht (an|für) {person} [<via>] : {text}",
               "(<msgverb>|sende) [<article>] {person} [(eine|ne)] [kurze] nachricht [<via>] : {text}",
               "(<msgverb>|sende) [<article>] {person} (eine|ne) {channel=(<chan>)} [nachricht] (:|,) {text}",
               "[(eine|ne)] [neue] nachricht (an|für) {person} per {channel} {text}",
               "(schreib|schreibe) [<article>] {person} [<via>] , {text}",
               "[(eine|ne)] [neue] nachricht (an|für) {person} {text}",
               "(<msgverb>|sende) [(eine|ne)] [neue] nachricht (an|für) {person} [<via>] , {text}",
               "(<msgverb>|sende) [<article>] {person} [(eine|ne)] [kurze] nachricht [<via>] , {text}",
               "(<msgverb>|sag|sage) [<article>] {person} {text=(ich|wir) (bin|bins|komme|sind|kommen|hab|habe|haben) "
               "{_}}",
           },
       .objection = UnclearMessage},
  };
}

// Tasks for oneself or others, and reminders. Titles use {tt}, which may not open with "an" or
// "für", so "Aufgabe für Ben …" cannot turn into a task of one's own with Ben in its title.
// Reminders use {rt}, which has no such bar, because "Erinner mich an Milch" must leave "an Milch"
// as a valid text.
std::vector<fastpath::Template> TaskTemplates() {
  return {
      {.id = "todo.open",
       .patterns =
           {
               "[(ein|eine)] (neue|neues) <todo> [für {person1}] [(anlegen|erstellen)]",
               "<todoverb> [<self>] [mal] <art> [(neue|neues)] <todo> [an]",
               "<todo> (anlegen|erstellen)",
           }},
      {.id = "todo.for.delegate", .patterns = {"(delegier|delegiere) [(das|es)] an {person} [(:|,)] {tt}"}},
      {.id = "todo.for",
       .patterns =
           {
               "[<todoverb>] [<self>] [<art>] [(neue|neues)] <todo> <fuer> {person=mich} [an] [{_capverb}] [(:|,)] "
               "{tt}",
               "[<todoverb>] [<self>] [<art>] [(neue|neues)] <todo> (<fuer> [(den|die)]|fürs) {person} [an] [(:|,)] "
               "{tt}",
               "[<art>] [(neue|neues)] <todo> an {person} [(:|,)] {tt}",
           }},
      {.id = "todo.for.modal", .patterns = {"{person1} (soll|muss) {tt}"}, .objection = NoTask},
      {.id = "reminder.self",
       .patterns = {"(erinner|erinnere) {person=mich} [,] {rt}", "(erinner|erinnere) uns [,] {rt}",
                    "[(neue|eine)] erinnerung : {rt}"}},
      {.id = "reminder.other", .patterns = {"(erinner|erinnere) {person1} {rt}"}},
      {.id = "todo.self",
       .patterns =
           {
               "[(ein|eine)] [(neue|neues)] <todo> ({time=bis [<capnext>] (<capday>)}|[für] {time=[<capnext>] "
               "(<capday>)}) "
               "[{_capverb}] [(:|,)] {tt}",
               "<todoverb> [<self>] [<art>] [(neue|neues)] <todo> [an] [(:|,)] {tt}",
               "[(ein|eine)] [(neue|neues)] <todo> [{_capverb}] [(:|,)] {tt}",
               "als <todo> {_capverb} [(:|,)] {tt}",
           }},
      {.id = "todo.complete",
       .patterns =
           {
               "(hak|hake) [(das|die)] [<todo>] {title} ab",
               "(markier|markiere) [(das|die)] [<todo>] {title} als erledigt",
               "[(der|die|das)] {title} ist [(jetzt|schon)] (erledigt|abgehakt)",
               "[ich] (hab|habe) [(den|die|das)] {title} erledigt",
           },
       .objection = TaskOfList},
      {.id = "reminder.open",
       .patterns =
           {
               "(erinner|erinnere) [mal] [<please>] {person=mich} [mal] [<please>]",
               "[(eine)] neue erinnerung",
               "(stell|stelle|setz|setze|mach|mache|erstell|erstelle) [<self>] (eine|ne) [neue] erinnerung "
               "[(für|auf|um) {time}]",
           }},
  };
}

// Ideas, notes, new events and the short way to fill a list. These patterns are the widest:
// {content} is checked only by BeginsWithWord, and some patterns open with a slot and no fixed
// word. They come last for that reason.
std::vector<fastpath::Template> NoteAndEventTemplates() {
  // idea.create precedes note.create, where "Notiere eine Idee: Urlaub" would become a note saying
  // "eine Idee: Urlaub". note.open precedes it too, or "Notiz erstellen" would be a note with the
  // content "erstellen". [dass] stands outside {content} and so is dropped from what is noted. In
  // event.create, "für" and a day have patterns of their own, since a bare {tt} refuses to open
  // with "für". The second event.create has no verb to rely on, so _planned asks for both an
  // occasion and a time.
  return {
      {.id = "idea.create",
       .patterns =
           {
               "(idee|ideen) {_capverb} [(:|,)] {content}",
               "[(neue|eine)] (idee|ideen) [(:|,)] {content}",
               "als idee {_capverb} [(:|,)] {content}",
               "ich (hab|habe) (eine|ne) idee [(:|,)] {content}",
               "(notier|notiere|schreib|schreibe|speicher|speichere|halt|halte) [<self>] (die|eine|meine|ne) idee "
               "[(auf|fest)] [(:|,)] {content}",
               "(notier|notiere|schreib|schreibe) [<self>] [(mir|dir)] [mal] (als|eine|ne) idee [auf] [(:|,)] "
               "{content}",
           }},
      {.id = "note.open",
       .patterns =
           {
               "[(eine)] neue notiz",
               "[(eine|neue)] notiz (an|für) mich [selbst]",
               "notiz (aufnehmen|erstellen|machen)",
               "(nimm|mach|mache|schreib|schreibe|erstell|erstelle) [<self>] [mal] [<please>] (eine|ne) [neue] notiz "
               "[auf]",
               "(schreib|schreibe|notier|notiere|merk|merke) [(dir|mir)] [mal] [<please>] (was|etwas) [auf]",
           }},
      {.id = "note.create",
       .patterns =
           {
               "[(neue|eine)] notiz [(an mich selbst|an mich|für mich|an uns)] [(:|,)] [dass] {content}",
               "als notiz {_capverb} [(:|,)] {content}",
               "(notier|notiere) [(mir|dir)] [mal] [<please>] [(:|,)] [dass] {content}",
               "(merk|merke) (dir|mir) [mal] [<please>] [(:|,)] [dass] {content}",
               "(merk|merke) (:|,) [dass] {content}",
               "(schreib|schreibe) [<self>] (dir|mir) [mal] [(kurz|bitte)] auf [(:|,)] [dass] {content}",
               "(schreib|schreibe) [mal] [(kurz|bitte)] auf (:|,) [dass] {content}",
               "zum mitschreiben [(:|,)] {content}",
               "(behalt|behalte) (dir|mir) [<please>] [(:|,)] [dass] {content}",
               "(mach|mache|schreib|schreibe) [<self>] (eine|ne) notiz [(:|,)] [dass] {content}",
               "{content} [,] (notier|notiere) (das|es) [<please>]",
           },
       .objection = OldNote},
      {.id = "idea.open",
       .patterns = {"[(eine)] neue idee", "ich (hab|habe) (eine|ne) [neue] idee", "idee (notieren|aufschreiben)"}},
      {.id = "event.create",
       .patterns =
           {
               "[(neuer|neuen|ein|einen)] {tt=(<eventword>|arzttermin|zahnarzttermin|tierarzttermin|friseurtermin|"
               "elternabend) {_}} [(anlegen|eintragen)]",
               "[(neuer|neuen|neues|neue|ein|einen|eine)] (<eventword>) : {tt}",
               "(trag|trage) " + kAsides + "{tt} ein",
               "(setz|setze|schreib|schreibe|pack|packe|tu|tue|trag|trage) " + kAsides +
                   "{tt} in (den|meinen|unseren) kalender [ein]",
               "(setz|setze|schreib|schreibe|pack|packe|tu|tue) " + kAsides +
                   "in (den|meinen|unseren) kalender [:] {tt}",
               "(leg|lege|mach|mache) [<self>] (einen|ein) (<eventword>) [an] [(:|,)] {tt}",
               "(leg|lege|mach|mache) [<self>] (einen|ein) (<eventword>) {tt=für (<capday>) {_}} [an]",
               "(trag|trage) " + kAsides + "{tt=für (<capday>) {_}} ein",
               "(trag|trage|schreib|schreibe) [<self>] (ein|in (den|meinen|unseren) kalender [ein]) : {tt}",
               "(schreib|schreibe|setz|setze|pack|packe|tu|tue) " + kAsides + "{tt} in (den|meinen|unseren) kalender",
           },
       .objection = UnclearEvent},
      // Without a verb, so that whatever begins like something else comes first.
      {.id = "event.create", .patterns = {"{tt={_planned}} [(eintragen|anlegen)]"}},
      {.id = "list.add.short",
       .patterns = {kAsides + "({item}|{items}) " + kAsides +
                        "auf (die|meine|unsere|den|meinen|unseren) {list} [(setzen|schreiben|packen)] [<please>]",
                    "[(auf|für) (die|meine|unsere|den|meinen|unseren)] {list} : ({item}|{items})",
                    "auf (die|meine|unsere|den|meinen|unseren) {list} " + kAsides + "({item}|{items})"}},
  };
}

}  // namespace

// The order of the arguments is the order of precedence, so moving a group can change what a
// sentence means. Lists go before messages because "Schreib Milch …" could also address somebody
// called Milch; UnclearMessage is a second guard for that case. The agent goes before messages as
// well. Notes and events without a verb close the row, as they would take sentences that belong to
// the groups before them.
std::vector<fastpath::Template> Templates() {
  return fastpath::Joined(SystemTemplates(), QueryTemplates(), ListAndEventTemplates(), AgentAndCallTemplates(),
                          MessageTemplates(), TaskTemplates(), NoteAndEventTemplates());
}

}  // namespace kesp::lang::de
