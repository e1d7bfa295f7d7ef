#include "pipeline/verify/calls.h"

#include <algorithm>
#include <cstddef>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kCall = "call.start";
constexpr std::string_view kTodo = "todo.create";

// Whether somebody is to be called with the words that begin here. "The call" is none.
bool IsCallVerb(const Scene& scene, std::span<const Token> tokens, size_t at) {
  const bool is_noun = at > 0 && Contains(kDeterminers, tokens[at - 1].word);
  return !is_noun && scene.words["verify:call_verb"].At(tokens.subspan(at)) > 0;
}

// Where the first call verb stands among these words; their number for none.
size_t CallVerb(const Scene& scene, std::span<const Token> tokens) {
  size_t at = 0;
  while (at < tokens.size() && !IsCallVerb(scene, tokens, at)) ++at;
  return at;
}

// Whether a clause wants somebody called: "Ruf Anna an", "Kannst du Anna anrufen?" Who only says "Anna anrufen" or "Ich
// muss Anna anrufen" notes it down.
bool AsksForCall(const Scene& scene, const Span& clause) {
  constexpr std::string_view kNow[] = {"jetzt", "now"};
  constexpr std::string_view kNoted[] = {"anrufen", "mit", "speak", "talk", "telefonieren"};
  constexpr std::string_view kWishes[] = {"can i",       "can we",     "could we",   "i want to",
                                          "i'd like to", "ich möchte", "ich will",   "ich würde gern*",
                                          "kann ich",    "können wir", "könnten wir"};
  static const words::Phrases wishes(kWishes);
  std::span<const Token> tokens = scene.utterance.Within(clause);
  while (!tokens.empty() && (Contains(kConnectors, tokens.front().word) || Contains(kNow, tokens.front().word))) {
    tokens = tokens.subspan(1);
  }
  const Lead lead = LeadPolite(tokens, scene.words);
  const std::span<const Token> command = tokens.subspan(lead.count);
  const size_t verb = CallVerb(scene, command);
  if (verb == command.size()) return false;
  const bool wishes_now =
      wishes.At(command) > scene.words["title:lead"].At(command) &&  // "Ich will noch …" is for later
      !Contains(command | std::views::transform(&Token::word), "nicht");
  return lead.polite || wishes_now || (verb == 0 && !Contains(kNoted, command.front().word));
}

// The clause that wants the call, or at least names the person: "Wo bleibt Max, ruf ihn mal an".
Span ClauseOfCall(Scene& scene, const Intent& call) {
  const std::vector<Span>& persons = scene.Places(Said(call, "person"));
  const auto names_person = [&](const Span& clause) {
    const bool refers = std::ranges::any_of(scene.utterance.Within(clause),
                                            [](const Token& token) { return Contains(kReferences, token.word); });
    return persons.empty() || std::ranges::any_of(persons, [&](const Span& place) {
             return clause.Holds(place) || (refers && place.end <= clause.start);
           });
  };
  for (const Span& clause : scene.clauses()) {
    if (names_person(clause) && AsksForCall(scene, clause)) return clause;
  }
  return persons.empty() ? Span{0, scene.utterance.text.size()} : scene.ClauseOf(persons.front().start);
}

// The clause without what is told beside the call: "Ruf Oma an, sie hat heute Geburtstag".
Span WithoutReason(const Scene& scene, Span clause) {
  constexpr std::string_view kReasons[] = {"and if", "because", "denn", "er",   "es",   "he",      "he's",
                                           "i",      "i'm",     "ich",  "it",   "it's", "she",     "she's",
                                           "sie",    "they",    "we",   "weil", "wir",  "und wenn"};
  static const words::Phrases reasons(kReasons);
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  for (size_t i = 1; i < tokens.size(); ++i) {
    const Span gap = {tokens[i - 1].place.end, tokens[i].place.start};
    if (HasMark(gap.In(scene.utterance.text)) && reasons.At(tokens.subspan(i)) > 0) {
      clause.end = gap.start;
      break;
    }
  }
  return clause;
}

