/*
 * Asks a model a question in words and turns its reply into an answer that can be spoken. Both
 * entry points build a prompt with PromptOf and pass role.Ask a function that cleans the reply
 * with SpokenOf and sorts it with Judged. They differ in the task text and in which kinds of
 * answer they let through.
 */
#include "models/answer.h"

#include <string>
#include <utility>

#include "base/text.h"
#include "models/reading.h"
#include "models/reply.h"
#include "models/speakable.h"

namespace kesp::models {
namespace {

// Place and follow-up lines are added only when there is something to say. The place follows
// user_in directly, so any space between them has to be part of that text.
Prompt PromptOf(std::string_view task, const House& house, const core::Inquiry& inquiry) {
  const Prompts& prompts = PromptsIn(inquiry.request.language);
  std::string system = Format("{}\n{}: {}", task, prompts.now, Moment(inquiry.request, house.zone, kEnglish, " "));
  if (!house.place.empty()) system += Format("\n{}{}", prompts.user_in, house.place);
  if (!inquiry.history.empty()) system += Format("\n{}", prompts.follow_up);

  return {.purpose = "answer",
          .messages = Conversation(std::move(system), inquiry.history, inquiry.request.text),
          .temperature = 0.4,
          .tokens = 120};
}

// What can be read aloud of an answer: of one that was cut off its whole sentences.
Result<std::string> SpokenOf(const Said& said) {
  // Thoughts go first, so that their sentences cannot pass for the answer. A reply with nothing
  // left after these steps becomes an error.
  std::string_view text = WithoutThoughts(said.text);
  if (said.cut) text = WholeSentences(text);
  if (text.empty()) return Error("empty answer");
  return std::string(text);
}

}  // namespace

Result<core::Answer> Answer(const Context& ctx, const Role& role, const House& house, const core::Inquiry& inquiry) {
  const Prompt prompt = PromptOf(PromptsIn(inquiry.request.language).knowledge, house, inquiry);
  return role.Ask<core::Answer>(ctx, prompt, [&](const Said& said) -> Result<core::Answer> {
    const std::string text = TRY(SpokenOf(said));
    core::Answer answer = Judged(text, inquiry.request.text);
    // The caller knows no kind "cannot", so a model that has nothing to say hands the question to
    // an agent.
    if (answer.kind == "cannot") answer.kind = "agent";
    answer.model = said.model;
    return answer;
  });
}

Result<core::Answer> AnswerLive(const Context& ctx, const Role& role, const House& house,
                                const core::Inquiry& inquiry) {
  const Prompt prompt = PromptOf(PromptsIn(inquiry.request.language).live, house, inquiry);
  return role.Ask<core::Answer>(ctx, prompt, [&](const Said& said) -> Result<core::Answer> {
    const std::string text = TRY(SpokenOf(said));
    // Made speakable before it is judged, so the kind is decided on the text that will be read
    // out.
    core::Answer answer = Judged(Speakable(text), inquiry.request.text);
    if (answer.kind != "answer") return Error("no answer");  // pages cannot ask for an agent
    answer.model = said.model;
    return answer;
  });
}

}  // namespace kesp::models
