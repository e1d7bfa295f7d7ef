/*
 * Reads the capture settings, brings them into a normal form and refuses them at the first fault.
 * Parse lets the JSON tables fill a Config and hands it to Check, which changes it in place:
 * keywords are lower-cased and stripped of repeats, texts are trimmed and a missing shape is
 * filled in. One map of keyword owners runs through the whole check, so that no two owners share a
 * keyword of one language. The queries at the end rely on that checked state and do not check
 * again.
 */
#include "capture/config/config.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::capture::config {
namespace {

using text::Quote;

// One letter and up to 31 further characters make the limit of 32. Field names follow the same
// pattern but take no hyphen.
const Expression kId("^[a-z][a-z0-9_-]{0,31}$");
const Expression kFieldName("^[a-z][a-z0-9_]{0,31}$");
const Expression kLanguage("^[a-z]{2}$");

// The built-in captures that can have keywords and aliases, and the one field that an alias may fix.
constexpr struct Builtin {
  std::string_view capability, field;
} kBuiltins[] = {
    {"idea.create", ""},
    {"list.add", "list"},
    {"note.create", ""},
    {"todo.create", "person"},
};

constexpr std::string_view kBuiltinKinds[] = {
    "todo",     "idea", "note", "list",  "reminder", "inbox", "event", "message", "query", "system",  "agent",
    "feedback", "call", "nav",  "clock", "device",   "light", "scene", "calc",    "chat",  "capture",
};

// The pointer leads into the constant table and stays valid; null means that the capability takes
// no keywords or aliases.
const Builtin* FindBuiltin(std::string_view capability) {
  const auto* const found = std::ranges::find(kBuiltins, capability, &Builtin::capability);
  return found != std::end(kBuiltins) ? found : nullptr;
}

std::string BuiltinList() {
  std::vector<std::string> capabilities;
  for (const Builtin& builtin : kBuiltins) capabilities.emplace_back(builtin.capability);
  return text::Join(capabilities, ", ");
}

Result<> CheckLanguage(const std::string& code) {
  if (kLanguage.In(code)) return {};
  return Error(Quote(code) + R"( is not a language code ("de", "en"))");
}

// Expects the normal form that CheckWords makes. Lengths count characters and not bytes, so an
// umlaut counts once.
Result<> CheckKeyword(std::string_view keyword) {
  const std::u32string characters = text::Characters(keyword);
  if (characters.size() < 2) return Error("at least two letters are required");
  if (characters.size() > 40) return Error("at most 40 characters");
  if (text::Words(keyword).size() > 4) return Error("at most four words");
  for (const char32_t character : characters) {
    const bool allowed =
        text::IsLetter(character) || text::IsDigit(character) || std::u32string_view(U" -'").contains(character);
    if (!allowed) return Error(Quote(character) + " is not allowed (letters, digits, spaces, - and ')");
  }
  // The length test above lets "x1" through with its two characters, but it has one letter only.
  // "b2b" has two and passes.
  if (std::ranges::count_if(characters, text::IsLetter) < 2) return Error("at least two letters are required");
  return {};
}

// Checks the keywords of one owner and brings them into their normal form, each once.
Result<> CheckWords(Words& words) {
  for (auto& [language, keywords] : words) {
    TRY(CheckLanguage(language));
    if (keywords.empty()) return Error(language + ": empty keyword list");
    std::vector<std::string> normal;
    for (const std::string& keyword : keywords) {
      std::string form = text::OneLine(text::Lower(keyword));
      // The form is checked, but the message quotes the keyword as the user wrote it, so that it
      // can be found in the file.
      TRY(Wrap(Format("{}: keyword {}", language, Quote(keyword)), CheckKeyword(form)));
      // "ÜBER  Mich" and "über mich" both give "über mich". Without dropping the second, Claim
      // would report the owner as clashing with itself.
      if (!Contains(normal, form)) normal.push_back(std::move(form));
    }
    keywords = std::move(normal);
  }
  return {};
}

// Who uses a keyword, by language and keyword.
using Owners = std::map<std::pair<std::string, std::string>, std::string>;

// Keywords are compared exactly, so CheckWords must have run on them first. The language is part
// of the key: "notiz" may stand under "de" for one owner and under "en" for another.
Result<> Claim(Owners& owners, const Words& words, const std::string& owner) {
  for (const auto& [language, keywords] : words) {
    for (const std::string& keyword : keywords) {
      // An existing entry is left alone, so the message can name the earlier owner before the
      // later one.
      const auto [claimed, first] = owners.try_emplace({language, keyword}, owner);
      if (first) continue;
      return Error(Format("keyword {} ({}) is used by {} and by {}", Quote(keyword), language, claimed->second, owner));
    }
  }
  return {};
}

// `taken` holds the ids of the kinds before this one; the caller adds the id after it has passed.
Result<> CheckId(const std::string& id, const std::set<std::string>& taken) {
  if (id.empty()) return Error("\"id\" missing");
  const std::string quoted = "id " + Quote(id);
  if (!kId.In(id)) return Error(quoted + ": use a lower-case letter, then letters, digits, - and _ (at most 32)");
  if (Contains(kBuiltinKinds, id)) {
    return Error(quoted + " is the name of a built-in kind; choose another id or use \"keywords\"");
  }
  if (taken.contains(id)) return Error(quoted + " is used twice");
  return {};
}

Result<> CheckAlias(const Kind& kind) {
  const Builtin* const builtin = FindBuiltin(kind.as);
  if (builtin == nullptr) return Error(Format("as {}: allowed are {}", Quote(kind.as), BuiltinList()));
  if (!kind.shape.empty() || kind.due) {
    return Error(Format("shape and due are given by {}; remove them", kind.as));
  }
  for (const auto& [name, value] : kind.fields) {
    if (builtin->field.empty()) return Error(Format("fields.{}: {} takes no fixed fields", name, kind.as));
    if (name != builtin->field) return Error(Format("fields.{}: {} takes only {}", name, kind.as, builtin->field));
  }
  return {};
}

Result<> CheckShape(Kind& kind) {
  // The default comes before the tests, so a kind that sets due and leaves out the shape is judged
  // as "content" and refused.
  if (kind.shape.empty()) kind.shape = shape::kContent;
  if (kind.shape != shape::kContent && kind.shape != shape::kTitleBody) {
    return Error(Format("shape {}: use {} or {}", Quote(kind.shape), Quote(shape::kContent), Quote(shape::kTitleBody)));
  }
  if (kind.due && kind.shape != shape::kTitleBody) {
    return Error(Format("due needs shape {} (free content has no due date)", Quote(shape::kTitleBody)));
  }
  return {};
}

// Trims the text; whether it is then one of 1 to `most` characters.
bool Fits(std::string& text, size_t most) {
  // The caller's text is changed even when the answer is no; that does no harm here because the
  // callers then give up the whole configuration.
  text = std::string(text::Trim(text));
  return !text.empty() && text::CountCharacters(text) <= most;
}

Result<> CheckTexts(Kind& kind) {
  for (auto& [name, value] : kind.fields) {
    if (!kFieldName.In(name)) {
      return Error(Format("field name {}: use lower-case letters, digits and _", Quote(name)));
    }
    if (!Fits(value, 200) || value.find_first_of("\r\n") != std::string::npos) {
      return Error(Format("fields.{}: a value of one line, 1 to 200 characters, is required", name));
    }
  }
  for (auto& [language, text] : kind.spoken) {
    TRY(Wrap("spoken", CheckLanguage(language)));
    if (!Fits(text, 120)) return Error(Format("spoken.{}: 1 to 120 characters are required", language));
  }
  return {};
}

// What is left to check once the kind has a sound id.
Result<> CheckKind(Kind& kind) {
  if (kind.keywords.empty()) return Error("\"keywords\" missing");
  TRY(CheckWords(kind.keywords));
  // Both branches settle the shape: an own kind leaves with one of the two shapes, an alias with
  // an empty one.
  TRY(kind.as.empty() ? CheckShape(kind) : CheckAlias(kind));
  return CheckTexts(kind);
}

Result<> Check(Config& config) {
  Owners owners;
  // Built-in capabilities claim their keywords before the kinds do, so in a clash between the two
  // the message blames the kind second.
  for (auto& [capability, words] : config.keywords) {
    if (FindBuiltin(capability) == nullptr) {
      return Error(Format("keywords: {} has no capture keywords (allowed: {}; own kinds go under \"kinds\")",
                          Quote(capability), BuiltinList()));
    }
    const std::string owner = "keywords " + Quote(capability);
    TRY(Wrap(owner, CheckWords(words)));
    TRY(Claim(owners, words, owner));
  }
  std::set<std::string> ids;
  for (size_t i = 0; i < config.kinds.size(); ++i) {
    Kind& kind = config.kinds[i];
    // Until the id is known to be sound, the position names the kind in errors, as in "kinds[0]";
    // after that the id does.
    TRY(Wrap(Format("kinds[{}]", i), CheckId(kind.id, ids)));
    ids.insert(kind.id);
    const std::string owner = "kind " + Quote(kind.id);
    TRY(Wrap(owner, CheckKind(kind)));
    // Comes after CheckKind, which has put the keywords into the form that Claim compares.
    TRY(Claim(owners, kind.keywords, owner));
  }
  return {};
}

}  // namespace

