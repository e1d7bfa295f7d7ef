/*
 * Turns one understood to-do into several where the utterance lists or joins them, and takes a
 * possessive off a person's name. Enumeration works on the text behind a colon: it finds the
 * heading, cuts the items and compares them with the intents that come from there. Coordination
 * looks only at a lone to-do, so a list that was already parted is not cut again. Each function
 * changes the scene or intent in place, and returns with nothing changed as soon as a condition
 * fails.
 */
#include "pipeline/verify/enumeration.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/verify/whole.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kTodo = "todo.create";

// What is noted down behind "Aufgaben bis Freitag:".
struct Listing {
  // Offsets into the whole utterance, from behind the colon to the end of that sentence, so a
  // command in the next sentence is no item.
  Span items;
  std::string deadline;  // of them all; empty for none
  // False when only a deadline opens the list, as "Bis Freitag:" would. AreTodos then accepts
  // nothing but to-dos.
  bool has_noun = false;
  bool is_single = false;  // "Noch eine Aufgabe:"
};

// The colon that parts a text, and not the numbers of "8:30".
size_t ColonIn(std::string_view text) {
  // A colon counts when a character that is no digit stands on either side, or when the text ends
  // behind it. "8:30" has digits on both sides and is passed over; "um 8: Müll" matches through
  // the second group.
  static const Expression colon(R"(\D(:)|(:)(?:\D|$))");
  const std::optional<Match> match = colon.Find(text);
  if (!match) return std::string_view::npos;
  // The match may begin one character before the colon, so the offset is taken from the group that
  // holds the colon itself.
  return static_cast<size_t>((match->Has(1) ? (*match)[1] : (*match)[2]).data() - text.data());
}

std::optional<Listing> ListingIn(const Scene& scene) {
  // Compared with the whole last noun in lower case, so "Aufgaben" is not single although it
  // begins with "aufgabe".
  constexpr std::string_view kSingle[] = {"aufgabe", "task", "to-do", "todo"};
  const std::string_view text = scene.utterance.text;
  const size_t colon = ColonIn(text);
  if (colon == std::string_view::npos) return std::nullopt;
  const Span sentence = scene.utterance.SentenceOf(colon);
  const std::string_view head = Span{sentence.start, colon}.In(text);
  const auto capture = scene.words.CaptureKeyword(head);
  // A heading that names no capture at all may go on, since a deadline can be enough.
  if ((capture && capture->capability != kTodo) || scene.words["verify:reminder_word"].In(head)) return std::nullopt;

  const std::vector<Span> nouns = scene.words["verify:todo_noun"].Find(head);
  std::string rest(head);  // without "to-do list", which has a word that commands nothing alone
  // Erased from the back, so that the offsets of the nouns before stay valid.
  for (const Span& noun : nouns | std::views::reverse) rest.erase(noun.start, noun.end - noun.start);
  const auto time =
      scene.background.times.Extract(rest, scene.background.request.recorded_at, core::TimeKind::kDeadline);
  const bool has_deadline = time && IsUnderstood(time->value) && scene.words.OnlyCommand(time->rest);
  // A deadline needs no noun, but without one there must be a noun, and in both cases what remains
  // of the heading may only command. Other words before the colon mean that it introduces
  // something else.
  if (!has_deadline && (nouns.empty() || !scene.words.OnlyCommand(rest))) return std::nullopt;
  return Listing{.items = {colon + 1, sentence.end},
                 .deadline = has_deadline ? time->phrase : "",
                 .has_noun = !nouns.empty(),
                 .is_single = !nouns.empty() && Contains(kSingle, text::Lower(nouns.back().In(head)))};
}

std::vector<Span> ItemsIn(std::string_view text, const Span& part) {
  // A comma followed by "und" matches twice and leaves an empty piece between, which add drops:
  // "Müll, und Steuer" gives two items.
  static const Expression separator(R"([,;]|\s(?:und|and|sowie|&)\s)");
  std::vector<Span> items;
  size_t start = part.start;
  const auto add = [&](size_t end) {
    const std::string_view item = WithoutMarks(Span{start, end}.In(text));
    // The item is still a view into the utterance, so its address gives its offset after the marks
    // are gone.
    const auto at = static_cast<size_t>(item.data() - text.data());
    if (!item.empty()) items.push_back({at, at + item.size()});
  };
  for (const Match& match : separator.FindAll(part.In(text))) {
    add(part.start + match.start());
    start = part.start + match.start() + match[0].size();
  }
  add(part.end);
  return items;
}

