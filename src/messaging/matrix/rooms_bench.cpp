/*
 * Measures how long Rooms takes to read and take in a big first answer, and how long it then takes
 * to list the chats. The body is made up once as JSON text, room by room from state events,
 * members and messages, and parsed anew for each Answer. Home puts configuration, bridges and
 * rooms together, so that each run can begin with no rooms at all.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <utility>

#include "base/text.h"
#include "messaging/matrix/rooms.h"

namespace kesp::messaging::matrix {
namespace {

// A room has 3 + 40 state events and 20 messages, so the whole answer holds 2000 * 63 = 126,000
// events.
constexpr int kRooms = 2000;
constexpr int kMembers = 40;
constexpr int kMessages = 20;

// Later than the newest event, which is sent less than 200 seconds after 1,700,000,000, so no
// message lies in the future.
const Time kNow{1'800'000'000};

std::string User(int number) { return Format("@whatsapp_49171{}:home.example.org", 1'000'000 + number); }

// As homeservers write it, with all that nobody here looks at.
json::Object MakeEvent(std::string type, const std::string& sender, int number, json::Object content) {
  return {{"type", std::move(type)},
          {"sender", sender},
          {"event_id", Format("$Rqnc-F-dvnEYJTyHq_iKxU2bZ1CI92-k{:011}", number)},
          {"origin_server_ts", 1'700'000'000'000 + number},
          {"content", std::move(content)},
          {"unsigned", json::Object{{"age", 86'400'000 + number},
                                    {"membership", "join"},
                                    {"replaces_state", Format("$3nP1u0HkZpmx0mJmFJx8Iu3XkX6Yw9d{:011}", number)}}}};
}

json::Object MakeState(std::string type, std::string key, int number, json::Object content) {
  json::Object event = MakeEvent(std::move(type), "@whatsappbot:home.example.org", number, std::move(content));
  event.Set("state_key", std::move(key));
  return event;
}

json::Object MakeRoom(int room) {
  // A room uses 63 numbers out of its hundred, so event ids stay unique across rooms: room 1 has
  // 101 to 163, room 2 starts at 201.
  int number = room * 100;
  json::Array state = {MakeState("m.room.create", "", ++number, {{"room_version", "10"}}),
                       MakeState("m.room.name", "", ++number, {{"name", Format("Gruppe {}", room)}}),
                       MakeState("m.bridge", "whatsapp", ++number,
                                 {{"bridgebot", "@whatsappbot:home.example.org"},
                                  {"protocol", json::Object{{"id", "whatsapp"}}},
                                  {"com.beeper.room_type", room % 2 == 0 ? "dm" : "default"}})};
  for (int i = 0; i < kMembers; ++i) {
    // Neighbouring rooms share most of their people: room 0 has 0 to 39, room 1 has 7 to 46, which
    // makes 33 in common.
    const int person = (room * 7 + i) % 5000;
    state.push_back(MakeState("m.room.member", User(person), ++number,
                              {{"membership", "join"},
                               {"displayname", Format("Vorname{} Nachname{} (WA)", person, person)},
                               {"avatar_url", "mxc://home.example.org/dYKVqEYnmzNWQIHVWGuRfbJl"}}));
  }
  json::Array timeline;
  const std::string text(420, 'x');
  for (int i = 0; i < kMessages; ++i) {
    // The sender is the room's first member, the one with i = 0 above.
    timeline.push_back(MakeEvent("m.room.message", User(room * 7 % 5000), ++number,
                                 {{"msgtype", "m.text"}, {"body", text}, {"m.mentions", json::Object()}}));
  }
  return {{"state", json::Object{{"events", std::move(state)}}},
          {"timeline", json::Object{{"events", std::move(timeline)}, {"limited", true}}},
          {"unread_notifications", json::Object{{"notification_count", 3}}}};
}

// The first answer for an account with as many rooms as are followed.
const std::string& Body() {
  static const std::string body = [] {
    json::Object rooms;
    for (int room = 0; room < kRooms; ++room) rooms.Set(Format("!{:05}:home.example.org", room), MakeRoom(room));
    return json::Write(json::Object{{"next_batch", "s1"}, {"rooms", json::Object{{"join", std::move(rooms)}}}});
  }();
  return body;
}

struct Home {
  // The order of these fields matters: bridges are made from the configuration, and rooms keep
  // references to both.
  const Config config = {.accounts = {{.name = "home", .user_id = "@alex:home.example.org"}},
                         .bridges = {.receiver_field = "fi.mau.receiver",
                                     .ghosts = {{{"signal", "^@signal_"}, {"whatsapp", "^@whatsapp_"}}},
                                     .bots = {{"^@(whatsapp|telegram|signal|gmessages|meta|discord)bot:"}}}};
  const Bridges bridges{config};
  Rooms rooms{config.accounts[0], bridges, true};
};

Answer FirstAnswer() {
  Answer answer = Answer::Read(Body()).value();
  // Makes this answer stand for all the rooms there are, not for news about some of them.
  answer.whole = true;
  return answer;
}

void TakeTheFirstAnswer(benchmark::State& state) {
  // Builds the text before the clock runs; the loop then times parsing, applying, listing and the
  // end of Home.
  Body();
  for (auto _ : state) {
    Home home;
    home.rooms.Apply(FirstAnswer(), kNow);
    if (home.rooms.Chats().size() != kRooms) return state.SkipWithError("not all rooms are there");
  }
  state.counters["MB"] = static_cast<double>(Body().size()) / 1e6;
}
BENCHMARK(TakeTheFirstAnswer)->UseRealTime()->Unit(benchmark::kMillisecond);

void ListChats(benchmark::State& state) {
  Home home;
  // Done once outside the loop, so that only the listing is timed.
  home.rooms.Apply(FirstAnswer(), kNow);
  for (auto _ : state) benchmark::DoNotOptimize(home.rooms.Chats());
}
BENCHMARK(ListChats)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::messaging::matrix
