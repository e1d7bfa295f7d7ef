/*
 * Turns the keywords that users configure for their captures into templates, or returns the first
 * error. MakeTemplates makes sure that the language has forms for it, then passes each keyword
 * through Keywords::Add, which normalizes it and raises objections. CheckBeginnings follows once
 * all keywords are in, since it compares them in pairs. Only then is a template made for a kind,
 * with its accepted keywords written into the language's capture forms. The matcher handed in
 * holds the built-in templates alone and is asked what a keyword would mean without this feature.
 */
#include "fastpath/keywords.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {
namespace {

// A language must not define a rule of this name, because its capture forms use the same spelling
// as a placeholder.
constexpr std::string_view kRule = "capkw";
// Has to stay kRule in angle brackets: MakeTemplate searches the forms for exactly this text.
constexpr std::string_view kPlace = "<capkw>";  // of the keywords in a form

// What a keyword may not begin with, where no template of the language says so already.
constexpr std::pair<List, std::string_view> kClasses[] = {
    {List::kCorrections, "self-correction word"},
    {List::kHedges, "hedge"},
    {List::kNegations, "negation"},
    {List::kConditions, "condition word"},
    {List::kConjunctions, "conjunction"},
    {List::kDeleteVerbs, "delete verb"},
    {List::kDayWords, "day word"},
    {List::kImperatives, "command verb"},
    {List::kIntentWords, "intent keyword"},
};

struct Keyword {
  std::string text;  // as it was configured
  std::vector<std::string> words;
  std::string key;  // the words with blanks between them
  // Not owned. It points into the kinds given to MakeTemplates, and Of tells kinds apart by this
  // address.
  const CaptureKind* kind;
};

// Names by their normalized words. Those that are more than words are left out.
std::map<std::string, std::string> AgentNames(const Matcher& builtin) {
  std::map<std::string, std::string> names;
  for (const std::string_view rule : {"agent", "coder"}) {
    for (const std::string_view name : text::Split(builtin.Rule(rule), "|")) {
      // The key is normalized for the lookup, while the value keeps the spelling of the rule for
      // the message. A name in both rules ends up with the spelling of the second.
      if (const auto words = builtin.tokenizer().PlainWords(name)) names[text::Join(*words, " ")] = text::Trim(name);
    }
  }
  return names;
}

std::string_view ClassOf(std::string_view word, const Matcher& builtin) {
  const Word known = builtin.vocabulary().Find(word);
  // The first entry of the table wins for a word that is in several lists, so the table's order
  // decides what the message says.
  const auto found = std::ranges::find_if(kClasses, [&known](const auto& entry) { return known.In(entry.first); });
  if (found != std::end(kClasses)) return found->second;
  return Contains(builtin.language().lexicon.title_leading, word) ? "article" : "";
}

// Accepts keywords one after the other.
class Keywords final {
 public:
  Keywords(const Matcher& builtin, std::span<const Reserved> reserved)
      : builtin_(builtin), agents_(AgentNames(builtin)) {
    for (const auto& [name, what] : reserved) {
      // Keywords consist of plain words, so a reserved name that does not, such as "?", could
      // never equal one and is dropped.
      if (auto words = builtin.tokenizer().PlainWords(name)) reserved_.emplace_back(*std::move(words), what);
    }
  }

  // Normalizes first, so that "Fahrt" and "FAHRT" count as the same keyword, then looks for
  // duplicates, and raises the other objections only for a keyword that is new.
  Result<> Add(const CaptureKind& kind, const std::string& text) {
    const auto words = builtin_.tokenizer().PlainWords(text);
    // A time of day is one token, but patterns read a colon of its own.
    if (!words || text.contains(':')) {
      return Error(Format("capture keyword {} ({}, {}): only words, no punctuation", text::Quote(text),
                          builtin_.language().code, kind.id));
    }
    const Keyword keyword{.text = text, .words = *words, .key = text::Join(*words, " "), .kind = &kind};
    const auto same = std::ranges::find(accepted_, keyword.key, &Keyword::key);
    // Kinds are compared by id, so repeating a keyword or a whole kind is no error. A second copy
    // of a kind adds nothing here and, since Of compares addresses, gets no template.
    if (same != accepted_.end() && same->kind->id == kind.id) return {};
    const std::string objection =
        same != accepted_.end() ? "is also a keyword of " + same->kind->id : Objection(keyword);
    if (!objection.empty()) return Refuse(keyword, objection);
    accepted_.push_back(keyword);
    return {};
  }

