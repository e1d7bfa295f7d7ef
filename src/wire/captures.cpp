#include "wire/captures.h"

#include <algorithm>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using capture::config::Config;
using capture::config::Kind;
using capture::config::Words;

// The first few keywords of all languages: "\"Merker\", \"Jotting\"".
std::string Quoted(const Words& words) {
  constexpr size_t kMost = 4;
  std::vector<std::string> quoted;
  for (const auto& [language, keywords] : words) {
    for (const std::string& keyword : keywords) {
      std::string one = text::Quote(text::Capitalized(keyword));
      if (quoted.size() < kMost && !Contains(quoted, one)) quoted.push_back(std::move(one));
    }
  }
  return text::Join(quoted, ", ");
}

capability::Capability CapabilityOf(const Kind& kind) {
  const bool is_content = kind.IsContent();
  capability::Capability capability = {
      .id = kind.Capability(), .risk = capability::risk::kInternal, .phase = "capture"};
  const auto add = [&capability](const char* name, const char* type, bool required, const char* doc) {
    capability.slots.push_back({.name = name, .type = type, .required = required, .doc = doc});
  };
  if (is_content) add("content", "text", true, "full content, verbatim");
  if (!is_content) add("title", "text", true, "first dictated sentence, verbatim");
  if (kind.due) add("time", "time", false, "due, verbatim");
  if (!is_content) add("body", "text", false, "further dictated sentences, verbatim");
  capability.doc = Format("Own capture kind {}: an utterance starting with {} is ALWAYS this, however long; {}.",
                          text::Quote(kind.id), Quoted(kind.keywords),
                          is_content ? "content = everything after the keyword, verbatim"
                                     : "title = first sentence, body = the further sentences, verbatim");
  return capability;
}

std::string FieldOf(const Kind& kind, const std::string& name) {
  const auto field = kind.fields.find(name);
  return field == kind.fields.end() ? "" : field->second;
}

// The names by which a list may be called.
std::vector<std::string> NamesOf(const std::string& list, const people::Directory& directory) {
  if (list.empty()) return {};
  for (const people::Entity* entity : directory.Entities(people::kind::kList)) {
    std::vector<std::string> names = {entity->name};
    names.insert(names.end(), entity->aliases.begin(), entity->aliases.end());
    const auto is_list = [&list](const std::string& name) { return text::EqualIgnoringCase(name, list); };
    if (is_list(entity->id) || std::ranges::any_of(names, is_list)) return names;
  }
  return {list};
}

std::vector<std::string> In(std::string_view language, const Words& words) {
  const auto found = words.find(std::string(language));
  return found == words.end() ? std::vector<std::string>() : found->second;
}

fastpath::CaptureKind Builtin(const std::string& capability, std::vector<std::string> keywords) {
  const bool is_todo = capability == "todo.create";
  return {.id = capability,
          .capability = capability,
          .keywords = std::move(keywords),
          .content = capability == "idea.create" || capability == "note.create",
          .due = is_todo,
          .person = is_todo,
          .builtin = true};
}

fastpath::CaptureKind Own(const Kind& kind, std::vector<std::string> keywords, const people::Directory& directory) {
  const bool is_todo = kind.as == "todo.create";
  fastpath::CaptureKind own = {.id = kind.id,
                               .capability = kind.Capability(),
                               .keywords = std::move(keywords),
                               .content = kind.IsContent(),
                               .due = is_todo || kind.due,
                               .person = is_todo,
                               .features = {"kind:" + kind.id}};
  if (kind.as == "list.add") own.allow = NamesOf(FieldOf(kind, "list"), directory);
  return own;
}

// A keyword as it stands in a text: "Tagebuch", "Shopping trip".
std::string Written(std::string_view keyword, std::string_view language) {
  if (language != "de") return text::Capitalized(keyword);
  std::vector<std::string> nouns;
  for (const std::string_view word : text::Words(keyword)) nouns.push_back(text::Capitalized(word));
  return text::Join(nouns, " ");
}

