#include "models/speakable.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/number.h"
#include "base/text.h"

namespace kesp::models {
namespace {

// A web address without the full stop behind it. Links to one keep their label, but for those in parentheses, which
// name sources.
const std::string kAddress = R"((?:https?://|www\.)(?:[^\s()\[\]<>]|\([^\s()\[\]<>]*\))*)";
const std::string kLabel = R"((?:[^\[\]\n]|\[[^\[\]\n]*\])*)";
const std::string kTarget = R"(\]\()" + kAddress + R"((?:\s+"[^"\n]*")?\))";
const Expression kLinks(R"(\((?:\[)" + kLabel + kTarget + R"([,;\s]*)+\)|\[(?P<kept>)" + kLabel + ")" + kTarget +
                        R"(|\b)" + kAddress + R"([^\s()\[\]<>.,;:!?])");

// "Mehr dazu unter https://…": a few words that lead to an address say nothing without it.
const std::string kPointer = R"((?:[^\s.!?…;:,–]+[ \t]+){0,5}(?i:unter|auf|bei|siehe|hier|under|at|on|see|visit|here))"
                             R"([ \t]+)" +
                             kAddress + R"([^\s()\[\]<>.,;:!?][ \t]*)";
const Expression kPointers(R"([.!?…;:,–]\s+)" + kPointer + R"((?P<kept>[.!?\n]|$)|(?P<kept>^|\n)[ \t]*)" + kPointer +
                           R"((?:[.!?\n]|$))");

const Expression kSources(R"(\[\d+(?:\s*[,–-]\s*\d+)*\]|【[^【】\n]*】|\[(?:source|quelle|cite)[^\[\]\n]*\])");

// What the others leave behind, what our own models say to us alone, HTML, and pictures.
const Expression kLeftOver(R"([(\[<]\s*[,;]*\s*[)\]>]|\[(?:ZEDEDA|LIVE)\]|</?[A-Za-z][^<>\n]*>|)"
                           R"([\x{1F000}-\x{1FAFF}\x{2600}-\x{27BF}\x{2B50}\x{2B55}\x{200D}\x{FE0F}])");

const Expression kRule(R"(^[-*_=|:\s]{3,}$)");
const Expression kLineMarks(R"(^(?:(?:#+|[-*•–>|])(?:\s+|$))+)");
const Expression kNumbered(R"(^(\d{1,2})[.)]\s+)");

const Expression kTimes(R"( \* )");  // as in "2 * 3"; other asterisks mark words

