/*
 * Cuts a phrase into tokens, each with a kind, a value and a uniform text, so that different
 * spellings read alike. The constructor folds the phrase, TakeRewritten swaps idioms of the
 * language for plainer words, and Add splits compounds and ranges. Classify then judges each piece
 * by digits, word table, number and ordinal forms, holidays and filler, in that order. Tokens hold
 * views into the folded phrase, the constant tables and the language's strings, so these must stay
 * in place as long as the tokens are used.
 */
#include "lang/time/tokens.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "base/contains.h"
#include "lang/time/phrase.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

using enum Word;

constexpr size_t kUsualTokens = 16;

struct Entry {
  // Weekdays, dayparts and special words are all stored as a plain integer; the kind tells how to
  // read it back.
  template <class Value = int>
  consteval Entry(std::string_view word, Word kind, Value value = {})
      : word(word), text(word), kind(kind), value(static_cast<int32_t>(value)) {}
  // The kind stays kOther on purpose: Add returns early for any other kind and would never split a
  // text of several words.
  consteval Entry(std::string_view word, std::string_view text) : word(word), text(text) {}

  std::string_view word;
  std::string_view text;  // several words when the one stands for them
  Word kind = kOther;
  int32_t value = 0;
};

// Words are looked up after folding, so a new entry must be spelled in the folded form. A kNumber
// must stay below 60, because its digits come from kNumerals, and from 20 on it must be a round
// ten, because CompoundNumber adds the ones to it.
constexpr WordTable kEntries(std::to_array<Entry>({
    {"null", kNumber, 0},
    {"ein", kNumber, 1},
    {"eins", kNumber, 1},
    {"eine", kNumber, 1},
    {"einer", kNumber, 1},
    {"einem", kNumber, 1},
    {"einen", kNumber, 1},
    {"zwei", kNumber, 2},
    {"zwo", kNumber, 2},
    {"drei", kNumber, 3},
    {"vier", kNumber, 4},
    {"fünf", kNumber, 5},
    {"fuenf", kNumber, 5},
    {"sechs", kNumber, 6},
    {"sieben", kNumber, 7},
    {"acht", kNumber, 8},
    {"neun", kNumber, 9},
    {"zehn", kNumber, 10},
    {"elf", kNumber, 11},
    {"zwölf", kNumber, 12},
    {"zwoelf", kNumber, 12},
    {"dreizehn", kNumber, 13},
    {"vierzehn", kNumber, 14},
    {"fünfzehn", kNumber, 15},
    {"fuenfzehn", kNumber, 15},
    {"sechzehn", kNumber, 16},
    {"siebzehn", kNumber, 17},
    {"achtzehn", kNumber, 18},
    {"neunzehn", kNumber, 19},
    {"zwanzig", kNumber, 20},
    {"dreißig", kNumber, 30},
    {"dreissig", kNumber, 30},
    {"vierzig", kNumber, 40},
    {"fünfzig", kNumber, 50},
    {"fuenfzig", kNumber, 50},

    {"montag", kWeekday, Weekday::monday},
    {"dienstag", kWeekday, Weekday::tuesday},
    {"mittwoch", kWeekday, Weekday::wednesday},
    {"donnerstag", kWeekday, Weekday::thursday},
    {"freitag", kWeekday, Weekday::friday},
    {"samstag", kWeekday, Weekday::saturday},
    {"sonnabend", kWeekday, Weekday::saturday},
    {"sonntag", kWeekday, Weekday::sunday},

    {"montags", kWeekdayAdverb, Weekday::monday},
    {"dienstags", kWeekdayAdverb, Weekday::tuesday},
    {"mittwochs", kWeekdayAdverb, Weekday::wednesday},
    {"donnerstags", kWeekdayAdverb, Weekday::thursday},
    {"freitags", kWeekdayAdverb, Weekday::friday},
    {"samstags", kWeekdayAdverb, Weekday::saturday},
    {"sonnabends", kWeekdayAdverb, Weekday::saturday},
    {"sonntags", kWeekdayAdverb, Weekday::sunday},

    {"januar", kMonth, 1},
    {"jänner", kMonth, 1},
    {"februar", kMonth, 2},
    {"märz", kMonth, 3},
    {"maerz", kMonth, 3},
    {"april", kMonth, 4},
    {"mai", kMonth, 5},
    {"juni", kMonth, 6},
    {"juli", kMonth, 7},
    {"august", kMonth, 8},
    {"september", kMonth, 9},
    {"oktober", kMonth, 10},
    {"november", kMonth, 11},
    {"dezember", kMonth, 12},

    {"früh", kDaypart, Daypart::kFrueh},
    {"frueh", kDaypart, Daypart::kFrueh},
    {"morgens", kDaypart, Daypart::kMorgens},
    {"vormittag", kDaypart, Daypart::kVormittag},
    {"vormittags", kDaypart, Daypart::kVormittag},
    {"mittag", kDaypart, Daypart::kMittag},
    {"mittags", kDaypart, Daypart::kMittag},
    {"nachmittag", kDaypart, Daypart::kNachmittag},
    {"nachmittags", kDaypart, Daypart::kNachmittag},
    {"abend", kDaypart, Daypart::kAbend},
    {"abends", kDaypart, Daypart::kAbend},
    {"nacht", kDaypart, Daypart::kNacht},
    {"nachts", kDaypart, Daypart::kNacht},

    {"eod", kSpecial, Special::kEod},
    {"cob", kSpecial, Special::kEod},
    {"asap", kSpecial, Special::kAsap},
    {"bald", kSpecial, Special::kSoon},
    {"gleich", kSpecial, Special::kSoon},
    {"vorhin", kSpecial, Special::kPast},
    {"gestern", kSpecial, Special::kPast},
    {"neulich", kSpecial, Special::kPast},
    {"vorgestern", kSpecial, Special::kPast},
    {"später", kSpecial, Special::kLater},
    {"spaeter", kSpecial, Special::kLater},
    {"nachher", kSpecial, Special::kLater},
    {"zeitnah", kSpecial, Special::kTimely},
    {"irgendwann", kSpecial, Special::kSomeday},
    {"demnächst", kSpecial, Special::kSoonish},
    {"demnaechst", kSpecial, Special::kSoonish},

    {",", kFiller},
    {"so", kFiller},
    {"also", kFiller},
    {"dann", kFiller},
    {"bitte", kFiller},
    {"jeweils", kFiller},

    {"h", "uhr"},
    {"übers", "über"},
    {"einhalb", "#1.5"},
    {"anderthalb", "#1.5"},
    {"eineinhalb", "#1.5"},
    {"zweieinhalb", "#2.5"},
    {"ganztags", "ganztaegig"},
    {"ganztägig", "ganztaegig"},
    {"wochenendes", "wochenende"},
    {"monatsanfang", "anfang des monats"},
    {"monatsmitte", "mitte des monats"},
    {"monatsende", "ende des monats"},
    {"vierzehntägig", "alle 2 wochen"},
    {"vierzehntäglich", "alle 2 wochen"},
    {"14-tägig", "alle 2 wochen"},
    {"wöchentlich", "jede woche"},
    {"woechentlich", "jede woche"},
    {"monatlich", "jeden monat"},
    {"jährlich", "jedes jahr"},
    {"vierteljährlich", "alle 3 monate"},
    {"q1", "1. quartal"},
    {"q2", "2. quartal"},
    {"q3", "3. quartal"},
    {"q4", "4. quartal"},
}));

