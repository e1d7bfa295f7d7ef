// Texts of PDF files.
#pragma once

#include <cstdint>
#include <string>

#include "base/context.h"
#include "mail/documents/document.h"

namespace kesp::mail {

// "[Seite 1]" and the lines of that page, and so on; all pages when `max_pages` is 0. Another program reads the file,
// within 5 s and a gigabyte.
Result<Extracted> ReadPdf(const Context& ctx, const std::string& data, int64_t max_pages);

}  // namespace kesp::mail
