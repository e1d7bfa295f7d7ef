// Mails that nobody wrote by hand.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/http/message.h"

namespace kesp::mail {

// "newsletter", "notification", or empty for a personal mail. `newsletter_senders` holds addresses, or parts of them.
std::string_view Classify(const http::Headers& headers, const std::vector<std::string>& labels, std::string_view sender,
                          const std::vector<std::string>& newsletter_senders);

// Whether an address looks like that of a program: "no-reply@…", "newsletter@…".
bool IsProgram(std::string_view address);

}  // namespace kesp::mail
