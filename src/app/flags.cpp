#include "app/flags.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace kesp::app {
namespace {

struct Given {
  std::string_view name;
  std::optional<std::string_view> value;  // behind "="
};

// The flag that the word is meant as; nothing for another word.
std::optional<Given> AsFlag(std::string_view word) {
  if (!word.starts_with('-')) return std::nullopt;
  word.remove_prefix(word.starts_with("--") ? 2 : 1);
  const size_t sign = word.find('=');
  Given given = {.name = word.substr(0, sign)};
  if (sign != word.npos) given.value = word.substr(sign + 1);
  const std::u32string characters = text::Characters(given.name);
  if (characters.empty() || !text::IsLetter(characters.front()) || given.name.contains(' ')) return std::nullopt;
  return given;
}

std::string Summary(std::string_view command, const std::vector<Flag>& flags) {
  size_t width = 0;
  for (const Flag& flag : flags) width = std::max(width, flag.name.size());
  std::string summary = Format("flags of kesp {}:", command);
  for (const Flag& flag : flags) {
    summary += Format("\n  -{:<{}}  {}", flag.name, width, flag.help);
    const std::string* const* text = std::get_if<std::string*>(&flag.value);
    if (text != nullptr && !(*text)->empty()) summary += Format(" (default {})", text::Quote(**text));
  }
  return summary;
}

// Whether the flag can take the value.
bool Set(const Flag& flag, std::string_view value) {
  if (std::string* const* text = std::get_if<std::string*>(&flag.value)) {
    **text = value;
  } else if (std::vector<std::string>* const* list = std::get_if<std::vector<std::string>*>(&flag.value)) {
    (*list)->emplace_back(value);
  } else {
    *std::get<bool*>(flag.value) = value == "true";
    return value == "true" || value == "false";
  }
  return true;
}

}  // namespace

Result<std::vector<std::string_view>> ReadFlags(std::string_view command, const std::vector<Flag>& flags,
                                                Arguments arguments) {
  const std::string summary = Summary(command, flags);
  const auto refuse = [&summary](std::string fault) { return Error(fault + "\n" + summary, FlagsShown(2)); };
  std::vector<std::string_view> words;
  for (; !arguments.empty(); arguments = arguments.subspan(1)) {
    if (arguments.front() == "--") {
      words.insert(words.end(), arguments.begin() + 1, arguments.end());
      break;
    }
    std::optional<Given> given = AsFlag(arguments.front());
    if (!given) {
      words.push_back(arguments.front());
      continue;
    }
    if (given->name == "h" || given->name == "help") return Error(summary, FlagsShown(0));
    const auto flag = std::ranges::find(flags, given->name, &Flag::name);
    if (flag == flags.end()) return refuse(Format("unknown flag -{}", given->name));
    if (!given->value && std::holds_alternative<bool*>(flag->value)) given->value = "true";
    if (!given->value) {
      arguments = arguments.subspan(1);
      if (arguments.empty() || AsFlag(arguments.front())) return refuse(Format("flag -{} needs a value", given->name));
      given->value = arguments.front();
    }
    if (!Set(*flag, *given->value)) return refuse(Format("flag -{} is true or false", given->name));
  }
  return words;
}

std::vector<Flag> FileFlags(wire::Options& options) {
  return {
      {"directory", &options.directory_path, "entity directory (JSON)"},
      {"providers", &options.providers_path, "providers file (STT/TTS/LLM chains, JSON)"},
      {"calls", &options.calls_path, "calls file (contact sources, dialer; JSON). Default: directory + dry run"},
      {"routing", &options.routing_path,
       "routing file (which target gets to-dos, notes, ideas … per person; JSON). Default: built-in targets"},
      {"capture", &options.capture_path,
       "capture file (own keywords and capture kinds such as \"Tagebuch: …\"; JSON). Default: built-in keywords"},
  };
}

}  // namespace kesp::app