// What is left of an ordinal without its ending and its "te": "dritten" leaves "drit".
struct Stem {
  std::string_view text;
  int value;
};

// Of the ordinals that are not formed from their number.
constexpr Stem kStems[] = {{"ers", 1}, {"drit", 3}, {"sieb", 7}, {"ach", 8}};

// "0." to "59.", the largest that can be said.
constexpr auto kNumerals = [] {
  // Three characters hold two digits and the dot, with no terminator; Numeral supplies the length.
  std::array<std::array<char, 3>, 60> numerals{};
  for (size_t value = 0; value < numerals.size(); ++value) {
    const char ones = static_cast<char>('0' + value % 10);
    if (value < 10) numerals[value] = {ones, '.'};
    if (value >= 10) numerals[value] = {static_cast<char>('0' + value / 10), ones, '.'};
  }
  return numerals;
}();

// The value must lie between 0 and 59. The dot is counted in for an ordinal only: 7 gives "7" or
// "7.", 21 gives "21" or "21.". The view points into a constant and may be kept.
std::string_view Numeral(int value, Word kind) {
  const size_t digits = value < 10 ? 1 : 2;
  return {kNumerals[static_cast<size_t>(value)].data(), kind == kOrdinal ? digits + 1 : digits};
}

std::optional<int> SimpleNumber(std::string_view word) {
  const Entry* entry = kEntries.Find(word);
  if (!entry || entry->kind != kNumber) return {};
  return entry->value;
}

// "einundzwanzig".
std::optional<int> CompoundNumber(std::string_view word) {
  constexpr std::string_view kAnd = "und";
  const size_t place = word.find(kAnd);
  if (place == std::string_view::npos) return {};
  const auto ones = SimpleNumber(word.substr(0, place));
  const auto tens = SimpleNumber(word.substr(place + kAnd.size()));
  // "einundzwanzig" splits into 1 and 20 and gives 21. The limits turn away words such as
  // "einundzehn" or "zehnundzwanzig", whose parts are numbers but do not make one.
  if (!ones || *ones < 1 || *ones > 9 || !tens || *tens < 20) return {};
  return *tens + *ones;
}

