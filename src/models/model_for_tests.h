// A home in which models are asked, and a model that says what it is told to.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "capability/capability.h"
#include "core/ports/services.h"
#include "models/house.h"
#include "models/role.h"

namespace kesp::models {

// One test's thread asks it.
class ScriptedModel final : public Model {
 public:
  Result<Said> Ask(const Context&, const Prompt& prompt) const override {
    asked.push_back(prompt);
    return said;
  }

  Said said = {.model = "test-model"};
  mutable std::vector<Prompt> asked;
};

struct HouseForTests {
  // Of the morning of Friday, 25 December 2026, as it comes from a device that counts in UTC.
  static core::Request Request(std::string text, std::string language = "de") {
    return {.text = std::move(text),
            .language = std::move(language),
            .recorded_at = ParseRfc3339("2026-12-25T08:05:00Z").value()};
  }

  const capability::Catalog catalog = capability::DefaultCatalog();
  House house = {.catalog = catalog, .place = "Köln", .zone = Zone::Load("Europe/Berlin").value()};
  const std::shared_ptr<ScriptedModel> model = std::make_shared<ScriptedModel>();
  const Role role{{.name = "llm", .models = {model}}};
};

}  // namespace kesp::models
