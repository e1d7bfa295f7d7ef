/*
 * Holds what the checks share about one utterance: its words, the intents as they change, the
 * clauses, and what is to happen besides the intents. The constructor divides the utterance into
 * clauses with the help of the intents' places. Places, people and times are looked up on first
 * use and kept, so that checks can ask repeatedly. Doubts and refusals pass through Demote,
 * ToInbox and Refuse, which write to the trace or to the actions.
 */
#include "pipeline/verify/scene.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/clauses.h"
#include "pipeline/words/doubt.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

// Only places from these slots count for InContent. A person or a time is not content.
constexpr std::string_view kContentSlots[] = {"title", "content", "text", "body", "expression", "event", "topic"};

// What is doubted here is not asked about.
bool GoesToInbox(std::string_view capability) {
  constexpr std::string_view kAtOnce[] = {"call.start", "light.set", "scene.activate"};
  // The dot at the end keeps a prefix from matching a longer first word.
  constexpr std::string_view kDomains[] = {"clock.", "device.", "system."};
  return Contains(kAtOnce, capability) ||
         std::ranges::any_of(kDomains, [&](std::string_view domain) { return capability.starts_with(domain); });
}

bool Hold(const std::vector<Span>& places, const Span& part) {
  return std::ranges::any_of(places, [&](const Span& place) { return place.Holds(part); });
}

}  // namespace

// The utterance is built from words and the intents from given, so these members have to be
// declared in that order.
Scene::Scene(const core::Understanding& understanding, const Background& background, core::Trace& trace)
    : background(background),
      words(background.words),
      utterance(background.request.text, words),
      given(understanding.intents),
      intents(given),
      trace(trace) {
  Divide();
}

void Scene::Divide() {
  // What follows "Frag Anna," is no question of its own.
  constexpr std::string_view kTexts[] = {"content", "question", "text"};
  std::vector<Span> together;
  // Starts afresh, so that dividing again after the intents have changed leaves no old places
  // behind.
  contents_.clear();
  for (const Intent& intent : intents) {
    for (const auto& [slot, said] : intent.spans) {
      // A copy, since its start may be moved below. contents_ gets the exact place, only the list
      // for the clauses the widened one.
      for (Span place : Places(said)) {
        if (Contains(kContentSlots, slot)) contents_.push_back(place);
        const std::span<const Token> before = utterance.Within({0, place.start});
        // Reaches back to the end of the token before, so that the mark between them lies inside.
        // In "Frag Anna, was sie braucht" the place grows from "was" back over the comma.
        if (Contains(kTexts, slot) && !before.empty()) place.start = before.back().place.end;
        together.push_back(place);
      }
    }
  }
  clauses_ = Clauses(utterance, together, words);
}

// Callers hold on to the returned reference while further places are looked up, so the cache must
// not move its entries when it grows.
const std::vector<Span>& Scene::Places(std::string_view words) {
  const auto known = places_.find(words);
  if (known != places_.end()) return known->second;
  return places_.emplace(words, words::Places(utterance.text, words)).first->second;
}

// Needs the clauses sorted by start. With clauses at 0 and 20, position 12 gives the first and 20
// the second. A position before the first clause gives an empty span, and one in a gap the clause
// before it.
Span Scene::ClauseOf(size_t position) const {
  const auto next = std::ranges::upper_bound(clauses_, position, {}, &Span::start);
  return next == clauses_.begin() ? Span{} : *std::prev(next);
}

bool Scene::InContent(const Span& part) const { return Hold(contents_, part); }

bool Scene::InTextOf(std::string_view capability, const Span& part) {
  return std::ranges::any_of(intents, [&](const Intent& intent) {
    return intent.capability == capability &&
           (Hold(Places(Said(intent, "text")), part) || Hold(Places(Said(intent, "content")), part));
  });
}

bool Scene::OnlyAnswers(const Intent& intent) const {
  constexpr std::string_view kReplies[] = {"chat.reply", "feedback"};
  constexpr std::string_view kRisks[] = {capability::risk::kRead, capability::risk::kSystem};
  const auto known = background.catalog.find(intent.capability);
  // A capability that is not in the catalog and is no reply does not count as a mere answer.
  return Contains(kReplies, intent.capability) ||
         (known != background.catalog.end() && Contains(kRisks, known->second.risk));
}

bool Scene::IsSure(std::string_view name, core::PersonPurpose purpose) {
  if (text::Trim(name).empty()) return false;
  // Name and purpose form the key together, because the same name can be sure for one purpose and
  // not for another.
  const auto [known, is_new] = sure_.try_emplace({std::string(name), purpose});
  if (is_new) {
    known->second = background.people.Resolve(name, purpose, background.request.speaker, background.recent).certainty ==
                    core::certainty::kSure;
  }
  return known->second;
}

const Scene::TimePhrase& Scene::TimeFor(core::TimeKind kind) {
  const auto [known, is_new] = times_.try_emplace(kind);
  // Reads times only from the first word of the command on. Without a command the phrase keeps its
  // default value, which is remembered too.
  if (is_new && !utterance.command().empty()) {
    known->second = background.times.Extract(utterance.text.substr(utterance.command().front().place.start),
                                             background.request.recorded_at, kind);
  }
  return known->second;
}

void Scene::Note(std::string_view code, std::string_view reason) {
  trace.checks.push_back(Format("{}:{}", code, reason));
}

// True means that the intent carries the mark, at most once for each code. False means that the
// utterance went to the inbox instead. The intent is not removed from the list here, so that is
// left to the caller.
bool Scene::Demote(Intent& intent, std::string_view code, std::string_view reason) {
  Note(code, "unsure " + intent.capability);
  if (GoesToInbox(intent.capability)) {
    ToInbox(Format("{}: {}", code, reason));
    return false;
  }
  std::string mark = Format("{}{}", words::kUnsure, code);
  if (!intent.Has(mark)) intent.features.push_back(std::move(mark));
  return true;
}

// Takes the whole utterance, not just the words of the doubted intent.
void Scene::ToInbox(std::string reason) {
  actions.push_back({.capability = "inbox",
                     .params = {{"text", utterance.text}},
                     .status = core::status::kInbox,
                     .reason = std::move(reason)});
}

void Scene::Refuse(core::Status status, std::string reason) {
  actions.push_back({.capability = "none", .status = std::move(status), .reason = std::move(reason)});
}

// A lower rank is more certain, so every certainty ranked before "not understood" passes.
bool IsUnderstood(const core::TimeValue& time) {
  return core::Rank(time.certainty) < core::Rank(core::certainty::kNotUnderstood);
}

}  // namespace kesp::pipeline::verify
