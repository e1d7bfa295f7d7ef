// The people and companies that the user deals with, and how to reach them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::people {

// What an entry is; the directory's file may hold other kinds too.
using Kind = std::string;
namespace kind {
inline constexpr char kPerson[] = "person";
inline constexpr char kCompany[] = "company";
inline constexpr char kList[] = "list";  // a named list of the user, whose name is taken
}  // namespace kind

// What a person is to the user; any text.
using Role = std::string;
namespace role {
inline constexpr char kSelf[] = "self";
inline constexpr char kTeam[] = "team";
inline constexpr char kCustomer[] = "customer";
inline constexpr char kSupplier[] = "supplier";
inline constexpr char kFamily[] = "family";
inline constexpr char kFriend[] = "friend";
}  // namespace role

// A way to write to somebody.
struct Channel {
  std::string kind;  // "mail" or "email", or a network such as "matrix" or "signal"
  std::string address;
  bool preferred = false;
  bool business = false;
  std::string identity;
};
const json::Table& JsonTable(const Channel*);

struct Phone {
  std::string label;  // such as "mobile" or "work"
  std::string number;
  bool preferred = false;
};
const json::Table& JsonTable(const Phone*);

struct Entity {
  std::string id;
  Kind kind;
  std::string name;
  std::vector<std::string> aliases;
  std::vector<std::string> learned_aliases;  // trusted less than the others
  std::vector<std::string> pronunciations;
  std::vector<Role> roles;
  std::vector<std::string> relations;  // what the user calls them: "mutter", "my mother-in-law"
  std::vector<Channel> channels;
  std::vector<Phone> phones;
  std::string company;  // id of the company that they belong to
  bool active = true;   // others are kept, but no spoken name finds them
  bool manual = false;

  bool HasRole(std::string_view role) const;
  std::vector<std::string> MailAddresses() const;
};
const json::Table& JsonTable(const Entity*);

}  // namespace kesp::people
