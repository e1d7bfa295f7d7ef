/*
 * Runs Calls against a small directory, a made-up contact service and made-up dialers, so no phone
 * rings. The fixture covers the search, with the answers written out as short texts by Told. The
 * other tests use Slow, which counts its calls, to show what reaches the dialer and how often, and
 * a dry run to show what gets into the log.
 */
#include "calls/calls.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>

#include "base/log.h"
#include "base/tasks.h"
#include "base/text.h"
#include "calls/directory.h"

namespace kesp::calls {
namespace {

using namespace std::chrono_literals;

// Contacts of a service, which gives the numbers only when it is asked for one of them.
class Service final : public ContactSource {
 public:
  std::string Name() const override { return "service"; }

  Result<std::vector<Contact>> Search(const Context&, const Query& query) override {
    if (fails) return Error("no answer");
    std::vector<Contact> hits;
    // The ids contain a colon, so their Refs show that only the first one separates the source.
    for (const char* const id : {"a:1", "a:2"}) {
      if (query.name == "Ada" || query.name == id) hits.push_back({.source = Name(), .id = id, .name = "Ada"});
    }
    // A single hit without numbers, which makes Find ask again through Get.
    if (query.name == "Jonas") hits = {{.source = Name(), .id = "jonas", .name = "Jonas", .org = "Kiosk"}};
    return hits;
  }

  Result<Contact> Get(const Context&, std::string_view id) override {
    // Name and company are left out on purpose: after a search they must come from the hit, and by
    // Ref the label stays empty, hence ": iPhone 0171555" below.
    return Contact{.source = Name(), .id = std::string(id), .numbers = {{"iPhone", "0171 555"}}};
  }

  bool fails = false;
};

// "Anna Berg: work +4930123", or what else came of it.
std::string Told(const Result<Callee>& callee) {
  // Has an operator for each alternative of Callee; std::visit does not compile when one is
  // missing.
  struct Teller {
    std::string operator()(const Found& found) {
      const auto& [contact, number] = found;
      return Format("{}: {} {}{}", contact.Label(), number.label, number.number, contact.doubtful ? "?" : "");
    }
    std::string operator()(const WhichContact& which) {
      std::string told = "who?";
      for (const Contact& contact : which.contacts) told += " " + contact.Ref();
      return told;
    }
    std::string operator()(const WhichNumber& which) {
      std::string told = which.contact.name + (which.missing ? " has only" : " at");
      for (const Number& number : which.numbers) told += Format(" {} {}", number.label, number.number);
      return told;
    }
    std::string operator()(const NoNumber& none) { return none.contact.name + " has no number"; }
    std::string operator()(Nobody) { return "nobody"; }
  };
  return callee ? std::visit(Teller(), *callee) : "error: " + callee.error().text();
}

// Each entry serves a case below. Helga has one number in two spellings, a fax that cannot be
// dialled and a single preferred number; the bank has no number but somebody who works there; the
// two Peters have none at all.
constexpr std::string_view kPeople = R"({"version": "1", "entities": [
  {"id": "helga", "kind": "person", "name": "Helga Winter", "relations": ["Mama"], "phones": [
      {"label": "Festnetz", "number": "030 – 23125 1", "preferred": true}, {"label": "Handy", "number": "0171 3"},
      {"label": "mobile", "number": "0171/3"}, {"label": "Fax", "number": "keine"}, {"label": "mobile", "number": "0171 333"}]},
  {"id": "office", "kind": "company", "name": "Druckerei Nord", "phones": [{"label": "office", "number": "040 111"}]},
  {"id": "sio", "kind": "person", "name": "Siobhan Keller", "company": "office",
   "phones": [{"label": "mobile", "number": "0171 999"}]},
  {"id": "tim", "kind": "person", "name": "Tim Kurz", "company": "office", "phones": [{"label": "", "number": "0171 998"}]},
  {"id": "bank", "kind": "company", "name": "Bank"},
  {"id": "eva", "kind": "person", "name": "Eva Klein", "company": "bank",
   "phones": [{"label": "work", "number": "+49 (0)69 1"}, {"label": "Arbeit", "number": "+49 69 22"}]},
  {"id": "jonas", "kind": "person", "name": "Jonas Wieland"},
  {"id": "p1", "kind": "person", "name": "Peter Alt"}, {"id": "p2", "kind": "person", "name": "Peter Neu"}]})";

