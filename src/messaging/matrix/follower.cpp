/*
 * Keeps the rooms of one account up to date by asking its homeserver again and again for what is
 * new. Follow opens the encryption device if there is one, then repeats Ask, which fetches an
 * answer and takes it in. For an account with a scope, Discover runs beside it and works out which
 * rooms belong; when that set changes, See breaks off the running Ask, which begins anew with the
 * new set. Both loops run through Repeat, which sets the waits after failures. What they share is
 * guarded by mutex_, and changed_ wakes those who wait for it.
 */
#include "messaging/matrix/follower.h"

#include <algorithm>
#include <chrono>
#include <random>
#include <utility>

#include "base/hash.h"
#include "base/log.h"
#include "base/text.h"
#include "capability/target.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix {
namespace {

using namespace std::chrono_literals;

constexpr Duration kPoll = 30s;
constexpr Duration kBetweenLooks = 60s;  // where the homeserver must not be asked for news alone
constexpr Duration kAfterRefusal = 5min;
constexpr Duration kFirstWait = 1s;  // after a failure; doubles with each further one
constexpr Duration kLongestWait = 2min;
constexpr size_t kLongestFilter = 2048;  // that fits into an address

// From the first wait on: 1, 2, 4 and so on to 64 seconds, then 120 instead of 128.
Duration Longer(Duration wait) { return std::min(2 * wait, kLongestWait); }

// So that not all come back at once to a homeserver that was away.
Duration Scattered(Duration wait) {
  std::random_device chance;
  // Adds up to half: a wait of 8 seconds becomes 8 to 12. As this comes after the cap, the longest
  // is 3 minutes.
  return wait + Duration(std::uniform_int_distribution<Duration::rep>(0, wait.count() / 2)(chance));
}

bool NeedsLogin(const Error& trouble) {
  const std::string kind = capability::FailureKind(trouble);
  return kind == "auth" || kind == "relogin";
}

// Whether the homeserver will never answer from this position on: it does not know it, or too much has happened since.
bool IsLost(const Error& error) {
  const Refused* refused = error.As<Refused>();
  return error.Is<http::Partial>() || (refused != nullptr && (refused->status == 400 || refused->status == 404));
}

json::Object Types(json::Array types) { return {{"types", std::move(types)}}; }

// Nothing is said of "lazy_load_members": so all members come, and not only those who wrote lately. Homeservers repeat
// for some minutes what they answered to the same question, so this one differs from all before it.
std::string RoomFilter(const messaging::Account& account, const std::optional<std::set<std::string>>& rooms) {
  // The difference lies in "not_rooms": it names a room with a new id that does not exist, so it
  // shuts out nothing.
  json::Object room = {
      {"timeline", json::Object{{"limit", account.access == "unread" ? 10 : 20}}},
      {"state", Types({"m.room.member", "m.room.name", "m.room.canonical_alias", "m.room.create", "m.room.encryption",
                       "m.bridge", "uk.half-shot.bridge", "m.space.child", "m.space.parent", "m.room.tombstone"})},
      {"ephemeral", Types({"m.receipt"})},
      {"account_data", Types({"m.fully_read"})},
      {"not_rooms", json::Array{Format("!{}:none", NewId())}}};
  // No set means every room, so the key is left out. An empty set is written as an empty list and
  // means none.
  if (rooms) room.Set("rooms", json::Array(rooms->begin(), rooms->end()));
  // An empty list of types lets nothing through, whereas leaving the entry out would let
  // everything through.
  return json::Write(json::Object{{"room", std::move(room)}, {"account_data", Types({})}, {"presence", Types({})}});
}

}  // namespace

// Where the account's stream of news stands.
struct Follower::Place {
  std::optional<std::set<std::string>> scope = {};
  std::string filter = {};  // for it; none yet when empty
  // The position after the last answer that was taken in; empty asks for everything from the
  // start.
  std::string since = {};
};

Error OfEncryption(const Error& error) {
  // An error that already has a kind keeps it, so that those who look for "auth" or "relogin"
  // still find it.
  if (error.Is<Cancelled>() || !capability::FailureKind(error).empty()) return error;
  return Failed("unavailable", "encryption: " + error.text());
}

Follower::Follower(Options options)
    : options_(std::move(options)),
      client_(options_.account.homeserver, options_.token),
      rooms_(options_.account, options_.bridges, HasDevice()) {}

void Follower::Start(Tasks& tasks) {
  const std::string name = "matrix " + account().name;
  tasks.Loop(name, [this](const Context& ctx) { Follow(ctx); });
  if (account().scope) tasks.Loop(name + " scope", [this](const Context& ctx) { Discover(ctx); });
}

Result<> Follower::Ready(const Context& ctx) const {
  std::unique_lock lock(mutex_);
  // Troubles that may pass are waited out; one that needs a new login ends the wait. Once an
  // answer has been taken in, later trouble is no longer reported here.
  TRY(Wait(ctx, lock, changed_, [this] { return ready_ || (trouble_ && NeedsLogin(*trouble_)); }));
  if (!ready_) return *trouble_;
  return {};
}

