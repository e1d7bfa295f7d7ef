/*
 * Keeps cards in memory in step with a file of JSON lines, where the last whole line of an id is
 * the state of its card. A save goes through Store, which changes the memory, takes a place in the
 * file's queue and then waits for the disk; what fails is noted in `missing_` and tried again
 * after a later write or at destruction. Opening and pruning take another path: Survey gives each
 * line a kind, and RemoveLines rewrites the file without those that are to go. Where both locks
 * are needed, `saving_` is taken before `mutex_`.
 */
#include "store/cards.h"

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <utility>

#include "base/hash.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::store {
namespace {

constexpr size_t kDefaultMax = 2000;
// Append compares the log with twice the cap. With a 64-bit size_t this is 2^63 - 1, which doubled
// gives 2^64 - 2 and does not wrap round.
constexpr size_t kUnlimited = std::numeric_limits<size_t>::max() / 2;  // can be doubled

using Rule = std::function<bool(const core::Card&)>;

// What a line of the card file is.
enum class Kind : char {
  kForeign,     // no card: not ours to remove
  kCurrent,     // the state of a card
  kSuperseded,  // an earlier state
  kExpired,     // the state of a card that is to go
};

bool Stays(Kind kind) { return kind == Kind::kForeign || kind == Kind::kCurrent; }

// An empty id counts as an error, or all nameless cards would pass for states of one and the same
// card.
Result<core::Card> ReadCard(std::string_view line) {
  core::Card card = TRY(json::Read<core::Card>(line));
  if (card.request_id.empty()) return Error("card without a request id");
  return card;
}

// The id at the beginning of a line, where this store writes it; empty for any other line.
std::string_view IdOf(std::string_view line) {
  constexpr std::string_view kStart = R"({"request_id":")";
  if (!line.starts_with(kStart)) return "";
  line.remove_prefix(kStart.size());
  // Stops at a quote or a backslash, whichever comes first. An id with an escape in it, or without
  // an end, thus gives an empty result, and Survey parses the whole line instead of comparing a
  // raw id with a decoded one.
  const size_t end = line.find_first_of(R"("\)");
  return end != line.npos && line[end] == '"' ? line.substr(0, end) : "";
}

// A line supersedes an earlier one only as a whole card, not when it is damaged behind its id. All other lines are read
// for the rule alone: that takes most of the time.
Result<std::vector<Kind>> Survey(const Lines& file, const Rule& expired) {
  std::vector<Kind> kinds;
  std::unordered_map<std::string, size_t> current;  // the line of each card
  TRY(file.Load([&](std::string_view line) {
    const size_t number = kinds.size();
    std::string id(IdOf(line));
    kinds.push_back(Kind::kCurrent);
    // The first line of an id is taken as current without being parsed, hence Load still checks
    // whether it can be read. Parsing is needed when a rule has to see the card, when the quick
    // look found no id, or when the line would supersede another.
    if (expired || id.empty() || current.contains(id)) {
      Result<core::Card> card = ReadCard(line);
      if (!card) kinds.back() = Kind::kForeign;
      // Leaves before `current` is touched, so the earlier line of this id remains the state of
      // the card.
      if (!card) return;
      // An expired line still supersedes the earlier ones below. With two states of "a" of which
      // the second is expired, the kinds are superseded and expired: both lines go, no older state
      // comes back, and the card counts once.
      if (expired && expired(*card)) kinds.back() = Kind::kExpired;
      id = std::move(card->request_id);
    }
    const auto [known, is_new] = current.try_emplace(std::move(id), number);
    if (!is_new) kinds[std::exchange(known->second, number)] = Kind::kSuperseded;
  }));
  return kinds;
}

// Hands out the surveyed lines with their kinds. What somebody has added by hand since then is foreign.
Result<> Visit(const Lines& file, const std::vector<Kind>& kinds,
               const std::function<void(std::string_view line, Kind kind, size_t number)>& visit) {
  size_t number = 0;
  return file.Load([&](std::string_view line) {
    visit(line, number < kinds.size() ? kinds[number] : Kind::kForeign, number);
    ++number;
  });
}

