/*
 * Sends orders over a socket as a terminal would, and checks the text of each outcome and what the
 * guest was shown. The fixture writes accounts to files, opens them against a test homeserver and
 * serves them from a background task; a test calls Start before it asks, since Connect waits for
 * that socket. While a verification runs on a second task, the two sides meet in the guest's
 * queues, and its plain fields are read once an order is over. The last test needs no server and
 * works on a store's lock itself.
 */
#include "messaging/matrix/e2ee/admin.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "base/file.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "capability/target.h"
#include "messaging/matrix/e2ee/store_lock.h"
#include "messaging/matrix/homeserver_for_tests.h"
#include "messaging/matrix/networks.h"
#include "messaging/matrix/phone_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using namespace std::chrono_literals;

using testing::HasSubstr;
using testing::StartsWith;

constexpr char kAlex[] = "@alex:home.example";

// Somebody at a terminal, and what they saw there.
struct Guest final : Caller {
  void Show(const std::vector<Status>& devices) override { shown = devices; }
  void Begin(const std::string& device, const std::string&) override { begun.TryPush(device); }
  bool Accept(const std::string& device) override {
    accepted = device;
    return true;
  }
  // Hands the emoji to the test and then holds the verification up, for at most 20 seconds, until
  // the test has decided whether they are the same.
  bool Matches(const Context&, const Emojis& emojis) override {
    signs.TryPush(text::Join(emojis.signs, ""));
    return same.Pop(Context().Within(20s)).value();
  }

  std::vector<Status> shown;
  std::string accepted;
  Queue<std::string> begun{1};
  Queue<std::string> signs{1};
  Queue<bool> same{1};
};

class MatrixAdmin : public testing::Test {
 protected:
  // LogIn only names this file, so it has to be there before an account is opened. All accounts of
  // a test share it.
  MatrixAdmin() { EXPECT_TRUE(file::Replace(folder_.Path("key"), std::string(32, 'k'))); }
  ~MatrixAdmin() override { tasks_.reset(); }

  // An account with a device of the same name in capitals.
  messaging::Account LogIn(const std::string& name) {
    // The file holds the access token and is named like the account, "kesp", while the device that
    // it belongs to is "Kesp".
    EXPECT_TRUE(file::Replace(folder_.Path(name), home_.LogIn(kAlex, text::Capitalized(name))));
    messaging::Account account = {
        .name = name, .homeserver = home_.url(), .user_id = kAlex, .access_token_file = folder_.Path(name)};
    account.e2ee = {.pickle_key_file = folder_.Path("key"), .send_trust = "all"};
    return account;
  }

  void Start(std::vector<messaging::Account> accounts) {
    // The tasks of an earlier start use networks_, so they go before it is replaced.
    tasks_.reset();
    networks_ = Networks::Open({.accounts = std::move(accounts)}, {.folder = folder_.Path("e2ee")}).value();
    networks_->Start(tasks_.emplace());
    tasks_->Go("admin", [this](const Context& ctx) { EXPECT_TRUE(ServeAdmin(ctx, networks_->followers(), path_)); });
  }

  // ServeAdmin starts on a task of its own and may not listen yet when Start returns, so this
  // tries until it does. There is no deadline, hence Start has to come first.
  http::Stream Connect() const {
    while (true) {
      Result<http::Stream> stream = http::ConnectTo(path_);
      if (stream) return *std::move(stream);
      std::this_thread::yield();
    }
  }

  // Gives what went wrong.
  std::string Ask(const Order& order) {
    http::Stream stream = Connect();
    const Result<> outcome = AskServer(stream, order, guest_);
    return outcome ? "" : outcome.error().text();
  }

  const TempFolder folder_;
  const std::string path_ = folder_.Path("e2ee/admin.sock");
  TestHomeserver home_;
  std::shared_ptr<Networks> networks_;
  Guest guest_;
  // Declared last, so that it would also be destroyed before the networks and the path that its
  // task uses.
  std::optional<Tasks> tasks_;
};

