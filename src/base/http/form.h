// Forms: what devices upload, and what services take.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/http/handler.h"

namespace kesp::http {

struct Form {
  struct File {
    std::string field;
    std::string name;  // whatever the client says: not fit for a path
    std::string content;
  };

  // The first field of this name; empty when there is none.
  std::string_view Value(std::string_view name) const { return Find(fields, name); }

  // The first file in a field of this name; null when there is none.
  File* FileIn(std::string_view field);

  std::vector<Parameter> fields;  // those of the URL's query come last
  std::vector<File> files;
};

// Reads a body of multipart/form-data or application/x-www-form-urlencoded, which the request's `body_limit` keeps
// small. An error without the payload BodyTooLarge says that it is no such form, or not a whole one.
Result<Form> ReadForm(Incoming& request);

// One part of a form to send: a file when it has a file name.
struct Part {
  std::string_view name;
  std::string_view content;
  std::string_view file_name = {};
};

// Gives the request these parts in their order as multipart/form-data: its body and its type.
void SetForm(Request& request, std::span<const Part> parts);

}  // namespace kesp::http
