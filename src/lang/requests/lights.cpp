/*
 * Objects to orders that were taken as meant for a light but probably are not. The words of the
 * target decide first; when they name neither a light nor something else, the rest of the order is
 * judged by whether it could set a temperature.
 */
#include "lang/requests/lights.h"

#include <algorithm>

#include "fastpath/objections.h"

namespace kesp::lang::requests {
namespace {

using fastpath::Taken;
using fastpath::Token;
using fastpath::Tokens;

// "auf 18", "warm", and not "auf 18 Prozent" or with a verb that only lights have: "dimm das Bad auf 18".
bool MayBeTemperature(const Taken& taken, const home::Vocabulary& words) {
  // A change or a percentage speaks for a light, so neither can be a temperature.
  const std::string said = taken.tokens.Said();
  if (words.ChangeOf(said) != 0 || words.HasPercent(said)) return false;
  const fastpath::Capture* color = taken.Find("color");
  // A captured colour still leaves room for a temperature if it is a single word that also names a
  // property, like "warm".
  return color == nullptr || (color->run.size() == 1 && !words.PropertyOf(color->run.Said()).empty());
}

}  // namespace

std::optional<fastpath::Refusal> NoLight(const Taken& taken, const home::Vocabulary& words) {
  if (auto refusal = fastpath::TimedSwitching(taken)) return refusal;
  const auto is_target = [](const fastpath::Capture& capture) { return capture.name.starts_with("target"); };
  const auto target = std::ranges::find_if(taken.captures, is_target);
  if (target == taken.captures.end()) return std::nullopt;

  const auto is_dark = [&](const Token& token) { return words.IsDarkNoun(token.norm); };
  const auto is_light = [&](const Token& token) { return words.IsDeviceNoun(token.norm) && !is_dark(token); };
  // One noun for a light settles it, even beside a dark one.
  if (std::ranges::any_of(target->run, is_light)) return std::nullopt;
  // "Stell das Schlafzimmer auf 18" has no dark noun but may be a temperature, so it is refused;
  // with "auf 18 Prozent" it passes here.
  if (std::ranges::none_of(target->run, is_dark) && !MayBeTemperature(taken, words)) return std::nullopt;
  return fastpath::Refusal{"G12", "may be no light " + fastpath::Quote(target->run.Said())};
}

}  // namespace kesp::lang::requests
