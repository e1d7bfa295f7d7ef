/*
 * Builds whole applications around a model service that gives a fixed reply, and checks what the
 * pipeline makes of it. The tests cover a sentence that the model has to interpret, time limits
 * read from a providers file, and the wording of Linear issues. Say sends one sentence with a
 * fixed speaker, device and time, so answers that speak of days do not depend on the clock.
 */
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/hash.h"
#include "base/temp_folder_for_tests.h"
#include "capture/linear/service_for_tests.h"
#include "models/service_for_tests.h"
#include "wire/application.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;

// The model's reply as the service gives it: the spans repeat words of the sentence, and turning
// "bis Freitag" into a date is left to the application.
constexpr char kTax[] = R"({"intents": [{"capability": "todo.create", "spans": {"title": "die Steuer machen",
                            "time": "bis Freitag"}}], "out_of_scope": false, "reply": null})";

core::Card Say(const Application& app, std::string text) {
  return app.pipeline.Handle({}, {.id = NewId(),
                                  .text = std::move(text),
                                  .language = "de",
                                  .device = "kitchen",
                                  .speaker = "alex",
                                  .mode = core::mode::kInteractive,
                                  .recorded_at = ParseRfc3339("2026-03-11T10:00:00+01:00").value()});
}

TEST(Models, UnderstandWhatNoRuleCovers) {
  const models::TestService service(kTax);
  // The llm settings are among those that ForTests keeps.
  const auto app = Build(ForTests({.llm_url = service.line.url(), .llm_key = service.kKey, .llm_models = {"a"}}));
  ASSERT_TRUE(app) << app.error().text();
  const core::Card card = Say(**app, "Ich muss bis Freitag noch die Steuer machen");
  // The sentence is recorded on Wednesday, 11 March 2026, so Friday the 13th is the day after
  // tomorrow.
  EXPECT_EQ(card.spoken, "Notiert, bis übermorgen.");
  EXPECT_EQ(card.path, core::path::kTranslator);
  EXPECT_EQ((*app)->health->Roles().at("llm").status, "ok");
  EXPECT_TRUE(service.Asked().front()["provider"].IsNull()) << "a server of one's own may refuse fields of others";
}

TEST(Models, HaveTheTimeThatTheirFileGivesThem) {
  const TempFolder folder;
  const std::string path = folder.Path("providers.json");
  ASSERT_TRUE(file::Replace(path, R"({"llm": [{"kind": "openai", "model": "a"}],
                                         "answer": [{"kind": "openai", "model": "a"}],
                                         "timeouts": {"llm": "10s", "answer": "20s"}})"));
  const auto app = Build(ForTests({.providers_path = path}));
  ASSERT_TRUE(app) << app.error().text();
  const pipeline::Windows& windows = (*app)->pipeline.parts().windows;
  // WaitFor takes the larger of window and limit, so these equalities also need the default
  // windows to be no longer than 10 s and 20 s.
  EXPECT_EQ(windows.translator, 10s);
  EXPECT_EQ(windows.answer, 20s);
}

TEST(Models, WordTheIssuesOfLinear) {
  const models::TestService service(R"({"title": "Login geht nicht", "description": ""})");
  capture::linear::TestService linear;
  // ForTests is left out on purpose: it would reset the key, team and address of Linear.
  const auto app = Build({.llm_url = service.line.url(),
                          .llm_key = service.kKey,
                          .llm_models = {"a"},
                          .linear_key = linear.kKey,
                          .linear_team = linear.kTeam,
                          .linear_url = linear.url()});
  ASSERT_TRUE(app) << app.error().text();
  Say(**app, "To-do: ähm der Login geht nicht");
  // The card is not looked at; the test waits up to 30 s for the title to reach the Linear
  // service.
  EXPECT_TRUE(linear.line.Await(Context().Within(30s), "Login geht nicht"));
}

}  // namespace
}  // namespace kesp::wire
