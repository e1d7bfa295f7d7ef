#include "base/version.h"

#include <string_view>

namespace kesp {

std::string Version() {
  std::string_view version = KESP_VERSION;
  if (version.empty()) return "dev";
  if (version.starts_with('v')) version.remove_prefix(1);  // as tags of the source write it
  return std::string(version);
}

std::string Revision() { return KESP_REVISION; }

}  // namespace kesp
