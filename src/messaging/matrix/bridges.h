// How bridges show the people and chats of other networks on a homeserver.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/expression.h"
#include "messaging/config.h"
#include "messaging/matrix/answer.h"

namespace kesp::messaging::matrix {

// What a bridge says of a room.
struct Bridge {
  std::string network;  // empty when messaging has no name for it
  std::string bot;
  bool own_word = false;            // the bot says so itself, and not somebody else of it
  std::optional<std::string> type;  // "dm", "space" or another one
  std::string login;                // the user's own on the network
  std::string name;                 // of the chat
  bool is_old = false;              // in the old form, which counts only where there is no newer one
};

// All operations may run at once from any thread.
class Bridges final {
 public:
  explicit Bridges(const Config& config);

  // None for events that say nothing of a bridge.
  std::optional<Bridge> Read(const Event& event) const;

  // The network that this user stands for somebody of; empty for anybody else.
  std::string_view NetworkOf(std::string_view user) const;

  // The user's own logins, by who stands for them here, and by the spaces that hold their chats.
  using Logins = std::map<std::string, std::string, std::less<>>;
  const Logins& ghosts() const { return ghost_logins_; }
  const Logins& spaces() const { return space_logins_; }

  // Whether somebody of this name serves a bridge. There are others, whom only their rooms name.
  bool IsBot(std::string_view user) const;

 private:
  const std::string receiver_field_;
  std::vector<std::pair<std::string, std::unique_ptr<const Expression>>> ghosts_;  // by network
  std::vector<std::unique_ptr<const Expression>> bots_;
  Logins ghost_logins_;
  Logins space_logins_;
};

// The phone number that a user's id or a chat's name shows, such as "+491701234567"; empty for none.
std::string PhoneOfUser(std::string_view network, std::string_view user);
std::string PhoneOfName(std::string_view network, std::string_view name);

}  // namespace kesp::messaging::matrix
