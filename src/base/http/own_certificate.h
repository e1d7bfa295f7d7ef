// A certificate that a server makes for itself, where no authority vouches for it.
#pragma once

#include <string>
#include <string_view>

#include "base/http/stream.h"

namespace kesp::http {

// The certificate in the folder's files NAME.crt and NAME.key. Where there is none yet, one is made for the names and
// addresses that this machine has now; it counts for two years.
Result<Certificate> OwnCertificate(const std::string& folder, std::string_view name);

}  // namespace kesp::http
