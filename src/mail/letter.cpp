/*
 * Finds what the writer of a mail said and makes texts for listening from it. ReadPage parts a
 * mail from its history, the signature is split off, and Tidy joins broken lines and drops
 * disclaimers and links. When only a greeting or farewell is left, ReadText goes on with the mail
 * that was passed on, or with the answer below. Speakable turns the resulting letter into
 * sentences, Gist shortens these, and ItemOf fills an Item with both.
 */
#include "mail/letter.h"

#include <algorithm>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "mail/footer.h"
#include "mail/history.h"
#include "mail/html.h"
#include "messaging/secrets.h"
#include "models/speakable.h"

namespace kesp::mail {
namespace {

using Lines = std::vector<std::string_view>;

// LanguageOf compares words in lower case that consist of letters alone, so entries must be
// written that way.
constexpr std::string_view kGerman[] = {"und",   "der",   "die",   "das",   "ich",    "nicht", "ist",
                                        "wir",   "sie",   "mit",   "für",   "auf",    "ein",   "eine",
                                        "bitte", "danke", "hallo", "grüße", "können", "wäre"};
constexpr std::string_view kEnglish[] = {"the",  "and",    "is",     "you", "we",      "not", "for",   "with", "this",
                                         "that", "please", "thanks", "hi",  "regards", "can", "would", "be",   "are"};

const Expression kPostscript(R"(^(?i:p\. ?s\.?|ps)[\s:])");

const Expression kGreeting(
    R"((?i)^(?:hallo|hallöchen|hi|hey|moin|servus|grüezi|grüß\s+(?:gott|dich)|guten\s+(?:tag|morgen|abend)|liebe[rs]?)"
    R"(|werte[rs]?|sehr\s+geehrte[rs]?|dear|hello|good\s+(?:morning|afternoon|evening))\b)");
// Who is greeted: names, as far as the line goes on, and any words when it does not.
const Expression kGreeted(
    R"(^(?:(?:\s+(?:\p{Lu}[\p{L}.'’-]*|zusammen|alle|allerseits|miteinander|all|there|everyone|everybody|guys|team|und|and)"
    R"(|ihr|liebe[rs]?|v[ao]n|vom|zu[mr]?|de[rnl]?|la))*\s*(?:[,!–-]\s*|$)|[^.!?,\n]{0,60},$))");

const Expression kListItem(R"(^(?:(?:[-*•–+]|\d{1,2}[.)])\s|\p{Lu}[\p{L} ]{0,20}:(?:\s|$)))");  // "Ort: Raum 3", too
// Closing quotation marks and brackets may follow the mark, and an emoji ends a sentence, too.
const Expression kFinalMark(R"((?:[.!?:;…]["'“”»)]*|[\x{1F000}-\x{1FAFF}\x{2600}-\x{27BF}\x{FE0F}])$)");
const Expression kLowerCase(R"(^\p{Ll})");
const Expression kLinkAtEnd(R"(://\S*$)");
const Expression kBullet(R"(^[-*•–]\s+)");
const Expression kRule(R"(^[-=_*#~+·•–—|\s]+$)");

const Expression kHiddenLink(R"(<(?:mailto|tel|cid):[^<>\n]*>|\[(?:cid|image):[^\[\]\n]*\])");
// Links in a row are one match and become a single "(Link)". Punctuation behind a link is not part
// of it and stays.
const Expression kLink(R"((?i)(?:[ \t]*<?\b(?:https?://|www\.)[^\s<>]*[^\s<>.,;:!?)\]"'*]>?)+)");

// The line behind "Hallo Anna,"; nothing when it only greets.
std::string_view WithoutGreeting(std::string_view line) {
  // Greetings can follow each other, as in "Hallo Anna, hallo Ben,". A line such as "Liebe zum
  // Detail zählt." stays whole, because what follows "Liebe" is neither names alone nor words up
  // to a comma.
  while (const auto greeting = kGreeting.Find(line)) {
    const std::string_view behind = line.substr((*greeting)[0].size());
    const auto greeted = kGreeted.Find(behind);
    if (!greeted) break;
    line = behind.substr((*greeted)[0].size());
  }
  return line;
}

// The text behind its greeting; nothing when it only greets.
std::string_view BehindGreeting(std::string_view text) {
  const std::string_view first = text.substr(0, text.find('\n'));
  // WithoutGreeting returns the end of the line it got, so the difference in size is the length of
  // the greeting.
  return text::Trim(text.substr(first.size() - WithoutGreeting(first).size()));
}

// Whether the line is as long as a width allows: no further word fits, or at least none in the middle of a sentence.
bool IsFull(std::string_view line, std::string_view next) {
  constexpr size_t kNarrow = 60;
  constexpr size_t kUsual = 72;
  // Bytes are never fewer than characters, so this settles short lines without counting and
  // changes no result.
  if (line.size() + next.size() < kNarrow) return false;
  const size_t length = text::CountCharacters(line);
  const size_t longer = length + 1 + text::CountCharacters(next.substr(0, next.find(' ')));
  // A line of 55 characters before a word of 9 would reach 65: full if that word is in lower case,
  // not full if it has a capital.
  return length >= kNarrow || longer > (kLowerCase.In(next) ? kNarrow : kUsual);
}

// Whether lines may have been broken to fit a width. Where one is as long as its paragraph, all are.
bool MayBeBroken(const Lines& lines) {
  constexpr size_t kWidest = 100;
  return std::ranges::none_of(lines, [](std::string_view line) {
    // Lines with a link don't count, since a link can be longer than any width.
    return line.size() > kWidest && text::CountCharacters(line) > kWidest && !kLink.In(line);
  });
}

// Whether the next line only goes on with this one, which was broken to fit a width.
bool GoesOn(std::string_view line, std::string_view next) {
  return !next.empty() && IsFull(line, next) && !kFinalMark.In(line) && !kListItem.In(next) && !kLinkAtEnd.In(line) &&
         !WithoutGreeting(line).empty();
}

// The lines as a text of whole lines, without disclaimers, links and secrets.
std::string Tidy(const Lines& lines) {
  const bool may_be_broken = MayBeBroken(lines);
  std::string whole;
  for (size_t i = 0; i < lines.size(); ++i) {
    whole += lines[i];
    // Empty lines are never joined to others, so paragraphs stay parted by "\n\n" for the split
    // below.
    if (i + 1 < lines.size()) whole += may_be_broken && GoesOn(lines[i], lines[i + 1]) ? ' ' : '\n';
  }

  std::string tidy;
  for (std::string_view paragraph : text::Split(whole, "\n\n")) {
    if (const size_t disclaimer = FindDisclaimer(paragraph); disclaimer != paragraph.npos) {
      // The whole line in which the disclaimer begins goes, with all behind it. On the first line
      // rfind gives npos, which plus 1 is 0, so nothing of the paragraph is left.
      paragraph = paragraph.substr(0, paragraph.rfind('\n', disclaimer) + 1);
    }
    const std::string linked = kLink.Replace(kHiddenLink.Replace(paragraph, ""), " (Link)");
    const std::string_view rest = text::Trim(linked);
    if (rest.empty()) continue;
    if (!tidy.empty()) tidy += "\n\n";
    tidy += rest;
  }
  return messaging::RedactSecrets(tidy, messaging::BankAccounts::kKept).text;
}

// What stands above the history, without quotations.
struct Page {
  // The lines are views into the text given to ReadPage, which must outlive them.
  Lines text;
  Lines footer;  // below "--"
  std::string_view history;
};

void AddLine(Lines& lines, std::string_view line) {
  // Drops empty lines at the start and behind another empty one.
  if (!line.empty() || (!lines.empty() && !lines.back().empty())) lines.push_back(line);
}

// `depth` is how many quotation marks stand before each of its own lines.
Page ReadPage(std::string_view text, size_t depth) {
  const auto take_line = [depth](std::string_view& rest) {
    std::string_view line = TakeLine(rest);
    // Lines quoted deeper than `depth` keep a mark and are left out below.
    TakeQuoteMarks(line, depth);
    return line;
  };

  Page page;
  bool is_footer = false;
  while (!text.empty()) {
    std::string_view rest = text;
    const std::string_view line = take_line(rest);
    std::string_view behind = rest;
    const bool is_rule = kRule.In(line);
    // A rule at the very top does not begin the history, or nothing would be left above it. `text`
    // moves on only after this check, so the history includes its first line.
    if (BeginsHistory(line, take_line(behind)) && !(is_rule && page.text.empty())) break;
    text = rest;
    // "--" is a rule as well, so it must be tested first.
    if (line == "--") {
      is_footer = true;
    } else if (is_rule) {
      AddLine(page.text, "");
    } else if (!line.starts_with('>') && !IsAdvertisement(line)) {
      AddLine(is_footer ? page.footer : page.text, line);
    }
  }
  page.history = text;
  return page;
}

// A postscript belongs to the letter, although it stands below the farewell.
void MovePostscript(Lines& signature, Lines& text) {
  const auto start = std::ranges::find_if(signature, [](std::string_view line) { return kPostscript.In(line); });
  // The postscript ends at the next empty line. Without one in the signature, both places are its
  // end and nothing moves.
  const auto end = std::find(start, signature.end(), "");
  if (start != end) text.push_back("");
  text.insert(text.end(), start, end);
  signature.erase(start, end);
}

// Whether there is more than a greeting and a farewell.
bool SaysSomething(const Letter& letter) {
  std::string_view rest = BehindGreeting(letter.text);
  return !rest.empty() && !IsFarewell(TakeLine(rest));
}

Letter ReadText(std::string_view text, std::string_view subject) {
  for (size_t depth = 0;;) {
    Page page = ReadPage(text, depth);
    const auto end = page.text.begin() + static_cast<ptrdiff_t>(CountAboveSignature(page.text));
    // Copied before the erase, which invalidates `end`.
    Lines signature(end, page.text.end());
    page.text.erase(end, page.text.end());
    // Comes before the footer is added, so a postscript below "--" stays in the signature.
    MovePostscript(signature, page.text);
    signature.insert(signature.end(), page.footer.begin(), page.footer.end());

    Letter letter = {.text = Tidy(page.text), .signature = Tidy(signature)};
    if (SaysSomething(letter)) return letter;
    text = PassedOn(page.history, subject);
    if (text.empty()) text = AnswerBelow(page.history);
    if (text.empty()) return letter;
    std::string_view start = text::Trim(text);
    // Counts all marks of the first line: a text that begins with "> Hallo" is read with a depth
    // of 1.
    depth = TakeQuoteMarks(start, start.size());
  }
}

}  // namespace

Letter Read(const Message& message) {
  constexpr size_t kLongest = 200'000;  // characters: more than anybody listens to, or a model takes
  // The lines view the string from Visible, which lives until this expression ends; Tidy has made
  // strings of its own by then.
  return ReadText(Visible(text::First(message.text, kLongest)), message.subject);
}

std::string SubjectOf(const Message& message) {
  return messaging::RedactSecrets(message.subject, messaging::BankAccounts::kKept).text;
}

std::string Speakable(const Letter& letter) {
  std::string_view rest = BehindGreeting(letter.text);
  // A mail that only greets is spoken with its greeting.
  if (rest.empty()) rest = letter.text;
  std::string spoken;
  while (!rest.empty()) {
    std::string_view line = TakeLine(rest);
    if (const auto bullet = kBullet.Find(line)) line.remove_prefix((*bullet)[0].size());
    if (line.empty()) continue;
    if (!spoken.empty()) spoken += ' ';
    spoken += text::OneLine(line);
    // Lines become sentences: "- Brot" and "- Eier" give "Brot. Eier."
    if (!spoken.ends_with(',') && !kFinalMark.In(line)) spoken += '.';
  }
  if (spoken.ends_with(',')) spoken.back() = '.';
  return text::Capitalized(spoken);
}

std::string Gist(const Letter& letter, size_t characters) {
  const std::string spoken = Speakable(letter);
  std::string_view start = text::First(spoken, characters);
  if (start.size() == spoken.size()) return spoken;
  // Goes back to the last blank when the cut falls inside a word.
  if (const size_t blank = start.rfind(' '); spoken[start.size()] != ' ' && blank != start.npos) {
    start = start.substr(0, blank);
  }
  const std::string_view whole = models::WholeSentences(start);
  // Whole sentences are enough when they fill a third, 50 of 150 characters. Otherwise the text
  // ends at a word, and " …" may exceed `characters` by two.
  if (text::CountCharacters(whole) >= characters / 3) return std::string(whole);
  return std::string(text::TrimEnd(start, ",;:- ")) + " …";
}

Item ItemOf(const Message& message, size_t gist, size_t text) {
  constexpr size_t kLongestLine = 300;  // of a header, which may be as long as a book
  const Letter letter = Read(message);
  Item item = {
      .id = message.id,
      .thread = message.thread.empty() ? message.id : message.thread,
      .account = message.account,
      .from = text::Truncate(message.from.Label(), kLongestLine),
      .email = message.from.email,
      .subject = text::Truncate(SubjectOf(message), kLongestLine),
      .date = message.date,
      .gist = Gist(letter, gist),
      .kind = message.kind,
      .unread = message.unread,
  };
  // The snippet takes the place of a letter without text, and is tidied the same way.
  if (item.gist.empty()) item.gist = Gist({.text = Tidy({message.snippet})}, gist);
  for (const Attachment& attachment : message.attachments) item.attachments.push_back(attachment.name);
  // With 0 the text stays empty and `cut` false.
  if (text > 0) {
    const std::string spoken = Speakable(letter);
    item.text = text::Truncate(spoken, text);
    item.cut = item.text != spoken;
  }
  return item;
}

std::string_view LanguageOf(std::string_view text) {
  int german = 0;
  int english = 0;
  std::string word;
  const auto end_word = [&] {
    german += Contains(kGerman, word);
    english += Contains(kEnglish, word);
    word.clear();
  };
  while (!text.empty()) {
    if (const char32_t character = text::Next(text); text::IsLetter(character)) {
      text::Append(word, text::Lower(character));
    } else {
      end_word();
    }
  }
  // No character follows the last word to end it.
  end_word();
  // A tie, also of none, gives no language. "Can you send it bitte" has two English words against
  // one German, so "en".
  return german > english ? "de" : english > german ? "en" : "";
}

}  // namespace kesp::mail