// Goes through four verifications, with either side asking and the emoji refused or confirmed. The
// refusal comes first in each pair; in the first pair, the trust that is checked afterwards can
// therefore only come from the confirmation.
TEST_F(MatrixAdmin, TheOwnerComparesEmojiWithTodaysClients) {
  TestPhone phone(home_, kAlex, "PHONE");
  phone.CrossSign();
  Start({LogIn("kesp")});
  ASSERT_EQ(Ask({.command = "status"}), "");
  ASSERT_EQ(guest_.shown.size(), 1);
  EXPECT_EQ(guest_.shown[0].state, "ok");
  EXPECT_TRUE(guest_.shown[0].cross_signing);
  EXPECT_FALSE(guest_.shown[0].verified_by_owner || guest_.shown[0].trusts_account);

  for (const bool request : {false, true}) {
    for (const bool same : {false, true}) {
      SCOPED_TRACE(Format("{} {}", request, same));
      std::string outcome;
      Tasks person;
      // The order returns only when the verification is over, so it gets a task while this thread
      // plays the phone.
      person.Go("person", [&](const Context&) { outcome = Ask({.command = "verify", .request = request}); });
      EXPECT_EQ(guest_.begun.Pop(Context().Within(20s)).value(), "Kesp");
      // Just one side asks: the phone does when kesp was not told to.
      const std::string signs = text::Join(phone.Compare("Kesp", !request), "");
      EXPECT_EQ(guest_.signs.Pop(Context().Within(20s)).value(), signs);
      guest_.same.TryPush(same);
      // The phone agrees every time, so the guest's answer alone decides how it ends.
      EXPECT_EQ(phone.Confirm(true), same);
      // The task writes the outcome, which may be read only after this.
      person.Join();
      EXPECT_EQ(outcome, same ? "" : "e2ee: the emoji did not match");
    }
    EXPECT_TRUE(phone.Trusts(kAlex, "Kesp"));
    ASSERT_EQ(Ask({.command = "status"}), "");
    EXPECT_TRUE(guest_.shown[0].verified_by_owner);
    EXPECT_TRUE(guest_.shown[0].trusts_account);
  }
  EXPECT_EQ(guest_.accepted, "PHONE");
}

TEST_F(MatrixAdmin, WhoeverLeavesMakesRoomForTheNextOne) {
  Start({LogIn("kesp")});
  TestPhone phone(home_, kAlex, "PHONE");
  http::Stream first = Connect();
  Tasks person;
  person.Go("person", [&](const Context&) {
    // A guest of its own, because guest_ serves the second order at the same time.
    Guest guest;
    EXPECT_FALSE(AskServer(first, {.command = "verify", .request = true}, guest));
  });
  // Once the homeserver has the request, the first verification surely runs. Without this wait the
  // second order could be the one that gets in.
  ASSERT_TRUE(home_.service().Await(Context().Within(20s), "m.key.verification.request"));
  EXPECT_EQ(Ask({.command = "verify"}), "e2ee: a verification is already running");
  // The first order now fails in its task, and the server withdraws the verification, which the
  // homeserver sees as a cancellation.
  first.Cut();
  ASSERT_TRUE(home_.service().Await(Context().Within(20s), "m.key.verification.cancel"));
}

