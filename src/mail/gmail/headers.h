// Headers of mails as people read them, whatever strangers put there. Any thread may call these at any time.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "mail/message.h"

namespace kesp::mail {

// With its encoded words decoded: "=?utf-8?q?Gr=C3=BC=C3=9Fe?=" is "Grüße".
std::string ReadText(std::string_view header);

// Those of groups too. Addresses are in lower case; what is no address is left out.
std::vector<Address> ReadAddresses(std::string_view header);

// The unset time for what is no date.
Time ReadDate(std::string_view header);

}  // namespace kesp::mail
