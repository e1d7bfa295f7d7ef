// A small Matrix homeserver on the loopback for tests. It answers like those that people run, their oddities included.
#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstdint>
#include <iterator>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/context.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/text.h"
#include "base/time.h"
#include "messaging/matrix/keys_for_tests.h"

namespace kesp::messaging::matrix {

// Whoever logs in with the password is a user, "alex" as "@alex:home.example". All operations may run at once from any
// thread.
class TestHomeserver final {
 public:
  static constexpr char kPassword[] = "hush";

  explicit TestHomeserver(Now now = SystemNow) : now_(std::move(now)) { Start(); }
  ~TestHomeserver() { Stop(); }

  std::string url() const { return url_; }

  // What was asked, and what shall go wrong; until the server stops.
  http::TestService& service() { return *service_; }

  // Nobody can connect between the two. All that it knows stays.
  void Stop() {
    Change([this] { closing_ = true; });
    service_.reset();
  }
  void Start() {
    closing_ = false;
    service_.emplace([this](const http::Request& request) { return Answer(request); }, std::nullopt,
                     url_.empty() ? "127.0.0.1:0" : url_.substr(url_.rfind('/') + 1));
    url_ = service_->url();
  }

  // For two minutes it repeats its answer to a device that asks again for what came after the same position, or for
  // everything. They are over now.
  void ForgetAnswers() {
    Change([this] { answers_.clear(); });
  }

  // A new device, or a new token of one that is there. Gives the token.
  std::string LogIn(const std::string& user, const std::string& device) {
    return Change([&] { return Admit(user, device); });
  }

  // Signs the device out, as its owner does from another one.
  void LogOut(const std::string& user, const std::string& device) {
    Change([&] { Dismiss({user, device}); });
  }

  // A room that all of these have joined, "@anna:home.example" as "Anna". Gives its id.
  std::string AddRoom(const std::vector<std::string>& members, const std::string& name = "", bool encrypted = false) {
    const std::string room = Change([this] { return Format("!room{}:home.example", position_); });
    const std::string& creator = members.front();
    Post(room, creator, "m.room.create", {{"room_version", "10"}}, "");
    for (const std::string& member : members) {
      const std::string called = text::Capitalized(member.substr(1, member.find(':') - 1));
      Post(room, member, "m.room.member", {{"membership", "join"}, {"displayname", called}}, member);
    }
    if (!name.empty()) Post(room, creator, "m.room.name", {{"name", name}}, "");
    if (encrypted) Post(room, creator, "m.room.encryption", {{"algorithm", "m.megolm.v1.aes-sha2"}}, "");
    return room;
  }

  // Puts an event into a room, state when it has a key, and asks nobody whether it may be there. Gives its id.
  std::string Post(const std::string& room, const std::string& sender, const std::string& type, json::Object content,
                   const std::optional<std::string>& state_key = {}) {
    return Change([&] { return Add(room, sender, type, std::move(content), state_key); });
  }

  std::string Say(const std::string& room, const std::string& sender, const std::string& text) {
    return Post(room, sender, "m.room.message", {{"msgtype", "m.text"}, {"body", text}});
  }

  // All that ever stood in a room, oldest first.
  std::vector<json::Object> Events(const std::string& room) {
    const std::unique_lock lock(mutex_);
    std::vector<json::Object> events;
    std::ranges::transform(rooms_[room].events, std::back_inserter(events), &Item::event);
    return events;
  }

  // The user's own data, such as "m.direct", or "m.fully_read" of a room.
  void SetData(const std::string& user, const std::string& type, json::Object content, const std::string& room = "") {
    Change([&] { Keep(user, room, type, std::move(content)); });
  }

  // Waits until the device has taken in what came for it last, and asks for more.
  Result<> AwaitCaughtUp(const Context& ctx, const std::string& user, const std::string& device) {
    std::unique_lock lock(mutex_);
    return Wait(ctx, lock, changed_, [&] { return DeviceOf({user, device}).caught_up == position_; });
  }