// The time with which a sentence begins is for all that it commands, unless another intent has it: "Wenn ich zu Hause
// bin, mach das Licht an und ruf Anna an".
Scene::TimePhrase TimeBefore(Scene& scene, const Span& clause) {
  const std::string_view text = scene.utterance.text;
  const Span sentence = scene.utterance.SentenceOf(clause.start);
  const Span first = scene.ClauseOf(sentence.start);
  const std::span<const Token> command = CommandIn(scene, first).words;
  if (first == clause || command.empty()) return std::nullopt;
  const size_t start = command.front().place.start;
  const bool is_taken = std::ranges::any_of(scene.intents, [&](const Intent& intent) {
    return Contains(scene.Places(Said(intent, "time")) | std::views::transform(&Span::start), start);
  });
  const std::string_view opening = Span{start, first.end}.In(text);
  auto time = scene.background.times.Extract(opening, scene.background.request.recorded_at, core::TimeKind::kDeadline);
  return !is_taken && time && opening.starts_with(time->phrase) ? time : std::nullopt;
}

Scene::TimePhrase TimeOfCall(Scene& scene, const Span& clause) {
  const std::string_view request = WithoutReason(scene, clause).In(scene.utterance.text);
  auto time = scene.background.times.Extract(request, scene.background.request.recorded_at, core::TimeKind::kDeadline);
  return time ? time : TimeBefore(scene, clause);
}

// Where the words begin that say whom to call: behind "Ich muss", at the call verb, or at "bei Anna" when that stands
// before the verb.
size_t StartOfCall(Scene& scene, const Intent& call, const Span& clause) {
  constexpr std::string_view kAt[] = {"bei", "beim", "mit", "with"};
  const std::span<const Token> command = CommandIn(scene, clause).words;
  if (command.empty()) return clause.start;
  const size_t need = scene.words["title:lead"].At(command);
  if (need > 0 && need < command.size()) return command[need].place.start;

  const auto persons = scene.Places(Said(call, "person")) | std::views::transform(&Span::start);
  size_t start = CallVerb(scene, command);
  for (size_t i = 0; i < start; ++i) {
    if (!Contains(persons, command[i].place.start)) continue;
    start = i;
    while (start > 0 && (Contains(kAt, command[start - 1].word) || Contains(kDeterminers, command[start - 1].word))) {
      --start;
    }
  }
  return command[start == command.size() ? 0 : start].place.start;
}

// Whether the clause belongs to a to-do that is dictated: "Aufgabe: Milch kaufen, ruf Anna an".
bool IsInTodo(const Scene& scene, const Span& clause) {
  const auto& capture = scene.utterance.capture;
  return capture && capture->capability == kTodo && scene.utterance.SentenceOf(capture->end - 1).Holds(clause);
}

// Whether a clause beside other commands wants a call that a to-do can stand for: "Mach das Licht aus und ruf morgen
// Anna an". "Wenn ich zu Hause bin, mach das Licht an und ruf Anna an" is more than one can say.
bool IsForLater(const Scene& scene, const Span& clause, const Scene::TimePhrase& time) {
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  const size_t verb = CallVerb(scene, tokens);
  return verb < tokens.size() && !scene.InContent(tokens[verb].place) && (!time || IsUnderstood(time->value));
}

// What is left of a call that is not to be made now.
Intent CallLater(Scene& scene, const Intent& call, const Span& clause, const Scene::TimePhrase& time) {
  const bool has_time = time && IsUnderstood(time->value);
  const bool is_alone = scene.intents.size() == 1;
  Span title = {StartOfCall(scene, call, clause), is_alone ? scene.utterance.SentenceOf(clause.start).end : clause.end};
  if (time && !has_time) {  // "wenn ich zu Hause bin" must not get lost
    for (const Span& place : scene.Places(time->phrase)) title.start = std::min(title.start, place.start);
  }
  Intent todo{.capability = std::string(kTodo)};
  todo.spans["title"] = WithoutMarks(title.In(scene.utterance.text));
  if (has_time) todo.spans["time"] = time->phrase;
  TitleTime(scene, todo);
  return todo;
}

// Whether a title goes on with the person to call: "Ich muss Milch kaufen und Anna anrufen". English has one word for
// "to call" and "call!", as in "Remind me to buy milk and call Anna".
bool GoesOn(const Scene& scene, const Span& title, const Span& person) {
  const Span clause = scene.ClauseOf(person.start);
  if (title.end > person.start) return false;
  if (clause.Holds(title)) return !AsksForCall(scene, clause);
  const Span before = scene.ClauseOf(title.start);
  const std::span<const Token> lead = scene.utterance.Within({before.start, title.start});
  return before.end < clause.start && scene.ClauseOf(clause.start - 1) == before &&
         scene.utterance.SentenceOf(title.start) == scene.utterance.SentenceOf(person.start) &&
         !HasMark(Span{before.end, clause.start}.In(scene.utterance.text)) && !lead.empty() && lead.back().word == "to";
}

