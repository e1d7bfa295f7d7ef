/*
 * Plays whole emoji verifications in one thread: Verify is one side, a scripted second session of
 * the same user the other. What Verify sends goes through Home::Send straight into Session::Hear,
 * whose answers land in the queue of notes that Verify reads from. So the answers already wait
 * there when Send returns, and no test has to sleep. Home is the owner's device and the person
 * before it at once, and records who asked, what was believed and what a third device heard. A
 * test bends an exchange by setting fields of Session before its first message.
 */
#include "messaging/matrix/e2ee/verification.h"

#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/hash.h"
#include "base/text.h"
#include "messaging/matrix/e2ee/olm.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::ElementsAre;

constexpr char kUser[] = "@alex:example.org";
constexpr int64_t kNow = 1'800'000'000;
constexpr std::string_view kPrefix = "m.key.verification.";

// A message without its prefix, on its way to kesp.
struct Said {
  std::string word;
  json::Object content;
};

// Another session of the owner, whose person agrees to everything. It answers each message at once.
class Session final {
 public:
  Session(std::string id, Queue<Note> notes) : device(std::move(id)), notes_(std::move(notes)) {}

  const std::string device;
  std::string key = "the session's key";
  std::string master;                                          // which it vouches for
  std::string macs = "hkdf-hmac-sha256.v2";                    // that it knows
  bool starts = false;                                         // as soon as it is ready, without being asked
  std::function<void(Said&)> twist = [](Said&) {};             // changes what it says
  std::vector<std::string> told;                               // why kesp ended the verification
  std::string transaction = "a transaction of the session's";  // its own, until kesp asks

  // The three numbers that its person sees.
  std::vector<int64_t> Numbers() const {
    // Six bytes make 48 bits, of which the upper 39 are cut into three numbers of 13 bits: shifts
    // of 35, 22 and 9. Each is 0 to 8191, so people see 1000 to 9191. The first needs no mask, as
    // nothing is set above bit 47.
    const int64_t bits = Bits();
    return {(bits >> 35) + 1000, (bits >> 22 & 8191) + 1000, (bits >> 9 & 8191) + 1000};
  }

  void Ask() {
    Say("request", {{"from_device", device}, {"methods", json::Array{"m.sas.v1"}}, {"timestamp", kNow * 1000}});
  }

  void Say(std::string word, json::Object content) {
    content.Set("transaction_id", transaction);
    Said said = {std::move(word), std::move(content)};
    // Comes after the transaction is set, so that a twist can replace that too. A twist that
    // empties the word keeps the message from being sent.
    twist(said);
    if (!said.word.empty()) notes_.TryPush({std::string(kPrefix) + said.word, said.content});
  }

  void Hear(std::string_view word, const json::Value& content) {
    if (word == "request") {
      // Both the MACs and the emoji are derived with the transaction, so the one that kesp chose
      // has to replace the session's own before anything is answered.
      transaction = content["transaction_id"].TextOrEmpty();
      Say("ready", {{"from_device", device}, {"methods", json::Array{"m.sas.v1"}}});
      if (starts) Start();
    } else if (word == "ready") {
      Start();
    } else if (word == "start") {
      // Both have started. The user is the same, so the smaller device id decides: ANOTHER sorts
      // before KESP and stays with its own start, while SESSION sorts after it, drops its own and
      // accepts kesp's.
      if (!start_.IsNull() && device < "KESP") return;
      start_ = content;
      started_ = false;
      // Whoever accepts is bound to its key here, before it has seen the other one. The key itself
      // follows once the other has come.
      Say("accept", {{"hash", "sha256"},
                     {"key_agreement_protocol", "curve25519-hkdf-sha256"},
                     {"message_authentication_code", macs},
                     {"short_authentication_string", json::Array{"emoji"}},
                     {"commitment", Commitment(sas_.Key())}});
    } else if (word == "accept") {
      promised_ = content["commitment"].TextOrEmpty();
      Say("key", {{"key", sas_.Key()}});
    } else if (word == "key") {
      their_key_ = content["key"].TextOrEmpty();
      ASSERT_TRUE(sas_.SetTheirKey(their_key_));
      // Whoever started was promised a key in "accept" and can check it now; whoever accepted
      // still owes its own.
      if (started_) EXPECT_EQ(promised_, Commitment(their_key_));
      if (!started_) Say("key", {{"key", sas_.Key()}});
      // Does not wait for kesp's owner, so the MACs are in the queue before Matches is called.
      Vouch();
    } else if (word == "mac") {
      const std::string info = Info("KESP", device);
      // kesp has to vouch for the key in its own store. Home::Keys gives another one for KESP, so
      // a MAC over what the homeserver says would fail here.
      EXPECT_EQ(content["mac"]["ed25519:KESP"].TextOrEmpty(), sas_.Mac("kesp's key", info + "ed25519:KESP"));
      // The list holds a single id: kesp vouches for its device and for nothing else.
      EXPECT_EQ(content["keys"].TextOrEmpty(), sas_.Mac("ed25519:KESP", info + "KEY_IDS"));
      Say("done", {});
    } else if (word == "cancel") {
      told.push_back(content["code"].TextOrEmpty());
    }
  }

