/*
 * Keeps what was captured as a list of entries in memory and, when opened on a folder, in a file
 * with one JSON line per entry. A new entry is appended; a change rewrites the whole file and then
 * swaps the affected items in memory. Writers hold saving_ from their first look at the items to
 * the end of the write, while mutex_ is taken after it and briefly, so that queries need not wait
 * for the disk. Keys lead to the ids of earlier results, which makes a repeated action return its
 * first answer. Listeners are told after the locks are released.
 */
#include "capture/journal/journal.h"

#include <algorithm>
#include <ranges>

#include "base/contains.h"
#include "base/log.h"
#include "base/number.h"
#include "base/text.h"
#include "capability/stored.h"
#include "core/request.h"

namespace kesp::capture {
namespace {

constexpr size_t kMaxLine = 8 << 20;

// The number in an id, also in one of another journal's form; 0 when there is none.
uint64_t NumberOf(std::string_view id, std::string_view journal) {
  // For a journal "home" both "home-12" and a bare "12" give 12. The hyphen is tested too, so that
  // the name is not cut off an id such as "homes-3".
  if (id.starts_with(journal) && id.substr(journal.size()).starts_with('-')) id.remove_prefix(journal.size() + 1);
  return ParseNumber<uint64_t>(id).value_or(0);
}

void Describe(const core::Request& request, Entry& entry) {
  entry.utterance = request.text;
  // A name is shown to people where there is one; `source` below keeps the device's id in any
  // case.
  entry.device = request.origin.name.empty() ? request.device : request.origin.name;
  entry.audio = request.audio;
  entry.lang = request.language;
  entry.source = request.device;
}

bool IsTodo(const Entry& entry) {
  // A recurring reminder, or one that has gone out, cannot be ticked off as a to-do.
  const bool comes_once = !entry.fired.IsSet() && entry.params.values()["time"]["rrule"].IsNull();
  return entry.capability == "todo.create" || (entry.capability == "reminder.create" && comes_once);
}

Error Unknown() { return Error("journal: unknown entry", UnknownEntry()); }

// The entry with another value in one field.
template <class Value>
Journal::EntryPtr With(Entry entry, Value Entry::* field, Value value) {
  entry.*field = std::move(value);
  return std::make_shared<const Entry>(std::move(entry));
}

}  // namespace

// What queries need is worked out once per entry. The values do not follow a later change, so a
// changed entry needs a new Item. The other members read `entry`, which must therefore be
// initialized before them.
Journal::Item::Item(EntryPtr shown)
    : entry(std::move(shown)),
      open(!entry->done && !entry->deleted),
      is_todo(IsTodo(*entry)),
      capability(entry->capability),
      person(entry->params.Text("person")),
      line(capability::AnswerLine(entry->capability, entry->params)) {}

Result<std::unique_ptr<Journal>> Journal::Open(const file::FolderLock& folder, std::string name, Now now) {
  auto journal = std::make_unique<Journal>(std::move(name), std::move(now));
  journal->file_.emplace(folder, journal->name_ + ".jsonl");
  std::vector<EntryPtr> entries;
  TRY(journal->file_->Load([&](std::string_view line) {
    if (Result<Entry> entry = json::Read<Entry>(line)) {
      entries.push_back(std::make_shared<Entry>(*std::move(entry)));
    } else {
      // Kept word for word, because Replace writes the file anew and would otherwise lose the
      // line.
      journal->unreadable_.emplace_back(line);
    }
  }));
  if (!journal->unreadable_.empty()) {
    log::Warn("journal: some lines cannot be read; they stay in the file",
              {{"path", journal->file_->path()}, {"lines", journal->unreadable_.size()}});
  }
  // Only now, so that what queries read lies close together in memory.
  for (EntryPtr& entry : entries) journal->Add(std::move(entry));
  // The unreadable lines may hold the next numbers, and be mended later.
  journal->last_number_ =
      std::max<uint64_t>(journal->last_number_, journal->items_.size()) + journal->unreadable_.size();
  return journal;
}

// Three capabilities change entries that exist; whatever else arrives is recorded as a new one.
Result<std::string> Journal::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  if (action.capability == "todo.complete" || action.capability == "list.remove") return Complete(key, action);
  if (action.capability == "list.clear") return Clear(key, action);
  return Record(ctx, key, action, "");
}

