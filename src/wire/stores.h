// What outlives a request: in the data folder or, without one, in memory.
#pragma once

#include <memory>
#include <optional>

#include "base/file.h"
#include "capture/journal/journal.h"
#include "store/cards.h"
#include "store/retry.h"
#include "store/task_register.h"
#include "wire/options.h"

namespace kesp::wire {

struct Stores {
  std::optional<file::FolderLock> folder = {};  // none: everything is in memory
  std::unique_ptr<store::Cards> cards = {};
  std::unique_ptr<store::TaskRegister> tasks = {};
  std::shared_ptr<capture::Journal> journal = {};
  std::shared_ptr<capture::Journal> feedback = {};
  std::unique_ptr<store::RetryQueue> retry = {};  // null without a folder
};

// Fails with file::InUse while another kesp works with the folder.
Result<Stores> OpenStores(const Options& options);

}  // namespace kesp::wire
