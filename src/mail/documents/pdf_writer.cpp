#include "mail/documents/pdf_writer.h"

#include "base/text.h"

namespace kesp::mail {
namespace {

constexpr std::string_view kCatalog = "<< /Type /Catalog /Pages 2 0 R >>";
constexpr std::string_view kFont = "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>";

// As a string of the format, in the characters of the font.
std::string Escaped(std::string_view line) {
  std::string escaped;
  while (!line.empty()) {
    const char32_t character = text::Next(line);
    if (character == '(' || character == ')' || character == '\\') {
      escaped += '\\';
      escaped += static_cast<char>(character);
    } else if (character < 0x80) {
      escaped += static_cast<char>(character);
    } else if (character == U'€') {
      escaped += "\\200";
    } else {
      escaped += character <= 0xff ? Format("\\{:03o}", static_cast<unsigned>(character)) : "?";
    }
  }
  return escaped;
}

std::string Content(std::string_view page) {
  if (text::Trim(page).empty()) return "0.9 g 50 50 400 600 re f\n";
  std::string content;
  int y = 800;
  for (const std::string_view line : text::Split(page, "\n")) {
    content += Format("BT /F1 11 Tf 50 {} Td ({}) Tj ET\n", y, Escaped(line));
    y -= 16;
  }
  return content;
}

}  // namespace

std::string WritePdf(const std::vector<std::string>& pages) {
  std::string pdf = "%PDF-1.4\n";
  std::vector<size_t> offsets;  // of the objects, which are numbered from 1
  const auto add = [&](std::string_view body) {
    offsets.push_back(pdf.size());
    pdf += Format("{} 0 obj\n{}\nendobj\n", offsets.size(), body);
  };

  std::vector<std::string> references;
  for (size_t i = 0; i < pages.size(); ++i) references.push_back(Format("{} 0 R", 2 * i + 4));
  add(kCatalog);
  add(Format("<< /Type /Pages /Kids [{}] /Count {} >>", text::Join(references, " "), pages.size()));
  add(kFont);
  for (const std::string& page : pages) {
    const std::string content = Content(page);
    add(
        Format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 3 0 R >> >> "
               "/Contents {} 0 R >>",
               offsets.size() + 2));
    add(Format("<< /Length {} >>\nstream\n{}endstream", content.size(), content));
  }

  const size_t table = pdf.size();
  pdf += Format("xref\n0 {}\n0000000000 65535 f \n", offsets.size() + 1);
  for (const size_t offset : offsets) pdf += Format("{:010} 00000 n \n", offset);
  return pdf += Format("trailer\n<< /Size {} /Root 1 0 R >>\nstartxref\n{}\n%%EOF\n", offsets.size() + 1, table);
}

}  // namespace kesp::mail
