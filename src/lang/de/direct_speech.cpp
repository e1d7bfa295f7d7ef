// "dass ich später komme" is "Ich komme später.": the verb moves behind the first part of the clause, in a question
// before it. What is made here goes out in the user's name, so a clause whose parts are not beyond doubt gives nothing.
#include <algorithm>
#include <span>

#include "base/contains.h"
#include "base/text.h"
#include "lang/de/direct_speech_front.h"
#include "lang/de/direct_speech_verbs.h"
#include "lang/de/speech.h"
#include "lang/speech/clause.h"
#include "lang/speech/reader.h"

namespace kesp::lang::de {
namespace {

using speech::Joined;
using speech::Reader;
using text::IsCapitalized;
using Words = std::span<const std::string_view>;

// They may mean whoever reads them, who would take them for somebody else.
constexpr std::string_view kOthers[] = {
    "sie",   "ihr",    "ihre",   "ihren",  "ihrem",  "ihrer", "ihres", "ihnen", "du",    "dich",  "dir",   "dein",
    "deine", "deinen", "deinem", "deiner", "deines", "euch",  "euer",  "eure",  "euren", "eurem", "eurer", "eures",
};

// Likewise, but no woman is meant.
constexpr std::string_view kHim[] = {"er", "ihn", "ihm", "seine", "seinen", "seinem", "seiner", "seines"};

// They open another clause, said without a pause.
constexpr std::string_view kOpeners[] = {
    "ich",    "wir",  "man",  "dass",  "daß",   "ob", "wenn",  "weil", "falls", "sobald", "solange", "nachdem", "bevor",
    "obwohl", "denn", "wann", "warum", "wieso", "wo", "wohin", "wer",  "wem",   "wen",    "aber",    "sondern",
};

constexpr std::string_view kJoiners[] = {"und", "oder", "aber", "sondern"};
constexpr std::string_view kSpeakers[] = {"ich", "wir", "man"};

// No other verb follows these, as one may follow "einkaufen" ("einkaufen gehen wollen"). "sein Auto" is somebody's.
constexpr std::string_view kLastVerbs[] = {"sein", "haben", "werden", "worden"};

// "Brot und Milch", not "müde und hungrig", which looks like verbs.
bool JoinsNouns(Words words, size_t joiner) {
  if (joiner == 0 || joiner + 1 == words.size()) return false;
  const std::string_view before = words[joiner - 1];
  return IsCapitalized(before) || IsTime(before) || speech::IsNumber(before);
}

// "gehen" and "gegangen" of "einkaufen gehen will" and "einkaufen gegangen ist".
bool ContinuesVerb(std::string_view word) {
  if (const auto verb = FindVerb(word)) return verb->infinitive;
  const bool is_participle = word.starts_with("ge") && (word.ends_with('n') || word.ends_with('t')) && !IsTime(word);
  return is_participle || Contains(kLastVerbs, word);
}

bool MayMean(std::string_view word, Reader reader) {
  return Contains(kOthers, word) || (Contains(kHim, word) && reader != Reader::kWoman);
}

// "er" of "sag Max, dass er anrufen soll"
bool IsAboutReader(std::string_view subject, Reader reader) {
  return subject == "sie" ? reader != Reader::kMan : MayMean(text::Lower(subject), reader);
}

// Whether these words, which stand between the first part and `last`, hold no clause of their own and nobody whom the
// reader would take for somebody else.
bool IsPlain(Words words, const Verb& last, Reader reader) {
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string word = text::Lower(words[i]);
    const Words later = words.subspan(i + 1);
    if (MayMean(word, reader) || Contains(kOpeners, word)) return false;
    if (Contains(kLastVerbs, word) && !later.empty()) return false;
    if (Contains(kJoiners, word) && !JoinsNouns(words, i)) return false;
    if (const auto verb = FindVerb(words[i])) {
      if (!last.helper || !(verb->infinitive || verb->participle)) return false;
      if (!std::ranges::all_of(later, ContinuesVerb)) return false;
    }
  }
  return true;
}

struct Clause {
  Words front;
  Words middle;
  Verb verb;
};

std::optional<Clause> Parse(Words words, bool is_question, Reader reader) {
  if (words.size() < 2) return std::nullopt;
  const Words before = words.first(words.size() - 1);
  const std::optional<Verb> verb = FindVerb(words.back());
  if (!verb || (verb->infinitive && before.back() == "zu")) return std::nullopt;

  const std::optional<Front> front = is_question ? FirstPronoun(words) : FirstPart(words);
  if (!front || (front->verb & verb->subjects) == 0) return std::nullopt;
  const Clause clause{before.first(front->length), before.subspan(front->length), *verb};
  return IsPlain(clause.middle, *verb, reader) ? std::optional(clause) : std::nullopt;
}

// Where the next clause begins with its "und": "ich koche und wir essen". Others are not told from a list of things.
size_t NextClause(Words words) {
  for (size_t i = 0; i + 1 < words.size(); ++i) {
    if (Contains(kJoiners, words[i]) && Contains(kSpeakers, words[i + 1])) return i;
  }
  return words.size();
}

std::optional<std::string> Statement(Words words, Reader reader) {
  const size_t end = NextClause(words);
  const auto clause = Parse(words.first(end), false, reader);
  if (!clause || IsAboutReader(clause->front.front(), reader)) return std::nullopt;
  std::string statement = text::OneLine(
      Format("{} {} {} {}", Joined(clause->front), clause->verb.finite, Joined(clause->middle), clause->verb.prefix));
  if (end == words.size()) return statement;

  const auto next = Statement(words.subspan(end + 1), reader);
  if (!next) return std::nullopt;
  const std::string_view joiner = words[end];
  const bool needs_comma = joiner == "aber" || joiner == "sondern";
  return Format("{}{} {} {}", statement, needs_comma ? "," : "", joiner, *next);
}

std::optional<std::string> Question(Words words, Reader reader, bool informal) {
  const auto clause = Parse(words, true, reader);
  if (!clause || Contains(words, std::string_view("oder"))) return std::nullopt;
  std::string subject = text::Lower(Joined(clause->front));
  std::string verb = clause->verb.finite;
  if (!subject.empty() && IsAboutReader(words.front(), reader)) {
    if (!informal || words.front() == "Sie" || clause->verb.second.empty() ||
        Contains(clause->middle, std::string_view("sich"))) {
      return std::nullopt;
    }
    subject = "du";
    verb = clause->verb.second;
  }
  return text::OneLine(Format("{} {} {} {}", verb, subject, Joined(clause->middle), clause->verb.prefix));
}

// "ich sie lieb hab" speaks of whoever reads it, as nothing else does that may mean them.
std::optional<std::string> Affection(Words words, Reader reader) {
  constexpr std::string_view kVerbs[] = {"hab",   "habe",     "haben",  "liebe",     "lieben", "mag", "mögen",
                                         "denke", "vermisse", "denken", "vermissen", "bin",    "sind"};
  constexpr std::string_view kNeedMore[] = {"hab", "habe", "haben", "bin", "sind", "denke", "denken"};
  constexpr std::string_view kMore[] = {"lieb", "gern", "gerne", "stolz", "an"};
  constexpr std::string_view kHowMuch[] = {"sehr", "so",    "ganz",      "doll",  "auch", "wirklich",
                                           "über", "alles", "unendlich", "schon", "auf",  "total"};
  if (words.size() < 3 || (text::Lower(words[0]) != "ich" && text::Lower(words[0]) != "wir")) return std::nullopt;
  std::string_view verb = words.back();
  std::vector<std::string_view> middle(words.begin() + 1, words.end() - 1);
  if (verb.starts_with("liebhab")) {
    verb.remove_prefix(4);
    middle.emplace_back("lieb");
  }
  if (!Contains(kVerbs, verb)) return std::nullopt;
  const auto is_reader = [reader](std::string_view word) {
    return (word == "sie" && reader != Reader::kMan) || (word == "ihn" && reader != Reader::kWoman);
  };
  const auto says_more = [&](std::string_view word) { return Contains(kMore, word); };
  const bool is_plain =
      std::ranges::count_if(middle, is_reader) == 1 && std::ranges::all_of(middle, [&](std::string_view word) {
        return is_reader(word) || says_more(word) || Contains(kHowMuch, word);
      });
  if (!is_plain || (Contains(kNeedMore, verb) && std::ranges::none_of(middle, says_more))) return std::nullopt;
  std::ranges::replace_if(middle, is_reader, "dich");
  return Format("{} {} {}.", text::Capitalized(words[0]), verb, Joined(middle));
}

// "Milch, Brot und Eier mitbringen": an order, and neither another clause nor anybody who may be the reader.
bool IsOrder(std::string_view wish, Reader reader) {
  return std::ranges::none_of(text::Words(wish), [&](std::string_view said) {
    const std::string word = text::Lower(text::TrimEnd(said, ","));
    return MayMean(word, reader) || Contains(kOpeners, word) || word.find_first_of(".:;?!") != word.npos;
  });
}

// "sie soll anrufen" asks her who reads it, and "sie muss anrufen" tells her.
std::optional<std::string> Wish(std::string_view subject, std::string_view helper, std::string_view content,
                                std::string_view recipient, bool informal) {
  const std::string_view wish = text::TrimEnd(content, " .!");
  if (wish.empty()) return std::nullopt;
  const Reader reader = speech::ReaderOf(recipient);
  const bool is_order = helper == "soll" || helper == "sollte";
  if (!IsAboutReader(subject, reader)) {
    if (!IsOrder(wish, reader)) return std::nullopt;
    return Format("{} {} {}.", text::Capitalized(subject), helper, wish);
  }
  auto question = Direct("ob", Format("{} {} {}", subject, wish, is_order ? "kann" : helper), recipient, informal);
  if (!question && is_order && IsOrder(wish, reader)) return Format("Bitte {}.", wish);
  if (!question || is_order || helper == "möchte") return question;
  const std::vector<std::string_view> words = text::Words(*question);  // "Musst du anrufen?"
  return Format("Du {} {}.", text::Lower(words[0]), wish);
}

// "sie anrufen soll"
std::optional<std::string> WishAtEnd(std::string_view clause, std::string_view recipient, bool informal) {
  constexpr std::string_view kHelpers[] = {"soll", "sollte", "muss"};
  const std::string_view said = text::TrimEnd(clause, " .!");
  const size_t first = said.find(' ');
  const size_t last = said.rfind(' ');
  if (first == said.npos || first == last || !Contains(kHelpers, said.substr(last + 1))) return std::nullopt;
  const std::string_view subject = said.substr(0, first);
  if (subject != "er" && subject != "sie") return std::nullopt;
  return Wish(subject, said.substr(last + 1), text::Trim(said.substr(first, last - first)), recipient, informal);
}

// "Frag Mama, wann sie kommt": behind its first word this is asked as "ob sie kommt" is.
std::optional<std::string> Asked(std::string_view opener, Words words, Reader reader, bool informal) {
  constexpr std::string_view kSubjects[] = {"das", "der", "die", "er", "es", "ich", "man", "sie", "wir"};
  const std::string first = text::Lower(words.front());
  const bool has_subject = Contains(kSubjects, first) || first.starts_with("mein") || first.starts_with("unser") ||
                           IsCapitalized(words.front());
  if (opener == "wie" && !has_subject) return std::nullopt;  // "wie teuer das ist"
  const bool is_health = opener == "wie" && words.size() == 3 && first == "es" && words[2] == "geht";
  if (is_health && informal && MayMean(words[1], reader)) return "Wie geht es dir?";
  const std::optional<std::string> question = Question(words, reader, informal);
  if (question && question->contains("sollst du")) return std::nullopt;  // whoever asks may be meant
  return question ? std::optional(Format("{} {}?", text::Capitalized(opener), *question)) : std::nullopt;
}

}  // namespace

