/*
 * Puts spoken phrases to one fixed list of projects and turns each answer of Resolve into a short
 * text to compare. The names overlap, so the cases show which name wins, when two stay open and
 * when nothing fits.
 */
#include "agents/coder/projects.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/corpus_for_tests.h"

namespace kesp::agents::coder {
namespace {

// "shop", "shop, nearly", "shop or kasse?", or "-" for nothing.
std::string Found(std::string_view spoken) {
  // "kasse" is the first project's own name and an alias of kassen-archiv, so it must mean the
  // first alone. "Laden" is an alias of both and must leave two candidates.
  static const Projects projects({{.name = "kasse", .aliases = {"Laden"}},
                                  {.name = "the-game"},
                                  {.name = "shop-frontend"},
                                  {.name = "shop-backend"},
                                  {.name = "Küche", .aliases = {"Rezepte"}},
                                  {.name = "kassen-archiv", .aliases = {"kasse", "Laden"}},
                                  {.name = "repo"},
                                  {.name = "api"}});
  const Meant meant = projects.Resolve(spoken);
  if (meant.project != nullptr) return meant.project->name + (meant.exact ? "" : ", nearly");
  return meant.candidates.empty() ? "-" : text::Join(meant.candidates, " or ") + "?";
}

TEST(Projects, AreFoundByWhatPeopleSay) {
  // "Kase" is one letter from "kasse", and an own name scores one point above an equal alias, so
  // kassen-archiv drops out. "ka" has two bytes, too few for any likeness.
  core::Expect(
      Found,
      {
          {"kasse", {"Kasse", "kasse", "im Projekt Kasse.", "the Kasse project", "Für die „Kasse“!", "Kasse-Projekt"}},
          {"the-game",
           {"Projekt The Game", "the game project", "The Game", "im The-Game-Projekt", "Game", "beim Game"}},
          {"Küche", {"Kueche", "der Küche", "die Rezepte"}},
          {"repo", {"repo", "das Repo"}},
          {"kasse, nearly", {"Kase", "Gasse"}},
          {"shop-backend, nearly", {"shop backent", "Shop Backends"}},
          {"shop-frontend or shop-backend?", {"Shop", "im Projekt Shop"}},
          {"kasse or kassen-archiv?", {"Laden"}},
          {"-", {"", "?!", "Projekt", "Garten", "ka"}},
      });
}

}  // namespace
}  // namespace kesp::agents::coder
