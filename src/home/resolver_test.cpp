#include "home/resolver.h"

#include "base/text.h"
#include "core/corpus_for_tests.h"
#include "home/words_for_tests.h"

namespace kesp::home {
namespace {

Entity In(std::string area, std::string id, std::string name, json::Object attributes = {}) {
  return {.id = std::move(id), .name = std::move(name), .area = std::move(area), .attributes = std::move(attributes)};
}

json::Object Sets(std::string_view entity) { return {{"entity_id", json::Array{entity}}}; }

class ResolverTest : public testing::Test {
 protected:
  static Vocabulary Words() {
    Vocabulary words = SomeWords();
    words.pronouns = {"es"};
    words.generic = {"licht", "lichter"};
    words.all = {"alle"};
    words.plurals = {{"lichter", "licht"}};
    return words;
  }

  // The ids of what is meant, or "? " and what is asked about.
  std::string Meant(std::string_view sentence, std::vector<std::string> recent = {}) const {
    const core::Intent intent = core::Read(sentence);
    const core::DeviceValue value =
        resolver_.Resolve({.capability = intent.capability, .spans = intent.spans, .recent = std::move(recent)});
    std::string meant = value.error.empty() ? text::Join(value.params.Texts("entities"), " ") : "! " + value.error;
    if (!value.candidates.empty()) meant = "?";
    for (const core::Choice& choice : value.candidates) meant += " " + choice.value;
    return meant;
  }

  const Settings settings_;
  const Vocabulary words_ = Words();
  const people::Directory people_ = people::Directory::New({}).value();
  const std::shared_ptr<const Index> home_ = std::make_shared<Index>(
      settings_, words_,
      Snapshot{.entities =
                   {
                       In("kitchen", "light.kitchen", "Küche Lampe"),
                       In("kitchen", "switch.skylight", "Küche Oberlicht Öffner"),
                       In("cellar", "switch.hatch", "Cellar Hatch Opener"),
                       In("cellar", "switch.pump", "Pumpe"),
                       In("", "scene.morning", "Guten Morgen", Sets("lock.front")),
                       In("", "scene.night", "Gute Nacht", Sets("light.kitchen")),
                       In("", "scene.away", "Disarm House"),
                   },
               .areas = {{.id = "kitchen", .name = "Küche"}, {.id = "cellar", .name = "Cellar"}}});
  const Resolver resolver_{settings_, people_, [this] { return home_; }};
};

TEST_F(ResolverTest, OpensNothingWithoutItsWholeName) {
  core::Expect([this](std::string_view sentence) { return Meant(sentence); },
               {
                   {"switch.hatch", {"device.on | target hatch opener | area cellar"}},
                   {"? switch.hatch", {"device.on | target hatch opener | area seller"}},  // a room half heard
                   {"light.kitchen", {"device.on | target alle lichter | area Küche"}},
                   {"? switch.skylight", {"device.on | target oberlicht"}},
                   {"? scene.morning", {"scene.activate | mode Morgen"}},
                   {"scene.morning", {"scene.activate | mode Guten Morgen"}},
                   {"scene.night", {"scene.activate | mode Nacht"}},
                   {"? scene.away", {"scene.activate | mode House"}},
               });
  EXPECT_EQ(Meant("device.on | target es", {"switch.pump"}), "switch.pump");
  EXPECT_EQ(Meant("device.on | target es", {"switch.hatch"}), "? switch.hatch");
}

}  // namespace
}  // namespace kesp::home
