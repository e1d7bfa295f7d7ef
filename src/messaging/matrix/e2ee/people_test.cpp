/*
 * Runs People against a test homeserver to see when device lists are fetched, what a broken answer
 * can do, and how trust grows from signatures and compared keys. The fixture logs Alex in as the
 * device KESP and builds People on his store and keys. Tests add devices with Friend, report
 * changes with Changed, and then compare People's answers with the number of key queries that the
 * homeserver has counted.
 */
#include "messaging/matrix/e2ee/people.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "messaging/matrix/e2ee/friend_for_tests.h"
#include "messaging/matrix/e2ee/signer_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

const std::string kAnna = "@anna:home.example";
const std::string kAlex = "@alex:home.example";
const std::string kDave = "@dave:far.example";

class PeopleTest : public testing::Test {
 protected:
  PeopleTest() { own_->Publish({}, SystemNow()).value(); }

  // What the homeserver tells of somebody's keys.
  json::Object Ask(const std::string& user) {
    const json::Object question = {{"device_keys", json::Object{{user, json::Array()}}}};
    return *client_.Call({}, "POST", "/_matrix/client/v3/keys/query", question).value().Object();
  }

  // What is known of somebody's devices.
  std::vector<KnownDevice> DevicesOf(const std::string& user) {
    // Alex goes along in the question, so a stale list of either user brings a query. A failed
    // call gives no devices, which a test sees as a wrong count.
    Result<std::map<std::string, std::vector<KnownDevice>>> all = people_->DevicesOf({}, {user, kAlex});
    return all ? all->at(user) : std::vector<KnownDevice>();
  }

  Trust TrustOf(const std::string& user) { return DevicesOf(user).at(0).trust; }

  std::optional<Identity> Find(const Identity& device) {
    return store_->Do([&](Store::Change& change) { return people_->Find(change, device.user, device.curve25519); })
        .value();
  }

  long Questions() { return home_.service().Count("POST /_matrix/client/v3/keys/query"); }

  // The new People knows nothing of which lists were current, as that is held in memory, but the
  // store still has the devices.
  void Restart() { people_.emplace(*store_, *own_, client_); }

  TestHomeserver home_;
  const TempFolder folder_;
  const Client client_{home_.url(), home_.LogIn(kAlex, "KESP")};
  const std::unique_ptr<Store> store_ = Store::Open(folder_.Path("store")).value();
  const std::unique_ptr<OwnKeys> own_ = OwnKeys::Load(*store_, "key", client_, kAlex, "KESP").value();
  // Stands between the keys and People for its side effect: members are made in the order they are
  // declared, so the tables are there before People is.
  const bool has_tables_ = store_->Do(People::MakeTables).has_value();
  std::optional<People> people_{std::in_place, *store_, *own_, client_};
};

TEST_F(PeopleTest, ListsAreAskedForWhenTheyAreOutOfDate) {
  const Friend phone(home_, kAnna, "PHONE");
  ASSERT_EQ(DevicesOf(kAnna).size(), 1);
  const long before = Questions();
  EXPECT_EQ(DevicesOf(kAnna)[0].identity, phone.identity());
  EXPECT_EQ(Questions(), before);

  const Friend laptop(home_, kAnna, "LAPTOP");
  EXPECT_EQ(DevicesOf(kAnna).size(), 1) << "nobody has told of it yet";
  people_->Changed({kAnna});
  EXPECT_EQ(DevicesOf(kAnna).size(), 2);

  home_.LogOut(kAnna, "PHONE");
  Restart();
  EXPECT_EQ(DevicesOf(kAnna).size(), 1) << "things may have changed before the start";
}

TEST_F(PeopleTest, AChangeWhileAListIsFetchedLeavesItOutOfDate) {
  const Friend phone(home_, kAnna, "PHONE");
  DevicesOf(kAnna);
  people_->Changed();
  http::Event answered;
  // Holds the answer back, so that the change below falls between the question and its answer.
  home_.service().Fail("/keys/query", {.wait = std::chrono::seconds(20), .until = &answered});
  const long before = Questions();
  std::future<size_t> fetched = std::async([this] { return DevicesOf(kAnna).size(); });
  ASSERT_TRUE(home_.service().Await({}, "POST /_matrix/client/v3/keys/query", before + 1));
  // A list notes how many changes were known when its fetch began. This one comes later, so the
  // arriving list is already one behind and the next call asks again; the call after that finds it
  // current.
  people_->Changed({kAnna});
  answered.Set();
  EXPECT_EQ(fetched.get(), 1);
  DevicesOf(kAnna);
  EXPECT_EQ(Questions(), before + 2);
  DevicesOf(kAnna);
  EXPECT_EQ(Questions(), before + 2);
}