class CallsTest : public testing::Test {
 protected:
  const people::Directory people_ = people::Directory::Read(kPeople).value();
  // The same object that calls_ asks, kept here so that a test can make it fail halfway.
  const std::shared_ptr<Service> service_ = std::make_shared<Service>();
  // Comes after the two members that its initializer uses. The directory is asked before the
  // service.
  Calls calls_{{.sources = {std::make_shared<Directory>(people_), service_}, .dialer = MakeDryRun()}};
};

TEST_F(CallsTest, KnowWhoIsMeantAndWhere) {
  // "Mama" gives the landline, the only preferred number of three. "auf dem Handy" leaves two
  // mobile numbers, neither preferred, so the user is asked. For "im Büro" nothing fits and all
  // three are offered.
  const struct {
    std::string_view who, phone, told;
  } cases[] = {
      {"Mama", "", "Helga Winter: home 030231251"},
      {"Frau Winter", "auf dem Handy", "Helga Winter at mobile 01713 mobile 0171333"},
      {"Mama", "im Büro", "Helga Winter has only home 030231251 mobile 01713 mobile 0171333"},
      {"directory:helga", "01713", "Helga Winter: mobile 01713"},  // was chosen
      {"directory:helga", "01714", "error: chosen number no longer exists"},
      {"Helge Winter", "", "Helga Winter: home 030231251?"},
      {"Mamas", "Handy", "Helga Winter at mobile 01713 mobile 0171333"},
      {"die Druckerei Nord", "", "Druckerei Nord: work 040111"},  // and nobody who works there
      {"die Firma Druckerei Nord", "im Büro", "Druckerei Nord: work 040111"},
      {"die Bank", "", "Eva Klein at work +49691 work +496922"},  // which has no number itself
      {"Siobhan", "", "Siobhan Keller (Druckerei Nord): mobile 0171999"},
      {"Peter", "", "who? directory:p1 directory:p2"},
      {"Peter Alt", "", "Peter Alt has no number"},
      {"Jonas", "", "Jonas (Kiosk): iPhone 0171555"},  // whom the directory knows without a number
      {"Ada", "", "who? service:a:1 service:a:2"},
      {"service:a:1", "", ": iPhone 0171555"},
      {"die Firma", "", "nobody"},
      {"Zacharias", "", "nobody"},
  };
  for (const auto& [who, phone, told] : cases) EXPECT_EQ(Told(calls_.Find({}, who, phone)), told) << who;

  // From here on the service only gives errors, which must show in the last case alone.
  service_->fails = true;
  // Settled by the directory, so the service is not even asked.
  EXPECT_EQ(Told(calls_.Find({}, "Mama", "")), "Helga Winter: home 030231251");
  // Here the service is asked and fails, but the contact without a number is still the better
  // answer.
  EXPECT_EQ(Told(calls_.Find({}, "Peter Alt", "")), "Peter Alt has no number");
  // Nobody knows the name and one source could not say, so the error is told, with the source's
  // name in front.
  EXPECT_EQ(Told(calls_.Find({}, "Zacharias", "")), "error: service: no answer");
}

// Fails at first, and then takes its time.
class Slow final : public Dialer {
 public:
  std::string Name() const override { return "slow"; }
  bool CanAnnounce() const override { return true; }
  Result<std::string> Dial(const Context& ctx, const Call&) override { return Ring(ctx); }
  Result<std::string> Announce(const Context& ctx, const Announcement& announcement) override {
    last = announcement;
    return Ring(ctx);
  }

  // Atomic, as two tasks may ring at once if the keys fail to hold them together.
  std::atomic<int> count = 0;
  Announcement last;

