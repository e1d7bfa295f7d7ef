#include "pipeline/road/filling.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/text.h"
#include "pipeline/words/answer.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

core::TimeValue Resolve(const Command& command, std::string_view phrase) {
  return command.language.times->Resolve(phrase, command.request().recorded_at,
                                         words::TimeKindOf(command.intent.capability));
}

// Also one that is over, or not sure: then the question comes again.
bool IsTime(const core::TimeValue& time) { return time.certainty != core::certainty::kNotUnderstood; }

// The time in "Sagen wir Freitag"; empty when more than that is said.
std::string TimeAmong(const Command& command, std::string_view utterance) {
  constexpr size_t kMostWords = 2;  // beside it
  const auto found = command.language.times->Extract(utterance, command.request().recorded_at,
                                                     words::TimeKindOf(command.intent.capability));
  return found && text::Words(found->rest).size() <= kMostWords ? found->phrase : "";
}

}  // namespace

std::string TimeFrom(const Command& waiting, const core::Question& question, std::string_view utterance,
                     bool is_request) {
  std::string answer = words::Filling(utterance, question, *waiting.language.words);
  if (!IsTime(Resolve(waiting, answer))) {
    if (is_request) return "";
    if (std::string time = TimeAmong(waiting, utterance); !time.empty()) answer = std::move(time);
  }
  if (const std::string before = waiting.Said("time"); !before.empty()) {
    std::string both = Format("{} {}", before, answer);
    const core::TimeValue first = Resolve(waiting, before);
    const core::TimeValue whole = Resolve(waiting, both);
    const bool is_new = whole.start != first.start || whole.date != first.date || whole.certainty != first.certainty;
    if (IsTime(whole) && is_new) return both;
  }
  return IsTime(Resolve(waiting, answer)) ? answer : "";
}

std::string AreaFrom(const Road& road, const Command& waiting, const core::Question& question,
                     std::string_view utterance) {
  const std::string before = waiting.Said("area");
  const core::DeviceResolver* const home = road.parts().home;
  if (before.empty() || home == nullptr) return "";
  std::string area = Format("{} {}", before, words::Filling(utterance, question, *waiting.language.words));
  std::map<std::string, std::string> spans = waiting.intent.spans;
  spans["area"] = area;
  const core::Request& request = waiting.request();
  const core::DeviceValue found =
      home->Resolve({.capability = waiting.intent.capability,
                     .spans = std::move(spans),
                     .room = request.origin.area.empty() ? request.room : request.origin.area,
                     .speaker = request.speaker});
  return found.error.empty() && found.candidates.empty() ? area : "";
}

std::string NameFrom(const Road& road, const Command& waiting, const core::Question& question,
                     std::string_view utterance) {
  constexpr std::string_view kBetween = ", ";
  const words::Lexicon& lexicon = *waiting.language.words;
  const size_t behind = std::min(utterance.find_first_of(kBetween), utterance.size());
  if (words::ReadAnswer(utterance.substr(0, behind), question, lexicon) == words::Answer::kNo) {
    utterance.remove_prefix(std::min(utterance.find_first_not_of(kBetween, behind), utterance.size()));
  }
  std::string name = words::Filling(utterance, question, lexicon);
  const core::PersonValue person = road.Person(waiting, name, words::PurposeOf(waiting.intent.capability));
  return person.certainty == core::certainty::kSure ? name : "";
}

}  // namespace kesp::pipeline
