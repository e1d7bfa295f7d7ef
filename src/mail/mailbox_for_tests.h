// A mailbox that tests fill, look into, and let fail.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "mail/provider.h"
#include "mail/service.h"

namespace kesp::mail {

// A fixed clock, so that queries which depend on the present give the same result on each run.
inline Time TestTime() { return *ParseRfc3339("2026-12-31T10:00:00Z"); }

// Its methods ignore the account they are given: one list of messages serves them all.
class TestMailbox final : public Provider {
 public:
  Result<Found> Search(const Context& ctx, const std::string&, const Query& query, size_t limit) override {
    // Runs before the context is checked, so a test can cancel the search from here. A search that
    // ends this way is not recorded in `searches`.
    if (on_search) on_search(ctx);
    TRY(ctx.Alive());
    searches.push_back(query);
    Found found;
    for (const Message& message : messages) {
      if (Fits(query, message, TestTime())) found.messages.push_back(message);
    }
    std::ranges::stable_sort(found.messages, std::greater(), &Message::date);
    // Counted before the limit and the deletion. With five fits, a limit of 3 and `gone` among the
    // first three, the caller gets two messages, an estimate of 5 and one gone.
    found.estimate = static_cast<int64_t>(found.messages.size());
    if (found.messages.size() > limit) found.messages.resize(limit);
    found.gone = std::erase_if(found.messages, [this](const Message& message) { return message.id == gone; });
    return found;
  }

  // Returns the messages whatever thread is asked for, in the order in which the test put them, so
  // a test of threads should fill in just one.
  Result<std::vector<Message>> Thread(const Context&, const std::string&, const std::string&) override {
    return messages;
  }

  Result<std::string> Fetch(const Context&, const std::string&, const std::string&,
                            const Attachment& attachment) override {
    fetched.push_back(attachment.name);
    const auto file = files.find(attachment.name);
    // An attachment without a file gives empty content and not an error. The request is recorded
    // either way.
    return file == files.end() ? "" : file->second;
  }

  Result<Sender> SenderOf(const Context&, const std::string&) override {
    ++asked_for_sender;
    // Without a sender the call fails, but it has been counted by then.
    if (!sender) return Failed("unavailable", "the mailbox is away");
    return *sender;
  }

  Result<Sent> Send(const Context& ctx, const std::string&, const std::string&, const std::string& thread) override {
    ++sent;
    // Takes over the whole result, so a test can let sending fail; `sent` counts attempts, not
    // successes.
    if (on_send) return on_send(ctx);
    return Sent{.id = "sent", .thread = thread};
  }

  Result<Sent> Draft(const Context&, const std::string&, const std::string&, const std::string& thread) override {
    ++drafts;
    return Sent{.id = "draft", .thread = thread};
  }

  Result<> MarkRead(const Context&, const std::string&, const std::vector<std::string>& ids) override {
    // Only notes the ids; the messages themselves stay unread.
    read.insert(read.end(), ids.begin(), ids.end());
    return {};
  }

  std::vector<Message> messages;
  std::string gone;                          // the id of one that is deleted while it is searched for
  std::map<std::string, std::string> files;  // attachments by their names
  std::optional<Sender> sender;
  std::function<Result<Sent>(const Context&)> on_send;
  std::function<void(const Context&)> on_search;

  // What was asked of it.
  std::vector<Query> searches;
  std::vector<std::string> read;
  std::vector<std::string> fetched;
  int asked_for_sender = 0;
  int sent = 0;
  int drafts = 0;
};

// What a mail file with these members says.
inline Config TestConfig(std::string_view members) {
  // The members are put behind a first one, so they must begin with a comma: `, "accounts": []`
  // becomes `{"fixture": "none", "accounts": []}`.
  const TempFolder folder;
  const std::string path = folder.Path("mail.json");
  EXPECT_TRUE(file::Replace(path, Format(R"({{"fixture": "none"{}}})", members)));
  return Config::Load(path).value();
}

// A service for this mailbox, with these members in its mail file; with the account "a" where they name none.
class TestMail final {
 public:
  explicit TestMail(std::string_view members = "", std::vector<people::Entity> people = {})
      : directory(people::Directory::New(std::move(people)).value()),
        config_(
            TestConfig(Format("{}{}", members.contains("accounts") ? "" : R"(, "accounts": [{"id": "a"}])", members))) {
  }

  // Each call stands for a start of the program.
  Service Start() {
    // Services started one after the other share the mailbox, the tasks and the path of the state
    // file, so a test can see what outlasts a restart.
    return Service({.config = config_,
                    .provider = mailbox,
                    .people = directory,
                    .tasks = tasks,
                    .state_path = folder_.Path("state.json"),
                    .now = TestTime});
  }

  const std::shared_ptr<TestMailbox> mailbox = std::make_shared<TestMailbox>();
  const people::Directory directory;

 private:
  const Config config_;
  const TempFolder folder_;

 public:
  // Declared last and thus destroyed first, while the folder, the config and the mailbox still
  // exist for work that may use them.
  Tasks tasks;
};

}  // namespace kesp::mail