// "Tagebuch notiert."; empty where the built-in capability has words of its own.
std::string Noted(const Kind& kind, std::string_view language, std::span<const std::string> keywords) {
  const auto spoken = kind.spoken.find(std::string(language));
  if (spoken != kind.spoken.end()) return spoken->second;
  if (!kind.as.empty()) return "";
  const bool german = language == "de";
  if (keywords.empty()) return german ? "Notiert." : "Noted.";
  return Written(keywords.front(), language) + (german ? " notiert." : " noted.");
}

Result<> CheckLanguages(const Config& config) {
  for (const std::string& language : config.Languages()) {
    if (std::ranges::any_of(Sources(), [&](const Source& source) { return source.code == language; })) continue;
    return Error(Format("language {}: there is no language pack for it (de, en)", text::Quote(language)));
  }
  return {};
}

}  // namespace

void Extend(capability::Catalog& catalog, const Config& config) {
  for (const auto& [id, words] : config.keywords) {
    const auto known = catalog.find(id);
    if (known != catalog.end()) known->second.doc += Format(" Also said as {}.", Quoted(words));
  }
  for (const Kind& kind : config.kinds) {
    if (kind.as.empty()) {
      catalog.insert_or_assign(kind.Capability(), CapabilityOf(kind));
    } else if (const auto known = catalog.find(kind.as); known != catalog.end()) {
      const std::string list = FieldOf(kind, "list");
      known->second.doc += Format(" An utterance starting with {} is this{}.", Quoted(kind.keywords),
                                  list.empty() ? "" : " on the list " + text::Quote(list));
    }
  }
}

OwnWords WordsOf(const Config& config, std::string_view language, const people::Directory& directory) {
  OwnWords own;
  for (const auto& [capability, words] : config.keywords) {
    std::vector<std::string> keywords = In(language, words);
    own.speech.words["capture:" + capability] = keywords;
    if (!keywords.empty()) own.captures.push_back(Builtin(capability, std::move(keywords)));
  }
  for (const Kind& kind : config.kinds) {
    std::vector<std::string> keywords = In(language, kind.keywords);
    own.kinds[kind.id] = kind.Capability();
    own.speech.words["capture:kind:" + kind.id] = keywords;
    if (std::string noted = Noted(kind, language, keywords); !noted.empty()) own.speech.noted[kind.id] = noted;
    own.speech.due[kind.id] = kind.due;
    if (!keywords.empty()) own.captures.push_back(Own(kind, std::move(keywords), directory));
  }
  for (const char* const of : {people::kind::kPerson, people::kind::kCompany, people::kind::kList}) {
    for (const people::Entity* entity : directory.Entities(of)) {
      const std::string what = Format("{} {}", of, entity->name);
      own.reserved.push_back({entity->name, what});
      for (const std::string& alias : entity->aliases) own.reserved.push_back({alias, what});
    }
  }
  return own;
}

Result<> AddCaptures(Application& app) {
  const std::string& path = app.options.capture_path;
  if (path.empty()) return {};
  const std::string name = "capture " + path;
  const Config config = TRY(Wrap(name, Config::Load(path)));
  TRY(Wrap(name, CheckLanguages(config)));
  Extend(app.catalog, config);
  for (const std::string& language : config.Languages()) {
    for (const std::string& keyword : config.AllKeywords(language)) app.hints.push_back(Written(keyword, language));
  }
  for (const Source& source : Sources()) {
    app.words[std::string(source.code)] = WordsOf(config, source.code, app.directory);
  }
  for (const Kind& kind : config.kinds) {
    pipeline::Kind own = {.id = kind.id, .capability = kind.Capability()};
    (kind.as.empty() ? own.fields : own.spans) = kind.fields;
    app.pipeline.parts().kinds.emplace(kind.id, std::move(own));
  }
  for (std::string& capability : config.Capabilities()) {
    app.targets.Bind(std::move(capability), app.stores.journal);
  }
  return {};
}

}  // namespace kesp::wire
