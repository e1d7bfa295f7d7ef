// Messages and reactions, from what was said to the chat.
#pragma once

#include <functional>
#include <optional>

#include "messaging/polish.h"
#include "messaging/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Finds who is meant and the way there, and reads back what is to be sent. Chat and message stand in the action from
// then on, so that a yes sends just that. `others` may know another way to somebody whom no chat reaches. Nothing when
// the message is not one for a chat.
std::optional<Reply> Prepare(const Road& road, messaging::Service& chats, messaging::Polisher& polisher,
                             Command command, const std::function<std::optional<Reply>()>& others);

// Sends what stands in the action.
Reply Deliver(const Road& road, messaging::Service& chats, Command command);

}  // namespace kesp::pipeline
