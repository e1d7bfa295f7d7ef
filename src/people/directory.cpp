/*
 * Builds the lookup tables over a list of people and companies and answers lookups by id and by
 * kind. Load hands the file's text to Read, which parses it, appends the further entities and
 * leaves the checks to New, so entries from either source meet the same rules. The tables know
 * entities by their position in entities_, and by_id_ holds views of their ids, so that list must
 * not change once the constructor has taken it.
 */
#include "people/directory.h"

#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "people/relations.h"
#include "people/words.h"

namespace kesp::people {
namespace {

struct DirectoryFile {
  std::string version;
  std::vector<Entity> entities;
};
const json::Table& JsonTable(const DirectoryFile*);

// Other keys are refused at this level, so a misspelt "entities" is an error instead of an empty
// directory. Unknown keys inside an entity are let through.
JSON_FIELDS(DirectoryFile, kNoOtherKeys,
            Field("version", &DirectoryFile::version),
            Field("entities", &DirectoryFile::entities))

}  // namespace

Result<Directory> Directory::Load(const std::string& path, const json::Array& more) {
  const std::string text = TRY(ReadSettingsFile(path));
  return Read(text, more, path);
}

Result<Directory> Directory::Read(std::string_view text, const json::Array& more, const std::string& path) {
  DirectoryFile file = TRY(ParseSettings<DirectoryFile>(text, path, json::Rest::kIgnored));
  for (const json::Value& value : more) {
    Entity entity = TRY(Wrap("entity", json::FromValue<Entity>(value)));
    file.entities.push_back(std::move(entity));
  }
  return New(std::move(file.entities));
}

Result<Directory> Directory::New(std::vector<Entity> entities) {
  Directory directory(std::move(entities));
  // All ids go in before any company is looked up, as an entity may name a company that comes
  // later in the list.
  for (size_t i = 0; i < directory.entities_.size(); ++i) {
    const Entity& entity = directory.entities_[i];
    if (entity.id.empty()) return Error("entry without id");
    // The key is a view of the id inside entities_. It survives a move of the directory, because a
    // moved vector hands over its elements where they lie.
    if (!directory.by_id_.emplace(entity.id, i).second) {
      return Error(Format("duplicate id {}", text::Quote(entity.id)));
    }
    if (entity.kind.empty()) return Error(Format("{} has no kind", text::Quote(entity.id)));
  }
  for (size_t i = 0; i < directory.entities_.size(); ++i) {
    const Entity& entity = directory.entities_[i];
    // An empty company finds nothing here, since the first loop lets no empty id in.
    const auto company = directory.by_id_.find(entity.company);
    if (!entity.company.empty() && company == directory.by_id_.end()) {
      return Error(Format("{} refers to unknown company {}", text::Quote(entity.id), text::Quote(entity.company)));
    }
    // This follows the company check, so an inactive entity with an unknown company is still an
    // error. It becomes nobody's contact and gets no names in the index.
    if (!entity.active) continue;
    if (company != directory.by_id_.end()) directory.contacts_[company->second].push_back(i);
    directory.AddNames(i);
  }
  return directory;
}

Directory::Directory(std::vector<Entity> entities) : entities_(std::move(entities)), contacts_(entities_.size()) {}

void Directory::AddNames(size_t number) {
  const Entity& entity = entities_[number];
  const auto add = [&](std::string_view name, Stage stage) { names_.Add(name, number, stage); };
  const auto add_relation = [&](std::string_view text) {
    for (const std::string_view word : Relation(text)) add(word, Stage::kAlias);
  };

  // Titles are dropped, and for companies the company words too: "Dr. Paul Weber" is also found as
  // "Paul Weber", and "Bauhof GmbH & Co. KG" as "Bauhof".
  std::vector<std::string> words = Tokens(entity.name);
  std::erase_if(words, [&](std::string_view word) {
    return Contains(kTitles, word) || (entity.kind == kind::kCompany && Contains(kCompanyWords, word));
  });
  add(entity.name, Stage::kExact);
  add(text::Join(words, " "), Stage::kExact);
  // A single remaining word is already an exact name. Of three or more, the middle ones are not
  // indexed by themselves.
  if (entity.kind == kind::kPerson && words.size() >= 2) {
    add(words.front(), Stage::kPartial);
    add(words.back(), Stage::kPartial);
  }
  for (const std::string& alias : entity.aliases) {
    add(alias, Stage::kAlias);
    add_relation(alias);
  }
  for (const std::string& relation : entity.relations) add_relation(relation);
  for (const std::string& spoken : entity.pronunciations) add(spoken, Stage::kPronunciation);
  for (const std::string& alias : entity.learned_aliases) add(alias, Stage::kLearnedAlias);
}

const Entity* Directory::Get(std::string_view id) const {
  const auto place = by_id_.find(id);
  return place == by_id_.end() ? nullptr : &entities_[place->second];
}

std::vector<const Entity*> Directory::Entities(std::string_view kind) const {
  std::vector<const Entity*> chosen;
  for (const auto& [id, place] : by_id_) {
    if (kind.empty() || entities_[place].kind == kind) chosen.push_back(&entities_[place]);
  }
  return chosen;
}

}  // namespace kesp::people
