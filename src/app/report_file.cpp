/*
 * Opens the target of a report early and fills it later, in one go. Open only proves that the path
 * can be written, and Write decides by what the handle turns out to be: standard output itself, a
 * regular file, or something else such as a device.
 */
#include "app/report_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

namespace kesp::app {
namespace {

// Device and inode together name a file, whatever path led to it.
bool IsSame(const struct stat& a, const struct stat& b) { return a.st_dev == b.st_dev && a.st_ino == b.st_ino; }

}  // namespace

Result<ReportFile> ReportFile::Open(const std::string& path) {
  // Without O_TRUNC an older report outlives a run that fails before Write.
  file::Handle handle(::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0644));
  if (handle.get() < 0) return file::SystemError("open", path);
  return ReportFile(path, std::move(handle));
}

Result<> ReportFile::Write(std::string_view content) {
  struct stat file;
  struct stat output;
  if (::fstat(handle_.get(), &file) != 0) return file::SystemError("stat", path_);
  if (::fstat(STDOUT_FILENO, &output) == 0 && IsSame(file, output)) {
    // Opened anew, a file would be written from its start.
    const bool written = std::fwrite(content.data(), 1, content.size(), stdout) == content.size();
    return written && std::fflush(stdout) == 0 ? Result<>() : file::SystemError("write", path_);
  }
  // Only regular files are emptied; a terminal or pipe has no length to cut.
  if (S_ISREG(file.st_mode) && ::ftruncate(handle_.get(), 0) != 0) return file::SystemError("empty", path_);
  TRY(file::WriteAll(handle_, path_, content));
  // Closing can fail too, so its result is the result of the report.
  return handle_.Close(path_);
}

}  // namespace kesp::app
