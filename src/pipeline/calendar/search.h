// Which events somebody speaks of: "das Meeting mit Anna morgen um drei".
#pragma once

#include <string>
#include <vector>

#include "base/error.h"
#include "calendar/match.h"
#include "capability/target.h"
#include "core/event.h"
#include "core/window.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What one event is chosen by, also where its calendar gives it no id.
std::string IdentityOf(const core::Event& event);

// The events that touch the window, which joins the parameters of the command.
Result<std::vector<core::Event>> List(Command& command, capability::EventQuerier& calendar, const core::Window& window);

struct Match {
  core::Event event;
  double score = 0;  // from 0 to 1
};

// The events that the command may mean, the best first. Without a day it looks `days` ahead, and a year when there is
// none. What it looked for joins the parameters.
Result<std::vector<Match>> Search(Command& command, capability::EventQuerier& calendar, int days);

// The first and those that fit about as well.
std::vector<Match> Likeliest(std::vector<Match> matches);

}  // namespace kesp::pipeline
