/*
 * Decides whether a capture was meant the way it was understood. Truncated, Vague and Hedged take
 * one intent each, leave early when they do not apply and otherwise hand the doubt to
 * Scene::Demote with a code. AnswerRequest goes over the whole list and removes notes and ideas
 * when the utterance was a question. The helpers before them judge single clauses or the whole
 * sentence with the word lists of the scene.
 */
#include "pipeline/verify/plausibility.h"

#include <algorithm>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline::verify {
namespace {

// Whether a clause only asks whether something is so. The mark may belong to a question that was understood beside it.
bool IsAsked(const Scene& scene, const Span& clause) {
  // One intent that only answers is enough to claim the question mark, so the captures beside it
  // are not doubted for it.
  return clause.In(scene.utterance.text).ends_with('?') && !scene.utterance.capture &&
         !Commands(scene, scene.utterance.Within(clause)) &&
         std::ranges::none_of(scene.intents, [&](const Intent& intent) { return scene.OnlyAnswers(intent); });
}

// Whether the utterance wants to know something: "Kannst du mir sagen, wie hoch der Turm ist?"
bool WantsToKnow(const Scene& scene) {
  // At tells how many tokens the phrase takes at the front, and 0 means it is not there. The
  // greeting is skipped first, since it would hide the opener.
  if (scene.words["question:opener"].At(scene.words.WithoutGreeting(scene.utterance.tokens)) > 0) return true;
  // A polite opening makes a request of what has the form of a question, so the sentence is not
  // classified then.
  return !scene.utterance.lead.polite &&
         words::Classify(scene.utterance.text, scene.words) == words::SentenceClass::kQuestion;
}

// "… notier das als Idee", "… schreib das mal auf", but not "Hast du eine Idee?"
bool NamesCapture(const Scene& scene, const Span& clause) {
  constexpr std::string_view kNames[] = {"capture:idea.create", "capture:note.create"};
  constexpr std::string_view kWrites[] = {"schreib", "schreibe", "write"};
  const Command command = CommandIn(scene, clause);
  const std::string_view text = clause.In(scene.utterance.text);
  // The check for an empty command has to stand before front(). Writing verbs count only as the
  // first word of the command, the names of captures anywhere in the clause.
  return !command.asks && !command.words.empty() &&
         (Contains(kWrites, command.words.front().word) ||
          std::ranges::any_of(kNames, [&](std::string_view key) { return scene.words[key].In(text); }));
}

// Whether these words say that the intent itself is uncertain. Those in a sentence about something else do not ("Anna
// kommt vielleicht auch"), nor those that round a time ("um 8 oder so").
bool Doubts(Scene& scene, const Intent& intent, const Span& content, const Span& hedge) {
  // Inside the content a hedge counts only as its first word: "Vielleicht Milch kaufen" is
  // doubted, "Anna fragen, ob sie vielleicht kommt" is not.
  if (scene.InContent(hedge)) return hedge.start == content.start;
  const std::string_view text = scene.utterance.text;
  for (const Span& time : scene.Places(Said(intent, "time"))) {
    // Only blanks may lie between time and hedge. "um 8 oder so" rounds the time, while the comma
    // in "um 10, glaube ich" lets the search go on.
    if (time.end < hedge.start && text::Trim(Span{time.end, hedge.start}.In(text)).empty()) return false;
  }
  const Span clause = scene.ClauseOf(hedge.start);
  for (const Span& piece : words::Split(clause.In(text), ",;")) {
    // Split counts from the start of the clause, so its start is added to get places in the
    // utterance.
    const Span part = {clause.start + piece.start, clause.start + piece.end};
    if (!part.Holds(hedge)) continue;
    // A part that is nothing but the hedge, like "glaube ich", speaks of the whole clause. Any
    // other part must hold something the intent was taken from: "Anna kommt vielleicht auch" holds
    // neither "um 8" nor "Grillen", so that event is not doubted.
    const bool alone = WithoutMarks(part.In(text)) == hedge.In(text);
    return alone || std::ranges::any_of(intent.spans, [&](const auto& span) {
             return std::ranges::any_of(scene.Places(span.second),
                                        [&](const Span& place) { return part.Holds(place); });
           });
  }
  // Reached when no single part holds the hedge, for example because it reaches across a comma.
  return true;
}

}  // namespace

