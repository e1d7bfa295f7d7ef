// Mails in proper words, out of what the user dictated.
#pragma once

#include <string>
#include <vector>

#include "base/context.h"
#include "mail/message.h"
#include "mail/outgoing.h"
#include "mail/service.h"

namespace kesp::mail {

struct Dictation {
  std::string account;
  std::string kind = "new";  // or "reply" or "forward"
  std::vector<Address> to;
  std::string said;  // as dictated, for the model
  std::string text;  // in direct speech, for when there is no model
  std::string subject = {};
  std::string language;
  const Message* original = nullptr;  // that is answered or forwarded
};

struct Composed {
  Outgoing mail;
  bool by_model = false;
  std::string language;
  std::vector<std::string> rules;  // what was checked, or why there are only the dictated words
};

// Fails only when the account's address is not known.
Result<Composed> Compose(const Context& ctx, const Service& service, const Dictation& dictation);

// The same without a model.
Result<Composed> AsDictated(const Context& ctx, const Service& service, const Dictation& dictation);

}  // namespace kesp::mail
