// English time phrases as the United States say them: "tomorrow at 5pm", "by end of next week", "every other Monday".
// Any thread may call these at any time.
#pragma once

#include <optional>
#include <string_view>

#include "core/event.h"
#include "core/window.h"
#include "lang/time/extract.h"
#include "lang/time/resolver.h"

namespace kesp::lang::en {

// What the phrase means at `now`, with English reasons.
time::Result ParseTime(std::string_view phrase, const Time& now, core::TimeKind kind, const time::Options& options);

// The time phrase inside an utterance.
std::optional<time::Extraction> ExtractTime(std::string_view utterance, const Time& now, core::TimeKind kind,
                                            const time::Options& options);

// All that a question about this time looks at, which may have passed: "tonight", "last week". Nothing when the
// phrase names none.
std::optional<core::Window> WindowOf(std::string_view phrase, const Time& now, const time::Options& options);

// When the event takes place that is moved to the phrase. What that leaves out is the event's own.
time::Result Moved(std::string_view phrase, const core::Event& event, const Time& now, const time::Options& options);

}  // namespace kesp::lang::en