void Truncated(Scene& scene, Intent& intent) {
  const std::string_view text = text::Trim(scene.utterance.text);
  if (!text.starts_with("...") && !text.starts_with("…")) return;
  // The intent alone has to cover the utterance. In "… Brot kaufen, Anna hat Hunger" words are
  // left over, and nothing is doubted.
  if (words::BuiltInCaptureSlot(intent.capability).empty() || !CoveredBy(text, {&intent, 1})) return;
  scene.Demote(intent, "V13", "cut-off recording");
}

// Walks through the title and gives up at the first word with content. References, vague verbs,
// command words and the person's own name count as empty. At least one reference is needed as
// well, so an empty title or one of bare verbs is not doubted here.
void Vague(Scene& scene, Intent& intent) {
  if (intent.capability != "todo.create" && intent.capability != "reminder.create") return;
  const std::vector<Token> title = words::Tokens(Said(intent, "title"));
  const std::vector<Token> person = words::Tokens(Said(intent, "person"));
  bool refers = false;
  for (std::span<const Token> rest = title; !rest.empty();) {
    const size_t reference = scene.words["verify:reference_text"].At(rest);
    const std::string& word = rest.front().word;
    const bool is_empty = reference > 0 || scene.words["verify:vague_verb"].Is(word) || scene.words.OnlyCommand(word) ||
                          Contains(person | std::views::transform(&Token::word), word);
    if (!is_empty) return;
    refers = refers || reference > 0;
    // A reference may take several tokens. Other empty words give 0 here, and without the minimum
    // of 1 the loop would never end.
    rest = rest.subspan(std::max<size_t>(reference, 1));
  }
  if (refers) scene.Demote(intent, "V24", "title without content");
}

void Hedged(Scene& scene, Intent& intent) {
  constexpr std::string_view kHedged[] = {"event.cancel",    "event.create",  "event.move", "list.add",
                                          "reminder.create", "todo.complete", "todo.create"};
  const std::string_view text = scene.utterance.text;
  const auto& capture = scene.utterance.capture;
  // A capture of a named kind is dictation, where doubts and questions belong to the content.
  if (!Contains(kHedged, intent.capability) || (capture && !capture->kind.empty())) return;
  const std::string_view event = Said(intent, "event");
  // The event goes before the title, and its first place in the utterance picks the clause that is
  // judged.
  const std::vector<Span>& contents = scene.Places(event.empty() ? Said(intent, "title") : event);
  if (contents.empty()) return;
  const Span clause = scene.ClauseOf(contents.front().start);
  if (AsksPolitely(scene, scene.utterance.Within(clause))) return;  // "Kannst du mich vielleicht …"
  if (intent.capability != "todo.complete" && IsAsked(scene, clause)) {
    scene.Demote(intent, "V11", "asked as a question");
    return;
  }
  for (const Span& hedge : scene.words["verify:hedge"].Find(text)) {
    if (!clause.Holds(hedge) || !Doubts(scene, intent, contents.front(), hedge)) continue;
    scene.Demote(intent, "V11", Format("hedge {}", hedge.In(text)));
    // One hedge is enough, so the reason names the first that counts.
    return;
  }
}

// "Kannst du mir sagen, wie hoch der Turm ist?" loses its note, but "Kannst du bitte notieren, …"
// keeps it. One clause that names a capture protects all notes and ideas of the utterance.
void AnswerRequest(Scene& scene) {
  const auto names_capture = [&](const Span& clause) { return NamesCapture(scene, clause); };
  if (scene.utterance.capture || !WantsToKnow(scene) || std::ranges::any_of(scene.clauses(), names_capture)) return;
  std::erase_if(scene.intents, [&](const Intent& intent) {
    if (intent.capability != "idea.create" && intent.capability != "note.create") return false;
    // The intent disappears without an action, and only this trace entry tells why.
    scene.Note("V09", "question, not " + intent.capability);
    return true;
  });
}

}  // namespace kesp::pipeline::verify
