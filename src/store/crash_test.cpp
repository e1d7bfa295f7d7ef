// A server that is killed at any moment loses nothing that it had said to have stored.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <csignal>
#include <numeric>
#include <random>
#include <thread>
#include <vector>

#include "base/temp_folder_for_tests.h"
#include "store/cards.h"

namespace kesp::store {
namespace {

constexpr int kRounds = 300;
constexpr int kWriters = 7;
constexpr int64_t kLongestLife = 25'000;  // microseconds

// The last number that each writer has saved; 0 before the first.
using Saves = std::array<int, kWriters>;

struct Report {
  int writer;
  int number;
};

// What a writer gives its card with this save. Many are longer than a page, so that a write can end halfway.
core::Card State(int writer, int number) {
  core::Card card;
  card.request_id = "card " + std::to_string(writer);
  card.spoken = std::to_string(number) + ":" + std::string(number * 997 % 20'000, static_cast<char>('a' + writer));
  return card;
}

bool Holds(const Cards& cards, int writer, int number) {
  const core::Card expected = State(writer, number);
  const Cards::CardPtr found = cards.Card(expected.request_id);
  return found != nullptr ? found->spoken == expected.spoken : number == 0;
}

// Whether nothing is lost. Counts in what was saved, but killed before it could be reported.
bool HoldAll(const Cards& cards, Saves& stored) {
  for (int writer = 0; writer < kWriters; ++writer) {
    int& number = stored[static_cast<size_t>(writer)];
    if (!Holds(cards, writer, number) && !Holds(cards, writer, ++number)) return false;
  }
  return true;
}

// Goes on where the last server was killed, with all writers at once, and reports each save once it is stored. Every
// now and then the file is rewritten without the superseded states. Ends only by being killed, or when something is
// lost.
void Serve(const std::string& folder, Saves stored, int report) {
  const auto lock = file::FolderLock::Take(folder);
  if (!lock) return;
  const auto cards = Cards::Open(*lock, 0);
  if (!cards || !HoldAll(**cards, stored)) return;
  const auto write = [&](int writer) {
    Report saved = {writer, stored[static_cast<size_t>(writer)]};
    while (::write(report, &saved, sizeof saved) == sizeof saved) {
      (*cards)->SaveCard(State(writer, ++saved.number));
      if (writer == 0 && saved.number % 10 == 0 && !(*cards)->Prune(Time(), nullptr)) return;
    }
  };
  std::vector<std::jthread> writers;
  for (int writer = 0; writer < kWriters; ++writer) writers.emplace_back(write, writer);
}

// Runs a server that long, counted from its start or from when it is ready to save, and notes what it reported. The
// servers do all the work, since this process must stay small to be copied quickly.
void KillAfter(std::chrono::microseconds life, bool once_ready, const std::string& folder, Saves& stored) {
  std::array<int, 2> ends;
  ASSERT_EQ(::pipe(ends.data()), 0);
  const pid_t server = ::fork();
  if (server == 0) {
    Serve(folder, stored, ends[1]);
    ::_exit(1);
  }
  ::close(ends[1]);
  Report saved;
  const auto hear = [&] {
    if (::read(ends[0], &saved, sizeof saved) != sizeof saved) return false;
    stored[static_cast<size_t>(saved.writer)] = saved.number;
    return true;
  };
  if (once_ready) hear();
  std::this_thread::sleep_for(life);
  ::kill(server, SIGKILL);
  int status = 0;
  ::waitpid(server, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status)) << "the server found something lost";
  while (hear()) {
  }
  ::close(ends[0]);
}

TEST(Crash, NothingStoredIsLost) {
  const TempFolder temp;
  std::mt19937 random(1);
  std::uniform_int_distribution<int64_t> lives(0, kLongestLife);
  Saves stored = {};
  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    KillAfter(std::chrono::microseconds(lives(random)), round % 2 == 0, temp.path(), stored);
  }
  const file::FolderLock lock = file::FolderLock::Take(temp.path()).value();
  EXPECT_TRUE(HoldAll(*Cards::Open(lock, 0).value(), stored));
  const int all = std::accumulate(stored.begin(), stored.end(), 0);
  EXPECT_GT(all, kRounds / 10) << "the servers hardly came to save anything";
  RecordProperty("stored", all);
}

}  // namespace
}  // namespace kesp::store
