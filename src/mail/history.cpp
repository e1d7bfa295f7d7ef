/*
 * Tells where the quoted history of a mail begins and which part of it is still worth reading: a
 * mail that was passed on, or an answer written below the quotation. The work is done line by line
 * on views, where TakeLine and TakeQuoteMarks shorten the view they are given. The results are
 * views into the caller's text, which has to outlive them.
 */
#include "mail/history.h"

#include <algorithm>
#include <string>

#include "base/expression.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

constexpr size_t kLongestHeader = 400;  // bytes of a line

// "Am 3. Mai 2026 um 10:00 schrieb Anna:", "Anna Berg <anna@post.example> schrieb am …:", "On … Anna wrote:". The date
// tells it from "Am Montag schrieb Tom mir das:".
const Expression kReply(
    R"((?i)^(?:(?:am|on) .*\b(?:schrieb|wrote|geschrieben)\b.*|.+ (?:schrieb am|wrote on) .*|.*\d.*<[^\s<>]+@[^\s<>]+>):$)");
// Fits "10:00", "3.5" or "2026". "3. Mai" alone isn't enough, as a digit must follow the dot.
const Expression kDate(R"(\d[:.]\d|\b\d{4}\b)");

// The whole line has to be the mark: the words between dashes, or ten underscores or more.
const Expression kSeparator(
    R"((?i)^(?:[-‐]{2,}\s*(?:original message|ursprüngliche nachricht|original-nachricht)\s*[-‐]{2,}|_{10,})$)");
const Expression kForward(R"((?i)^(?:-{2,}\s*(?:forwarded message|weitergeleitete nachricht)\s*-{2,})"
                          R"(|begin forwarded message:|anfang der weitergeleiteten (?:nachricht|e-?mail):)$)");
// Fits "WG:", "Fw:" and "Fwd:" at the start of a subject.
const Expression kForwardSubject(R"((?i)^\s*(?:wg|fwd?)\s*:)");

// Some programs put the names of the fields between asterisks.
const Expression kFrom(R"((?i)^\*?(?:von|from):\*?\s+\S)");
const Expression kSent(R"((?i)^\*?(?:gesendet|sent):\*?\s)");
const Expression kRecipient(R"((?i)^\*?(?:an|to):)");
// Unlike the sender above, a field may be empty here, with nothing behind its colon.
const Expression kField(
    R"((?i)^\*?(?:von|from|gesendet|sent|datum|date|an|to|cc|kopie|betreff|subject|antwort an|reply-to)"
    R"(|wichtigkeit|importance|priorität|priority|anlagen|attachments):\*?(?:\s|$))");

// The cheap look at the last character spares most lines the expressions.
bool IsReplyHeader(std::string_view line) { return line.ends_with(':') && kReply.In(line) && kDate.In(line); }

// One that was broken: in front of the address, within it or behind it.
bool IsBrokenReplyHeader(std::string_view line, std::string_view next) {
  // The second half must end the header and look like a name or an address. "Am 3. Mai 2026 um
  // 10:00 schrieb Anna" followed by "Berg:" fits, because "Berg:" has no blank and the joined line
  // is a reply header.
  const bool may_be = next.ends_with(':') && (next.contains('@') || !next.contains(' '));
  return may_be && IsReplyHeader(std::string(line) + " " + std::string(next));
}

}  // namespace

bool BeginsHistory(std::string_view line, std::string_view next) {
  // Both lines count together, as they may be joined below. Longer ones are taken for ordinary
  // text and never reach the expressions.
  if (line.empty() || line.size() + next.size() > kLongestHeader) return false;
  if (IsReplyHeader(line) || IsBrokenReplyHeader(line, next) || kSeparator.In(line) || kForward.In(line)) return true;
  // A block that opens with the sending time counts only if the sender comes next.
  if (kSent.In(line)) return kFrom.In(next);
  const bool may_be_journey = kRecipient.In(next) && !line.contains('@');  // "Von: Berlin", "An: Hamburg"
  // A sender needs another field below it. If that is the recipient, the first line must also hold
  // an address, or it could be a trip.
  return kFrom.In(line) && kField.In(next) && !may_be_journey;
}

std::string_view PassedOn(std::string_view history, std::string_view subject) {
  std::string_view rest = history;
  // The first line is taken off in either case, even when only the subject tells that the mail was
  // passed on.
  if (!kForward.In(TakeLine(rest)) && !kForwardSubject.In(subject)) return "";
  while (!rest.empty()) {
    // `rest` moves on only once a line is known to be part of the header, so the first line of the
    // content is still in the result.
    std::string_view behind = rest;
    std::string_view line = TakeLine(behind);
    // Lets the fields be recognised when the block is itself quoted, as in "> Von: Anna".
    TakeQuoteMarks(line, line.size());
    const bool goes_on = line.ends_with('>') || line.ends_with(';');  // with more recipients
    if (!line.empty() && !goes_on && !kField.In(line)) break;
    rest = behind;
  }
  return rest;
}

// For "Am … schrieb Anna:", "> Hallo", "", "Gut!" the result starts at "Gut!" and runs to the end,
// with later quotations included. Empty lines count neither as header nor as answer.
std::string_view AnswerBelow(std::string_view history) {
  constexpr int kMostLines = 2;  // of the header above the quotation
  int header = 0;
  bool is_quoted = false;
  while (!history.empty()) {
    std::string_view behind = history;
    const std::string_view line = TakeLine(behind);
    if (line.starts_with('>')) {
      is_quoted = true;
    } else if (!line.empty()) {
      if (is_quoted) return history;
      // A third line of text before any quotation means that this is no header with a quotation
      // below it, so there is no answer to find.
      if (++header > kMostLines) return "";
    }
    history = behind;
  }
  return "";
}

std::string_view TakeLine(std::string_view& text) {
  // The last line may lack a line break; find then gives npos, and min makes that the end of the
  // text.
  const size_t end = std::min(text.find('\n'), text.size());
  const std::string_view line = text::Trim(text.substr(0, end));
  // For "ab" without a line break `end` is 2, and the break to skip doesn't exist. Taking off 3 of
  // 2 characters would be undefined, so min holds it to 2.
  text.remove_prefix(std::min(end + 1, text.size()));
  return line;
}

size_t TakeQuoteMarks(std::string_view& line, size_t most) {
  size_t count = 0;
  // Trimming after each mark treats ">>" and "> >" alike. With `most` at 1, "> > Hi" becomes ">
  // Hi" and the count is 1.
  for (; count < most && line.starts_with('>'); ++count) line = text::Trim(line.substr(1));
  return count;
}

}  // namespace kesp::mail
