// Who dials. A source file of the last room can add a dialer, as it can a source of contacts (calls/contacts.h).
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "base/context.h"
#include "base/json.h"
#include "base/plugin.h"
#include "capability/target.h"

namespace kesp::calls {

// The user's own phone rings first, and is then connected with the number.
struct Call {
  std::string key = {};  // of what may happen once; never empty when it is dialled
  std::string number;    // digits, perhaps behind a "+"
  std::string contact;
  std::string contact_id;  // empty for people of the directory
  std::string source;
};
const json::Table& JsonTable(const Call*);

// A text that is read aloud on the user's own phone.
struct Announcement {
  std::string key;  // is announced once; empty for every time
  std::string text;
  std::string language;  // "de", "en-US" …
};

// The payload of an error after which the phone may ring all the same: the call was asked for, and no answer came. It
// is final, as each further attempt may ring once more.
struct Unanswered : capability::Failure {
  Unanswered() : Failure("unanswered", true) {}
};

// All operations may be called from many requests at once. They give the dialer's own id of the call, which may be
// empty.
class Dialer {
 public:
  virtual ~Dialer() = default;

  virtual std::string Name() const = 0;
  virtual Result<std::string> Dial(const Context& ctx, const Call& call) = 0;

  virtual bool CanAnnounce() const { return false; }
  virtual Result<std::string> Announce(const Context& ctx, const Announcement& announcement);

  // Whether nothing really rings.
  virtual bool IsDryRun() const { return false; }
};

// Takes the whole "dialer" of the calls file.
using DialerFactory = std::function<Result<std::shared_ptr<Dialer>>(const json::Value& entry)>;
using DialerPlugin = Plugin<DialerFactory>;

// Writes into the log what it would dial.
std::shared_ptr<Dialer> MakeDryRun();

}  // namespace kesp::calls
