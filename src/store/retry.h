// Work that failed for a passing reason and is tried again later: a target out of reach, a recording not yet
// transcribed. What is queued is on the disk and outlives the program.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/time.h"
#include "core/action.h"
#include "core/request.h"
#include "store/lines.h"

namespace kesp::store {

// What a job does. The queue finds the handler by it and attaches no other meaning.
using RetryKind = std::string;
namespace retry_kind {
inline constexpr char kTarget[] = "target";  // an action whose target failed
inline constexpr char kSpeech[] = "stt";     // a recording that could not be transcribed
inline constexpr char kRoute[] = "route";    // a capture that a routing target did not take
}  // namespace retry_kind

struct RetryJob {
  std::string id;
  RetryKind kind;
  core::Request request;
  std::optional<core::Action> action;
  int64_t index = 0;     // place of the action in its card
  std::string target;    // name of the target that the work is meant for
  std::string file;      // name of the stored recording
  int64_t attempts = 0;  // those so far, the one before the job was queued included
  Time first;            // when it was queued
  Time next;             // when it is due
  std::string error;     // of the latest attempt
};
const json::Table& JsonTable(const RetryJob*);

// The wait after so many attempts: one minute, doubled by each attempt after the first up to `longest`.
Duration Backoff(int64_t attempts, Duration longest);

// Every change is in the file before the call returns. Handlers are called outside the locks. All operations but Handle
// and GiveUp may run at once from any thread; those that change nothing never wait for the disk.
class RetryQueue final {
 public:
  static constexpr Duration kLongestWait = std::chrono::hours(1);
  static constexpr Duration kGiveUpAfter = std::chrono::hours(24);

  // Does the work of a job again; the job leaves the queue when there is no error.
  using Handler = std::function<Result<>(const Context&, const RetryJob&)>;

  // Reads the queue of the folder. Lines that are no jobs stay there: another version may know them.
  static Result<std::unique_ptr<RetryQueue>> Open(const file::FolderLock& folder, Now now = SystemNow);

  // Set before the first Tick: who does the jobs of a kind, and who takes a job that still fails after kGiveUpAfter, or
  // at once after an error that `is_final`. A job that cannot be given up stays, and is tried once every kLongestWait.
  void Handle(RetryKind kind, Handler handler);
  void GiveUp(Handler handler, std::function<bool(const Error&)> is_final = {});

  // Queues a job, due after its first wait. An id that is queued already changes nothing; after an error the job is
  // not queued.
  Result<> Add(RetryJob job);

  // Every queued job, oldest first.
  std::vector<RetryJob> Pending() const;

  // Whether there is a queued job that `fits`, which must not call back.
  bool Has(const std::function<bool(const RetryJob&)>& fits) const;

  // Runs each job that is due once, oldest first, and gives back how many that were. Stops when the context ends; a
  // job that failed after that stays as it was.
  size_t Tick(const Context& ctx);

  // Ticks now and then after every `period`, until the context ends.
  void Run(const Context& ctx, Duration period);

 private:
  RetryQueue(const file::FolderLock& folder, Now now);

  std::vector<RetryJob> TakeDue();
  void Try(const Context& ctx, RetryJob job);
  Result<> Call(const Context& ctx, const RetryJob& job) const;
  void Remove(const std::string& id);
  void Put(RetryJob job);             // `saving_` is held
  void Erase(const std::string& id);  // `saving_` is held
  Result<> Save() const;              // `saving_` is held
  void SaveOrLog() const;             // `saving_` is held

  const Now now_;
  const Lines file_;
  std::vector<std::string> unreadable_;  // lines of the file, written back behind the jobs; set by Open
  std::map<RetryKind, Handler> handlers_;
  Handler give_up_;
  std::function<bool(const Error&)> is_final_;

  // Held from a change of the jobs until it is in the file. Taken before `mutex_`.
  std::mutex saving_;

  mutable std::mutex mutex_;              // guards what stands below, and is never held while the disk is touched
  std::map<std::string, RetryJob> jobs_;  // by id
  std::set<std::string> taken_;           // ids that a Tick under way has taken
};

}  // namespace kesp::store
