#include "calendar/ics/lines.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace kesp::calendar::ics {
namespace {

constexpr size_t kDeepest = 16;  // components inside one another; of more, the outermost are forgotten

// Takes the first line off `rest`.
std::string_view TakeLine(std::string_view& rest) {
  const size_t end = std::min(rest.find('\n'), rest.size());
  std::string_view line = rest.substr(0, end);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

// The first `sign` that does not stand in quotes. Where a quote is never closed, quotes mean nothing.
size_t FindOutsideQuotes(std::string_view text, char sign) {
  bool quoted = false;
  for (size_t place = 0; place < text.size(); ++place) {
    if (text[place] == '"') quoted = !quoted;
    if (text[place] == sign && !quoted) return place;
  }
  return quoted ? text.find(sign) : std::string_view::npos;
}

// None for a line that says nothing.
std::optional<Property> ReadProperty(std::string_view line) {
  const size_t end = line.find_first_of(":;");
  if (end == std::string_view::npos) return std::nullopt;
  const std::string_view rest = line.substr(end);
  const size_t colon = FindOutsideQuotes(rest, ':');
  if (colon == std::string_view::npos) return std::nullopt;
  return Property{.name = line.substr(0, end), .parameters = rest.substr(0, colon), .value = rest.substr(colon + 1)};
}

}  // namespace

bool Is(std::string_view word, std::string_view name) { return text::EqualIgnoringCase(word, name); }

std::string_view Property::Parameter(std::string_view parameter) const {
  std::string_view rest = parameters;
  while (!rest.empty()) {
    rest.remove_prefix(1);  // the semicolon
    const std::string_view part = rest.substr(0, FindOutsideQuotes(rest, ';'));
    rest.remove_prefix(part.size());
    const size_t equals = part.find('=');
    if (equals == std::string_view::npos || !Is(part.substr(0, equals), parameter)) continue;
    return text::Trim(part.substr(equals + 1), "\"");
  }
  return "";
}

std::string Unfold(std::string_view text) {
  std::string unfolded;
  unfolded.reserve(text.size());
  while (!text.empty()) {
    const std::string_view line = TakeLine(text);
    const bool goes_on = !unfolded.empty() && (line.starts_with(' ') || line.starts_with('\t'));
    if (goes_on) unfolded.pop_back();  // the end of the line before
    unfolded += line.substr(goes_on ? 1 : 0);
    unfolded += '\n';
  }
  return unfolded;
}

bool Lines::Next() {
  if (ends_) open_.pop_back();
  ends_ = false;
  while (!rest_.empty()) {
    const std::optional<Property> property = ReadProperty(TakeLine(rest_));
    if (!property) continue;
    property_ = *property;
    if (Is(property->name, "BEGIN")) Open(text::Trim(property->value));
    if (Is(property->name, "END")) {
      ends_ = CloseInner(text::Trim(property->value));
      if (!ends_) continue;
    }
    return true;
  }
  return false;
}

void Lines::Open(std::string_view component) {
  if (open_.size() == kDeepest) open_.erase(open_.begin());
  open_.push_back(component);
}

// Ends all that were left open inside the innermost component of this name. False when there is none.
bool Lines::CloseInner(std::string_view component) {
  const auto found =
      std::find_if(open_.rbegin(), open_.rend(), [&](std::string_view open) { return Is(open, component); });
  if (found == open_.rend()) return false;
  open_.erase(found.base(), open_.end());
  return true;
}

}  // namespace kesp::calendar::ics
