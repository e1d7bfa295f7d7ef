// How messages were asked for: "Schreib | Anna | bitte per Mail | dass ich komme".
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

struct MessageRequest {
  Span clause;  // that opens with its verb
  std::string_view verb;
  Span person;
  bool is_sure = false;       // who the person is
  bool is_known = false;      // whether the model took the same one
  bool is_corrected = false;  // whether somebody else was named first
  std::string_view channel;
  size_t text = 0;         // where the words begin that the recipient gets
  bool is_parted = false;  // whether these plainly begin there: "Anna, …", "Anna, dass …", not "Anna morgen …"
};

// From left to right. `person` is whom the model took for the recipient, or empty. One that was taken back is left out,
// and so are those to oneself and to several people at once.
std::vector<MessageRequest> MessageRequests(Scene& scene, std::string_view person);

}  // namespace kesp::pipeline::verify
