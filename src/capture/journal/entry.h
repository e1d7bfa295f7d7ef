// What a journal keeps of one action.
#pragma once

#include <optional>
#include <string>

#include "base/json.h"
#include "base/time.h"
#include "core/action.h"

namespace kesp::capture {

// A change that a user makes to an entry; what is absent stays as it was.
struct Change {
  std::optional<bool> done;
  bool deleted = false;  // for good
  std::optional<std::string> status;
  std::optional<std::string> text;  // in place of the main text
  std::optional<std::string> ref;
  std::optional<json::Object> time;  // of a reminder; a device cannot send it
};
const json::Table& JsonTable(const Change*);

struct Entry {
  std::string id;   // the journal's name, a hyphen and a number
  std::string key;  // under which the action was carried out
  std::string capability;
  core::Params params;
  Time at;  // when it was recorded
  std::string utterance;
  std::string device;  // for people: the name of the device that was spoken to
  std::string audio;   // name of the stored recording
  std::string status;  // a free word
  bool done = false;
  bool deleted = false;
  std::string lang;
  std::string source;   // the device whose token sent the request; it decides who may see the entry
  Time fired;           // when its reminder went out or was given up; unset before
  bool missed = false;  // the reminder was given up
  std::string failed;   // why the real target could not carry the action out; empty for one that was meant to be here
  std::string ref;      // where the entry went on, such as the issue that was made of it
  std::string done_by;  // the key under which a "todo.complete" completed it

  // The first text among "content", "text", "title" and "item".
  std::string MainText() const;

  void Apply(const Change& change);
};
const json::Table& JsonTable(const Entry*);

}  // namespace kesp::capture