TEST_F(MatrixAdmin, SaysWhatIsWrong) {
  messaging::Account plain = LogIn("plain");
  plain.e2ee.reset();
  const messaging::Account lost = LogIn("lost");
  // The token was written to its file before this, so the account opens with one that is no longer
  // accepted.
  home_.LogOut(kAlex, "Lost");
  Start({plain, LogIn("home"), lost});
  ASSERT_EQ(Ask({.command = "status"}), "");
  // Three accounts give two devices, since "plain" has no e2ee. They come in the order in which
  // Start got them.
  ASSERT_EQ(guest_.shown.size(), 2);
  EXPECT_EQ(guest_.shown[0].state, "ok");
  EXPECT_THAT(guest_.shown[1].state, StartsWith("relogin: "));
  EXPECT_THAT(guest_.shown[1].state, HasSubstr("the access token was rejected"));
  EXPECT_EQ(guest_.shown[1].store, folder_.Path("e2ee/lost.db"));

  // The name can be left out only where one account has e2ee, as in the tests above; here "home"
  // and "lost" both have it.
  const struct {
    Order order;
    const char* error;
  } cases[] = {
      {{.command = "verify"}, "verify needs -account (several accounts have e2ee)"},
      {{.command = "reset"}, "reset needs -account"},
      {{.command = "reset", .account = "plain"}, "account \"plain\" has no e2ee configured"},
      {{.command = "dance"}, "unknown command \"dance\""},
  };
  for (const auto& [order, error] : cases) EXPECT_EQ(Ask(order), error);

  http::Stream rude = Connect();
  // The object is never closed, and the answer is still an event in JSON rather than a mere
  // hang-up.
  ASSERT_TRUE(rude.Write("{\n", Monotonic::now() + 10s));
  std::string answer(1000, '\0');
  answer.resize(rude.Read(answer, Monotonic::now() + 10s).value());
  EXPECT_THAT(answer, StartsWith("{\"event\":\"error\",\"error\":"));
}

// Whoever begins anew has no device that is open.
TEST_F(MatrixAdmin, AResetNeedsNoDevice) {
  const messaging::Account lost = LogIn("lost");
  home_.LogOut(kAlex, "Lost");
  const std::string store = folder_.Path("e2ee/lost.db");
  // None of these is a real database, so the reset has to delete them without opening the store,
  // and has to take the files beside it too.
  for (const char* const end : {"", "-wal", ".rolled-back"}) ASSERT_TRUE(file::Replace(store + end, "old"));
  Start({lost});
  EXPECT_EQ(Ask({.command = "reset"}), "");
  for (const char* const end : {"", "-wal", ".rolled-back"}) EXPECT_FALSE(std::filesystem::exists(store + end));
}

TEST_F(MatrixAdmin, AResetSignsTheDeviceOutAndDeletesItsStore) {
  const std::string store = folder_.Path("e2ee/kesp.db");
  Start({LogIn("kesp")});
  // The status waits for a device that is still opening, so the store exists afterwards.
  ASSERT_EQ(Ask({.command = "status"}), "");
  ASSERT_TRUE(std::filesystem::exists(store));
  EXPECT_EQ(Ask({.command = "reset"}), "");
  EXPECT_FALSE(std::filesystem::exists(store));
  EXPECT_EQ(home_.service().Count("/logout"), 1);
  ASSERT_EQ(Ask({.command = "status"}), "");
  // The access token ended with the device, so the account needs a new login.
  EXPECT_THAT(guest_.shown[0].state, StartsWith("relogin: "));
}

TEST_F(MatrixAdmin, AStoreIsGoneAlsoWhenItsSessionStays) {
  const std::string store = folder_.Path("e2ee/old.db");
  ASSERT_TRUE(file::Replace(store, "old"));
  const StoreLock lock = StoreLock::Take(store).value();
  // The lock keeps out a second taker even within one process.
  EXPECT_EQ(capability::FailureKind(StoreLock::Take(store).error()), "unavailable");
  home_.service().Fail("/logout", http::Refusal(500));
  // A failed logout does not bring the store back; the error says which half was done and what is
  // left to the user.
  EXPECT_THAT(
      lock.Discard({}, Client(home_.url(), home_.LogIn(kAlex, "OLD"))).error().text(),
      StartsWith("store deleted, but signing the device out failed (remove the session \"kesp\" in Element): "));
  EXPECT_FALSE(std::filesystem::exists(store));
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
