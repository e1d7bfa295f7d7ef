// The rooms of one account, as far as the homeserver has told of them, and which of them are chats.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/time.h"
#include "messaging/config.h"
#include "messaging/matrix/answer.h"
#include "messaging/matrix/bridges.h"
#include "messaging/matrix/e2ee/audience.h"
#include "messaging/matrix/timeline.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix {

// One thread at a time. Nothing here talks to anybody.
class Rooms final {
 public:
  // The account and the bridges outlive it. With a device, encrypted messages can be read and written.
  Rooms(const messaging::Account& account, const Bridges& bridges, bool has_device);

  // Takes the news in; encrypted events have been opened by then, where that can be done. `now` is when the answer
  // came.
  void Apply(const Answer& answer, const Time& now);

  // Where the account sees only a part: these rooms, and no others from now on. `bots` are known to serve bridges.
  void Keep(std::set<std::string> rooms, const std::set<std::string>& bots);

  // The encrypted events that wait for the key of one of these sessions, each with its room.
  std::vector<std::pair<std::string, Event>> Waiting(const std::vector<std::string>& sessions) const;

  // Puts one of them in its place, opened.
  void Resolve(const std::string& room, const Event& event);

  // Whether somebody is in one of the rooms, or invited to it.
  bool HasMember(std::string_view user) const;

  // Every chat, by its room.
  std::vector<Chat> Chats() const;

  // The chat in this room; null when there is none that the account sees. What follows is for chats alone.
  const Chat* Find(std::string_view room) const;

  // Oldest first.
  std::vector<Message> Messages(std::string_view room) const;

  // Whether only the room's history can tell what was written there. It is asked for once.
  bool WantsHistory(std::string_view room) const;
  void TakeHistory(std::string_view room, const std::vector<Event>& newest_first, const Time& now);

  e2ee::Audience AudienceOf(std::string_view room) const;

  // How the attachment of a message is encrypted; null when it is not.
  json::Value KeysOf(std::string_view room, std::string_view message) const;

  // The homeserver knows that the chat is read up to this message.
  void MarkRead(std::string_view room, const std::string& message);

 private:
  struct Member {
    std::string name;
    bool is_in = false;  // or invited; the others have left
  };

  struct Room {
    std::string name;
    std::string alias;
    std::string type;       // "m.space" for a space
    std::string successor;  // the room that takes its place
    std::map<std::string, Member, std::less<>> members;
    std::set<std::string, std::less<>> children;
    std::set<std::string, std::less<>> parents;
    std::optional<Bridge> bridge;
    bool encrypted = false;
    Timeline timeline;

    std::optional<Chat> chat;   // what all this makes; none when it is no chat
    bool is_described = false;  // `chat` is up to date
  };

  using People = std::vector<std::string_view>;  // their ids

  const Room* Get(std::string_view id) const;
  Room* Enter(const std::string& id);
  void AddBot(const std::string& user);
  void Learn(Room& room, const Event& event);
  void LearnChild(Room& space, const std::string& id, bool is_in);
  void Follow(Room& room, const RoomNews& news, const Time& now);

  void DescribeChanged();
  void Describe(const std::string& id, Room& room) const;
  void Count(Room& room) const;
  static bool WantsHistory(const Room& room);

  bool StandsForUser(const Room& room, std::string_view member) const;
  bool IsBot(const Room& room, std::string_view user) const;
  Author AuthorOf(const Room& room, std::string_view sender) const;
  People OthersIn(const Room& room) const;
  People PartnersIn(const People& others, std::string_view network) const;
  bool IsChat(const Room& room, const People& others) const;
  static bool IsGroup(const Room& room, const People& others, const People& partners);
  std::string NetworkOf(const Room& room) const;
  std::string LoginOf(const std::string& id, const Room& room) const;
  std::string AccessTo(const std::string& id, const Room& room, const People& others) const;
  static Peer PeerIn(const Room& room, std::string_view user, const Chat& chat);
  static std::string NameIn(const Room& room, std::string_view user);
  static std::string ShownName(const Room& room, std::string_view user);
  static std::string NameOfGroup(const Room& room, const People& others);

  const messaging::Account& account_;
  const Bridges& bridges_;
  const bool has_device_;
  std::optional<std::set<std::string>> seen_;  // all rooms without one
  std::set<std::string, std::less<>> bots_;    // by their own word
  std::map<std::string, Room, std::less<>> rooms_;
};

}  // namespace kesp::messaging::matrix
