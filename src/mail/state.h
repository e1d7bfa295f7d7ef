// What the user's mail remembers when the program starts again: which mails were read aloud, and which have left.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/kept.h"
#include "base/time.h"
#include "mail/provider.h"

namespace kesp::mail {

// All operations may run at once from any thread. A change that cannot be written counts all the same, and is written
// with the next one; its error says so.
class State final {
 public:
  // Kept in memory alone without a path. A file that cannot be read is moved aside, with a warning.
  explicit State(std::string path = "");

  bool WasHeard(const std::string& account, const std::string& message) const;

  // The newest 5,000 of each account are kept.
  Result<> SetHeard(const std::string& account, const std::vector<std::string>& messages, const Time& at);

  // When a mail was last handed over of which nobody knows whether it has left.
  std::optional<Time> Leaving(const std::string& key) const;
  Result<> SetLeaving(const std::string& key, const std::optional<Time>& at);  // none when it has not

  // What came of a delivery; the newest 2,000 are kept.
  std::optional<Sent> Delivered(const std::string& key) const;
  Result<> SetDelivered(const std::string& key, const Sent& sent, const Time& at);

 private:
  struct Delivery {
    Sent sent;
    Time at;
  };
  struct Data {
    std::map<std::string, std::map<std::string, Time>> heard;  // by account and message
    std::map<std::string, Time> leaving;                       // by key
    std::map<std::string, Delivery> delivered;                 // by key
  };
  friend const json::Table& JsonTable(const Delivery*);
  friend const json::Table& JsonTable(const Data*);

  Kept<Data> kept_;
};

}  // namespace kesp::mail
