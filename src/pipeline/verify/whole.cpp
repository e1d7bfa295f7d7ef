/*
 * Weighs the intents against the utterance as a whole. The steps work on one Scene: they drop from
 * scene.intents, note the reason, and refuse where a command is given up. Noise compares with
 * scene.given, while cancelling and deleting go by scene.intents, so what an earlier step dropped
 * no longer counts there. Corrections change no intent here; their places are only gathered in
 * scene.corrections.
 */
#include "pipeline/verify/whole.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kTime = "query.time";

void Drop(Scene& scene, const Span& clause) {
  std::erase_if(scene.intents, [&](const Intent& intent) { return StandsIn(scene, intent, clause); });
}

// Whether an acting intent has the very words of this one. What was said twice may have been meant twice.
bool Repeats(Scene& scene, const Intent& answer) {
  // Each filled slot must equal some slot of the acting intent, whatever the two are called: topic
  // "den müll" repeats title "Den Müll". An intent without filled slots repeats nothing, hence the
  // flag.
  const auto has_words = [&](const Intent& acting) {
    bool filled = false;
    for (const auto& [slot, said] : answer.spans) {
      const std::string_view words = text::Trim(said);
      if (words.empty()) continue;
      const auto is_same = [&](const auto& span) { return text::EqualIgnoringCase(words, text::Trim(span.second)); };
      if (std::ranges::none_of(acting.spans, is_same) || scene.Places(words).size() > 1) return false;
      filled = true;
    }
    return filled;
  };
  // Reads scene.given because Noise calls this from within erase_if on scene.intents, whose
  // elements are being moved meanwhile.
  return std::ranges::any_of(scene.given,
                             [&](const Intent& intent) { return !scene.OnlyAnswers(intent) && has_words(intent); });
}

// Whether a question of its own is for the time or the day.
bool AsksForTime(Scene& scene) {
  // In "Wann ist der Zahnarzt?" the search for the event already stands in the clause, so the
  // question is not one for the time.
  return std::ranges::any_of(scene.clauses(), [&](const Span& clause) {
    const Command command = CommandIn(scene, clause);
    return command.asks && std::ranges::any_of(command.words, words::IsTimeWord, &Token::word) &&
           std::ranges::none_of(scene.given, [&](const Intent& intent) {
             return intent.capability != kTime && StandsIn(scene, intent, clause);
           });
  });
}

void NoteCancelled(Scene& scene, const std::string& reason) {
  scene.Note("V12", reason);
  // Refused only when nothing is left. In "Mach das Licht aus und erinner mich nicht an den Müll"
  // the light is still switched off, and the note in the trace is all that tells of the reminder.
  if (scene.intents.empty()) scene.Refuse(core::status::kDiscarded, "V12: " + reason);
}

// Whether a negation is a part of what is dictated, or its "nicht" alone: "Erinnere mich, nicht zu spät zu kommen".
bool IsDictated(const Scene& scene, const Span& negation) {
  constexpr std::string_view kNot = "nicht";
  const bool ends_in_not = negation.In(scene.utterance.text).ends_with(kNot);
  // The phrase found may begin before the dictated words and reach into them with its last word.
  // So for one that ends in "nicht" only these five bytes have to lie in the content.
  return scene.InContent(ends_in_not ? Span{negation.end - kNot.size(), negation.end} : negation);
}

// "Leg keinen Termin an": no later than at the second word of its command.
void DropNegated(Scene& scene) {
  for (const Span& place : scene.words["verify:negation"].Find(scene.utterance.text)) {
    const Span clause = scene.ClauseOf(place.start);
    const Command command = CommandIn(scene, clause);
    if (IsDictated(scene, place) || command.asks || command.words.empty()) continue;
    // The second word, or the only one. "keinen" starts exactly there in "Leg keinen Termin an"
    // and counts; a negation further on is passed over. The test for an empty command has to come
    // first, or size() - 1 would wrap around.
    if (command.words[std::min<size_t>(1, command.words.size() - 1)].place.start < place.start) continue;
    const size_t before = scene.intents.size();
    Drop(scene, clause);
    // With no intents at all the negation still counts, so a command that was not even understood
    // is refused as cancelled. If others remain and none stood in this clause, the search goes on.
    if (scene.intents.empty() || scene.intents.size() < before) return NoteCancelled(scene, "negated command");
  }
}

