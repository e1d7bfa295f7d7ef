/*
 * Works out which of several offered choices a spoken or typed answer means. AnswerTokens brings
 * answers and labels into one form, so that the word lists, PickNamed, PlaceAmong and Score can
 * compare them by plain equality or by word starts. PickCandidate first sorts out refusals and
 * corrections, then tries the cheapest certain reading, a unique name, then a place in the list,
 * and last the best score. Each of these steps relies on the earlier ones having returned, so
 * their order decides what an ambiguous answer such as a bare number means.
 */
#include "pipeline/words/choice.h"

#include <algorithm>

#include "base/contains.h"
#include "base/number.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline::words {
namespace {

// These lists hold words in the form that AnswerTokens gives, such as "fuer" and "aeh"; an entry
// with an umlaut would match nothing.
constexpr std::string_view kFillers[] = {
    "der",  "die",    "das",   "den",   "dem",    "des",    "ein",  "eine", "einen",      "im",     "in",
    "am",   "an",     "auf",   "vom",   "von",    "zum",    "zur",  "bei",  "beim",       "mit",    "um",
    "fuer", "for",    "bitte", "ich",   "meine",  "meinte", "mein", "nimm", "nehme",      "lieber", "nummer",
    "ja",   "jo",     "genau", "ok",    "okay",   "the",    "a",    "on",   "at",         "of",     "please",
    "i",    "mean",   "meant", "one",   "number", "yes",    "yeah", "yep",  "sure",

    "aeh",  "aehm",   "hm",    "hmm",   "uh",     "uhm",    "er",   "erm",  "natuerlich", "doch",   "eher",
    "also", "glaube", "denke", "think",
};

// One of these anywhere in the answer makes it unclear, since "Nicht die erste" tells only what is
// not meant.
constexpr std::string_view kRefusals[] = {"nicht", "kein", "keine", "keinen", "not", "dont", "neither"};

// Before another choice they take back only what was said: "Nein warte, den zweiten".
constexpr std::string_view kCorrections[] = {"nein", "nee", "no", "nope"};

constexpr std::string_view kArticles[] = {"der", "die", "das", "den", "dem", "the"};

// None of these may be a filler: PickCandidate looks for them after the fillers are gone.
constexpr std::string_view kSeveral[] = {"beide", "beiden", "alle", "egal", "both", "all", "any", "either"};

constexpr std::string_view kAll[] = {"alle", "beide", "beiden", "saemtliche", "all", "both", "them"};

// The row is the place counted from 0, so a new row belongs at the end and in order.
constexpr std::string_view kOrdinals[][5] = {
    {"erste", "ersten", "erster", "erstes", "first"},         {"zweite", "zweiten", "zweiter", "zweites", "second"},
    {"dritte", "dritten", "dritter", "drittes", "third"},     {"vierte", "vierten", "vierter", "viertes", "fourth"},
    {"fuenfte", "fuenften", "fuenfter", "fuenftes", "fifth"}, {"sechste", "sechsten", "sechster", "sechstes", "sixth"},
    {"siebte", "siebten", "siebter", "siebtes", "seventh"},   {"achte", "achten", "achter", "achtes", "eighth"},
    {"neunte", "neunten", "neunter", "neuntes", "ninth"},     {"zehnte", "zehnten", "zehnter", "zehntes", "tenth"},
};
constexpr std::string_view kLast[] = {"letzte", "letzten", "letzter", "letztes", "last"};
constexpr std::string_view kLastButOne[] = {"vorletzte", "vorletzten", "vorletzter", "vorletztes"};

// Alone it is the first: "Welches Teammeeting?" – "Das nächste"
constexpr std::string_view kNext[] = {"naechste", "naechsten", "naechster", "naechstes", "next"};

// The row plus one is the number. "one" is not in the first row because it is often no number, as
// in "the big one"; AnswerTokens decides that by the word before it.
constexpr std::string_view kNumbers[][2] = {
    {"eins", ""},      {"zwei", "two"},  {"drei", "three"},   {"vier", "four"},
    {"fuenf", "five"}, {"sechs", "six"}, {"sieben", "seven"}, {"acht", "eight"},
    {"neun", "nine"},  {"zehn", "ten"},  {"elf", "eleven"},   {"zwoelf", "twelve"},
};

// "Halb sieben" is 6:30, and so is "half past six".
void ReadHalfHours(std::vector<std::string>& tokens) {
  for (size_t i = 1; i < tokens.size(); ++i) {
    const bool past = i > 1 && tokens[i - 2] == "half" && tokens[i - 1] == "past";
    if (!past && tokens[i - 1] != "halb") continue;
    int hour = ParseNumber<int>(tokens[i]).value_or(0);
    if (hour == 0) continue;
    // The German form names the coming hour, so 7 becomes 6 and 1 becomes 12.
    if (!past) hour = hour == 1 ? 12 : hour - 1;
    // The number of tokens stays the same: "half past 6" becomes "6", "30", "30". The double "30"
    // does no harm, as words are only looked up in a label.
    tokens[past ? i - 2 : i - 1] = std::to_string(hour);
    if (past) tokens[i - 1] = "30";
    tokens[i] = "30";
  }
}

// How many of the words that tell anything the label has. All words count for more than any of them, and more still
// when none is only the start of one.
size_t Score(std::span<const std::string> words, std::span<const std::string> label) {
  constexpr size_t kLong = 4;  // short words are in many labels
  const auto mentioned = [&](const std::string& word) { return Mentions(label, word); };
  // With two words this gives 4 when both are whole words of the label and 3 when one is only a
  // start. The count below reaches 1 at most, as at least one word is missing there. The words
  // must not be empty, or every label would pass.
  if (std::ranges::all_of(words, mentioned)) {
    const bool exact = std::ranges::all_of(words, [&](const std::string& word) { return Contains(label, word); });
    return words.size() + (exact ? 2 : 1);
  }
  return static_cast<size_t>(std::ranges::count_if(words, [&](const std::string& word) {
    return (text::IsNumber(word) || text::CountCharacters(word) >= kLong) && mentioned(word);
  }));
}

}  // namespace

