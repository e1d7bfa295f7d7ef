// Which chat a message to somebody goes to.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "messaging/book.h"
#include "messaging/chat.h"
#include "messaging/config.h"
#include "messaging/state.h"
#include "people/directory.h"

namespace kesp::messaging {

struct Chosen {
  Endpoint endpoint;
  std::string rule;  // "chosen", "only", "override", "default", "recent" or "default_identity"
  std::string reason;
  bool obvious = false;  // nobody needs to hear of it
};

// Several chats, and nothing decides.
struct WhichOne {
  std::vector<Endpoint> options;
  std::vector<std::string> labels;  // of each, no two alike
  std::string reason;
};

// Only an unlinked chat of the same first name.
struct SamePerson {
  Endpoint endpoint;
};

struct NotThatWay {
  std::string asked;                    // as spoken
  std::optional<Chosen> other = {};     // another way that there is
  std::optional<WhichOne> others = {};  // or several
};

// No chat at all, or none of a configured account.
struct NoWay {
  bool has_chats = false;
};

// How a message to somebody goes, or what must be asked or told first.
using Resolution = std::variant<Chosen, WhichOne, SamePerson, NotThatWay, NoWay>;

// Knows what the user has settled. Any thread may call it at any time.
class Router final {
 public:
  // All outlive it.
  Router(const Config& config, const State& state, const people::Directory& people)
      : config_(config), state_(state), people_(people) {}

  // `way` was said, and `endpoint` is the key of one that was chosen or heard before; both may be empty.
  Resolution Choose(const Book& book, const std::string& person, const Default& way, std::string_view endpoint) const;

 private:
  using Endpoints = std::vector<const Endpoint*>;

  struct Settled {
    std::string_view source;
    std::optional<Default> way;
  };

  Resolution Missing(const Book& book, const std::string& person, const Default& way) const;
  Resolution Ask(const Book& book, const Endpoints& options) const;
  std::vector<Settled> DefaultsOf(const std::string& person) const;

  const Config& config_;
  const State& state_;
  const people::Directory& people_;
};

}  // namespace kesp::messaging
