/*
 * Reads a short utterance against the card of the session's last request and turns it into
 * commands. SaidBehind gets the card from LastCard, splits the utterance into what is meant and
 * whether it replaces or adds, and puts all that into one Behind. Meant hands this to the parts in
 * a fixed order, and the first that finds a meaning decides. Behind holds references to the card,
 * the request and the command, so it is good only while SaidBehind runs.
 */
#include "pipeline/road/behind.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/language.h"
#include "core/session.h"
#include "pipeline/road/undo.h"
#include "pipeline/words/answer.h"

namespace kesp::pipeline {
namespace {

// "Butter" of "Und noch Butter", "im Bad" of "Im Bad auch" and of "Im Bad". Empty where nothing goes on.
std::string Besides(std::string_view utterance) {
  // The forms are tried in order: a joining word in front, one at the end, and last a bare place.
  // `what` is matched as short as possible so that fillers behind it stay out: "Und noch Butter
  // bitte" gives "Butter".
  static const Expression kForms[] = {
      Expression(R"((?i)^\s*(?:(?:ach|oh|ähm?|ja)[, ]+)*(?:und|and|plus|auch|noch|also|außerdem)[, ]+)"
                 R"((?:(?:dann|auch|noch|bitte|gleich|ja|ähm?|then|also|some)[, ]+)*(?P<what>.+?))"
                 R"((?:[, ]+(?:auch|noch|bitte|too|as\s+well|please))*\s*[.!]*\s*$)"),
      Expression(R"((?i)^\s*(?P<what>.+?)[, ]+(?:auch|too|as\s+well)(?:[, ]+(?:noch|bitte|please))*\s*[.!]*\s*$)"),
      Expression(R"((?i)^\s*(?P<what>(?:im|in\s+der|am|auf\s+der|in\s+the)\s+\S+(?:\s+\S+)?)\s*[.!]*\s*$)")};
  for (const Expression& form : kForms) {
    if (const std::optional<Match> match = form.Find(utterance)) return std::string((*match)["what"]);
  }
  return "";
}

// "Lösch ihn wieder", "Sag ihn ab", "Streich das von der Liste"
bool TakesAway(std::string_view utterance) {
  // The pattern spans the whole utterance, so a named thing does not match. "Lösch ihn" is enough
  // by itself, but "nimm" and "sag" need a word such as "raus" or "ab" behind the pronoun.
  static const Expression kAway(
      R"((?i)^\s*(?:(?:actually|oh|no|please|ach|nein|doch|bitte)[\s,]+)*)"
      R"((?:(?:lösche?|streiche?|entferne?)\s+(?:das|es|ihn|sie|den|die)(?:\s+(?:bitte|wieder|doch))*)"
      R"((?:\s+raus)?|)"
      R"((?:nimm|sage?|streiche?)\s+(?:das|es|ihn|sie|den|die)(?:\s+(?:bitte|wieder|doch))*)"
      R"(\s+(?:ab|raus|runter|weg|von\s+der\s+\pL*liste(?:\s+runter)?)|)"
      R"(vergiss\s+(?:das|es)(?:\s+(?:bitte|wieder|doch))*|)"
      R"((?:cancel|delete|remove|scrap)\s+(?:it|that|them)(?:\s+(?:again|please))*|)"
      R"(take\s+(?:it|that|them)\s+off(?:\s+(?:the\s+)?(?:\pL+\s+)?list)?(?:\s+again)?)\s*[.!]*\s*$)");
  return kAway.In(utterance);
}

// What was not there before.
bool IsNew(const core::Action& action) {
  // Only for these does an undo make the thing go away. To undo a deletion would bring something
  // back, the opposite of "Lösch ihn wieder".
  constexpr std::string_view kMaking[] = {"clock.alarm", "clock.timer", "event.create",    "idea.create",
                                          "list.add",    "note.create", "reminder.create", "todo.create"};
  return Contains(kMaking, action.capability);
}

// What is meant in place of what was done: "um elf" of "Nein, doch lieber um elf". Empty where nothing is put right.
std::string Instead(std::string_view utterance, const words::Lexicon& lexicon) {
  static const Expression kSigh(
      R"((?i)^\s*(?:(?:ach|oh|ups|äh|ähm|halt|moment|warte|sorry|oops|hm|um|uh|wait)\b[,.!]*\s+)+)");
  static const Expression kWithoutNo(
      R"((?i)^\s*(?:ich\s+mein(?:t)?e|(?:doch|lieber|besser)|i\s+meant?|actually|make\s+(?:it|that))[,:]?\s)");
  const std::optional<Match> sigh = kSigh.Find(utterance);
  const std::string_view said = utterance.substr(sigh ? (*sigh)[0].size() : 0);
  const std::string_view behind = words::BehindNo(said);
  // An unchanged length means that there was no "nein" to cut off. Then one of the opening words
  // in `kWithoutNo` has to show that something is put right.
  if (behind.size() == said.size() && !kWithoutNo.In(said)) return "";
  const std::vector<words::Token> tokens = words::Tokens(behind);
  // Skips the filler words at the start only and keeps the rest as spoken: of "doch lieber um elf"
  // it leaves "um elf" when the first two are in the list.
  const auto first = std::ranges::find_if_not(
      tokens, [&](const words::Token& token) { return lexicon["verify:correction_skip"].Is(token.word); });
  if (first != tokens.end()) return std::string(behind.substr(first->place.start));
  return tokens.size() == 1 && tokens[0].word == "an" ? "an" : "";  // "Nein, an" of a lamp
}

std::vector<core::Intent> AboutThings(const Behind& behind) {
  if (TakesAway(behind.request.text) && std::ranges::all_of(behind.done, IsNew)) return {{.capability = kUndo}};
  // Stands before the test for a question mark because "Was steht drauf?" is a question about a
  // list. The parts below take no questions.
  if (std::vector<core::Intent> meant = OnThatList(behind); !meant.empty()) return meant;
  if (behind.request.text.contains('?')) return {};
  for (auto* const about : {AboutList, AboutDevice, AboutReminder, AboutTodo, AboutClock}) {
    std::vector<core::Intent> meant = about(behind);
    if (meant.empty()) continue;
    // An utterance that the rules understand without the card is left to them: the first part with
    // a meaning then ends the search with nothing, and later parts are not asked.
    const bool speaks_for_itself = !behind.ByRules(behind.request.text).empty();
    return speaks_for_itself ? std::vector<core::Intent>() : meant;
  }
  return {};
}

// Whether each of the card's actions is known to come of one command; it is not where a question was answered.
bool HasCommands(const core::Card& card) {
  // Equal counts are taken as one action for each intent, so that the last intent may be used as
  // the command behind the card.
  return card.trace && card.trace->understood && !card.actions.empty() &&
         card.trace->understood->intents.size() == card.actions.size();
}

std::vector<core::Intent> Meant(const Behind& behind) {
  const bool has_commands = HasCommands(behind.last);
  if (has_commands) {
    if (std::vector<core::Intent> meant = AboutTime(behind); !meant.empty()) return meant;
  }
  if (std::vector<core::Intent> meant = AboutMessage(behind); !meant.empty()) return meant;
  // AboutThings needs at least one action, as its parts use the first or last of `done` without
  // asking. A card whose only action was an undo ends here.
  if (!has_commands || behind.done.empty()) return {};
  std::vector<core::Intent> meant = AboutThings(behind);
  // One undo among the commands puts the whole list to the test, as the undo would otherwise hit
  // another request than the one meant.
  if (std::ranges::find(meant, kUndo, &core::Intent::capability) == meant.end()) return meant;
  const std::optional<core::Card> undone = LastDone(behind.road.parts(), behind.request);
  const bool is_last = undone && undone->request_id == behind.last.request_id;  // and not what was done before it
  return is_last ? meant : std::vector<core::Intent>();
}

}  // namespace

bool Behind::is_english() const { return IsEnglish(request.language); }

std::vector<core::Intent> Behind::ByRules(std::string_view text) const {
  // Words such as "morgen" count from the moment of speaking, not from when the request is
  // handled.
  core::FastPath::Outcome outcome = language.rules->Match(text, {.reference = request.recorded_at});
  return outcome.understanding ? std::move(outcome.understanding->intents) : std::vector<core::Intent>();
}

store::Cards::CardPtr LastCard(const Parts& parts, const Context& ctx) {
  const core::Request& request = *ctx.Get<core::Request>();
  store::Cards::CardPtr last = parts.cards.Card(ctx.Get<core::Session>()->last_card);
  // The card must be there before its fields are read. An utterance exactly at the end of the
  // dialog window still counts.
  const bool is_own = last != nullptr && last->speaker == request.speaker &&
                      request.recorded_at - last->recorded_at <= parts.windows.dialog;
  return is_own ? last : nullptr;
}

std::optional<core::Understanding> SaidBehind(const Road& road, const Context& ctx) {
  const store::Cards::CardPtr last = LastCard(road.parts(), ctx);
  if (last == nullptr) return std::nullopt;
  const core::Request& request = *ctx.Get<core::Request>();
  // Behind keeps only a reference to its command, so the empty one needs a name and has to outlive
  // it.
  const core::Intent unknown;
  Behind behind{.road = road,
                .ctx = ctx,
                .request = request,
                .language = road.parts().LanguageOf(request),
                .last = *last,
                .done = last->actions,
                .command = HasCommands(*last) ? last->trace->understood->intents.back() : unknown};
  // A correction such as "Nein, im Bad" leaves an undo and the new order on its card. Without the
  // undo there is one action again, and the next correction can build on it. HasCommands has
  // counted before this, on the full card.
  std::erase_if(behind.done, [](const core::Action& action) { return action.capability == kUndo; });
  behind.said = Instead(request.text, *behind.language.words);
  behind.instead = !behind.said.empty();
  // Correcting goes first; adding is tried only when nothing is put right. `said` may stay empty,
  // and the parts still run, as some of them read the request's own text.
  if (!behind.instead) behind.said = Besides(request.text);

  std::vector<core::Intent> meant = Meant(behind);
  if (meant.empty()) return std::nullopt;
  return core::Understanding{.intents = std::move(meant), .path = core::path::kFastPath};
}

}  // namespace kesp::pipeline