  // The error tells of a keyword that begins one of another kind.
  Result<> CheckBeginnings() const {
    // Each ordered pair is looked at, so it does not matter which of the two keywords was
    // configured first.
    for (const Keyword& keyword : accepted_) {
      for (const Keyword& other : accepted_) {
        // Within one kind a shorter beginning is fine, because Of puts the longer keyword first.
        // Two of equal length cannot be the same here, as Add has refused that.
        if (keyword.kind->id == other.kind->id || keyword.words.size() >= other.words.size()) continue;
        // Compares whole words: "fahrt" begins "fahrt auto", but not "fahrtenbuch". The length
        // check above keeps this from reading past the end of the other.
        if (!std::equal(keyword.words.begin(), keyword.words.end(), other.words.begin())) continue;
        return Refuse(keyword, Format("starts the keyword {} of {}", text::Quote(other.text), other.kind->id));
      }
    }
    return {};
  }

  const std::vector<Keyword>& accepted() const { return accepted_; }

  // The kind's keywords as a group of alternatives, those of more words first; empty when it has none.
  std::string Of(const CaptureKind& kind) const {
    std::vector<Keyword> keywords;
    std::ranges::copy_if(accepted_, std::back_inserter(keywords),
                         [&kind](const Keyword& keyword) { return keyword.kind == &kind; });
    // With "fahrt" and "fahrt auto" the group is "(fahrt auto|fahrt)". The other way round, "auto"
    // could end up in the captured text.
    std::ranges::stable_sort(keywords, std::greater(), [](const Keyword& keyword) { return keyword.words.size(); });
    std::string group;
    for (const Keyword& keyword : keywords) group.append(group.empty() ? "(" : "|").append(keyword.key);
    return group.empty() ? "" : group + ")";
  }

 private:
  Error Refuse(const Keyword& keyword, std::string_view reason) const {
    return Error(Format("capture keyword {} ({}, {}) {}", text::Quote(keyword.text), builtin_.language().code,
                        keyword.kind->id, reason));
  }

  // Why the keyword cannot be one; empty when it can.
  std::string Objection(const Keyword& keyword) const {
    // Counts characters without the blanks, not bytes: "Öl" has two and passes, "Ö" has one and
    // does not.
    if (text::CountCharacters(text::Join(keyword.words, "")) < 2) return "is too short";
    // Names come before the exemption for built-in kinds, so such a kind cannot take the name of
    // an agent either.
    if (std::string name = NameObjection(keyword); !name.empty()) return name;
    const std::vector<const Template*> templates = builtin_.BeginningWith(keyword.words.front());
    const CaptureKind& kind = *keyword.kind;
    const auto serves = [&kind](const Template* form) { return form->capability == kind.capability; };
    // The language already reads this first word as the same capability, so the checks of words
    // and meaning would only object to what is wanted.
    if (kind.builtin && std::ranges::any_of(templates, serves)) return "";
    if (std::string word = WordObjection(keyword, templates); !word.empty()) return word;
    return MeaningObjection(keyword);
  }

  std::string NameObjection(const Keyword& keyword) const {
    const std::string& first = keyword.words.front();
    // The whole keyword is looked up before its first word, so that a keyword equal to a name is
    // not said merely to start with it.
    if (const auto agent = agents_.find(keyword.key); agent != agents_.end()) {
      return Format("is the name of an agent ({})", agent->second);
    }
    if (const auto agent = agents_.find(first); agent != agents_.end()) {
      return Format("starts with the name of an agent ({})", agent->second);
    }
    for (const auto& [words, what] : reserved_) {
      // A name of several words blocks only the identical keyword, while a name of one word also
      // blocks longer keywords that start with it: "Max" rules out "Max Liste".
      const bool taken = words == keyword.words || (words.size() == 1 && words.front() == first);
      if (taken && !IsAllowed(words, *keyword.kind)) return Format("is the name of {} in the directory", what);
    }
    return "";
  }

  bool IsAllowed(const std::vector<std::string>& words, const CaptureKind& kind) const {
    // Compares with the reserved name, not with the keyword, so an allowed one-word name also
    // permits longer keywords that start with it. An entry that is not plain words permits
    // nothing.
    return std::ranges::any_of(kind.allow,
                               [&](const std::string& name) { return builtin_.tokenizer().PlainWords(name) == words; });
  }

