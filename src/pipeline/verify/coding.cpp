/*
 * Keeps an intent for the coding agent when the utterance speaks of coding or names an agent, and
 * turns a request that is really a question into a status query. Other capabilities pass
 * untouched.
 */
#include "pipeline/verify/coding.h"

#include "pipeline/verify/shared.h"

namespace kesp::pipeline::verify {
namespace {

// "Woran arbeitet Claude?", "Ist Claude fertig?", but not "Kannst du Claude sagen, dass …?"
bool AsksAboutWork(const Scene& scene, const Span& clause) {
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  const Lead lead = LeadPolite(tokens, scene.words);
  // A polite question is still a request. Without a question mark, the question must begin right
  // behind the lead words, as in "Hallo kesp, woran arbeitet Claude".
  return !lead.polite && (clause.In(scene.utterance.text).ends_with('?') ||
                          scene.words["verify:coder_question"].At(tokens.subspan(lead.count)) > 0);
}

}  // namespace

bool CoderChecks(Scene& scene, Intent& intent) {
  if (!intent.capability.starts_with("coder.")) return true;
  if (!IsNamed(scene, scene.background.agents) && !scene.words["verify:coder_word"].In(scene.utterance.text)) {
    scene.Note("V62", "no coding word: not for the coding agent");
    return false;
  }
  if (intent.capability != "coder.request" || !AsksAboutWork(scene, ClauseOf(scene, intent))) return true;
  Intent status{.capability = "coder.status"};
  // The project is taken over before `intent` is replaced; its other slots, such as text, are
  // dropped.
  if (const std::string_view project = Said(intent, "project"); !project.empty()) status.spans["project"] = project;
  intent = std::move(status);
  scene.Note("V62", "a question: status, not a request");
  return true;
}

}  // namespace kesp::pipeline::verify