std::string Kind::Capability() const { return as.empty() ? "capture." + id : as; }

// For an own kind the shape decides. An alias has no shape, so the built-in capability decides:
// ideas and notes are free content, to-dos and list items are not.
bool Kind::IsContent() const {
  return as.empty() ? shape != shape::kTitleBody : as == "idea.create" || as == "note.create";
}

Result<Config> Config::Load(const std::string& path) {
  const std::string text = TRY(ReadSettingsFile(path));
  return Parse(text, path);
}

Result<Config> Config::Parse(std::string_view text, const std::string& path) {
  Config config = TRY(ParseSettings<Config>(text, path));
  // Check also normalizes, so a Config filled in by other means lacks the forms that the queries
  // below expect. On an error the half-changed Config is dropped.
  TRY(Check(config));
  return config;
}

std::vector<std::string> Config::Capabilities() const {
  std::vector<std::string> capabilities;
  for (const Kind& kind : kinds) {
    // Aliases are passed over because their capability is built in. Unique ids keep the result
    // free of repeats.
    if (kind.as.empty()) capabilities.push_back(kind.Capability());
  }
  std::ranges::sort(capabilities);
  return capabilities;
}

std::vector<std::string> Config::Languages() const {
  std::set<std::string> languages;
  // Generic because keywords map a language to a list and confirmations map it to one text; only
  // the language is used.
  const auto add = [&languages](const auto& by_language) {
    for (const auto& [language, value] : by_language) languages.insert(language);
  };
  for (const auto& [capability, words] : keywords) add(words);
  for (const Kind& kind : kinds) {
    add(kind.keywords);
    add(kind.spoken);
  }
  return {languages.begin(), languages.end()};
}

