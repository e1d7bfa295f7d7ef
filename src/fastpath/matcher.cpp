/*
 * Compiles a language into a sorted list of forms and matches utterances against it. Compile adds
 * the built-in templates, has own keywords checked against that state, and then adds their
 * templates. Match tokenizes and trims the text and tries the system forms, which skip the guards,
 * before all others. The first other form that fits goes to Judge, whose verdict is final: after a
 * refusal no further form is tried.
 */
#include "fastpath/matcher.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/text.h"

namespace kesp::fastpath {
namespace {

// The names as alternatives of a pattern. One that begins another must come later, so the longest comes first.
std::string Alternatives(const std::vector<std::string>& names, const Tokenizer& tokenizer) {
  std::vector<std::string> alternatives;
  for (const std::string& name : names) {
    std::vector<std::string> words;
    for (const Token& token : tokenizer.Tokenize(name).tokens) words.push_back(token.norm);
    // A name without tokens is left out, so that no alternative is empty.
    if (!words.empty()) alternatives.push_back(text::Join(words, " "));
  }
  std::ranges::stable_sort(alternatives, std::greater(), &std::string::size);
  return text::Join(alternatives, "|");
}

Patterns::Rules MakeRules(const Language& language, const Matcher::Options& options, const Tokenizer& tokenizer) {
  Patterns::Rules rules(language.rules.begin(), language.rules.end());
  for (const auto& [rule, names] : options.names) {
    const std::string alternatives = Alternatives(names, tokenizer);
    // Names from the options replace the language's rule of that name altogether. Without usable
    // names the language's rule stays.
    if (!alternatives.empty()) rules[rule] = alternatives;
  }
  return rules;
}

// The form is given only when a template had matched and was then refused.
Outcome Refuse(Refusal refusal, std::string form = {}) {
  return {.understanding = {.path = core::path::kNone},
          .report = {.form = std::move(form), .guard = std::move(refusal.guard), .reason = std::move(refusal.reason)}};
}

Outcome Accept(core::Intent intent, const Template& form) {
  const bool system = form.group == Group::kSystem;
  return {
      .understanding = {.intents = {std::move(intent)}, .path = system ? core::path::kSystem : core::path::kFastPath},
      .report = {.matched = true, .form = form.id}};
}

// What makes every template but those of the system wrong.
std::optional<Refusal> RefuseUnseen(const Utterance& utterance) {
  const Tokens tokens = utterance.Spoken();
  // The system forms have had their turn by now, so a single "stop" can still work.
  if (tokens.CountWords() == 1) return Refusal{"G01", "single word without system intent"};
  if (utterance.ellipsis) return Refusal{"G09", "starts with an ellipsis (cut-off recording)"};
  // Only the first three tokens are searched, so a delete verb further back does not refuse the
  // utterance here.
  const Tokens start = tokens.Part(0, std::min<size_t>(tokens.size(), 3));
  if (start.AnyIn(List::kDeleteVerbs)) return Refusal{"G13", "delete verbs are never executed on the fast path"};
  return std::nullopt;
}

Refusal NoTemplate(Tokens tokens) {
  const auto correction =
      std::ranges::find_if(tokens, [](const Token& token) { return token.word.In(List::kCorrections); });
  // The guard stays empty in the plain case, when the utterance has no word of self-correction to
  // blame.
  if (correction == tokens.end()) return {"", "no template matched"};
  return {"G02", "no template; self-correction word " + Quote(correction->raw)};
}

}  // namespace

Result<std::unique_ptr<const Matcher>> Matcher::Compile(const Language& language, const Options& options) {
  std::unique_ptr<Matcher> matcher(new Matcher(language, options));
  TRY(matcher->Add(language.templates, "template "));
  if (!options.capture_kinds.empty()) {
    // Must run before the own words and templates are added: the checks ask this matcher what the
    // language understands without them.
    const OwnKeywords own = TRY(MakeTemplates(*matcher, options.capture_kinds, options.reserved));
    for (const std::string& word : own.first_words) matcher->vocabulary_.Add(word, List::kOwnKeywords);
    TRY(matcher->Add(own.templates, Format("capture forms of {}, ", language.code)));
  }
  return matcher;
}

// The tokenizer needs the vocabulary, and MakeRules needs the tokenizer, so the members must be
// declared in an order that builds them first.
Matcher::Matcher(const Language& language, const Options& options)
    : language_(language),
      vocabulary_(language),
      tokenizer_(language, vocabulary_),
      patterns_(language, MakeRules(language, options, tokenizer_), vocabulary_),
      guards_(language, vocabulary_),
      builder_(language, options.time) {}

Result<> Matcher::Add(const std::vector<Template>& templates, std::string_view what) {
  // Forms are collected aside, so a pattern that fails to compile leaves forms_ as it was.
  std::vector<Form> forms;
  for (const Template& source : templates) {
    Form form{.source = source};
    for (const std::string& pattern : source.patterns) {
      const size_t number = TRY(Wrap(std::string(what) + source.id, patterns_.Add(pattern)));
      form.patterns.push_back(number);
    }
    forms.push_back(std::move(form));
  }
  // New forms go to the front, and the stable sort keeps them there within their group. Own
  // capture templates thus come before the built-in commands, but after system forms and queries.
  forms_.insert(forms_.begin(), std::move_iterator(forms.begin()), std::move_iterator(forms.end()));
  std::ranges::stable_sort(forms_, {}, &Form::group);
  return {};
}

Outcome Matcher::Match(std::string_view text, std::string_view context, const Time& reference) const {
  Utterance utterance = tokenizer_.Tokenize(text);
  tokenizer_.Trim(utterance);
  const Tokens tokens = utterance.Spoken();
  if (tokens.CountWords() == 0) return Refuse({"G01", "empty utterance"});

  // The binary search relies on forms_ being sorted by group, which Add sees to.
  const auto others = std::ranges::upper_bound(forms_, Group::kSystem, {}, &Form::group);
  if (const auto taken = Take(utterance, {forms_.begin(), others}, context)) {
    return Accept(builder_.Plain(*taken), taken->form);
  }
  if (auto refusal = RefuseUnseen(utterance)) return Refuse(*std::move(refusal));
  // Only noted for now, because a dictation may be longer than the limit. Judge decides when a
  // form fits; otherwise this is the reason given.
  std::optional<Refusal> too_long = guards_.Length(tokens);
  if (const auto taken = Take(utterance, {others, forms_.end()}, context)) {
    return Judge(*taken, std::move(too_long), reference);
  }
  return Refuse(too_long ? *std::move(too_long) : NoTemplate(tokens));
}

std::optional<Taken> Matcher::Take(const Utterance& utterance, std::span<const Form> forms,
                                   std::string_view context) const {
  const Tokens tokens = utterance.Spoken();
  Patterns::Captures captures;
  for (const Form& form : forms) {
    if (form.source.needs_context && context.empty() && form.group() == Group::kSystem) continue;
    const auto fits = [&](size_t pattern) { return patterns_.Match(pattern, tokens, captures); };
    // Stops at the first pattern that fits, so the captures read below are those of that pattern.
    const auto pattern = std::ranges::find_if(form.patterns, fits);
    if (pattern == form.patterns.end()) continue;

    Taken taken{.utterance = utterance,
                .form = form.source,
                .pattern = static_cast<size_t>(pattern - form.patterns.begin()),
                .tokens = tokens};
    for (size_t i = 0; i < patterns_.names().size(); ++i) {
      const auto [begin, end] = captures[i];
      const std::string_view name = patterns_.names()[i];
      // Captures are numbered across all patterns, and an empty range means that this one was not
      // filled.
      if (begin < end) taken.captures.push_back({name, FindKind(language_, name), tokens.Part(begin, end)});
    }
    return taken;
  }
  return std::nullopt;
}

Outcome Matcher::Judge(const Taken& taken, std::optional<Refusal> too_long, const Time& reference) const {
  std::optional<Dictation> dictation = FindDictation(taken);
  if (too_long && !dictation) return Refuse(*std::move(too_long));
  const std::string& form = taken.form.id;
  // In a dictation only the head is judged like a command; what follows gets the checks of Later.
  std::optional<Refusal> refusal = guards_.Meaning(dictation ? Head(taken, *dictation) : taken);
  if (!refusal && dictation) refusal = guards_.Later(*dictation);
  // Comes after the guards, so an objection may count on what they have let pass.
  if (!refusal && taken.form.objection != nullptr) refusal = taken.form.objection(taken);
  if (refusal) return Refuse(*std::move(refusal), form);

  if (dictation && too_long) dictation->long_one = true;
  auto intent = builder_.Build(taken, dictation, reference);
  if (!intent) return Refuse(std::move(intent).error(), form);
  Outcome outcome = Accept(*std::move(intent), taken.form);
  if (dictation && dictation->long_one) {
    outcome.understanding.intents.front().features.push_back("capture");
    outcome.report.dictation = true;
    outcome.report.reason = Format("{} {}", kCaptureCommand.id, kCaptureCommand.name);
    // Keeps the guard that would have refused the length visible in the report, though the
    // utterance was accepted.
    if (too_long) outcome.report.reason += Format(": {} lifted ({})", too_long->guard, too_long->reason);
  }
  return outcome;
}

// The result follows the order in which forms are tried. The pointers lead into forms_, so they
// must not be kept across a call of Add.
std::vector<const Template*> Matcher::BeginningWith(std::string_view word) const {
  const uint32_t id = vocabulary_.Find(word).id;
  std::vector<const Template*> found;
  for (const Form& form : forms_) {
    const auto begins = [&](size_t pattern) { return patterns_.BeginsWith(pattern, id); };
    if (std::ranges::any_of(form.patterns, begins)) found.push_back(&form.source);
  }
  return found;
}

}  // namespace kesp::fastpath
