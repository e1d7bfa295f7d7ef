// What becomes of an utterance that holds no command: it is answered, offered to an agent, or kept.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/queue.h"
#include "core/card.h"
#include "core/intent.h"
#include "pipeline/road/answers.h"
#include "pipeline/road/domain.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline {

// Answers one request, on its thread. Of the models that answer or plan it asks one, and once.
class Answerer final {
 public:
  // `ctx` holds the request and its session. It outlives this object, as the card does, which has a trace by the time
  // of the first Check or Answer.
  Answerer(const Road& road, const Context& ctx, core::Card& card);

  // Asks the model already, while another one still looks for commands. It is let go at the end of this object.
  void Begin();

  // Drops what a model took for commands and the words of a question do not back.
  void Check(core::Understanding& understanding) const;

  // What becomes of an utterance in which nobody found a command; never nothing. The reply that a model gave with its
  // understanding is spoken where it will do.
  std::vector<Reply> Answer(const core::Understanding& understanding);

  // The same when nobody could look for one, for this reason: then only what can be no command is answered.
  std::vector<Reply> Answer(const Error& error);

 private:
  // A call of the model that runs beside the request.
  struct Early {
    struct Outcome {
      Result<core::Answer> answer;
    };

    explicit Early(const Context& ctx) : call(ctx) {}

    Cancellation call;
    Queue<Outcome> outcome{1};
    Monotonic::time_point end;
  };

  std::vector<Reply> Mixed();
  std::vector<Reply> Unanswered(const Error& error, std::string failure = "") const;
  std::string OfItself() const;
  std::string QuickReply(const core::Understanding& understanding) const;
  Result<std::vector<Reply>> FromModel();
  Result<core::Answer> Ask();
  Result<std::vector<Reply>> Follow(const core::Answer& answer);

  const Road& road_;
  const Parts& parts_;
  const Context& ctx_;
  const core::Request& request_;
  const words::Lexicon& words_;
  const bool says_nothing_;  // that could be kept or handed on: it greets
  const words::SentenceClass sentence_;
  const bool is_question_;                           // a clear one
  const bool is_planned_;                            // by a model that may use capabilities for its answer
  const int first_;                                  // place of the first answer in the card, behind what is kept
  const Model& model_;                               // missing where nobody answers
  const std::map<std::string, std::string> routes_;  // of a plan
  core::Card& card_;
  std::optional<Early> early_;
};

}  // namespace kesp::pipeline