 private:
  void Start() {
    started_ = true;
    const json::Object start = {{"from_device", device},
                                {"method", "m.sas.v1"},
                                {"hashes", json::Array{"sha256"}},
                                {"key_agreement_protocols", json::Array{"curve25519", "curve25519-hkdf-sha256"}},
                                {"message_authentication_codes", json::Array{macs}},
                                {"short_authentication_string", json::Array{"emoji"}},
                                {"transaction_id", transaction}};
    // The commitment is a hash over the whole content, so the copy must equal what kesp gets. That
    // is why the transaction is in it already, before Say sets it.
    start_ = start;
    Say("start", start);
  }

  void Vouch() {
    const std::string info = Info(device, "KESP");
    json::Object mac = {{"ed25519:" + device, sas_.Mac(key, info + "ed25519:" + device)}};
    if (!master.empty()) mac.Set("ed25519:" + master, sas_.Mac(master, info + "ed25519:" + master));
    std::vector<std::string> ids;
    for (const auto& [id, value] : mac) ids.push_back(id);
    // The ids are vouched for as a list too. A key that is added on the way leaves this MAC as it
    // was, which gives the addition away.
    Say("mac", {{"mac", mac}, {"keys", sas_.Mac(text::Join(ids, ","), info + "KEY_IDS")}});
  }

  std::string Commitment(const std::string& of) const {
    // A hash of 32 bytes takes 44 characters in Base64, the last being "=". Matrix writes it
    // without padding, which leaves 43.
    return Base64(Sha256(of + json::WriteCanonical(start_).value())).substr(0, 43);
  }

  std::string Info(const std::string& from, const std::string& to) const {
    // The side that vouches comes first, so the two directions give different MACs. The brackets
    // make strings of the inner parts; two character arrays could not be added.
    return "MATRIX_KEY_VERIFICATION_MAC" + (kUser + from) + (kUser + to) + transaction;
  }

  int64_t Bits() const {
    const auto side = [](const std::string& id, const std::string& of) { return Format("|{}|{}|{}", kUser, id, of); };
    const std::string own = side(device, sas_.Key());
    const std::string other = side("KESP", their_key_);
    int64_t bits = 0;
    // Whoever started comes first, on both sides alike. In another order the two would derive
    // different bytes from the same secret.
    for (const char byte :
         sas_.Bytes("MATRIX_KEY_VERIFICATION_SAS" + (started_ ? own + other : other + own) + "|" + transaction, 6)) {
      // Where char is signed, a byte such as 0x80 would be widened to a negative number and set
      // all the bits above it; the cast prevents that.
      bits = bits << 8 | static_cast<uint8_t>(byte);
    }
    return bits;
  }

  Queue<Note> notes_;
  olm::Sas sas_;
  json::Value start_;  // that counts
  bool started_ = false;
  std::string promised_;
  std::string their_key_;
};

// kesp, whose owner sits before it and before the other session.
struct Home final : Owner, Prompt {
  explicit Home(std::string device = "SESSION") : other(std::move(device), notes) {}

