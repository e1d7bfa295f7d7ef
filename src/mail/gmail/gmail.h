// Mailboxes at Gmail.
#pragma once

#include <chrono>
#include <map>
#include <string>
#include <vector>

#include "base/zone.h"
#include "google/account.h"
#include "google/api.h"
#include "mail/provider.h"

namespace kesp::mail {

class Gmail final : public Provider {
 public:
  struct Options {
    std::map<std::string, google::Account> accounts;   // by their ids of the mail file
    std::vector<std::string> newsletter_senders = {};  // as Classify takes them
    Zone zone = Zone::Local();                         // in which the times of mails are given
    Duration limit = std::chrono::seconds(6);          // of each attempt of a request
  };

  explicit Gmail(Options options);

  Result<Found> Search(const Context& ctx, const std::string& account, const Query& query, size_t limit) override;
  Result<std::vector<Message>> SearchAll(const Context& ctx, const std::string& account,
                                         const std::vector<Query>& queries, size_t limit) override;
  Result<std::vector<Message>> Thread(const Context& ctx, const std::string& account,
                                      const std::string& thread) override;
  Result<std::string> Fetch(const Context& ctx, const std::string& account, const std::string& message,
                            const Attachment& attachment) override;
  Result<Sender> SenderOf(const Context& ctx, const std::string& account) override;
  Result<Sent> Send(const Context& ctx, const std::string& account, const std::string& raw,
                    const std::string& thread) override;
  Result<Sent> Draft(const Context& ctx, const std::string& account, const std::string& raw,
                     const std::string& thread) override;
  Result<> MarkRead(const Context& ctx, const std::string& account, const std::vector<std::string>& messages) override;

 private:
  // The ids of what the query finds, and an estimate.
  Result<json::Value> List(const Context& ctx, const std::string& account, const Query& query, size_t limit) const;

  // The messages of these ids that are still there.
  Result<std::vector<Message>> FetchEach(const Context& ctx, const std::string& account,
                                         const std::vector<std::string>& ids) const;

  Result<json::Value> Ask(const Context& ctx, const std::string& account, const google::Api::Call& call) const;
  Result<json::Value> Hand(const Context& ctx, const std::string& account, const google::Api::Call& call) const;
  Message Read(const std::string& account, const json::Value& message) const;

  const std::vector<std::string> newsletter_senders_;
  const Zone zone_;
  std::map<std::string, google::Api> apis_;  // by the accounts' ids
};

}  // namespace kesp::mail
