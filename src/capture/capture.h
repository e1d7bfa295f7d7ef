// One capture (a to-do, a note, an item of a list …) in a flat form for places outside that know nothing of actions.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/time.h"
#include "core/action.h"

namespace kesp::capture {

// The name by which people know the person of this id; empty when there is none.
using Names = std::function<std::string(const std::string& id)>;

// That name, or the id itself without one. `names` may be empty.
std::string NameOf(const Names& names, const std::string& id);

// Texts are empty for what the action or its request does not say.
struct Capture {
  std::string capability;
  std::string kind;
  std::string key;  // the same for every attempt to deliver the capture
  std::string title;
  std::string body;
  std::string content;
  std::string text;    // the main text: the title, the content or what else was said
  std::string person;  // an id of the directory
  std::string person_name;
  std::string list;
  std::string due;  // a date, or a time as RFC 3339 has it
  std::string end;
  std::string rrule;  // how it recurs
  std::string reason;
  std::string inbox_capability;               // what an entry of the inbox was meant to become
  std::map<std::string, std::string> fields;  // of the user's own kinds

  std::string request_id;
  std::string utterance;
  std::string speaker;  // an id of the directory
  std::string device;
  std::string connector;
  std::string language;
  Time at;  // when it was said
};

// "todo" for "todo.create"; for the user's own kinds, whose capabilities begin with "capture.", their name.
std::string Kind(std::string_view capability);

// The capture that `action` asks for, with the facts of the request that `ctx` carries.
Capture From(const Context& ctx, std::string_view key, const core::Action& action, const Names& names = {},
             const Now& now = SystemNow);

}  // namespace kesp::capture
