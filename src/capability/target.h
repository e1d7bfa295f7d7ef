// A target carries actions out: the journal, a webhook, the calendar, the home. Beside the operations that all have, a
// target may offer the facets below; ask for them with dynamic_cast. All of it may be called from many requests at
// once.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "capability/capability.h"
#include "core/action.h"
#include "core/event.h"

namespace kesp::capability {

class Target {
 public:
  virtual ~Target() = default;

  // Carries the action out and gives the id of what it made or changed. A call with a `key` that was carried out before
  // changes nothing and gives the same id.
  virtual Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) = 0;

  // For messages and logs.
  virtual std::string Name() const = 0;

  virtual std::vector<Trait> Traits() const = 0;

  // Whether nothing is really done: the caller marks such results.
  virtual bool IsDryRun() const { return false; }

  // Whether a failed action may be queued and tried again.
  virtual bool IsRetryable() const { return true; }

  // Whether the target only keeps what it is given, so that a message is not sent and a reminder does not ring …
  virtual bool StoresOnly() const { return false; }

  // … unless something that reads the target delivers this capability.
  virtual bool Delivers(std::string_view) const { return !StoresOnly(); }
};

// Answers a query with lines to be read out.
class Querier {
 public:
  virtual ~Querier() = default;
  virtual Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) = 0;
};

// Answers a query with named values, which join the action's parameters.
class Reader {
 public:
  virtual ~Reader() = default;
  virtual Result<json::Object> Read(const Context& ctx, const core::Action& action) = 0;
};

class EventQuerier {
 public:
  virtual ~EventQuerier() = default;
  virtual Result<std::vector<core::Event>> QueryEvents(const Context& ctx, const core::Action& action) = 0;
};

// Carries out an "event." action and gives the event as it is stored now.
class EventExecutor {
 public:
  virtual ~EventExecutor() = default;
  virtual Result<core::Event> ExecuteEvent(const Context& ctx, std::string_view key, const core::Action& action) = 0;
};

// What came of a device action, each addressed entity in one of the lists.
struct DeviceOutcome {
  std::vector<std::string> changed;
  std::vector<std::string> already;    // were in the state asked for
  std::vector<std::string> no_effect;  // commanded, and nothing was seen to happen
  std::vector<std::string> unavailable;
  std::vector<std::string> unverified;
  int64_t waited_ms = 0;  // for confirmation

  // How those were that an order has changed, by their ids: "state", and for lights that were on what they showed. It
  // is no part of the written record.
  json::Object before = {};
};
const json::Table& JsonTable(const DeviceOutcome*);

class DeviceExecutor {
 public:
  virtual ~DeviceExecutor() = default;
  virtual Result<DeviceOutcome> ExecuteDevice(const Context& ctx, std::string_view key, const core::Action& action) = 0;
};

// Takes back what it has carried out.
class Undoer {
 public:
  virtual ~Undoer() = default;

  // `done` is the action as it ended, with the "target_id" that Execute gave. What cannot be taken back, as others know
  // of it or it is gone, fails with a final error.
  virtual Result<> Undo(const Context& ctx, const core::Action& done) = 0;
};

// Which writes a calendar allows, and whether it tells the attendees.
struct CalendarCaps {
  bool create = false;
  bool update = false;
  bool remove = false;
  bool notify = false;
};

class CalendarWriter {
 public:
  virtual ~CalendarWriter() = default;
  virtual CalendarCaps Caps() const = 0;
};

// The payload of an error that knows what kind of failure it is. Services derive their own from it.
struct Failure : Error::Detail {
  explicit Failure(std::string_view word, bool last = false, int http = 0) : kind(word), final(last), status(http) {}

  std::string kind;  // such as "auth", "server", "timeout"; empty for none
  bool final;        // trying again cannot help
  int status;        // of the HTTP answer; 0 without one
};

// "mail: not_found (HTTP 404): no such thread", with the payload above.
Error Failed(std::string_view service, std::string_view kind, std::string_view message, bool final, int status);

// The same error, of the same kind, after which nobody tries again.
Error Final(const Error& error);

// The first kind that the error names; without one "disk_full", "timeout" when a deadline passed, else empty.
std::string FailureKind(const Error& error);

// Whether some part of the error says that trying again cannot help.
bool IsFinal(const Error& error);

// The needed traits that the target lacks, in their order.
std::vector<Trait> MissingTraits(const Target& target, const std::vector<Trait>& needs);

}  // namespace kesp::capability
