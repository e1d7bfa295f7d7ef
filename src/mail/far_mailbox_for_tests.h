// A mailbox far away, for benchmarks.
#pragma once

#include <chrono>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "mail/gmail/gmail.h"
#include "mail/gmail_for_tests.h"
#include "mail/service.h"
#include "models/model.h"

namespace kesp::mail {

// Finds the price wherever a mail tells it, and takes no time.
class QuickModel final : public models::Model {
 public:
  // Looks only at the last message of the prompt. Answer, source and evidence are the same in both
  // cases; only "found" tells whether the price was there. In the format string the doubled braces
  // stand for single ones, and the lone pair takes the flag.
  Result<models::Said> Ask(const Context&, const models::Prompt& prompt) const override {
    constexpr std::string_view kReply =
        R"({{"found": {}, "answer": "1.250 Euro.", "sources": ["price"], "evidence": ["kostet 1.250 Euro"]}})";
    // These words must stay the same as in the mail "price" that the constructor adds, and "price"
    // in the reply is that mail's id.
    const bool found = prompt.messages.back().text.contains("kostet 1.250 Euro");
    return models::Said{.text = Format(kReply, found)};
  }
};

// A mailbox at which each answer takes 50 ms. The price stands in a mail of this age; others speak of the boat, too.
// All are from Lena.
class FarMailbox final {
 public:
  // The account id "a" stands both in the written configuration and in the accounts of Gmail; the
  // two must agree for requests to find their mailbox.
  explicit FarMailbox(int days_of_price) {
    constexpr int kMails = 60;
    std::string news = "Neues vom Boot und aus dem Hafen. ";
    while (news.size() < 5'000) news += "Am Samstag um 10:30 Uhr streichen wir den Steg, bringt bitte Pinsel mit. ";
    // One mail every six days, from "news-0" on the day itself to "news-59", 354 days before. Each
    // has at least 5,000 bytes, so reading many of them costs something.
    for (int day = 0; day < kMails; ++day) Add(Format("news-{}", day), day * 6, news);
    Add("price", days_of_price, "Das Boot kostet 1.250 Euro, der Motor ist dabei.");

    const std::string path = folder_.Path("mail.json");
    if (!file::Replace(path, R"({"accounts": [{"id": "a"}], "fixture": "none", "deliver": "send"})")) std::abort();
    const std::shared_ptr<const models::Role> role(
        new models::Role({.name = "mail", .models = {std::make_shared<QuickModel>()}}));
    service_ = std::make_unique<Service>(
        Service::Options{.config = Config::Load(path).value(),
                         .provider = std::make_shared<Gmail>(Gmail::Options{.accounts = {{"a", gmail_.account()}}}),
                         .people = people_,
                         .tasks = tasks_,
                         .model = role,
                         .now = TheDay});
  }

  const Service& service() const { return *service_; }

  // From now on each answer takes its time.
  void Delay() const {
    constexpr int kMostRequests = 300;
    for (int i = 0; i < kMostRequests; ++i) gmail_.service().Fail("", {.wait = std::chrono::milliseconds(50)});
  }

  long Requests() const { return gmail_.service().Count(); }

  // A fixed day, used for the dates of the mails and as the service's clock, so a mail's age is
  // the same in each run.
  static Time TheDay() { return ParseRfc3339("2026-12-31T10:00:00Z").value(); }

 private:
  // Each mail is a thread of its own, since both ids are equal. Mails younger than 30 days are
  // unread in the inbox: "news-4" with 24 days is, "news-5" with 30 is not.
  void Add(const std::string& id, int days, const std::string& text) {
    json::Object payload = TestGmail::Part("text/plain", text);
    payload.Set("headers", json::Array{json::Object{{"name", "From"}, {"value", "Lena Hafen <lena@hafen.example>"}},
                                       json::Object{{"name", "Content-Type"}, {"value", "text/plain"}}});
    // Gmail gives dates in milliseconds since 1970, as text: six days before TheDay is
    // "1798192800000".
    const int64_t date = (TheDay() - std::chrono::days(days)).seconds() * 1000;
    gmail_.Add({{"id", id},
                {"threadId", id},
                {"internalDate", std::to_string(date)},
                {"labelIds", days < 30 ? json::Array{"INBOX", "UNREAD"} : json::Array()},
                {"snippet", text},
                {"payload", payload}});
  }

  // Mutable, so that the const Delay can still change how the mailbox answers.
  mutable TestGmail gmail_;
  const TempFolder folder_;
  const people::Directory people_ = people::Directory::New({}).value();
  Tasks tasks_;
  // Declared last and so destroyed first, while the mailbox, people and tasks it was built from
  // still exist.
  std::unique_ptr<const Service> service_;
};

}  // namespace kesp::mail