  const std::string& user_id() const override { return user; }
  const std::string& device_id() const override { return id; }
  const std::string& key() const override { return own; }
  // An hour past the stamp that Session::Ask puts on its request, which must be accepted all the
  // same.
  Time Now() const override { return Time(kNow + 3600); }  // its clock is wrong
  Result<OwnerKeys> Keys(const Context&) override {
    return OwnerKeys{{{"KESP", "whatever the homeserver says"}, {other.device, other.key}, {"TABLET", "x"}}, master};
  }
  Result<> Send(const Context&, const std::string& type, const std::map<std::string, json::Value>& contents) override {
    for (const auto& [device, content] : contents) {
      const std::string_view word = std::string_view(type).substr(kPrefix.size());
      if (device == other.device) other.Hear(word, content);
      if (device == "TABLET") tablet.emplace_back(word);
    }
    return {};
  }
  Result<> Believe(const Context&, const std::string& device, const std::string& of,
                   const std::string& its_master) override {
    believed.push_back(Format("{}: {}, {}", device, of, its_master));
    return {};
  }

  bool Accept(const std::string& device) override {
    asked.push_back(device);
    return accepts;
  }
  bool Matches(const Context&, const Emojis& emojis) override {
    EXPECT_EQ(emojis.signs.size(), 7u);
    EXPECT_EQ(emojis.names.size(), 7u);
    if (leave) leave();
    // The numbers stand in for the emoji, which Session does not work out: both are made from the
    // same bytes.
    return emojis.numbers == other.Numbers();
  }

  // Gives what went wrong; nothing when they are verified.
  std::string Run(bool request) {
    // The limit ends a test whose exchange has got stuck.
    const Result<> outcome = Verify(Context().Within(std::chrono::seconds(10)), *this, notes, *this, request);
    return outcome ? "" : outcome.error().text();
  }

  const std::string user = kUser;
  const std::string id = "KESP";
  const std::string own = "kesp's key";
  std::string master = "the master key";
  bool accepts = true;
  std::function<void()> leave = {};  // happens while the owner looks
  std::vector<std::string> asked;
  std::vector<std::string> believed;
  std::vector<std::string> tablet;  // what a third session heard
  // Has to stand before `other`, whose constructor takes it: members are made in the order of
  // their declaration.
  Queue<Note> notes{100};
  Session other;
};

TEST(Verification, EitherSideCanAskAndStart) {
  const struct {
    const char* device;  // the one with the smaller id starts when both do
    bool request;
    // Makes two starts cross when kesp asks: the session queues "ready" and "start" together,
    // before kesp has read the first.
    bool starts;
  } cases[] = {
      {"SESSION", false, false},
      {"SESSION", true, false},
      {"SESSION", true, true},
      {"ANOTHER", true, true},
  };
  for (const auto& [device, request, starts] : cases) {
    SCOPED_TRACE(Format("{} {} {}", device, request, starts));
    Home home(device);
    // The same key as Home::Keys gives, so it is to be believed along with the device. Where a
    // test leaves this out, the session vouches for no master key.
    home.other.master = home.master;
    home.other.starts = starts;
    if (!request) home.other.Ask();
    EXPECT_EQ(home.Run(request), "");
    EXPECT_THAT(home.believed, ElementsAre(Format("{}: the session's key, the master key", device)));
    // A request goes to the other devices too, so the tablet has to hear that it is over once the
    // session has answered. When the session asks, the tablet is not involved.
    EXPECT_EQ(home.tablet, request ? (std::vector<std::string>{"request", "cancel"}) : std::vector<std::string>());
    EXPECT_TRUE(home.other.told.empty());
  }
}

