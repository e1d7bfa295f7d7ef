/*
 * Turns the JSON body of a Matrix sync response into an Answer, and a page of history into events.
 * The private structs mirror the nesting of the JSON; the field tables at the end tie their
 * members to the keys. Answer::Read parses the whole body into them, then moves the parts over
 * into the flat Answer, dropping single entries that could not be read. A body that fails as a
 * whole, or has no position to go on from, is an error instead.
 */
#include "messaging/matrix/answer.h"

#include <map>
#include <utility>

#include "base/json_fields.h"

namespace kesp::messaging::matrix {
namespace {

// Others write into these what they like: what cannot be read stays an error in its place.
struct Events {
  std::vector<Result<Event>> events;
};
// Declared ahead of its definition by JSON_FIELDS at the end, since reading a struct looks up the
// table by pointer type.
const json::Table& JsonTable(const Events*);

struct Timeline {
  std::vector<Result<Event>> events;
  bool limited = false;
};
const json::Table& JsonTable(const Timeline*);

// Entries are kept as plain JSON values here, not as Event.
struct Messages {
  std::vector<Result<json::Value>> events;
};
const json::Table& JsonTable(const Messages*);

struct Joined {
  Events state;
  Timeline timeline;
  Events account_data;
  Events ephemeral;
  // Left as raw JSON, so that the count inside can be absent without the room being lost.
  json::Value unread;
};
const json::Table& JsonTable(const Joined*);

// Has no fields because only the key of the map, the room's id, is used.
struct Left {};
const json::Table& JsonTable(const Left*);

struct ByMembership {
  std::map<std::string, Joined> join;
  std::map<std::string, Left> leave;
};
const json::Table& JsonTable(const ByMembership*);

struct Lists {
  std::vector<std::string> changed;
  std::vector<std::string> left;
};
const json::Table& JsonTable(const Lists*);

struct Body {
  std::string next_batch;
  Events account_data;
  ByMembership rooms;
  Messages to_device;
  Lists device_lists;
  json::Value one_time_keys;
};
const json::Table& JsonTable(const Body*);

struct Page {
  std::vector<Result<Event>> chunk;
};
const json::Table& JsonTable(const Page*);

// Keeps the order and skips what failed: of three events with a broken second one, the first and
// third remain. Takes the list by value, so callers move theirs in.
template <class T>
std::vector<T> Readable(std::vector<Result<T>> items) {
  std::vector<T> readable;
  readable.reserve(items.size());
  for (Result<T>& item : items) {
    if (item) readable.push_back(*std::move(item));
  }
  return readable;
}

}  // namespace

Result<Answer> Answer::Read(std::string_view body) {
  Body read = TRY(json::Read<Body>(body));
  // Without this token the next request could not continue where this one ended, so the answer is
  // refused.
  if (read.next_batch.empty()) return Error("no \"next_batch\"");

  Answer answer;
  answer.next = std::move(read.next_batch);
  answer.account_data = Readable(std::move(read.account_data.events));
  answer.rooms.reserve(read.rooms.join.size());
  // Not const, because the events are moved out of each room.
  for (auto& [room, news] : read.rooms.join) {
    // Null when there is no such integer. The room's count then stays unset, which is different
    // from 0.
    const int64_t* unread = news.unread["notification_count"].Int();
    answer.rooms.push_back({.room = room,
                            .state = Readable(std::move(news.state.events)),
                            .timeline = Readable(std::move(news.timeline.events)),
                            .limited = news.timeline.limited,
                            .account_data = Readable(std::move(news.account_data.events)),
                            .ephemeral = Readable(std::move(news.ephemeral.events)),
                            .unread = unread != nullptr ? std::optional(*unread) : std::nullopt});
  }
  for (const auto& [room, left] : read.rooms.leave) answer.left.push_back(room);

  answer.to_device = Readable(std::move(read.to_device.events));
  answer.changed = std::move(read.device_lists.changed);
  answer.parted = std::move(read.device_lists.left);
  // Here a missing count does become 0, so the caller cannot tell it from a reported 0.
  const int64_t* keys = read.one_time_keys["signed_curve25519"].Int();
  answer.one_time_keys = keys != nullptr ? *keys : 0;
  return answer;
}

// One unreadable event does not cost the page; only a body that cannot be read as a page gives an
// error.
Result<std::vector<Event>> ReadHistory(std::string_view body) {
  Page page = TRY(json::Read<Page>(body));
  return Readable(std::move(page.chunk));
}

// Stands outside the unnamed namespace, unlike the tables below, because Event is not a type of
// this file alone.
JSON_FIELDS(Event,
            kExactKeys,
            Field("type", &Event::type),
            Field("state_key", &Event::state_key, kOmitEmpty),
            Field("sender", &Event::sender),
            Field("event_id", &Event::id),
            Field("origin_server_ts", &Event::at),
            Field("content", &Event::content),
            Field("redacts", &Event::redacts, kOmitEmpty))

namespace {

JSON_FIELDS(Events, kExactKeys, Field("events", &Events::events))
JSON_FIELDS(Timeline, kExactKeys, Field("events", &Timeline::events), Field("limited", &Timeline::limited))
JSON_FIELDS(Messages, kExactKeys, Field("events", &Messages::events))
JSON_FIELDS(Left, kExactKeys)

JSON_FIELDS(Joined,
            kExactKeys,
            Field("state", &Joined::state),
            Field("timeline", &Joined::timeline),
            Field("account_data", &Joined::account_data),
            Field("ephemeral", &Joined::ephemeral),
            Field("unread_notifications", &Joined::unread))

JSON_FIELDS(ByMembership,
            kExactKeys,
            Field("join", &ByMembership::join),
            Field("leave", &ByMembership::leave))

JSON_FIELDS(Lists,
            kExactKeys,
            Field("changed", &Lists::changed),
            Field("left", &Lists::left))

JSON_FIELDS(Body,
            kExactKeys,
            Field("next_batch", &Body::next_batch),
            Field("account_data", &Body::account_data),
            Field("rooms", &Body::rooms),
            Field("to_device", &Body::to_device),
            Field("device_lists", &Body::device_lists),
            Field("device_one_time_keys_count", &Body::one_time_keys))

JSON_FIELDS(Page, kExactKeys, Field("chunk", &Page::chunk))

}  // namespace

}  // namespace kesp::messaging::matrix