// The to-do or reminder to which the call belongs, with its words; null for none.
const Intent* Join(Scene& scene, const Span& person) {
  constexpr std::string_view kCaptures[] = {"reminder.create", kTodo};
  const std::string_view text = scene.utterance.text;
  for (Intent& capture : scene.intents | std::views::reverse) {
    if (!Contains(kCaptures, capture.capability)) continue;
    const std::vector<Span>& titles = scene.Places(Said(capture, "title"));
    const auto title = std::ranges::find_if(titles, [&](const Span& place) { return GoesOn(scene, place, person); });
    if (title == titles.end()) continue;
    const Span rest = {person.end, scene.ClauseOf(person.start).end};
    const std::vector<Span> pieces = words::Split(rest.In(text), ",;:.!?…");
    const size_t end = rest.start + (pieces.empty() ? 0 : pieces.front().end);
    capture.spans["title"] = WithoutMarks(Span{title->start, end}.In(text));
    return &capture;
  }
  return nullptr;
}

// "Sag das Treffen mit Bob ab und den Call mit Anna" cancels two events.
void RecastNoun(Scene& scene, Intent& call, const Span& person) {
  constexpr std::string_view kChanges[] = {"event.cancel", "event.delete", "event.move"};
  constexpr std::string_view kNouns[] = {"anruf", "call", "telefonat"};
  const auto event =
      std::ranges::find_if(scene.intents, [&](const Intent& intent) { return Contains(kChanges, intent.capability); });
  if (event == scene.intents.end()) return;
  const std::span<const Token> before = scene.utterance.Within({0, person.start});
  for (size_t i = before.size(); i-- > 1;) {
    if (!Contains(kDeterminers, before[i - 1].word)) continue;
    if (!Contains(kNouns, before[i].word) && scene.words["verify:call_verb"].At(before.subspan(i)) == 0) continue;
    const Span name = {before[i - 1].place.start, person.end};
    call = {.capability = event->capability, .spans = {{"event", std::string(name.In(scene.utterance.text))}}};
    return scene.Note("V03", "a call as a noun: " + call.capability);
  }
}

// Whether the call is a part of something else, and goes.
bool IsPart(Scene& scene, Intent& intent) {
  if (intent.capability != kCall) return false;
  const std::vector<Span>& persons = scene.Places(Said(intent, "person"));
  if (persons.empty()) return false;
  const auto free = std::ranges::find(persons, nullptr, [&](const Span& place) { return Holder(scene, place); });
  const Intent* const whole = free == persons.end() ? Holder(scene, persons.front()) : Join(scene, *free);
  if (whole == nullptr) {
    RecastNoun(scene, intent, *free);
    return false;
  }
  scene.Note("V03", Format("call inside a {}: part of it", whole->capability));
  return true;
}

}  // namespace

void CallInCapture(Scene& scene) {
  for (size_t i = 0; i < scene.intents.size() && scene.intents.size() > 1;) {
    if (IsPart(scene, scene.intents[i])) {
      scene.intents.erase(scene.intents.begin() + static_cast<std::ptrdiff_t>(i));
    } else {
      ++i;
    }
  }
}

bool LicensedCall(Scene& scene, Intent& intent) {
  if (intent.capability != kCall) return true;
  const Span clause = ClauseOfCall(scene, intent);
  const bool is_noted = IsInTodo(scene, clause);
  const Scene::TimePhrase time = TimeOfCall(scene, clause);
  if (!is_noted && !time && AsksForCall(scene, clause)) return true;
  const bool is_alone = scene.intents.size() == 1 && scene.actions.empty();
  if (!is_noted && !is_alone && !IsForLater(scene, clause, time)) {
    return scene.Demote(intent, "V03", "call not asked for");
  }
  scene.Note("V03", is_noted ? "call inside a to-do dictation: to-do" : "call for later: to-do");
  intent = CallLater(scene, intent, clause, time);
  return true;
}

}  // namespace kesp::pipeline::verify