Result<std::string> Journal::RecordFailed(const Context& ctx, std::string_view key, std::string_view reason,
                                          const core::Action& action) {
  // The reason must not stay empty, since an empty `failed` marks an entry that was meant to be
  // here.
  return Record(ctx, key, action, std::string(reason.empty() ? "failed" : reason));
}

std::vector<capability::Trait> Journal::Traits() const {
  return {"body", "query", "due", "reminder", "duration", "assignable", "complete", "recurrence", "strike"};
}

bool Journal::Delivers(std::string_view capability) const {
  const std::unique_lock lock(mutex_);
  return delivered_.contains(capability);
}

void Journal::SetDelivers(std::string_view capability, bool delivers) {
  const std::unique_lock lock(mutex_);
  if (delivers) {
    delivered_.emplace(capability);
  } else if (const auto known = delivered_.find(capability); known != delivered_.end()) {
    delivered_.erase(known);
  }
}

void Journal::OnChange(std::function<void()> changed) {
  const std::unique_lock lock(mutex_);
  changed_ = std::move(changed);
}

Result<std::vector<std::string>> Journal::Query(const Context&, const core::Action& action) {
  const capability::Question question(action);
  std::vector<std::string> lines;
  const std::unique_lock lock(mutex_);
  lines.reserve(items_.size());
  // Newest first, unlike QueryEvents, which goes by start time.
  for (const Item& item : items_ | std::views::reverse) {
    if (!item.open || !question.IsAnsweredBy(item.asked(), item.person)) continue;
    if (question.IsAbout(item.entry->params)) lines.push_back(item.line);
  }
  return lines;
}

Result<std::vector<core::Event>> Journal::QueryEvents(const Context&, const core::Action& action) {
  const capability::Question question(action);
  std::vector<core::Event> events;
  const std::unique_lock lock(mutex_);
  for (const Item& item : items_) {
    if (!item.open || !question.IsAnsweredBy(item.capability, item.person)) continue;
    if (question.IsAbout(item.entry->params)) events.push_back(question.EventOf(item.entry->params));
  }
  // Stable, so events with the same start stay in the order in which they were recorded.
  std::ranges::stable_sort(events, {}, &core::Event::start);
  return events;
}

Result<> Journal::Undo(const Context&, const core::Action& done) {
  // Clear hands out its key as the id, and Reopen looks for entries that were ticked under that
  // key.
  if (done.capability == "list.clear") return Reopen(done.target_id);
  if (done.capability == "list.remove") {
    // The id names one entry, but a removal may have struck several; the key in done_by leads to
    // all of them. If the entry is not found, the lookup below reports it.
    if (const EntryPtr struck = Get(done.target_id)) return Reopen(struck->done_by);
  }
  std::unique_lock saving(saving_);
  const Item* const item = Find(done.target_id);
  if (item == nullptr) return capability::Final(Unknown());
  Changes changes;
  const bool completed = done.capability == "todo.complete";
  // A completed to-do becomes undone again; anything else was a new entry and is marked as
  // deleted.
  changes.emplace(item, With(*item->entry, completed ? &Entry::done : &Entry::deleted, !completed));
  // The entry that was replaced may itself be deleted, so the search includes deleted ones. Both
  // changes go into one rewrite.
  if (const Item* const replaced = Find(done.params.Text("instead_of"), true)) {
    changes.emplace(replaced, With(*replaced->entry, &Entry::deleted, false));
  }
  TRY(Replace(changes));
  saving.unlock();
  Announce();
  return {};
}

std::vector<Journal::EntryPtr> Journal::List(std::string_view capability) const {
  std::vector<EntryPtr> entries;
  const std::unique_lock lock(mutex_);
  for (const Item& item : items_ | std::views::reverse) {
    // Completed entries are listed too; only deleted ones are left out.
    if ((capability.empty() || item.capability == capability) && !item.entry->deleted) entries.push_back(item.entry);
  }
  return entries;
}

Journal::EntryPtr Journal::Get(std::string_view id) const {
  const std::unique_lock lock(mutex_);
  const Item* item = Find(id);
  // The entry is shared and constant, so the caller's copy of the pointer keeps the old state when
  // the journal later replaces the entry.
  return item != nullptr ? item->entry : nullptr;
}

