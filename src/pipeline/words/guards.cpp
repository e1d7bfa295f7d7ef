/*
 * Tells utterances that are no command by matching their tokens against phrase lists of the
 * lexicon and a few patterns. IsCourtesy and NoiseIn judge whole utterances, IsFragment only how a
 * short one begins. MayContinue looks at the conversation instead of the words, so that a caller
 * can tell whether a short answer or fragment has something to refer to. All of them only read
 * what they are given.
 */
#include "pipeline/words/guards.h"

#include <algorithm>
#include <chrono>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/words/answer.h"

namespace kesp::pipeline::words {
namespace {

// In words.
constexpr size_t kLongestCourtesy = 8;
// Longer utterances are neither hums nor fillers, even if each word is one; "Hm hm hm hm" is too
// long.
constexpr size_t kLongestFiller = 3;
constexpr size_t kLongestFragment = 4;
constexpr size_t kInventedStart = 3;  // of an invented phrase, which tells it whatever follows

// Whether the text is nothing but sounds in brackets: "(lacht) *hust*".
bool IsSounds(std::string_view text, const Phrases& sounds) {
  static const Expression bracketed(R"(^(?:\[([^\]]*)\]|\(([^)]*)\)|\*([^*]*)\*)[\s.,!?…]*)");
  text = text::Trim(text);
  while (const std::optional<Match> match = bracketed.Find(text)) {
    if (!sounds.In((*match)[1]) && !sounds.In((*match)[2]) && !sounds.In((*match)[3])) return false;
    text.remove_prefix((*match)[0].size());
    if (text.empty()) return true;
  }
  return false;
}

bool IsHum(const Token& token) {
  static const Expression hum("^(?:m+-?h+m*|[äeöau]*h+m*|[äöe]+m+|um{2,}|o+h{2,}|h+m+|m{2,})$");
  // The pattern also fits a lone "h", which the length keeps out.
  return token.word.size() > 1 && hum.In(token.word);
}

}  // namespace

bool IsCourtesy(std::string_view utterance, const Lexicon& lexicon) {
  const std::vector<Token> tokens = Tokens(utterance);
  if (tokens.size() > kLongestCourtesy) return false;
  bool thanks = false;
  // Phrases are taken off the front until nothing is left. A lead such as "Okay" may stand among
  // them but is no thanks by itself, so at least one real courtesy phrase is needed; an empty
  // utterance has none.
  for (std::span<const Token> rest = tokens; !rest.empty();) {
    size_t count = lexicon["courtesy"].At(rest);
    thanks = thanks || count > 0;
    if (count == 0) count = lexicon["courtesy:lead"].At(rest);
    if (count == 0) return false;
    rest = rest.subspan(count);
  }
  return thanks;
}

core::Action CourtesyAction(const core::WordLists& lists) {
  // Without a reply in the word list the action is still done, with an empty text.
  const std::span<const std::string> replies = lists.Words("courtesy:reply");
  return {.capability = "chat.reply",
          .params = {{"text", replies.empty() ? "" : replies.front()}},
          .status = core::status::kDone,
          .reason = "small talk: a thank-you, answered without a model"};
}

std::string_view ToText(Noise noise) {
  switch (noise) {
    case Noise::kNone: return "";
    case Noise::kInvented: return "stt_hallucination";
    case Noise::kSound: return "sound";
    // Hums, requests to wait and yes or no share this word; callers that must tell them apart need
    // the enum.
    default: return "filler";
  }
}

Noise NoiseIn(std::string_view utterance, const Lexicon& lexicon) {
  const std::vector<Token> tokens = Tokens(utterance);
  // This must come first: with no tokens, the comparison of invented with the size below would be
  // 0 == 0.
  if (tokens.empty()) return Noise::kFiller;
  const size_t invented = lexicon["noise:hallucination"].At(tokens);
  if (invented == tokens.size() || invented >= kInventedStart) return Noise::kInvented;
  // Takes the utterance itself, since the brackets matter here.
  if (IsSounds(utterance, lexicon["noise:sound"])) return Noise::kSound;

  if (AsksToWait(utterance, lexicon)) return Noise::kWait;

  if (tokens.size() > kLongestFiller) return Noise::kNone;
  // Hums go before fillers, because the filler test accepts them as well.
  if (std::ranges::all_of(tokens, IsHum)) return Noise::kHum;
  const Phrases& fillers = lexicon["noise:filler"];
  if (!std::ranges::all_of(tokens, [&](const Token& token) { return fillers.Is(token.word) || IsHum(token); })) {
    return Noise::kNone;
  }
  // Reached only when each word is a filler or a hum, so an answer word counts here only if the
  // lexicon lists it as a filler too.
  constexpr std::string_view kAnswers[] = {"ja",   "nein", "okay", "ok", "yes",  "no",
                                           "yeah", "nope", "nee",  "jo", "genau"};
  const bool answered = std::ranges::any_of(tokens, [&](const Token& token) { return Contains(kAnswers, token.word); });
  return answered ? Noise::kYesOrNo : Noise::kFiller;
}

bool OpensWithConjunction(std::string_view utterance, const Lexicon& lexicon) {
  return lexicon["fragment:conjunction"].At(Tokens(utterance)) > 0;
}

bool IsFragment(std::string_view utterance, const Lexicon& lexicon) {
  // "Und morgen?" has two words; "Und dann noch die Milch kaufen" has six and can stand for
  // itself.
  return Tokens(utterance).size() <= kLongestFragment && OpensWithConjunction(utterance, lexicon);
}

bool MayContinue(const core::Request& request, const core::Session& session, const core::Card* last, Duration window) {
  if (request.mode != core::mode::kInteractive) return false;
  const auto is_recent = [&](const Time& at) {
    const Duration age = request.recorded_at - at;
    // A time up to a minute ahead of the request still counts as recent.
    return age >= -std::chrono::minutes(1) && age <= window;  // clocks differ
  };
  // No time is checked for these two; the caller has to leave out what is too old.
  if (session.question != nullptr || !session.history.empty()) return true;
  if (session.last_device != nullptr && is_recent(session.last_device->at)) return true;
  if (session.messages != nullptr && is_recent(session.messages->at)) return true;
  // One finished action of these kinds is enough, and either time of the card may be the recent
  // one. After other actions, such as a new to-do, there is nothing to go on from.
  return last != nullptr && (is_recent(last->recorded_at) || is_recent(last->at)) &&
         std::ranges::any_of(last->actions, [](const core::Action& action) {
           return action.status == core::status::kDone &&
                  (action.capability.starts_with("query.") || action.capability.starts_with("mail.") ||
                   action.capability == "chat.reply");
         });
}

}  // namespace kesp::pipeline::words
