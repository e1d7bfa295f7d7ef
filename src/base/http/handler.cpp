/*
 * Works out what a request's plain fields imply: its path, values by name, and the whole body
 * gathered from repeated reads.
 */
#include "base/http/handler.h"

#include <algorithm>

#include "base/number.h"

namespace kesp::http {

std::string Incoming::Path() const {
  std::string path;
  for (const std::string& segment : segments) path += "/" + segment;
  return path;
}

std::string_view Incoming::Query(std::string_view name) const { return Find(query, name); }

std::string_view Incoming::Value(std::string_view name) const { return Find(values, name); }

Result<std::string> Incoming::ReadAll() {
  std::string body;
  body.reserve(BodyLength());
  for (;;) {
    const std::string piece = TRY(Read());
    if (piece.empty()) return body;
    body += piece;
  }
}

size_t Incoming::BodyLength() const {
  // A missing or malformed length counts as 0. The limit caps what ReadAll reserves on the
  // client's word alone.
  return std::min(ParseNumber<size_t>(Find(headers, "Content-Length")).value_or(0), body_limit);
}

}  // namespace kesp::http
