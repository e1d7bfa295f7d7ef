// Files of one JSON value a line, the form of everything that outlives the program.
#pragma once

#include <functional>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "base/file.h"
#include "base/json.h"

namespace kesp::store {

// Takes one line without its line end.
using OnLine = Procedure<std::string_view>;

// The payload of an append that was refused for its length.
struct LineTooLarge : Error::Detail {};

// One file that this process alone writes. Its owner makes one call at a time.
class Lines final {
 public:
  // Keeps the lock. The file need not exist.
  Lines(file::FolderLock folder, std::string_view name) : folder_(std::move(folder)), path_(folder_.Path(name)) {}

  const std::string& path() const { return path_; }

  // Hands out every line that is not blank, in order, a last one that was cut off included; a missing file has none.
  Result<> Load(const OnLine& on_line) const;

  // Adds one line, also after one that was cut off. It is on the disk when this returns without an error, and leaves no
  // trace otherwise. A line of more than `limit` bytes is refused; 0 is no limit.
  Result<> Append(std::string_view line, size_t limit = 0) const;

  template <json::Record T>
  Result<> Append(const T& record, size_t limit = 0) const {
    return Append(json::Write(record), limit);
  }

  // Puts the lines that `write` hands to its argument in place of the whole file, all at once (file::Replace).
  using Put = std::function<Result<>(std::string_view line)>;
  Result<> Rewrite(const std::function<Result<>(const Put&)>& write) const;

  // The same with a line for each record of a range.
  template <std::ranges::input_range Records>
    requires json::Record<std::ranges::range_value_t<Records>>
  Result<> Rewrite(Records&& records) const {
    return Rewrite([&records](const Put& put) -> Result<> {
      for (const auto& record : records) TRY(put(json::Write(record)));
      return {};
    });
  }

 private:
  file::FolderLock folder_;
  std::string path_;
};

// Hands out the lines of any file likewise. A missing file is an error.
Result<> ReadLines(const std::string& path, const OnLine& on_line);

}  // namespace kesp::store
