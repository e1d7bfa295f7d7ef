/*
 * Checks the session store with a fixed clock: when sessions end, which ones go when it is full,
 * and that threads can share it. Get and Update take the time from their caller while trimming
 * asks the store's own clock, so a test can expire a session for one and not for the other.
 */
#include "store/sessions.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <type_traits>
#include <utility>

#include "base/tasks.h"

namespace kesp::store {
namespace {

using namespace std::chrono_literals;

const Time kNoon(1'800'000'000);

core::Session Until(const Time& expires) {
  core::Session session;
  session.expires = expires;
  return session;
}

// Two requests of one device can run at once, each with its copy of the session: what the copies share never changes.
template <class... Parts>
constexpr bool kConstant = (std::is_const_v<typename Parts::element_type> && ...);
static_assert(kConstant<decltype(core::Session::question), decltype(core::Session::last_device),
                        decltype(core::Session::messages), decltype(core::Session::share)>);

TEST(Sessions, EndAfterTheirTimeAndNotBefore) {
  Sessions sessions([] { return kNoon; });
  sessions.Put("kitchen", Until(kNoon));
  sessions.Put("hall", core::Session());
  EXPECT_TRUE(sessions.Get("kitchen", kNoon));
  EXPECT_EQ(sessions.size(), 2u);
  EXPECT_FALSE(sessions.Get("kitchen", kNoon + 1ns));
  EXPECT_FALSE(sessions.Get("kitchen", kNoon)) << "gone for good";
  EXPECT_TRUE(sessions.Get("hall", kNoon + 100'000h)) << "has no end";

  const auto add = [](core::Session& session) { session.last_spoken += "Hallo. "; };
  sessions.Put("kitchen", Until(kNoon));
  sessions.Update("kitchen", kNoon, add);
  sessions.Update("kitchen", kNoon, add);
  EXPECT_EQ(sessions.Get("kitchen", kNoon).value().last_spoken, "Hallo. Hallo. ");
  sessions.Update("kitchen", kNoon + 1ns, add);
  // The expired session gave way to a blank one, which has no end and can therefore be read past
  // noon.
  EXPECT_EQ(sessions.Get("kitchen", kNoon + 1ns).value().last_spoken, "Hallo. ") << "begins anew";

  sessions.Delete("kitchen");
  sessions.Delete("hall");
  EXPECT_EQ(sessions.size(), 0u);
}

// With room for ten, reading "0" again makes "1" the least used. The eleventh key shrinks the
// store to nine, so "1" and "2" go. If "5" has expired, it goes first and only "1" follows; with
// four expired, seven remain and nothing else goes. With room for five, a tenth rounds down to
// zero and "1" alone goes.
TEST(Sessions, AFullStoreDropsTheExpiredThenTheLeastUsed) {
  const struct {
    std::string stored;  // a key each, in this order; the first is read again before the last comes
    std::string expired;
    std::string left;
  } cases[] = {
      {"0123456789a", "", "03456789a"},
      {"0123456789a", "5", "02346789a"},
      {"0123456789a", "0567", "123489a"},
      {"01234a", "", "0234a"},
  };
  for (const auto& c : cases) {
    Sessions sessions([] { return kNoon; }, c.stored.size() - 1);
    for (const char key : c.stored) {
      if (key == c.stored.back()) EXPECT_TRUE(sessions.Get(c.stored.substr(0, 1), Time()));
      sessions.Put(std::string(1, key), Until(c.expired.contains(key) ? kNoon - 1ns : kNoon));
    }
    std::string left;
    for (const char key : c.stored) {
      // An unset time expires nothing, so this sees exactly what trimming left.
      if (sessions.Get(std::string(1, key), Time())) left += key;
    }
    EXPECT_EQ(left, c.left) << c.stored << " without " << c.expired;
  }
}

TEST(Sessions, ServeManyThreads) {
  Sessions sessions([] { return kNoon; }, 100);
  Tasks tasks;
  for (int thread = 0; thread < 4; ++thread) {
    tasks.Go("device", [&sessions](const Context&) {
      for (int i = 0; i < 2000; ++i) {
        const std::string key = std::to_string(i % 150);
        core::Session session = sessions.Get(key, kNoon).value_or(Until(kNoon));
        session.last_spoken = key;
        sessions.Put(key, std::move(session));
      }
    });
  }
  tasks.Join();
  EXPECT_LE(sessions.size(), 100u);
  // Each thread ends with i = 1999, and 1999 % 150 is 49, so the last Put of all is for this key
  // and nothing comes after it to push it out.
  EXPECT_EQ(sessions.Get("49", kNoon).value().last_spoken, "49");
}

TEST(Sessions, OfManyAnswersAtOnceOneFindsTheQuestion) {
  constexpr int kQuestions = 500;
  Sessions sessions([] { return kNoon; });
  for (int i = 0; i < kQuestions; ++i) {
    core::Session session;
    session.question = std::make_shared<const core::Question>();
    sessions.Put(std::to_string(i), std::move(session));
  }
  std::atomic<int> answered = 0;
  Tasks tasks;
  for (int thread = 0; thread < 4; ++thread) {
    tasks.Go("answer", [&](const Context&) {
      for (int i = 0; i < kQuestions; ++i) {
        // The exchange runs under the store's lock, so one task gets the pointer and the others
        // find null. The yield would let them in between if the lock did not cover the whole
        // change.
        sessions.Update(std::to_string(i), kNoon, [&answered](core::Session& session) {
          const auto question = std::exchange(session.question, nullptr);
          std::this_thread::yield();
          if (question != nullptr) ++answered;
        });
      }
    });
  }
  tasks.Join();
  EXPECT_EQ(answered, kQuestions);
}

}  // namespace
}  // namespace kesp::store
