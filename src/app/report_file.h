// A file for what a long run will tell.
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"
#include "base/file.h"

namespace kesp::app {

// The file is everybody's to read. It may as well be a device, and standard output, where the report follows what has
// been written.
class ReportFile final {
 public:
  // Makes the file when it is missing, and leaves what it holds until there is something new.
  static Result<ReportFile> Open(const std::string& path);

  Result<> Write(std::string_view content);

 private:
  ReportFile(std::string path, file::Handle handle) : path_(std::move(path)), handle_(std::move(handle)) {}

  std::string path_;
  file::Handle handle_;
};

}  // namespace kesp::app
