// The finished cards by their request ids, which requests came before, and a log of the actions taken lately.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "base/error.h"
#include "base/file.h"
#include "base/time.h"
#include "core/card.h"
#include "core/request.h"
#include "store/line_queue.h"

namespace kesp::store {

// One action of one request.
struct LogEntry {
  std::string request_id;
  std::string speaker;
  std::string device;
  Time at;  // when the request was recorded
  core::Action action;
};
using LogPtr = std::shared_ptr<const LogEntry>;

// Alike for texts of one device that differ only in letter case and white space.
std::string ContentHash(std::string_view device, std::string_view text);

// All operations may run at once from any thread. Those that store no card never wait for the disk.
class Cards final {
 public:
  using CardPtr = std::shared_ptr<const core::Card>;

  // Keeps the newest `max_cards` requests and their cards in memory: 0 stands for 2000, a negative number for all.
  explicit Cards(int64_t max_cards);
  ~Cards();

  // The same with every card also in the folder's file "cards.jsonl".
  static Result<std::unique_ptr<Cards>> Open(const file::FolderLock& folder, int64_t max_cards);

  // Takes note of a new request. Gives back the id of an earlier one when this repeats it: by its id, or with the same
  // content recorded at most `window` apart. A negative window looks at the id alone.
  std::optional<std::string> Admit(const core::Request& request, Duration window);

  // The card of a request that is still in memory, or null.
  CardPtr Card(std::string_view request_id) const;

  // Stores a card in place of an earlier one of the same request. One that cannot be written is kept in memory, and
  // logged; it follows as soon as the disk takes another one.
  void SaveCard(core::Card card);

  // Reads, changes and saves a card in one step. Nothing is saved when there is no card or when `change` says no.
  // Gives back the saved card, or null. `change` must not store cards itself.
  CardPtr Update(std::string_view request_id, const std::function<bool(core::Card&)>& change);

  // The same for the action at a place of the card, whose status follows. Nothing is saved when it has no such action.
  CardPtr Update(std::string_view request_id, int place, const std::function<void(core::Card&, core::Action&)>& change);

  // The newest `count` cards, newest first; a negative count gives all, oldest first.
  std::vector<CardPtr> RecentCards(int64_t count) const;

  void Append(LogEntry entry);

  // The newest `most` actions logged since then, newest first: the speaker's, or the device's when no speaker is given.
  std::vector<LogPtr> Recent(std::string_view speaker, std::string_view device, const Time& since,
                             size_t most = SIZE_MAX) const;

  // Removes the cards made before then, save those that `keep` spares, and says how many. `keep` must not call back.
  Result<size_t> Prune(const Time& before, const std::function<bool(const core::Card&)>& keep);

 private:
  struct Known {
    std::string content;  // its ContentHash; empty when only the card is known
    CardPtr card;         // null until there is one
  };
  struct Seen {
    std::string request_id;
    Time at;
  };

  Result<> Load();
  void Store(const CardPtr& card, std::string_view line, std::unique_lock<std::mutex> saving);
  void WriteMissing();
  Known& Track(const std::string& request_id);  // `mutex_` is held
  void Forget(const std::string& request_id);   // `mutex_` is held
  size_t Drop(const std::function<bool(const core::Card&)>& rule);

  const size_t max_cards_;
  std::optional<LineQueue> file_;  // none: in memory only

  // Held from the change of a card in memory until it has its place in the file, so that both see all changes in one
  // order. Taken before `mutex_`.
  std::mutex saving_;

  mutable std::mutex mutex_;  // guards everything below, and is never held while the disk is touched
  std::map<std::string, Known, std::less<>> known_;  // by request id
  std::deque<std::string> order_;                    // the ids in `known_`, oldest first
  std::map<std::string, Seen> latest_;               // the latest request of each content
  std::deque<LogPtr> log_;                           // by time, oldest first
  std::set<std::string> missing_;                    // the ids of cards that could not be written
};

}  // namespace kesp::store
