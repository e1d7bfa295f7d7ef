#include "lang/de/direct_speech_front.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/speech/clause.h"

namespace kesp::lang::de {
namespace {

using text::IsCapitalized;
using Words = std::span<const std::string_view>;

struct Pronoun {
  std::string_view word;
  unsigned verb;           // of one of these Subjects
  bool with_noun = false;  // may belong to the noun behind it: "das Auto"
};

constexpr Pronoun kPronouns[] = {
    {"ich", kIch},         {"wir", kWir},
    {"er", kEr},           {"sie", kEr},
    {"man", kEr},          {"es", kEr | kWir},
    {"niemand", kEr},      {"jemand", kEr},
    {"keiner", kEr, true}, {"jeder", kEr, true},
    {"alle", kWir, true},  {"alles", kEr, true},
    {"nichts", kEr, true}, {"das", kEr | kWir, true},
};

// What may follow them when no noun does. Who writes all in lower case means "das auto" too.
constexpr std::string_view kNoNouns[] = {
    "alles",  "am",      "an",     "auch",     "auf",  "bei",     "besser", "beim",     "bis",
    "da",     "doch",    "dort",   "echt",     "ein",  "eine",    "einen",  "endlich",  "erst",
    "etwas",  "fertig",  "für",    "ganz",     "gar",  "genau",   "gerade", "gern",     "gerne",
    "gut",    "hier",    "im",     "immer",    "in",   "kein",    "keine",  "keinen",   "klar",
    "leider", "lieber",  "mal",    "mehr",     "mein", "meine",   "mich",   "mir",      "mit",
    "nach",   "nicht",   "nichts", "noch",     "nur",  "richtig", "schon",  "schlecht", "sehr",
    "selber", "selbst",  "sicher", "so",       "um",   "uns",     "unser",  "viel",     "unsere",
    "völlig", "wichtig", "wieder", "wirklich", "wohl", "zu",      "zum",    "zusammen",
};

constexpr std::string_view kArticles[] = {
    "der",   "die",    "das",    "den",    "dem",   "ein",    "eine",    "einen",   "einem",   "mein",
    "meine", "meinen", "meinem", "meiner", "unser", "unsere", "unseren", "unserem", "unserer", "kein",
    "keine", "keinen", "keinem", "dieser", "diese", "dieses", "diesen",  "diesem",
};

// Without their endings. All else between an article and a capital letter may be a noun in lower case.
constexpr std::string_view kAdjectives[] = {
    "neu",    "alt",   "jung",   "klein", "groß",   "gut",   "schlecht", "schön", "lieb",    "ganz",     "halb",
    "erst",   "zweit", "dritt",  "letzt", "nächst", "ander", "kaputt",   "eigen", "richtig", "falsch",   "heutig",
    "morgig", "älter", "jünger", "best",  "rot",    "blau",  "schwarz",  "weiß",  "grün",    "bestellt",
};

constexpr std::string_view kEndings[] = {"e", "en", "er", "es"};

constexpr std::string_view kTitles[] = {"Herr", "Herrn", "Frau", "Dr.", "Prof."};

constexpr std::string_view kTimes[] = {
    "heute", "morgen",  "übermorgen", "gestern",    "gleich",      "jetzt",     "bald",   "später",
    "dann",  "nachher", "demnächst",  "wochenende", "weihnachten", "silvester", "ostern", "pfingsten",
};

constexpr std::string_view kWeekdays[] = {
    "montag", "dienstag", "mittwoch", "donnerstag", "freitag", "samstag", "sonntag",
};

constexpr std::string_view kDayParts[] = {"früh", "vormittag", "mittag", "nachmittag", "abend", "nacht"};

// Of a day alone: "Samstag passt".
constexpr std::string_view kOfDays[] = {"passt", "klappt", "geht", "ausfällt"};

constexpr std::string_view kNumbers[] = {
    "zwei", "drei", "vier", "fünf", "sechs", "sieben", "acht", "neun", "zehn", "elf", "zwölf", "fünfzehn", "zwanzig",
};

// "Montag bis Freitag", "gleich nach dem Essen", "gleich zwei Kinder"
constexpr std::string_view kBehindTimes[] = {"bis", "nach", "vor", "zwei", "drei"};

// Behind a name and behind other nouns, these may tell more of it or belong to the verb: "der Zug aus Köln fährt", "die
// Kinder mit dem Bus fahren".
constexpr std::string_view kBehindNames[] = {"von", "vom", "und", "oder"};
constexpr std::string_view kBehindNouns[] = {
    "mit", "aus",   "für",   "zu",     "zum",    "zur",     "über",    "gegen",  "ohne",   "nach",
    "der", "einer", "eines", "meiner", "meines", "unserer", "unseres", "dieser", "dieses", "des",
};

// So may these, unless they lead to the verb: "das Fenster im Bad offen ist", but "die Kinder im Bett sind".
constexpr std::string_view kPlaces[] = {"in",   "im",  "an",     "am",    "auf",  "bei",
                                        "beim", "vor", "hinter", "unter", "neben"};

// None is without an object, so a noun before it is no part of the subject: "der Zug Verspätung hat".
constexpr std::string_view kNeedObject[] = {
    "hat",        "haben",       "hatte",     "hatten",     "braucht",    "brauchen", "bekommt", "bekommen",
    "kriegt",     "kriegen",     "macht",     "machen",     "gemacht",    "weiß",     "wissen",  "mag",
    "mögen",      "holt",        "holen",     "geholt",     "kauft",      "kaufen",   "gekauft", "mitbringt",
    "mitbringen", "mitgebracht", "übernimmt", "übernehmen", "übernommen",
};

// Who does this does it to something, named or not: "das Anna regelt", "das Anna machen soll".
constexpr std::string_view kDeeds[] = {
    "kann",    "will",     "soll",   "muss",  "darf",    "sagt",    "erzählt",
    "bezahlt", "erledigt", "regelt", "klärt", "besorgt", "schickt", "bringt",
};

// With them "es" is no subject: "es Oma schon weiß".
constexpr std::string_view kPeoplesWords[] = {
    "weiß", "wissen", "gesagt", "erzählt", "keiner", "niemand", "jemand", "jeder", "alle",
};

constexpr std::string_view kAuxiliaries[] = {
    "ist", "sind", "war", "waren", "wird", "werden", "wurde", "wurden", "hat", "haben", "hatte", "hatten",
};

bool IsArticle(std::string_view word) { return Contains(kArticles, text::Lower(word)); }
bool IsAmount(std::string_view word) { return speech::IsNumber(word) || Contains(kNumbers, word); }
bool NeedsObject(std::string_view word) { return Contains(kNeedObject, word); }

bool IsAdjective(std::string_view word) {
  return std::ranges::any_of(kAdjectives, [&](std::string_view adjective) {
    return word.starts_with(adjective) && Contains(kEndings, word.substr(adjective.size()));
  });
}

const Pronoun* FindPronoun(std::string_view word) {
  const auto* const found = std::ranges::find(kPronouns, text::Lower(word), &Pronoun::word);
  return found == std::end(kPronouns) ? nullptr : found;
}

// The length of "Anna", "Frau Müller" or "das neue Auto" at the start; 0 when there is none.
size_t NounPhrase(Words words) {
  size_t noun = IsArticle(words.front()) ? 1 : 0;
  const auto leads = [&](std::string_view word) {
    return IsArticle(words.front()) ? IsAdjective(word) : Contains(kTitles, word);
  };
  while (noun < words.size() && leads(words[noun])) ++noun;
  return noun < words.size() && IsCapitalized(words[noun]) && !IsTime(words[noun]) ? noun + 1 : 0;
}

// Whether "das" or "alle" at the start stands for itself.
bool StandsAlone(Words words) {
  const std::string_view next = words[1];
  if (words.size() == 2 || IsTime(next)) return true;
  if (words.size() == 3 && Contains(kAuxiliaries, words[2])) return true;  // "alles geklappt hat"
  return IsCapitalized(next) ? NeedsObject(words[2]) : Contains(kNoNouns, next);
}

// Whether "das" is what somebody does, and the noun behind it who does it: "das Anna schon macht". `rest` follows them.
bool IsDoneBy(Words rest) {
  if (std::ranges::any_of(rest, [](std::string_view word) { return IsCapitalized(word) || IsArticle(word); })) {
    return false;
  }
  const std::string_view verb = rest.back();
  const bool is_passive = rest.size() > 1 && (rest[rest.size() - 2] == "werden" || rest[rest.size() - 2] == "sein");
  return !is_passive && (NeedsObject(verb) || Contains(kDeeds, verb));
}

// Whether nothing behind a noun can belong to it. `rest` follows it.
bool IsWhole(Words rest, bool is_name) {
  if (rest.size() == 1) return !NeedsObject(rest.front());
  const std::string_view next = rest[0];
  const std::string_view after = rest[1];
  if (IsCapitalized(next)) return IsTime(next) || NeedsObject(after);
  if (Contains(kBehindNames, next)) return false;
  if (is_name || std::ranges::none_of(rest, IsCapitalized)) return true;  // "zu hoch ist"
  const std::string_view last = rest[rest.size() - 2];
  const bool leads_to_verb = IsTime(after) || IsAmount(after) || IsCapitalized(last) || IsAmount(last);
  return !Contains(kBehindNouns, next) && (leads_to_verb || !Contains(kPlaces, next));
}

}  // namespace

bool IsTime(std::string_view word) {
  const std::string lower = text::Lower(word);
  return Contains(kTimes, lower) ||
         std::ranges::any_of(kWeekdays, [&](std::string_view day) { return lower.starts_with(day); });
}

std::optional<Front> FirstPart(Words words) {
  const Words before = words.first(words.size() - 1);
  if (IsTime(before.front())) {
    const size_t length = before.size() > 1 && Contains(kDayParts, text::Lower(before[1])) ? 2 : 1;
    const bool is_whole =
        length < before.size() ? !Contains(kBehindTimes, before[length]) : Contains(kOfDays, words.back());
    return is_whole ? std::optional(Front{length}) : std::nullopt;
  }

  const Pronoun* const pronoun = FindPronoun(before.front());
  if (pronoun != nullptr && !pronoun->with_noun) {
    const bool is_object = pronoun->word == "es" && std::ranges::any_of(words, [](std::string_view word) {
                             return Contains(kPeoplesWords, word);
                           });
    return is_object ? std::nullopt : std::optional(Front{1, pronoun->verb});
  }
  const size_t length = NounPhrase(before);
  if (length == 0) {
    return pronoun != nullptr && StandsAlone(words) ? std::optional(Front{1, pronoun->verb}) : std::nullopt;
  }
  const Words rest = words.subspan(length);
  const bool is_object = pronoun != nullptr && (Contains(kTitles, words[1]) || IsDoneBy(rest));
  return !is_object && IsWhole(rest, !IsArticle(words.front())) ? std::optional(Front{length}) : std::nullopt;
}

Front FirstPronoun(Words words) {
  const Pronoun* const pronoun = FindPronoun(words.front());
  return pronoun != nullptr && !pronoun->with_noun ? Front{1, pronoun->verb} : Front{};
}

}  // namespace kesp::lang::de
