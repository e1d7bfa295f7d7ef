/*
 * Gathers lines in an open batch and lets one of the waiting threads append the whole batch for
 * the others. Whoever finds no write going on closes the batch. What is added meanwhile goes into
 * the next one.
 */
#include "store/line_queue.h"

#include "base/guard.h"

namespace kesp::store {

LineQueue::Place LineQueue::Add(std::string_view line) {
  const std::unique_lock lock(mutex_);
  std::string& text = open_->text;
  if (!text.empty()) text += '\n';
  text += line;
  return open_;
}

Result<> LineQueue::Write(const Place& place) {
  std::unique_lock lock(mutex_);
  // A batch that is untried while nobody writes can only be the open one.
  place->changed.wait(lock, [&] { return place->written || !is_writing_; });
  if (place->written) return *place->written;

  open_ = std::make_shared<Batch>();
  is_writing_ = true;
  lock.unlock();
  const Result<> written =
      Do("append", [&]() -> Result<> { return place->text.empty() ? Result<>() : file_.Append(place->text); });
  lock.lock();
  is_writing_ = false;
  place->written = written;
  place->changed.notify_all();
  open_->changed.notify_one();  // writes the next batch
  return written;
}

const Lines& LineQueue::Settled() {
  std::unique_lock lock(mutex_);
  const Place last = open_;
  lock.unlock();
  const Result<> written = Write(last);  // whoever added a line hears of it
  return file_;
}

}  // namespace kesp::store
