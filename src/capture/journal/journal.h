// The user's notebook: a target that keeps every action as an entry, in memory and as a line of a file. Entries are
// never removed from it; deleted ones are hidden.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/time.h"
#include "capability/target.h"
#include "capture/journal/entry.h"
#include "store/lines.h"

namespace kesp::capture {

// The payload of a change to an entry that does not exist or is deleted.
struct UnknownEntry : Error::Detail {};

// All operations may run at once from any thread. What one of them records or changes is on the disk when it returns,
// and nothing has changed when it fails. Reading never waits for the disk.
class Journal final : public capability::Target,
                      public capability::Querier,
                      public capability::EventQuerier,
                      public capability::Undoer {
 public:
  using EntryPtr = std::shared_ptr<const Entry>;

  // Keeps its entries in memory alone.
  explicit Journal(std::string name, Now now = SystemNow) : name_(std::move(name)), now_(std::move(now)) {}

  // Keeps its entries in the folder's file of this name and ".jsonl", and begins with those in it. Lines that it cannot
  // read stay there for somebody to mend.
  static Result<std::unique_ptr<Journal>> Open(const file::FolderLock& folder, std::string name, Now now = SystemNow);

  // Records the action, with what the context's core::Request tells about it, and gives the entry's id. A key is taken
  // for good, also when its entry is deleted. A "todo.complete" or "list.remove" completes the entry that it means
  // instead, and fails when there is none. A "list.clear" completes all that stands on the list.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  // The same for an action that its real target could not carry out.
  Result<std::string> RecordFailed(const Context& ctx, std::string_view key, std::string_view reason,
                                   const core::Action& action);

  std::string Name() const override { return name_; }
  std::vector<capability::Trait> Traits() const override;
  bool StoresOnly() const override { return true; }

  // Whether something that reads the journal delivers the capability, such as a scheduler its reminders.
  bool Delivers(std::string_view capability) const override;
  void SetDelivers(std::string_view capability, bool delivers);

  // `changed` is called after an entry was recorded or changed by Set, with no lock held. It replaces an earlier one.
  void OnChange(std::function<void()> changed);

  // A line for each open entry that answers the query, newest first. A reminder that is still to come is a to-do, too,
  // but for those that come again and again.
  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;

  // The same for appointments, by their time.
  Result<std::vector<core::Event>> QueryEvents(const Context& ctx, const core::Action& action) override;

  // Hides the entry that was made, or opens what was completed. What an entry came "instead_of" is shown again.
  Result<> Undo(const Context& ctx, const core::Action& done) override;

  // The entries of a capability that are not deleted, newest first; those of all for an empty one.
  std::vector<EntryPtr> List(std::string_view capability) const;

  // The entry of this id; null when there is none or it is deleted.
  EntryPtr Get(std::string_view id) const;

  // Gives back the changed entry.
  Result<EntryPtr> Set(std::string_view id, const Change& change);

  // Changes an entry and shows it again if it was deleted.
  Result<> Restore(std::string_view id, const Change& change);

  // Notes that an entry's reminder went out then, or was given up as missed; also of a deleted entry.
  Result<> MarkFired(std::string_view id, const Time& time, bool missed);

 private:
  // An entry, and beside it what lists and queries look for: reaching into each entry takes several times as long.
  struct Item {
    explicit Item(EntryPtr shown);

    // The capability that questions find it by.
    std::string_view asked() const { return is_todo ? "todo.create" : std::string_view(capability); }

    EntryPtr entry;
    bool open;     // neither done nor deleted
    bool is_todo;  // or a reminder that can be ticked off
    std::string capability;
    std::string person;
    std::string line;  // by which it is read out
  };

  using Changes = std::map<const Item*, EntryPtr>;  // what comes in place of each

  // Ticks these off; `saving_` is held.
  Result<> Tick(std::string_view key, const std::vector<const Item*>& items);

  Result<std::string> Record(const Context& ctx, std::string_view key, const core::Action& action, std::string failed);
  Result<std::string> Complete(std::string_view key, const core::Action& action);
  Result<std::string> Clear(std::string_view key, const core::Action& action);
  Result<> Reopen(std::string_view key);                                   // what was cleared under it
  void Add(EntryPtr entry);                                                // `saving_` is held
  Result<EntryPtr> Replace(const Item& old, Entry entry);                  // `saving_` is held
  Result<> Replace(const Changes& changes);                                // `saving_` is held
  const Item* Find(std::string_view id, bool also_deleted = false) const;  // either lock is held
  void Announce() const;                                                   // no lock is held

  const std::string name_;
  const Now now_;

  // Set by Open.
  std::optional<store::Lines> file_;
  std::vector<std::string> unreadable_;  // lines of the file, written back behind the entries

  // Held from the decision on a change until it is on the disk and in memory. Taken before `mutex_`.
  std::mutex saving_;
  std::map<std::string, std::string, std::less<>> ids_;  // by key; guarded by `saving_`
  uint64_t last_number_ = 0;                             // the highest taken; guarded by `saving_`

  mutable std::mutex mutex_;  // guards what stands below, and is never held while the disk is touched
  std::vector<Item> items_;   // in the order of the file; changed with both locks held, so that either allows reading
  std::set<std::string, std::less<>> delivered_;
  std::function<void()> changed_;
};

}  // namespace kesp::capture
