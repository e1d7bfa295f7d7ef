// The address book: who can be reached through which chat.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "messaging/chat.h"
#include "messaging/config.h"
#include "messaging/provider.h"
#include "messaging/state.h"
#include "people/directory.h"

namespace kesp::messaging {

// Somebody, or a group, that only chats know.
struct Contact {
  std::string id;  // "contact:" or "group:" and the name
  std::string name;
  bool group = false;
};

// Whether both chats are with the same person: one handle or one phone number.
bool IsSamePeer(const Endpoint& a, const Endpoint& b);

// Whether more than the name that it shows says whose chat it is: anybody can call himself "Anna Berg".
bool IsTied(const Endpoint& endpoint);

// Whether two direct chats of one name may be with two people.
bool MayBeTwoPeople(const Endpoint& a, const Endpoint& b);

// The readable part of a user id: "anna" of "@anna:example.org".
std::string_view NameInHandle(std::string_view handle);

// The people and companies of the directory by their names and numbers. Never changes once it is made.
class KnownPeople final {
 public:
  explicit KnownPeople(const people::Directory& directory);  // outlives it

  // Each null for nobody, and for several.
  const people::Entity* Get(std::string_view id) const;
  const people::Entity* ByPhone(std::string_view number) const;
  const people::Entity* ByName(std::string_view name) const;

 private:
  using Index = std::unordered_map<std::string, const people::Entity*>;  // null for several

  void AddNames(const people::Entity& owner);
  static void Add(Index& index, std::string key, const people::Entity& owner);
  static const people::Entity* Find(const Index& index, const std::string& key);

  const people::Directory& directory_;
  Index by_phone_;
  Index by_name_;
};

// Never changes once it is made. All operations may run at once from any thread.
class Book final {
 public:
  // `people` and `config` outlive it.
  Book(const std::vector<Chat>& chats, const KnownPeople& people, const std::map<std::string, VoiceLink>& links,
       const Config& config);

  Book(const Book&) = delete;
  Book& operator=(const Book&) = delete;

  const std::vector<Endpoint>& endpoints() const { return endpoints_; }  // in the provider's order
  const Endpoint* Find(std::string_view key) const;                      // null for none

  // Those of a person, latest activity first.
  std::vector<const Endpoint*> Of(std::string_view person) const;

  // The contacts of this name; those of this first name when there are none.
  std::vector<Contact> Named(std::string_view name) const;

  // Direct chats that nobody of the directory owns and that carry the person's first name.
  std::vector<const Endpoint*> Similar(std::string_view person) const;

  // The way that a message takes, as spoken; with the number or handle where the person's name and network have
  // several.
  std::string Label(const Endpoint& endpoint) const;

  // Direct chats of this name or handle.
  std::vector<const Endpoint*> FindHandle(std::string_view spoken, const Default& way) const;

  // Who wrote a message, as far as that is known, and how one calls them.
  std::string SenderOf(const Endpoint& endpoint, const Message& message) const;
  std::string NameOfSender(const Endpoint& endpoint, const Message& message) const;

  // Whether the message is somebody's, or in the group that `person` stands for. In groups, the name that is shown
  // counts when the handle is nobody's.
  bool IsFrom(std::string_view person, const Endpoint& endpoint, const Message& message) const;

  // Whether somebody of this name or first name wrote it whom no chat knows.
  bool IsShownAs(std::string_view name, const Endpoint& endpoint, const Message& message) const;

 private:
  const Endpoint* OwnerOf(const std::string& handle) const;  // a direct chat; null for none
  std::string NameOf(std::string_view person) const;

  const KnownPeople& people_;
  const Config& config_;
  std::vector<Endpoint> endpoints_;
  std::map<std::string, std::vector<const Endpoint*>, std::less<>> by_person_;
  std::unordered_map<std::string, const Endpoint*> by_handle_;  // direct chats, in lower case
};

}  // namespace kesp::messaging
