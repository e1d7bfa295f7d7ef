// An utterance right behind a command, and what it says of it. The parts of AnotherThing, a source file each.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "core/action.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

struct Behind {
  const Road& road;
  const Context& ctx;  // holds the request and its session
  const core::Request& request;
  const Language& language;
  std::vector<core::Action> done;  // right before, and not by an earlier correction
  const core::Intent& command;     // the last of those that led to it
  std::string said;                // "Butter" of "Und noch Butter" and of "Nein, Butter"
  bool instead = false;            // of what was done, not beside it

  bool is_english() const;

  // What a command means; nothing for one that the rules do not understand.
  std::vector<core::Intent> ByRules(std::string_view text) const;
};

inline constexpr char kUndo[] = "system.undo";

// The commands that are meant; none when it is about something else.
std::vector<core::Intent> AboutClock(const Behind& behind);
std::vector<core::Intent> AboutDevice(const Behind& behind);
std::vector<core::Intent> AboutList(const Behind& behind);
std::vector<core::Intent> AboutReminder(const Behind& behind);
std::vector<core::Intent> AboutTodo(const Behind& behind);

// "Nimm die Eier wieder runter" and "Was steht drauf?" behind a command about a list, whatever else they may mean.
std::vector<core::Intent> OnThatList(const Behind& behind);

}  // namespace kesp::pipeline
