// Small PDF files, for mailboxes that come from a file.
#pragma once

#include <string>
#include <vector>

namespace kesp::mail {

// A PDF of these pages, a line of text for each of their lines; what does not fit on a page is lost. A page without a
// text shows a grey area, like a scan. The same pages are always the same bytes.
std::string WritePdf(const std::vector<std::string>& pages);

}  // namespace kesp::mail