std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                  bool informal) {
  constexpr std::string_view kAsking[] = {"wann",  "warum", "was",       "wen",      "wer",   "wie",
                                          "wieso", "wo",    "wie lange", "wie spät", "woher", "wohin"};
  const std::string opener = text::Lower(text::Trim(word));
  if (Contains(kAsking, opener)) {
    const std::vector<std::string_view> words = speech::ClauseWords(content);
    return words.empty() ? std::nullopt : Asked(opener, words, speech::ReaderOf(recipient), informal);
  }
  if (const size_t blank = opener.find(' '); blank != opener.npos) {
    return Wish(opener.substr(0, blank), opener.substr(blank + 1), content, recipient, informal);
  }
  const bool is_question = opener == "ob";
  if (auto wish = opener == "dass" ? WishAtEnd(content, recipient, informal) : std::nullopt) return wish;
  const std::vector<std::string_view> words = speech::ClauseWords(content);
  if (words.empty() || content.contains('\'') || content.contains("’")) return std::nullopt;
  if (!is_question && opener != "dass" && opener != "daß") return std::nullopt;

  const Reader reader = speech::ReaderOf(recipient);
  if (!is_question && informal) {
    if (auto affection = Affection(words, reader)) return affection;
  }
  const auto sentence = is_question ? Question(words, reader, informal) : Statement(words, reader);
  if (!sentence) return std::nullopt;
  const std::string_view mark = is_question ? "?" : sentence->ends_with('.') ? "" : ".";  // "am 3.3."
  return text::Capitalized(*sentence) + std::string(mark);
}

}  // namespace kesp::lang::de
