/*
 * Keeps what a homeserver tells one account of its rooms, and turns it into chats, messages and
 * unread counts. News first changes the raw state of the rooms and their timelines; from that
 * state a room is then described as a chat, or found to be none, and its messages are counted. A
 * room whose is_described is false waits for a new description, and because bridges and spaces
 * tell things about other rooms, news of one room can clear that flag in others. Whatever clears
 * it has to be followed by DescribeChanged before the chats are right again. No method takes a
 * lock, so a change must not overlap with other calls.
 */
#include "messaging/matrix/rooms.h"

#include <algorithm>
#include <ranges>

#include "base/contains.h"
#include "base/log.h"
#include "base/text.h"
#include "messaging/book.h"
#include "messaging/names.h"

namespace kesp::messaging::matrix {
namespace {

// Stops new rooms from being entered; those already known are still kept up to date at the limit.
constexpr size_t kMostRooms = 2000;
constexpr size_t kMostNames = 3;  // that a group without a name is called by
// Cuts members' names when they are learned and the chat's name when it is described. The room's
// own name is kept whole.
constexpr size_t kLongestName = 100;

// Bridges call people by their logins: "@whatsapp_491701234567:example.org".
bool IsCalled(std::string_view user, std::string_view login) {
  // The underscore makes the login fit as a whole: "491701234567" fits the example, "1234567" does
  // not. Without the check for an empty login, a name that ends in an underscore would fit it.
  return !login.empty() && NameInHandle(user).ends_with(Format("_{}", login));
}

}  // namespace

Rooms::Rooms(const messaging::Account& account, const Bridges& bridges, bool has_device)
    : account_(account), bridges_(bridges), has_device_(has_device) {}

void Rooms::Apply(const Answer& answer, const Time& now) {
  // A whole answer replaces the rooms, but neither the known bots nor the rooms that Keep allows.
  if (answer.whole) rooms_.clear();
  for (const std::string& room : answer.left) rooms_.erase(room);
  size_t left_out = 0;
  for (const RoomNews& news : answer.rooms) {  // first of all, as rooms tell who serves bridges in others
    Room* const room = Enter(news.room);
    if (room == nullptr) {
      ++left_out;
      continue;
    }
    for (const Event& event : news.state) Learn(*room, event);
  }
  // Enter also refuses rooms that Keep ruled out, so left_out alone does not prove that there are
  // too many. The limit must have been reached, too.
  if (answer.whole && rooms_.size() == kMostRooms && left_out > 0) {
    log::Warn("matrix: more rooms than are followed", {{"account", account_.name}, {"left_out", left_out}});
  }
  for (const RoomNews& news : answer.rooms) {
    // Looked up rather than entered, so that a room refused above stays out.
    const auto room = rooms_.find(news.room);
    if (room != rooms_.end()) Follow(room->second, news, now);
  }
  DescribeChanged();
  // Describe counts just the rooms that it describes anew. Those that got nothing but messages or
  // receipts are counted here, after the descriptions, as the count depends on access and
  // encryption.
  for (const RoomNews& news : answer.rooms) {
    const auto room = rooms_.find(news.room);
    if (room != rooms_.end()) Count(room->second);
  }
}

void Rooms::Keep(std::set<std::string> rooms, const std::set<std::string>& bots) {
  // From now on Enter refuses rooms outside this set. Until the first call there is no such limit.
  seen_ = std::move(rooms);
  std::erase_if(rooms_, [this](const auto& room) { return !seen_->contains(room.first); });
  for (const std::string& bot : bots) AddBot(bot);
  DescribeChanged();
}

// Gives copies, so the events stay valid while they are being opened, whatever happens to the
// rooms. Their opened form comes back through Resolve.
std::vector<std::pair<std::string, Event>> Rooms::Waiting(const std::vector<std::string>& sessions) const {
  std::vector<std::pair<std::string, Event>> waiting;
  const std::set<std::string, std::less<>> wanted(sessions.begin(), sessions.end());
  for (const auto& [id, room] : rooms_) {
    for (const Event* const event : room.timeline.Waiting(wanted)) waiting.emplace_back(id, *event);
  }
  return waiting;
}

void Rooms::Resolve(const std::string& room, const Event& event) {
  const auto found = rooms_.find(room);
  // The room may have gone since Waiting gave its event.
  if (found == rooms_.end()) return;
  found->second.timeline.Resolve(event);
  Count(found->second);
}

bool Rooms::HasMember(std::string_view user) const {
  return std::ranges::any_of(rooms_, [user](const auto& room) {
    const auto member = room.second.members.find(user);
    // Who has left stays among the members for their name, so being found there is not enough.
    // Invited people count as in.
    return member != room.second.members.end() && member->second.is_in;
  });
}

std::vector<Chat> Rooms::Chats() const {
  std::vector<Chat> chats;
  chats.reserve(rooms_.size());
  for (const auto& [id, _] : rooms_) {
    if (const Chat* const chat = Find(id)) chats.push_back(*chat);
  }
  return chats;
}

const Chat* Rooms::Find(std::string_view room) const {
  const Room* const found = Get(room);
  // A room that was replaced is hidden once its successor is known here; until then the old one
  // stays in the list. The pointer leads into the room and lasts no longer than its present
  // description.
  return found != nullptr && found->chat && Get(found->successor) == nullptr ? &*found->chat : nullptr;
}

std::vector<Message> Rooms::Messages(std::string_view room) const {
  const Chat* const chat = Find(room);
  if (chat == nullptr) return {};
  const Room& in = *Get(room);
  std::vector<Message> messages = in.timeline.Messages();
  // The chat and the names are filled in with each request, so a member's new name also appears at
  // their old messages.
  for (Message& message : messages) {
    message.chat = chat->id;
    message.sender_name = NameIn(in, message.sender);
  }
  return messages;
}

bool Rooms::WantsHistory(std::string_view room) const {
  const Room* const found = Get(room);
  // The private WantsHistory reads the chat without a check, so the room has to be one first.
  return found != nullptr && found->chat && WantsHistory(*found);
}

void Rooms::TakeHistory(std::string_view room, const std::vector<Event>& newest_first, const Time& now) {
  const auto found = rooms_.find(room);
  if (found == rooms_.end()) return;
  Room& in = found->second;
  Timeline history;
  // Built in a timeline of its own, oldest event first as in Follow, and then handed over in one
  // piece. The authors are judged by what is known of the room now, not by what was so back then.
  for (const Event& event : newest_first | std::views::reverse) history.Add(event, AuthorOf(in, event.sender), now);
  in.timeline.Complete(std::move(history));
  Count(in);
}

// Other than in OthersIn, the user and the bots are included, and so are people who are merely
// invited. An unknown room gives an audience without members.
e2ee::Audience Rooms::AudienceOf(std::string_view room) const {
  e2ee::Audience audience{.room = std::string(room)};
  const Room* const found = Get(room);
  if (found == nullptr) return audience;
  for (const auto& [user, member] : found->members) {
    if (member.is_in) audience.members.push_back(user);
  }
  if (found->bridge) audience.bridge_bot = found->bridge->bot;
  return audience;
}

json::Value Rooms::KeysOf(std::string_view room, std::string_view message) const {
  const Room* const found = Get(room);
  return found == nullptr ? json::Value() : found->timeline.KeysOf(message);
}

void Rooms::MarkRead(std::string_view room, const std::string& message) {
  const auto found = rooms_.find(room);
  if (found == rooms_.end()) return;
  found->second.timeline.MarkRead(message);
  Count(found->second);
}

const Rooms::Room* Rooms::Get(std::string_view id) const {
  const auto found = rooms_.find(id);
  return found == rooms_.end() ? nullptr : &found->second;
}

// Null for a room that the account does not see.
Rooms::Room* Rooms::Enter(const std::string& id) {
  if (const auto known = rooms_.find(id); known != rooms_.end()) return &known->second;
  // A known room has been returned already, so the limit holds back new ones alone.
  if ((seen_ && !seen_->contains(id)) || rooms_.size() >= kMostRooms) return nullptr;
  return &rooms_[id];
}

void Rooms::AddBot(const std::string& user) {
  // A new bot can turn rooms into non-chats anywhere, so they are all described again. One that is
  // known already costs nothing.
  if (!bots_.insert(user).second) return;
  for (auto& [_, room] : rooms_) room.is_described = false;
}

// Takes in what the room is, which state alone tells.
void Rooms::Learn(Room& room, const Event& event) {
  // Follow passes in whole timelines, where most events may be plain messages; those have no state
  // key and change nothing here.
  if (!event.state_key) return;
  const json::Value& content = event.content;
  const std::string& key = *event.state_key;
  const bool is_gone = IsTakenBack(event);
  room.is_described = false;
  if (event.type == "m.room.member") {
    const std::string& membership = content["membership"].TextOrEmpty();
    const std::string name(text::First(content["displayname"].TextOrEmpty(), kLongestName));
    Member& member = room.members[key];
    // With invitations counted as in, a direct chat has its partner before they accept.
    member.is_in = membership == "join" || membership == "invite";
    if (member.is_in || !name.empty()) member.name = name;  // who has left keeps theirs
  } else if (event.type == "m.room.name") {
    room.name = content["name"].TextOrEmpty();
  } else if (event.type == "m.room.canonical_alias") {
    room.alias = content["alias"].TextOrEmpty();
  } else if (event.type == "m.room.create") {
    room.type = content["type"].TextOrEmpty();
  } else if (event.type == "m.room.tombstone") {
    room.successor = content["replacement_room"].TextOrEmpty();
  } else if (event.type == "m.room.encryption") {
    // Once true, this stays so for as long as the room is kept: an event that is taken back does
    // not turn it off.
    room.encrypted = room.encrypted || !is_gone;
  } else if (event.type == "m.space.parent") {
    if (!is_gone) room.parents.insert(key);
  } else if (event.type == "m.space.child") {
    LearnChild(room, key, !is_gone);
  } else if (std::optional<Bridge> bridge = bridges_.Read(event)) {
    if (bridge->own_word) AddBot(bridge->bot);
    // One marked is_old gives way to one that is not, whichever comes first. Between two of the
    // same kind the later one wins.
    if (!room.bridge || room.bridge->is_old || !bridge->is_old) room.bridge = std::move(bridge);
  }
}

void Rooms::LearnChild(Room& space, const std::string& id, bool is_in) {
  if (is_in) {
    space.children.insert(id);
  } else {
    space.children.erase(id);
  }
  // LoginOf looks at the children of spaces, so the child's description depends on this, too. A
  // child that is not known yet gets described when it is entered.
  if (const auto child = rooms_.find(id); child != rooms_.end()) child->second.is_described = false;
}

// Takes in what happened there.
void Rooms::Follow(Room& room, const RoomNews& news, const Time& now) {
  // Events are missing between the timeline so far and these, so the gap has to be noted before
  // they are added.
  if (news.limited) room.timeline.Skip();
  for (const Event& event : news.timeline) {
    // Before the author is judged, as the event itself may tell of the bridge that decides who is
    // a bot.
    Learn(room, event);
    room.timeline.Add(event, AuthorOf(room, event.sender), now);
  }
  for (const Event& event : news.account_data) {
    const std::string& read = event.content["event_id"].TextOrEmpty();
    if (event.type == "m.fully_read" && !read.empty()) room.timeline.MarkRead(read);
  }
  for (const Event& event : news.ephemeral) {
    if (event.type == "m.receipt") room.timeline.TakeReceipts(event.content, account_.user_id);
  }
  // An answer without a count leaves the earlier one in place.
  if (news.unread) room.timeline.SetUnread(*news.unread);
}

void Rooms::DescribeChanged() {
  for (auto& [id, room] : rooms_) {
    if (!room.is_described) Describe(id, room);
  }
}

void Rooms::Describe(const std::string& id, Room& room) const {
  // Set for rooms that are no chats as well, so they are not examined again until something
  // changes.
  room.is_described = true;
  const People others = OthersIn(room);
  if (!IsChat(room, others)) return room.chat.reset();

  const std::optional<Bridge>& bridge = room.bridge;
  const std::string network = NetworkOf(room);
  const People partners = PartnersIn(others, network);
  Chat chat{
      .id = account_.name + "/" + id,
      .account = account_.name,
      .network = network,
      .name = room.name.empty() && bridge ? bridge->name : room.name,
      .group = IsGroup(room, others, partners),
      .encrypted = room.encrypted,
      .e2ee = room.encrypted && has_device_,
      .alias = room.alias,
      .access = AccessTo(id, room, others),
  };
  if (chat.network != "matrix") chat.login = LoginOf(id, room);
  // Has to come after network and name are set, as PeerIn looks for a phone number with them, and
  // before an empty name is filled from the peer.
  if (!chat.group && !partners.empty()) chat.peer = PeerIn(room, partners.front(), chat);
  if (chat.name.empty()) chat.name = chat.peer ? chat.peer->name : NameOfGroup(room, others);
  chat.name = text::First(chat.name, kLongestName);
  room.chat = std::move(chat);
  // The new chat has neither count nor time yet, and Resolve or Keep would not otherwise supply
  // them.
  Count(room);
}

// What changes with each message.
void Rooms::Count(Room& room) const {
  if (!room.chat) return;
  Chat& chat = *room.chat;
  if (chat.access == "unread") room.timeline.ForgetRead();
  // Own counting needs messages that can be read and reach back far enough. For a sealed room
  // without a device, or while a history is still wanted, the homeserver's number is used instead.
  const bool nobody_looked = (chat.encrypted && !chat.e2ee) || WantsHistory(room);
  chat.unread = nobody_looked ? room.timeline.homeservers_count() : room.timeline.CountUnread();
  chat.last_at = room.timeline.last_at();
}

// The room must have a chat. Access "unread" rules a history out, and so does encryption without a
// device.
bool Rooms::WantsHistory(const Room& room) {
  const bool can_be_read = !room.chat->encrypted || room.chat->e2ee;
  return can_be_read && room.chat->access != "unread" && room.timeline.WantsHistory();
}

bool Rooms::StandsForUser(const Room& room, std::string_view member) const {
  return bridges_.ghosts().contains(member) || (room.bridge && IsCalled(member, room.bridge->login));
}

bool Rooms::IsBot(const Room& room, std::string_view user) const {
  return (room.bridge && room.bridge->bot == user) || StandsForUser(room, user) || bridges_.IsBot(user);
}

// The user's own account is user and heard. Somebody who stands for them is user but not heard,
// another bot is neither, and anybody else is heard but not user.
Author Rooms::AuthorOf(const Room& room, std::string_view sender) const {
  if (sender == account_.user_id) return {.is_user = true, .is_heard = true};
  // What the user writes elsewhere comes from somebody who stands for them. It is not shown, but they have read the
  // rest.
  return {.is_user = StandsForUser(room, sender), .is_heard = !IsBot(room, sender)};
}

Rooms::People Rooms::OthersIn(const Room& room) const {
  People others;
  for (const auto& [user, member] : room.members) {
    if (member.is_in && user != account_.user_id && !IsBot(room, user)) others.push_back(user);
  }
  return others;
}

// Those of the chat's network. Bridges mark chats with several of them as direct, too, and people from here may read
// along where there is only one.
Rooms::People Rooms::PartnersIn(const People& others, std::string_view network) const {
  People partners;
  std::ranges::copy_if(others, std::back_inserter(partners),
                       [&](std::string_view user) { return bridges_.NetworkOf(user) == network; });
  // Of a bridged Anna and a local Ben, Anna alone is left in a chat of her network. If nobody
  // belongs to the network, the others stay as they are instead of leaving the chat without
  // partners.
  return partners.empty() ? others : partners;
}

// Whether people talk there: not in spaces, nor where everybody else serves a bridge or has left. Anybody can say of
// themselves that they serve one, so they still count among others.
bool Rooms::IsChat(const Room& room, const People& others) const {
  const std::optional<Bridge>& bridge = room.bridge;
  if (room.type == "m.space" || (bridge && bridge->type == "space")) return false;
  const auto serves = [this](std::string_view user) { return bots_.contains(user); };
  // Where there are no others, all_of is true, so a room in which the user is alone is no chat.
  // Nor is one with children, even if its type does not say that it is a space.
  if (!bridge) return room.children.empty() && !std::ranges::all_of(others, serves);
  const auto has_left = [&](const auto& member) { return !member.second.is_in && !IsBot(room, member.first); };
  // With a bridge, an empty direct chat still counts as long as no partner has left it, for
  // instance because they have not come in yet.
  return !others.empty() || bridge->type != "dm" || std::ranges::none_of(room.members, has_left);
}

bool Rooms::IsGroup(const Room& room, const People& others, const People& partners) {
  // The bridge's type decides where it gives one, but "dm" with two partners is a group all the
  // same.
  if (room.bridge && room.bridge->type) return room.bridge->type != "dm" || partners.size() > 1;
  if (others.size() != 1) return true;
  // "Einkaufsliste" is a place of its own although only two share it, "Anna Handy" is Anna.
  const std::string place = NormalizeName(room.name);
  const std::string person = NormalizeName(ShownName(room, others.front()));
  const auto is_named = [&](std::string_view word) { return Contains(text::Words(place), word); };
  // One common word is enough for a direct chat, and so is a room without a name.
  return !place.empty() && std::ranges::none_of(text::Words(person), is_named);
}

std::string Rooms::NetworkOf(const Room& room) const {
  if (room.bridge && !room.bridge->network.empty()) return room.bridge->network;
  for (const auto& [user, member] : room.members) {
    // Who has left no longer tells the network. Among those present, the first with a network
    // decides.
    const std::string_view network = member.is_in ? bridges_.NetworkOf(user) : "";
    if (!network.empty()) return std::string(network);
  }
  return "matrix";
}

// As the configuration calls it, where that tells whose number is whose.
std::string Rooms::LoginOf(const std::string& id, const Room& room) const {
  for (const auto& [space, login] : bridges_.spaces()) {
    const Room* const known = Get(space);
    // Either side may tell of the link: the space lists the room as its child, or the room names
    // the space as its parent.
    if ((known != nullptr && known->children.contains(id)) || room.parents.contains(space)) return login;
  }
  const std::string_view told = room.bridge ? std::string_view(room.bridge->login) : "";
  for (const auto& [ghost, login] : bridges_.ghosts()) {
    const auto member = room.members.find(ghost);
    const bool is_in = member != room.members.end() && member->second.is_in;
    // If the bridge told a login, the ghost is found by its name and need not be in the room.
    // Otherwise its presence there is what counts.
    if (told.empty() ? is_in : IsCalled(ghost, told)) return login;
  }
  return std::string(told);
}

std::string Rooms::AccessTo(const std::string& id, const Room& room, const People& others) const {
  const std::string_view other = others.size() == 1 ? others.front() : "";
  // The first entry found wins: the room's id, then its alias, then the person, who counts just
  // where they are the sole other one.
  for (const std::string_view name : {std::string_view(id), std::string_view(room.alias), other}) {
    const auto access = account_.access_for.find(std::string(name));
    if (access != account_.access_for.end()) return access->second;
  }
  return account_.access.empty() ? "full" : account_.access;
}

// Who a direct chat is with.
Peer Rooms::PeerIn(const Room& room, std::string_view user, const Chat& chat) {
  Peer peer{.handle = std::string(user), .name = NameIn(room, user)};
  if (peer.name.empty()) peer.name = chat.name;
  peer.phone = PhoneOfUser(chat.network, peer.handle);
  // The handle comes first. If it gives no number, the chat's name may, as with a chat that is
  // called by its number.
  if (peer.phone.empty()) peer.phone = PhoneOfName(chat.network, chat.name.empty() ? peer.name : chat.name);
  return peer;
}

std::string Rooms::NameIn(const Room& room, std::string_view user) {
  const auto member = room.members.find(user);
  return member == room.members.end() ? "" : member->second.name;
}

std::string Rooms::ShownName(const Room& room, std::string_view user) {
  std::string name = NameIn(room, user);
  return name.empty() ? std::string(NameInHandle(user)) : name;
}

// What to call a group without a name.
std::string Rooms::NameOfGroup(const Room& room, const People& others) {
  // The colon is at 8 in the example, so 7 characters from 1 on give "familie". Without a colon
  // the rest of the alias is taken.
  if (!room.alias.empty()) return room.alias.substr(1, room.alias.find(':') - 1);  // "#familie:example.org"
  std::vector<std::string> names;
  // Of five people the first three are named and the others go unmentioned; with nobody there the
  // name stays empty.
  for (const std::string_view user : others | std::views::take(kMostNames)) names.push_back(ShownName(room, user));
  return text::Join(names, ", ");
}

}  // namespace kesp::messaging::matrix
