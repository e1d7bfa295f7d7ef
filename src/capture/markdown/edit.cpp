#include "capture/markdown/edit.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "base/file.h"
#include "base/keyed_mutex.h"

namespace kesp::capture::markdown {
namespace {

namespace fs = std::filesystem;

using State = struct stat;  // of a file

constexpr int kMostTries = 10;

// The payload of a write that was given up because somebody else has changed the file since it was read.
struct Changed : Error::Detail {};

// `path` without links, as far as it exists.
Result<fs::path> Resolve(const fs::path& path) {
  std::error_code failure;
  fs::path resolved = fs::weakly_canonical(path, failure);
  if (failure) return Error("resolve " + path.string() + ": " + failure.message());
  return resolved;
}

// Makes the folder with its parents. One that the system cannot promise for the future takes entries all the same.
Result<> MakeFolder(const fs::path& path) {
  if (path.has_relative_path()) TRY(MakeFolder(path.parent_path()));
  const Result<> made = file::MakeFolder(path);
  std::error_code ignored;
  return fs::is_directory(path, ignored) ? Result<>() : made;
}

// The file itself, not what a link points to. A missing one is taken for an empty one.
Result<State> Look(const std::string& path) {
  State info = {};
  if (::lstat(path.c_str(), &info) == 0) return info;
  if (errno != ENOENT) return file::SystemError("stat", path);
  info.st_mode = S_IFREG | 0600;
  return info;
}

bool AreOne(const State& a, const State& b) {
  return a.st_ino == b.st_ino && a.st_size == b.st_size && a.st_mtim.tv_sec == b.st_mtim.tv_sec &&
         a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

// Puts `content` in place of the file, unless that is no longer the `old` one.
Result<> Write(const std::string& path, const State& old, std::string_view content) {
  // Hidden, and under a new name each time: the folder belongs to other programs, too.
  std::string temporary = file::Parent(path) + "/.kesp-XXXXXX.tmp";
  file::Handle handle(::mkostemps(temporary.data(), 4, O_CLOEXEC));
  if (handle.get() < 0) return file::SystemError("create", temporary);
  const auto fill = [&]() -> Result<> {
    TRY(file::WriteAll(handle, temporary, content));
    if (::fchmod(handle.get(), old.st_mode & 0777) != 0) return file::SystemError("chmod", temporary);
    if (::fsync(handle.get()) != 0) return file::SystemError("sync", temporary);
    TRY(handle.Close(temporary));
    const State now = TRY(Look(path));
    if (!AreOne(old, now)) return Error(fs::path(path).filename().string() + " keeps changing", Changed());
    if (std::rename(temporary.c_str(), path.c_str()) != 0) return file::SystemError("rename", temporary);
    return {};
  };
  Result<> written = fill();
  if (!written) ::unlink(temporary.c_str());
  return written;
}

// What others added to the old file just before it was replaced goes into the new one, too.
void CatchUp(const file::Handle& old, const std::string& path) {
  const Result<file::Handle> file = file::Open(path, O_WRONLY | O_APPEND);
  if (file) (void)file::Read(old, path, [&](std::string_view late) { (void)file::WriteAll(*file, path, late); });
}

Result<> EditOnce(const std::string& path, const Changing& change) {
  const State state = TRY(Look(path));  // before it is read, so that no change goes unnoticed
  if (!S_ISREG(state.st_mode)) return Error(fs::path(path).filename().string() + " is not a regular file");
  const Result<file::Handle> old = file::Open(path, O_RDONLY);
  if (!old && !file::IsMissing(old.error())) return old.error();
  std::string content;
  if (old) TRY(file::Read(*old, path, [&content](std::string_view piece) { content += piece; }));
  TRY(change(content));
  TRY(Write(path, state, content));
  // The change is in the file; a file system that cannot promise its name for the future changes nothing about that.
  (void)file::SyncFolder(file::Parent(path));
  if (old) CatchUp(*old, path);
  return {};
}

}  // namespace

Result<> Edit(const Context& ctx, const std::string& folder, const std::string& path, const Changing& change) {
  TRY(MakeFolder(folder));
  const fs::path wanted = (fs::path(folder) / path).parent_path();
  const fs::path root = TRY(Resolve(folder));
  const fs::path parent = TRY(Resolve(wanted));
  // Before anything below the folder is made.
  if (*parent.lexically_relative(root).begin() == "..") return Error(wanted.string() + " leaves the directory");

  const std::string place = parent / fs::path(path).filename();
  static KeyedMutex turns;
  const KeyedMutex::Hold turn = TRY(turns.Lock(ctx, place));
  TRY(MakeFolder(parent));
  Result<> written = EditOnce(place, change);
  for (int tries = 1; tries < kMostTries && !written && written.error().Is<Changed>(); ++tries) {
    written = EditOnce(place, change);
  }
  return written;
}

}  // namespace kesp::capture::markdown
