#include "mail/documents/docx.h"

#include <zip.h>

#include <memory>
#include <string_view>

#include "base/text.h"
#include "mail/html.h"

namespace kesp::mail {
namespace {

constexpr size_t kLargest = 20 << 20;

struct Close {
  void operator()(zip_t* archive) const { zip_discard(archive); }
  void operator()(zip_file_t* file) const { zip_fclose(file); }
};

Error NotReadable() { return Error("attachment: not readable"); }

// The file's text with its marks. What the archive says of its size may be wrong.
Result<std::string> Unpack(const std::string& data) {
  zip_source_t* const source = zip_source_buffer_create(data.data(), data.size(), 0, nullptr);
  const std::unique_ptr<zip_t, Close> archive(zip_open_from_source(source, ZIP_RDONLY, nullptr));
  if (!archive) {
    zip_source_free(source);
    return NotReadable();
  }
  const std::unique_ptr<zip_file_t, Close> file(zip_fopen(archive.get(), "word/document.xml", 0));
  if (!file) return NotReadable();

  std::string xml;
  char piece[64 << 10];
  for (;;) {
    const zip_int64_t size = zip_fread(file.get(), piece, sizeof piece);
    if (size < 0 || xml.size() > kLargest) return NotReadable();
    if (size == 0) return xml;
    xml.append(piece, static_cast<size_t>(size));
  }
}

// Whether the tag, without its "<", is of this element or ends it.
bool Is(std::string_view tag, std::string_view element) {
  if (!tag.starts_with(element)) return false;
  tag.remove_prefix(element.size());
  return tag.empty() || tag[0] == ' ' || tag[0] == '/';
}

// Only "w:t" holds text that is there: "w:delText" is deleted, "w:instrText" a command. What was moved away stands
// there still, and a text box stands there again for programs that cannot show it.
std::string Text(std::string_view xml) {
  std::string text;
  bool is_text = false;
  std::string_view unread;  // the element whose content does not count
  while (!xml.empty()) {
    const size_t start = std::min(xml.find('<'), xml.size());
    if (is_text && unread.empty()) text += WithoutReferences(xml.substr(0, start));
    xml.remove_prefix(std::min(start + 1, xml.size()));
    const std::string_view tag = xml.substr(0, xml.find('>'));
    xml.remove_prefix(std::min(tag.size() + 1, xml.size()));

    const bool closes = tag.starts_with('/');
    const std::string_view name = tag.substr(closes ? 1 : 0);
    if (!unread.empty()) {
      if (closes && Is(name, unread)) unread = "";
    } else if (!closes && !tag.ends_with('/') && (Is(name, "w:moveFrom") || Is(name, "mc:Fallback"))) {
      unread = name.starts_with('w') ? "w:moveFrom" : "mc:Fallback";
    }
    if (Is(name, "w:t")) is_text = !closes && !tag.ends_with('/');
    if ((closes && Is(name, "w:p")) || Is(name, "w:br") || Is(name, "w:tab")) text += '\n';
  }
  return text;
}

}  // namespace

Result<std::string> ReadDocx(const std::string& data) {
  const std::string xml = TRY(Unpack(data));
  std::string lines;
  for (const std::string_view line : text::Split(Text(xml), "\n")) {
    const std::string_view trimmed = text::Trim(line);
    if (trimmed.empty()) continue;
    if (!lines.empty()) lines += '\n';
    lines += trimmed;
  }
  return lines;
}

}  // namespace kesp::mail
