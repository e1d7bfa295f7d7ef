// Remembers which actions a target has carried out, so that one that comes again is not carried out twice.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/once.h"
#include "store/lines.h"

namespace kesp::capture {

// Keys with the ids that the target gave for them. All operations may run at once from any thread.
class KeyLog final {
 public:
  // Lives in memory alone.
  KeyLog() = default;

  // Keeps the keys in the folder's file `name` too, and begins with those in it. Lines without a key are skipped.
  static Result<std::unique_ptr<KeyLog>> Open(const file::FolderLock& folder, std::string_view name);

  // Gives the id of a key that was carried out, which may be empty. Any other is carried out by `work`, which gives its
  // id; whoever comes with the same key meanwhile waits for that, and tries it anew when it failed. What was carried
  // out but cannot be written down is known as long as the log lives.
  Result<std::string> Once(const Context& ctx, std::string_view key, const std::function<Result<std::string>()>& work);

 private:
  kesp::Once<std::string> ids_;
  std::mutex writing_;  // held while the file is changed
  std::optional<store::Lines> file_;
};

}  // namespace kesp::capture
