// Who and what is meant when people speak of chat messages.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "messaging/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Meant final {
 public:
  // All of them outlive this object.
  Meant(const Road& road, const messaging::Config& config, const messaging::Book& book, const Command& command);

  // Somebody of the directory, or somebody or a group that only chats know. An id of one of them will do as a name. A
  // pronoun that means nobody else means whoever wrote last of what was read out.
  core::PersonValue Person(std::string_view name) const;

  // Whoever wrote a message that was read out; the group where nobody knows.
  core::PersonValue Sender(const core::MessageRef& message) const;

  // The messages that were read out lately, the last one last.
  std::span<const core::MessageRef> Heard() const { return heard_; }

  // The one at the place that was said, in the list that was read out: "die zweite", "die nächste".
  std::optional<core::MessageRef> HeardAt(std::string_view place) const;

  // The newest one where all stand in one chat or come from one person; of several chats a private one. Without its
  // chat where two people of one name wrote: then the route asks.
  std::optional<core::MessageRef> LastHeard() const;
  std::optional<core::MessageRef> LastHeardFrom(std::string_view person) const;

  // Likewise of somebody whom only a group knows, and who was heard by this name.
  std::optional<core::MessageRef> LastHeardAs(std::string_view name) const;

 private:
  std::vector<messaging::Contact> Contacts(std::string_view name) const;
  core::PersonValue ById(std::string_view id, std::string_view name) const;
  core::MessageRef WithoutDoubt(core::MessageRef message) const;
  std::optional<core::MessageRef> Newest(const std::function<bool(const core::MessageRef&)>& is_meant) const;

  const Road& road_;
  const messaging::Config& config_;
  const messaging::Book& book_;
  const Command& command_;
  std::span<const core::MessageRef> heard_;
  std::span<const core::MessageRef> listed_;  // holds them
};

// Whether mails were heard since the last chat messages: "Read the second one" means them, then.
bool IsMailLast(const core::Session& session);

// Whether only chats know whoever has this id.
bool IsContact(std::string_view id);

// Whether a group was named as one: "die Familiengruppe".
bool IsGroup(std::string_view name);

// Whether somebody was found without a question.
bool IsFound(const core::PersonValue& person);

// Asks who is meant. What was found of them are the choices.
Reply AskWho(Command command, const core::PersonValue& person);

// What people say for a chat or an account: "per Signal", "von meinem Büro". Nothing when nobody knows it.
std::optional<messaging::Default> WayIn(const messaging::Config& config, const Command& command);
Reply RefuseWay(Command command);
void ForgetWay(core::Intent& message);  // that was asked for

// The message with the way that an answer asks for instead: "Lieber per Signal". Nothing for any other answer.
std::optional<core::Intent> Rerouted(const messaging::Config& config, core::Intent message, std::string_view answer);

}  // namespace kesp::pipeline