Result<> RemoveLines(const Lines& file, const std::vector<Kind>& kinds) {
  // The file is left alone when nothing has to go, which includes an empty file.
  if (std::ranges::all_of(kinds, Stays)) return {};
  return file.Rewrite([&](const Lines::Put& put) -> Result<> {
    // The visitor cannot return an error, so the first failed `put` is kept here. It stops further
    // writing and is handed to Rewrite at the end.
    Result<> written;
    TRY(Visit(file, kinds, [&](std::string_view line, Kind kind, size_t) {
      if (written && Stays(kind)) written = put(line);
    }));
    return written;
  });
}

}  // namespace

std::string ContentHash(std::string_view device, std::string_view text) {
  std::string content(device);
  // The zero byte separates the two parts: without it, device "ab" with text "c" would give the
  // same hash as device "a" with text "bc".
  content += '\0';
  content += text::OneLine(text::Lower(text));
  return Sha256Hex(content);
}

Cards::Cards(int64_t max_cards)
    : max_cards_(max_cards < 0    ? kUnlimited
                 : max_cards == 0 ? kDefaultMax
                                  : static_cast<size_t>(max_cards)) {}

Result<std::unique_ptr<Cards>> Cards::Open(const file::FolderLock& folder, int64_t max_cards) {
  auto cards = std::make_unique<Cards>(max_cards);
  // A store made by the constructor alone has no `file_`, and that is how the other methods know
  // that it lives in memory only.
  cards->file_.emplace(Lines(folder, "cards.jsonl"));
  TRY(cards->Load());
  return cards;
}

// There may be room again since the last card.
Cards::~Cards() { WriteMissing(); }

Result<> Cards::Load() {
  const Lines& file = file_->Settled();
  const std::vector<Kind> kinds = TRY(Survey(file, nullptr));
  size_t first = kinds.size();  // of the lines to load
  for (size_t missing = max_cards_; first > 0 && missing > 0;) {
    if (kinds[--first] == Kind::kCurrent) --missing;
  }
  TRY(Visit(file, kinds, [&](std::string_view line, Kind kind, size_t number) {
    if (number < first || kind != Kind::kCurrent) return;
    if (Result<core::Card> card = ReadCard(line)) {
      // `content` is not set for a card from the file, so Admit recognizes its request by the id
      // alone.
      Known& known = Track(card->request_id);
      known.card = std::make_shared<const core::Card>(*std::move(card));
    }
  }));
  // A failure here does not spoil the opening: the cards are in memory already, and the next
  // opening surveys the same lines again.
  if (const Result<> removed = RemoveLines(file, kinds); !removed) {
    log::Warn("store: earlier states of cards stay in the file", {{"err", removed.error()}});
  }
  return {};
}

// A repeat found by its content is not tracked itself, and the time of the first request stays.
// With a window of 600 seconds and a request at 1000, one at 1500 is a repeat, but one at 1700 is
// new, since it is 700 away from the first.
std::optional<std::string> Cards::Admit(const core::Request& request, Duration window) {
  const std::string content = ContentHash(request.device, request.text);
  const std::unique_lock lock(mutex_);
  if (known_.contains(request.id)) return request.id;
  if (const auto seen = latest_.find(content); seen != latest_.end()) {
    const Time& before = seen->second.at;
    // The larger of the two differences is the distance in time, whichever request was recorded
    // first. Exactly `window` apart still counts as a repeat, and a negative window can never be
    // met.
    if (std::max(request.recorded_at - before, before - request.recorded_at) <= window) return seen->second.request_id;
  }
  Track(request.id).content = content;
  latest_[content] = {request.id, request.recorded_at};
  return std::nullopt;
}

Cards::CardPtr Cards::Card(std::string_view request_id) const {
  const std::unique_lock lock(mutex_);
  const auto known = known_.find(request_id);
  return known != known_.end() ? known->second.card : nullptr;
}

void Cards::SaveCard(core::Card card) {
  const auto saved = std::make_shared<const core::Card>(std::move(card));
  const std::string line = file_ ? json::Write(*saved) : "";  // before anybody waits
  Store(saved, line, std::unique_lock(saving_));
}

