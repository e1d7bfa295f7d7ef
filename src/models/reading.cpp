/*
 * Turns a model's raw answer into JSON or plain text. ReadJson drops the thoughts first, so braces
 * inside them can't be taken for the start of the JSON.
 */
#include "models/reading.h"

#include "base/text.h"

namespace kesp::models {

std::string_view WithoutThoughts(std::string_view text) {
  constexpr std::string_view kEnd = "</think>";
  // Searches from the back, so thoughts that quote the closing tag themselves still go as a whole.
  const size_t end = text.rfind(kEnd);
  if (end != std::string_view::npos) text.remove_prefix(end + kEnd.size());
  text = text::Trim(text);
  return text.starts_with("<think>") ? "" : text;  // it never came to an answer
}

Result<json::Value> ReadJson(const Said& said) {
  if (said.cut) return Error("answer cut off");
  std::string_view text = WithoutThoughts(said.text);
  if (const size_t object = text.find('{'); object != std::string_view::npos) {
    const std::string_view before = text::Trim(text.substr(0, object));
    // In "Here: [ {" the brace is at 8 and the trimmed text before it ends at 7, so parsing starts
    // at 6, with the bracket.
    text.remove_prefix(before.ends_with('[') ? static_cast<size_t>(before.end() - text.begin()) - 1 : object);
  } else if (const size_t list = text.find('['); list != std::string_view::npos) {
    text.remove_prefix(list);
  }
  return json::Parse(text, json::Rest::kIgnored);
}

std::string TextOf(const json::Value& value) {
  if (value.Text() != nullptr) return std::string(text::Trim(*value.Text()));
  const bool is_nothing = value.IsNull() || value == json::Value(false) || value.List() || value.Object();
  return is_nothing ? "" : json::Write(value);
}

}  // namespace kesp::models
