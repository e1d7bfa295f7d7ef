/*
 * Finds in the text of work for an agent the first act that reaches others or destroys something.
 * `OutwardAct` puts that text in the place of the request's own, has it read by `Understand`, or
 * by the language's rules where that gives no intents, and sifts the result by the risk in the
 * catalogue.
 */
#include "pipeline/road/outward.h"

#include <map>
#include <utility>

#include "base/text.h"
#include "pipeline/road/understand.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// Whatever the rules doubt counts, too, when a model makes nothing of the request.
std::vector<core::Intent> IntentsOf(const Road& road, const Context& ctx) {
  // Dropped at the end, so this extra reading adds no timings to the card.
  std::map<std::string, Duration> timings;
  core::Understanding understood = Understand(road, ctx, timings).understanding;
  if (!understood.intents.empty()) return std::move(understood.intents);
  const core::Request& request = *ctx.Get<core::Request>();
  const core::FastPath& rules = *road.parts().LanguageOf(request).rules;
  core::FastPath::Outcome outcome = rules.Match(request.text, {.reference = request.recorded_at});
  return outcome.understanding ? std::move(outcome.understanding->intents) : std::vector<core::Intent>();
}

bool IsOutward(const core::Intent& intent, const capability::Catalog& catalog) {
  const auto known = catalog.find(intent.capability);
  // Delegation is left out, or work for an agent would be replaced by work for an agent.
  if (known == catalog.end() || intent.capability == "agent.delegate") return false;
  return known->second.risk == capability::risk::kOutward || known->second.risk == capability::risk::kDestroy;
}

}  // namespace

std::string AgentOf(const core::Intent& work) {
  const std::string_view named = words::Said(work, "agent");
  return named.empty() ? "zededa" : text::Lower(named);
}

std::optional<core::Intent> OutwardAct(const Road& road, const Context& ctx, const core::Intent& work) {
  core::Request request = *ctx.Get<core::Request>();
  request.text = words::Said(work, "text");
  if (request.text.empty()) return std::nullopt;
  const words::Phrases& message_verbs = (*road.parts().LanguageOf(request).words)["verify:message_verb"];
  const bool sends = message_verbs.In(request.text);
  // The empty session keeps an open question or earlier words from colouring how this text is
  // read.
  for (core::Intent& act : IntentsOf(road, ctx.With(std::move(request)).With(core::Session()))) {
    if (!IsOutward(act, road.parts().catalog)) continue;
    if (act.capability == "message.send" && !sends) continue;  // it only speaks of one
    act.spans["via_agent"] = AgentOf(work);
    act.features.emplace_back("delegated");
    return std::move(act);
  }
  return std::nullopt;
}

}  // namespace kesp::pipeline
