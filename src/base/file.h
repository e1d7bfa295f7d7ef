// Files and folders. Folders are made with mode 0700, files with 0600.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"

namespace kesp::file {

// What the system said: the payload of every error of this module.
struct Failure : Error::Detail {
  explicit Failure(int number) : code(number) {}
  int code;  // errno
};

// Whether an error says that a file or folder does not exist.
bool IsMissing(const Error& error);

// The error of a system call that just failed: "open /etc/kesp: Permission denied".
Error SystemError(std::string_view call, std::string_view path);

// A file descriptor that closes itself.
class Handle final {
 public:
  Handle() = default;
  explicit Handle(int descriptor) : descriptor_(descriptor) {}
  ~Handle();
  Handle(Handle&& other) noexcept;
  Handle& operator=(Handle&& other) noexcept;

  int get() const { return descriptor_; }

  // Closes now and says whether the system took it well.
  Result<> Close(std::string_view path);

 private:
  int descriptor_ = -1;
};

// Opens with the flags of open(2), never for child processes.
Result<Handle> Open(const std::string& path, int flags);

// Hands out what follows in the file piece by piece; memory stays small however long the file is. `path` is for errors.
Result<> Read(const Handle& handle, const std::string& path, const std::function<void(std::string_view)>& piece);
Result<> WriteAll(const Handle& handle, const std::string& path, std::string_view content);

// The whole file.
Result<std::string> Read(const std::string& path);

// Makes the folder with all its parents; one that exists is fine.
Result<> MakeFolder(const std::string& path);

// The path with the user's home folder in place of a "~" before its first slash; as it is when the home is unknown.
std::string ExpandHome(std::string path);

// The folder that holds `path`; "." for a bare name.
std::string Parent(const std::string& path);

// The payload of a Replace whose new content is in place, though its name may not outlast a power failure.
struct NotDurable : Error::Detail {};

// Puts a new file in place of `path` all at once: whoever reads sees the old content or the new, also after a crash.
// `write` hands out the content piece by piece through the function it is given. One call at a time for each path.
using Write = std::function<Result<>(std::string_view)>;
Result<> Replace(const std::string& path, const std::function<Result<>(const Write&)>& write);
Result<> Replace(const std::string& path, std::string_view content);

// Gives a file that cannot be used a free name beside its own, such as "state.json.broken-1", and says which. Whoever
// writes the file calls this.
Result<std::string> SetAside(const std::string& path);

// Makes names in the folder durable. File systems that cannot do that are no error.
Result<> SyncFolder(const std::string& path);

// The payload of a lock that another process holds.
struct InUse : Error::Detail {};

// A folder that one process at a time can hold, for the files that it alone may write. Copies share the lock, and
// whoever writes such a file keeps one: it ends with the last of them, and with the process however that ends.
class FolderLock final {
 public:
  // Makes the folder when it is missing. Does not wait: an error with the payload InUse names the folder.
  static Result<FolderLock> Take(std::string folder);

  // The path of a file in the folder.
  std::string Path(std::string_view name) const;

 private:
  FolderLock(std::string folder, Handle handle)
      : folder_(std::move(folder)), handle_(std::make_shared<const Handle>(std::move(handle))) {}

  std::string folder_;
  std::shared_ptr<const Handle> handle_;
};

}  // namespace kesp::file
