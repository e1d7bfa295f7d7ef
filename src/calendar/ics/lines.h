// Calendars as text (iCalendar, RFC 5545), line by line.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::calendar::ics {

// Equal but for the case of ASCII letters.
bool Is(std::string_view word, std::string_view name);

// What a line says, such as "DTSTART;TZID=Europe/Berlin:20260504T090000".
struct Property {
  std::string_view name;
  std::string_view parameters;  // ";TZID=Europe/Berlin"
  std::string_view value;

  // A parameter's value without its quotes; empty when there is none of this name.
  std::string_view Parameter(std::string_view parameter) const;
};

// The text with its long lines in one piece again.
std::string Unfold(std::string_view text);

// Goes through the lines of an unfolded text, which has to outlive what is read from it.
class Lines final {
 public:
  explicit Lines(std::string_view unfolded) : rest_(unfolded) {}

  // Goes on to the next line that says something; false at the end.
  bool Next();

  const Property& property() const { return property_; }

  // Whether the line stands in a component of this name, and not in one inside it; whether it is its first or last
  // line.
  bool In(std::string_view component) const { return !open_.empty() && Is(open_.back(), component); }
  bool Begins(std::string_view component) const { return Is(property_.name, "BEGIN") && In(component); }
  bool Ends(std::string_view component) const { return Is(property_.name, "END") && In(component); }

 private:
  void Open(std::string_view component);
  bool CloseInner(std::string_view component);

  std::string_view rest_;
  Property property_;
  std::vector<std::string_view> open_;  // the components around the line, the innermost last
  bool ends_ = false;                   // the line is the last one of the innermost
};

}  // namespace kesp::calendar::ics
