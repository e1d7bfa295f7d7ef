// How targets that keep what they are given look through it.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/error.h"
#include "core/action.h"
#include "core/event.h"
#include "core/window.h"

namespace kesp::capability {

// The event that these parameters tell of: "title", "location", and "time" with "start" and "end", or with the "date"
// of a whole day and, if it lasts longer, its "end". Days are those of `zone`.
core::Event EventOf(const core::Params& params, const Zone& zone);

// What a query asks for: the stored actions of one capability, of to-dos those of the person whom it names, of a list
// what stands on that or on none in particular, of events those of the time that it looks at.
class Question final {
 public:
  explicit Question(const core::Action& query);

  // By what is quickly told of an action …
  bool IsAnsweredBy(std::string_view capability, std::string_view person) const {
    return !capability_.empty() && capability == capability_ && (person_.empty() || person == person_);
  }

  // … and by the rest. Of a series only the first time counts.
  bool IsAbout(const core::Params& stored) const;

  // The event that was stored with these parameters.
  core::Event EventOf(const core::Params& stored) const { return capability::EventOf(stored, time_.from.zone()); }

 private:
  const std::string_view capability_;  // none when empty
  const std::string person_;           // everybody when empty
  const std::string list_;             // in lower case; all lists when empty
  const core::Window time_;
  const bool any_time_;
};

// The line by which a stored action is read out.
std::string AnswerLine(std::string_view capability, const core::Params& params);

// Which of these titles a spoken one means, by its place: the same, or else the only one that holds it. An error, which
// calls them by `name`, is final: what is stored later is something else.
Result<size_t> FindTitle(std::span<const std::string> titles, std::string_view spoken, std::string_view name);

}  // namespace kesp::capability
