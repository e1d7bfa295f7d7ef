/*
 * Chooses the language for a request, and asks the home which devices an intent means.
 */
#include "pipeline/road/parts.h"

#include "base/language.h"

namespace kesp::pipeline {

const Language& Parts::LanguageOf(const core::Request& request) const {
  const auto language = languages.find(IsEnglish(request.language) ? "en" : "de");
  return language == languages.end() ? languages.at("de") : language->second;
}

std::optional<core::DeviceValue> Parts::DevicesOf(const core::Intent& intent, const core::Request& request) const {
  if (home == nullptr) return std::nullopt;
  return home->Resolve({.capability = intent.capability,
                        .spans = intent.spans,
                        .room = request.origin.area.empty() ? request.room : request.origin.area,
                        .speaker = request.speaker});
}

}  // namespace kesp::pipeline