std::optional<int> SpokenNumber(std::string_view word) {
  const auto simple = SimpleNumber(word);
  return simple ? simple : CompoundNumber(word);
}

// "dritten", "einundzwanzigster".
std::optional<int> SpokenOrdinal(std::string_view word) {
  // At most one letter of inflection goes: "dritten" becomes "dritte", and "dritte" stays as it
  // is.
  if (!word.empty() && std::string_view("nrms").contains(word.back())) word.remove_suffix(1);
  if (!word.ends_with("te")) return {};
  word.remove_suffix(2);
  for (const auto& [text, value] : kStems) {
    if (word == text) return value;
  }
  // This has to come before the "s" is cut off, since in "sechste" that letter belongs to the
  // number. 1 is left out because its ordinal has a stem of its own.
  if (const auto value = SpokenNumber(word); value && *value > 1 && *value < 20) return value;
  if (!word.ends_with('s')) return {};
  word.remove_suffix(1);
  // From 20 on the ordinal is formed with "ste": "einundzwanzigster" shrinks to "einundzwanzigs",
  // then to "einundzwanzig", and gives 21.
  if (const auto value = SpokenNumber(word); value && *value >= 20) return value;
  return {};
}

// "14", "3.".
std::optional<Token> InDigits(std::string_view word) {
  const bool is_ordinal = word.ends_with('.');
  const std::optional<int> value = Digits(word.substr(0, word.size() - (is_ordinal ? 1 : 0)));
  if (!value) return {};
  // The text is the word as written, not a numeral from the table, so the value is not bound to
  // stay below 60.
  return Token{.text = word, .source = word, .word = is_ordinal ? kOrdinal : kNumber, .value = *value};
}

// Gives a spoken number the text of its digits, so that "drei" and "3" look the same to later
// steps, while the source keeps the spoken word. "ein" and its inflected forms may be a mere
// article and are marked so; "eins" can only be the number.
Token Said(std::string_view word, Word kind, int value) {
  return {
      .text = Numeral(value, kind),
      .source = word,
      .word = kind,
      .article = kind == kNumber && value == 1 && word != "eins",
      .value = value,
  };
}

// Takes the next word, or several that stand for others and gives these.
std::string_view TakeRewritten(std::string_view& rest, std::span<const Rewrite> rewrites) {
  const std::string_view all = rest;
  const std::string_view word = TakeWord(rest);
  if (word.empty()) return word;
  const char first = word.front();
  // The first rewrite that matches wins, so of two with the same beginning the longer must stand
  // first in the language's list.
  for (const auto& [words, replacement] : rewrites) {
    // A cheap test on the first word, before TakeWords compares the whole idiom.
    if (words.front() != first || !words.starts_with(word)) continue;
    // Matching runs on a copy, so a failed attempt leaves the rest just behind the first word.
    std::string_view behind = all;
    if (!TakeWords(words, behind)) continue;
    rest = behind;
    return replacement;
  }
  return word;
}

// Where "14-16" and "3.-5." hold their dash; the word's end for others, such as "2026-03-11".
size_t BorderOfRange(std::string_view word) {
  if (!IsDigit(word.front()) || word.find_first_not_of("0123456789.:-") != word.npos) return word.size();
  const size_t dash = std::min(word.find('-'), word.size());
  // Exactly one dash with something behind it makes a range: "14-16" gives 2, while "14-" and
  // "2026-03-11" give the word's size. The word must not be empty, as its first character is read
  // above.
  return word.rfind('-') == dash && dash + 1 < word.size() ? dash : word.size();
}

// Makes "freitags" of "freitag".
void Repeat(Token& weekday) {
  // The adverb is used without a check for null, so each weekday in the table needs its adverb
  // there too. The value stays, being the same day in both entries.
  const Entry* adverb = kEntries.FindIf(weekday.text, [&weekday](const Entry& entry) {
    return entry.kind == kWeekdayAdverb && entry.word.starts_with(weekday.text);
  });
  weekday.text = adverb->word;
  weekday.word = kWeekdayAdverb;
}

