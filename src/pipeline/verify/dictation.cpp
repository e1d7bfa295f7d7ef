#include "pipeline/verify/dictation.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/doubt.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kTodo = "todo.create";

struct Dictation {
  std::string content;
  std::string commands;  // the pieces around it that only command: "Neue Aufgabe für morgen:"
};

std::string_view SlotOf(const Scene& scene, const Intent& intent) {
  return words::CaptureSlot(intent.capability, scene.background.catalog);
}

// Whether a capture has no word that was dictated. What is put on a list always says something.
bool IsEmpty(const Scene& scene, const Intent& intent) {
  const std::string_view slot = SlotOf(scene, intent);
  if (slot.empty() || intent.capability == "list.add") return false;
  const std::string_view said = Said(intent, slot);
  return scene.words.OnlyCommand(said) && !IsDictated(scene, said);
}

// The parts of the utterance in which no intent stands, up to where a second capture begins.
std::vector<Span> Unclaimed(Scene& scene) {
  const std::string_view text = scene.utterance.text;
  std::vector<Span> claimed;
  for (const Intent& intent : scene.intents) claimed.push_back(ClauseOf(scene, intent));
  std::vector<Span> parts;
  bool goes_on = false;
  bool has_text = false;
  for (const Span& clause : scene.clauses()) {
    if (has_text && scene.words.CaptureKeyword(clause.In(text))) break;
    const bool is_claimed = scene.clauses().size() > 1 && Contains(claimed, clause);
    if (!is_claimed && goes_on) {
      parts.back().end = clause.end;
    } else if (!is_claimed) {
      parts.push_back(clause);
    }
    goes_on = !is_claimed;
    has_text = has_text || (!is_claimed && !scene.words.OnlyCommand(clause.In(text)));
  }
  return parts;
}

// Whether a piece only commands. "Aufgabe für Max:" does so too.
bool IsCommand(Scene& scene, const Span& piece, std::string_view capability) {
  const std::string_view text = scene.utterance.text;
  if (scene.words.OnlyCommand(piece.In(text))) return true;
  const std::span<const Token> tokens = scene.utterance.Within(piece);
  const auto word = std::ranges::find_if(tokens, [](const Token& token) { return Contains(kFor, token.word); });
  if (capability != kTodo || tokens.end() - word < 2) return false;
  const std::span<const Token> names(word + 1, tokens.end());
  const size_t count = PersonAt(scene, text, names, core::PersonPurpose::kAssign);
  return count > 0 && scene.words.OnlyCommand(Span{piece.start, word->place.end}.In(text)) &&
         scene.words.OnlyCommand(Span{names[count - 1].place.end, piece.end}.In(text));
}

// Where the text begins behind the words that name the capture: "Leg eine Aufgabe an, [Milch kaufen]".
size_t StartOfText(const Scene& scene, const Span& piece) {
  const std::string_view text = piece.In(scene.utterance.text);
  const std::optional<words::CaptureName> named = scene.words.CaptureKeyword(text);
  if (!named && piece.start > 0) return piece.start;
  if (!named) return static_cast<size_t>(words::BehindNo(text).data() - text.data());  // "Nein, um neun"
  std::string_view rest = text.substr(named->end);
  const std::string_view before = rest.substr(0, rest.find(','));
  if (scene.words.OnlyCommand(before)) rest.remove_prefix(before.size());
  return piece.start + static_cast<size_t>(WithoutMarks(rest).data() - text.data());
}

std::optional<Dictation> Dictated(Scene& scene, std::span<const Span> parts, std::string_view capability) {
  const std::string_view text = scene.utterance.text;
  Dictation dictation;
  for (const Span& part : parts) {
    size_t end = 0;  // of the piece before this one, when it was dictated too
    for (Span piece : words::Split(part.In(text), words::kPieceEnds)) {
      piece = {part.start + piece.start, part.start + piece.end};
      if (IsCommand(scene, piece, capability)) {
        dictation.commands.append(piece.In(text)).append(" ");
        end = 0;
        continue;
      }
      if (dictation.content.empty()) {
        piece.start = StartOfText(scene, piece);
      } else if (end == 0) {
        dictation.content += ' ';
      }
      dictation.content += Span{end == 0 ? piece.start : end, piece.end}.In(text);
      end = piece.end;
    }
  }
  return scene.words.OnlyCommand(dictation.content) ? std::nullopt : std::optional(std::move(dictation));
}

