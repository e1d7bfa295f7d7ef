/*
 * Turns the word lists of a language into matchers, and asks them where an utterance names a
 * capture. The constructor does all the work of gathering, and the methods after it only read. The
 * names of captures also feed the list "command", which CaptureKeyword uses to step over words
 * before a name and OnlyCommand to judge a whole text.
 */
#include "pipeline/words/lexicon.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::pipeline::words {
namespace {

constexpr std::string_view kBuiltIn[] = {"todo.create", "idea.create", "note.create"};
constexpr size_t kMostBefore = 3;  // words before the name of a capture

}  // namespace

Lexicon::Lexicon(const core::WordLists& lists, const std::map<std::string, std::string>& kinds)
    : numbers_(lists.Words("number")) {
  const std::span<const std::string> listed = lists.Words("command");
  std::vector<std::string> command(listed.begin(), listed.end());
  const auto add = [&](std::string_view capability, std::string_view kind, const std::string& key) {
    const std::span<const std::string> names = lists.Words(key);
    captures_.push_back({std::string(capability), std::string(kind), Phrases(names)});
    // Names go in word by word, since both users of "command" ask for single words: "Notiz Fahrt"
    // adds "Notiz" and "Fahrt".
    for (const std::string& name : names) {
      for (const std::string_view word : text::Words(name)) command.emplace_back(word);
    }
  };
  for (const std::string_view capability : kBuiltIn) add(capability, "", Format("capture:{}", capability));
  for (const auto& [id, capability] : kinds) add(capability, id, "capture:kind:" + id);

  // This comes before the loop because try_emplace keeps what is there: a plain "command" from
  // Keys() cannot replace the extended one.
  lists_.try_emplace("command", command);
  for (const std::string_view key : lists.Keys()) lists_.try_emplace(std::string(key), lists.Words(key), &numbers_);
}

const Phrases& Lexicon::operator[](std::string_view key) const {
  static const Phrases none(std::span<const std::string>{});
  const auto list = lists_.find(key);
  return list == lists_.end() ? none : list->second;
}

std::span<const Token> Lexicon::WithoutGreeting(std::span<const Token> tokens) const {
  // Greetings may follow each other; the loop ends as At gives 0 for no match or no tokens.
  const Phrases& greetings = (*this)["greeting"];
  while (const size_t count = greetings.At(tokens)) tokens = tokens.subspan(count);
  return tokens;
}

std::optional<CaptureName> Lexicon::CaptureKeyword(std::string_view text) const {
  const std::vector<Token> tokens = Tokens(text);
  const Phrases& command = (*this)["command"];
  std::span<const Token> rest = WithoutGreeting(tokens);
  for (size_t before = 0; before <= kMostBefore && !rest.empty(); ++before, rest = rest.subspan(1)) {
    size_t longest = 0;
    const Capture* named = nullptr;
    for (const Capture& capture : captures_) {
      const size_t count = capture.names.At(rest);
      // A tie stays with the earlier capture, so built-in ones win over the user's kinds.
      if (count > longest) {
        longest = count;
        named = &capture;
      }
    }
    if (named != nullptr) return CaptureName{named->capability, named->kind, rest[longest - 1].place.end};
    if (!command.Is(rest.front().word)) break;
  }
  return std::nullopt;
}

bool Lexicon::OnlyCommand(std::string_view text) const {
  const Phrases& command = (*this)["command"];
  return std::ranges::all_of(Tokens(text), [&](const Token& token) { return command.Is(token.word); });
}

}  // namespace kesp::pipeline::words
