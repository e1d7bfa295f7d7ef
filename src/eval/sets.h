// Files of cases, one a line.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "capability/capability.h"
#include "eval/case.h"

namespace kesp::eval {

struct Set {
  std::string name;  // of the file; each set has its own
  std::string path;
  std::string language;  // of its requests; empty when nothing tells
  std::vector<Case> cases;
  std::map<std::string, std::string, std::less<>> skipped;  // by the ids of cases that cannot be played: why
};

// Loads a comma list of files. "en:" or "de:" before a path is the language of its set; else it is `language`, that of
// the file's meta line, or that of its name ("cases-en.jsonl"). The error of a file tells everything that is wrong in
// it.
Result<std::vector<Set>> LoadSets(std::string_view files, std::string_view language,
                                  const capability::Catalog& catalog);

}  // namespace kesp::eval
