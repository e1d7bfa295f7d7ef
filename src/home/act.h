// Carries an order out and looks whether the home followed it.
#pragma once

#include "capability/target.h"
#include "core/action.h"
#include "home/device.h"
#include "home/settings.h"

namespace kesp::home {

// How the effect of an order is looked for.
struct Checking {
  const Settings& settings;  // how long, and which entities cannot tell their state
  bool time_is_real = true;  // else pauses take no time and only count as if they had
};

// The payload of the error that nothing of what an order means can be reached.
struct Offline : Error::Detail {};

// Reads the states of the action's "entities", calls those that can be reached (home/plan.h), and reads on until all
// are as they should be or the time for that is over. Their states before are waited for no longer than 1.5 s:
// without them the order goes out all the same.
//
// When a call fails, so does the order, though earlier calls have had their effect. One without an answer for 2 s has
// failed only when the home system tells no states either: else it takes its time, and the states count. Where the
// action names no device in particular ("generic"), what cannot be reached counts as not meant and is in no list of the
// outcome, as long as the order reached others.
Result<capability::DeviceOutcome> Act(const Context& ctx, Device& device, const core::Action& action,
                                      const Checking& checking);

}  // namespace kesp::home