// Whether each of these can be a to-do.
bool CanBeTodos(const Scene& scene, std::span<const Span> items) {
  constexpr std::string_view kOthers[] = {"verify:clock", "verify:event_word", "verify:reminder_word"};
  constexpr size_t kMostItems = 8;
  constexpr size_t kMostWords = 12;
  const auto can_be_todo = [&](const Span& item) {
    const std::span<const Token> tokens = scene.utterance.Within(item);
    const std::string_view text = item.In(scene.utterance.text);
    return !tokens.empty() && tokens.size() <= kMostWords && !scene.words["verify:reported"].Is(tokens.front().word) &&
           std::ranges::none_of(kOthers, [&](std::string_view key) { return scene.words[key].In(text); });
  };
  // A single item leaves nothing to part, and one unfit item rejects the whole list.
  return items.size() > 1 && items.size() <= kMostItems && std::ranges::all_of(items, can_be_todo);
}

// Whether the intents behind the colon are to-dos, or what a model takes them for. It knows what a single one is.
bool AreTodos(const Listing& listing, std::span<const Intent> intents) {
  constexpr std::string_view kCommands[] = {"call.start", "event.cancel", "event.delete", "event.move"};
  const auto can_be_todo = [&](const Intent& intent) {
    // Behind a to-do noun, "Oma anrufen" understood as a call still counts as a to-do.
    return intent.capability == kTodo || (listing.has_noun && (Contains(kCommands, intent.capability) ||
                                                               !words::BuiltInCaptureSlot(intent.capability).empty()));
  };
  // "Noch eine Aufgabe: Fenster putzen und Blumen gießen" with one to-do stays one, whatever the
  // separators suggest.
  const bool is_one = listing.is_single && intents.size() == 1 && intents.front().capability == kTodo;
  return !intents.empty() && !is_one && std::ranges::all_of(intents, can_be_todo);
}

// Whether the intent comes from this part of the utterance. The time of a to-do may stand elsewhere.
bool IsFrom(Scene& scene, const Intent& intent, const Span& part) {
  const std::string_view own = words::BuiltInCaptureSlot(intent.capability);
  return std::ranges::any_of(intent.spans, [&](const auto& span) {
    // For a built-in capture only its text slot tells where it comes from; for other intents any
    // slot does.
    return (own.empty() || span.first == own) &&
           std::ranges::any_of(scene.Places(span.second), [&](const Span& place) { return part.Holds(place); });
  });
}

// Whether the model made several to-dos of the items, one of each or of more: "Brot und Butter kaufen, Auto waschen".
bool AreParted(Scene& scene, std::span<const Span> items, std::span<const Intent> todos) {
  const auto has_todo = [&](const Span& item) {
    return std::ranges::any_of(todos, [&](const Intent& todo) {
      // Either may be the longer one: the title "Brot und Butter kaufen" holds both items "Brot"
      // and "Butter kaufen".
      const auto touches = [&](const Span& place) { return place.Holds(item) || item.Holds(place); };
      return todo.capability == kTodo && std::ranges::any_of(scene.Places(Said(todo, "title")), touches);
    });
  };
  // One title that spans the whole list touches every item too, so a second intent is required.
  return todos.size() > 1 && std::ranges::all_of(items, has_todo);
}

// "Brot, Butter und Milch kaufen" is one to-do: a word alone is an item only among such.
bool AreAlike(const Scene& scene, std::span<const Span> items) {
  const auto alone =
      std::ranges::count_if(items, [&](const Span& item) { return scene.utterance.Within(item).size() == 1; });
  // "Brot, Butter und Milch kaufen" has two single words among three items and fails; "Müll,
  // Steuer und Wäsche" has three of three and passes.
  return alone == 0 || static_cast<size_t>(alone) == items.size();
}