  // The order of the checks picks the message when several apply: a question word that also begins
  // a template is reported as a question word.
  std::string WordObjection(const Keyword& keyword, const std::vector<const Template*>& templates) const {
    const std::string& first = keyword.words.front();
    const Word known = builtin_.vocabulary().Find(first);
    if (known.In(List::kQuestionWords) || known.In(List::kQuestionVerbs)) {
      return "starts with the question word " + text::Quote(first);
    }
    if (!templates.empty()) {
      return Format("collides with the built-in template {} ({}), which starts with {}", templates.front()->id,
                    templates.front()->capability, text::Quote(first));
    }
    if (const std::string_view word_class = ClassOf(first, builtin_); !word_class.empty()) {
      return Format("starts with the {} {}", word_class, text::Quote(first));
    }
    if (!Contains(builtin_.language().capture_forms.common_words, first)) return "";
    if (keyword.words.size() == 1) return "is a very common word";
    return "starts with the very common word " + text::Quote(first);
  }

  // Any list may be named like this, "Wunschliste: …", and own keywords are tried before it.
  static constexpr std::string_view kNamedList = "list.add.short";

  // What the language understands already when a sentence begins with the keyword.
  std::string MeaningObjection(const Keyword& keyword) const {
    // Made-up words stand in for whatever a user may say next, with and without a colon. This also
    // finds templates that open with a slot, such as "{device} an", where no fixed first word
    // gives the collision away.
    Words endings = {": zzz qqq", " zzz qqq"};
    std::ranges::copy(builtin_.language().capture_forms.probes, std::back_inserter(endings));
    for (const std::string_view ending : endings) {
      const std::string sentence = text::Capitalized(keyword.text).append(ending);
      const auto [understanding, report] = builtin_.Match(sentence, "", Time());
      const CaptureKind& kind = *keyword.kind;
      // A sentence that the guards refuse does not count as understood. For a built-in kind, the
      // same capability is no collision.
      if (!report.matched || (kind.builtin && understanding.intents.front().capability == kind.capability)) continue;
      if (report.form == kNamedList) continue;
      return Format("collides with the built-in template {}: {} already means something else", report.form,
                    text::Quote(sentence));
    }
    return "";
  }

  const Matcher& builtin_;
  std::vector<std::pair<std::vector<std::string>, std::string>> reserved_;  // the words of names, and whose they are
  const std::map<std::string, std::string> agents_;
  // In the order of configuration, and no two have the same key.
  std::vector<Keyword> accepted_;
};

Template MakeTemplate(const CaptureKind& kind, const std::string& keywords, const CaptureForms& forms) {
  Template made{.id = "custom." + kind.id, .capability = kind.capability, .features = kind.features, .capture = true};
  const auto add = [&](std::vector<std::string> patterns) {
    for (std::string& pattern : patterns) {
      // Every form must contain the placeholder, or replace throws std::out_of_range. With
      // "(film)", "<capkw> [:] {tt}" becomes "(film) [:] {tt}".
      made.patterns.push_back(pattern.replace(pattern.find(kPlace), kPlace.size(), keywords));
    }
  };
  // Free text is taken as it is, so due and person have no effect on such a kind.
  if (kind.content) {
    add(forms.content);
    return made;
  }
  // Must be the name that the language's forms give to the capture of the title.
  made.time_slot = "tt";
  made.no_time = !kind.due;
  // The first pattern that fits wins, and the title form would take nearly any wording, so it has
  // to come last.
  if (kind.person) add(forms.person);
  if (kind.due) add(forms.due);
  add(forms.title);
  return made;
}

}  // namespace

Result<OwnKeywords> MakeTemplates(const Matcher& builtin, std::span<const CaptureKind> kinds,
                                  std::span<const Reserved> reserved) {
  const std::string_view code = builtin.language().code;
  const CaptureForms& forms = builtin.language().capture_forms;
  if (forms.title.empty()) {
    return Error(Format("capture keywords: language pack {} does not support own keywords", code));
  }
  if (!builtin.Rule(kRule).empty()) {
    return Error(Format("capture keywords: language pack {} defines the rule <{}> itself", code, kRule));
  }
  Keywords keywords(builtin, reserved);
  for (const CaptureKind& kind : kinds) {
    if (kind.keywords.empty()) return Error(Format("capture keywords ({}): {} has no keywords", code, kind.id));
    for (const std::string& keyword : kind.keywords) TRY(keywords.Add(kind, keyword));
  }
  // Has to wait for the loop above, as a later keyword may begin an earlier one.
  TRY(keywords.CheckBeginnings());

  OwnKeywords own;
  // A word appears here once for each keyword that starts with it.
  for (const Keyword& keyword : keywords.accepted()) own.first_words.push_back(keyword.words.front());
  for (const CaptureKind& kind : kinds) {
    const std::string alternatives = keywords.Of(kind);
    if (!alternatives.empty()) own.templates.push_back(MakeTemplate(kind, alternatives, forms));
  }
  return own;
}

}  // namespace kesp::fastpath
