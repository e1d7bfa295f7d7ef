/*
 * Turns a task as it was spoken into the form people write on a list. Task drops a repeated "an"
 * behind "und", splits the title into words and walks them from left to right, taking the "zu" out
 * of infinitives that end a phrase. WithoutZu handles a "zu" inside the verb, and MayShut spares a
 * separate one that belongs to the verb. PutVerbSecond comes last because it judges the finished
 * list by its first and last word.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "lang/de/speech.h"

namespace kesp::lang::de {
namespace {

// Behind an infinitive, which nothing else stands for: "die abzugebenden Bücher".
constexpr std::string_view kNext[] = {"am",   "an",   "bei", "bevor", "damit", "falls", "für",  "im",  "in", "mit",
                                      "nach", "oder", "und", "vor",   "wegen", "weil",  "wenn", "zum", "zur"};

// "Die Tür zu machen" shuts it.
bool MayShut(std::string_view verb, std::string_view before) {
  // With these verbs "zu" can mean "shut", but just as well be the plain infinitive, so the noun
  // before it decides.
  constexpr std::string_view kShutting[] = {"decken", "drehen", "klappen", "machen", "schrauben", "sperren", "ziehen"};
  static const Expression kShut(
      R"((?i)(?:tür|tor|fenster|luke|klappe|deckel|hahn|gas|wasser|heizung|vorh[aä]ng|gardine|rollo|rolll|jalousie|)"
      R"(garage|schrank|schublade|haus|auto|dose|flasche|glas|jacke|koffer|zelt)\pL*$)");
  // The noun pattern isn't tied to the start of the word and allows more letters behind it, so
  // "Haustür" and "Fenstern" count as well.
  return Contains(kShutting, verb) && kShut.In(before);
}

// "Aufhängen" of "aufzuhängen"; empty for a verb without a "zu" of that kind, such as "hinzufügen".
std::string WithoutZu(std::string_view verb) {
  // The first group is the prefix, the second the bare verb, and the "zu" between them is dropped:
  // "zuzumachen" splits into "zu", "zu" and "machen" and gives "zumachen".
  static const Expression kVerb(
      R"(^(ab|an|auf|aus|bei|bereit|da|durch|ein|fern|fertig|fest|fort|frei|heim|her|heraus|herein|herunter|hin|)"
      R"(hinaus|hinein|hinunter|hoch|kaputt|kennen|klar|leer|los|mit|nach|nieder|rauf|raus|rein|rüber|rum|)"
      R"(runter|sauber|statt|teil|über|um|unter|voll|vor|vorbei|weg|weiter|wieder|zu|zurecht|zurück|zusammen))"
      R"(zu(\p{Ll}{2,}n)$)");
  // Here "zu" is part of the verb; without this check "hinzufügen" would become "hinfügen".
  // "hinzuzufügen" doesn't match and still loses its extra "zu".
  static const Expression kOwn(
      R"(^(?:hin|da)zu(?:fügen|geben|gehören|kommen|lernen|rechnen|setzen|tun|zählen|ziehen)$)");
  const std::optional<Match> match = kOwn.In(verb) ? std::nullopt : kVerb.Find(verb);
  return match ? Format("{}{}", (*match)[1], (*match)[2]) : "";
}

// "Kuchen muss raus" of "Kuchen raus muss", which stood behind "dass der".
void PutVerbSecond(std::vector<std::string>& words) {
  constexpr std::string_view kVerbs[] = {"beginnt", "hat",  "ist",  "kommen", "kommt", "muss",
                                         "müssen",  "sind", "soll", "sollen", "wird"};
  constexpr std::string_view kClauses[] = {"dass", "ob", "was", "wann", "wer", "wie", "wo"};
  // A comma or a clause word means the last verb may belong to a clause, where it rightly stands
  // at the end: "klären, wer Zeit hat".
  const bool has_clause = std::ranges::any_of(
      words, [&](const std::string& word) { return word.ends_with(',') || Contains(kClauses, word); });
  // With fewer than three words there is nothing to reorder, and an empty list must not reach
  // front() or back().
  if (words.size() < 3 || has_clause || !Contains(kVerbs, words.back())) return;
  // Only a capitalized first word is taken for the subject.
  if (text::Lower(words.front()) == words.front()) return;
  // The last word moves to index 1 and the rest shift right by one: Kuchen, raus, muss becomes
  // Kuchen, muss, raus.
  std::rotate(words.begin() + 1, words.end() - 1, words.end());
}

}  // namespace

std::string Task(std::string_view title) {
  // Numbers and feasts that look like infinitives behind "zu", as in "zu zweien".
  constexpr std::string_view kNoVerbs[] = {"dreien", "ostern", "pfingsten", "vieren", "weihnachten", "zweien"};
  static const Expression kAndOf(R"(\s+und\s+an\s+(?:den|die|das)\s+)");  // "an den Müll und an die Wäsche"
  static const Expression kInfinitive(R"(^\p{Ll}{2,}n$)");
  std::vector<std::string> words;
  const std::string plain_title = kAndOf.Replace(title, " und ");
  for (const std::string_view word : text::Words(plain_title)) words.emplace_back(word);
  for (size_t i = 0; i < words.size(); ++i) {
    // The verb is a view into words[i] and must not be used once a branch below has changed the
    // list; end is a copy.
    const std::string_view verb = text::TrimEnd(words[i], ",.!");
    const std::string end = words[i].substr(verb.size());
    // Punctuation, the end of the title or a word from kNext closes the phrase. In "etwas zu essen
    // zu kaufen" nothing closes it behind "essen", so that "zu" stays.
    const bool ends = !end.empty() || i + 1 == words.size() || Contains(kNext, words[i + 1]);
    if (!ends || !kInfinitive.In(verb) || Contains(kNoVerbs, verb)) continue;
    if (const std::string plain = WithoutZu(verb); !plain.empty()) {
      words[i] = plain + end;
    } else if (i > 1 && words[i - 1] == "zu" && !MayShut(verb, words[i - 2])) {
      // Lowering i first makes it name the "zu"; after the erase it names the verb, and the loop
      // goes on behind it.
      words.erase(words.begin() + static_cast<std::ptrdiff_t>(--i));
    }
  }
  PutVerbSecond(words);
  return text::Join(words, " ");
}

}  // namespace kesp::lang::de