  // To one device, or with "*" to all of the user's.
  void SendToDevice(const std::string& sender, const std::string& user, const std::string& device,
                    const std::string& type, const json::Value& content) {
    Change([&] { Deliver(sender, user, device, type, content); });
  }

  // How many messages to the device, or one-time keys of it, are here.
  size_t Messages(const std::string& user, const std::string& device) {
    const std::unique_lock lock(mutex_);
    return users_[user].devices[device].inbox.size();
  }
  size_t OneTimeKeys(const std::string& user, const std::string& device) {
    const std::unique_lock lock(mutex_);
    return keys_.OneTimeKeys(user, device);
  }

  // Gives the "mxc://…" of a new file.
  std::string AddFile(std::string bytes) {
    return Change([&] {
      const std::string id = Format("file{}", position_);
      files_[id] = std::move(bytes);
      return "mxc://home.example/" + id;
    });
  }

 private:
  struct Item {
    int64_t position;
    json::Object event;
  };
  using Items = std::vector<Item>;

  struct Receipt {
    int64_t position;
    std::string user;
    std::string type;
    std::string event;
    int64_t at;
  };

  struct Room {
    Items events;
    std::vector<Receipt> receipts;  // one for each user and type
  };

  struct Device {
    Items inbox;
    int64_t caught_up = 0;                       // the position at which it waited for more
    std::map<std::string, http::Response> done;  // by the path: what comes twice is done once
  };

  struct User {
    std::map<std::string, Device> devices;
    std::map<std::string, Items> data;  // by the room; "" for none
  };

  using Owner = std::pair<std::string, std::string>;  // a user and a device

  struct Question {
    Owner owner;
    std::vector<std::string> parts;  // of the path, after "/_matrix/client/v3/"
    const http::Request& request;
    json::Value body;

    std::string Part(size_t place) const { return place < parts.size() ? parts[place] : ""; }

    std::string Parameter(std::string_view name) const { return http::ParameterOf(request, name); }
  };

  // Whether a list names the item; one that is not there names all.
  static bool Names(const json::Value& list, const json::Value& item) {
    return list.List() == nullptr || Contains(*list.List(), item);
  }

  static json::Object Listed(json::Array events) { return {{"events", std::move(events)}}; }

  static int64_t Number(std::string_view text) { return std::stoll("0" + std::string(text)); }

  // Everything that changes has a position of its own.
  template <class Work>
  std::invoke_result_t<Work&> Change(Work change) {
    const std::unique_lock lock(mutex_);
    ++position_;
    changed_.notify_all();
    return change();
  }

  // All that follows is called with the mutex held.

  Device& DeviceOf(const Owner& owner) { return users_[owner.first].devices[owner.second]; }

  std::string Admit(const std::string& user, const std::string& device) {
    std::string token = Format("token-{}", position_);
    std::erase_if(tokens_, [&](const auto& other) { return other.second == Owner(user, device); });
    tokens_[token] = {user, device};
    DeviceOf({user, device});
    return token;
  }

  void Dismiss(const Owner& owner) {
    std::erase_if(tokens_, [&](const auto& token) { return token.second == owner; });
    users_[owner.first].devices.erase(owner.second);
    keys_.Forget(owner.first, owner.second, position_);
  }

  std::string Add(const std::string& room, const std::string& sender, const std::string& type, json::Object content,
                  const std::optional<std::string>& state_key) {
    std::string id = Format("$event{}", position_);
    json::Object event = {{"type", type},
                          {"sender", sender},
                          {"event_id", id},
                          {"origin_server_ts", Milliseconds()},
                          {"content", std::move(content)}};
    if (state_key) event.Set("state_key", *state_key);
    rooms_[room].events.push_back({position_, std::move(event)});
    return id;
  }

  int64_t Milliseconds() const { return now_().seconds() * 1000 + now_().nanos() / 1'000'000; }

