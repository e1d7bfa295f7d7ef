/*
 * Runs the reset function among the components, if there is one and the device holds both scopes;
 * otherwise it refuses with 404 or 403.
 */
#include "api/reset.h"

namespace kesp::api {

Answer Reset(const Call& call) {
  if (!call.components.reset) return Refuse(404, "reset is only available in test mode (/test/v1/reset)");
  for (const char* const right : {scope::kNotebookWrite, scope::kReadAll}) {
    if (!call.device.Has(right)) return Refuse(403, std::string("this token lacks the scope ") + right);
  }
  TRY(call.components.reset());
  return json::Object{{"ok", true}, {"test", true}};
}

}  // namespace kesp::api
