// Which rooms of an account are seen where its configuration names only a part.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "messaging/matrix/answer.h"
#include "messaging/matrix/bridges.h"

namespace kesp::messaging::matrix {

// Learns what the rooms are from answers to its own filter. One thread at a time.
class Scope final {
 public:
  // What it needs to know of all rooms, which is little: for the first question, or for one for what is new.
  static std::string Filter(bool is_first);

  // Chats on these bridged networks, these rooms by their ids, and the direct chats with these people. The bridges
  // outlive it.
  Scope(std::vector<std::string> networks, std::set<std::string> rooms, std::vector<std::string> contacts,
        const Bridges& bridges);

  void Learn(const Answer& answer);

  std::set<std::string> Rooms() const;

  // Who serves bridges, by their own word.
  const std::set<std::string>& bots() const { return bots_; }

 private:
  struct Room {
    std::string network;  // that a bridge shows there
    bool space = false;
  };

  const std::vector<std::string> networks_;
  const std::set<std::string> named_;
  const std::vector<std::string> contacts_;
  const Bridges& bridges_;

  std::map<std::string, Room> rooms_;
  std::set<std::string> direct_;  // chats with contacts
  std::set<std::string> bots_;
};

}  // namespace kesp::messaging::matrix
