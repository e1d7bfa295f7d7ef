/*
 * Reads case files into sets, checking each case on the way. LoadSets splits the list and gives
 * each set a name of its own; LoadSet settles path and language and has a Loader take the file
 * line by line. The Loader writes cases straight into the set but gathers faults instead of
 * stopping, so Finish must come after the last line. The first file with a fault ends the whole
 * load with an error.
 */
#include "eval/sets.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/text.h"
#include "eval/check.h"
#include "store/lines.h"

namespace kesp::eval {
namespace {

constexpr std::string_view kMeta = "_meta";

// A line about the file as a whole stands anywhere, but only the first line of a file tells its language.
bool IsMeta(std::string_view line) { return line.starts_with("{\"_meta\""); }

// "en" of {"_meta": {"language": "en-US"}}.
std::string LanguageOf(std::string_view meta) {
  // Text that does not parse gives no language here; if it is a case, TakeCase reports it.
  const Result<json::Value> value = json::Parse(meta);
  const std::string language = value ? text::Lower((*value)[kMeta]["language"].TextOrEmpty()) : "";
  // Also cuts at an underscore: "EN_gb" is lowered to "en_gb" and becomes "en".
  return language.substr(0, language.find_first_of("-_", 1));
}

Result<Case> ReadCase(std::string_view line) {
  // Looked for in the line itself, before a case is built from it, so that two "expect" keys are
  // refused.
  const std::vector<std::string> repeated = TRY(json::RepeatedKeys(line));
  if (!repeated.empty()) return Error(Format("{} stands there twice", text::Quote(repeated.front())));
  return json::Read<Case>(line);
}

// Takes the cases of one file.
class Loader final {
 public:
  Loader(Set& set, const capability::Catalog& catalog) : set_(set), catalog_(catalog) {}

  void Take(std::string_view line) {
    ++number_;
    line = text::Trim(line);
    // Must come before the return for meta lines, or the language would never be read.
    if (number_ == 1) language_ = LanguageOf(line);
    if (IsMeta(line)) return;
    if (Result<> taken = TakeCase(line); !taken)
      faults_.push_back(Format("line {}: {}", number_, taken.error().text()));
  }

  // The language that the file tells; the error tells all its faults.
  Result<std::string> Finish() && {
    if (faults_.empty()) return std::move(language_);
    return Error(Format("{} invalid cases:\n  {}", faults_.size(), text::Join(faults_, "\n  ")));
  }

 private:
  Result<> TakeCase(std::string_view line) {
    Case test = TRY(ReadCase(line));
    TRY(Wrap("case " + test.id, Check(test, catalog_)));
    // Only a case that passed the check claims its id, so a valid line after a faulty one of the
    // same id is no duplicate. `skipped` relies on ids being unique in a set.
    if (!ids_.insert(test.id).second) return Error("duplicate case id " + test.id);
    // A case that cannot be played still joins the cases; only the reason is noted here, before
    // `test` is moved away.
    if (std::string reason = SkipReason(test, catalog_); !reason.empty()) set_.skipped[test.id] = std::move(reason);
    set_.cases.push_back(std::move(test));
    return {};
  }

  Set& set_;
  const capability::Catalog& catalog_;
  size_t number_ = 0;  // of the line, without blank ones
  std::string language_;
  std::set<std::string> ids_;
  std::vector<std::string> faults_;
};

Result<std::string> Load(Set& set, const capability::Catalog& catalog) {
  Loader loader(set, catalog);
  TRY(store::ReadLines(set.path, [&loader](std::string_view line) { loader.Take(line); }));
  return std::move(loader).Finish();
}

std::string BaseName(std::string_view path) {
  // Without a slash, rfind gives npos, and adding 1 wraps to 0: the whole path is the name.
  std::string_view name = path.substr(path.rfind('/') + 1);
  if (name.ends_with(".jsonl")) name.remove_suffix(6);
  return std::string(name);
}

std::string FreeName(const std::string& name, const std::vector<Set>& sets) {
  std::string free = name;
  // The first set keeps the plain name; later ones become "cases-en#2", "cases-en#3".
  for (int number = 2; std::ranges::find(sets, free, &Set::name) != sets.end(); ++number) {
    free = Format("{}#{}", name, number);
  }
  return free;
}

bool IsLanguage(std::string_view code) { return code == "de" || code == "en"; }

// "en" of "cases-en".
std::string LanguageOfName(std::string_view name) {
  const size_t hyphen = name.rfind('-');
  const std::string_view ending = hyphen == name.npos ? "" : name.substr(hyphen + 1);
  // Only a known code counts, so "cases-new" tells nothing.
  return IsLanguage(ending) ? std::string(ending) : "";
}

// `file` may begin with its language.
Result<Set> LoadSet(std::string_view file, std::string_view language, const capability::Catalog& catalog) {
  // Any other beginning stays part of the path.
  if (file.size() > 2 && file[2] == ':' && IsLanguage(file.substr(0, 2))) {
    language = file.substr(0, 2);
    file.remove_prefix(3);
  }
  Set set = {.name = BaseName(file), .path = std::string(file), .language = std::string(language)};
  std::string told = TRY(Wrap("cases " + set.path, Load(set, catalog)));
  if (set.cases.empty()) return Error(Format("cases {}: no cases", set.path));
  // What is set first wins: the prefix or the argument, then the meta line, then the name.
  if (set.language.empty()) set.language = std::move(told);
  if (set.language.empty()) set.language = LanguageOfName(set.name);
  return set;
}

}  // namespace

Result<std::vector<Set>> LoadSets(std::string_view files, std::string_view language,
                                  const capability::Catalog& catalog) {
  std::vector<Set> sets;
  for (std::string_view file : text::Split(files, ",")) {
    file = text::Trim(file);
    // Lets stray commas pass; a list of nothing else ends in the error below.
    if (file.empty()) continue;
    Set set = TRY(LoadSet(file, language, catalog));
    set.name = FreeName(set.name, sets);
    sets.push_back(std::move(set));
  }
  if (sets.empty()) return Error("no case files given");
  return sets;
}

}  // namespace kesp::eval
