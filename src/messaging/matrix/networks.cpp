/*
 * Joins the Matrix accounts of the configuration into one set of chats. Open makes a Follower for
 * each account and Start sets them going; after that, the operations read the Rooms a follower
 * holds, through Look, and turn to the homeserver through its client for history, media, sending
 * and read marks. A chat's id is the account's name, a slash and the room's id, which Find takes
 * apart for every operation on a single chat. Where a device exists, it decrypts fetched history
 * and encrypts what is sent.
 */
#include "messaging/matrix/networks.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <optional>
#include <utility>

#include "base/environment.h"
#include "base/file.h"
#include "base/text.h"
#include "capability/target.h"
#include "messaging/matrix/e2ee/attachment.h"
#include "messaging/matrix/message.h"

namespace kesp::messaging::matrix {
namespace {

// The least time that Chats waits while no account is ready.
constexpr Duration kPatience = std::chrono::seconds(5);
constexpr size_t kHistory = 50;

// Where the account's device keeps its keys; empty for an account without one.
Result<std::string> StoreOf(const Account& account, const std::string& folder) {
  // An explicit store wins over the folder. Without one, the folder "/data" and the account "home"
  // give "/data/home.db", so each account's name leads to its own file.
  if (!account.e2ee) return "";
  if (!account.e2ee->store.empty()) return file::ExpandHome(account.e2ee->store);
  if (folder.empty()) return Error("e2ee needs a store (set e2ee.store or KESP_DATA_DIR)");
  return Format("{}/{}.db", folder, account.name);
}

// A room stays encrypted, whatever the homeserver says later.
bool IsEncrypted(const std::shared_ptr<e2ee::Device>& device, const std::string& room, bool is_told) {
  // Either source is enough: a homeserver that stops reporting encryption must not bring Send to
  // write in the clear.
  return is_told || (device != nullptr && device->IsEncrypted(room));
}

// Whether the homeserver will never show it.
bool IsRefused(const Error& error) {
  const std::string kind = capability::FailureKind(error);
  return kind == "forbidden" || kind == "not_found";
}

}  // namespace

Result<std::shared_ptr<Networks>> Networks::Open(const Config& config, Options options) {
  std::shared_ptr<Networks> networks(new Networks(config, options.now));
  for (const Account& account : config.accounts) {
    const std::string name = "matrix account " + text::Quote(account.name);
    std::string token = TRY(Wrap(name + ": access token file", Secret(account.access_token_file, "")));
    std::string store = TRY(Wrap(name, options.encryption ? StoreOf(account, options.folder) : ""));
    // The follower calls back through a plain pointer because Networks owns it; a shared one would
    // keep Networks alive through its own followers. With encryption switched off the store is
    // empty, whatever the account says.
    networks->followers_.push_back(std::make_unique<Follower>(Follower::Options{
        .account = account,
        .scope_rooms = config.RoomsOf(account),
        .scope_contacts = config.ContactsOf(account),
        .token = std::move(token),
        .store = std::move(store),
        .bridges = networks->bridges_,
        .changed = [to = networks.get()] { to->Tell(); },
        .now = options.now,
    }));
  }
  return networks;
}

void Networks::Start(Tasks& tasks, Duration patience) {
  // Only the first call counts, so followers are not started twice; a later call does not change
  // the patience either.
  if (has_started_.exchange(true)) return;
  patience_ = patience;
  for (const auto& follower : followers_) follower->Start(tasks);
}

Result<> Networks::Ready(const Context& ctx) const {
  for (const auto& follower : followers_) {
    // A failure is passed over here, since another account may be ready. Only a cancelled wait
    // ends the loop, as waiting on would be pointless.
    const Result<> known = follower->Ready(ctx);  // what is wrong with one counts only when nothing is known of any
    if (!known && known.error().Is<Cancelled>()) return known;
  }
  // One ready account is enough, and so is having no accounts at all. Otherwise the first
  // account's trouble stands for all of them.
  if (followers_.empty() || std::ranges::any_of(followers_, &Follower::IsReady)) return {};
  const std::optional<Error> trouble = followers_.front()->Trouble();
  return trouble ? *trouble : Failed("unavailable", "no account has synced yet");
}

// An account whose homeserver is silent keeps the others' chats waiting only once. All other operations take what is
// known.
Result<std::vector<Chat>> Networks::Chats(const Context& ctx) {
  const bool knows_some = std::ranges::any_of(followers_, &Follower::IsReady);
  // The exchange leaves 0 behind, so the patience given to Start is spent by the first call. With
  // 2 seconds given and nothing known, that call waits up to 5; once some account is ready, later
  // calls wait 0.
  const Duration patience = patience_.exchange(Duration(0));
  TRY(Ready(ctx.Within(knows_some ? patience : std::max(patience, kPatience))));

  std::vector<Chat> chats;
  for (const auto& follower : followers_) {
    std::vector<Chat> own = follower->Look([](const Rooms& rooms) { return rooms.Chats(); });
    const std::shared_ptr<e2ee::Device> device = follower->GetDevice();
    for (Chat& chat : own) {
      // The id is cut after the account and the slash: "home/!a:x.org" loses 5 characters and
      // leaves "!a:x.org", the room that the device knows.
      chat.encrypted = IsEncrypted(device, chat.id.substr(chat.account.size() + 1), chat.encrypted);
      // Encrypted alone says that the room is; e2ee says that this account also has a device to
      // take part.
      chat.e2ee = chat.encrypted && device != nullptr;
    }
    std::ranges::move(own, std::back_inserter(chats));
  }
  std::ranges::sort(chats, {}, &Chat::id);
  return chats;
}

Result<std::vector<Message>> Networks::Messages(const Context& ctx, const std::string& chat, size_t limit) {
  const Place place = TRY(Find(chat));
  const bool wants_history = place.follower.Look([&](const Rooms& rooms) { return rooms.WantsHistory(place.room); });
  // A failure to fetch is kept for later: it is returned only if there are no messages to show.
  // What is already known is thus still readable while the homeserver is down.
  const Result<> asked = wants_history ? AskForHistory(ctx, place) : Result<>();
  std::vector<Message> messages = place.follower.Look([&](const Rooms& rooms) { return rooms.Messages(place.room); });
  if (messages.empty()) TRY(asked);
  // Messages beyond the limit go from the front: of 50 with a limit of 20, the first 30 are
  // erased.
  if (messages.size() > limit) messages.erase(messages.begin(), messages.end() - static_cast<ptrdiff_t>(limit));
  return messages;
}

Result<> Networks::AskForHistory(const Context& ctx, const Place& place) const {
  Result<std::vector<Event>> history = place.follower.client().History(ctx, place.room, kHistory);
  // A refusal will not change by asking again, so it goes on as an empty history that the rooms
  // take in. Any other failure returns before TakeHistory, and the rooms learn nothing of it.
  if (!history && !IsRefused(history.error())) return history.error();
  std::vector<Event> events = std::move(history).value_or(std::vector<Event>());
  if (const std::shared_ptr<e2ee::Device> device = place.follower.GetDevice()) {
    // Unsealing works on the events in place and must come before TakeHistory, which would
    // otherwise get them still encrypted.
    for (Event& event : events) {
      if (event.type == "m.room.encrypted") device->Unseal(place.room, event);
    }
  }
  place.follower.Look([&](Rooms& rooms) { rooms.TakeHistory(place.room, events, now_()); });
  return {};
}

Result<std::string> Networks::Media(const Context& ctx, const Message& message) {
  const Place place = TRY(Find(message.chat));
  // ReadMessage leaves media empty for what a bridge could not bring, so there is no address to
  // ask for.
  if (message.media.empty()) return Failed("not_found", "the media did not come through the bridge");
  const json::Value keys =
      place.follower.Look([&](const Rooms& rooms) { return rooms.KeysOf(place.room, message.id); });
  std::string bytes = TRY(place.follower.client().Download(ctx, message.media));
  // No keys means that the attachment was not encrypted, and the bytes are returned as downloaded.
  if (keys.IsNull()) return bytes;
  Result<std::string> opened = e2ee::OpenAttachment(keys, bytes);
  if (!opened) return Failed("not_found", "encrypted attachment: " + opened.error().text());
  return opened;
}

Result<std::string> Networks::Send(const Context& ctx, const Outgoing& outgoing) {
  const Place place = TRY(Find(outgoing.chat));
  Written event = Write(outgoing);
  const std::shared_ptr<e2ee::Device> device = place.follower.GetDevice();
  // Without a device the message is refused rather than sent in the clear. The sealed event
  // replaces the whole of the written one, so that only "m.room.encrypted" reaches the client; the
  // real type, a reaction's too, is handed to Seal.
  if (IsEncrypted(device, place.room, place.encrypted)) {
    if (device == nullptr) return Failed("encrypted", "room is end-to-end encrypted");
    const e2ee::Audience audience =
        place.follower.Look([&](const Rooms& rooms) { return rooms.AudienceOf(place.room); });
    Result<json::Value> sealed = device->Seal(ctx, audience, event.type, event.content);
    if (!sealed) return OfEncryption(sealed.error());
    event = {.type = "m.room.encrypted", .content = *std::move(sealed)};
  }
  return place.follower.client().Send(ctx, place.room, event.type, outgoing.key, event.content);
}

Result<> Networks::MarkRead(const Context& ctx, const std::string& chat, const std::string& message) {
  const Place place = TRY(Find(chat));
  const bool for_all = place.follower.account().read_receipts == "public";
  // The homeserver comes first: if it fails, the room stays unread here as well. Only "public" in
  // the settings shows the receipt to others.
  TRY(place.follower.client().MarkRead(ctx, place.room, message, for_all));
  place.follower.Look([&](Rooms& rooms) { rooms.MarkRead(place.room, message); });
  return {};
}

void Networks::Watch(std::function<void()> changed) {
  const std::unique_lock lock(watch_mutex_);
  changed_ = std::move(changed);
}

void Networks::Tell() {
  // The lock is held during the call, so Watch cannot replace the function while it runs. The
  // function must therefore not call Watch itself.
  const std::unique_lock lock(watch_mutex_);
  if (changed_) changed_();
}

Result<Networks::Place> Networks::Find(const std::string& chat) const {
  // Only the first slash divides; later ones belong to the room. Without a slash the position
  // becomes the length of the text, so the substr is valid and the check below refuses the chat.
  const size_t slash = std::min(chat.find('/'), chat.size());
  const std::string_view account = std::string_view(chat).substr(0, slash);
  const auto follower = std::ranges::find(followers_, account, [](const auto& one) { return one->account().name; });
  if (slash == chat.size() || follower == followers_.end()) return Failed("not_found", "no chat " + chat);
  const std::string room = chat.substr(slash + 1);
  // The chat is looked up under Look and only its encryption is copied out, because the pointer
  // from Find belongs to the rooms and must not leave the function.
  return (*follower)->Look([&](const Rooms& rooms) -> Result<Place> {
    const Chat* const found = rooms.Find(room);
    if (found == nullptr) return Failed("not_found", "no chat " + room);
    return Place{.follower = **follower, .room = room, .encrypted = found->encrypted};
  });
}

}  // namespace kesp::messaging::matrix
