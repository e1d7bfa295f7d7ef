// What was compiled for some applications, for those that come after them or are made at the same time.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "base/error.h"

namespace kesp::wire {

struct Compiled;
struct OwnWords;
struct Source;

// All operations may run at once from any thread.
class SharedLanguages final {
 public:
  SharedLanguages();
  ~SharedLanguages();

  // As Compile, which is called once for each language and own words.
  Result<std::shared_ptr<const Compiled>> Get(const Source& source, const OwnWords& own);

 private:
  struct Entry;

  Entry& Find(const Source& source, const OwnWords& own);

  std::mutex mutex_;                             // guards `entries_`
  std::vector<std::unique_ptr<Entry>> entries_;  // none ever goes
};

}  // namespace kesp::wire
