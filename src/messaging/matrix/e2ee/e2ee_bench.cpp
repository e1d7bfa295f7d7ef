#include <benchmark/benchmark.h>

#include <memory>
#include <string>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "messaging/matrix/e2ee/device.h"
#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr char kAlex[] = "@alex:home.example";
constexpr char kRoom[] = "!room:home.example";
constexpr int kFriends = 10;
constexpr int kItems = 1000;  // keys or messages in one answer

// A device whose friends have written to it before, and a room session of each of them.
struct Scene {
  Scene() {
    (void)file::Replace(folder.Path("key"), std::string(32, 'k'));
    messaging::Account account = {.name = "home", .user_id = kAlex};
    account.e2ee = {.pickle_key_file = folder.Path("key"), .send_trust = "all"};
    device = Device::Open({}, {.account = account, .store = folder.Path("store"), .client = client}).value();
    for (int number = 0; number < kFriends; ++number) {
      friends.push_back(std::make_unique<Friend>(home, Format("@friend{}:home.example", number), "PHONE"));
    }
    own = friends.front()->Find(kAlex, "KESP");
  }

  // The answer that brings the device the keys of new room sessions, so many of each friend.
  Answer Keys(int each) {
    for (const std::unique_ptr<Friend>& one : friends) {
      for (int number = 0; number < each; ++number) one->Share(own, kRoom, sessions.emplace_back());
    }
    Answer answer = client.Sync({}, {.filter = "{}", .since = since}).value();
    since = answer.next;
    return answer;
  }

  const TempFolder folder{"."};
  TestHomeserver home;
  const Client client{home.url(), home.LogIn(kAlex, "KESP")};
  std::shared_ptr<Device> device;
  std::vector<std::unique_ptr<Friend>> friends;
  Identity own;
  std::vector<olm::RoomSender> sessions;  // of the friends in turn
  std::string since;
};

// Room keys from known devices in one answer, until they are on the disk.
void BM_RoomKeys(benchmark::State& state) {
  Scene scene;
  Answer first = scene.Keys(1);
  (void)scene.device->Take(first);
  for (auto _ : state) {
    state.PauseTiming();
    Answer answer = scene.Keys(kItems / kFriends);
    state.ResumeTiming();
    if (scene.device->Take(answer).value().size() != kItems) state.SkipWithError("keys are missing");
  }
}
BENCHMARK(BM_RoomKeys)->Unit(benchmark::kMillisecond);

void BM_EncryptedMessages(benchmark::State& state) {
  Scene scene;
  Answer keys = scene.Keys(1);
  (void)scene.device->Take(keys);
  int64_t id = 0;
  for (auto _ : state) {
    state.PauseTiming();
    Answer answer;
    answer.rooms = {{.room = kRoom}};
    for (int number = 0; number < kItems; ++number) {
      answer.rooms.front().timeline.push_back(
          {.type = "m.room.encrypted",
           .sender = scene.friends.at(number % kFriends)->identity().user,
           .id = Format("${}", ++id),
           .content = Friend::Seal(kRoom, scene.sessions.at(number % kFriends), "Kommst du heute Abend um acht?")});
    }
    state.ResumeTiming();
    if (!scene.device->Take(answer) || !answer.rooms.front().timeline.back().opened) state.SkipWithError("not opened");
  }
}
BENCHMARK(BM_EncryptedMessages)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
