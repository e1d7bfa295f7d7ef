// Which events somebody speaks of: "das Meeting mit Anna", "the dentist appointment".
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/event.h"

namespace kesp::calendar {

// The words of an event that a speaker has named. Any thread may use it at any time.
class Query final {
 public:
  // `generic` are the words that all events have in common, such as "termin".
  Query(std::string_view spoken, std::span<const std::string> generic);

  // What was said without generic words. When nothing is left, any event fits.
  const std::string& text() const { return text_; }

  // How well the event fits, from 0 to 1: as well as the spoken word that fits least.
  double Score(const core::Event& event) const;

 private:
  double Alike(std::string_view spoken, std::string_view word) const;

  const std::vector<std::string> generic_;
  std::vector<std::string> words_;
  std::string text_;
};

struct Candidate {
  size_t index = 0;  // of the event in the list
  double score = 0;
};

// The events that may be meant, the best first.
std::vector<Candidate> Find(const Query& query, std::span<const core::Event> events);

}  // namespace kesp::calendar
