/*
 * Opens everything that must outlive a request, either purely in memory or from one locked folder.
 * With a folder, the stores are opened one after another, and the first failure ends the whole
 * opening with its error, so a caller gets all of them or none.
 */
#include "wire/stores.h"

#include <utility>

namespace kesp::wire {

Result<Stores> OpenStores(const Options& options) {
  if (options.data_dir.empty()) {
    return Stores{.cards = std::make_unique<store::Cards>(options.cards_in_memory),
                  .tasks = std::make_unique<store::TaskRegister>(),
                  .journal = std::make_shared<capture::Journal>("journal", options.now),
                  .feedback = std::make_shared<capture::Journal>("feedback", options.now)};
  }
  // Comes first because each store below is opened through this lock. The name put around an error
  // tells which setting to look at.
  file::FolderLock folder = TRY(Wrap("KESP_DATA_DIR", file::FolderLock::Take(options.data_dir)));
  std::unique_ptr<store::Cards> cards = TRY(store::Cards::Open(folder, options.cards_in_memory));
  std::unique_ptr<store::TaskRegister> tasks = TRY(store::TaskRegister::Load(folder));
  std::unique_ptr<capture::Journal> journal = TRY(capture::Journal::Open(folder, "journal", options.now));
  std::unique_ptr<capture::Journal> feedback = TRY(capture::Journal::Open(folder, "feedback", options.now));
  std::unique_ptr<store::RetryQueue> retry = TRY(store::RetryQueue::Open(folder, options.now));
  // The lock moves into the result only now, after the last store that needed it for opening.
  return Stores{.folder = std::move(folder),
                .cards = std::move(cards),
                .tasks = std::move(tasks),
                .journal = std::move(journal),
                .feedback = std::move(feedback),
                .retry = std::move(retry)};
}

}  // namespace kesp::wire