// Whether this stands in a text that is taken down word for word.
bool InText(Scene& scene, const Span& part) {
  constexpr std::string_view kTexts[] = {"idea.create", "message.send", "note.create"};
  return std::ranges::any_of(kTexts, [&](std::string_view capability) { return scene.InTextOf(capability, part); });
}

// Whether the utterance ends in words that take it back. They are a clause of their own (", ach, vergiss es"), and not
// what somebody is to be told ("Schreib Anna: vergiss es").
bool IsTakenBack(Scene& scene) {
  constexpr std::string_view kSighs[] = {"aber", "ach",  "doch", "egal", "ja",   "mal",      "na",  "nee", "nein",
                                         "och",  "oder", "oh",   "okay", "und",  "warte",    "and", "but", "just",
                                         "nah",  "no",   "nope", "or",   "wait", "actually", "well"};
  const std::string_view text = scene.utterance.text;
  const std::vector<Span> places = scene.words["verify:cancel_end"].Find(text);
  // Only the last such phrase matters, and nothing but marks may follow it.
  if (places.empty() || !WithoutMarks(text.substr(places.back().end)).empty()) return false;

  Span closing = places.back();  // with the sighs before it
  std::span<const Token> before = scene.utterance.Within({0, closing.start});
  const size_t words = before.size();
  // Moves the start of the closing words back over the sighs: in "Erinner mich an den Müll, ach,
  // vergiss es" it ends up at "ach", and "Müll" is the last word before.
  while (!before.empty() && Contains(kSighs, before.back().word)) {
    closing.start = before.back().place.start;
    before = before.first(before.size() - 1);
  }
  // "Vergiss es" alone has nothing before it to take back.
  if (before.empty()) return false;
  const bool sighs = before.size() < words;
  // "We're not seeing Bob on Saturday, cancel that" means the event.
  const auto cancels = [](const Intent& intent) {
    return intent.capability == "event.cancel" || intent.capability == "event.delete";
  };
  const std::span<const Token> end = scene.utterance.Within(places.back());
  if (!sighs && scene.words["verify:event_verb"].At(end) > 0 && std::ranges::any_of(scene.intents, cancels))
    return false;
  // A model may have put the closing words into the message. They count only if a sigh leads them
  // in and the word before it is in the text too, as in "dass ich komme, ach, vergiss es". In
  // "Schreib Anna: ach, vergiss es" that word is "Anna", outside the text, so the message stands.
  if (InText(scene, places.back())) return sighs && InText(scene, {before.back().place.start, closing.end});
  const Span gap = {before.back().place.end, closing.start};
  // Without a sigh, a mark has to part the closing words from the rest: the comma in "Aufgabe
  // Milch kaufen, vergiss es".
  return sighs || HasMark(gap.In(text), U",.;!?…–-");
}

}  // namespace

bool Corrects(Scene& scene, const Span& place) {
  constexpr std::string_view kNouns[] = {"korrektur", "correction"};  // ", Korrektur lesen"
  const std::string_view text = scene.utterance.text;
  const std::span<const Token> command = scene.utterance.command();
  const std::span<const Token> behind = scene.utterance.Within({place.end, text.size()});
  // There must be a command already begun and something behind to replace it with: "Nein, ruf Anna
  // an" corrects nothing. The lines below also rely on this for a word on either side.
  if (command.empty() || command.front().place.start >= place.start || behind.empty()) return false;

  const Span& last = scene.utterance.Within({0, place.start}).back().place;
  const Span& next = behind.front().place;
  const bool is_noun = Contains(kNouns, text::Lower(place.In(text)));
  // A noun after a comma may be the next thing to do, so it needs its mark behind it: "Termin um
  // 9, Korrektur: um 10".
  if (HasMark(text.substr(last.end, place.start - last.end)) && !is_noun) return true;
  if (HasMark(text.substr(place.start, next.start - place.start))) return true;  // "no," has its own

  // Without a mark, what follows decides: "um 9 nein um 10" goes on with a time, "Max nein Lena"
  // with a known name, but "nein sagen" with neither.
  constexpr std::string_view kRight[] = {"verify:clock", "verify:correction_skip", "verify:day"};
  return std::ranges::any_of(kRight, [&](std::string_view key) { return scene.words[key].At(behind) > 0; }) ||
         (text::IsCapitalized(next.In(text)) && scene.IsSure(next.In(text), core::PersonPurpose::kMention));
}

