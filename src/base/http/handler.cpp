#include "base/http/handler.h"

#include <algorithm>

namespace kesp::http {
namespace {

std::string_view First(const std::vector<Parameter>& parameters, std::string_view name) {
  const auto found = std::ranges::find(parameters, name, &Parameter::name);
  return found != parameters.end() ? found->value : std::string_view();
}

}  // namespace

std::string Incoming::Path() const {
  std::string path;
  for (const std::string& segment : segments) path += "/" + segment;
  return path;
}

std::string_view Incoming::Query(std::string_view name) const { return First(query, name); }

std::string_view Incoming::Value(std::string_view name) const { return First(values, name); }

Result<std::string> Incoming::ReadAll() {
  std::string body;
  for (;;) {
    const std::string piece = TRY(Read());
    if (piece.empty()) return body;
    body += piece;
  }
}

}  // namespace kesp::http
