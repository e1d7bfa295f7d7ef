#include "capture/markdown/append.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <set>
#include <utility>

#include "base/file.h"

namespace kesp::capture::markdown {
namespace {

namespace fs = std::filesystem;

// Keeps everybody else away from a file, given without links in its path, while this object lives.
class Turn final {
 public:
  explicit Turn(std::string path) : path_(std::move(path)) {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return taken_.insert(path_).second; });
  }
  ~Turn() {
    const std::unique_lock lock(mutex_);
    taken_.erase(path_);
    changed_.notify_all();
  }

  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  inline static std::mutex mutex_;  // guards `taken_`
  inline static std::condition_variable changed_;
  inline static std::set<std::string> taken_;

  const std::string path_;
};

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

struct Content {
  std::string text;
  mode_t mode = 0600;
};

Result<Content> ReadOld(const std::string& path) {
  struct stat info;
  if (::lstat(path.c_str(), &info) != 0) {
    if (errno == ENOENT) return Content();
    return file::SystemError("stat", path);
  }
  if (!S_ISREG(info.st_mode)) return Error(fs::path(path).filename().string() + " is not a regular file");
  std::string text = TRY(file::Read(path));
  return Content{std::move(text), info.st_mode & 0777};
}

Result<> Write(const std::string& path, const Content& content) {
  // Hidden, and under a new name each time: the folder belongs to other programs, too.
  std::string temporary = file::Parent(path) + "/.kesp-XXXXXX.tmp";
  file::Handle handle(::mkostemps(temporary.data(), 4, O_CLOEXEC));
  if (handle.get() < 0) return file::SystemError("create", temporary);
  const auto fill = [&]() -> Result<> {
    TRY(file::WriteAll(handle, temporary, content.text));
    if (::fchmod(handle.get(), content.mode) != 0) return file::SystemError("chmod", temporary);
    if (::fsync(handle.get()) != 0) return file::SystemError("sync", temporary);
    TRY(handle.Close(temporary));
    if (std::rename(temporary.c_str(), path.c_str()) != 0) return file::SystemError("rename", temporary);
    return {};
  };
  Result<> written = fill();
  if (!written) ::unlink(temporary.c_str());
  return written;
}

}  // namespace

Result<> Append(const std::string& folder, const std::string& path, std::string_view text) {
  TRY(MakeFolder(folder));
  const fs::path wanted = (fs::path(folder) / path).parent_path();
  const fs::path root = TRY(Resolve(folder));
  const fs::path parent = TRY(Resolve(wanted));
  // Before anything below the folder is made.
  if (*parent.lexically_relative(root).begin() == "..") return Error(wanted.string() + " leaves the directory");

  const std::string place = parent / fs::path(path).filename();
  const Turn turn(place);
  TRY(MakeFolder(parent));
  Content content = TRY(ReadOld(place));
  if (!content.text.empty() && !content.text.ends_with('\n')) content.text += '\n';
  content.text += text;
  TRY(Write(place, content));
  // The text is in the file; a file system that cannot promise its name for the future changes nothing about that.
  (void)file::SyncFolder(parent);
  return {};
}

}  // namespace kesp::capture::markdown
