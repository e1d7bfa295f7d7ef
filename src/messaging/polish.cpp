/*
 * Corrects dictated text with a model, but takes the answer only if it still says the same.
 * Polisher::Polish first makes a tidied text to fall back on, then looks for a kept result, then
 * asks the model and hands the answer to WhyRefused. That function runs through simple checks on
 * length, numbers, links, marks and negations before it compares word by word, and names the first
 * reason it finds. Accepted and refused results are both kept for a while, under a mutex.
 */
#include "messaging/polish.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/hash.h"
#include "base/number_words.h"
#include "base/text.h"
#include "people/similarity.h"

namespace kesp::messaging {
namespace {

constexpr std::chrono::minutes kKept(30);
constexpr size_t kShortWord = 4;  // in characters: "und", "dass"
constexpr std::string_view kMarks = ",.!?;:";

constexpr std::string_view kHesitations[] = {"äh", "ähm", "öh", "öhm", "hm", "hmm", "uh", "uhm", "erm"};

// Compared with the output of WordsOf, so entries must be in lower case and without apostrophes:
// "don't" arrives as "dont".
constexpr std::string_view kNegations[] = {
    "nicht",  "nichts",  "nie",    "niemals", "niemand", "niemanden", "niemandem", "nirgends", "nirgendwo",
    "kein",   "keine",   "keinen", "keinem",  "keiner",  "keines",    "keins",     "ohne",     "weder",
    "nein",   "no",      "not",    "never",   "nothing", "nobody",    "none",      "nowhere",  "without",
    "cannot", "neither", "nor",    "dont",    "cant",    "wont",      "isnt",      "arent",    "didnt",
    "doesnt", "wasnt",   "werent", "couldnt", "havent",  "hasnt",     "hadnt",     "wouldnt",  "shouldnt",
};

// Days and months that are one slip away from another.
constexpr std::string_view kDates[] = {
    "montag",   "sonntag", "dienstag", "donnerstag", "monday", "sunday",  "tuesday",
    "thursday", "juni",    "juli",     "june",       "july",   "january", "february",
};

using Words = std::vector<std::string>;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// In lower case, without what stands between them. What an apostrophe joins is one word, as people also type it.
Words WordsOf(std::string_view text) {
  Words words;
  bool goes_on = false;
  while (!text.empty()) {
    const char32_t character = text::Next(text);
    // Leaves goes_on as it is, so the letters after the apostrophe join the same word: "geht's"
    // becomes "gehts".
    if (character == U'\'' || character == U'’') continue;
    const bool belongs = text::IsLetter(character) || text::IsDigit(character);
    if (belongs && !goes_on) words.emplace_back();
    if (belongs) text::Append(words.back(), text::Lower(character));
    goes_on = belongs;
  }
  return words;
}

bool HasDigit(std::string_view word) { return std::ranges::any_of(word, IsDigit); }

// Whether `word` may stand for the dictated one.
bool IsNear(std::string_view dictated, std::string_view word) {
  if (dictated == word) return true;
  // Digits must match exactly, and number words must mean the same: "eleven" and "seven" are just
  // two slips apart.
  if (HasDigit(dictated) || HasDigit(word) || NumberOf(dictated) != NumberOf(word)) return false;
  if (Contains(kDates, dictated) && Contains(kDates, word)) return false;
  // The limit depends on the dictated word, so the order of the arguments matters: two slips from
  // six characters on, otherwise one. "weis" and "weiß" differ by one. By this measure alone
  // "sonntag" would pass for "montag", which is why dates are ruled out above.
  return people::DamerauLevenshtein(dictated, word) <= (text::CountCharacters(dictated) >= 6 ? 2 : 1);
}

std::vector<std::string_view> Matches(const Expression& expression, std::string_view text) {
  std::vector<std::string_view> matches;
  // These are views, not copies, so the text must outlive the result.
  for (const Match& match : expression.FindAll(text)) matches.push_back(match[0]);
  return matches;
}

bool HasNewLink(std::string_view dictated, std::string_view answer) {
  static const Expression kLink(R"((?i)(https?://\S+|www\.\S+|\S+@\S+\.\S+|@\S+:\S+))");
  const std::string known = text::Lower(dictated);
  return std::ranges::any_of(Matches(kLink, answer), [&known](std::string_view link) {
    // A full stop after the link belongs to the sentence and would hide that the link was
    // dictated.
    link = text::TrimEnd(link, ".,!?");
    return !known.contains(text::Lower(link));
  });
}

bool HasMarkup(std::string_view text) { return text.find_first_of("*_#`>|~[]") != std::string_view::npos; }

int64_t CountEmoji(std::string_view text) {
  return std::ranges::count_if(text::Characters(text),
                               [](char32_t c) { return c >= 0x1F000 || (c >= 0x2600 && c <= 0x27BF); });
}

int64_t CountNegations(const Words& words) {
  return std::ranges::count_if(words, [](const std::string& word) { return Contains(kNegations, word); });
}

// Whether the answer says the dictated words one by one. Two words may have become one, or one two.
bool SaysTheSame(const Words& dictated, const Words& answer) {
  // How many words of each are told, and whether a new one has come.
  using Place = std::tuple<size_t, size_t, bool>;
  // The places still to be tried. Every step leads to a greater place in the order of the set, so
  // taking the smallest first visits each place at most once and the search ends.
  std::set<Place> open = {{0, 0, false}};
  const auto near = [](const std::string& a, const std::string& b) { return IsNear(a, b); };
  while (!open.empty()) {
    const auto [i, j, has_new] = open.extract(open.begin()).value();
    const size_t left = dictated.size() - i;
    const size_t to_come = answer.size() - j;
    if (left == 0 && to_come == 0) return true;
    if (left > 0 && to_come > 0 && near(dictated[i], answer[j])) open.emplace(i + 1, j + 1, has_new);
    // "zu hause" for "zuhause"; the next line takes "sommerfest" for "sommer fest".
    if (left > 1 && to_come > 0 && near(dictated[i] + dictated[i + 1], answer[j])) open.emplace(i + 2, j + 1, has_new);
    if (left > 0 && to_come > 1 && near(dictated[i], answer[j] + answer[j + 1])) open.emplace(i + 1, j + 2, has_new);

    // The second "ich" of "ich ich komme" may go, but a repeated digit is part of a number and
    // must be told.
    const bool is_repeated = left > 0 && i > 0 && dictated[i] == dictated[i - 1] && !HasDigit(dictated[i]);
    if (left > 0 && (is_repeated || Contains(kHesitations, dictated[i]))) open.emplace(i + 1, j, has_new);
    // has_new stays set on the way to the end, so one short word may come in the whole answer, not
    // one at each place.
    if (to_come > 0 && !has_new && text::CountCharacters(answer[j]) <= kShortWord) open.emplace(i, j + 1, true);
  }
  return false;
}

// Names what makes an answer another text.
std::string_view Difference(const Words& dictated, const Words& answer) {
  // Called when the comparison has failed, to find a label. Missing words end up as "order" too:
  // "Wir kommen morgen." lacks "vielleicht" but brings nothing new.
  int unknown = 0;
  for (const std::string& word : answer) {
    if (std::ranges::any_of(dictated, [&word](const std::string& said) { return IsNear(said, word); })) continue;
    if (text::CountCharacters(word) > kShortWord) return "new word";
    if (++unknown == 2) return "new words";
  }
  return "order";
}

}  // namespace

std::string Tidy(std::string_view text) {
  const std::string line = text::OneLine(text);
  std::string tidy;
  for (size_t i = 0; i < line.size(); ++i) {
    const std::string_view rest = std::string_view(line).substr(i + 1);
    // A smiley keeps its blank.
    const bool is_smiley = rest.size() > 1 && (rest[0] == ':' || rest[0] == ';') && rest[1] != ' ';
    // Reads the byte after the blank, so a blank must not be the last character of the line.
    if (line[i] == ' ' && kMarks.contains(rest[0]) && !is_smiley) continue;
    tidy += line[i];
    std::string_view next = rest;
    // Next takes a character off its argument, hence the copy. In "1,5" a digit follows and no
    // blank is added.
    if (line[i] == ',' && !next.empty() && text::IsLetter(text::Next(next))) tidy += ' ';
  }
  if (tidy.empty()) return tidy;

  tidy = text::Capitalized(tidy);
  const char32_t last = text::Characters(tidy).back();
  if (text::Words(tidy).size() > 3 && (text::IsLetter(last) || text::IsDigit(last))) tidy += '.';
  return tidy;
}

std::string_view WhyRefused(std::string_view dictated, std::string_view answer) {
  static const Expression kNumber(R"(\d+)");
  if (answer.empty()) return "empty";
  const size_t before = text::CountCharacters(dictated);
  const size_t after = text::CountCharacters(answer);
  // For 9 characters the answer may have up to 11 + 8 = 19; for 35 it needs at least 24 - 4 = 20.
  // The 4 is added on the left because subtracting it from a small unsigned number would wrap
  // around.
  if (after > before * 13 / 10 + 8 || after + 4 < before * 7 / 10) return "length";
  // Compares the runs of digits in their order, so "acht" turned into "8" is refused as well.
  if (Matches(kNumber, dictated) != Matches(kNumber, answer)) return "number";
  if (HasNewLink(dictated, answer)) return "link";
  if (HasMarkup(answer) && !HasMarkup(dictated)) return "markup";
  if (CountEmoji(answer) > CountEmoji(dictated)) return "emoji";

  const Words said = WordsOf(dictated);
  const Words words = WordsOf(answer);
  // Must come before the comparison of words, which would let "nie" pass as the one short new
  // word.
  if (CountNegations(said) != CountNegations(words)) return "negation";
  return SaysTheSame(said, words) ? "" : Difference(said, words);
}

Polisher::Polisher(PolishModel model, Now now) : model_(std::move(model)), now_(std::move(now)) {}

Polisher::Polished Polisher::Polish(const Context& ctx, const std::string& language, const std::string& text) {
  Polished polished = {.text = Tidy(text), .rule = "polish:tidy"};
  if (!model_ || polished.text.empty()) return polished;

  // The zero byte keeps language and text apart; without it "de" + "nah" and "den" + "ah" would
  // share a key.
  const std::string key = Sha256Hex(language + '\0' + text);
  const auto is_old = [this](const auto& entry) { return now_() - entry.second.at >= kKept; };
  {
    const std::unique_lock lock(mutex_);
    // Old entries go at each call that gets this far, so no timer is needed and whatever is found
    // next is fresh.
    std::erase_if(kept_, is_old);
    if (const auto known = kept_.find(key); known != kept_.end()) return known->second.polished;
  }

  // The lock is released here. Two callers with the same text may therefore both ask the model,
  // and the later result replaces the earlier.
  const Result<std::string> answer = model_(ctx, language, text);
  // Returns before anything is kept, so a cancelled call does not decide the result for later
  // callers.
  if (!ctx.Alive()) return polished;  // nobody waited for it
  const std::string_view corrected = answer ? text::Trim(*answer) : "";
  const std::string_view reason = answer ? WhyRefused(text, corrected) : "unavailable";
  if (reason.empty()) {
    polished = {.text = std::string(corrected), .rule = "polish:model"};
  } else {
    // The text stays the tidied one. This is kept too, so after a failure the model is not asked
    // again about this text for half an hour.
    polished.rule = Format("polish:rejected:{}", reason);
  }
  const std::unique_lock lock(mutex_);
  kept_.insert_or_assign(key, Kept{.polished = polished, .at = now_()});
  return polished;
}

}  // namespace kesp::messaging
