/*
 * Takes a model's understanding through two stages of checks and filters orders for agents between
 * them. Each stage hands on a mended understanding and the actions that it made. The last
 * understanding replaces the caller's, and the actions of both stages are returned together.
 */
#include "pipeline/road/verified.h"

#include <string>
#include <utility>

#include "pipeline/road/history.h"
#include "pipeline/road/recent.h"
#include "pipeline/verify/verify.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline {
namespace {

// A model hands on what it does not know, but only who names an agent wants one.
void KeepFromAgents(const Parts& parts, const core::Request& request, verify::Verified& content) {
  // Only handing over work is held back. Other intents about agents, such as "agent.status", stay.
  const auto is_work = [](const core::Intent& intent) { return intent.capability == "agent.delegate"; };
  const bool is_named = words::Phrases(parts.agents).In(request.text);
  // The order matters: when an agent is named, the erasing is never reached and the intents stay.
  // Otherwise all of them go at once, and a count of zero means that there is nothing to file.
  if (is_named || std::erase_if(content.understanding.intents, is_work) == 0) return;
  if (words::IsClearQuestion(request.text, *parts.LanguageOf(request).words)) return;  // that is answered
  // One entry with the whole request stands for all intents erased above, however many they were.
  content.actions.push_back({.capability = "inbox",
                             .params = {{"text", request.text}},
                             .status = core::status::kInbox,
                             .reason = "agent not named: not delegated"});
}

}  // namespace

std::vector<core::Action> Verify(const Parts& parts, const Context& ctx, core::Understanding& understanding,
                                 core::Trace& trace) {
  const core::Request& request = *ctx.Get<core::Request>();
  const Language& language = parts.LanguageOf(request);
  const std::vector<std::string> recent = RecentPeople(parts, request);
  const verify::Background background = {.request = request,
                                         .words = *language.words,
                                         .times = *language.times,
                                         .people = parts.people,
                                         .catalog = parts.catalog,
                                         .recent = recent,
                                         .lists = parts.lists,
                                         .agents = parts.agents,
                                         .may_continue = MayContinue(parts, request, *ctx.Get<core::Session>()),
                                         .message_via = language.message_via};

  verify::Verified content = verify::GuardContent(understanding, background, trace);
  // Must come before the capture checks, which read the understanding that is changed here; an
  // order taken out later would already have passed through them.
  KeepFromAgents(parts, request, content);
  verify::Verified captures = verify::CaptureChecks(content.understanding, background, trace);
  understanding = std::move(captures.understanding);
  std::vector<core::Action> actions = std::move(content.actions);
  // Actions of the content checks come first, then a request filed for want of an agent's name,
  // then those of the capture checks.
  actions.insert(actions.end(), captures.actions.begin(), captures.actions.end());
  return actions;
}

}  // namespace kesp::pipeline
