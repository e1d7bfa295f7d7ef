/*
 * Turns a sentence about coding work into an intent: a question about its state, a wish to be
 * notified, or a request with a project and a text. CoderRequest tries the language's expressions
 * in a fixed order and the first that holds decides; CoderWork takes text already known to be work
 * and makes a request of it. Where the project is named somewhere inside the work, Splitter finds
 * it and cuts it out. The language's words come in from outside, and so does the test for known
 * projects, which may be absent. The intents are built through Told, which tidies the ends of
 * their spans.
 */
#include "lang/requests/coder.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "lang/requests/intent.h"

namespace kesp::lang::requests {
namespace {

// Strips marks only at the two ends of a name, so "Blog," is looked up as "Blog", while a dot or
// an apostrophe inside a name stays.
const Expression kOuterMarks(R"(^[.,:;!?"'„“]+|[.,:;!?"'„“]+$)");
// Takes off a whole run of full stops, exclamation marks and spaces at the end. A question mark is
// not in the set and stays.
const Expression kFullStops(R"([.!\s]+$)");

// The text is what remains once the project and the words around it are cut out; with no project
// it is the whole work, unchanged.
struct Work {
  std::string project;  // empty when none was named
  std::string text;
};

// Takes the project that is named inside some work out of it. A known one anywhere goes before what may be one.
class Splitter final {
 public:
  // Keeps a reference to the project words, so these must outlive the Splitter. The work itself is
  // moved in and owned.
  Splitter(std::string work, const ProjectWords& projects) : projects_(projects), work_(std::move(work)) {
    // Reads the member and not the argument, which has been moved from by now. This relies on
    // work_ being declared before words_.
    for (const std::string_view word : text::Words(work_)) words_.emplace_back(word);
  }

  // A known project returns at once; the first possible one is only remembered until all places
  // have been tried. Say "in" and "for" may stand before any project, and only "Blog" is known:
  // "fix login in Checkout for Blog" remembers "Checkout" at "in", then finds "Blog" at "for", and
  // gives the project "Blog" with the text "fix login in Checkout".
  Work Split(const IsProject& is_project) const {
    std::optional<Work> unknown;
    // Stops one word before the end, so that a word always follows `place`. Known and Unknown rely
    // on that, and with no words or a single one the loop does not run.
    for (size_t place = 0; place + 1 < words_.size(); ++place) {
      if (!IsOneOf(words_[place], projects_.before)) continue;
      if (auto work = Known(place, is_project)) return *work;
      if (!unknown) unknown = Unknown(place);
    }
    // The untouched work is returned here rather than the joined words, so its own spacing
    // survives when no project was found.
    return unknown.value_or(Work{.project = "", .text = work_});
  }

 private:
  // The names that may follow the word at `place`, the longest first.
  std::optional<Work> Known(size_t place, const IsProject& is_project) const {
    // Without a test no name can be known, and calling an empty one must be avoided; Split then
    // has only Unknown to go by.
    if (!is_project) return std::nullopt;
    const size_t begin = place + 1;
    // The article counts only if another word follows it; otherwise the second round of the loop
    // below would start behind the last word.
    const bool has_article = begin + 1 < words_.size() && text::Lower(words_[begin]) == projects_.article;
    for (size_t first = begin; first <= begin + (has_article ? 1 : 0); ++first) {  // "The Game" may be its whole name
      // Up to three words are tried, longest first, so that "Blog Two" is not cut short to "Blog"
      // when both are known. Since `first` lies within the words, the subtraction cannot wrap
      // around.
      for (size_t count = std::min<size_t>(3, words_.size() - first); count > 0; --count) {
        const std::string name = Name(first, count);
        // A word of nothing but marks becomes empty and is not worth a lookup.
        if (!name.empty() && is_project(name)) return Taken(place, first, count);
      }
    }
    return std::nullopt;
  }

  // Guesses a project from the wording alone, so it is stricter than Known: one word, or a label
  // with the word behind it. It relies on Split for there being a word after `place`.
  std::optional<Work> Unknown(size_t place) const {
    const size_t first = place + 1;
    // A label settles the matter before the checks below. If "project" is a label, "project 7" is
    // taken with both words as the name, although a bare "7" would be turned down; a label with
    // nothing behind it names no project.
    if (IsLabel(first)) return first + 1 < words_.size() ? std::optional(Taken(place, first, 2)) : std::nullopt;
    const std::string name = Name(first, 1);
    // Keeps phrases such as "in 5 minutes" from naming a project "5".
    if (text::IsNumber(name) || IsOneOf(name, projects_.no_projects)) return std::nullopt;
    // Words that are in `before` but not in `before_any` can introduce a known project only.
    if (!IsOneOf(words_[place], projects_.before_any)) return std::nullopt;
    return Taken(place, first, 1);
  }

  // Cuts from the introducing word through the name, and through a label right behind it. With
  // "Blog" known and "project" a label, "fix login in the Blog project now" has `place` 2, `first`
  // 4 and `count` 1; the label moves `end` from 5 to 6, and "fix login now" is left. The article
  // goes too, because the cut begins at `place` and not at `first`.
  Work Taken(size_t place, size_t first, size_t count) const {
    const size_t end = first + count + (IsLabel(first + count) ? 1 : 0);
    std::vector<std::string> rest(words_.begin(), words_.begin() + static_cast<ptrdiff_t>(place));
    rest.insert(rest.end(), words_.begin() + static_cast<ptrdiff_t>(end), words_.end());
    return {.project = Name(first, count), .text = text::Join(rest, " ")};
  }

