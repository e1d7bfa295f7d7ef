/*
 * Reads the key from a file, as Base64 or as plain text, and refuses one whose mode gives the
 * group or others any access. The mode is checked before any content is read.
 */
#include "messaging/matrix/e2ee/pickle_key.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <optional>
#include <string_view>

#include "base/file.h"
#include "base/hash.h"
#include "base/text.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr size_t kLeast = 32;

// As a listing of the folder shows it: "-rw-r--r--".
std::string ModeText(mode_t mode) {
  constexpr std::string_view kAll = "rwxrwxrwx";
  std::string text = "-";
  for (size_t bit = 0; bit < kAll.size(); ++bit) text += (mode >> (kAll.size() - 1 - bit) & 1) != 0 ? kAll[bit] : '-';
  return text;
}

}  // namespace

Result<std::string> ReadPickleKey(const std::string& path) {
  const std::string file = file::ExpandHome(path);
  const file::Handle handle = TRY(Wrap("pickle key file", file::Open(file, O_RDONLY)));
  struct stat status = {};
  // Asks the open handle and not the path, so the mode belongs to the very file that is read
  // below.
  if (::fstat(handle.get(), &status) != 0) return Wrap("pickle key file", file::SystemError("stat", file));
  if ((status.st_mode & 077) != 0) {
    return Error(
        Format("pickle key file {} is readable by others (mode {}); chmod 600 it", file, ModeText(status.st_mode)));
  }
  std::string content;
  TRY(Wrap("pickle key file", file::Read(handle, file, [&](std::string_view piece) { content += piece; })));
  const std::string_view text = text::Trim(content);
  std::optional<std::string> key = FromBase64(text);
  // Base64 goes first but counts only when it is long enough: 40 plain letters would decode to 30
  // bytes, so the text itself becomes the key.
  if (key && key->size() >= kLeast) return *std::move(key);
  if (text.size() >= kLeast) return std::string(text);
  return Error(Format("pickle key file {} holds fewer than {} bytes", file, kLeast));
}

}  // namespace kesp::messaging::matrix::e2ee
