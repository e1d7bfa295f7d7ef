// One file to which many threads append at once. What comes while the disk is busy is written together, with one sync:
// nobody waits for more than two.
//
//   lock.lock();
//   …                                                        // changes in memory, in the order of the lines
//   const LineQueue::Place place = queue.Add(json::Write(record));
//   lock.unlock();
//   return queue.Write(place);
#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "store/lines.h"

namespace kesp::store {

// All operations may run at once from any thread.
class LineQueue final {
  struct Batch {
    std::string text;                 // lines, with an end between two
    std::optional<Result<>> written;  // once it was tried
    std::condition_variable changed;  // for those who wait for this batch alone
  };

 public:
  using Place = std::shared_ptr<Batch>;

  explicit LineQueue(Lines file) : file_(std::move(file)) {}

  // Gives a line its place in the file, behind all that were added before. Waits for nothing.
  Place Add(std::string_view line);

  // Returns when the line is on the disk, or cannot be written, and then leaves no trace there.
  Result<> Write(const Place& place);

  // The file, with all that was added. Whoever reads or rewrites it lets nobody add anything meanwhile.
  const Lines& Settled();

 private:
  const Lines file_;

  std::mutex mutex_;                        // guards what stands below, and is never held while the disk is touched
  Place open_ = std::make_shared<Batch>();  // takes further lines
  bool is_writing_ = false;                 // all batches before the open one were tried when not
};

}  // namespace kesp::store
