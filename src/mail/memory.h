// A mailbox from a file, to try mail out.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "base/time.h"
#include "mail/provider.h"
#include "models/model.h"

namespace kesp::mail {

// Keeps what is done to it for as long as it lives. What is sent is not found by searches.
class Memory final : public Provider {
 public:
  // A mail that it was given.
  struct Handed {
    std::string account;
    std::string thread;
    std::string raw;
    bool draft = false;
  };

  // `newsletter_senders` as Classify takes them.
  static Result<std::shared_ptr<Memory>> Load(const std::string& path,
                                              const std::vector<std::string>& newsletter_senders, Now now = SystemNow);

  // Says what the file has a model say about this mailbox; null when the file has nothing of the kind.
  std::shared_ptr<const models::Model> model() const { return model_; }

  // In the order in which they came.
  std::vector<Handed> Outbox() const;

  // A limit of 0 is none.
  Result<Found> Search(const Context& ctx, const std::string& account, const Query& query, size_t limit) override;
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
  struct Parts;

  Memory(Parts parts, Now now);

  Sent Take(Handed mail);

  const std::map<std::string, Sender> senders_;                             // by account
  const std::map<std::pair<std::string, std::string>, std::string> files_;  // by the ids of message and attachment
  const std::shared_ptr<const models::Model> model_;
  const Now now_;

  mutable std::mutex mutex_;  // guards what follows
  std::vector<Message> messages_;
  std::vector<Handed> outbox_;
};

}  // namespace kesp::mail
