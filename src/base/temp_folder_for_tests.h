// Folders for tests and benchmarks, and what can go wrong with them.
#pragma once

#include <sys/fsuid.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>

namespace kesp {

// A new empty folder, removed with all that it holds when this object ends.
class TempFolder final {
 public:
  explicit TempFolder(std::string_view parent = "/tmp") : path_(parent) {
    path_ += "/kesp-XXXXXX";
    if (::mkdtemp(path_.data()) == nullptr) std::abort();
  }
  ~TempFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }

  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  const std::string& path() const { return path_; }
  std::string Path(std::string_view name) const { return path_ + "/" + std::string(name); }

 private:
  std::string path_;
};

// What the calling thread may do in a folder while this object lives, also when it runs as root: with 0300 files can be
// written, but the folder cannot be made durable; with 0500 nothing can be changed.
class FolderRights final {
 public:
  FolderRights(std::string path, mode_t mode) : path_(std::move(path)) {
    const bool owned = ::geteuid() != 0 || ::chown(path_.c_str(), kNobody, kNobody) == 0;
    if (!owned || ::chmod(path_.c_str(), mode) != 0) std::abort();
    if (::geteuid() == 0) ::setfsuid(kNobody);
  }
  ~FolderRights() {
    ::setfsuid(::geteuid());
    const bool restored = ::chmod(path_.c_str(), 0700) == 0 && ::chown(path_.c_str(), ::geteuid(), ::getegid()) == 0;
    if (!restored) std::abort();
  }

  FolderRights(const FolderRights&) = delete;
  FolderRights& operator=(const FolderRights&) = delete;

 private:
  static constexpr uid_t kNobody = 65534;

  std::string path_;
};

// No file of this process grows beyond `size` while this lives: a write that would is cut short, as on a full disk.
class FileSizeLimit final {
 public:
  explicit FileSizeLimit(rlim_t size) : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    ::getrlimit(RLIMIT_FSIZE, &old_);
    const rlimit limit{size, old_.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() {
    ::setrlimit(RLIMIT_FSIZE, &old_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  void (*handler_)(int);
  rlimit old_;
};

}  // namespace kesp
