// What is said while a question of kesp's is open.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/context.h"
#include "core/card.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// What the answer to the session's question leads to, or nothing for a new request, which closes the question. Whoever
// answers or closes it takes it out of the session in one step, so a second "Ja" finds none. It stays open after noise,
// and after a "Stopp" for something else: a domain that takes "system.stop" hears it first, and leaves it when nothing
// rings. It also stays open for whoever was asked in private, whatever a voice that nobody knows or a public room says
// to it; only a no counts from everybody.
//
// `ctx` holds the request and its session, and from then on the session without the question. A new request loses the
// no at its start, which was the answer: "Nein, mach das Licht aus".
std::optional<Reply> Answered(const Road& road, Context& ctx, core::Card& card);

// Asks once more what a new request closed that turned out to be no command. When it was one, a later yes hears that
// nothing waits for it. `ctx` is as Answered left it, and `replies` are those to the request.
void TakeUpQuestion(const Parts& parts, Context& ctx, std::vector<Reply>& replies, core::Card& card);

// All that was said for the request so far: its own words and, in a dialogue, those of the answers behind them.
std::string AllSaid(const Context& ctx);

}  // namespace kesp::pipeline