  void Keep(const std::string& user, const std::string& room, const std::string& type, json::Object content) {
    Items& data = users_[user].data[room];
    std::erase_if(data, [&type](const Item& item) { return item.event["type"] == type; });
    data.push_back({position_, {{"type", type}, {"content", std::move(content)}}});
  }

  void Deliver(const std::string& sender, const std::string& user, const std::string& device, const std::string& type,
               const json::Value& content) {
    for (auto& [id, to] : users_[user].devices) {
      if (device != "*" && device != id) continue;
      to.inbox.push_back({position_, {{"type", type}, {"sender", sender}, {"content", content}}});
    }
  }

  // What the user was to the room at that position: "join", "invite", "leave", "ban", or nothing yet.
  static std::string Membership(const Room& room, const std::string& user, int64_t position) {
    std::string membership;
    for (const auto& [at, event] : room.events) {
      if (at > position || event["type"] != "m.room.member" || event["state_key"] != user) continue;
      membership = event["content"]["membership"].TextOrEmpty();
    }
    return membership;
  }

  // Who shared a room with the user at that position, themselves included.
  std::set<std::string> Acquaintances(const std::string& user, int64_t position) const {
    std::set<std::string> all = {user};
    for (const auto& [id, room] : rooms_) {
      if (Membership(room, user, position) != "join") continue;
      for (const auto& [other, known] : users_) {
        if (Membership(room, other, position) == "join") all.insert(other);
      }
    }
    return all;
  }

  // The events after the position that the filter lets through, with the fields that it asks for.
  static json::Array Chosen(const Items& items, int64_t since, const json::Value& filter, const json::Value& fields) {
    json::Array events;
    for (const auto& [position, event] : items) {
      if (position <= since || !Names(filter["types"], event["type"])) continue;
      json::Object chosen;
      for (const auto& [key, value] : event) {
        const auto names = [&key](const json::Value& field) {
          return text::Split(field.TextOrEmpty(), ".").front() == key;
        };
        if (fields.List() == nullptr || std::ranges::any_of(*fields.List(), names)) chosen.Set(key, value);
      }
      events.emplace_back(std::move(chosen));
    }
    return events;
  }

  // What others wrote since the user read or wrote there.
  static int64_t Unread(const Room& room, const std::string& user) {
    int64_t count = 0;
    for (const auto& [position, event] : room.events) {
      const auto reads = [&](const Receipt& one) { return one.user == user && event["event_id"] == one.event; };
      if (event["type"] == "m.room.message" || event["type"] == "m.room.encrypted") ++count;
      if (event["sender"] == user || std::ranges::any_of(room.receipts, reads)) count = 0;
    }
    return count;
  }

  // How far people have read, as one event; private receipts are for their user alone.
  Items Receipts(const Room& room, const std::string& user, int64_t since) const {
    json::Object content;
    for (const Receipt& receipt : room.receipts) {
      if (receipt.position <= since || (receipt.type != "m.read" && receipt.user != user)) continue;
      json::Object types = content[receipt.event].ObjectOrEmpty();
      json::Object users = types[receipt.type].ObjectOrEmpty();
      users.Set(receipt.user, json::Object{{"ts", receipt.at}});
      types.Set(receipt.type, std::move(users));
      content.Set(receipt.event, std::move(types));
    }
    if (content.empty()) return {};
    return {{position_, {{"type", "m.receipt"}, {"content", std::move(content)}}}};
  }