Cards::CardPtr Cards::Update(std::string_view request_id, const std::function<bool(core::Card&)>& change) {
  // Held from reading the old card until Store has queued the new one, so no other save can slip
  // in between and be overwritten. `mutex_` is free while `change` runs, which lets it and other
  // threads read cards.
  std::unique_lock saving(saving_);
  const CardPtr old = Card(request_id);
  if (old == nullptr) return nullptr;
  core::Card changed = *old;
  if (!change(changed)) return nullptr;
  const auto saved = std::make_shared<const core::Card>(std::move(changed));
  Store(saved, file_ ? json::Write(*saved) : "", std::move(saving));
  return saved;
}

Cards::CardPtr Cards::Update(std::string_view request_id, int place,
                             const std::function<void(core::Card&, core::Action&)>& change) {
  return Update(request_id, [&](core::Card& card) {
    if (place < 0 || place >= std::ssize(card.actions)) return false;
    change(card, card.actions[static_cast<size_t>(place)]);
    // Comes after `change`, so it replaces any status that `change` has set itself.
    card.status = core::Aggregate(card.actions);
    return true;
  });
}

void Cards::Store(const CardPtr& card, std::string_view line, std::unique_lock<std::mutex> saving) {
  {
    const std::unique_lock lock(mutex_);
    Track(card->request_id).card = card;
  }
  if (!file_) return;
  const LineQueue::Place place = file_->Add(line);
  // Must happen before the wait, so that others can queue their lines meanwhile, and before
  // WriteMissing, which takes `saving_` itself and would otherwise block forever.
  saving.unlock();
  const Result<> written = file_->Write(place);
  if (written) return WriteMissing();
  std::unique_lock lock(mutex_);
  // Only the failure that finds `missing_` empty is logged; those that follow just add their ids.
  const bool is_first = missing_.empty();
  missing_.insert(card->request_id);
  lock.unlock();
  if (!is_first) return;
  log::Error("store: cards cannot be written; they are kept in memory until there is room", {{"err", written.error()}});
}

// As they are now, and all at once: they fit, or none is written.
void Cards::WriteMissing() {
  // Looks first without `saving_`, so that an ordinary save does not queue for it again. `mutex_`
  // is then let go, because `saving_` has to be taken before it. An id gets into `missing_` only
  // where there is a file, so `file_` can be used below.
  std::unique_lock lock(mutex_);
  if (missing_.empty()) return;
  lock.unlock();
  std::unique_lock saving(saving_);
  lock.lock();
  std::set<std::string> missing = std::exchange(missing_, {});
  lock.unlock();
  std::vector<std::string> lines;
  for (const std::string& id : missing) {
    // Card locks `mutex_` itself, so it must be free here. An id whose card has been forgotten
    // since is skipped. As `saving_` is held, no newer state can get into the file ahead of these
    // lines.
    if (const CardPtr card = Card(id)) lines.push_back(json::Write(*card));
  }
  if (lines.empty()) return;  // somebody else was faster
  const LineQueue::Place place = file_->Add(text::Join(lines, "\n"));
  saving.unlock();
  if (file_->Write(place)) {
    log::Info("store: the cards that could not be written are on the disk now", {{"cards", lines.size()}});
    return;
  }
  lock.lock();
  missing_.merge(missing);
}

std::vector<Cards::CardPtr> Cards::RecentCards(int64_t count) const {
  std::vector<CardPtr> cards;
  size_t wanted = 0;
  {
    const std::unique_lock lock(mutex_);
    // The cast is reached only by counts of zero or more.
    wanted = count < 0 ? order_.size() : std::min(static_cast<size_t>(count), order_.size());
    // Cards finish in another order than their requests came in, hence a few more than wanted.
    const size_t looked_for = wanted + wanted / 4 + 16;
    // Requests without a card do not count towards the limit, so they cannot crowd out finished
    // cards. For 3 wanted cards the walk ends at 3 + 0 + 16 = 19 found.
    for (auto id = order_.rbegin(); id != order_.rend() && cards.size() < looked_for; ++id) {
      const CardPtr& card = known_.find(*id)->second.card;
      if (card != nullptr) cards.push_back(card);
    }
  }
  // Cards of the same time keep the order of the walk, the later request first.
  std::ranges::stable_sort(cards, std::greater(), [](const CardPtr& card) { return card->at; });
  if (cards.size() > wanted) cards.resize(wanted);
  if (count < 0) std::ranges::reverse(cards);
  return cards;
}

