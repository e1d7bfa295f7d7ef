// A server that is killed at any moment loses nothing that it had said to have stored.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <csignal>
#include <random>
#include <thread>

#include "base/temp_folder_for_tests.h"
#include "store/cards.h"

namespace kesp::store {
namespace {

constexpr int kRounds = 300;
constexpr int kCards = 7;
constexpr int64_t kLongestLife = 25'000;  // microseconds

// The state that save number `number` gives its card. Many are longer than a page, so that a write can end halfway.
core::Card State(int number) {
  core::Card card;
  card.request_id = "card " + std::to_string(number % kCards);
  card.spoken = std::to_string(number) + ":" + std::string(number * 997 % 20'000, static_cast<char>('a' + number % 26));
  return card;
}

bool Holds(const Cards& cards, int number) {
  const core::Card expected = State(number);
  const Cards::CardPtr found = cards.Card(expected.request_id);
  return found != nullptr && found->spoken == expected.spoken;
}

// The number of the last save that `cards` holds, at least `stored`; 0 when one of those up to there is lost.
int LastHeld(const Cards& cards, int stored) {
  while (Holds(cards, stored + 1)) ++stored;  // saved, but killed before it could say so
  for (int number = stored; number > std::max(0, stored - kCards); --number) {
    if (!Holds(cards, number)) return 0;
  }
  return stored;
}

// Goes on where the last server was killed, and reports the number of each save once it is stored. Every now and then
// the file is rewritten without the superseded states. Ends only by being killed, or when something is lost.
void Serve(const std::string& folder, int stored, int report) {
  const auto lock = file::FolderLock::Take(folder);
  if (!lock) return;
  const auto cards = Cards::Open(*lock, 0);
  if (!cards) return;
  int number = LastHeld(**cards, stored);
  if (number < stored) return;
  while (::write(report, &number, sizeof number) == sizeof number) {
    (*cards)->SaveCard(State(++number));
    if (number % 10 == 0 && !(*cards)->Prune(Time(), nullptr)) return;
  }
}

// Runs a server that long, counted from its start or from when it is ready to save, and gives back the last number that
// it reported. The servers do all the work, since this process must stay small to be copied quickly.
int KillAfter(std::chrono::microseconds life, bool once_ready, const std::string& folder, int stored) {
  std::array<int, 2> ends;
  if (::pipe(ends.data()) != 0) return -1;
  const pid_t server = ::fork();
  if (server == 0) {
    Serve(folder, stored, ends[1]);
    ::_exit(1);
  }
  ::close(ends[1]);
  if (once_ready) (void)::read(ends[0], &stored, sizeof stored);
  std::this_thread::sleep_for(life);
  ::kill(server, SIGKILL);
  int status = 0;
  ::waitpid(server, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status)) << "the server found something lost after save " << stored;
  while (::read(ends[0], &stored, sizeof stored) == sizeof stored) {
  }
  ::close(ends[0]);
  return stored;
}

TEST(Crash, NothingStoredIsLost) {
  const TempFolder temp;
  std::mt19937 random(1);
  std::uniform_int_distribution<int64_t> lives(0, kLongestLife);
  int stored = 0;
  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    stored = KillAfter(std::chrono::microseconds(lives(random)), round % 2 == 0, temp.path(), stored);
  }
  EXPECT_GT(stored, kRounds / 10) << "the servers hardly came to save anything";
  const file::FolderLock lock = file::FolderLock::Take(temp.path()).value();
  EXPECT_GE(LastHeld(*Cards::Open(lock, 0).value(), stored), stored);
  RecordProperty("stored", stored);
}

}  // namespace
}  // namespace kesp::store
