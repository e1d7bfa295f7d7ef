/*
 * Extends, replaces and reads files line by line, prepared for a last line that was cut off.
 * Append looks at the last byte, ends a torn line where needed, syncs, and cuts the file back on
 * failure. Reading joins pieces into lines and passes on an unfinished last one.
 */
#include "store/lines.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/text.h"

namespace kesp::store {
namespace {

void HandOut(std::string_view line, const OnLine& on_line) {
  // Takes off all line ends at the back but no blanks: " 2 \r\r" becomes " 2 ".
  line = text::TrimEnd(line, "\r\n");
  if (!text::Trim(line).empty()) on_line(line);
}

Result<file::Handle> OpenToExtend(const std::string& path) {
  constexpr int kFlags = O_RDWR | O_APPEND | O_CREAT;
  Result<file::Handle> handle = file::Open(path, kFlags);
  // O_CREAT makes the file itself, so what is missing here is its folder.
  if (handle || !file::IsMissing(handle.error())) return handle;
  TRY(file::MakeFolder(file::Parent(path)));
  return file::Open(path, kFlags);
}

Result<> WriteDurably(file::Handle handle, const std::string& path, std::string_view content, bool is_new) {
  TRY(file::WriteAll(handle, path, content));
  if (::fdatasync(handle.get()) != 0) return file::SystemError("sync", path);
  TRY(handle.Close(path));
  // A new file needs its name on the disk too, which the sync of its content does not promise.
  return is_new ? file::SyncFolder(file::Parent(path)) : Result<>();
}

}  // namespace

Result<> Lines::Load(const OnLine& on_line) const {
  Result<> read = ReadLines(path_, on_line);
  return !read && file::IsMissing(read.error()) ? Result<>() : read;
}

Result<> Lines::Append(std::string_view line, size_t limit) const {
  if (limit > 0 && line.size() > limit) {
    return Error(Format("jsonl: line too large ({} bytes, limit {})", line.size(), limit), LineTooLarge());
  }
  file::Handle handle = TRY(OpenToExtend(path_));
  struct stat info;
  if (::fstat(handle.get(), &info) != 0) return file::SystemError("stat", path_);
  const off_t length = info.st_size;
  // Stays so for an empty file, which then gets no line end in front. After "first\n{\"torn" it
  // becomes 'n', and "\nsecond\n" is added.
  char last = '\n';
  if (length > 0 && ::pread(handle.get(), &last, 1, length - 1) != 1) return file::SystemError("read", path_);

  std::string ended(last == '\n' ? "" : "\n");
  ended += line;
  ended += '\n';
  // A file that exists but is empty counts as new, since whoever made it may not have come to sync
  // the folder.
  Result<> written = WriteDurably(std::move(handle), path_, ended, length == 0);
  // Where cutting back fails too, the next call finds a line without its end and begins with one.
  if (!written) (void)::truncate(path_.c_str(), length);
  return written;
}

Result<> Lines::Rewrite(const std::function<Result<>(const Put&)>& write) const {
  return file::Replace(path_, [&write](const file::Write& out) {
    return write([&out](std::string_view line) -> Result<> {
      TRY(out(line));
      return out("\n");
    });
  });
}

Result<> ReadLines(const std::string& path, const OnLine& on_line) {
  const file::Handle handle = TRY(file::Open(path, O_RDONLY));
  std::string line;
  const auto take = [&](std::string_view piece) {
    for (size_t end; (end = piece.find('\n')) != piece.npos; piece.remove_prefix(end + 1)) {
      line += piece.substr(0, end);
      HandOut(line, on_line);
      line.clear();
    }
    // The start of a line whose end comes with a later piece, if at all.
    line += piece;
  };
  TRY(Wrap("jsonl", file::Read(handle, path, take)));
  HandOut(line, on_line);
  return {};
}

}  // namespace kesp::store
