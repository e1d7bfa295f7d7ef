/*
 * Keeps failed work in a file and tries it again with growing waits until it succeeds or is given
 * up. Tick takes the jobs that are due, and Try calls the handler, then removes the job or puts it
 * back with a later time. Changes go to `jobs_` first, then the whole file is rewritten. `saving_`
 * is held over both steps and taken before `mutex_`, which guards the short accesses in memory.
 * Handlers run with neither held. Handle and GiveUp take no lock, so they belong before the first
 * Tick.
 */
#include "store/retry.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/guard.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::store {
namespace {

void SortByAge(std::vector<RetryJob>& jobs) { std::ranges::sort(jobs, {}, &RetryJob::first); }

}  // namespace

JSON_FIELDS(RetryJob,
            Field("id", &RetryJob::id),
            Field("kind", &RetryJob::kind),
            Field("request", &RetryJob::request),
            Field("action", &RetryJob::action, kOmitEmpty),
            Field("index", &RetryJob::index, kOmitEmpty),
            Field("target", &RetryJob::target, kOmitEmpty),
            Field("file", &RetryJob::file, kOmitEmpty),
            Field("attempts", &RetryJob::attempts),
            Field("first", &RetryJob::first),
            Field("next", &RetryJob::next),
            Field("error", &RetryJob::error, kOmitEmpty))

Duration Backoff(int64_t attempts, Duration longest) {
  Duration wait = std::chrono::minutes(1);
  // Stops once the longest wait is reached, so a large count neither overflows nor loops for long.
  // With `attempts` at 4 the wait goes from 1 to 2, 4 and 8 minutes, unless `longest` is less.
  for (; attempts > 1 && wait < longest; --attempts) wait = Times(wait, 2);
  return std::min(wait, longest);
}

RetryQueue::RetryQueue(const file::FolderLock& folder, Now now) : now_(std::move(now)), file_(folder, "retry.jsonl") {}

Result<std::unique_ptr<RetryQueue>> RetryQueue::Open(const file::FolderLock& folder, Now now) {
  std::unique_ptr<RetryQueue> queue(new RetryQueue(folder, std::move(now)));
  TRY(queue->file_.Load([&queue](std::string_view line) {
    Result<RetryJob> job = json::Read<RetryJob>(line);
    // A line that cannot be read or has no id is kept as it is, and Save writes it back. Of two
    // lines with one id the later wins.
    if (job && !job->id.empty()) {
      queue->jobs_[job->id] = *std::move(job);
    } else {
      queue->unreadable_.emplace_back(line);
    }
  }));
  return queue;
}

void RetryQueue::Handle(RetryKind kind, Handler handler) { handlers_[std::move(kind)] = std::move(handler); }

void RetryQueue::GiveUp(Handler handler, std::function<bool(const Error&)> is_final) {
  give_up_ = std::move(handler);
  is_final_ = std::move(is_final);
}

Result<> RetryQueue::Add(RetryJob job) {
  if (job.id.empty()) return Error("retry: job without id");
  const std::unique_lock saving(saving_);
  // A job that is already waiting keeps its attempts and times, and the caller hears of success.
  if (jobs_.contains(job.id)) return {};
  const Time now = now_();
  job.attempts = std::max<int64_t>(job.attempts, 1);
  if (!job.first.IsSet()) job.first = now;
  job.next = now + Backoff(job.attempts, kLongestWait);

  // Copied, since the job is moved away and its id is needed to take it back.
  const std::string id = job.id;
  Put(std::move(job));
  Result<> saved = Save();
  if (saved) return {};
  // The caller is told that the job was not taken, so it must not run from memory either.
  Erase(id);
  // The new list may be in place all the same: without this the job would be back after a restart.
  if (saved.error().Is<file::NotDurable>()) SaveOrLog();
  return saved;
}

std::vector<RetryJob> RetryQueue::Pending() const {
  std::vector<RetryJob> jobs;
  {
    const std::unique_lock lock(mutex_);
    std::ranges::copy(std::views::values(jobs_), std::back_inserter(jobs));
  }
  SortByAge(jobs);
  return jobs;
}

bool RetryQueue::Has(const std::function<bool(const RetryJob&)>& fits) const {
  const std::unique_lock lock(mutex_);
  // `fits` runs while `mutex_` is held, so it should be short and leave the queue alone.
  return std::ranges::any_of(std::views::values(jobs_), fits);
}