TEST_F(PeopleTest, OthersCannotHideAnybody) {
  const Friend phone(home_, kAnna, "PHONE");
  const json::Object keys = Ask(kAnna);
  const std::string deep = std::string(600, '[') + std::string(600, ']');
  // Three troubles in one answer: a number where devices belong, arrays nested 600 deep as a
  // device and as a master key, and a homeserver that could not be reached. Anna's entry is the
  // true one.
  home_.service().Fail(
      "/keys/query",
      http::Refusal(200, Format(R"({{"device_keys":{{"@a:evil.example":5,"@b:evil.example":{{"X":{0}}},"{1}":{2}}},)"
                                R"("master_keys":{{"@b:evil.example":{0}}},"failures":{{"far.example":{{}}}}}})",
                                deep, kAnna, json::Write(keys["device_keys"][kAnna]))));
  const auto known = people_->DevicesOf({}, {"@a:evil.example", "@b:evil.example", kDave, kAnna});
  ASSERT_TRUE(known) << known.error().text();
  EXPECT_EQ(known->at(kAnna).size(), 1);
  EXPECT_EQ(known->at("@b:evil.example").size(), 0);

  const long before = Questions();
  // A broken entry counts as fetched all the same, so these three cost no further query. Dave's
  // homeserver stood under "failures", which leaves his list out of date.
  EXPECT_TRUE(people_->DevicesOf({}, {"@a:evil.example", "@b:evil.example", kAnna}));
  EXPECT_EQ(Questions(), before);
  EXPECT_TRUE(people_->DevicesOf({}, {kDave}));
  EXPECT_EQ(Questions(), before + 1) << "his homeserver may be back";
}

TEST_F(PeopleTest, UnknownSendersAreLookedUpOnce) {
  const Friend phone(home_, kAnna, "PHONE");
  EXPECT_FALSE(Find(phone.identity()));
  const long before = Questions();
  EXPECT_TRUE(people_->Refresh({}));
  EXPECT_EQ(Find(phone.identity()), phone.identity());
  // Anna's list is current by now, so this miss is final and the Refresh below has nothing to ask:
  // one query serves both misses.
  EXPECT_FALSE(Find({kAnna, "LAPTOP", "other", "other"}));
  EXPECT_TRUE(people_->Refresh({}));
  EXPECT_EQ(Questions(), before + 1);
  Restart();
  EXPECT_EQ(Find(phone.identity()), phone.identity()) << "also before the homeserver has told it again";
}

TEST_F(PeopleTest, TheUserVouchesForOthersOnceComparedWithTheirDevice) {
  const Friend anna(home_, kAnna, "PHONE");
  const Friend phone(home_, kAlex, "PHONE");
  const CrossSigning keys_of_anna(kAnna);
  const CrossSigning keys(kAlex);
  keys_of_anna.Publish(home_);
  keys_of_anna.SignDevice(home_, "PHONE");
  EXPECT_EQ(TrustOf(kAnna), Trust::kOwner);

  keys.Publish(home_);
  keys.Vouch(home_, keys_of_anna);
  people_->Changed({kAlex});
  EXPECT_EQ(TrustOf(kAnna), Trust::kOwner);

  const std::string& key = phone.identity().ed25519;
  const std::string& master = keys.master.key();
  // Three mismatches in turn: a key that is not the phone's, a master that is not Alex's, and a
  // device that he does not have.
  EXPECT_FALSE(people_->Believe({}, "PHONE", master, "")) << "a key that belongs to something else";
  EXPECT_FALSE(people_->Believe({}, "PHONE", key, key));
  EXPECT_FALSE(people_->Believe({}, "LAPTOP", key, master));
  EXPECT_EQ(people_->LastOwn().compared_master, "");
  // Here both keys match and the upload fails, so the comparison may be noted only after the
  // homeserver has taken the signature.
  home_.service().Fail("/keys/signatures/upload", http::Refusal(500));
  EXPECT_FALSE(people_->Believe({}, "PHONE", key, master));
  EXPECT_EQ(people_->LastOwn().compared_master, "") << "it was reported as failed";

  json::Object told = Ask(kAlex);
  json::Object master_key = *told["master_keys"][kAlex].Object();
  // Adds a foreign field and leaves the real master key alone, so Believe still finds a match.
  // What it signs and uploads has to leave that field out.
  master_key.Set("key", "a one-time key");
  told.Set("master_keys", json::Object{{kAlex, master_key}});
  home_.service().Fail("/keys/query", http::Refusal(200, json::Write(told)));
  const Result<> believed = people_->Believe({}, "PHONE", key, master);
  ASSERT_TRUE(believed) << believed.error().text();
  EXPECT_EQ(home_.service().Count("a one-time key"), 0) << "the homeserver would have it signed";
  EXPECT_TRUE(IsSignedBy(Ask(kAlex)["master_keys"][kAlex], kAlex, "KESP", own_->identity().ed25519));
  EXPECT_EQ(TrustOf(kAnna), Trust::kKnownOwner);
  for (const KnownDevice& device : DevicesOf(kAlex)) {
    EXPECT_EQ(device.trust, device.identity.device == "PHONE" ? Trust::kCompared : Trust::kNone);
  }

  // The master that was compared is no longer the one published, so Alex's vouching for Anna loses
  // its weight.
  CrossSigning(kAlex).Publish(home_);
  people_->Changed({kAlex});
  EXPECT_EQ(TrustOf(kAnna), Trust::kOwner) << "a new identity of the user, which nobody has compared";
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