bool Follower::IsReady() const {
  const std::unique_lock lock(mutex_);
  return ready_;
}

std::optional<Error> Follower::Trouble() const {
  const std::unique_lock lock(mutex_);
  return trouble_;
}

std::shared_ptr<e2ee::Device> Follower::GetDevice() const {
  const std::unique_lock lock(mutex_);
  return device_;
}

void Follower::Follow(const Context& ctx) {
  // The device comes first, since even the first answer can bring keys that it has to take.
  if (HasDevice() && !GetDevice() && !OpenDevice(ctx)) return;
  Place place;
  Repeat(ctx, account().name, [&] { return Ask(ctx, place); });
}

// Says no when that cannot help any more, or when the context has ended.
bool Follower::OpenDevice(const Context& ctx) {
  for (Duration wait = kFirstWait;; wait = Longer(wait)) {
    Result<std::shared_ptr<e2ee::Device>> device = e2ee::Device::Open(
        ctx,
        {.account = account(),
         .store = options_.store,
         .client = client_,
         .in_scope = [this](const std::string& room) { return IsInScope(room); },
         .knows = [this](const std::string& user) { return Look([&](Rooms& rooms) { return rooms.HasMember(user); }); },
         .now = options_.now});
    if (device) {
      // The device and the end of the trouble appear under one lock, so nobody sees one without
      // the other. Discover may be waiting for this.
      const std::unique_lock lock(mutex_);
      device_ = *std::move(device);
      trouble_.reset();
      changed_.notify_all();
      return true;
    }
    // A context that has ended is no trouble of the account and is not recorded as such.
    if (!ctx.Alive()) return false;
    const Error trouble = OfEncryption(device.error());
    const bool permanent = capability::FailureKind(trouble) == "relogin";
    SetTrouble(trouble);
    log::Warn("matrix e2ee unavailable", {{"account", account().name}, {"error", trouble}, {"permanent", permanent}});
    if (permanent || !options_.pause(ctx, wait)) return false;
  }
}

// Asks once for what is new.
Result<> Follower::Ask(const Context& ctx, Place& place) {
  // A child of the context, so that See can break off this one question without ending the loop.
  const auto asking = std::make_shared<Cancellation>(ctx);
  {
    std::unique_lock lock(mutex_);
    TRY(Wait(ctx, lock, changed_, [this] { return scope_ || !account().scope; }));
    // Filter and position hold for one scope only, so a new scope drops both. asking_ is set under
    // the same lock: a scope that changes later finds this question and cancels it.
    if (place.scope != scope_) place = {.scope = scope_};
    asking_ = asking;
  }
  Result<Answer> answer = Fetch(asking->context(), place);
  if (!answer) {
    // No failure: Repeat goes on at once, and the next call picks up the new scope.
    if (!asking->context().Alive()) return {};  // the scope has become another one
    // The scope still holds, but the position is useless, so the next try asks for everything. The
    // error is returned all the same, which makes Repeat wait first.
    if (IsLost(answer.error())) place = {.scope = place.scope};
    return answer.error();
  }
  // Copied before the answer is moved away. The position moves on only after TakeIn has succeeded;
  // otherwise the same news is asked for again.
  std::string next = answer->next;
  TRY(TakeIn(*std::move(answer)));
  if (OnlyLooks()) {
    // The position stays empty here, so each look asks for everything. A new scope cuts the pause
    // short, which is why its result does not count.
    const Result<> paused = options_.pause(asking->context(), kBetweenLooks);
    return ctx.Alive();  // or the scope has become another one
  }
  place.since = std::move(next);

  const std::shared_ptr<e2ee::Device> device = GetDevice();
  // The news has been taken in by now, so a failure here is logged and does not make the step
  // fail.
  if (const Result<> replied = device ? device->Reply(ctx) : Result<>(); !replied && ctx.Alive()) {
    log::Warn("matrix e2ee keys not sent", {{"account", account().name}, {"error", replied.error()}});
  }
  return {};
}

Result<Answer> Follower::Fetch(const Context& ctx, Place& place) const {
  if (place.filter.empty()) {
    Result<std::string> filter = RoomFilter(account(), place.scope);
    // Some hundred room ids of 30 characters already exceed the limit. The filter is then left
    // with the homeserver, and what comes back is used in its place until the scope changes or the
    // position is lost.
    if (filter->size() > kLongestFilter) filter = client_.UploadFilter(ctx, account().user_id, *filter);
    if (!filter) return filter.error();
    place.filter = *std::move(filter);
  }
  return client_.Sync(ctx,
                      {.filter = place.filter, .since = place.since, .wait = place.since.empty() ? Duration() : kPoll});
}