size_t RetryQueue::Tick(const Context& ctx) {
  const std::vector<RetryJob> due = TakeDue();
  size_t tried = 0;
  while (tried < due.size() && ctx.Alive()) Try(ctx, due[tried++]);
  const std::unique_lock lock(mutex_);
  // Also lets go of jobs that were not tried because the context ended; they stay due for the next
  // Tick.
  for (const RetryJob& job : due) taken_.erase(job.id);
  return tried;
}

void RetryQueue::Run(const Context& ctx, Duration period) {
  for (Result<> alive = ctx.Alive(); alive; alive = Sleep(ctx, period)) Tick(ctx);
}

std::vector<RetryJob> RetryQueue::TakeDue() {
  std::vector<RetryJob> due;
  {
    const std::unique_lock lock(mutex_);
    const Time now = now_();
    for (const auto& [id, job] : jobs_) {
      // A job dated later than a regular wait allows was saved while the clock ran ahead. Without
      // this it would sleep until that wrong time came round.
      const bool clock_was_ahead = job.first > now || job.next > now + kLongestWait;
      // The insert comes last, so only due jobs are marked, and one that another Tick has in hand
      // is skipped.
      if ((job.next <= now || clock_was_ahead) && taken_.insert(id).second) due.push_back(job);
    }
  }
  SortByAge(due);
  return due;
}

// Nobody else changes a job that is taken, so the copy becomes the job's new state.
void RetryQueue::Try(const Context& ctx, RetryJob job) {
  const Result<> done = Call(ctx, job);
  if (done) {
    // One more, since the attempt that just succeeded is not counted in the job yet.
    log::Info("retry: done", {{"id", job.id}, {"target", job.target}, {"attempts", job.attempts + 1}});
    return Remove(job.id);
  }
  if (!ctx.Alive()) return;  // it may have failed for that alone

  const Time now = now_();
  job.first = std::min(job.first, now);  // the clock may have been ahead
  const bool hopeless = now - job.first >= kGiveUpAfter || (is_final_ && is_final_(done.error()));
  ++job.attempts;
  job.error = done.error().text();
  if (hopeless && give_up_) {
    const Result<> given_up = Do("retry give up", [&] { return give_up_(ctx, job); });
    if (given_up) {
      log::Warn("retry: given up",
                {{"id", job.id}, {"target", job.target}, {"attempts", job.attempts}, {"err", job.error}});
      return Remove(job.id);
    }
    if (!ctx.Alive()) return;
    job.error += "; give up failed: " + given_up.error().text();
  }
  // A hopeless job gets here when there is no `give_up_` or when that failed. It is not dropped,
  // but tried on at the longest wait.
  job.next = now + (hopeless ? kLongestWait : Backoff(job.attempts, kLongestWait));

  // Taken only now, so that a slow handler does not hold up Add.
  const std::unique_lock saving(saving_);
  Put(std::move(job));
  SaveOrLog();
}

Result<> RetryQueue::Call(const Context& ctx, const RetryJob& job) const {
  const auto handler = handlers_.find(job.kind);
  // Treated like a failure of the handler, so the job goes through the same waits and the same
  // giving up.
  if (handler == handlers_.end()) return Error("retry: no handler for " + text::Quote(job.kind));
  return Do("retry " + job.kind, [&] { return handler->second(ctx, job); });
}

void RetryQueue::Remove(const std::string& id) {
  const std::unique_lock saving(saving_);
  Erase(id);
  SaveOrLog();
}

void RetryQueue::Put(RetryJob job) {
  const std::unique_lock lock(mutex_);
  jobs_.insert_or_assign(job.id, std::move(job));
}

void RetryQueue::Erase(const std::string& id) {
  const std::unique_lock lock(mutex_);
  jobs_.erase(id);
}

// Whoever holds `saving_` may read the jobs: nobody else changes them.
Result<> RetryQueue::Save() const {
  return file_.Rewrite([this](const Lines::Put& put) -> Result<> {
    for (const RetryJob& job : std::views::values(jobs_)) TRY(put(json::Write(job)));
    for (const std::string& line : unreadable_) TRY(put(line));
    return {};
  });
}

void RetryQueue::SaveOrLog() const {
  const Result<> saved = Save();
  // Memory is then ahead of the file. Each save writes the whole list, so the next one that
  // succeeds catches up.
  if (!saved) log::Error("retry: saving the queue failed", {{"path", file_.path()}, {"err", saved.error()}});
}

}  // namespace kesp::store
