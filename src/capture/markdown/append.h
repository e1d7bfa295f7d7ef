// Adds text to files that other programs read and write, too.
#pragma once

#include <string>
#include <string_view>

#include "base/context.h"

namespace kesp::capture::markdown {

// Adds `text` to the end of the file `path` below `folder`, on a line of its own. Whoever reads the file sees it as it
// was or with the whole text, and what others write meanwhile stays; an error says that they never pause. Missing
// folders are made. Links are followed only to folders below `folder`; whatever else they say, nothing outside it
// changes.
//
// Calls may come from any thread, also for the same file under different names.
Result<> Append(const Context& ctx, const std::string& folder, const std::string& path, std::string_view text);

}  // namespace kesp::capture::markdown
