// What messaging remembers when the program starts again. It is one small file, written anew with each change.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "base/json.h"
#include "base/kept.h"
#include "base/time.h"
#include "messaging/config.h"

namespace kesp::messaging {

// A chat that the user has said is somebody's.
struct VoiceLink {
  std::string person;  // an id of the directory; empty when there is only a name
  std::string name;
  Time at;
};
const json::Table& JsonTable(const VoiceLink*);

// How far a chat was read out.
struct Cursor {
  std::string message;  // empty when there were only messages that nobody can read
  Time at;
};
const json::Table& JsonTable(const Cursor*);

struct StateData;

// All operations may run at once from any thread; those that change nothing never wait for the disk. A change that
// cannot be written counts all the same, and is written with the next one; its error says so.
class State final {
 public:
  // Kept in memory alone without a path. A file that cannot be read is moved aside, with a warning.
  explicit State(std::string path = "");
  ~State();

  State(const State&) = delete;
  State& operator=(const State&) = delete;

  // By the keys of endpoints.
  std::map<std::string, VoiceLink> Links() const;

  // The newest link of this person, or of this name where there is only a name; anybody's when both are empty.
  std::optional<std::pair<std::string, VoiceLink>> LastLink(std::string_view person, std::string_view name = "") const;

  Result<> Link(const std::string& endpoint, VoiceLink link);  // forgets who the endpoint is not
  Result<> Unlink(const std::string& endpoint);

  // People who an endpoint is not.
  bool IsDistinct(const std::string& endpoint, std::string_view person) const;
  Result<> SetDistinct(const std::string& endpoint, const std::string& person);

  std::optional<Default> DefaultOf(const std::string& person) const;
  Result<> SetDefault(const std::string& person, Default way);

  // By chats. A cursor never goes back.
  std::optional<Cursor> ReadOut(const std::string& chat) const;
  Result<> SetReadOut(const std::map<std::string, Cursor>& cursors);

  // The id of what was sent with this key; the newest 2,000 are kept.
  std::optional<std::string> Sent(const std::string& key) const;
  Result<> SetSent(const std::string& key, const std::string& id, const Time& at);

  // Yes once for each person, for ever.
  bool FirstHint(const std::string& person, const Time& at);

 private:
  const std::unique_ptr<Kept<StateData>> kept_;
};

}  // namespace kesp::messaging
