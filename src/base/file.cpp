/*
 * Reads, replaces and locks files through POSIX calls, turning failures into errors that carry the
 * errno value. Handle owns a descriptor and closes it once. Replace writes a temporary file beside
 * the target, syncs and closes it, renames it over the target and then syncs the folder, so that
 * readers see either the old content or the new. FolderLock holds an flock for as long as its
 * handle is open.
 */
#include "base/file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <system_error>
#include <vector>

namespace kesp::file {
namespace {

constexpr size_t kPiece = 64 * 1024;

Result<> Sync(const Handle& handle, const std::string& path) {
  if (::fsync(handle.get()) != 0) return SystemError("sync", path);
  return {};
}

Result<> WriteNew(const std::string& path, const std::function<Result<>(const Write&)>& write) {
  Handle handle = TRY(Open(path, O_WRONLY | O_CREAT | O_TRUNC));
  std::string pending;
  TRY(write([&](std::string_view piece) -> Result<> {
    // Small pieces are gathered to save system calls. With 60000 bytes pending, a piece of 10000
    // would pass 65536, so the pending bytes go out first and the piece right after them, which
    // keeps the order.
    if (pending.size() + piece.size() < kPiece) {
      pending += piece;
      return {};
    }
    TRY(WriteAll(handle, path, pending));
    pending.clear();
    return WriteAll(handle, path, piece);  // which may be a whole recording: it is not copied
  }));
  TRY(WriteAll(handle, path, pending));
  // Must come before the rename in Replace; otherwise a crash could leave the final name on a file
  // whose content never reached the disk.
  TRY(Sync(handle, path));
  return handle.Close(path);
}

}  // namespace

bool IsMissing(const Error& error) {
  // As searches the causes too, so a wrapped error is still recognised.
  const Failure* failure = error.As<Failure>();
  return failure != nullptr && failure->code == ENOENT;
}

Error SystemError(std::string_view call, std::string_view path) {
  // Taken first, because building the text may change errno.
  const int code = errno;
  std::string text(call);
  text += ' ';
  text += path;
  text += ": ";
  text += std::generic_category().message(code);
  return Error(std::move(text), Failure(code));
}

Handle::~Handle() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

Handle::Handle(Handle&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

Handle& Handle::operator=(Handle&& other) noexcept {
  // The old descriptor moves into `other` and is closed when that is destroyed.
  std::swap(descriptor_, other.descriptor_);
  return *this;
}

Result<> Handle::Close(std::string_view path) {
  // The member becomes -1 before the outcome is known, so the destructor does not close the same
  // number again, even after a failure.
  if (::close(std::exchange(descriptor_, -1)) != 0) return SystemError("close", path);
  return {};
}

Result<Handle> Open(const std::string& path, int flags) {
  // The mode matters only when the call creates the file: it is then open to its owner alone.
  Handle handle(::open(path.c_str(), flags | O_CLOEXEC, 0600));
  if (handle.get() < 0) return SystemError("open", path);
  return handle;
}

Result<> Read(const Handle& handle, const std::string& path, const std::function<void(std::string_view)>& piece) {
  std::vector<char> buffer(kPiece);
  for (;;) {
    const ssize_t count = ::read(handle.get(), buffer.data(), buffer.size());
    if (count == 0) return {};
    if (count > 0) {
      // The view is good only during the call, since the next read overwrites the buffer.
      piece(std::string_view(buffer.data(), static_cast<size_t>(count)));
    } else if (errno != EINTR) {
      return SystemError("read", path);
    }
  }
}

Result<> WriteAll(const Handle& handle, const std::string& path, std::string_view content) {
  while (!content.empty()) {
    const ssize_t count = ::write(handle.get(), content.data(), content.size());
    if (count >= 0) {
      // A write may take only part of the content; the loop goes on with the rest.
      content.remove_prefix(static_cast<size_t>(count));
    } else if (errno != EINTR) {
      return SystemError("write", path);
    }
  }
  return {};
}

Result<std::string> Read(const std::string& path) {
  const Handle handle = TRY(Open(path, O_RDONLY));
  std::string content;
  TRY(Read(handle, path, [&content](std::string_view piece) { content += piece; }));
  return content;
}

Result<> MakeFolder(const std::string& path) {
  struct stat info;
  if (::stat(path.c_str(), &info) == 0) {
    if (S_ISDIR(info.st_mode)) return {};
    // stat succeeded and left no error code, so the one to report is set by hand.
    errno = ENOTDIR;
    return SystemError("mkdir", path);
  }
  const std::string parent = Parent(path);
  // The recursion ends at an existing folder, or at "/" or ".", which are their own parents.
  if (parent != path) TRY(MakeFolder(parent));
  // EEXIST is accepted because another process may have made the folder since the stat.
  if (::mkdir(path.c_str(), 0700) != 0 && errno != EEXIST) return SystemError("mkdir", path);
  return SyncFolder(parent);
}

std::string ExpandHome(std::string path) {
  const char* const home = std::getenv("HOME");
  // Replaces only the "~": with HOME=/h, "~/token" becomes "/h/token".
  if (path.starts_with("~/") && home != nullptr && *home != '\0') path.replace(0, 1, home);
  return path;
}

std::string Parent(const std::string& path) {
  const size_t slash = path.rfind('/');
  if (slash == std::string::npos) return ".";
  // "a/b" gives "a", while "/a" keeps its slash and gives "/".
  return path.substr(0, slash == 0 ? 1 : slash);
}

Result<> Replace(const std::string& path, const std::function<Result<>(const Write&)>& write) {
  const std::string folder = Parent(path);
  TRY(MakeFolder(folder));
  const std::string temporary = path + ".tmp";
  Result<> written = WriteNew(temporary, write);
  if (written && std::rename(temporary.c_str(), path.c_str()) != 0) written = SystemError("rename", temporary);
  // Up to here the target is untouched, so a failure costs only the temporary file.
  if (!written) {
    ::unlink(temporary.c_str());
    return written;
  }
  const Result<> synced = SyncFolder(folder);
  // The new content is already in place, but its name may not survive a crash. The payload lets
  // callers tell this from a replacement that did not happen.
  if (!synced) return Error(synced.error().text(), NotDurable());
  return {};
}

Result<> Replace(const std::string& path, std::string_view content) {
  return Replace(path, [content](const Write& write) { return write(content); });
}

Result<std::string> SetAside(const std::string& path) {
  std::string aside;
  struct stat taken;
  int number = 0;
  do {
    // Counts up from 1 to the first free name; lstat also sees a symbolic link that leads nowhere
    // as taken.
    aside = path + ".broken-" + std::to_string(++number);
  } while (::lstat(aside.c_str(), &taken) == 0);
  if (std::rename(path.c_str(), aside.c_str()) != 0) return SystemError("rename", path);
  return aside;
}

Result<> SyncFolder(const std::string& path) {
  const Handle handle = TRY(Open(path, O_RDONLY | O_DIRECTORY));
  // EINVAL means that the file system cannot sync a folder, which is accepted.
  if (::fsync(handle.get()) != 0 && errno != EINVAL) return SystemError("sync", path);
  return {};
}

Result<FolderLock> FolderLock::Take(std::string folder) {
  TRY(MakeFolder(folder));
  // A file of its own: network file systems cannot lock a folder.
  const std::string path = folder + "/lock";
  Handle handle = TRY(Open(path, O_RDWR | O_CREAT));
  // LOCK_NB makes the call fail at once instead of waiting. The lock belongs to the open file, so
  // the handle moves into the result to keep it.
  if (::flock(handle.get(), LOCK_EX | LOCK_NB) == 0) return FolderLock(std::move(folder), std::move(handle));
  if (errno != EWOULDBLOCK) return SystemError("lock", path);
  return Error("folder " + folder + " is in use by another process", InUse());
}

std::string FolderLock::Path(std::string_view name) const {
  std::string path = folder_ + '/';
  path += name;
  return path;
}

}  // namespace kesp::file
