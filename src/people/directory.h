// The directory of the user's people and companies, and whom a spoken name means.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/json.h"
#include "core/grades.h"
#include "core/ports/person_resolver.h"
#include "people/entity.h"
#include "people/names.h"

namespace kesp::people {

// What else is known when a name is said.
struct Query {
  std::string_view speaker = {};             // id of who speaks; empty when unknown
  std::span<const std::string> recent = {};  // ids of the people spoken of lately
  core::PersonPurpose purpose = core::PersonPurpose::kMention;
};

struct Candidate {
  const Entity* entity = nullptr;
  int score = 0;  // in hundredths; what speaks for somebody beside the name can lift it above 100
  Stage stage = Stage::kNone;
};

struct Resolution {
  const Entity* entity = nullptr;  // only when the certainty is "sure" or "assumption_relevant"
  core::Certainty certainty;
  Stage stage = Stage::kNone;         // of the best candidate
  std::vector<Candidate> candidates;  // at most five, best first
  std::string reason;                 // why it is not sure
};

// Never changes once built, so any thread may use it at any time. The entities that it hands out live as long as it
// does, also when it is moved.
class Directory final {
 public:
  // Reads the directory's file; `more` are further entities, as it has them.
  static Result<Directory> Load(const std::string& path, const json::Array& more = {});

  // Reads the content of such a file: a JSON object with "version" and "entities". What follows it is ignored.
  static Result<Directory> Read(std::string_view text, const json::Array& more = {}, const std::string& path = "");

  // Each entity needs an id of its own and a kind, and its company must be among them.
  static Result<Directory> New(std::vector<Entity> entities);

  Directory(Directory&&) = default;
  Directory& operator=(Directory&&) = default;

  // Null when nobody has this id. Those who are not active are found too.
  const Entity* Get(std::string_view id) const;

  // Everybody of a kind, or of every kind for an empty one, sorted by id; also those who are not active.
  std::vector<const Entity*> Entities(std::string_view kind = {}) const;

  // Whom a name means that was said as `name`: "Mama", "für mich", "Herr Weber", or a surname misheard. With the kind
  // "person" a company stands for its contacts; an empty kind takes everybody.
  Resolution Resolve(std::string_view name, std::string_view kind, const Query& query) const;

 private:
  explicit Directory(std::vector<Entity> entities);

  void AddNames(size_t number);
  Resolution ResolveSelf(std::string_view speaker) const;
  std::vector<Candidate> Candidates(const NameIndex::Found& found, std::string_view kind) const;

  // Entities are known to the members below by their place in this list.
  std::vector<Entity> entities_;
  std::map<std::string_view, size_t> by_id_;
  std::vector<std::vector<size_t>> contacts_;  // the active entities that belong to each
  NameIndex names_;
};

}  // namespace kesp::people