// Needs no removal of repeats, as Check gives each keyword of a language to one owner. A language
// without keywords gives an empty list.
std::vector<std::string> Config::AllKeywords(const std::string& language) const {
  std::vector<std::string> all;
  const auto add = [&](const Words& words) {
    const auto found = words.find(language);
    if (found != words.end()) all.insert(all.end(), found->second.begin(), found->second.end());
  };
  for (const auto& [capability, words] : keywords) add(words);
  for (const Kind& kind : kinds) add(kind.keywords);
  return all;
}

// With kNoOtherKeys a misspelt or unknown key makes the reading fail instead of being passed over.
JSON_FIELDS(Kind, kNoOtherKeys,
            Field("id", &Kind::id),
            Field("keywords", &Kind::keywords),
            Field("shape", &Kind::shape, kOmitEmpty),
            Field("due", &Kind::due, kOmitEmpty),
            Field("as", &Kind::as, kOmitEmpty),
            Field("fields", &Kind::fields, kOmitEmpty),
            Field("spoken", &Kind::spoken, kOmitEmpty))

JSON_FIELDS(Config, kNoOtherKeys,
            Field("keywords", &Config::keywords, kOmitEmpty),
            Field("kinds", &Config::kinds, kOmitEmpty))

}  // namespace kesp::capture::config
