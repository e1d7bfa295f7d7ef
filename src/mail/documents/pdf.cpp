#include "mail/documents/pdf.h"

#include <algorithm>
#include <chrono>

#include "base/expression.h"
#include "base/number.h"
#include "base/process.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

constexpr process::Limits kLimits = {.time = std::chrono::seconds(5), .memory = 1'000'000'000, .output = 16 << 20};

const Expression kPages(R"((?:^|\n)Pages:\s*(\d+))");

Result<int64_t> CountPages(const Context& ctx, const std::string& data) {
  const std::string facts = TRY(process::Run(ctx, {"pdfinfo", "-"}, data, kLimits));
  const auto found = kPages.Find(facts);
  return found ? ParseNumber<int64_t>((*found)[1]).value_or(0) : 0;
}

}  // namespace

Result<Extracted> ReadPdf(const Context& ctx, const std::string& data, int64_t max_pages) {
  const Context within = ctx.Within(kLimits.time);
  std::vector<std::string> command = {"pdftotext", "-q", "-layout", "-", "-"};
  if (max_pages > 0) command.insert(command.begin() + 1, {"-l", Format("{}", max_pages)});
  const std::string text = TRY(process::Run(within, command, data, kLimits));

  std::vector<std::string_view> pages = text::Split(text, "\f");  // which stands behind each
  pages.pop_back();
  Extracted document = {.read = static_cast<int64_t>(pages.size()), .scan = !pages.empty() && text::Trim(text).empty()};
  document.pages = document.read;
  if (document.read == max_pages) {
    const int64_t all = TRY(CountPages(within, data));
    document.pages = std::max(all, document.read);
  }
  for (size_t i = 0; i < pages.size(); ++i) {
    document.text += Format("[Seite {}]\n", i + 1);
    for (const std::string_view line : text::Split(pages[i], "\n")) {
      if (const std::string words = text::OneLine(line); !words.empty()) document.text += words + '\n';
    }
  }
  return document;
}

}  // namespace kesp::mail
