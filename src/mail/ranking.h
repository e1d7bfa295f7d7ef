// Which of the mails that a search found may answer its question.
#pragma once

#include <string>
#include <vector>

#include "base/time.h"
#include "mail/message.h"
#include "mail/plan.h"

namespace kesp::mail {

struct Candidate {
  std::string thread;
  int score = 0;          // of its best message
  bool relevant = false;  // it has the right sender, or a word of the question
};

// The threads of these messages, the best first.
std::vector<Candidate> Rank(const Plan& plan, const std::vector<Message>& messages, const Time& now);

}  // namespace kesp::mail