// Behind it another sentence begins, or nothing.
const Expression kEnd(R"(([.!?…])["“”»)]*(?:\s+["„“»(]*[\p{Lu}\p{Nd}]|\s*$))");

constexpr size_t kLongest = 2000;  // characters: a page may hold a sentence without end

constexpr std::string_view kAbbreviations[] = {"bzw", "etc", "evtl", "ggf", "inkl", "mio",
                                               "mrd", "mrs", "prof", "tel", "usw",  "zzgl"};

// The text with what is kept of each match in its place.
std::string WithKept(const Expression& expression, std::string_view text) {
  std::string rest;
  size_t from = 0;
  for (const Match& match : expression.FindAll(text)) {
    rest += text.substr(from, match.start() - from);
    rest += match["kept"];
    from = match.start() + match[0].size();
  }
  return rest += text.substr(from);
}

struct Line {
  std::string_view text;
  int number = 0;  // that it begins with; 0 for none
  size_t behind_number = 0;
};

Line ReadLine(std::string_view text) {
  text = text::Trim(text);
  if (kRule.In(text)) return {};
  if (const auto marks = kLineMarks.Find(text)) text.remove_prefix((*marks)[0].size());
  Line line{text};
  if (const auto number = kNumbered.Find(text)) {
    line.number = ParseNumber<int>((*number)[1]).value_or(0);
    line.behind_number = (*number)[0].size();
  }
  return line;
}

// Only numbers that count up from 1 are those of a list: "3. Oktober" is a day.
void DropNumbers(std::vector<Line>& lines) {
  std::vector<Line*> list;
  const auto end = [&list] {
    if (list.size() > 1) {
      for (Line* const item : list) item->text.remove_prefix(item->behind_number);
    }
    list.clear();
  };
  for (Line& line : lines) {
    if (line.number == 1) end();
    if (line.number == static_cast<int>(list.size()) + 1) list.push_back(&line);
  }
  end();
}

bool EndsSentence(std::string_view line) {
  while (!line.empty() && Contains(std::string_view("\")"), line.back())) line.remove_suffix(1);
  for (const std::string_view quote : {"“", "”", "»"}) {
    if (line.ends_with(quote)) line.remove_suffix(quote.size());
  }
  return line.ends_with("…") || line.find_last_of(".!?:,;") == line.size() - 1;
}

// With single blanks between words, and none before a comma or a full stop.
void AppendWords(std::string& spoken, std::string_view line) {
  constexpr std::string_view kClosing = ".,:!?";
  for (const std::string_view word : text::Words(line)) {
    const bool closes = word.find_first_not_of(kClosing) == word.npos;
    if (!spoken.empty() && !closes) spoken += ' ';
    if (closes && !spoken.empty() && Contains(kClosing, spoken.back())) continue;
    spoken += word;
  }
}

// Behind them a day or a year stands: "Tue, Jan. 12".
constexpr std::string_view kMonths[] = {"jan", "feb",  "mär", "mar", "apr", "jun", "jul", "aug",
                                        "sep", "sept", "okt", "oct", "nov", "dez", "dec"};

// "z.B", "U.S", "Dr" and the day in "3. Oktober" end no sentence; `text` is what stands before the full stop.
bool IsShort(std::string_view text) {
  std::string_view word = text.substr(text.find_last_of(" \n\t") + 1);
  while (!word.empty() && Contains(std::string_view("(\""), word.front())) word.remove_prefix(1);
  constexpr size_t kLongest = 16;  // bytes
  if (word.size() > kLongest) return false;
  if (text::CountCharacters(word) <= 2 || Contains(kAbbreviations, text::Lower(word))) return true;
  return std::ranges::all_of(text::Split(word, "."),
                             [](std::string_view part) { return text::CountCharacters(part) == 1; });
}

bool IsMonth(std::string_view text, std::string_view behind) {
  const std::string_view next = text::Trim(behind);
  return !next.empty() && text::IsDigit(static_cast<unsigned char>(next.front())) &&
         Contains(kMonths, text::Lower(text.substr(text.find_last_of(" \n\t") + 1)));
}

// Where the sentence that begins at `from` ends; nothing when it is broken off.
std::optional<size_t> EndOfSentence(std::string_view text, size_t from) {
  for (size_t next = from;;) {
    const auto end = kEnd.Find(text, next);
    if (!end) return std::nullopt;
    next = end->start() + (*end)[1].size();
    const std::string_view before = text.substr(from, end->start() - from);
    if ((*end)[1] == "." && (IsShort(before) || IsMonth(before, text.substr(next)))) continue;
    return std::min(text.find_first_of(" \n\t", next), text.size());
  }
}

}  // namespace

std::string_view WholeSentences(std::string_view text) {
  size_t whole = 0;
  while (const auto end = EndOfSentence(text, whole)) {
    whole = *end;
    if (whole == text.size()) break;
  }
  return text.substr(0, whole);
}

std::string Speakable(std::string_view text, size_t sentences) {
  const std::string linked = WithKept(kLinks, WithKept(kPointers, text));
  const std::string plain = kLeftOver.Replace(kSources.Replace(linked, ""), "");
  std::vector<Line> lines;
  for (const std::string_view line : text::Split(plain, "\n")) lines.push_back(ReadLine(line));
  DropNumbers(lines);

  std::string spoken;
  for (const Line& line : lines) {
    std::string words = kTimes.Replace(line.text, " × ");
    std::erase_if(words, [](char c) { return c == '*' || c == '`'; });
    std::ranges::replace_if(words, [](char c) { return c == '_' || c == '|'; }, ' ');
    const std::string_view trimmed = text::Trim(words);
    if (trimmed.empty()) continue;
    AppendWords(spoken, trimmed);
    if (!EndsSentence(spoken)) spoken += '.';
  }

  if (spoken.ends_with(':')) spoken = WholeSentences(spoken);  // it announced a link
  size_t end = 0;
  for (; sentences > 0 && end < spoken.size(); --sentences) end = EndOfSentence(spoken, end).value_or(spoken.size());
  return text::Truncate(std::string_view(spoken).substr(0, end), kLongest);
}

}  // namespace kesp::models
