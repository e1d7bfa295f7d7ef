// Messages of others: read out, marked as read, and what documents say.
#pragma once

#include "messaging/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

Reply ReadMessages(const Road& road, messaging::Service& chats, Command command);
Reply MarkRead(const Road& road, messaging::Service& chats, Command command);
Reply Summarize(const Road& road, messaging::Service& chats, Command command);

// Notes what of the action was heard, which the next utterance may speak of, and gives the chats that this card read.
std::vector<messaging::Group> NoteHeard(const core::Action& action, const Time& at, core::Session& session);

}  // namespace kesp::pipeline
