// A mailbox from a file, and a model that says about it what it is told to.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "mail/mailbox_for_tests.h"
#include "mail/memory.h"
#include "mail/service.h"
#include "models/model.h"

namespace kesp::mail {

// Says its lines one after the other, and no more after the last.
class Lines final : public models::Model {
 public:
  Result<models::Said> Ask(const Context&, const models::Prompt& prompt) const override {
    const std::lock_guard lock(mutex_);
    asked.push_back(prompt);
    if (asked.size() > said.size()) return Error("no line left", capability::Failure("server"));
    return models::Said{.text = said[asked.size() - 1]};
  }

  std::vector<std::string> said;
  mutable std::vector<models::Prompt> asked;

 private:
  mutable std::mutex mutex_;
};

class MailWithModel final {
 public:
  // `messages` are those of the mailbox file, `members` further ones of the mail file.
  explicit MailWithModel(const std::string& messages, const std::string& members = "",
                         std::vector<people::Entity> people = {})
      : people_(people::Directory::New(std::move(people)).value()) {
    const std::string box = folder_.Path("box.json");
    EXPECT_TRUE(file::Replace(box, R"({"messages": [)" + messages + "]}"));
    const std::string account =
        R"(, "accounts": [{"id": "a", "address": "max@home.example", "from_name": "Max", "signature": "none"}])";
    const std::shared_ptr<const models::Role> role(
        new models::Role({.name = "mail", .models = {model}, .pace = {.limit = std::chrono::seconds(5)}}));
    service = std::make_unique<Service>(Service::Options{.config = TestConfig(account + members),
                                                         .provider = Memory::Load(box, {}, TestTime).value(),
                                                         .people = people_,
                                                         .tasks = tasks_,
                                                         .model = role,
                                                         .zone = Zone(),
                                                         .now = TestTime});
  }

  const std::shared_ptr<Lines> model = std::make_shared<Lines>();
  std::unique_ptr<const Service> service;

  // What the model was given the last time.
  std::string Task() const { return model->asked.empty() ? "" : model->asked.back().messages.back().text; }

 private:
  const TempFolder folder_;
  const people::Directory people_;
  Tasks tasks_;
};

}  // namespace kesp::mail
