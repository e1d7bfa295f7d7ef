// Whether something may be done.
#pragma once

#include <string>
#include <vector>

#include "core/grades.h"
#include "core/intent.h"
#include "core/ports/person_resolver.h"
#include "core/request.h"

namespace kesp::capability {
struct Capability;
}

namespace kesp::core {

struct DecideInput {
  Request request;
  const capability::Capability* capability = nullptr;  // null for one that the catalogue lacks
  Intent intent;
  Certainty certainty;                     // after everything was resolved
  std::vector<std::string> missing;        // slots
  const PersonValue* recipient = nullptr;  // of a message; null for none
  std::string text;                        // of a message
};

enum class Verdict {
  kReject,
  kExecute,
  kExecuteMarked,  // carry it out, marked as resting on an assumption
  kDraft,          // prepare it and ask for a yes
  kAsk,            // ask the decision's question first
  kInbox,
};

struct Decision {
  Verdict verdict = Verdict::kReject;
  MessageLevel level;
  std::vector<std::string> rules;  // codes of the rules that decided
  std::string reason;
  std::string question;
};

class Decider {
 public:
  virtual ~Decider() = default;

  // Has no side effects; may be called from many requests at once.
  virtual Decision Decide(const DecideInput& input) const = 0;
};

}  // namespace kesp::core
