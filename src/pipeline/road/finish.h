// The last steps of a request: one question, what is spoken, and what the next utterance may refer to.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "core/card.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Makes the card of what became of its commands, and the device's next session. What the card already says comes first.
// `ctx` holds the request.
void Finish(const Road& road, const Context& ctx, std::vector<Reply> replies, core::Card& card);

// Parts of it that late results take, too.

void AlsoSay(core::Card& card, std::string_view more);

// The next utterance of the session's device may answer the question.
void Open(const Parts& parts, core::Question question, core::Session& session);

// Nobody is asked what the reply asks: its action ends as the question says, and a list is not read on.
void Close(Reply& reply);

// What a reply says, in its own words or else in those of the language, with its question at the end.
std::string Spoken(const Parts& parts, const core::Request& request, const Reply& reply);

// Keeps what ended in the inbox for the user to look at. What cannot be kept has failed, and the reply says so. What
// failed stands in the log.
void Keep(const Parts& parts, const Context& ctx, int place, Reply& reply);

// Tells everybody who listens that a card is new or has changed. Of several events with one id only the first counts.
void Publish(const Parts& parts, const core::Card& card, std::string id);

}  // namespace kesp::pipeline
