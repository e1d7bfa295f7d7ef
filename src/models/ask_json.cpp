/*
 * Turns a question for JSON into the prompt that AskJson hands to a role, the system text before
 * the user's.
 */
#include "models/ask_json.h"

namespace kesp::models {

Prompt PromptOf(const JsonQuestion& question) {
  // Comes on top of the answer's own limit: 500 tokens for the answer make 2500 in the prompt.
  constexpr int64_t kForThoughts = 2000;
  return {.purpose = "json",
          .messages = {{"system", question.system}, {"user", question.user}},
          .form = Form{question.name, question.schema},
          .files = question.files,
          .temperature = 0.2,
          .tokens = question.tokens + kForThoughts};
}

}  // namespace kesp::models
