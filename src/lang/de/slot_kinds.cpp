/*
 * Decides which runs of words may fill each slot of the German templates, and supplies the word
 * sets behind that decision. SlotKinds() pairs a slot name with limits and a check. The checks
 * look at a token's norm, its capital letter and the word groups that WordSets() fills, such as
 * kNotName. Stricter checks build on looser ones: a group must be a person first, and an occasion
 * in time must be an occasion first. A word added to a set can therefore change several slots at
 * once.
 */
#include <algorithm>

#include "base/contains.h"
#include "fastpath/checks.h"
#include "lang/de/fast_path_parts.h"
#include "lang/de/words.h"
#include "people/relations.h"

namespace kesp::lang::de {
namespace {

using fastpath::BeginsWithWord;
using fastpath::Content;
using fastpath::IsText;
using fastpath::Joined;
using fastpath::NamesTime;
using fastpath::Token;
using fastpath::Tokens;
using fastpath::Words;

// "Zahnarzttermin"; the shortest such word has this many letters.
constexpr size_t kEventCompound = 8;

// "an Ben …" and "für Ben …" are refused, as they open with a recipient and not with the title
// itself.
bool IsTitle(Tokens run) { return IsText(run) && !run.front().word.Is(kRecipientLead); }
bool IsListName(const Token& token) { return token.norm.ends_with("liste") || token.norm == "einkaufszettel"; }
bool IsList(Tokens run) { return IsListName(run.back()) || run.back().norm.ends_with("list"); }
// A list name anywhere spoils the item, so "Milch auf die Liste" cannot be swallowed whole.
bool IsItem(Tokens run) { return std::ranges::none_of(run, IsListName); }
// "Brot, Eier und Salz"
bool AreItems(Tokens run) {
  // Punctuation or "und" tells several items from one: plain "Milch" fails here and is left to
  // IsItem.
  const bool are_several = run.HasPunctuation() || std::ranges::find(run, "und", &Token::norm) != run.end();
  return IsText(run) && are_several && !run.HasSentenceEnd() && IsItem(run);
}
bool IsOrdinal(Tokens run) { return run.front().word.Is(kOrdinal); }
// "Notiz erstellen" has the verb in lower case; the same word with a capital letter is not
// accepted as one.
bool IsCaptureVerb(Tokens run) { return run.front().word.Is(kCaptureVerb) && !run.front().capitalized; }

bool IsPerson(Tokens run) {
  if (run.HasPunctuation() || run.HasSentenceEnd()) return false;
  // WordSets() puts the weekdays into kNotName too, so "Montag" is nobody in spite of its capital
  // letter.
  if (run.AnyIs(kNotName) || IsList(run)) return false;
  // "meine Mutter" is judged by "Mutter" alone. A possessive with nothing behind it is judged like
  // any other word.
  const bool possessive = run.size() > 1 && run.front().word.Is(kPossessive);
  return std::ranges::all_of(run.subspan(possessive ? 1 : 0), [](const Token& token) {
    return token.capitalized || people::IsRelationWord(token.norm);
  });
}

// "Familiengruppe", "Gruppe Familie"
bool IsGroup(Tokens run) {
  // As a person comes first, each word behind a possessive needs a capital letter or must be a
  // relation.
  return IsPerson(run) && std::ranges::any_of(run, [](const Token& token) {
           return token.norm.ends_with("gruppe") || token.norm.ends_with("chat");
         });
}

bool IsChat(Tokens run) { return IsGroup(run) || fastpath::IsChatName(run, kNotName); }

bool IsNumberedChat(Tokens run) { return fastpath::IsNumberedChat(run, kNotName); }

bool IsEventWord(const Token& token) {
  const std::string_view word = token.norm;
  // "Zahnarzttermin" has 14 letters and passes this last test. The forms with a hyphen need no
  // least length, and a joined "Teammeeting" is left to NamesOccasion.
  return token.word.Is(kEventWord) || word.ends_with("-meeting") || word.ends_with("-termin") ||
         (word.size() >= kEventCompound && word.ends_with("termin"));
}

bool IsEvent(Tokens run) { return IsText(run) && std::ranges::any_of(run, IsEventWord); }

// "14:30" and "3.5." pass, while "14h" fails at the h. An empty word passes too, since no other
// character is found in it.
bool IsDateOrClock(std::string_view word) { return word.find_first_not_of("0123456789.:") == word.npos; }

// An event that is named by its parts: "Zahnarzt am Montag".
bool IsEventReference(Tokens run) {
  // An event word settles the matter before the stricter tests, so "Termin" needs no name beside
  // it and kNoEvent is not asked.
  if (IsEvent(run)) return true;
  if (run.HasPunctuation()) return false;
  size_t names = 0;
  for (const Token& token : run) {
    // This compares addresses, so the loop must take its tokens by reference and not as copies.
    const bool first = &token == &run.front();
    if (token.word.Is(kNoEvent)) return false;
    if (!first && token.word.Is(kEventLink)) continue;
    // Weekdays are barred as names by kNotName, so the second half lets them count, though not as
    // the first word. "Zahnarzt am Montag" counts 1, skips the link, then counts 2.
    if ((token.capitalized && !token.word.Is(kNotName)) || (!first && token.word.Is(kWeekday))) {
      ++names;
    } else if (first || !IsDateOrClock(token.norm)) {
      // "Zahnarzt um 14:30" gets past this, as the last word is a clock time; "Zahnarzt
      // verschieben" ends here.
      return false;
    }
  }
  // Only an empty run arrives with zero, since a first word either counts or ends the loop.
  return names > 0;
}

// "Yoga", "Teammeeting"
bool NamesOccasion(const Token& token) {
  return token.word.Is(kOccasion) || IsEventWord(token) || token.norm.ends_with("meeting");
}

// "Zahnarzt mit Ben am Montag": names and times, and no word that tells more of them.
bool IsOccasion(Tokens run) {
  if (std::ranges::none_of(run, NamesOccasion) || run.HasSentenceEnd() || run.HasColon()) return false;
  return std::ranges::all_of(run, [&run](const Token& token) {
    if (NamesOccasion(token)) return true;
    if (token.word.Is(kNoEvent) || token.norm == "gestern") return false;
    // A capital letter at the start proves no name, so a first word must be an occasion, a time or
    // a link.
    const bool may_be_verb = &token == &run.front();                             // "Verleg Yoga"
    // Only the words before "bis" are searched, so a "bis" at the very start finds no time and
    // fails.
    if (token.norm == "bis") return std::any_of(run.data(), &token, NamesTime);  // "Urlaub bis Freitag" began when?
    return NamesTime(token) || token.word.Is(kEventLink) ||
           (token.capitalized && !token.word.Is(kNotName) && !may_be_verb);
  });
}

// The time is a must here: by way of _planned, this check lets words without a verb become an
// event.
bool IsOccasionInTime(Tokens run) { return IsOccasion(run) && std::ranges::any_of(run, NamesTime); }

// "um eine Stunde", "um eine Stunde nach hinten"
bool IsLater(Tokens run) {
  constexpr std::string_view kUnits[] = {"minute", "minuten", "stunde", "stunden", "tag", "tage", "woche", "wochen"};
  constexpr std::string_view kDirections[] = {"hinten", "vorn", "vorne"};
  const bool has_direction = Contains(kDirections, run.back().norm) && run.size() > 3;
  // With a direction, "um eine Stunde nach hinten" has five words and the unit is run[2]. Without
  // one, "um eine Stunde" has three and the unit is run[2] again. The size above 3 keeps the index
  // off "um".
  const Token& unit = run[run.size() - (has_direction ? 3 : 1)];
  return run.size() > 1 && run.front().norm == "um" && Contains(kUnits, unit.norm);
}

}  // namespace

// Patterns refer to a kind by its name, so a name changed here must change there too. A kind can
// be written inside another slot, as in {event={_eventref}}: the words are captured as the event
// but judged by IsEventReference. person and person1 share a check and differ only in max, which
// matters where nothing divides the name from the text behind it.
std::vector<fastpath::SlotKind> SlotKinds() {
  return {
      {.name = "channel", .max = 1},
      {.name = "item", .max = 6, .content = Content::kTitle, .check = IsItem},
      {.name = "items", .max = 20, .punctuation = true, .content = Content::kTitle, .check = AreItems},
      {.name = "topic", .max = 6, .content = Content::kTitle},
      {.name = "person", .max = 3, .check = IsPerson},
      {.name = "person1", .max = 1, .check = IsPerson},
      {.name = "tt", .punctuation = true, .content = Content::kTitle, .check = IsTitle},
      {.name = "rt", .punctuation = true, .content = Content::kTitle, .check = IsText},
      {.name = "title", .punctuation = true, .content = Content::kTitle, .check = IsText},
      {.name = "text", .punctuation = true, .content = Content::kMessage, .check = BeginsWithWord},
      {.name = "content", .punctuation = true, .content = Content::kFree, .check = BeginsWithWord},
      {.name = "list", .max = 2, .check = IsList},
      {.name = "event", .max = 6, .punctuation = true, .commands = true, .check = IsEvent},
      {.name = "_eventref", .max = 5, .check = IsEventReference},
      {.name = "_name", .max = 3, .check = IsPerson},
      {.name = "_group", .max = 3, .check = IsGroup},
      {.name = "_chat", .max = 4, .check = IsChat},
      {.name = "_numbered", .max = 4, .check = IsNumberedChat},
      {.name = "time", .max = 6, .punctuation = true, .commands = true, .check = BeginsWithWord},
      {.name = "_later", .max = 5, .check = IsLater},
      {.name = "_occasion", .max = 5, .check = IsOccasion},
      {.name = "_planned", .max = 12, .punctuation = true, .check = IsOccasionInTime},
      {.name = "ordinal", .max = 1, .check = IsOrdinal},
      {.name = "name", .max = 3, .check = IsPerson},
      {.name = "_", .punctuation = true, .check = IsText},
      {.name = "_capverb", .max = 1, .check = IsCaptureVerb},
  };
}

// clang-format off
std::vector<fastpath::WordSet> WordSets() {
  // Entries are compared with the norm of a token, so write them in lower case. A word may sit in
  // several sets: "termin" is an event word and also no name. Pronouns such as "ich", "mich" and
  // "ihm" are no names either, so patterns that want them must spell them out.
  return {
      {kNotName | kWeekday, Joined(Words(), kWeekdays)},
      {kNotName, {"ein", "eine", "einen", "das", "die", "der", "den", "dem", "es", "ihm", "ihr", "ihn", "ihnen", "er",
                  "sie", "wir", "ich", "du", "man", "mir", "mich", "uns", "dir", "dich", "sich", "was", "wer", "dass",
                  "ob", "per", "direkt", "sofort", "ohne", "nachfrage", "bitte", "mal", "noch", "heute", "morgen",
                  "übermorgen", "gestern", "allen", "alle", "jemandem", "jemand", "keiner", "niemand", "jeder",
                  "kunden", "und", "oder", "mit", "von", "für", "fürs", "an", "auf", "zu", "im", "am", "um", "bis",
                  "nächste", "nächsten", "diese", "dieser", "kommenden", "zededa", "licht", "lampe", "lampen",
                  "heizung", "tür", "fenster", "bescheid", "konto", "cc", "notiz", "notizen", "idee", "ideen", "liste",
                  "todo", "todos", "aufgabe", "aufgaben", "termin", "termine", "meeting", "kalender", "erinnerung",
                  "nachricht", "mail", "e-mail", "sms", "whatsapp", "tagebuch"}},
      {kPossessive, {"mein", "meine", "meiner", "meinem", "meinen", "unser", "unsere", "unserem", "unserer",
                     "unseren"}},
      {kEventWord, {"termin", "meeting", "besprechung", "call", "telko", "jour", "uhr-meeting", "uhr-termin"}},
      {kEventLink, {"mit", "bei", "beim", "am", "um", "im", "von", "vom", "zum", "zur", "der", "die", "das", "den",
                    "dem", "heute", "morgen", "übermorgen", "uhr", "und"}},
      {kNoEvent, {"todo", "todos", "aufgabe", "aufgaben", "erinnerung", "erinnerungen", "wecker", "timer", "alarm",
                  "licht", "lampe", "zeit", "frist", "deadline", "lieferung", "bestellung", "nachricht", "mail"}},
      {kOccasion, {"arzt", "hausarzt", "kinderarzt", "zahnarzt", "augenarzt", "frauenarzt", "hautarzt", "tierarzt",
                   "orthopäde", "kieferorthopäde", "physio", "physiotherapie", "krankengymnastik", "massage", "impfung",
                   "blutabnahme", "friseur", "frisör", "elternabend", "elternsprechtag", "sprechstunde", "einschulung",
                   "schulfest", "sommerfest", "training", "fußballtraining", "schwimmkurs", "musikschule",
                   "klavierunterricht", "chorprobe", "probe", "yoga", "kindergeburtstag", "geburtstagsfeier", "kino",
                   "hochzeit", "urlaub"}},
      {kOrdinal, {"erste", "ersten", "erster", "erstes", "zweite", "zweiten", "zweiter", "zweites", "dritte", "dritten",
                  "dritter", "drittes", "vierte", "vierten", "vierter", "viertes", "fünfte", "fünften", "fünfter",
                  "fünftes", "letzte", "letzten", "letzter", "letztes", "vorletzte", "vorletzten"}},
      {kCaptureVerb, {"anlegen", "notieren", "aufschreiben", "eintragen", "erstellen", "festhalten", "merken",
                      "speichern"}},
      {kRecipientLead, {"an", "für", "fürs"}},
  };
}
// clang-format on

}  // namespace kesp::lang::de
