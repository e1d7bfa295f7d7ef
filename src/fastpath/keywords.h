// Words by which users start captures of their own kinds: "Fahrtenbuch: 20 Kilometer".
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/error.h"
#include "fastpath/language.h"

namespace kesp::fastpath {

class Matcher;

// One kind of capture and its keywords.
struct CaptureKind {
  std::string id;
  std::string capability;
  std::vector<std::string> keywords;
  bool content = false;            // free text follows; otherwise a title, as the next two say
  bool due = false;                // with a day by which it is due
  bool person = false;             // with somebody it is for
  bool builtin = false;            // the language has templates of its own for the capability
  std::vector<std::string> allow;  // names that its keywords may have all the same
  std::vector<std::string> features;

  bool operator==(const CaptureKind&) const = default;
};

// A name that no keyword may have, nor begin with if it is one word.
struct Reserved {
  std::string word;
  std::string what;  // whose name it is, for the message

  bool operator==(const Reserved&) const = default;
};

struct OwnKeywords {
  std::vector<Template> templates;       // in the order of the kinds, with the keywords written into their patterns
  std::vector<std::string> first_words;  // of all keywords
};

// Templates for the kinds. `builtin` is the language without any own keyword: the error tells of the first keyword that
// is a name, a common word or something that the language understands already.
Result<OwnKeywords> MakeTemplates(const Matcher& builtin, std::span<const CaptureKind> kinds,
                                  std::span<const Reserved> reserved);

}  // namespace kesp::fastpath
