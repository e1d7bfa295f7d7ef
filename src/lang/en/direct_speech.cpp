// "that I'm late" is sent as it stands; "whether he can come" is "Can you come?". What is made here goes out in the
// user's name, so a clause whose parts are not beyond doubt gives nothing.
#include <algorithm>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "lang/en/speech.h"
#include "lang/speech/clause.h"
#include "lang/speech/reader.h"

namespace kesp::lang::en {
namespace {

using speech::Joined;
using speech::Reader;
using text::IsCapitalized;
using Words = std::span<const std::string_view>;

// Verbs that may open a question. "had" is missing: "whether he had lunch" is not "Had you lunch?".
constexpr struct Auxiliary {
  std::string_view word;
  std::string_view with_you;
} kAuxiliaries[] = {
    {"can", "can"},     {"could", "could"}, {"will", "will"},   {"would", "would"}, {"should", "should"},
    {"shall", "shall"}, {"may", "may"},     {"might", "might"}, {"must", "must"},   {"am", "are"},
    {"is", "are"},      {"are", "are"},     {"was", "were"},    {"were", "were"},   {"has", "have"},
    {"have", "have"},   {"does", "do"},     {"do", "do"},       {"did", "did"},
};

// Other verbs that people ask for: "whether she needs the car" is "Do you need the car?".
constexpr std::pair<std::string_view, std::string_view> kVerbs[] = {
    {"needs", "need"}, {"wants", "want"},   {"likes", "like"}, {"knows", "know"},
    {"comes", "come"}, {"brings", "bring"}, {"feels", "feel"}, {"remembers", "remember"},
    {"gets", "get"},   {"leaves", "leave"}, {"goes", "go"},    {"arrives", "arrive"},
};

// They may mean whoever reads them, who would take them for somebody else.
constexpr std::string_view kOthers[] = {
    "they", "them", "their", "theirs", "themselves", "you", "your", "yours", "yourself", "yourselves",
};

// Likewise, but for a woman and for a man.
constexpr std::string_view kHim[] = {"he", "him", "his", "himself"};
constexpr std::string_view kHer[] = {"she", "her", "hers", "herself"};

constexpr std::string_view kArticles[] = {"the", "a", "an", "our", "my", "this", "that", "these", "those"};

// Subjects of one word.
constexpr std::string_view kPronouns[] = {
    "i",         "we",         "it",      "this",     "that",   "these",   "those",    "there",  "everyone",
    "everybody", "everything", "someone", "somebody", "anyone", "anybody", "anything", "nobody", "nothing",
};

// No noun phrase goes on after these: "the plumber thinks it", "the shop still".
constexpr std::string_view kNoSubjects[] = {
    "think", "thinks", "thought", "say",      "says", "said",   "know",   "knows", "knew",
    "hope",  "hopes",  "believe", "believes", "feel", "feels",  "guess",  "hear",  "heard",
    "who",   "what",   "which",   "if",       "want", "wants",  "need",   "needs", "like",
    "likes", "still",  "already", "also",     "just", "really", "always", "never",
};

// ... and none ends with these.
constexpr std::string_view kNoEnds[] = {"and", "or", "but", "i", "we", "it", "that"};

// What follows the apostrophe of "I'm", and the word that it stands for.
constexpr std::pair<std::string_view, std::string_view> kShortForms[] = {
    {"m", "am"}, {"re", "are"}, {"ll", "will"}, {"s", "is"}};

// Before these "'s" is no "has": "she's home", not "she's called".
constexpr std::string_view kStates[] = {"home", "here", "there", "in",    "at",    "on",     "up",  "back",
                                        "free", "ok",   "okay",  "ready", "awake", "asleep", "sick"};

// A clause may follow these: "is it okay if I come late".
constexpr std::string_view kConjunctions[] = {
    "if",  "that",  "who", "whom",  "what",   "which", "where",   "when",
    "how", "while", "why", "until", "before", "after", "because", "since",
};

// After "is" and "has" they begin another clause: "she is there call me".
constexpr std::string_view kCommands[] = {"add",    "ask",  "bring",  "buy",  "call", "check", "close", "come", "drive",
                                          "eat",    "feed", "get",    "give", "go",   "grab",  "leave", "let",  "make",
                                          "pick",   "put",  "remind", "say",  "see",  "send",  "start", "stay", "stop",
                                          "switch", "take", "tell",   "text", "turn", "wait",  "write"};

bool IsContraction(std::string_view word) { return word.contains('\'') || word.contains("’"); }

// "He" of "He's".
std::string_view Plain(std::string_view word) { return word.substr(0, std::min(word.find('\''), word.find("’"))); }
std::string Stem(std::string_view word) { return text::Lower(Plain(word)); }

const Auxiliary* FindAuxiliary(std::string_view word) {
  const auto* const found = std::ranges::find(kAuxiliaries, word, &Auxiliary::word);
  return found == std::end(kAuxiliaries) ? nullptr : found;
}

bool MayMean(std::string_view word, Reader reader) {
  const std::string stem = Stem(word);
  return Contains(kOthers, stem) || (Contains(kHim, stem) && reader != Reader::kWoman) ||
         (Contains(kHer, stem) && reader != Reader::kMan);
}

bool MayMean(Words words, Reader reader) {
  return std::ranges::any_of(words, [reader](std::string_view word) { return MayMean(word, reader); });
}

// "she's home" as "she is home".
std::vector<std::string_view> SpelledOut(Words words) {
  std::vector<std::string_view> spelled(words.begin(), words.end());
  const std::string_view pronoun = Plain(words.front());
  const std::string_view ending = words.front().substr(pronoun.size());
  const std::string stem = Stem(pronoun);
  const bool is_pronoun = stem == "he" || stem == "she" || Contains(kPronouns, stem);
  for (const auto& [form, verb] : kShortForms) {
    if (!is_pronoun || words.size() < 2 || ending.empty() || !ending.ends_with(form)) continue;
    if (form == "s" && !words[1].ends_with("ing") && !Contains(kStates, words[1])) continue;
    spelled.front() = pronoun;
    spelled.insert(spelled.begin() + 1, verb);
    break;
  }
  return spelled;
}

// "the new plumber", "Anna's flight", "Anna and Bob Smith".
bool IsNounPhrase(Words words) {
  const Words later = words.subspan(1);
  if (IsContraction(words.front())) return later.size() == 1 && !IsCapitalized(later.front());
  if (!Contains(kArticles, text::Lower(words.front()))) {
    return std::ranges::all_of(words, [](std::string_view word) { return IsCapitalized(word) || word == "and"; });
  }
  return !later.empty() && !Contains(kNoEnds, text::Lower(later.back())) &&
         std::ranges::none_of(later, [](std::string_view word) { return Contains(kNoSubjects, word); });
}

// Whether the verb, with these words behind it, may leave its place.
bool MayOpen(std::string_view verb, Words rest) {
  const std::string_view next = rest.front();
  if (verb.starts_with('d')) return next == "not";  // else it is no auxiliary: "he did the laundry"
  if (verb.starts_with("ha") && next == "to") return false;
  const bool is_noun = FindAuxiliary(next) || ((verb == "can" || verb == "will") && next.ends_with('s'));
  return !is_noun;  // "the trash can is full"
}

// "it's", "I'll" and "don't", but not "Anna's".
bool HoldsVerb(std::string_view word) {
  return IsContraction(word) && (!word.ends_with('s') || Contains(kPronouns, Stem(word)));
}

// Whether a second verb follows, which would stay as it was: "he is coming and wants dinner", "he is there call me".
bool GoesOn(std::string_view verb, Words rest) {
  const bool is_state = verb == "am" || verb == "is" || verb == "are" || verb == "was" || verb == "were" ||
                        verb == "has" || verb == "have";
  for (size_t i = 1; i < rest.size(); ++i) {
    const std::string_view previous = rest[i - 1];
    const std::string word = Stem(rest[i]);
    const bool is_joined = previous == "and" || previous == "or" || previous == "but";
    const bool is_auxiliary = FindAuxiliary(word) && (is_joined || (word != "have" && word != "do"));
    if (previous == "that" && is_auxiliary) return true;  // "he can come that would be great"
    if (Contains(kConjunctions, previous)) return false;
    if (previous == "to" || Contains(kArticles, previous)) continue;
    if (is_auxiliary || word == "i" || word == "we" || HoldsVerb(rest[i])) return true;
    if ((is_joined && word.ends_with('s')) || (is_state && Contains(kCommands, word))) return true;
  }
  return false;
}

// The subject as it stands in a question.
std::optional<std::string> Subject(Words words, Reader reader) {
  const std::string first = text::Lower(words.front());
  const Words later = words.subspan(1);
  if (later.empty() && (first == "he" || first == "she")) return MayMean(first, reader) ? "you" : first;
  if (later.empty() && Contains(kPronouns, first)) return first == "i" ? "I" : first;
  if (MayMean(words, reader) || !IsNounPhrase(words)) return std::nullopt;
  return Contains(kArticles, first) ? first + " " + Joined(later) : Joined(words);
}

// The question of a verb that does not open one itself. Whoever speaks has it in its plain form: "if we need milk".
std::optional<std::string> WithDo(Words words, Reader reader) {
  const std::optional<std::string> subject = Subject(words.first(1), reader);
  const bool is_speaker = (subject == "I" || subject == "we") && (words[1] == "need" || words[1] == "want");
  const auto* const verb = std::ranges::find_if(
      kVerbs, [&](const auto& forms) { return words[1] == (is_speaker ? forms.second : forms.first); });
  const Words rest = words.subspan(2);
  const bool is_whole = verb != std::end(kVerbs) && (is_speaker || subject == "you");
  if (!is_whole || MayMean(rest, reader) || (!rest.empty() && GoesOn(words[1], rest))) return std::nullopt;
  return text::OneLine(Format("Do {} {} {}", *subject, verb->second, Joined(rest))) + "?";
}

std::optional<std::string> Question(Words words, Reader reader) {
  if (words.size() > 2) {
    if (std::optional<std::string> question = WithDo(words, reader)) return question;
  }
  constexpr size_t kLongestSubject = 4;
  const Words places = words.subspan(1, std::min(words.size() - 1, kLongestSubject));
  const auto verb = std::ranges::find_if(places, FindAuxiliary);
  const size_t length = static_cast<size_t>(verb - places.begin()) + 1;
  if (verb == places.end() || length + 1 == words.size()) return std::nullopt;

  const Words rest = words.subspan(length + 1);
  const auto subject = Subject(words.first(length), reader);
  if (!subject || !MayOpen(*verb, rest) || MayMean(rest, reader) || GoesOn(*verb, rest)) return std::nullopt;
  if (subject == "I" && (*verb == "is" || *verb == "are")) return std::nullopt;
  const std::string_view opening = subject == "you" ? FindAuxiliary(*verb)->with_you : *verb;
  return Format("{} {} {}?", text::Capitalized(opening), *subject, Joined(rest));
}

// "when she's coming home", "where the key is": behind its first word this is asked as "whether …" is.
std::optional<std::string> Asked(std::string_view opener, Words words, Reader reader) {
  std::optional<std::string> question = words.size() > 1 ? WithDo(words, reader) : std::nullopt;
  if (!question) question = Question(words, reader);
  const Auxiliary* const verb = FindAuxiliary(words.back());
  if (!question && verb != nullptr && words.size() > 1) {
    const std::optional<std::string> subject = Subject(words.first(words.size() - 1), reader);
    if (subject) question = Format("{} {}?", subject == "you" ? verb->with_you : verb->word, *subject);
  }
  if (!question) return std::nullopt;
  return Format("{} {}{}", text::Capitalized(opener), text::Lower(question->substr(0, 1)), question->substr(1));
}

// "I miss her" speaks of whoever reads it, as nothing else does that may mean them.
std::optional<std::string> Affection(Words words, Reader reader) {
  constexpr std::string_view kFeelings[] = {"love", "miss", "adore", "proud", "thinking"};
  constexpr std::string_view kOthersToo[] = {"i",  "i'm", "i’m",  "we",     "we're", "we’re", "am",    "are", "of",
                                             "so", "all", "very", "really", "still", "much",  "about", "lot", "a"};
  const auto is_reader = [reader](std::string_view word) {
    return (word == "her" && reader != Reader::kMan) || (word == "him" && reader != Reader::kWoman);
  };
  const auto is_feeling = [&](std::string_view word) { return Contains(kFeelings, word); };
  const bool is_plain = std::ranges::count_if(words, is_reader) == 1 && std::ranges::count_if(words, is_feeling) == 1 &&
                        std::ranges::all_of(words, [&](std::string_view word) {
                          return is_reader(word) || is_feeling(word) || Contains(kOthersToo, text::Lower(word));
                        });
  constexpr std::string_view kSpeakers[] = {"i", "we"};
  if (!is_plain || !Contains(kSpeakers, Stem(words.front()))) return std::nullopt;
  std::vector<std::string_view> direct(words.begin(), words.end());
  std::ranges::replace_if(direct, is_reader, "you");
  return text::Capitalized(Joined(direct));
}

// What follows "that" is sent as it stands. Only a noun is no reported speech: "that photo of the kids".
std::optional<std::string> Statement(Words words, Reader reader) {
  const std::string first = Stem(words.front());
  const bool has_subject = IsCapitalized(words.front()) || Contains(kPronouns, first) || Contains(kArticles, first);
  const bool has_verb =
      std::ranges::any_of(words, [](std::string_view word) { return IsContraction(word) || FindAuxiliary(word); });
  if (words.size() < 2 || !(has_subject || has_verb) || MayMean(words, reader)) return std::nullopt;
  return text::Capitalized(Joined(words));
}

}  // namespace

std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                  bool /*informal*/) {
  const std::string opener = text::Lower(text::Trim(word));
  const std::vector<std::string_view> words = speech::ClauseWords(content);
  if (words.empty() || text::Lower(words.front()) == opener) return std::nullopt;  // the word was left in the content
  const Reader reader = speech::ReaderOf(recipient);
  if (opener == "that") {
    std::optional<std::string> affection = Affection(words, reader);
    return affection ? affection : Statement(words, reader);
  }
  constexpr std::string_view kAsking[] = {"how",  "how long", "how much", "what", "what time",
                                          "when", "where",    "who",      "why"};
  if (Contains(kAsking, opener)) return Asked(opener, SpelledOut(words), reader);
  return opener == "if" || opener == "whether" ? Question(SpelledOut(words), reader) : std::nullopt;
}

}  // namespace kesp::lang::en
