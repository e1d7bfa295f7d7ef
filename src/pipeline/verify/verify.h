// Holds what a language model understood against the words that were said, and repairs, drops or doubts it. What rules
// understood needs none of this.
//
// The road asks twice:
//
//   Verified content = GuardContent(understanding, background, trace);
//   …                                                        // is anything delegated to an agent that nobody named?
//   Verified captures = CaptureChecks(content.understanding, background, trace);
#pragma once

#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "capability/capability.h"
#include "core/action.h"
#include "core/card.h"
#include "core/intent.h"
#include "core/ports/person_resolver.h"
#include "core/ports/time_resolver.h"
#include "core/request.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::verify {

// What the road knows beside the understanding. All of it outlives the call.
struct Background {
  const core::Request& request;
  const words::Lexicon& words;  // of the request's language, as the times are
  const core::TimeResolver& times;
  const core::PersonResolver& people;
  const capability::Catalog& catalog;        // with the user's own kinds of capture
  std::span<const std::string> recent = {};  // ids of the people spoken of lately
  std::span<const std::string> lists = {};   // their names
  std::span<const std::string> agents = {};  // the words by which outside agents are called
  bool may_continue = false;                 // whether the utterance can belong to the conversation so far

  // The parts of a message request that are no part of the message, "emoji" and "identity". Missing where no chats are
  // set up.
  std::function<std::map<std::string, std::string>(std::string_view text)> message_via = {};
};

struct Verified {
  core::Understanding understanding;
  std::vector<core::Action> actions;  // that join the card: what goes to the inbox, or why nothing is done
};

// What was said, asked for and meant. Its findings join the checks of the trace, each a code, a colon and the reason.
Verified GuardContent(const core::Understanding& understanding, const Background& background, core::Trace& trace);

// What is left to do, as a whole: captures of half a sentence, or of the same words twice.
Verified CaptureChecks(const core::Understanding& understanding, const Background& background, core::Trace& trace);

}  // namespace kesp::pipeline::verify
