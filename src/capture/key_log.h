// Remembers which actions a target has carried out, so that one that comes again is not carried out twice.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "store/lines.h"

namespace kesp::capture {

// Keys with the ids that the target gave for them. All operations may run at once from any thread. A Get and the Put
// after it are two steps: a target that must not do a thing twice at once keeps others out in between.
class KeyLog final {
 public:
  // Lives in memory alone.
  KeyLog() = default;

  // Reads the file `name` of `folder`, which outlives the log. Lines without a key are skipped.
  static Result<std::unique_ptr<KeyLog>> Open(const file::FolderLock& folder, std::string_view name);

  // The id of a key that was carried out, which may be empty; none for any other key.
  std::optional<std::string> Get(std::string_view key) const;

  // After an error the key is known as long as the log lives, but not to the next one.
  Result<> Put(std::string_view key, std::string_view id);

 private:
  std::optional<store::Lines> file_;

  mutable std::mutex mutex_;  // guards what follows, and the file
  std::map<std::string, std::string, std::less<>> ids_;
};

}  // namespace kesp::capture
