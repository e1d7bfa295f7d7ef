/*
 * Reads a command's arguments into the variables that its flags point to, and returns the
 * remaining words in their order. ReadFlags walks the arguments, AsFlag decides whether one is a
 * flag, and the overload of Set for the target's type stores the value or says what it wants.
 * Values are stored as they are met, so an error leaves the earlier ones changed. Errors carry the
 * summary of the flags and an exit status, 2 for a fault and 0 for help.
 */
#include "app/flags.h"

#include <algorithm>
#include <optional>

#include "base/number.h"
#include "base/text.h"

namespace kesp::app {
namespace {

// Both views point into the argument. "-name=" has an empty value, while "-name" has none and may
// take the next argument.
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
  // "-5" and a lone "-" are words, since no letter follows the hyphen. Only the name is searched
  // for a blank, so "-name=two words" is still a flag.
  if (characters.empty() || !text::IsLetter(characters.front()) || given.name.contains(' ')) return std::nullopt;
  return given;
}

// Where the text is no number, the target keeps its old value.
template <class Number>
bool Read(std::string_view text, Number& number) {
  const std::optional<Number> read = ParseNumber<Number>(text);
  number = read.value_or(number);
  return read.has_value();
}

// Gives the flag the value. Where it cannot take it, says what it takes.
std::string_view Set(std::string* text, std::string_view value) {
  *text = value;
  return "";
}

// Adds to what is there, so entries that the list held as its default stay in it.
std::string_view Set(std::vector<std::string>* list, std::string_view value) {
  list->emplace_back(value);
  return "";
}

std::string_view Set(bool* flag, std::string_view value) {
  *flag = value == "true";
  return value == "true" || value == "false" ? "" : "true or false";
}

std::string_view Set(int64_t* number, std::string_view value) { return Read(value, *number) ? "" : "a whole number"; }

std::string_view Set(double* number, std::string_view value) { return Read(value, *number) ? "" : "a number"; }

std::string_view Set(Duration* span, std::string_view value) {
  const Result<Duration> read = ParseDuration(value);
  if (read) *span = *read;
  return read ? "" : "a duration such as 30s";
}

// What the flag holds before it is given, for people; empty for what is unset.
std::string Default(const Flag& flag) {
  // Lists and switches match none of these types and get the empty text, so the summary shows no
  // default for them.
  if (const auto* text = std::get_if<std::string*>(&flag.value)) return (*text)->empty() ? "" : text::Quote(**text);
  if (const auto* number = std::get_if<int64_t*>(&flag.value)) return Format("{}", **number);
  if (const auto* number = std::get_if<double*>(&flag.value)) return Format("{}", **number);
  if (const auto* span = std::get_if<Duration*>(&flag.value)) return ToText(**span);
  return "";
}

std::string Summary(std::string_view command, const std::vector<Flag>& flags) {
  size_t width = 0;
  // The longest name sets the column of the help texts: beside "connector" with 9 letters, "name"
  // is filled up with five blanks.
  for (const Flag& flag : flags) width = std::max(width, flag.name.size());
  std::string summary = Format("flags of kesp {}:", command);
  for (const Flag& flag : flags) {
    summary += Format("\n  -{:<{}}  {}", flag.name, width, flag.help);
    if (const std::string usual = Default(flag); !usual.empty()) summary += Format(" (default {})", usual);
  }
  return summary;
}

}  // namespace

Result<std::vector<std::string_view>> ReadFlags(std::string_view command, const std::vector<Flag>& flags,
                                                Arguments arguments) {
  // Made before any flag is stored, because it reads the defaults from the same variables.
  const std::string summary = Summary(command, flags);
  const auto refuse = [&summary](std::string fault) { return Error(fault + "\n" + summary, FlagsShown(2)); };
  std::vector<std::string_view> words;
  for (; !arguments.empty(); arguments = arguments.subspan(1)) {
    if (arguments.front() == "--") {
      // Skips the "--" itself and takes the rest unread, even what looks like a flag.
      words.insert(words.end(), arguments.begin() + 1, arguments.end());
      break;
    }
    std::optional<Given> given = AsFlag(arguments.front());
    if (!given) {
      words.push_back(arguments.front());
      continue;
    }
    // Answered before the search, so no command has to list these two names.
    if (given->name == "h" || given->name == "help") return Error(summary, FlagsShown(0));
    const auto flag = std::ranges::find(flags, given->name, &Flag::name);
    if (flag == flags.end()) return refuse(Format("unknown flag -{}", given->name));
    // A switch never takes the next argument: "-v false" turns it on and leaves "false" as a word,
    // and only "-v=false" turns it off.
    if (!given->value && std::holds_alternative<bool*>(flag->value)) given->value = "true";
    if (!given->value) {
      arguments = arguments.subspan(1);
      // What looks like a flag is not taken as a value, so "-name -mode" is refused, while
      // "-max-errors -1" passes. A value of that kind can be given as "-name=-mode".
      if (arguments.empty() || AsFlag(arguments.front())) return refuse(Format("flag -{} needs a value", given->name));
      given->value = arguments.front();
    }
    const std::string_view wanted = std::visit([&](auto* target) { return Set(target, *given->value); }, flag->value);
    if (!wanted.empty()) return refuse(Format("flag -{} is {}", given->name, wanted));
  }
  return words;
}

// The flags point into `options`, which has to outlive them.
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