// Goes by the words, not the text: "..." has none, so whatever was understood from it is cleared.
void Empty(Scene& scene) {
  if (!scene.utterance.tokens.empty()) return;
  scene.intents.clear();
  scene.Note("V15", "empty");
  scene.Refuse(core::status::kDiscarded, "V15: empty utterance");
}

void Noise(Scene& scene) {
  const auto steers = [](const Intent& intent) { return intent.capability.starts_with("system."); };
  const auto asks_time = [](const Intent& intent) { return intent.capability == kTime; };
  const auto steering = std::ranges::count_if(scene.given, steers);
  // A question for the time or a system command that came alone is kept; it is noise only beside
  // something else.
  const bool has_others =
      std::ranges::any_of(scene.given, [&](const Intent& intent) { return !steers(intent) && !asks_time(intent); });
  std::erase_if(scene.intents, [&](const Intent& intent) {
    const bool repeats = scene.OnlyAnswers(intent) && Repeats(scene, intent);
    // Two system commands rule each other out, so both "system.stop" and "system.undo" go for
    // "Stopp, zurück". A question for the time survives beside others if a clause really asks for
    // it.
    const bool stray = (has_others || steering > 1) && (steers(intent) || (asks_time(intent) && !AsksForTime(scene)));
    if (!repeats && !stray) return false;
    scene.Note("V23", Format("dropped {}{}", intent.capability, repeats ? ": repeats another intent" : ""));
    return true;
  });
}

void Cancelled(Scene& scene) {
  const auto only_answers = [&](const Intent& intent) { return scene.OnlyAnswers(intent); };
  // Questions are not taken back. The test for empty matters: all_of is true of an empty list, and
  // a negated command that nobody understood would then never be refused.
  if (!scene.intents.empty() && std::ranges::all_of(scene.intents, only_answers)) return;
  DropNegated(scene);
  // Negation comes first; if it ended the scene, the closing words must not refuse a second time.
  // One remaining question is enough to keep all intents.
  if (scene.ended() || std::ranges::any_of(scene.intents, only_answers) || !IsTakenBack(scene)) return;
  scene.intents.clear();
  NoteCancelled(scene, "cancelled at the end");
}

void DeletesTodos(Scene& scene) {
  for (const Span& clause : scene.clauses()) {
    const std::span<const Token> command = CommandIn(scene, clause).words;
    if (command.empty() || !scene.words["verify:delete_verb"].Is(command.front().word)) continue;
    const std::string_view rest = Span{command.front().place.end, clause.end}.In(scene.utterance.text);
    // The object ends at the first mark, or with the clause if there is none. So "Streich den
    // Zaun, das ist eine Aufgabe für Max" is no deletion, as "Aufgabe" comes after the comma.
    const std::string_view object = rest.substr(0, rest.find_first_of(",;:"));
    if (!scene.words["verify:todo_noun"].In(object)) continue;
    Drop(scene, clause);
    scene.Note("V14", "delete to-dos");
    // Refused even if other intents remain, unlike a cancelled command: the speaker learns that
    // this part was not done.
    scene.Refuse(core::status::kRejected, "V14: deleting to-dos is not supported");
  }
}

void FindCorrections(Scene& scene) {
  for (const Span& place : scene.words["verify:correction"].Find(scene.utterance.text)) {
    // A dictated text may end before the comma that belongs to the phrase, so the test for
    // dictation uses the bare words, while the whole place is what gets recorded.
    const Span words = {place.start, scene.utterance.Within(place).back().place.end};  // "no" of "no,"
    if (Corrects(scene, place) && !InText(scene, words)) scene.corrections.push_back(place);
  }
}

}  // namespace kesp::pipeline::verify