 private:
  Result<std::string> Ring(const Context& ctx) {
    // Each ring keeps its own number, which becomes its id, so an id tells which ring it came
    // from.
    const int call = ++count;
    (void)Sleep(ctx, 50ms);
    // The pause comes before this, so the failing call takes time as well.
    if (call == 1) return Error("busy");
    return std::to_string(call);
  }
};

TEST(Calls, AreMadeOnce) {
  const auto dialer = std::make_shared<Slow>();
  Calls calls({.sources = {}, .dialer = dialer});
  const Call call = {.key = "r1#0", .number = "030123"};
  // Uses up the one failure; the key must be free again afterwards.
  EXPECT_EQ(calls.Dial({}, call).error().text(), "busy");
  // Turned down before it reaches the dialer, so it does not count.
  EXPECT_EQ(calls.Dial({}, {.key = "r2#0", .number = "030 123"}).error().text(), "number format is not allowed");
  // Makes the same request from two tasks and joins their ids. The pause in Ring gives the second
  // time to arrive while the first is still under way. The ids are read only after Join, when both
  // tasks are done.
  const auto twice = [](const std::function<Result<std::string>()>& ring) {
    std::string ids[2];
    Tasks tasks;
    for (std::string& id : ids) tasks.Go("call", [&](const Context&) { id = ring().value(); });
    tasks.Join();
    return ids[0] + ids[1];
  };
  // Both get the id of the second ring, the first having been the busy one; two rings would have
  // given 2 and 3.
  EXPECT_EQ(twice([&] { return calls.Dial({}, call); }), "22");
  // The same key as the call, and yet a new ring: calls and announcements are remembered apart, or
  // this would be "22" again.
  EXPECT_EQ(twice([&] { return calls.Announce({}, {.key = "r1#0", .text = "Tee"}); }), "33");
  // One busy, one call, one announcement.
  EXPECT_EQ(dialer->count, 3);
  // Without a key even the same text is read out each time, which brings the count from 3 to 5.
  EXPECT_TRUE(calls.Announce({}, {.text = "Tee"}));
  EXPECT_TRUE(calls.Announce({}, {.text = "Tee"}));
  EXPECT_EQ(dialer->count, 5);
}

TEST(Calls, AnnounceWhatCanBeRead) {
  const auto dialer = std::make_shared<Slow>();
  // Skips the failure of the first ring, as the next one is number 2.
  dialer->count = 1;
  Calls calls({.sources = {}, .dialer = dialer});
  std::string text = " Der  Tee\r\nist fertig ";
  // Two bytes each in UTF-8, so a limit counted in bytes would leave fewer than 300 characters.
  // The cleaned beginning has 19 characters, and 281 of these fill the rest.
  for (int i = 0; i < 400; ++i) text += "ü";
  ASSERT_TRUE(calls.Announce({}, {.text = text, .language = "de,CALLERID(num)=110"}));
  EXPECT_EQ(text::CountCharacters(dialer->last.text), 300U);
  EXPECT_TRUE(dialer->last.text.starts_with("Der Tee ist fertig üü"));
  // Cut at the comma, so the second setting behind it is gone.
  EXPECT_EQ(dialer->last.language, "de");
  // White space alone is empty once it is cleaned.
  EXPECT_EQ(calls.Announce({}, {.text = " \n"}).error().text(), "empty announcement");
}

TEST(Calls, DryRunsHideNumbers) {
  // Stands before the call, to catch what that logs.
  log::Capture log;
  Calls calls({.sources = {}, .dialer = MakeDryRun()});
  EXPECT_EQ(calls.Dial({}, {.key = "r1#0", .number = "030123", .contact = "Mama"}).value(), "dry-run-1");
  // Compared as a list, so the order counts too. The number appears only by its last three digits.
  const std::vector<log::Field> fields = {{"contact", "Mama"}, {"number", "…123"}, {"key", "r1#0"}};
  EXPECT_EQ(log.Take().at(0).fields, fields);
}

}  // namespace
}  // namespace kesp::calls