  // What is new in a room that the user is in; null when nothing is.
  json::Value News(const std::string& id, const std::string& user, const json::Value& filter, int64_t since) {
    const Room& room = rooms_[id];
    if (Membership(room, user, since) != "join") since = 0;  // it is told whole to those who join
    Items timeline;
    std::ranges::copy_if(room.events, std::back_inserter(timeline),
                         [since](const Item& item) { return item.position > since; });
    const Items receipts = Receipts(room, user, since);
    const json::Value& parts = filter["room"];
    const json::Value& fields = filter["event_fields"];
    json::Array data = Chosen(users_[user].data[id], since, parts["account_data"], fields);
    if (timeline.empty() && receipts.empty() && data.empty()) return {};

    const int64_t* const limit = parts["timeline"]["limit"].Int();
    const size_t most = std::min(timeline.size(), limit != nullptr ? static_cast<size_t>(*limit) : 10);
    const auto border = timeline.end() - static_cast<std::ptrdiff_t>(most);
    Items state;  // as it was there
    for (const Item& item : std::vector(timeline.begin(), border)) {
      if (item.event.Find("state_key") == nullptr) continue;
      std::erase_if(state, [&item](const Item& old) {
        return old.event["type"] == item.event["type"] && old.event["state_key"] == item.event["state_key"];
      });
      state.push_back(item);
    }
    const bool limited = border != timeline.begin();
    timeline.erase(timeline.begin(), border);
    return json::Object{
        {"state", Listed(Chosen(state, 0, parts["state"], fields))},
        {"timeline", json::Object{{"events", Chosen(timeline, 0, parts["timeline"], fields)}, {"limited", limited}}},
        {"account_data", Listed(std::move(data))},
        {"ephemeral", Listed(Chosen(receipts, 0, parts["ephemeral"], fields))},
        {"unread_notifications", json::Object{{"highlight_count", 0}, {"notification_count", Unread(room, user)}}}};
  }

  // The rooms of an answer, by what the user is to them.
  json::Object RoomNews(const std::string& user, const json::Value& filter, int64_t since) {
    json::Object join;
    json::Object leave;
    for (const auto& [id, room] : rooms_) {
      if (!Names(filter["room"]["rooms"], id)) continue;
      const std::string now = Membership(room, user, position_);
      const std::string before = Membership(room, user, since);
      if (now == "join") {
        json::Value news = News(id, user, filter, since);
        if (!news.IsNull()) join.Set(id, std::move(news));
      } else if (before == "join") {
        leave.Set(id, json::Object{{"timeline", Listed({})}});
      }
    }
    json::Object rooms;
    if (!join.empty()) rooms.Set("join", std::move(join));
    if (!leave.empty()) rooms.Set("leave", std::move(leave));
    return rooms;
  }

  // Whose devices are others since then, and who shares no room with the user any more.
  json::Object DeviceLists(const std::string& user, int64_t since) {
    const std::set<std::string> before = Acquaintances(user, since);
    const std::set<std::string> now = Acquaintances(user, position_);
    json::Array changed;
    json::Array left;
    for (const std::string& other : now) {
      if (keys_.ChangedAt(other) > since || !before.contains(other)) changed.emplace_back(other);
    }
    std::ranges::set_difference(before, now, std::back_inserter(left));
    json::Object lists;
    if (!changed.empty()) lists.Set("changed", std::move(changed));
    if (!left.empty()) lists.Set("left", std::move(left));
    return lists;
  }

  // What is new for a device. The position stays where it was when that is nothing.
  json::Object News(const Owner& owner, const json::Value& filter, int64_t since) {
    json::Object rooms = RoomNews(owner.first, filter, since);
    json::Array data = Chosen(users_[owner.first].data[""], since, filter["account_data"], {});
    json::Array inbox = Chosen(DeviceOf(owner).inbox, since, {}, {});
    json::Object lists = since > 0 ? DeviceLists(owner.first, since) : json::Object();
    const bool quiet = since > 0 && rooms.empty() && data.empty() && inbox.empty() && lists.empty();
    json::Object answer = {{"next_batch", Format("s{}", quiet ? since : position_)}};
    if (!rooms.empty()) answer.Set("rooms", std::move(rooms));
    if (!data.empty()) answer.Set("account_data", Listed(std::move(data)));
    if (!inbox.empty()) answer.Set("to_device", Listed(std::move(inbox)));
    if (!lists.empty()) answer.Set("device_lists", std::move(lists));
    const size_t keys = keys_.OneTimeKeys(owner.first, owner.second);
    if (keys > 0) answer.Set("device_one_time_keys_count", json::Object{{"signed_curve25519", keys}});
    return answer;
  }

