// The rules by which one application understands people without a model: fixed questions, the recognisers of requests,
// and last the templates of the language.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/ports/fast_path.h"
#include "lang/requests/coder.h"
#include "lang/requests/mail.h"
#include "lang/requests/messages.h"
#include "wire/compiled.h"

namespace kesp::wire {

// What requests can be about in an application.
struct Reach {
  lang::requests::IsProject is_project = {};                // of the coding agent; empty without one
  std::optional<lang::requests::Identities> accounts = {};  // of the chats; none without any
  bool mail = false;
  std::vector<std::string> mailboxes = {};  // how they are called, where there are several

  // Whether the home knows for certain what an order means. Missing without a home.
  std::function<bool(const core::Intent& order)> knows_device = {};

  // Whether a timer of this name runs.
  std::function<bool(std::string_view name)> knows_timer = {};
};

class Rules final : public core::FastPath {
 public:
  explicit Rules(std::shared_ptr<const Compiled> language, Reach reach = {});

  const Compiled& language() const { return *language_; }

  Outcome Match(std::string_view text, const core::ActiveContext& context) const override;

  // What tells how a message is sent, and is no part of it; "emoji" and "identity". Nothing without chats.
  std::map<std::string, std::string> MessageVia(std::string_view text) const;

 private:
  Outcome Command(std::string_view text, const core::ActiveContext& context) const;  // a single one
  std::optional<core::Intent> ByRecogniser(std::string_view text, const Time& reference) const;
  std::optional<core::Intent> ShortOrder(std::string_view text) const;
  std::vector<core::Intent> InBothRooms(std::string_view text, const core::ActiveContext& context) const;
  std::vector<core::Intent> MessagesAndMails(std::string_view text, const Time& reference) const;
  bool KnowsDay(const core::Intent& intent, const Time& reference) const;
  Outcome Message(std::string_view text, const core::ActiveContext& context) const;
  Outcome ByTemplate(std::string_view text, const core::ActiveContext& context) const;
  bool GoesOn(std::string_view text, const core::ActiveContext& context) const;
  bool IsAgent(std::string_view name) const;
  bool IsForCoder(const core::Intent& intent) const;
  void Complete(core::Intent& intent, std::string_view text) const;

  const std::shared_ptr<const Compiled> language_;
  const Reach reach_;
  const std::unique_ptr<const lang::requests::MessageVia> via_;  // null without chats
  const lang::requests::MailRequests mail_;
};

}  // namespace kesp::wire
