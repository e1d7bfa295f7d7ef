// Mails as Gmail hands them out.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"
#include "base/zone.h"
#include "mail/message.h"

namespace kesp::mail {

// Whatever a stranger's mail holds; `newsletter_senders` as Classify takes them.
Message ReadMessage(const json::Value& message, const Zone& zone, const std::vector<std::string>& newsletter_senders);

}  // namespace kesp::mail
