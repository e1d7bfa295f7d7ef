// The key that seals the secrets in the store of a device.
#pragma once

#include <string>

#include "base/error.h"

namespace kesp::messaging::matrix::e2ee {

// Of a file that nobody else may read: at least 32 bytes, as they are or in Base64.
Result<std::string> ReadPickleKey(const std::string& path);

}  // namespace kesp::messaging::matrix::e2ee