// The capture of what was dictated, in the place of another intent. What that knew beside its text stays, and so do the
// doubts about it.
Intent Capture(Scene& scene, const std::string& capability, const Intent& replaced, const Dictation& dictation) {
  const auto known = scene.background.catalog.find(capability);
  const auto takes = [&](std::string_view slot) {
    return known != scene.background.catalog.end() &&
           Contains(known->second.slots | std::views::transform(&capability::Slot::name), slot);
  };
  Intent capture{.capability = capability};
  for (const char* const slot : {"list", "person", "time"}) {
    if (const std::string_view said = Said(replaced, slot); takes(slot) && !said.empty()) capture.spans[slot] = said;
  }
  std::ranges::copy_if(replaced.features, std::back_inserter(capture.features),
                       [](const std::string& feature) { return feature.starts_with(words::kUnsure); });
  if (!scene.corrections.empty()) scene.Demote(capture, "V05", "dictated with a self-correction");
  if (SlotOf(scene, capture) == "content") {
    capture.spans["content"] = dictation.content;
    return capture;
  }

  const std::vector<Span> sentences = words::Split(dictation.content);
  capture.spans["title"] = WithoutMarks(sentences.front().In(dictation.content), U".!…");
  if (sentences.size() > 1) capture.spans["body"] = dictation.content.substr(sentences[1].start);
  if (takes("time") && !capture.spans.contains("time")) {
    const core::TimeKind kind = words::TimeKindOf(capability);
    const auto time = scene.background.times.Extract(dictation.commands, scene.background.request.recorded_at, kind);
    if (time && IsUnderstood(time->value)) capture.spans["time"] = time->phrase;
  }
  TitleTime(scene, capture);
  Assignee(scene, capture);
  return capture;
}

// A capture without a text of its own, with what was dictated; nothing when the other intents have all of that.
std::optional<Intent> Filled(Scene& scene, const Intent& empty) {
  const std::vector<Span> parts = Unclaimed(scene);
  const std::optional<words::CaptureName> named =
      parts.empty() ? std::nullopt : scene.words.CaptureKeyword(parts.front().In(scene.utterance.text));
  const std::string capability = named ? named->capability : empty.capability;
  const std::optional<Dictation> dictation = Dictated(scene, parts, capability);
  if (named && dictation && scene.clauses().size() == 1) {  // "Notiz: Milch kaufen" is a note, and no to-do beside it
    std::erase_if(scene.intents,
                  [&](const Intent& other) { return other.capability != capability && !SlotOf(scene, other).empty(); });
  }
  if (parts.empty() || (dictation && CoveredBy(dictation->content, scene.intents))) {
    scene.Note("dropped_degenerate", empty.capability);
    return std::nullopt;
  }
  if (!dictation && Said(empty, "time").empty()) {
    scene.Note("degenerate_to_inbox", empty.capability);
    scene.ToInbox("title was only command words");
    return std::nullopt;
  }
  if (!dictation || OnlyTime(scene, dictation->content, empty)) {
    scene.Note("no_content", empty.capability);
    return empty;
  }
  scene.Note("rebuilt", capability);
  return Capture(scene, capability, empty, *dictation);
}

void FillEmpty(Scene& scene) {
  for (size_t i = 0; i < scene.intents.size();) {
    const auto place = scene.intents.begin() + static_cast<std::ptrdiff_t>(i);
    if (!IsEmpty(scene, *place)) {
      ++i;
      continue;
    }
    const Intent empty = std::move(*place);
    scene.intents.erase(place);
    if (std::optional<Intent> filled = Filled(scene, empty)) {
      i = std::min(i, scene.intents.size());
      scene.intents.insert(scene.intents.begin() + static_cast<std::ptrdiff_t>(i++), *std::move(filled));
    }
  }
}

// Makes the capture that the utterance opens with. A question is none without a mark behind the name: "Ideen für ein
// Geschenk?"
bool MakeNamed(Scene& scene) {
  const std::string_view text = scene.utterance.text;
  const words::CaptureName& named = *scene.utterance.capture;
  const std::span<const Token> behind = scene.utterance.Within({named.end, text.size()});
  const bool has_mark = !behind.empty() && HasMark(Span{named.end, behind.front().place.start}.In(text));
  if (!has_mark && text::Trim(text).ends_with('?')) return false;
  const std::optional<Dictation> dictation = Dictated(scene, Unclaimed(scene), named.capability);
  if (!dictation) return false;
  scene.intents.insert(scene.intents.begin(), Capture(scene, named.capability, {}, *dictation));
  scene.Note("capture_keyword", named.capability);
  return true;
}

// Gives the only capture the user's own kind by which the utterance names it: "Fahrtenbuch: 20 Kilometer".
void NameKind(Scene& scene) {
  const auto& named = scene.utterance.capture;
  if (!named || named->kind.empty()) return;
  const auto is_capture = [&](const Intent& intent) { return !SlotOf(scene, intent).empty(); };
  const auto capture = std::ranges::find_if(scene.intents, is_capture);
  if (std::ranges::count_if(scene.intents, is_capture) == 1 && capture->capability != named->capability &&
      StandsIn(scene, *capture, scene.ClauseOf(named->end - 1))) {
    const Intent other = std::move(*capture);
    const auto place = scene.intents.erase(capture) - scene.intents.begin();
    if (!MakeNamed(scene)) scene.intents.insert(scene.intents.begin() + place, other);
  }
  const std::string feature = "kind:" + named->kind;
  for (Intent& intent : scene.intents) {
    if (intent.capability == named->capability && !intent.Has(feature)) {
      intent.features.push_back(feature);
    }
  }
}