// The two commands that a title joins. What is asked of somebody named before, or done with something, stays with it:
// "Ruf Anna an und frag sie", "Pick up the parcel and bring it home".
std::vector<std::string> TwoCommands(Scene& scene, std::string_view title) {
  // The longer joiners come first, or "dann" would be left at the head of the second command.
  static const Expression joiner(R"((?i)\s+(?:und dann|and then|und|and)\s+)");
  const std::vector<Match> joiners = joiner.FindAll(title);
  if (joiners.size() != 1) return {};
  std::vector<std::string> commands;
  for (std::string_view part :
       {title.substr(0, joiners[0].start()), title.substr(joiners[0].start() + joiners[0][0].size())}) {
    std::vector<Token> tokens = words::Tokens(part);
    // The leading word is dropped before the imperative is looked for, and only when two words
    // remain behind it.
    if (tokens.size() > 2 && scene.words["verify:title_lead"].Is(tokens.front().word)) {
      part = part.substr(tokens[1].place.start);
      tokens.erase(tokens.begin());
    }
    // Only the second command can refer back, as the first has nothing before it.
    const bool refers =
        !commands.empty() &&
        (std::ranges::any_of(tokens, [&](const Token& token) { return Contains(kReferences, token.word); }) ||
         (scene.words["verify:ask_self"].At(tokens) > 0 && !NamesPerson(scene, part)));
    if (tokens.size() < 2 || scene.words["verify:imperative"].At(tokens) == 0 || refers) return {};
    // Copied into strings of their own, which outlast the intents that Coordination clears.
    commands.emplace_back(WithoutMarks(part));
  }
  return commands;
}

}  // namespace

void Enumeration(Scene& scene) {
  const std::optional<Listing> listing = ListingIn(scene);
  if (!listing) return;
  const std::string_view text = scene.utterance.text;
  const auto is_listed = [&](const Intent& intent) { return IsFrom(scene, intent, listing->items); };
  const auto corrects = [&](const Span& place) { return listing->items.Holds(place) && Corrects(scene, place); };
  std::vector<Intent> todos;
  std::ranges::copy_if(scene.intents, std::back_inserter(todos), is_listed);
  const std::vector<Span> items = ItemsIn(text, listing->items);
  if (!AreTodos(*listing, todos) || !CanBeTodos(scene, items)) return;
  // A correction among the items makes it unclear which of them still hold, so the list is left as
  // understood. One elsewhere does not matter.
  if (std::ranges::any_of(scene.words["verify:correction"].Find(text), corrects)) return;

  if (!AreParted(scene, items, todos)) {
    if (!AreAlike(scene, items)) return;
    // The new to-dos take only their titles from the items; other slots and features of the
    // replaced intents are lost. Where the model parted the list well, its intents are kept with
    // all they know.
    todos.clear();
    for (const Span& item : items) {
      todos.push_back({.capability = std::string(kTodo), .spans = {{"title", std::string(item.In(text))}}});
    }
    scene.Note("V08", Format("enumeration of {} to-dos", todos.size()));
  }
  if (!listing->deadline.empty()) {
    for (Intent& todo : todos) {
      // A time of its own wins over the common deadline.
      if (Said(todo, "time").empty()) todo.spans["time"] = listing->deadline;
    }
  }
  // Taken as an index before the erasure, which invalidates iterators. No listed intent stands
  // before it, so it still fits the shortened list, and AreTodos has ensured that there is one.
  const auto first = std::ranges::find_if(scene.intents, is_listed) - scene.intents.begin();
  std::erase_if(scene.intents, is_listed);
  scene.intents.insert(scene.intents.begin() + first, todos.begin(), todos.end());
}

void Coordination(Scene& scene) {
  if (scene.intents.size() != 1 || scene.intents.front().capability != kTodo) return;
  const std::vector<std::string> commands = TwoCommands(scene, Said(scene.intents.front(), "title"));
  if (commands.size() != 2) return;
  Intent todo = scene.intents.front();
  // Must run while the title is still whole. What it leaves on the to-do is then shared by both
  // copies, as are the time and the features.
  Assignee(scene, todo);
  // A body would otherwise be repeated in both to-dos.
  todo.spans.erase("body");
  scene.intents.clear();
  for (const std::string& command : commands) {
    todo.spans["title"] = command;
    scene.intents.push_back(todo);
  }
  scene.Note("V19", "two to-dos");
}

void Possessive(Scene& scene, Intent& intent) {
  const std::string person(Said(intent, "person"));
  const std::vector<Token> tokens = words::Tokens(person);
  if (tokens.size() < 2 || !scene.words["verify:possessive"].Is(tokens.front().word)) return;
  const core::PersonPurpose purpose = words::PurposeOf(intent.capability);
  const std::string name = person.substr(tokens[1].place.start);
  // A name known with its possessive stays, such as "Unser Laden", and the shorter one must be
  // known for the same purpose before it replaces anything.
  if (scene.IsSure(person, purpose) || !scene.IsSure(name, purpose)) return;
  intent.spans["person"] = name;
  scene.Note("V18", "possessive");
}

}  // namespace kesp::pipeline::verify
