/*
 * Takes a question apart by its words alone, without a model or a look into the mailbox. Parties
 * come from two sources: capitalized words behind a word like "von" are guessed to be a name, and
 * the known names are looked up wherever they stand. The terms are what is left once fillers and
 * the words of the parties are gone, so TermsIn needs the result of PartiesIn for the same
 * question. Capitals are read from the raw words, while names are compared as the tokens of
 * people::Tokens.
 */
#include "pipeline/mail/question_words.h"

#include <algorithm>
#include <functional>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "pipeline/mail/terms.h"

namespace kesp::pipeline {
namespace {

using Words = std::span<const std::string_view>;

constexpr std::string_view kFrom[] = {"von", "vom", "bei", "from", "by"};
constexpr std::string_view kArticles[] = {"der", "dem", "den", "die", "des", "the"};
constexpr std::string_view kAnswering[] = {"hat", "has", "did"};
// Compared with tokens, in which "für" is spelt "fuer"; an entry with an umlaut would not be met.
constexpr std::string_view kAbout[] = {"fuer", "wegen", "mit", "ueber", "for", "about", "with"};
constexpr std::string_view kAttachments[] = {"anhang",    "anlage",   "anhaenge",   "pdf",      "dokument", "brief",
                                             "schreiben", "bescheid", "attachment", "attached", "document", "letter"};

// What a question asks, and no mail is found by. The words of every search are not among them.
// clang-format off
constexpr std::string_view kFillers[] = {
    "soll", "sollen", "muss", "müssen", "kann", "können", "darf", "da", "dort", "hin", "hoch", "viel", "viele",
    "groß", "lang", "lange", "laut", "sag", "sage", "erzähl", "verrat", "schau", "guck", "sieh", "nach", "drin",
    "steht", "stehen", "stand", "genau", "eigentlich", "denn", "ungefähr", "adresse", "anschrift", "postadresse",
    "postanschrift", "telefonnummer", "handynummer", "mobilnummer", "festnetznummer", "rufnummer", "nummer",
    "faxnummer", "iban", "bankverbindung", "kontonummer", "betrag", "summe", "preis", "kosten", "datum", "uhrzeit",
    "uhr", "zeit", "tag", "wohin", "anhang", "anlage", "anhänge", "pdf", "dokument", "letzte", "letzten", "neueste",
    "neuesten", "aktuelle", "aktuellen", "jüngste", "geantwortet", "zurückgeschrieben", "reagiert", "geschrieben",
    "schreibt", "schrieb", "wegen", "kostet", "inzwischen", "mittlerweile", "postfach", "posteingang", "um", "ab",
    "bis", "ihrer", "ihrem", "seiner", "seinem", "meiner", "meinem", "wird", "werden", "sich", "nicht", "nochmal",
    "should", "must", "can", "could", "be", "here", "much", "many", "big", "long", "tell", "look", "check",
    "exactly", "actually", "still", "address", "phone", "number", "mobile", "fax", "bank", "details", "account",
    "amount", "sum", "price", "cost", "costs", "his", "her", "their", "date", "time", "day", "attachment",
    "attachments", "document", "letter", "last", "latest", "newest", "recent", "want", "wants", "need", "needs",
    "ask", "asks", "say", "says", "said", "write", "writes", "wrote", "will", "arrive", "arrives", "replied",
    "answered", "responded", "reply", "answer", "respond", "according", "inbox", "mailbox", "our", "your", "until",
    "get"};
// clang-format on

// "Die Rechnung vom März" names nobody.
// clang-format off
constexpr std::string_view kDates[] = {
    "januar", "februar", "maerz", "april", "mai", "juni", "juli", "august", "september", "oktober", "november",
    "dezember", "montag", "dienstag", "mittwoch", "donnerstag", "freitag", "samstag", "sonntag",
    "january", "february", "march", "may", "june", "july", "october", "december", "monday", "tuesday", "wednesday",
    "thursday", "friday", "saturday", "sunday"};
// clang-format on

struct Fact {
  std::string_view kind;
  std::vector<std::string_view> cues;  // a blank stands for the border of a word
};

std::string_view Bare(std::string_view word) { return text::Trim(word, ",.?!"); }

// The up to three capitalized words at the start, behind an article.
std::string NameAt(Words words) {
  // Skips one article, and that only if a word follows it.
  if (words.size() > 1 && Contains(kArticles, text::Lower(words.front()))) words = words.subspan(1);
  constexpr size_t kLongest = 3;
  constexpr size_t kLongestTitle = 5;  // "Prof."
  std::vector<std::string> name;
  for (const std::string_view word : words.first(std::min(words.size(), kLongest))) {
    const std::string_view bare = Bare(word);
    // A date ends the name as a small letter does. It is normalized first, since the table spells
    // "März" as "maerz".
    if (!text::IsCapitalized(bare) || Contains(kDates, people::Normalize(bare))) break;
    name.emplace_back(bare);
    // Punctuation ends the name, but for a short word with a full stop, which counts as a title.
    // In "Dr. Lindner? Schau nach" the three bytes of "Dr." let the name go on, and the question
    // mark behind "Lindner" stops it before "Schau", which is capitalized, too.
    const bool is_last = word.ends_with('.') ? word.size() > kLongestTitle : !word.ends_with(bare);
    if (is_last) break;
  }
  return text::Join(name, " ");
}

// "Annas" names Anna.
bool IsNamedBy(const std::string& word, const std::string& name) {
  // What follows the name must be exactly an "s": "bergs" is named by "berg", "bergmann" is not.
  return word.starts_with(name) && (word.size() == name.size() || std::string_view(word).substr(name.size()) == "s");
}

// The name among the words; an empty range when it is not there.
auto Find(std::span<const std::string> name, std::span<const std::string> words) {
  // The order of the ranges matters, as the comparison is not symmetric: the words of the text may
  // carry the "s", those of the name may not.
  return std::ranges::search(words, name, IsNamedBy);
}

// Whether the name stands behind a word like "für", with or without an article.
bool IsTopic(std::span<const std::string> question, std::span<const std::string> name) {
  // The name must be in the question, as PartiesIn has checked before. Otherwise this would be the
  // end, and the last word of the question would be taken for the one before the name. In "das
  // Paket für die Anna" it steps back over "die" and then meets "fuer".
  auto before = Find(name, question).begin();
  if (before != question.begin() && Contains(kArticles, *(before - 1))) --before;
  return before != question.begin() && Contains(kAbout, *(before - 1));
}

}  // namespace

std::vector<Party> PartiesIn(std::string_view question, std::span<const std::string> known) {
  std::vector<Party> parties;
  // Leaves out a party without a name, and one whose words stand in a row within a party that is
  // there already. The first to come wins, so the order of the calls below decides.
  const auto add = [&](Party party) {
    const std::vector<std::string> name = people::Tokens(party.name);
    const auto has_name = [&](const Party& other) { return !Find(name, people::Tokens(other.name)).empty(); };
    if (!name.empty() && std::ranges::none_of(parties, has_name)) parties.push_back(std::move(party));
  };
  const std::vector<std::string_view> words = text::Words(question);
  // Stops before the last word, as a name has to follow. "Hat" leads to a name only as the first
  // word: "Hat die Bank wegen Kredit geantwortet?" gives "Bank", and the small "wegen" ends it.
  for (size_t i = 0; i + 1 < words.size(); ++i) {
    const std::string word = text::Lower(Bare(words[i]));
    const bool leads = Contains(kFrom, word) || (i == 0 && Contains(kAnswering, word));
    if (leads) add({.name = NameAt(Words(words).subspan(i + 1))});
  }

  const std::vector<std::string> said = people::Tokens(question);
  std::vector<std::string> names(known.begin(), known.end());
  // With the longest first, "Anna Bergs Geburtstag" adds "Anna Berg", and add() then drops "Anna"
  // as a part of it.
  std::ranges::stable_sort(names, std::greater(), &std::string::size);  // "Anna Berg" is no other Anna
  constexpr size_t kShortest = 3;
  for (std::string& name : names) {
    const std::vector<std::string> tokens = people::Tokens(name);
    if (text::CountCharacters(name) < kShortest || Find(tokens, said).empty()) continue;
    // Only known names can be topics. One that was guessed behind "von" before stays as it is, for
    // add() drops the second.
    add({.name = std::move(name), .is_topic = IsTopic(said, tokens)});
  }
  return parties;
}

std::string_view FactIn(std::string_view question) {
  // The rows are tried from the top, and the first with a cue in the question wins. "Wo ist der
  // Termin?" holds both "wo ist " and "termin", and gives "address".
  static const Fact kFacts[] = {
      {"address", {"adresse", "anschrift", " address", "wohnt ", "where is ", "wo ist "}},
      {"phone", {"telefon", "handynummer", "mobilnummer", "rufnummer", " phone", "mobile number", "anrufen", " call "}},
      {"iban", {"iban", "bankverbindung", "kontonummer", "überweisen", "bank details", "account number", "transfer"}},
      {"amount",
       {"betrag", "wie viel", "wieviel", "wie hoch", "kostet", "kosten", "summe", "preis", "how much", "amount", "cost",
        " total", " price"}},
      {"date",
       {"wann", "uhrzeit", "um wie viel uhr", "datum", "termin", " when", "what time", " date", " deadline", "frist"}},
  };
  // The blanks at both ends let cues with a border match at the edges, too: "When?" becomes "
  // when? ", which contains " when".
  const std::string said = Format(" {} ", text::Lower(question));
  for (const Fact& fact : kFacts) {
    if (std::ranges::any_of(fact.cues, [&](std::string_view cue) { return said.contains(cue); })) return fact.kind;
  }
  return "";
}

bool NamesAttachment(std::string_view question) {
  return std::ranges::any_of(people::Tokens(question),
                             [](std::string_view word) { return Contains(kAttachments, word); });
}

std::vector<std::string> TermsIn(std::string_view question, std::span<const Party> parties) {
  std::vector<std::string> names;
  for (const Party& party : parties) {
    // Split into single words, since the terms are compared one at a time: for "Anna Berg" both
    // "Anna" and "Bergs" go.
    const std::vector<std::string> words = people::Tokens(party.name);
    names.insert(names.end(), words.begin(), words.end());
  }
  std::vector<std::string> terms = SearchTerms(question);
  std::erase_if(terms, [&](const std::string& term) {
    const auto is_named = [word = people::Normalize(term)](const std::string& name) { return IsNamedBy(word, name); };
    // The term is compared in two spellings: in small letters with the fillers, which keep their
    // umlauts, and normalized with the names, which are tokens.
    return Contains(kFillers, text::Lower(term)) || std::ranges::any_of(names, is_named);
  });
  // Counted in characters, as "ü" takes two bytes and would make a word seem longer. Terms of the
  // same length keep their order.
  std::ranges::stable_sort(terms, std::greater(), [](const std::string& term) { return text::CountCharacters(term); });
  return terms;
}

}  // namespace kesp::pipeline