// Whether a short sentence only says what to do with something named before: "Ist das Licht noch an? Dann mach es aus."
bool OnlyRefers(std::span<const Token> sentence) {
  constexpr size_t kShort = 5;
  return sentence.size() <= kShort &&
         std::ranges::any_of(sentence, [](const Token& token) { return Contains(kReferences, token.word); });
}

// The sentences that say something and of which no word was understood. What was taken back is not missed.
std::vector<Span> Uncovered(Scene& scene) {
  constexpr int kTellsSomething = 2;  // words that are none of a command
  const std::string_view text = scene.utterance.text;
  std::vector<Intent> known = scene.given;
  std::ranges::copy(scene.intents, std::back_inserter(known));
  const std::vector<bool> covered = Covered(text, scene.utterance.tokens, known);
  const size_t taken_back = scene.corrections.empty() ? 0 : scene.corrections.back().start;
  std::vector<Span> uncovered;
  for (const Span& sentence : scene.utterance.sentences) {
    const std::span<const Token> tokens = scene.utterance.Within(sentence);
    if (tokens.empty() || sentence.start < taken_back) continue;
    if (sentence.start > 0 && OnlyRefers(tokens)) continue;
    const auto first = covered.begin() + (tokens.data() - scene.utterance.tokens.data());
    if (Contains(std::ranges::subrange(first, first + std::ssize(tokens)), true)) continue;
    const auto says = [&](const Token& token) { return !scene.words.OnlyCommand(token.word); };
    const std::string_view said = sentence.In(text);
    if (std::ranges::count_if(tokens, says) >= kTellsSomething && !words::IsSmallTalk(said) &&
        !scene.words["verify:negation"].In(said)) {
      uncovered.push_back(sentence);
    }
  }
  return uncovered;
}

// A question or command may have been understood without any of its words: "Was steht an?"
std::ptrdiff_t CountWordless(Scene& scene) {
  return std::ranges::count_if(scene.given, [&](const Intent& intent) {
    return SlotOf(scene, intent).empty() &&
           std::ranges::all_of(intent.spans, [&](const auto& span) { return scene.Places(span.second).empty(); });
  });
}

// Whether a sentence must not get lost: one that has something done, or goes on with what is dictated before it. Others
// only explain: "Lena ist krank. Sag den Unterricht ab und …"
bool IsMissed(Scene& scene, const Span& sentence) {
  if (OwnCommand(scene, sentence.In(scene.utterance.text))) return true;
  const Token& last = scene.utterance.Within(sentence).back();
  const bool is_verb = last.word.ends_with("en") || last.word.ends_with("ern") || last.word.ends_with("eln");
  if (is_verb && !text::IsCapitalized(last.place.In(scene.utterance.text))) return true;  // "Milch kaufen."
  return std::ranges::any_of(scene.intents, [&](const Intent& intent) {
    const std::vector<Span>& places = scene.Places(Said(intent, SlotOf(scene, intent)));
    return !places.empty() && places.front().start < sentence.start;
  });
}

void KeepUncovered(Scene& scene) {
  const std::vector<Span> uncovered = Uncovered(scene);
  if (std::ssize(uncovered) <= CountWordless(scene)) return;
  for (const Span& sentence : uncovered) scene.trace.uncovered.emplace_back(sentence.In(scene.utterance.text));

  Intent& first = scene.intents.front();
  const bool is_capture = scene.intents.size() == 1 && !SlotOf(scene, first).empty();
  const auto commands = [&](const std::string& sentence) { return OwnCommand(scene, sentence); };
  if (is_capture && std::ranges::none_of(scene.trace.uncovered, commands)) {
    if (!Said(first, "body").empty()) return;
    first.spans["body"] = text::Join(scene.trace.uncovered, " ");
    scene.trace.checks.emplace_back("body");
  } else if (scene.actions.empty() &&
             std::ranges::any_of(uncovered, [&](const Span& sentence) { return IsMissed(scene, sentence); })) {
    scene.trace.checks.emplace_back("partly_understood");
    scene.ToInbox("partly understood");
  } else {
    scene.trace.checks.emplace_back("uncovered");
  }
}

}  // namespace

void GuardDictation(Scene& scene) {
  if (scene.intents.empty() && scene.utterance.capture) MakeNamed(scene);
  FillEmpty(scene);
  NameKind(scene);
  if (!scene.intents.empty()) KeepUncovered(scene);
}

}  // namespace kesp::pipeline::verify
