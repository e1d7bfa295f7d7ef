/*
 * Measures a messaging service on top of an in-memory provider: finding news, sending, marking
 * messages as heard and reading voice messages aloud. The first three build a House, which holds
 * 2000 chats, 1000 people, a full state file and a clock that stands still until Wait moves it.
 * Setup happens before the timed loop. Wall-clock time is what counts, since work may go on in
 * other threads or sleep; two of the benchmarks also add up the CPU time of the whole process.
 */
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "messaging/memory.h"
#include "messaging/service.h"

namespace kesp::messaging {
namespace {

using namespace std::chrono_literals;

constexpr int kChats = 2000;
constexpr int kMessages = 20;
constexpr int kPeople = 1000;

std::string Name(int number) { return Format("Vorname{} Nachname{}", number, number * 7); }
std::string Phone(int number) { return Format("+49 171 {}", 1'000'000 + number); }

people::Directory MakePeople() {
  std::vector<people::Entity> people;
  for (int i = 0; i < kPeople; ++i) {
    people.push_back({.id = Format("person-{}", i), .kind = "person", .name = Name(i), .phones = {{"", Phone(i)}}});
  }
  return people::Directory::New(std::move(people)).value();
}

// In every `every`th chat the last two messages are unread.
std::vector<FixtureChat> MakeChats(int every) {
  std::vector<FixtureChat> chats;
  for (int i = 0; i < kChats; ++i) {
    const std::string handle = Format("@whatsapp_{}:example.org", i);
    // Person i in the directory has the name of chat i, so the first 1000 chats belong to somebody
    // known and the other 1000 do not. Only even chats carry a phone number.
    const Peer peer{.handle = handle, .name = Name(i), .phone = i % 2 == 0 ? Phone(i) : ""};
    // The reference stays valid while the messages are added, because the vector of chats does not
    // grow again before the next round.
    FixtureChat& made = chats.emplace_back(FixtureChat{.chat = {.id = Format("home/!room{}:example.org", i),
                                                                .account = "home",
                                                                .network = "whatsapp",
                                                                .name = Name(i) + " (WA)",
                                                                .peer = peer}});
    for (int k = 0; k < kMessages; ++k) {
      made.messages.push_back({.message = {.id = Format("$event{}-{}:example.org", i, k),
                                           .sender = handle,
                                           .sender_name = Name(i),
                                           .at = Time(1'700'000'000 + i + k * 60),
                                           .kind = "text",
                                           .text = "Kommst du heute Abend um acht, oder wird es später?",
                                           .unread = i % every == 0 && k >= kMessages - 2}});
    }
  }
  return chats;
}

// A state file with as many sent messages as it ever keeps.
std::string FullState() {
  json::Object sent;
  for (int i = 0; i < 2000; ++i) {
    const json::Object one = {{"id", Format("$event-sent-{}:example.org", i)}, {"at", Rfc3339(Time(i))}};
    // The key has 32 hexadecimal digits, a "#" and a number that keeps the 2000 entries apart.
    sent.Set(Format("0123456789abcdef0123456789abcdef#{}", i), one);
  }
  return json::Write(json::Object{{"sent", sent}});
}

// The members are built in the order they are declared, whatever the initializer list says: the
// state file is written and the people are made before the service takes them. The service's clock
// reads now_ through `this`, so a House must stay where it was built.
class House final {
 public:
  explicit House(int every)
      : provider_(std::make_shared<Memory>(MakeChats(every))),
        service_({.config = {.identities = {{.id = "private", .account = "home", .network = "whatsapp"}},
                             .bridges = {.name_suffixes = {" (WA)"}}},
                  .provider = provider_,
                  .people = people_,
                  .tasks = tasks_,
                  .state_path = state_path_,
                  .now = [this] { return now_; }}) {}

  void Wait(Duration span) { now_ = now_ + span; }
  Service& service() { return service_; }
  Tasks& tasks() { return tasks_; }

 private:
  const TempFolder folder_{"/dev/shm"};  // where a sync costs nothing: the figures are those beside the disk
  const std::string state_path_ = [this] {
    if (!file::Replace(folder_.Path("state.json"), FullState())) std::abort();
    return folder_.Path("state.json");
  }();
  const people::Directory people_ = MakePeople();
  // Later than the newest message, which is from 1'700'000'000 + 1999 + 19 * 60 = 1'700'003'139.
  Time now_{1'800'000'000};
  std::shared_ptr<Memory> provider_;
  Service service_;
  Tasks tasks_;
};

void FindNews(benchmark::State& state) {
  // 20 chats with news mean every 100th chat. The argument must divide 2000: 300 would give every
  // 6th chat, which makes 334 and fails the check in the loop.
  House house(static_cast<int>(kChats / state.range(0)));
  for (auto _ : state) {
    house.Wait(5s);
    // Nothing is marked as heard here, so each round must find the same number of groups, one for
    // each chat with news.
    const Result<std::vector<Group>> news = house.service().Read({}, {});
    if (!news || std::ssize(*news) != state.range(0)) return state.SkipWithError("not what is new");
  }
}
BENCHMARK(FindNews)
    ->ArgName("chats_with_news")
    ->Arg(20)
    ->Arg(200)
    ->Arg(2000)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void SendMessage(benchmark::State& state) {
  House house(kChats);
  const Endpoint endpoint = house.service().GetBook({}).value()->endpoints()[0];
  int count = 0;
  for (auto _ : state) {
    // A new key each time, because the provider answers a known key with the earlier id and sends
    // nothing.
    const ToSend message{.key = Format("request#{}", ++count), .endpoint = endpoint, .text = "Ich komme"};
    if (!house.service().Send({}, message)) return state.SkipWithError("it fails");
  }
}
BENCHMARK(SendMessage)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// Four chats, which is as many as are read out at once.
void HearMessages(benchmark::State& state) {
  House house(1);
  const std::vector<Group> news = house.service().Read({}, {}).value();
  auto next = news.begin();
  for (auto _ : state) {
    house.service().Heard({}, std::vector(next, next + 4));
    // Waits for the work that Heard leaves to the tasks, so that it falls into the measured time
    // and does not pile up.
    house.tasks().Join();
    next += 4;
  }
}
// The number of rounds is fixed, as each uses up four groups: 500 rounds take all 2000. With more,
// `next` would run past the end.
BENCHMARK(HearMessages)->Iterations(kChats / 4)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// Three voice messages that take 100, 200 and 300 ms.
void ReadVoiceMessages(benchmark::State& state) {
  const auto transcribe = [](const Context& ctx, const std::string& audio, const std::string&,
                             const std::vector<std::string>&) -> Result<std::string> {
    // The provider returns "media:" and the media id, so "media:3" ends in the digit 3 and takes
    // 300 ms. One after the other the three messages would need 600 ms, side by side about 300.
    TRY(Sleep(ctx, (audio.back() - '0') * 100ms));
    return audio;
  };
  const people::Directory people = MakePeople();
  FixtureChat chat{.chat = {.id = "1", .account = "home", .network = "whatsapp", .name = "Anna"}};
  for (const std::string id : {"1", "2", "3"}) {
    chat.messages.push_back({.message = {.id = id, .kind = "voice", .media = id, .unread = true}});
  }
  Tasks tasks;
  Service service({.config = {},
                   .provider = std::make_shared<Memory>(std::vector{chat}),
                   .people = people,
                   .tasks = tasks,
                   .transcribe = transcribe});
  for (auto _ : state) benchmark::DoNotOptimize(service.Read({}, {}));
}
BENCHMARK(ReadVoiceMessages)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::messaging
