// One utterance with its intents, on the way through the checks.
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/action.h"
#include "core/card.h"
#include "core/intent.h"
#include "core/ports/person_resolver.h"
#include "core/ports/time_resolver.h"
#include "pipeline/verify/utterance.h"
#include "pipeline/verify/verify.h"
#include "pipeline/words/lexicon.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline::verify {

using core::Intent;
using words::Said;

class Scene final {
 public:
  using TimePhrase = std::optional<core::TimeResolver::Extraction>;

  Scene(const core::Understanding& understanding, const Background& background, core::Trace& trace);

  Scene(const Scene&) = delete;
  Scene& operator=(const Scene&) = delete;

  // Where these words stand in the utterance, as whole words. A text may stand there more than once: which place is
  // meant, the caller knows.
  const std::vector<Span>& Places(std::string_view words);

  // Finds the clauses, and what is dictated, by the intents as they are now: after a text was cut short.
  void Divide();

  // The clause in which this offset lies: as far as one command or question reaches. A test for a word that belongs to
  // one intent looks here, for other clauses have verbs of their own.
  Span ClauseOf(size_t position) const;
  const std::vector<Span>& clauses() const { return clauses_; }

  // Whether this part of the utterance was dictated, as the model understood it: the title of a to-do, the text of a
  // message. Such words command nothing.
  bool InContent(const Span& part) const;

  // Whether it lies in the text of an intent of this capability, as the intents are now.
  bool InTextOf(std::string_view capability, const Span& part);

  // Whether the intent tells or steers something, and neither changes nor keeps anything.
  bool OnlyAnswers(const Intent& intent) const;

  // Whether a name means one person for certain. Each is looked up once.
  bool IsSure(std::string_view name, core::PersonPurpose purpose);

  // The time phrase of the whole utterance, looked for once. "Guten Morgen" is none.
  const TimePhrase& TimeFor(core::TimeKind kind);

  // Notes a finding for the trace.
  void Note(std::string_view code, std::string_view reason);

  // Doubts an intent: the user is asked about it before it is carried out. One that cannot wait for that, such as a
  // call, goes to the inbox instead, and the answer is no: the caller drops it.
  bool Demote(Intent& intent, std::string_view code, std::string_view reason);

  // Keeps the utterance for the user to look at.
  void ToInbox(std::string reason);

  // Tells why something is not done.
  void Refuse(core::Status status, std::string reason);

  // Whether all is decided: no intent is left, and an action tells what became of them.
  bool ended() const { return intents.empty() && !actions.empty(); }

  const Background background;
  const words::Lexicon& words;
  const Utterance utterance;
  const std::vector<Intent> given;  // as the model understood them

  std::vector<Intent> intents;        // as they are now
  std::vector<Span> corrections;      // where the speaker takes words back, from left to right
  std::vector<core::Action> actions;  // that join the card
  core::Trace& trace;

 private:
  std::map<std::string, std::vector<Span>, std::less<>> places_;
  std::map<std::pair<std::string, core::PersonPurpose>, bool> sure_;
  std::map<core::TimeKind, TimePhrase> times_;
  std::vector<Span> contents_;
  std::vector<Span> clauses_;
};

// Whether a time phrase names a time. "Wenn ich zu Hause bin" is one too, but none that can be kept.
bool IsUnderstood(const core::TimeValue& time);

}  // namespace kesp::pipeline::verify