// The tests that need fillers or corrections read the words before these are erased. PickNamed
// gets the utterance and not the words, as it drops fillers itself.
Pick PickCandidate(std::string_view utterance, std::span<const core::Choice> choices, size_t read_out) {
  utterance = Corrected(utterance);
  std::vector<std::string> words = AnswerTokens(utterance);
  if (words.empty()) return {};
  const auto has = [&words](std::span<const std::string_view> listed) {
    return std::ranges::any_of(words, [&](const std::string& word) { return Contains(listed, word); });
  };
  const bool points = Contains(kArticles, words.front());  // "Den anderen"
  const bool refused = has(kRefusals);
  const bool corrects = has(kCorrections);
  std::erase_if(words, [](const std::string& word) { return IsFiller(word) || Contains(kCorrections, word); });
  // Only fillers are left of "Ja genau bitte", which agrees to something without telling to what.
  if (refused || words.empty()) return {.unclear = true};
  if (corrects && choices.size() == 1) {  // "Nein, Katja" names somebody new, "Nein, die andere Anna" nobody
    const std::vector<std::string> label = AnswerTokens(choices[0].label);
    return {.unclear = std::ranges::any_of(words, [&](const std::string& word) { return Mentions(label, word); })};
  }

  // A name goes before a place: with "Erste Rate zahlen", "Milch kaufen" and "Zweite Rate zahlen",
  // "Die zweite Rate" is the third entry, while its place alone would give the milk.
  if (const std::optional<size_t> named = PickNamed(utterance, choices)) return {named};
  const size_t heard = std::min(read_out, choices.size());
  // PlaceAmong returns the first place it finds, so a second look at the reversed words finds the
  // last one. If they differ, the answer names two.
  if (const std::optional<size_t> place = PlaceAmong(words, heard)) {
    std::ranges::reverse(words);
    const bool is_one = PlaceAmong(words, heard) == place;  // "Die erste und die zweite" are two
    return is_one ? Pick{place} : Pick{.unclear = true};
  }

  Pick best;
  size_t highest = 0;
  for (size_t i = 0; i < choices.size(); ++i) {
    const size_t score = Score(words, AnswerTokens(choices[i].label));
    if (score == 0 || score < highest) continue;
    // Choices with equal values are one thing, so equal scores among them are no tie and the later
    // index stays. Any other tie clears the choice until a higher score comes.
    const bool is_same = best.choice && choices[*best.choice].value == choices[i].value;  // by another name
    const bool tie = score == highest && !is_same;
    best = {.choice = tie ? std::nullopt : std::optional(i), .unclear = tie};
    highest = score;
  }
  best.several = highest == 0 && has(kSeveral);
  // "Den anderen" or "Beide" still answers the question. Longer utterances that mention no label,
  // like "Wie spät ist es", are left as no answer, so that they can be something else.
  if (highest == 0) best.unclear = words.size() <= 2 && (points || best.several);
  // A score up to the number of words means that some word is not in the label: "Anna Müller"
  // scores 1 of 2 for Anna Weber, whereas "Anna Weber" scores 4.
  if (corrects && highest <= words.size() && best.choice) return {.unclear = true};  // "Nein, Anna Müller" is no Weber
  return best;
}

