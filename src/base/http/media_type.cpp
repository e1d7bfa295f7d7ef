#include "base/http/media_type.h"

#include <algorithm>
#include <utility>

#include "base/http/url.h"
#include "base/number.h"
#include "base/text.h"

namespace kesp::http {
namespace {

// Takes what stands before the next one of `ends` off `rest`, together with that character.
std::string_view Cut(std::string_view& rest, std::string_view ends) {
  const size_t end = std::min(rest.find_first_of(ends), rest.size());
  const std::string_view part = rest.substr(0, end);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  return text::Trim(part);
}

// Takes a quoted text off `rest`, which stands behind its first quote; none without a last one. A backslash counts only
// before what needs one: some clients write the paths of Windows with single ones.
std::optional<std::string> Unquote(std::string_view& rest) {
  std::string text;
  for (size_t i = 0; i < rest.size(); ++i) {
    if (rest[i] == '"') {
      rest.remove_prefix(i + 1);
      return text;
    }
    const std::string_view next = rest.substr(i + 1, 1);
    if (rest[i] == '\\' && (next == "\"" || next == "\\")) ++i;
    text += rest[i];
  }
  return std::nullopt;
}

// Adds a value as "filename*" has it: UTF-8''%C3%BC.wav. It comes first, because a client that writes the same name
// without "*" as well has only a poorer text there.
void AddEncoded(std::string name, std::string_view value, std::vector<Parameter>& parameters) {
  const bool is_utf8 = text::EqualIgnoringCase(Cut(value, "'"), "utf-8");
  Cut(value, "'");  // a language
  std::optional<std::string> decoded = DecodeSegment(value);
  if (is_utf8 && decoded) parameters.insert(parameters.begin(), {std::move(name), *std::move(decoded)});
}

}  // namespace

std::optional<MediaType> ParseMediaType(std::string_view header) {
  MediaType media = {.type = text::Lower(Cut(header, ";"))};
  const size_t slash = std::min(media.type.find('/'), media.type.size());
  if (!IsToken(media.type.substr(0, slash))) return std::nullopt;
  if (slash < media.type.size() && !IsToken(media.type.substr(slash + 1))) return std::nullopt;
  while (!header.empty()) {
    const size_t equals = header.find_first_of(";=");
    const bool has_value = equals != std::string_view::npos && header[equals] == '=';
    std::string name = text::Lower(Cut(header, ";="));
    if (!has_value) continue;
    header.remove_prefix(std::min(header.find_first_not_of(" \t"), header.size()));
    if (header.starts_with('"')) {
      header.remove_prefix(1);
      std::optional<std::string> value = Unquote(header);
      if (!value) return std::nullopt;
      media.parameters.push_back({std::move(name), *std::move(value)});
      Cut(header, ";");
    } else if (name.ends_with('*')) {
      name.pop_back();
      AddEncoded(std::move(name), Cut(header, ";"), media.parameters);
    } else {
      media.parameters.push_back({std::move(name), std::string(Cut(header, ";"))});
    }
  }
  return media;
}

uint32_t Number(const MediaType& media, std::string_view name) {
  return ParseNumber<uint32_t>(Find(media.parameters, name)).value_or(0);
}

}  // namespace kesp::http
