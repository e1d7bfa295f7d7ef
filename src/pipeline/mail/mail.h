// "Hab ich neue Mails?", "Lies die zweite vor", "Antworte ihr: passt gut", "Wann kommt das Paket?"
#pragma once

#include <chrono>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/keyed_mutex.h"
#include "mail/ask.h"
#include "mail/service.h"
#include "pipeline/mail/senders.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Everybody of the household hears and writes this mail, but nobody whom it does not know, and no public room.
class Mail final : public Domain {
 public:
  Mail(const Road& road, const mail::Service& mail) : road_(road), mail_(mail), senders_(road, mail) {}

  std::vector<std::string_view> Capabilities() const override;
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  std::optional<core::Intent> PutRight(const Command& waiting, std::string_view said) const override;
  bool ReadsBack(const Command& message) const override;
  void Finished(const Context& ctx, const core::Card& card, core::Session& session) const override;

 private:
  static constexpr Duration kPatience = std::chrono::seconds(8);  // with a mailbox that hangs; the answer comes later

  // What a message really is, when it is to go by mail or answers a mail; nothing for all others.
  std::optional<core::Intent> AsMail(const Command& message) const;

  // Each in a file of its own. `command` has its account in the parameter "account".
  Reply Read(Command command) const;    // reading.cpp: query.mail
  Reply Search(Command command) const;  // searching.cpp: mail.search
  Reply Brief(Command command) const;   // briefing.cpp: the scope "briefing" of query.mail
  Reply Write(Command command) const;   // writing.cpp: mail.compose, mail.reply and mail.forward
  Reply Send(Command command) const;    // writing.cpp: the same after a yes
  Reply Answer(Command command) const;  // questions.cpp: mail.ask
  Reply Deepen(Command command) const;  // questions.cpp: the same after a yes to a deeper search

  std::variant<mail::Plan, Reply> PlanOf(Command& command) const;
  Reply AskMailbox(Command command, mail::Question question) const;

  std::variant<mail::Message, Reply> Original(Command& command) const;       // that is answered or forwarded
  Result<std::optional<mail::Item>> LastFrom(const Command& command) const;  // whoever is named
  Reply Dictate(Command command) const;
  Reply Deliver(Command command, const mail::Outgoing& mail) const;

  Reply ReadWhole(Command command, const mail::Item& item) const;
  Reply List(Command command) const;

  const Road& road_;
  const mail::Service& mail_;
  const Senders senders_;
  mutable KeyedMutex marking_;  // by account, while its mails are marked as heard
};

}  // namespace kesp::pipeline
