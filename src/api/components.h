// What the API works with. Start-up fills it, and all of it outlives the API.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/tasks.h"
#include "base/time.h"
#include "capture/journal/journal.h"
#include "capture/linear/target.h"
#include "capture/push/push.h"
#include "core/card.h"
#include "core/ports/task_register.h"
#include "pipeline/road/pipeline.h"
#include "store/cards.h"
#include "store/retry.h"
#include "voice/phrase_cache.h"
#include "voice/recognizer.h"
#include "voice/synthesizer.h"

namespace kesp::clock {
class Clock;
}

namespace kesp::api {

class LateAnswers;

// Behind the first three, what is null or empty is not there: its routes say so.
struct Components {
  const pipeline::Pipeline& pipeline;
  store::Cards& cards;
  Tasks& tasks;  // for work that outlives its request

  // What devices read.
  LateAnswers* late = nullptr;
  capture::Journal* journal = nullptr;
  capture::Journal* feedback = nullptr;             // what people said about kesp: shown with the journal's entries
  const core::TaskRegister* agent_tasks = nullptr;  // null also where there are no agents
  capture::linear::Target* linear = nullptr;        // takes entries of the journal
  clock::Clock* clock = nullptr;

  // Speech.
  const voice::Recognizer* recognizer = nullptr;
  std::function<std::vector<std::string>()> hints = {};  // names and words that recognisers may hear
  const voice::Synthesizer* synthesizer = nullptr;
  voice::PhraseCache* phrases = nullptr;
  std::string recordings = {};         // the folder in which they are kept
  store::RetryQueue* retry = nullptr;  // takes recordings that could not be transcribed

  const capture::Push* phone = nullptr;  // told what became of notes that an app uploaded

  // Announces a text by phone; a key is rung once. Yes when it was only played.
  std::function<Result<bool>(const Context&, std::string_view key, std::string_view text, std::string_view language)>
      ring = {};

  // For the health report.
  std::map<std::string, std::string> targets = {};                 // the names of those that serve, by capability
  std::map<std::string, std::vector<std::string>> providers = {};  // the services behind each role
  std::function<json::Object()> roles = {};                        // whether they answer, each with "status" and "kind"
  std::function<json::Object()> connections = {};                  // of other kinds

  bool test = false;                     // this is the test instance,
  std::function<Result<>()> reset = {};  // which can begin anew

  Now now = SystemNow;
};

}  // namespace kesp::api