Result<Journal::EntryPtr> Journal::Set(std::string_view id, const Change& change) {
  std::unique_lock saving(saving_);
  // Needs no mutex_: items_ is changed by holders of saving_ alone. The pointer is good for as
  // long as that lock is held.
  const Item* item = Find(id);
  if (item == nullptr) return Unknown();
  // Changed as a copy, since readers may still hold the shared entry.
  Entry entry = *item->entry;
  entry.Apply(change);
  const EntryPtr changed = TRY(Replace(*item, std::move(entry)));
  saving.unlock();
  Announce();
  return changed;
}

Result<> Journal::Restore(std::string_view id, const Change& change) {
  std::unique_lock saving(saving_);
  const Item* item = Find(id, true);
  if (item == nullptr) return Unknown();
  Entry entry = *item->entry;
  // Must come before Apply, which can set the flag but not clear it. A change that itself deletes
  // still wins.
  entry.deleted = false;
  entry.Apply(change);
  TRY(Replace(*item, std::move(entry)));
  saving.unlock();
  Announce();
  return {};
}

Result<> Journal::MarkFired(std::string_view id, const Time& time, bool missed) {
  const std::unique_lock saving(saving_);
  // A reminder that was deleted in the meantime can still be marked. Unlike Set, this makes no
  // announcement.
  const Item* item = Find(id, true);
  if (item == nullptr) return Unknown();
  Entry entry = *item->entry;
  entry.fired = time;
  entry.missed = missed;
  TRY(Replace(*item, std::move(entry)));
  return {};
}

Result<std::string> Journal::Record(const Context& ctx, std::string_view key, const core::Action& action,
                                    std::string failed) {
  std::unique_lock saving(saving_);
  // A second attempt with the same key writes nothing and gets the id of the first.
  if (const auto known = ids_.find(key); known != ids_.end()) return known->second;
  // Only Add raises last_number_, so after a failed append the next entry gets this same number.
  const std::string id = Format("{}-{}", name_, last_number_ + 1);
  Entry entry;
  entry.id = id;
  entry.key = key;
  entry.capability = action.capability;
  entry.params = action.params;
  entry.at = now_();
  entry.failed = std::move(failed);
  if (const auto* request = ctx.Get<core::Request>()) Describe(*request, entry);
  // The file comes first: if the append fails, memory stays as it was. Without a file the entry
  // lives in memory alone.
  if (file_) TRY(file_->Append(entry, kMaxLine));
  Add(std::make_shared<const Entry>(std::move(entry)));
  saving.unlock();
  Announce();
  return id;
}

// Of several to-dos with one title the oldest. What stands on a list is struck off as often as it does.
Result<std::string> Journal::Complete(std::string_view key, const core::Action& action) {
  const bool is_of_list = action.capability == "list.remove";
  // Asked as a query about a list, so that removing follows the same rule as reading for which
  // entries belong to it.
  const capability::Question list({.capability = "query.list", .params = action.params});
  std::unique_lock saving(saving_);
  if (const auto known = ids_.find(key); known != ids_.end()) return known->second;
  std::vector<std::string> titles;
  std::vector<std::vector<const Item*>> todos;  // by title, the oldest first
  for (const Item& item : items_) {
    const bool is_listed = item.capability == "list.add" && list.IsAbout(item.entry->params);
    if (!item.open || !(is_listed || (item.is_todo && !is_of_list))) continue;
    std::string title = text::Lower(item.line);
    const auto known = static_cast<size_t>(std::ranges::find(titles, title) - titles.begin());
    if (known == titles.size()) {
      titles.push_back(std::move(title));
      todos.emplace_back();
    }
    // With "Milk" and "milk" on a list, both are gathered under one title and struck together. Of
    // two to-dos "Call" the second is skipped, so the older one is completed.
    if (todos[known].empty() || is_of_list) todos[known].push_back(&item);
  }
  const size_t place =
      TRY(Wrap(name_, capability::FindTitle(titles, action.params.Text("title"), is_of_list ? "item" : "to-do")));
  const std::string id = todos[place].front()->entry->id;
  TRY(Tick(key, todos[place]));
  // Lets a repeated call return the same id instead of completing the next to-do of that title.
  ids_.emplace(key, id);
  saving.unlock();
  Announce();
  return id;
}

