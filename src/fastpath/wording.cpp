/*
 * Gets back from tokens to the text they were cut from. Wording widens a run to the signs around
 * it, drops final marks on request, trims blanks and lone dashes, and last takes off quotation
 * marks around the whole. The results are views into the utterance's text, so nothing is copied.
 * Runs must not be empty and must point into the tokens of the utterance they come with.
 */
#include "fastpath/wording.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::fastpath {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";

constexpr std::string_view kFinalMarks[] = {".", "!", "?", "…"};

constexpr std::string_view kDashes[] = {"-", "–", "—"};

constexpr std::pair<std::string_view, std::string_view> kQuotationMarks[] = {
    {"\"", "\""}, {"'", "'"}, {"„", "“"}, {"„", "”"}, {"“", "”"}, {"‚", "‘"}, {"‘", "’"}, {"«", "»"}, {"»", "«"},
};

bool IsDash(std::string_view word) { return Contains(kDashes, word); }

std::string_view WithoutFinalMarks(std::string_view text) {
  // Takes off one mark a round, and the blanks before it, so "Ja ?!" becomes "Ja".
  for (bool found = true; found;) {
    text = text::TrimEnd(text, kBlanks);
    const auto mark = std::ranges::find_if(kFinalMarks, [&](std::string_view it) { return text.ends_with(it); });
    found = mark != std::end(kFinalMarks);
    if (found) text.remove_suffix(mark->size());
  }
  return text;
}

// "'a' and 'b'" is not quoted as a whole.
std::string_view Unquoted(std::string_view text) {
  // Final marks behind the closing quotation mark must not hide it, so they are set aside first.
  // If the quotes come off, these marks go too; otherwise the text comes back with them.
  const std::string_view core = WithoutFinalMarks(text);
  for (const auto& [open, close] : kQuotationMarks) {
    // The size is checked because one lone sign could otherwise serve as both the opening and the
    // closing one.
    if (core.size() < open.size() + close.size() || !core.starts_with(open) || !core.ends_with(close)) continue;
    const std::string_view inside = text::Trim(core.substr(open.size(), core.size() - open.size() - close.size()));
    if (!inside.empty() && !inside.contains(open) && !inside.contains(close)) return inside;
  }
  return text;
}

// Where the signs begin and end that belong to a run with this first or last token. Those that touch the token beside
// it belong to that one, such as the bracket in "(new) note".
size_t StartOfSigns(const Utterance& utterance, const Token& first) {
  const std::string_view text = utterance.text;
  // Nothing stands before the first token, so all signs from the start of the text are its own,
  // except quotation marks around the whole. The minimum keeps the token itself from being cut.
  if (&first == &utterance.tokens.front()) {
    return std::min(static_cast<size_t>(Unquoted(text::Trim(text)).data() - text.data()), first.start);
  }
  const size_t start = (&first)[-1].end();
  // The first blank parts the signs: in "(new) note" the bracket stands before it and stays with
  // "new". Without a blank they all go to this run.
  const size_t blank = text.substr(start, first.start - start).find_first_of(kBlanks);
  return blank == text.npos ? start : start + blank;
}

size_t EndOfSigns(const Utterance& utterance, const Token& last) {
  const std::string_view text = utterance.text;
  if (&last == &utterance.tokens.back()) {
    const std::string_view whole = Unquoted(text::Trim(text));
    return std::max(static_cast<size_t>(whole.data() - text.data()) + whole.size(), last.end());
  }
  const size_t end = (&last)[1].start;
  // The mirror image: signs behind the last blank open the next word, so in "note (new)" the
  // bracket is left out for "note".
  const size_t blank = text.substr(last.end(), end - last.end()).find_last_of(kBlanks);
  return blank == text.npos ? end : last.end() + blank;
}

}  // namespace

std::string_view RawText(const Utterance& utterance, Tokens run) {
  return utterance.text.substr(run.front().start, run.back().end() - run.front().start);
}

std::string_view Wording(const Utterance& utterance, Tokens run, FinalMarks marks) {
  const size_t start = StartOfSigns(utterance, run.front());
  const size_t last = run.back().end();
  // Only what stands behind the last token may lose final marks, so a date such as "3." at the end
  // keeps its full stop.
  std::string_view behind = utterance.text.substr(last, EndOfSigns(utterance, run.back()) - last);
  if (marks == FinalMarks::kDropped) behind = WithoutFinalMarks(behind);
  return Unquoted(Trimmed(utterance.text.substr(start, last + behind.size() - start), ""));
}

std::string_view Trimmed(std::string_view text, std::string_view characters) {
  // Repeats until a round takes nothing away, since each removal can lay bare more: "- ... milk -"
  // first loses both dashes, then the dots.
  for (size_t size = text.npos; size != text.size();) {
    size = text.size();
    text = text::Trim(text);
    while (!text.empty() && characters.contains(text.front())) text.remove_prefix(1);
    while (!text.empty() && characters.contains(text.back())) text.remove_suffix(1);
    const std::string_view first = text.substr(0, text.find_first_of(kBlanks));
    // A first word made only of final marks is dropped like a dash; at the end such marks may
    // close the sentence, so only a dash goes there. "-5" is no lone dash and stays.
    if (IsDash(first) || WithoutFinalMarks(first).empty()) text.remove_prefix(first.size());
    // Without a blank, npos plus one wraps to 0, and the last word is the whole text.
    const std::string_view last = text.substr(text.find_last_of(kBlanks) + 1);
    if (IsDash(last)) text.remove_suffix(last.size());
  }
  return text;
}

}  // namespace kesp::fastpath