// Whoever stands between the two, or is none of them, must not become a session of the owner.
TEST(Verification, BelievesNobodyElse) {
  const auto other_key = [](Said& said) {
    // The session goes on reckoning with its own key. When it had to promise one, the commitment
    // no longer fits; when it had not, the numbers differ.
    if (said.word == "key") said.content.Set("key", olm::Sas().Key());
  };
  const struct {
    const char* what;
    bool request;
    std::function<void(Said&)> twist;
    const char* error;
    const char* told;  // the other session
  } cases[] = {
      {"a key chosen after ours", true, other_key, "e2ee: the other device sent another key than it had promised",
       "m.mismatched_commitment"},
      {"a key from between", false, other_key, "e2ee: the emoji did not match", "m.mismatched_sas"},
      {"no key", false,
       [](Said& said) {
         if (said.word == "key") said.content.Remove("key");
       },
       "e2ee: the other device sent no key", "m.invalid_message"},
      {"the MAC of another device key", false,
       [](Said& said) {
         // The MAC over the list of ids still holds here; the one over the key does not.
         if (said.word == "mac") said.content.Set("mac", json::Object{{"ed25519:SESSION", "x"}});
       },
       "e2ee: the other device has other keys than the homeserver says", "m.key_mismatch"},
      {"a key added on the way", false,
       [](Said& said) {
         if (said.word != "mac") return;
         // The other way round: the MAC of the session's key holds, but the list was vouched for
         // with one id and now there are two.
         json::Object macs = *said.content["mac"].Object();
         macs.Set("ed25519:X", "x");
         said.content.Set("mac", macs);
       },
       "e2ee: the other device has other keys than the homeserver says", "m.key_mismatch"},
      {"the end of another verification", false,
       [](Said& said) {
         // The "done" belongs to another transaction and must be passed over while kesp waits for
         // the MACs. kesp's own "mac" then makes the session say "done", which leaves as a
         // cancellation.
         if (said.word == "mac") {
           said = {"done", {{"transaction_id", "another"}}};
         } else if (said.word == "done") {
           said.word = "cancel";
           said.content.Set("reason", "bored");
           said.content.Set("code", "m.user");
         }
       },
       "e2ee: verification cancelled: bored (m.user)", nullptr},
      {"only QR codes", true,
       [](Said& said) {
         if (said.word == "ready") said.content.Set("methods", json::Array{"m.qr_code.show.v1"});
       },
       "e2ee: the other device does not support emoji verification", "m.unknown_method"},
  };
  for (const auto& [what, request, twist, error, told] : cases) {
    SCOPED_TRACE(what);
    Home home;
    home.other.twist = twist;
    // After the twist is set, because Ask speaks at once.
    if (!request) home.other.Ask();
    EXPECT_EQ(home.Run(request), error);
    EXPECT_TRUE(home.believed.empty());
    // A session that has cancelled by itself is not told again.
    EXPECT_EQ(home.other.told, told ? std::vector<std::string>{told} : std::vector<std::string>());
  }
}

// Homeservers choose the ids of devices: one that is called like the master key is no master key.
TEST(Verification, ADeviceIsNeverTakenForTheMasterKey) {
  // Its device key is now called "ed25519:the master key", just as a MAC of the master key would
  // be. The session vouches for no master key, so the last part of what is believed must stay
  // empty.
  Home home("the master key");
  home.other.Ask();
  EXPECT_EQ(home.Run(false), "");
  EXPECT_THAT(home.believed, ElementsAre("the master key: the session's key, "));
}

TEST(Verification, WaitsForARequestThatIsMeant) {
  Home home;
  const auto ask = [&home](std::string_view device, std::string_view transaction) {
    home.notes.TryPush(
        {"m.key.verification.request",
         json::Object{{"from_device", device}, {"transaction_id", transaction}, {"methods", json::Array{"m.sas.v1"}}}});
  };
  // kesp's own request can come back to it and must not be put before the owner.
  ask("KESP", "its own");
  // The owner accepts this one, but nothing follows, so the next session's request has to take its
  // place.
  ask("TABLET", "given up");
  home.other.Ask();
  home.other.Ask();  // comes twice
  EXPECT_EQ(home.Run(false), "");
  EXPECT_THAT(home.asked, ElementsAre("TABLET", "SESSION"));

  Home strict;
  strict.accepts = false;
  strict.other.Ask();
  // No time is left, yet the request that already waits is still put before the owner and refused.
  // Only then does the lack of time end the call.
  const Result<> late = Verify(Context().Within({}), strict, strict.notes, strict, false);
  EXPECT_EQ(late.error().text(), "e2ee: the other session has not answered in time");
  EXPECT_THAT(strict.other.told, ElementsAre("m.user"));
}

// The other side would wait for ten minutes.
TEST(Verification, WhoGoesAwaySaysSo) {
  Home home;
  Cancellation call{Context()};
  // The owner leaves while the numbers agree and the session's MACs are already there. Even so
  // nothing may be believed, and the cancellation must go out although the context has ended.
  home.leave = [&call] { call.Cancel(); };
  home.other.Ask();
  EXPECT_TRUE(Verify(call.context(), home, home.notes, home, false).error().Is<Cancelled>());
  EXPECT_THAT(home.other.told, ElementsAre("m.user"));
  EXPECT_TRUE(home.believed.empty());
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