Result<std::string> Journal::Clear(std::string_view key, const core::Action& action) {
  const capability::Question list({.capability = "query.list", .params = action.params});
  std::unique_lock saving(saving_);
  // Only the presence of the key counts. After loading, Add has mapped it to the id of an entry,
  // so the key itself is returned and not the mapped value.
  if (ids_.contains(key)) return std::string(key);
  std::vector<const Item*> listed;
  for (const Item& item : items_) {
    if (item.open && item.capability == "list.add" && list.IsAbout(item.entry->params)) listed.push_back(&item);
  }
  const Result<> ticked = Tick(key, listed);
  if (!ticked) return capability::Final(ticked.error());  // later, it would take away what was added since
  ids_.emplace(key, key);
  saving.unlock();
  Announce();
  return std::string(key);
}

// The caller holds saving_. The shared key in done_by is what later lets Reopen find all entries
// of one action.
Result<> Journal::Tick(std::string_view key, const std::vector<const Item*>& items) {
  Changes changes;
  for (const Item* const item : items) {
    Entry entry = *item->entry;
    entry.done = true;
    entry.done_by = key;
    changes.emplace(item, std::make_shared<const Entry>(std::move(entry)));
  }
  return Replace(changes);
}

Result<> Journal::Reopen(std::string_view key) {
  std::unique_lock saving(saving_);
  Changes changes;
  for (const Item& item : items_) {
    // done_by stays set after reopening, so `done` must be tested as well; an entry that is open
    // already is not written again.
    if (item.entry->done_by != key || !item.entry->done || item.entry->deleted) continue;
    changes.emplace(&item, With(*item.entry, &Entry::done, false));
  }
  TRY(Replace(changes));
  saving.unlock();
  Announce();
  return {};
}

void Journal::Add(EntryPtr entry) {
  ids_.insert_or_assign(entry->key, entry->id);
  // Restores the keys of completions from the file, so that a repeat is recognized after a restart
  // too.
  if (!entry->done_by.empty()) ids_.insert_or_assign(entry->done_by, entry->id);
  last_number_ = std::max(last_number_, NumberOf(entry->id, name_));
  Item item(std::move(entry));
  const std::unique_lock lock(mutex_);
  // Growing the vector can move the items, which ends the life of pointers from Find. Such
  // pointers must not be kept beyond the hold on saving_.
  items_.push_back(std::move(item));
}

Result<Journal::EntryPtr> Journal::Replace(const Item& old, Entry entry) {
  const EntryPtr changed = std::make_shared<const Entry>(std::move(entry));
  TRY(Replace({{&old, changed}}));
  return changed;
}

// The caller holds saving_, and the keys of `changes` must point into items_. Nothing to change
// means no rewrite and success, as when an empty list is cleared.
Result<> Journal::Replace(const Changes& changes) {
  if (changes.empty()) return {};
  const auto write = [&](const store::Lines::Put& put) -> Result<> {
    for (const Item& stored : items_) {
      const auto changed = changes.find(&stored);
      TRY(put(json::Write(changed != changes.end() ? *changed->second : *stored.entry)));
    }
    // Unreadable lines move to the end of the file, behind the entries.
    for (const std::string& line : unreadable_) TRY(put(line));
    return {};
  };
  const Result<> written = file_ ? file_->Rewrite(write) : Result<>();
  if (!written) {
    // NotDurable alone is treated as written, with a warning, and memory follows the file. Any
    // other error leaves memory unchanged.
    if (!written.error().Is<file::NotDurable>()) return written.error();
    log::Warn("journal: a change may not outlast a power failure",
              {{"id", changes.begin()->second->id}, {"err", written.error()}});
  }
  const std::unique_lock lock(mutex_);
  // The distance from the start of the vector is the index: a pointer to the third item gives 2.
  // The slot is refilled in place, so the order stays.
  for (const auto& [old, entry] : changes) items_[static_cast<size_t>(old - items_.data())] = Item(entry);
  return {};
}

// Takes no lock itself; the caller must hold saving_ or mutex_. If two entries share an id, the
// later one is found.
const Journal::Item* Journal::Find(std::string_view id, bool also_deleted) const {
  const auto newest_first = items_ | std::views::reverse;
  const auto item = std::ranges::find_if(newest_first, [&](const Item& candidate) {
    return candidate.entry->id == id && (also_deleted || !candidate.entry->deleted);
  });
  return item != newest_first.end() ? &*item : nullptr;
}

void Journal::Announce() const {
  std::unique_lock lock(mutex_);
  // The function is copied under the lock and called without it, so that it may query the journal
  // or register another listener.
  const std::function<void()> changed = changed_;
  lock.unlock();
  if (changed) changed();
}

}  // namespace kesp::capture
