// Files that are sent to encrypted rooms.
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"
#include "base/json.h"

namespace kesp::messaging::matrix::e2ee {

// The file in these bytes, which a homeserver keeps. `keys` is the "file" of the event that it came with.
Result<std::string> OpenAttachment(const json::Value& keys, std::string_view bytes);

}  // namespace kesp::messaging::matrix::e2ee