void Cards::Append(LogEntry entry) {
  const std::unique_lock lock(mutex_);
  const Time at = entry.at;
  auto logged = std::make_shared<const LogEntry>(std::move(entry));
  // Finds the first entry that is later, so a late arrival lands at its place in time, behind
  // those of the same time. Recent relies on this order to stop at the first entry that is too
  // old.
  const auto after = std::ranges::upper_bound(log_, at, {}, [](const LogPtr& other) { return other->at; });
  log_.insert(after, std::move(logged));
  // Trims in batches rather than at each call: with a cap of 2 the fifth entry leaves the newest
  // 2.
  if (log_.size() > 2 * max_cards_) log_.erase(log_.begin(), log_.end() - static_cast<ptrdiff_t>(max_cards_));
}

std::vector<LogPtr> Cards::Recent(std::string_view speaker, std::string_view device, const Time& since,
                                  size_t most) const {
  std::vector<LogPtr> found;
  const std::unique_lock lock(mutex_);
  for (auto entry = log_.rbegin(); entry != log_.rend() && (*entry)->at >= since && found.size() < most; ++entry) {
    const bool matches = speaker.empty() ? (*entry)->device == device : (*entry)->speaker == speaker;
    if (matches) found.push_back(*entry);
  }
  return found;
}

// A card made exactly at `before` stays, and an empty `keep` spares none. `saving_` is held
// throughout, so no card is saved between the survey of the file and the change in memory. With a
// file, the result counts the cards found there, which may be more than the memory holds.
Result<size_t> Cards::Prune(const Time& before, const Rule& keep) {
  const Rule expired = [&](const core::Card& card) { return card.at < before && !(keep && keep(card)); };
  const std::unique_lock saving(saving_);
  if (!file_) return Drop(expired);
  const Lines& file = file_->Settled();
  const std::vector<Kind> kinds = TRY(Survey(file, expired));
  const Result<> rewritten = RemoveLines(file, kinds);
  // The memory follows what is in the file now, which a rewrite that is merely not durable has changed as well.
  if (rewritten || rewritten.error().Is<file::NotDurable>()) Drop(expired);
  if (!rewritten) return rewritten.error();
  return static_cast<size_t>(std::ranges::count(kinds, Kind::kExpired));
}

size_t Cards::Drop(const Rule& rule) {
  const std::unique_lock lock(mutex_);
  return std::erase_if(order_, [&](const std::string& request_id) {
    const CardPtr& card = known_.find(request_id)->second.card;
    // A request still waiting for its card stays, so that its repeats are recognized.
    if (card == nullptr || !rule(*card)) return false;
    Forget(request_id);
    return true;
  });
}

// An id that is known already keeps its place in `order_`, so saving a card again does not make it
// newer. The cap is at least 1 and a new id goes to the back, hence the entry returned is never
// the one forgotten here.
Cards::Known& Cards::Track(const std::string& request_id) {
  const auto [known, is_new] = known_.try_emplace(request_id);
  if (is_new) order_.push_back(request_id);
  while (order_.size() > max_cards_) {
    Forget(order_.front());
    order_.pop_front();
  }
  return known->second;
}

// Leaves `order_` to the caller, which must remove the id there afterwards: `request_id` may refer
// to that very string, and it is still read after the entry in `known_` is gone.
void Cards::Forget(const std::string& request_id) {
  const auto known = known_.find(request_id);
  const auto latest = latest_.find(known->second.content);
  // A later request with the same content may have taken over this entry, and then it has to stay.
  if (latest != latest_.end() && latest->second.request_id == request_id) latest_.erase(latest);
  known_.erase(known);
  missing_.erase(request_id);
}

}  // namespace kesp::store
