// Which things are meant by what people call them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "home/places.h"
#include "home/request.h"

namespace kesp::home {

// The words for a device, as "alle Stehlampen" or "es".
struct Wanted {
  std::string text;  // normalized and singular, without what names nothing: "stehlampe"
  bool generic = false;
  bool plural = false;
  bool all = false;      // and not only some
  bool pronoun = false;  // and nothing else
};
Wanted WantedBy(const Vocabulary& words, std::string_view phrase);

// Whether the request can be about the thing.
bool Fits(const Request& request, const Thing& thing);

// The things that an alias or the whole of what was said names, which is never a lone "Licht". `place` is where they
// must be, if that is known.
std::optional<Found> WithWholeName(const Request& request, const std::optional<Place>& place);

// The lights of the scope, or of the room from which it was asked.
Step<Found> LightsOf(const Request& request, Found found);

// The light that one of these names fits best; nothing when they fit none.
std::optional<Step<Found>> LightNamed(const Request& request, std::vector<std::string> names, Found found);

// The things whose names fit best, or the lights of the room that is named instead.
Step<Found> Named(const Request& request, const Wanted& wanted, Found found);

}  // namespace kesp::home
