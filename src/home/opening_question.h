// Questions about open doors, windows and gates.
#pragma once

#include <optional>
#include <string>

#include "home/places.h"
#include "home/request.h"

namespace kesp::home {

struct OpeningQuestion {
  std::string kind;   // "window", "door" or "gate"; empty for any
  std::string text;   // what was named, normalized: "kuechenfenster", "cellar door"
  std::string front;  // what stands before the noun there: "kuechen", "cellar"; empty for a plain noun
  bool compound = false;
  bool front_door = false;
  bool plural = false;  // about all or any of them
  bool closed = false;  // whether they are closed, not open
  bool other = false;   // about another state, such as "locked", which no sensor of a door tells

  // What has no word for a door or window, but is a part of the home: "Ist die Garage zu?"
  std::optional<Scope> place;
};

// Nothing when the question is about something else.
std::optional<OpeningQuestion> AsOpeningQuestion(const Request& request);

// The openings that the question is about, in the scope of `found` if it has one.
Step<Found> OpeningsOf(const Request& request, const OpeningQuestion& question, Found found);

}  // namespace kesp::home
