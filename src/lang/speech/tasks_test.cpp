/*
 * Checks the German and the English sentence for agent actions that differ in status and a few
 * extra params, all built by one lambda so that a case lists only what sets it apart.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

TEST(Tasks, WhatAnAgentIsAt) {
  // Status and name are set after the extras are taken over, so the same title is there in each
  // case, even for the unconfirmed message, whose sentence leaves it out.
  const auto status = [](std::string_view state, json::Object more = {}) {
    core::Params params(std::move(more));
    params.Set("task_status", state);
    params.Set("task_name", "Bad putzen");
    return Done("agent.status", std::move(params));
  };
  // Only the first case names an agent; the others expect the default name.
  ExpectSaid({
      {status("silent", {{"agent", "coder"}}), "Coder hat sich zu „Bad putzen“ nicht gemeldet.",
       "Coder never got back to me about \"Bad putzen\"."},
      {status("silent", {{"task_kind", "message"}, {"task_person", "mama"}}),
       "Zededa hat die Nachricht an Mama nicht bestätigt. Ob sie raus ist, weiß ich nicht.",
       "Zededa did not confirm the message to Mama. I don't know whether it was sent."},
      {status("waiting", {{"task_message", "Welches Bad?"}}), "Zededa wartet auf dich: Welches Bad?",
       "Zededa is waiting for you: Welches Bad?"},
      {status("done", {{"task_message", "Alles sauber."}}), "Zededa ist fertig mit „Bad putzen“: Alles sauber.",
       "Zededa finished \"Bad putzen\": Alles sauber."},
      {status("done"), "Zededa ist fertig mit „Bad putzen“.", "Zededa finished \"Bad putzen\"."},
      {status("none"), "Gerade läuft nichts bei Zededa.", "Zededa has nothing running right now."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