// Most words are one token.
void Add(std::string_view word, const Language& language, std::vector<Token>& tokens) {
  const auto add_both = [&](size_t border) {
    tokens.push_back(Classify(word.substr(0, border), language));
    tokens.push_back(Classify(word.substr(border), language));
  };
  const auto is_number = [&](std::string_view part) { return Classify(part, language).word == kNumber; };

  // "kw12" becomes "kw" and "12"; the limit of four characters allows two digits at most.
  if (word.starts_with("kw") && word.size() <= 4 && is_number(word.substr(2))) return add_both(2);
  // "dreimal" becomes "drei" and "mal".
  if (word.ends_with("mal") && is_number(word.substr(0, word.size() - 3))) return add_both(word.size() - 3);
  const Token token = Classify(word, language);
  // A word known as a whole is never split. An entry that merely stands for other words is kOther
  // and goes on to the steps below.
  if (token.word != kOther) return tokens.push_back(token);
  if (const size_t dash = BorderOfRange(word); dash < word.size()) {
    tokens.push_back(Classify(word.substr(0, dash), language));
    // "14-16" now reads like "14 bis 16". The added word has the whole range as its source.
    tokens.push_back({.text = "bis", .source = word});
    tokens.push_back(Classify(word.substr(dash + 1), language));
    return;
  }
  if (const size_t border = BorderOfWeekday(word); border < word.size()) {
    add_both(border);
    // The "s" at the end of "freitagabends" makes the weekday repeat as well, giving "freitags"
    // and "abends". The weekday is the last but one, as add_both has just added two tokens.
    if (word.ends_with('s')) Repeat(tokens[tokens.size() - 2]);
    return;
  }
  if (!token.text.contains(' ')) return tokens.push_back(token);
  // "monatsende" becomes "ende", "des" and "monats", each with the whole word as its source. The
  // pieces go straight to Classify, so an entry's text must consist of words that need no further
  // splitting.
  for (std::string_view rest = token.text; !rest.empty();) {
    tokens.push_back(Classify(TakeWord(rest), language));
    tokens.back().source = word;
  }
}

// Whether the last dot ends a sentence, as in "um 9.", and makes no ordinal.
bool EndsInClock(std::span<const Token> tokens) {
  constexpr std::string_view kClockWords[] = {"um",   "gegen",   "ca",          "circa", "etwa", "ungefähr",
                                              "halb", "viertel", "dreiviertel", "vor",   "nach", "uhr"};
  // The source is tested because it still has the dot as written. "um 9." qualifies, but "am 9."
  // does not and keeps its ordinal.
  if (tokens.size() < 2 || tokens.back().source.size() < 2 || !tokens.back().source.ends_with('.')) return false;
  return Contains(kClockWords, tokens[tokens.size() - 2].text);
}

}  // namespace

Token Classify(std::string_view word, const Language& language) {
  if (const auto digits = InDigits(word)) return *digits;
  if (const Entry* entry = kEntries.Find(word)) {
    if (entry->kind == kNumber) return Said(word, kNumber, entry->value);
    // The text may differ from the source here: "h" gets the text "uhr".
    return {.text = entry->text, .source = word, .word = entry->kind, .value = entry->value};
  }
  if (const auto number = CompoundNumber(word)) return Said(word, kNumber, *number);
  if (const auto ordinal = SpokenOrdinal(word)) return Said(word, kOrdinal, *ordinal);
  for (const Holiday& holiday : language.holidays.days()) {
    if (word == holiday.name) return {.text = holiday.name, .source = word, .word = kHoliday};
  }
  const bool is_filler = !word.empty() && word == language.filler;
  return {.text = word, .source = word, .word = is_filler ? kFiller : kOther};
}

size_t BorderOfWeekday(std::string_view word) {
  // Returns the length of the weekday when a daypart follows directly, and the word's size when
  // there is nothing to split: "montagabend" gives 6, "montags" gives 7.
  const Entry* weekday = kEntries.FindIf(
      word, [word](const Entry& entry) { return entry.kind == kWeekday && word.starts_with(entry.word); });
  if (!weekday) return word.size();
  const std::string_view rest = word.substr(weekday->word.size());
  const Entry* daypart = kEntries.Find(rest);
  // "morgen" is tested by itself because the table has no daypart of that spelling, only
  // "morgens".
  return rest == "morgen" || (daypart && daypart->kind == kDaypart) ? weekday->word.size() : word.size();
}

Tokens::Tokens(std::string_view phrase, const Language& language) : words_(Fold(phrase)) {
  tokens_.reserve(kUsualTokens);
  std::string_view rest = words_;
  while (!rest.empty()) {
    // A replacement may hold several words, hence the inner loop; an empty one would make the
    // idiom vanish without a token.
    std::string_view words = TakeRewritten(rest, language.rewrites);
    while (!words.empty()) Add(TakeWord(words), language, tokens_);
  }
  if (EndsInClock(tokens_)) {
    Token& last = tokens_.back();
    // Reading the source again without its dot turns the ordinal "9." into the number 9, and the
    // unknown word "neun." into the same.
    last = Classify(last.source.substr(0, last.source.size() - 1), language);
  }
}

std::string Tokens::Joined() const {
  std::string joined;
  for (const Token& token : tokens_) {
    if (!joined.empty()) joined += ' ';
    // The uniform texts are joined, not the sources, so the tokens of "drei h" give "3 uhr".
    // Fillers are included.
    joined += token.text;
  }
  return joined;
}

}  // namespace kesp::lang::time
