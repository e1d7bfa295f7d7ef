// What people say about their chats: whose one is, and which they like best. It is kept after a yes.
#pragma once

#include "messaging/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// "Anna ist anna_b auf Telegram"
Reply AskToLink(const Road& road, messaging::Service& chats, Command command);

// "Vergiss die Verknüpfung mit Anna"
Reply AskToUnlink(const Road& road, messaging::Service& chats, Command command);

// "Schreib Anna ab jetzt per Signal"
Reply AskForDefault(const Road& road, messaging::Service& chats, Command command);

// Keeps what stands in the action of one of them.
Reply KeepSetting(messaging::Service& chats, const Command& command);

}  // namespace kesp::pipeline
