// The earlier mails that mail programs put below a new one.
#pragma once

#include <string_view>

namespace kesp::mail {

// Whether earlier mails begin with this line. `next` is the one behind it; both are without blanks at their ends.
bool BeginsHistory(std::string_view line, std::string_view next);

// The mail that was passed on, without its header: of a history that says so itself, or whose mail has such a subject.
// Empty for all others.
std::string_view PassedOn(std::string_view history, std::string_view subject);

// What was written below the earlier mail instead of above it. Empty unless that is a quotation.
std::string_view AnswerBelow(std::string_view history);

// Takes the first line off `text`, without blanks at its ends.
std::string_view TakeLine(std::string_view& text);

// Takes at most so many marks of quotations (">") off the line, and says how many.
size_t TakeQuoteMarks(std::string_view& line, size_t most);

}  // namespace kesp::mail
