// Changes files that other programs read and write, too.
#pragma once

#include <functional>
#include <string>

#include "base/context.h"

namespace kesp::capture::markdown {

// Changes a file's content, which is empty where there is no file. It is called anew when others have changed the file
// meanwhile.
using Changing = std::function<Result<>(std::string& content)>;

// Changes the file `path` below `folder`. Whoever reads it sees it as it was or with the whole change, and what others
// write meanwhile stays; an error says that they never pause. Missing folders are made. Links are followed only to
// folders below `folder`; whatever else they say, nothing outside it changes.
//
// Calls may come from any thread, also for the same file under different names.
Result<> Edit(const Context& ctx, const std::string& folder, const std::string& path, const Changing& change);

}  // namespace kesp::capture::markdown
