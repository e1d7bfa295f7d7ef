// Where mails come from, and who takes them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "capability/target.h"
#include "mail/message.h"
#include "mail/query.h"

namespace kesp::mail {

// A failure of mail, with a capability::Failure. Its kind is "auth", "bad_request", "credit", "forbidden",
// "no_account", "not_configured", "not_found", "rate_limited", "timeout" or "unavailable".
Error Failed(std::string_view kind, std::string_view message, bool final = false, int status = 0);

// How a model's failure is told of: as "credit", "rate_limited", "timeout" or "unavailable".
Error ModelFailed(const Error& error);

struct Found {
  std::vector<Message> messages;  // newest first
  int64_t estimate = 0;           // how many fit in all
  size_t gone = 0;                // that were found, too, but had gone when they were fetched
};

// Who an account is when it writes.
struct Sender {
  std::string email;
  std::string name;
  std::string signature_html;
};
const json::Table& JsonTable(const Sender*);

// A mail that has left, or waits as a draft.
struct Sent {
  std::string id;
  std::string thread;
  bool draft = false;
};
const json::Table& JsonTable(const Sent*);

// One mailbox for each account of the mail file, by its id. All operations may be called from many requests at once.
class Provider {
 public:
  virtual ~Provider() = default;

  // At most `limit` messages; those that have gone meanwhile are left out.
  virtual Result<Found> Search(const Context& ctx, const std::string& account, const Query& query, size_t limit) = 0;

  // What several searches find, each message once; at most `limit` of each search. A mailbox far away answers them side
  // by side.
  virtual Result<std::vector<Message>> SearchAll(const Context& ctx, const std::string& account,
                                                 const std::vector<Query>& queries, size_t limit);

  // Oldest first, without drafts. A thread that is not there is "not_found".
  virtual Result<std::vector<Message>> Thread(const Context& ctx, const std::string& account,
                                              const std::string& thread) = 0;

  // The attachment's bytes.
  virtual Result<std::string> Fetch(const Context& ctx, const std::string& account, const std::string& message,
                                    const Attachment& attachment) = 0;

  virtual Result<Sender> SenderOf(const Context& ctx, const std::string& account) = 0;

  // `raw` is the whole message as mail servers take it. It joins the thread, when there is one.
  virtual Result<Sent> Send(const Context& ctx, const std::string& account, const std::string& raw,
                            const std::string& thread) = 0;
  virtual Result<Sent> Draft(const Context& ctx, const std::string& account, const std::string& raw,
                             const std::string& thread) = 0;

  virtual Result<> MarkRead(const Context& ctx, const std::string& account,
                            const std::vector<std::string>& messages) = 0;
};

}  // namespace kesp::mail