std::optional<size_t> PickNamed(std::string_view utterance, std::span<const core::Choice> choices) {
  std::vector<std::string> words = AnswerTokens(utterance);
  std::erase_if(words, IsFiller);
  // Without this an answer of mere fillers would fit every label.
  if (words.empty()) return std::nullopt;
  const bool has_number = std::ranges::any_of(words, text::IsNumber);
  std::vector<size_t> named;
  std::vector<size_t> exactly;  // "um sieben" is 7 Uhr rather than 7:30
  for (size_t i = 0; i < choices.size(); ++i) {
    const std::vector<std::string> label = AnswerTokens(choices[i].label);
    if (!std::ranges::all_of(words, [&](const std::string& word) { return Contains(label, word); })) continue;
    named.push_back(i);
    const auto is_said = [&words](const std::string& word) { return !text::IsNumber(word) || Contains(words, word); };
    if (has_number && std::ranges::all_of(label, is_said)) exactly.push_back(i);
  }
  // Labels with a number that was not said drop out here, but only if the answer has a number.
  // Otherwise "Den Timer" would pick "Pizza-Timer" over "Timer über 5 Minuten" just for having
  // none.
  if (named.size() > 1) named = exactly;
  return named.size() == 1 ? std::optional(named.front()) : std::nullopt;
}

bool MeansAll(std::string_view utterance) {
  std::vector<std::string> words = AnswerTokens(utterance);
  // Numbers go too, so that "alle drei" counts; the number is not compared with how many choices
  // there are. "Drei" alone leaves no word and is false.
  std::erase_if(words, [](const std::string& word) { return IsFiller(word) || text::IsNumber(word); });
  return !words.empty() && std::ranges::all_of(words, [](const std::string& word) { return Contains(kAll, word); });
}

std::vector<std::string> AnswerTokens(std::string_view text) {
  std::string joined;  // without apostrophes, so that "don't" stays one word
  while (!text.empty()) {
    const char32_t character = Folded(text::Next(text));
    if (character != '\'') text::Append(joined, character);
  }
  std::vector<std::string> tokens = people::Tokens(joined);
  for (std::string& token : tokens) {
    const auto number = std::ranges::find_if(kNumbers, [&](const auto& words) { return Contains(words, token); });
    if (number != std::end(kNumbers)) token = std::to_string(number - std::begin(kNumbers) + 1);
  }
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i] == "one" && (i == 0 || tokens[i - 1] == "number")) tokens[i] = "1";  // else it is "the big one"
  }
  // This comes last because it reads the hour as digits: "halb sieben" must be "halb 7" by now.
  ReadHalfHours(tokens);
  return tokens;
}

bool IsFiller(std::string_view token) { return Contains(kFillers, token); }

bool Mentions(std::span<const std::string> label, std::string_view token) {
  constexpr size_t kShortestStart = 3;
  // Numbers must match whole, or "250" would find "2500". Length is counted in characters, not
  // bytes.
  const bool may_begin = !text::IsNumber(token) && text::CountCharacters(token) >= kShortestStart;
  return std::ranges::any_of(
      label, [&](std::string_view word) { return may_begin ? word.starts_with(token) : word == token; });
}

std::optional<size_t> PlaceAmong(std::span<const std::string> tokens, size_t count) {
  for (const std::string& token : tokens) {
    const auto ordinal = std::ranges::find_if(kOrdinals, [&](const auto& words) { return Contains(words, token); });
    const auto place = static_cast<size_t>(ordinal - std::begin(kOrdinals));
    // An ordinal beyond the count is passed over, and the later words may still name a place.
    if (ordinal != std::end(kOrdinals) && place < count) return place;
    if (Contains(kLast, token) && count > 0) return count - 1;
    if (Contains(kLastButOne, token) && count > 1) return count - 2;
  }
  if (tokens.size() == 1 && Contains(kNext, tokens[0]) && count > 0) return 0;
  // A number counts as a place only when alone, so the 5 in "5 Minuten" is none. Zero and anything
  // unreadable both end as 0, which the next line turns down before the subtraction could wrap.
  const size_t number = tokens.size() == 1 ? ParseNumber<size_t>(tokens[0]).value_or(0) : 0;
  return 0 < number && number <= count ? std::optional(number - 1) : std::nullopt;
}

}  // namespace kesp::pipeline::words
