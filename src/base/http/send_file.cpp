#include "base/http/send_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "base/file.h"
#include "base/number.h"
#include "base/text.h"

namespace kesp::http {
namespace {

constexpr uint64_t kPiece = 64 << 10;

struct Range {
  uint64_t start;
  uint64_t size;  // 0 when the file has none of the bytes asked for
};

// Reads "bytes=0-499", "bytes=500-" and "bytes=-500" for a file of `size` bytes. None for anything else, several ranges
// included: a client must then take the whole file.
std::optional<Range> ParseRange(std::string_view header, uint64_t size) {
  constexpr std::string_view kUnit = "bytes=";
  const size_t dash = header.find('-');
  if (!header.starts_with(kUnit) || dash == std::string_view::npos) return std::nullopt;
  const std::string_view first = text::Trim(header.substr(kUnit.size(), dash - kUnit.size()));
  const std::string_view last = text::Trim(header.substr(dash + 1));
  const std::optional<uint64_t> start = ParseNumber<uint64_t>(first);
  const std::optional<uint64_t> end = ParseNumber<uint64_t>(last);
  if (first.empty() && end) return Range{size - std::min(*end, size), std::min(*end, size)};
  if (!start || (!last.empty() && (!end || *end < *start))) return std::nullopt;
  const uint64_t behind = end && *end < size ? *end + 1 : size;
  return Range{*start, behind - std::min(*start, behind)};
}

}  // namespace

Result<> SendFile(const std::string& path, const Incoming& request, Reply& reply) {
  const file::Handle handle = TRY(file::Open(path, O_RDONLY));
  struct stat about = {};
  if (fstat(handle.get(), &about) != 0) return file::SystemError("stat", path);
  const auto size = static_cast<uint64_t>(about.st_size);
  const std::string changed = Date(about.st_mtime);
  reply.headers.push_back({"Last-Modified", changed});
  reply.headers.push_back({"Accept-Ranges", "bytes"});
  const std::optional<time_t> known = ParseDate(Find(request.headers, "If-Modified-Since"));
  if (known && *known >= about.st_mtime) {
    reply.status = 304;
    return {};
  }

  Range range = {0, size};
  const std::string_view version = Find(request.headers, "If-Range");
  if (request.method == "GET" && (version.empty() || version == changed)) {
    if (const std::optional<Range> asked = ParseRange(Find(request.headers, "Range"), size)) {
      range = *asked;
      reply.status = range.size > 0 ? 206 : 416;
      const std::string bytes =
          range.size > 0 ? Format("{}-{}", range.start, range.start + range.size - 1) : std::string("*");
      reply.headers.push_back({"Content-Range", Format("bytes {}/{}", bytes, size)});
    }
  }
  reply.length = range.size;
  if (request.method == "HEAD") return {};
  while (range.size > 0) {
    reply.body.resize(std::min(range.size, kPiece));
    const ssize_t read = pread(handle.get(), reply.body.data(), reply.body.size(), static_cast<off_t>(range.start));
    reply.body.resize(static_cast<size_t>(std::max<ssize_t>(read, 0)));
    if (reply.body.empty() || !reply.Flush()) break;  // the client sees that the rest is missing
    range.start += static_cast<uint64_t>(read);
    range.size -= static_cast<uint64_t>(read);
  }
  return {};
}

}  // namespace kesp::http