Result<> Follower::TakeIn(Answer answer) {
  const std::shared_ptr<e2ee::Device> device = GetDevice();
  // Runs without the lock, because the device can call back into IsInScope, which takes it. If it
  // fails, the rooms stay untouched.
  const Result<std::vector<std::string>> keys = device ? device->Take(answer) : std::vector<std::string>();
  if (!keys) return OfEncryption(keys.error());

  // Has to be worked out before the answer is moved into the rooms.
  bool is_new = answer.whole || !answer.rooms.empty() || !answer.left.empty();
  std::vector<std::pair<std::string, Event>> waiting;
  {
    const std::unique_lock lock(mutex_);
    ready_ = true;
    rooms_.Apply(std::move(answer), options_.now());
    waiting = rooms_.Waiting(*keys);
    changed_.notify_all();
  }
  for (auto& [room, event] : waiting) {
    // Unsealing also happens outside the lock, which is taken anew for each event that could be
    // read. One that cannot be unsealed is skipped.
    if (!device->Unseal(room, event)) continue;
    const std::unique_lock lock(mutex_);
    rooms_.Resolve(room, std::move(event));
    is_new = true;
  }
  // Called with the lock released, so that the listener may ask this object for its state.
  if (is_new && options_.changed) options_.changed();
  return {};
}

void Follower::Discover(const Context& ctx) {
  {
    std::unique_lock lock(mutex_);
    if (!Wait(ctx, lock, changed_, [this] { return device_ || !HasDevice(); })) return;
  }
  std::optional<Scope> scope;
  std::string since;
  Repeat(ctx, account().name + "#rooms", [&]() -> Result<> {
    // Happens once: if a name cannot be resolved, the scope stays empty and the next step tries
    // again. Later failures keep what has been learned.
    if (!scope) {
      std::set<std::string> rooms = TRY(NamedRooms(ctx));
      scope.emplace(account().scope->networks, std::move(rooms), options_.scope_contacts, options_.bridges);
    }
    const Result<Answer> answer = client_.Sync(
        ctx, {.filter = Scope::Filter(since.empty()), .since = since, .wait = since.empty() ? Duration() : kPoll});
    if (!answer) {
      if (IsLost(answer.error())) since.clear();
      return answer.error();
    }
    scope->Learn(*answer);
    See(*scope);
    // Leaves the position empty, so such an account is looked through as a whole every minute.
    // Others wait at the homeserver for news.
    if (account().e2ee) return options_.pause(ctx, kBetweenLooks);
    since = answer->next;
    return {};
  });
}

// The rooms that the scope names, by their ids.
Result<std::set<std::string>> Follower::NamedRooms(const Context& ctx) const {
  std::set<std::string> rooms;
  for (const std::string& room : options_.scope_rooms) {
    if (room.starts_with('!')) {
      rooms.insert(room);
    } else {
      // Ids begin with "!"; other names have to be resolved by the homeserver. One that fails
      // fails them all, and the error names it.
      std::string id = TRY(Wrap("scope room " + room, client_.RoomOf(ctx, room)));
      rooms.insert(std::move(id));
    }
  }
  return rooms;
}

void Follower::See(const Scope& scope) {
  std::set<std::string> rooms = scope.Rooms();
  const std::unique_lock lock(mutex_);
  rooms_.Keep(rooms, scope.bots());
  // An unchanged set must not break off a running question. Before the first look scope_ holds
  // nothing, which differs even from an empty set, so Ask is released then too.
  if (scope_ == rooms) return;
  scope_ = std::move(rooms);
  if (asking_) asking_->Cancel();
  changed_.notify_all();
}

std::optional<bool> Follower::IsInScope(const std::string& room) const {
  if (!account().scope) return true;
  const std::unique_lock lock(mutex_);
  // Nothing means that it is not known yet, which is not the same as no.
  return scope_ ? std::optional(scope_->contains(room)) : std::nullopt;
}

// Goes from step to step until the context ends, and waits ever longer while they fail.
void Follower::Repeat(const Context& ctx, const std::string& stream, const std::function<Result<>()>& step) {
  Duration wait = kFirstWait;
  while (ctx.Alive()) {
    const Result<> done = step();
    if (!ctx.Alive()) return;
    if (done) {
      SetTrouble({});
      if (wait != kFirstWait) log::Info("matrix sync works again", {{"account", account().name}, {"stream", stream}});
      wait = kFirstWait;
      // There is no pause after a success: the step itself waits, at the homeserver or between
      // looks.
      continue;
    }
    SetTrouble(done.error());
    const bool refused = capability::FailureKind(done.error()) == "auth";
    // A refused login gets a fixed five minutes. Other failures wait 1 to 1.5 seconds at first,
    // then 2 to 3, then 4 to 6.
    const Duration pause = refused ? kAfterRefusal : Scattered(wait);
    log::Warn("matrix sync failed", {{"account", account().name},
                                     {"stream", stream},
                                     {"error", done.error()},
                                     {"retry_in", Duration(std::chrono::round<std::chrono::seconds>(pause))}});
    if (!options_.pause(ctx, pause)) return;
    wait = Longer(wait);
  }
}

void Follower::SetTrouble(std::optional<Error> trouble) {
  // Takes the lock itself, so callers must not hold it. The wake-up lets Ready see a trouble that
  // needs a login.
  const std::unique_lock lock(mutex_);
  trouble_ = std::move(trouble);
  changed_.notify_all();
}

}  // namespace kesp::messaging::matrix
