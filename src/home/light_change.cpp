/*
 * Turns what was said about brightness or colour into the data of a service call, then cuts the
 * found things down to the lights whose colour modes allow that change. The data comes first,
 * because the kind of change is read back from its keys and decides which lights qualify. A
 * failure of either step ends in a refusal that carries what was found so far.
 */
#include "home/light_change.h"

#include <algorithm>

#include "base/contains.h"

namespace kesp::home {
namespace {

constexpr std::string_view kColored[] = {"hs", "xy", "rgb", "rgbw", "rgbww"};
constexpr std::string_view kTinted[] = {"color_temp"};  // white, warm or cold
constexpr std::string_view kDimmed[] = {"white", "brightness"};

enum class Change { kBrightness, kWhite, kColor };

// What the service of the home system is told; an error code when nothing sensible was said.
std::expected<json::Object, std::string_view> ChangeOf(const Request& request) {
  // A brightness wins over a step, and a step over a colour; what is said beside the winner is
  // ignored. A percentage outside 0 to 100 is refused, not clamped.
  const Vocabulary& words = request.words();
  if (const std::string_view brightness = request.Span("brightness"); !brightness.empty()) {
    const std::optional<int> percent = words.PercentOf(brightness);
    if (!percent || *percent < 0 || *percent > 100) return std::unexpected("bad_value");
    return json::Object{{"brightness_pct", *percent}};
  }
  if (const int direction = words.ChangeOf(request.Span("change")); direction != 0) {
    // The direction gives the sign: -1 with a step of 20 becomes -20.
    return json::Object{{"brightness_step_pct", direction * request.settings.Step()}};
  }
  if (request.Span("color").empty()) return std::unexpected("bad_value");
  const std::optional<Color> color = words.ColorOf(request.Span("color"));
  if (!color) return std::unexpected("unknown_color");
  if (!color->rgb) return json::Object{{"color_temp_kelvin", color->kelvin}};
  const auto& [red, green, blue] = *color->rgb;
  return json::Object{{"rgb_color", json::Array{red, green, blue}}};
}

// A light that does not tell what it can do may do everything.
bool Can(const Thing& thing, Change change) {
  if (thing.entity->Domain() != "light") return false;
  const std::vector<std::string> modes = thing.entity->ColorModes();
  // The lists nest: a light with just "color_temp" passes for white and brightness but not for
  // colour, one with just "brightness" for brightness alone.
  return modes.empty() || std::ranges::any_of(modes, [change](const std::string& mode) {
           return Contains(kColored, mode) || (change != Change::kColor && Contains(kTinted, mode)) ||
                  (change == Change::kBrightness && Contains(kDimmed, mode));
         });
}

}  // namespace

Step<Found> WithLightChange(const Request& request, Found found) {
  const auto refuse = [&](std::string_view error) {
    if (found.things.size() == 1 && !found.generic) found.label = found.things.front()->label;
    return Refuse(error, found);
  };
  auto change = ChangeOf(request);
  if (!change) return refuse(change.error());
  found.data = *std::move(change);
  // Depends on the keys that ChangeOf writes; a percentage and a step have neither key and both
  // count as brightness.
  const Change wanted = found.data.Find("rgb_color") != nullptr           ? Change::kColor
                        : found.data.Find("color_temp_kelvin") != nullptr ? Change::kWhite
                                                                          : Change::kBrightness;
  std::vector<const Thing*> able;
  std::ranges::copy_if(found.things, std::back_inserter(able), [&](const Thing* thing) { return Can(*thing, wanted); });
  const Room* const room = found.generic && found.scope ? found.scope->only() : nullptr;
  if (able.empty() && room != nullptr) {  // the main light cannot, but others of the room may
    for (const std::string& id : room->lamps) {
      const Thing* const lamp = request.home.Find(id);
      if (Can(*lamp, wanted)) able.push_back(lamp);
    }
  }
  if (able.empty()) return refuse(wanted == Change::kBrightness ? "not_dimmable" : "no_color");
  // Compared before the move below takes `able` away. A request for the lights of a room loses
  // `generic` as soon as one of them drops out.
  found.generic = found.generic && able == found.things;  // or the answer tells which ones they are
  found.things = std::move(able);
  return found;
}

}  // namespace kesp::home