  // `first` and `count` must lie within the words, as subspan does not check them; the callers see
  // to that.
  std::string Name(size_t first, size_t count) const {
    return kOuterMarks.Replace(text::Join(std::span(words_).subspan(first, count), " "), "");
  }

  // The bound is tested first, so Taken may ask about the place behind a name that ends the
  // sentence and gets false.
  bool IsLabel(size_t place) const { return place < words_.size() && IsOneOf(Name(place, 1), projects_.labels); }

  const ProjectWords& projects_;
  const std::string work_;
  std::vector<std::string> words_;
};

// Common end of the intents made here. The spans are taken by value and changed in place, so each
// one loses its closing marks before it is moved on.
core::Intent Told(std::string_view capability, Spans spans) {
  for (auto& [name, words] : spans) words = kFullStops.Replace(words, "");
  return MakeIntent(capability, std::move(spans));
}

// `what` selects the kind of state asked for: "all", "done" or "waiting". The project is whatever
// the expression caught in its group "p".
core::Intent Status(const Match& match, std::string what) {
  return Told("coder.status", {{"what", std::move(what)}, {"project", Group(match, "p")}});
}

core::Intent Notify(const Match& match, std::string event) {
  return Told("coder.notify", {{"event", std::move(event)}, {"project", Group(match, "p")}});
}

core::Intent Request(Work work) {
  return Told("coder.request", {{"project", std::move(work.project)}, {"text", std::move(work.text)}});
}

}  // namespace

// Gives nothing when the sentence is not for the coder. The order of the rules matters, as the
// first that holds returns: questions about the state come first, then notifications, then work.
// Rules that require a known project do not end the search when it is unknown; the sentence goes
// on to the later ones.
std::optional<core::Intent> CoderRequest(const Sentence& sentence, const IsProject& is_project,
                                         const CoderWords& words) {
  // Must stay ahead of the rules: a sentence that is corrected or negated may still match one of
  // them and would then start work nobody wants.
  if (words.correction.In(sentence) || words.negation.In(sentence)) return std::nullopt;
  // False for an empty name and where there is no project test, so the rules that use it are then
  // skipped.
  const auto known = [&](const std::string& name) { return is_project && !name.empty() && is_project(name); };
  // The work is in group "r", with the project somewhere inside it. The Splitter lives only for
  // this expression, which is enough because Split returns its result by value.
  const auto split = [&](const Match& match) { return Splitter(Group(match, "r"), words.projects).Split(is_project); };

  if (const auto match = words.doing.Find(sentence)) return Status(*match, "all");
  if (const auto match = words.done.Find(sentence)) return Status(*match, "done");
  if (const auto match = words.needs.Find(sentence)) return Status(*match, "waiting");
  // The wording alone does not decide here; the name in "p" has to be a known project.
  if (const auto match = words.project_state.Find(sentence); match && known(Group(*match, "p"))) {
    return Status(*match, "all");
  }
  if (const auto match = words.notify_done.Find(sentence)) return Notify(*match, "done");
  // Asks only that there is a project test at all, not that a name is known to it.
  if (const auto match = words.notify_it.Find(sentence); match && is_project) return Notify(*match, "done");
  if (const auto match = words.notify_needs.Find(sentence)) return Notify(*match, "needs");

  // This expression catches project and text in groups of their own, so nothing needs to be split
  // and the name is not looked up.
  if (const auto match = words.tell_in.Find(sentence)) return Request({Group(*match, "p"), Group(*match, "t")});
  // Here the work may name an unknown project or none; the request is made all the same, in the
  // last case with an empty project.
  if (const auto match = words.tell.Find(sentence)) return Request(split(*match));
  if (const auto match = words.should.Find(sentence)) {
    // Unlike the rule above, a guessed project is not enough. Without a known one the sentence
    // falls through to the rules below.
    if (const Work work = split(*match); known(work.project)) return Request(work);
  }
  if (const auto match = words.project_task.Find(sentence); match && known(Group(*match, "p"))) {
    return Request({Group(*match, "p"), Group(*match, "t")});
  }
  if (const auto match = words.add_to.Find(sentence); match && known(Group(*match, "p"))) {
    // The text is put together from the verb in "v" and the thing in "t" by the language's own
    // function, since the wording differs between languages.
    return Request({Group(*match, "p"), words.addition(Group(*match, "v"), Group(*match, "t"))});
  }
  return std::nullopt;
}

// For text already taken to be work: there is no check for corrections or negations, and the
// result is a request in any case, with an empty project if none is found.
core::Intent CoderWork(const std::string& work, const IsProject& is_project, const CoderWords& words) {
  return Request(Splitter(work, words.projects).Split(is_project));
}

// Builds a pattern from the names by which the coder may be called. Names that are blank after
// trimming are left out.
std::string NamesPattern(std::span<const std::string> names) {
  std::vector<std::string> spoken;
  for (const std::string& name : names) {
    if (const std::string_view trimmed = text::Trim(name); !trimmed.empty()) spoken.emplace_back(trimmed);
  }
  // Without a usable name one default steps in, so the pattern is not built from an empty list.
  if (spoken.empty()) spoken = {"claude"};
  return AnyOf(std::move(spoken));
}

}  // namespace kesp::lang::requests
