/*
 * Finds what has outlived its keep time and has it removed. Sweep reads the clock and asks for the
 * needed names once, then goes through recordings, cards and tasks, and gathers failures in one
 * list instead of stopping. Recordings are files that it removes itself, judged by name and time
 * of last modification; cards and tasks are left to the callbacks. Run repeats this until its
 * context ends.
 */
#include "store/retention.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "base/file.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::store {
namespace {

// The names in a folder, sorted; none when it does not exist.
Result<std::vector<std::string>> List(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code code;
  for (std::filesystem::directory_iterator entry(folder, code), end; !code && entry != end; entry.increment(code)) {
    names.push_back(entry->path().filename().string());
  }
  // The loop also ends when a step fails, so `code` is looked at here. A missing folder passes
  // with no names.
  if (code && code != std::errc::no_such_file_or_directory) {
    return Error(Format("list {}: {}", folder, code.message()), file::Failure(code.value()));
  }
  std::ranges::sort(names);
  return names;
}

bool IsFileBefore(const std::string& path, const Time& before) {
  struct stat info;
  // lstat does not follow links, so a link stays, like a folder. What cannot be examined stays
  // too.
  if (::lstat(path.c_str(), &info) != 0 || !S_ISREG(info.st_mode)) return false;
  return Time(info.st_mtim.tv_sec, static_cast<int32_t>(info.st_mtim.tv_nsec)) < before;
}

size_t SweepRecordings(const std::string& folder, const Time& before, const Retention::Names& needed,
                       std::vector<Error>& errors) {
  const Result<std::vector<std::string>> names = List(folder);
  if (!names) {
    errors.push_back(names.error());
    return 0;
  }
  size_t removed = 0;
  for (const std::string& name : *names) {
    const std::string path = folder + '/' + name;
    // "open.item.wav" is looked up as "open.item"; a name without a dot is taken whole.
    if (needed.contains(name.substr(0, name.rfind('.'))) || !IsFileBefore(path, before)) continue;
    if (::unlink(path.c_str()) == 0) {
      ++removed;
    } else {
      errors.push_back(file::SystemError("remove", path));
    }
  }
  return removed;
}

size_t Count(const Result<size_t>& pruned, std::vector<Error>& errors) {
  if (!pruned) errors.push_back(pruned.error());
  return pruned.value_or(0);
}

}  // namespace

Swept Retention::Sweep() const {
  const Time time = now();
  // Asked before anything is removed; without the callback nothing is spared.
  const Names names = needed ? needed() : Names();
  std::vector<Error> errors;
  Swept swept;
  if (keep_recordings > Duration() && !recordings.empty()) {
    swept.recordings = SweepRecordings(recordings, time - keep_recordings, names, errors);
  }
  if (keep_cards > Duration()) {
    const Time before = time - keep_cards;
    const KeepCard keep = [&names](const core::Card& card) { return names.contains(card.request_id); };
    if (prune_cards) swept.cards = Count(prune_cards(before, keep), errors);
    // Gets no `keep`: the needed names do not spare tasks.
    if (prune_tasks) swept.tasks = Count(prune_tasks(before), errors);
  }
  swept.outcome = Combine(std::move(errors));
  return swept;
}

void Retention::Run(const Context& ctx) const {
  if (!Enabled()) return;
  // The day is counted from the end of a sweep, so the sweeps of one Run do not overlap.
  for (Result<> alive = ctx.Alive(); alive; alive = Sleep(ctx, std::chrono::hours(24))) {
    const Swept swept = Sweep();
    if (!swept.outcome) log::Error("retention sweep", {{"err", swept.outcome.error()}});
    if (swept.recordings + swept.cards + swept.tasks == 0) continue;
    log::Info("retention sweep", {{"audio", swept.recordings}, {"cards", swept.cards}, {"tasks", swept.tasks}});
  }
}

}  // namespace kesp::store
