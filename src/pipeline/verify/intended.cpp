#include "pipeline/verify/intended.h"

#include <algorithm>
#include <string_view>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kMessage = "message.send";

// "Don't text Anna"
bool IsForbidden(std::span<const Token> command) {
  constexpr std::string_view kNever[] = {"do not", "don't", "dont", "never"};
  static const words::Phrases never(kNever);
  return never.At(command) > 0;
}

// Whether a clause forbids what is said of this part of it: "Ruf [Anna] nicht an", "Don't text [Anna]". "Don't turn off
// the lights, just [the TV]" does not, nor does "Don't text [Anna], call her".
bool Forbids(const Scene& scene, const Span& clause, const Span& part) {
  constexpr std::string_view kBetween[] = {"bitte", "bloß", "heute", "ja", "jetzt", "lieber", "noch"};
  constexpr std::string_view kNothing[] = {"nichts davon", "nichts darüber", "nichts vom", "nichts von",
                                           "nothing about"};
  static const words::Phrases nothing(kNothing);
  const std::string_view text = scene.utterance.text;
  const auto refers = [&](const Span& later) {
    return later.start > clause.start && std::ranges::any_of(scene.utterance.Within(later), [](const Token& token) {
             return Contains(kReferences, token.word);
           });
  };
  if (std::ranges::any_of(scene.clauses(), refers)) return false;

  const std::span<const Token> command = CommandIn(scene, clause).words;
  if (IsForbidden(command)) return !HasMark(Span{command.front().place.start, part.start}.In(text));

  std::span<const Token> behind = scene.utterance.Within({part.end, clause.end});
  while (!behind.empty() && Contains(kBetween, behind.front().word)) behind = behind.subspan(1);
  if (behind.empty() || !Commands(scene, scene.utterance.Within(clause))) return false;
  const Token& next = behind.front();
  if (HasMark(Span{part.end, next.place.start}.In(text))) return false;
  return nothing.At(behind) > 0 ||
         (next.word == "nicht" && !scene.InContent(next.place) && !text::Lower(clause.In(text)).contains("sondern"));
}

// Whether the whole utterance is a question that no "Kannst du" makes a request.
bool OnlyAsks(const Scene& scene) {
  if (scene.clauses().size() != 1) return false;
  const std::span<const Token> tokens = scene.utterance.Within(scene.clauses().front());
  const std::span<const Token> command = CommandIn(scene, scene.clauses().front()).words;
  const bool opens = scene.words["verb_first"].At(command) > 0 || scene.words["question"].At(command) > 0;
  return opens && !IsForbidden(command) && scene.words["question:polite"].At(command) == 0 &&
         !Commands(scene, tokens) && !AsksPolitely(scene, tokens);
}

// Whether a clause has this part of it noted down: "Aufgabe: [Termin mit Peter] absagen", "Remind me to cancel
// [lunch]".
bool IsNoted(const Scene& scene, const Span& clause, const Span& part) {
  const auto& capture = scene.utterance.capture;
  if (capture && capture->end <= part.start && scene.ClauseOf(capture->end - 1) == clause) return true;
  const std::span<const Token> command = CommandIn(scene, clause).words;
  return command.size() > 1 && scene.words["verify:reminder_word"].Is(command[0].word) &&
         scene.words["verify:self"].Is(command[1].word);
}

// Whether the speaker has yet to do it: "Ich muss noch [Anna] schreiben", "I have to close [the garage]", but not "I
// have to run so text [Anna]". A move names its new time, and is a command all the same.
bool IsStillToDo(const Scene& scene, const Span& clause, std::string_view capability, const Span& object) {
  std::span<const Token> rest = CommandIn(scene, clause).words;
  const size_t need = scene.words["title:lead"].At(rest);
  if (need == 0 || capability == "event.move") return false;
  if (capability != kMessage) return true;
  rest = rest.subspan(need);
  while (!rest.empty() && scene.words["verify:recipient_skip"].Is(rest.front().word)) rest = rest.subspan(1);
  return !rest.empty() &&
         (rest.front().place.start == object.start || scene.words["verify:message_verb"].Is(rest.front().word));
}

// The slot with what a command is about; empty for those that do no harm.
std::string_view ObjectOf(std::string_view capability) {
  if (capability == "call.start" || capability == kMessage) return "person";
  if (capability == "device.off" || capability == "device.on" || capability == "light.set") return "target";
  if (capability == "event.cancel" || capability == "event.delete" || capability == "event.move") return "event";
  return "";
}

// Whether other words of the intent stand in another clause only, which then commands it: "Erinnere mich an Anna und
// schreib ihr [dass ich komme]".
bool IsElsewhere(Scene& scene, const Intent& intent, const Span& clause) {
  return std::ranges::any_of(intent.spans, [&](const auto& span) {
    const std::vector<Span>& places = scene.Places(span.second);
    return !places.empty() && std::ranges::none_of(places, [&](const Span& place) { return clause.Holds(place); });
  });
}

}  // namespace

bool Intended(Scene& scene, Intent& intent) {
  const std::vector<Span>& places = scene.Places(Said(intent, ObjectOf(intent.capability)));
  if (places.empty()) return true;
  // "Note that the gate is open and close [the gate]"
  const auto is_own = [&](const Span& place) {
    const Intent* const holder = Holder(scene, place);
    return holder == nullptr || holder == &intent;
  };
  const auto own = std::ranges::find_if(places, is_own);
  const Span& object = own == places.end() ? places.front() : *own;
  const Span clause = scene.ClauseOf(object.start);
  if (IsElsewhere(scene, intent, clause)) return true;
  Span named = object;  // "das Licht im Bad"
  for (const Span& area : scene.Places(Said(intent, "area"))) {
    if (clause.Holds(area) && area.start > named.end) named.end = area.end;
  }
  if (Forbids(scene, clause, named)) return scene.Demote(intent, "V12", "not to be done");
  if (intent.capability == "call.start") return true;  // LicensedCall makes a to-do of it
  if (OnlyAsks(scene)) return scene.Demote(intent, "V11", "asked as a question");
  if (IsNoted(scene, clause, object)) {
    if (own != places.end()) return scene.Demote(intent, "V03", "noted for later");
    scene.Note("V03", Format("{} is part of what is noted", intent.capability));
    return false;
  }
  return !IsStillToDo(scene, clause, intent.capability, object) || scene.Demote(intent, "V03", "noted for later");
}

}  // namespace kesp::pipeline::verify
