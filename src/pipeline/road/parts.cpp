#include "pipeline/road/parts.h"

#include "base/text.h"

namespace kesp::pipeline {

const Language& Parts::LanguageOf(const core::Request& request) const {
  const std::string tag = text::Lower(request.language);
  const auto language = languages.find(tag.substr(0, tag.find_first_of("-_")));
  return language == languages.end() ? languages.at("de") : language->second;
}

}  // namespace kesp::pipeline
