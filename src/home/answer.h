// What the states of a home answer to a question.
#pragma once

#include <span>

#include "core/action.h"
#include "home/snapshot.h"

namespace kesp::home {

// The values that the answer is phrased from. They depend on the question's parameter "property":
//   "opening"      "open", "closed" and "unknown" with the ids of doors and windows, "total" with their number, and
//                  "since" with the time of the last change by id, where the attribute "last_changed" tells it
//   another one    "value", the mean to a tenth, and its "unit"; neither when nothing was measured
//   none           how many are "on" and "unavailable", and how many there are in "total"
json::Object Answer(std::span<const Entity> entities, const core::Action& question);

}  // namespace kesp::home
