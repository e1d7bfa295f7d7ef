// What people mean right behind what was said and done: "Nein, um neun", "Und Butter", "Im Bad auch", "Und von Anna?"
// Each kind of thing that was done has a part, in a source file of its own.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "core/action.h"
#include "core/card.h"
#include "core/intent.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The card of the session's last request; null when there is none, or somebody else or too long ago has said it. `ctx`
// holds the request and its session.
store::Cards::CardPtr LastCard(const Parts& parts, const Context& ctx);

// The commands that are meant behind the session's last request: the same for another thing, instead of what was done
// or beside it. Nothing for any other utterance.
std::optional<core::Understanding> SaidBehind(const Road& road, const Context& ctx);

// For the parts: the utterance, and what it is behind.
struct Behind {
  const Road& road;
  const Context& ctx;  // holds the request and its session
  const core::Request& request;
  const Language& language;
  const core::Card& last;
  std::vector<core::Action> done;  // of the last card, without what was taken back first
  const core::Intent& command;     // the last of those that led to it
  std::string said;                // "Butter" of "Und noch Butter" and of "Nein, Butter"
  bool instead = false;            // of what was done, not beside it

  bool is_english() const;

  // What a command means; nothing for one that the rules do not understand.
  std::vector<core::Intent> ByRules(std::string_view text) const;
};

inline constexpr char kUndo[] = "system.undo";

// The parts. Each gives the commands that are meant, and none when it is about something else.

// "Nein, um neun" behind a reminder for eight: the same at nine, instead of the first one. An appointment is moved, and
// so is an alarm; a timer takes another length. A time alone makes a reminder of the to-do that "Erinnere mich an die
// Wäsche" became.
std::vector<core::Intent> AboutTime(const Behind& behind);

// "Und von Anna?" behind "Hat Mira geschrieben?", "Die zweite" behind a list of mails, and behind a message "Und Helga
// auch" and "Nein, um neun". The last card need not tell which command led to it.
std::vector<core::Intent> AboutMessage(const Behind& behind);

std::vector<core::Intent> AboutClock(const Behind& behind);
std::vector<core::Intent> AboutDevice(const Behind& behind);
std::vector<core::Intent> AboutList(const Behind& behind);
std::vector<core::Intent> AboutReminder(const Behind& behind);
std::vector<core::Intent> AboutTodo(const Behind& behind);

// "Nimm die Eier wieder runter" and "Was steht drauf?" behind a command about a list, whatever else they may mean.
std::vector<core::Intent> OnThatList(const Behind& behind);

}  // namespace kesp::pipeline