  http::Response Sync(std::unique_lock<std::mutex>& lock, const Question& question) {
    const std::string from = question.Parameter("since");
    const int64_t since = from.empty() ? 0 : Number(from.substr(1));
    std::erase_if(DeviceOf(question.owner).inbox, [since](const Item& item) { return item.position <= since; });

    const std::string asked = question.Parameter("filter");
    const std::string key = Format("{} {} {} {}", question.owner.first, question.owner.second, from, asked);
    if (const auto old = answers_.find(key); old != answers_.end()) return AnswerWith(old->second);
    const Result<json::Value> filter = json::Parse(filters_.contains(asked) ? filters_[asked] : asked);
    const Duration patience = std::chrono::milliseconds(Number(question.Parameter("timeout")));
    json::Object answer;
    const auto is_new = [&] {
      answer = {};
      if (!users_[question.owner.first].devices.contains(question.owner.second)) return true;
      answer = News(question.owner, filter.value_or(json::Value()), since);
      if (closing_ || since == 0 || answer["next_batch"] != from) return true;
      if (patience > Duration() && std::exchange(DeviceOf(question.owner).caught_up, position_) != position_) {
        changed_.notify_all();
      }
      return false;
    };
    changed_.wait_for(lock, patience, is_new);
    if (answer.empty())
      return RefuseWith(401, "M_UNKNOWN_TOKEN", "Invalid access token passed.");  // signed out meanwhile
    if (answer["next_batch"] != from) answers_[key] = answer;
    return AnswerWith(std::move(answer));
  }

  http::Response Login(const json::Value& body) {
    if (body["password"] != kPassword) return RefuseWith(403, "M_FORBIDDEN", "Invalid username or password");
    std::string user = body["identifier"]["user"].TextOrEmpty();
    if (!user.starts_with('@')) user = "@" + user + ":home.example";
    std::string device = body["device_id"].TextOrEmpty();
    if (device.empty()) device = Format("DEVICE{}", position_);
    const std::string token = Admit(user, device);
    keys_.Name(user, device, body["initial_device_display_name"].TextOrEmpty());
    return AnswerWith(
        {{"user_id", user}, {"device_id", device}, {"access_token", token}, {"home_server", "home.example"}});
  }

  http::Response MarkRead(const Question& question) {
    const std::string& user = question.owner.first;
    for (const auto& [type, event] : question.body.ObjectOrEmpty()) {
      if (type == "m.fully_read") {
        Keep(user, question.parts[1], type, {{"event_id", event}});
        continue;
      }
      std::vector<Receipt>& receipts = rooms_[question.parts[1]].receipts;
      std::erase_if(receipts, [&](const Receipt& old) { return old.user == user && old.type == type; });
      receipts.push_back({position_, user, type, event.TextOrEmpty(), Milliseconds()});
    }
    return AnswerWith({});
  }

  http::Response InRoom(const Question& question) {
    const auto room = rooms_.find(question.Part(1));
    const std::string& user = question.owner.first;
    if (room == rooms_.end() || Membership(room->second, user, position_) != "join") {
      return RefuseWith(403, "M_FORBIDDEN", Format("User {} not in room {}", user, question.Part(1)));
    }
    const std::string what = question.Part(2);
    if (what == "read_markers") return MarkRead(question);
    if (what == "send") {
      return AnswerWith({{"event_id", Add(room->first, user, question.Part(3), question.body.ObjectOrEmpty(), {})}});
    }
    if (what != "messages") return RefuseWith(404, "M_UNRECOGNIZED", "Unrecognized request");
    json::Array events = Chosen(room->second.events, 0, {}, {});
    std::ranges::reverse(events);
    events.resize(std::min(events.size(), static_cast<size_t>(Number(question.Parameter("limit")))));
    return AnswerWith({{"start", "t2"}, {"end", "t1"}, {"chunk", std::move(events)}});
  }

