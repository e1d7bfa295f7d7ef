#include "pipeline/words/answer.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/answer_words.h"

namespace kesp::pipeline::words {
namespace {

// Whether a yes is all that is wanted.
bool WantsYes(const core::Question& question) { return question.slot.empty() || question.choices.size() == 1; }

// The words that answer a question as a yes does when they repeat it: for "Soll ich Mama anrufen?" these are "anrufen",
// "ruf" and "an", and "Mama"; for "Delete the meeting?" it is "delete".
std::vector<std::string> AskedFor(const core::Question& question, const Phrases& beside) {
  static const Phrases asking(kAsking);
  const size_t mark = question.text.rfind('?');
  if (mark == std::string::npos || !WantsYes(question)) return {};
  const std::string_view text = std::string_view(question.text).substr(0, mark);
  const std::vector<Span> sentences = Split(text);
  const std::vector<Token> tokens = Tokens(sentences.empty() ? "" : sentences.back().In(text));
  if (tokens.empty()) return {};

  std::vector<std::string> words = {tokens.back().word};
  for (const Token& token : std::span(tokens).subspan(asking.At(tokens)) | std::views::take(2)) {
    words.push_back(token.word);
  }
  if (std::string_view verb = tokens.back().word; verb.ends_with("en")) {
    verb.remove_suffix(2);
    const auto* const particle =
        std::ranges::find_if(kParticles, [verb](std::string_view start) { return verb.starts_with(start); });
    const bool parts = particle != std::end(kParticles);
    words.emplace_back(parts ? *particle : "ab");  // "Schick ab", but "Schließ ab" does not unlock
    if (parts) verb.remove_prefix(particle->size());
    words.emplace_back(verb);
    words.push_back(words.back() + "e");
  }
  std::erase_if(words, [&](const std::string& word) { return beside.Is(word); });
  return words;
}

}  // namespace

Answer ReadAnswer(std::string_view utterance, const core::Question& question, const Lexicon& lexicon) {
  static const Phrases yes_phrases(kYes), no_phrases(kNo), beside_phrases(kBeside), go_on(kGoOn), next_one(kNextOne),
      asking_back(kAskingBack);
  const bool list = question.intent.capability == "system.next";
  const bool mails = question.action.capability == "query.mail";  // "the next one" is one of them
  constexpr size_t kLongest = 20;                                 // in words
  const std::vector<Token> tokens = Tokens(utterance);
  if (tokens.size() > kLongest) return Answer::kOther;
  const std::vector<std::string> asked_for = AskedFor(question, beside_phrases);
  const bool asks_back = text::Trim(utterance).ends_with('?') || asking_back.At(tokens) > 0;  // "Ist das richtig?"

  bool no = false;
  bool yes = false;
  for (std::span<const Token> rest = tokens; !rest.empty();) {
    const size_t repeated = Contains(asked_for, rest.front().word) ? 1 : 0;
    const bool cancels = yes && repeated > 0 && rest.front().word == "cancel";  // "Yes, cancel it"
    const size_t said_no = cancels ? 0 : no_phrases.At(rest);
    const size_t said_yes =
        std::max({yes_phrases.At(rest), repeated, list ? go_on.At(rest) : 0, list && !mails ? next_one.At(rest) : 0});
    const size_t beside =
        std::max({beside_phrases.At(rest), lexicon["noise:filler"].At(rest), lexicon["courtesy"].At(rest)});
    const size_t count = std::max({said_no, said_yes, beside});
    if (count == 0) return yes && !no && !asks_back && WantsYes(question) ? Answer::kUnclear : Answer::kOther;
    no = no || said_no == count;
    yes = yes || (said_yes == count && said_no < count);
    rest = rest.subspan(count);
  }
  if (no) return Answer::kNo;
  if (!yes) return Answer::kOther;
  return asks_back && !list ? Answer::kUnclear : Answer::kYes;
}

bool TakesDictation(const core::Question& question) {
  constexpr std::string_view kSlots[] = {"text", "title", "content"};
  return question.choices.empty() && Contains(kSlots, question.slot);
}

std::string Filling(std::string_view utterance, const core::Question& question, const Lexicon& lexicon) {
  utterance = text::Trim(utterance);
  if (TakesDictation(question)) return std::string(utterance);
  const auto is_empty = [&](const Token& token) {
    if (question.slot == "person" && Contains(kNames, token.word)) return false;
    return Contains(kPlease, token.word) || lexicon["noise:filler"].Is(token.word) ||
           (question.slot == "duration" && Contains(kBeforeLength, token.word));
  };
  const std::vector<Token> tokens = Tokens(utterance);
  const auto first = std::ranges::find_if_not(tokens, is_empty);
  if (first == tokens.end()) return std::string(utterance);
  const Token& last = *std::ranges::find_if_not(tokens | std::views::reverse, is_empty);
  const size_t start = first == tokens.begin() ? 0 : first->place.start;
  const size_t end = &last == &tokens.back() ? utterance.size() : last.place.end;
  const std::string_view filling = utterance.substr(start, end - start);
  return std::string(filling.substr(0, filling.find_last_not_of(" .,!?") + 1));
}

}  // namespace kesp::pipeline::words
