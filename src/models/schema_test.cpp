/*
 * Has the real callers send their prompts to a fake model and inspects the schemas that arrive
 * with them. Walk goes through each schema recursively, so nested objects are held to the same
 * rules as the outermost.
 */
#include <gtest/gtest.h>

#include "models/model_for_tests.h"
#include "models/plan.h"
#include "models/translate.h"
#include "models/wording.h"

namespace kesp::models {
namespace {

// Counts the objects that the schema describes, and holds each against what strict services demand.
int Walk(const json::Value& schema) {
  int objects = 0;
  if (const json::Array* list = schema.List()) {
    for (const json::Value& item : *list) objects += Walk(item);
  }
  if (schema.Object() == nullptr) return objects;
  // A property that is itself called "type" does no harm: its value is a schema, not the string
  // "object".
  if (schema["type"] == json::Value("object")) {
    ++objects;
    EXPECT_EQ(schema["additionalProperties"], json::Value(false));
    json::Array names;
    for (const auto& [name, member] : *schema["properties"].Object()) names.emplace_back(name);
    // Compares whole lists, so the names must also stand in the order of the properties.
    EXPECT_EQ(schema["required"], json::Value(names));
  }
  for (const auto& [name, member] : *schema.Object()) objects += Walk(member);
  return objects;
}

TEST(Schemas, AreStrict) {
  const HouseForTests home;
  // An empty object is enough for all four calls to succeed, and each must reach the model for the
  // count below to be right.
  home.model->said.text = "{}";
  const core::Request request = home.Request("Hallo");
  ASSERT_TRUE(Translator(home.role, home.house).Translate({}, {.request = request}));
  ASSERT_TRUE(MakePlan({}, home.role, home.house, {.request = request}));
  ASSERT_TRUE(WordTicket({}, home.role, "de", "Milch", "Milch"));
  ASSERT_TRUE(Polish({}, home.role, "de", "Milch"));
  ASSERT_EQ(home.model->asked.size(), 4u);
  for (const Prompt& prompt : home.model->asked) {
    ASSERT_TRUE(prompt.form) << prompt.purpose;
    // Without an object in the schema, Walk would have checked nothing and the test would pass
    // idly.
    EXPECT_GT(Walk(prompt.form->schema), 0) << prompt.purpose;
  }
}

}  // namespace
}  // namespace kesp::models