  http::Response FindAlias(const std::string& alias) const {
    for (const auto& [id, room] : rooms_) {
      for (const auto& [position, event] : room.events) {
        if (event["type"] == "m.room.canonical_alias" && event["content"]["alias"] == alias) {
          return AnswerWith({{"room_id", id}, {"servers", json::Array{"home.example"}}});
        }
      }
    }
    return RefuseWith(404, "M_NOT_FOUND", Format("Room alias {} not found", alias));
  }

  http::Response AddFilter(const Question& question) {
    const std::string id = std::to_string(filters_.size());
    filters_[id] = question.request.body;
    return AnswerWith({{"filter_id", id}});
  }

  http::Response ToDevices(const Question& question) {
    for (const auto& [user, devices] : question.body["messages"].ObjectOrEmpty()) {
      for (const auto& [device, content] : devices.ObjectOrEmpty()) {
        Deliver(question.owner.first, user, device, question.Part(1), content);
      }
    }
    return AnswerWith({});
  }

  http::Response Do(const Question& question) {
    const std::string& kind = question.parts[0];
    if (kind == "keys") {
      const std::string what = question.Part(1) + (question.parts.size() > 2 ? "/" + question.parts[2] : "");
      return keys_.Answer(what, question.owner.first, question.owner.second, question.body, position_);
    }
    if (kind == "rooms") return InRoom(question);
    if (kind == "sendToDevice") return ToDevices(question);
    if (kind == "user") return AddFilter(question);
    if (kind == "directory") return FindAlias(question.Part(2));
    if (kind == "account") return AnswerWith({{"user_id", question.owner.first}, {"device_id", question.owner.second}});
    if (kind == "logout") {
      Dismiss(question.owner);
      return AnswerWith({});
    }
    const auto file = files_.find(question.parts.back());
    if (kind == "media" && file != files_.end()) return {.body = file->second};
    return RefuseWith(404, "M_NOT_FOUND", "Not found");
  }

  http::Response Answer(const http::Request& request) {
    std::vector<std::string> parts;  // of "/_matrix/client/v3/…"
    for (const std::string_view part : text::Split(request.url.substr(0, request.url.find('?')), "/")) {
      parts.emplace_back(part);
    }
    if (parts.size() < 5) return RefuseWith(404, "M_UNRECOGNIZED", "Unrecognized request");
    parts.erase(parts.begin(), parts.begin() + 4);

    std::unique_lock lock(mutex_);
    const json::Value body = json::Parse(request.body).value_or(json::Value());
    if (request.method != "GET") {
      ++position_;
      changed_.notify_all();
    }
    if (parts[0] == "login") return Login(body);
    const std::string_view bearer = http::Find(request.headers, "Authorization");
    const auto token = tokens_.find(std::string(bearer.substr(std::min(bearer.size(), std::string("Bearer ").size()))));
    if (token == tokens_.end()) return RefuseWith(401, "M_UNKNOWN_TOKEN", "Invalid access token passed.");

    const Question question = {token->second, parts, request, body};
    if (parts[0] == "sync") return Sync(lock, question);
    if (request.method != "PUT") return Do(question);
    std::map<std::string, http::Response>& done = DeviceOf(question.owner).done;
    if (const auto old = done.find(request.url); old != done.end()) return old->second;
    http::Response answer = Do(question);
    if (answer.status == 200) done[request.url] = answer;
    return answer;
  }

  const Now now_;
  std::string url_;

  std::mutex mutex_;  // guards what stands below, up to the blank line
  std::condition_variable_any changed_;
  bool closing_ = false;
  int64_t position_ = 1;
  std::map<std::string, Owner> tokens_;
  std::map<std::string, User> users_;
  std::map<std::string, Room> rooms_;
  TestKeys keys_{kPassword};
  std::map<std::string, std::string> filters_;
  std::map<std::string, std::string> files_;
  std::map<std::string, json::Object> answers_;  // of syncs

  std::optional<http::TestService> service_;
};

}  // namespace kesp::messaging::matrix
