// Mails that the user writes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "base/zone.h"
#include "mail/message.h"

namespace kesp::mail {

struct Outgoing {
  std::string account;
  Address from;
  std::vector<Address> to;
  std::vector<Address> cc;
  std::string subject;
  std::string body;
  std::string signature;
  std::string quote;  // the mail that is answered or forwarded
  std::string in_reply_to;
  std::string references;
  std::string thread;  // that it joins
  std::string kind;    // "new", "reply" or "forward"
};
const json::Table& JsonTable(const Outgoing*);

// Body, signature and quotation, as its recipients read them.
std::string TextOf(const Outgoing& mail);

// The whole message as mail servers take it.
std::string Write(const Outgoing& mail, const Time& now);

std::string ReplySubject(std::string_view subject);
std::string ForwardSubject(std::string_view subject, std::string_view language);

// The message ids that an answer to this mail names.
std::string ReferencesOf(const Message& message);

// The mail below an answer to it, or below a forward.
std::string Quoted(std::string_view kind, std::string_view language, const Zone& zone, const Message& message);

}  // namespace kesp::mail
