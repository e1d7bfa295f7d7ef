/*
 * Drives the service against a mailbox that lives in memory and records what it was asked. The
 * tests cover the lists, the user's identity and the delivery of mails. Calling Start again on the
 * same TestMail plays a restart of the program: the new service still knows what was heard and
 * delivered before. In the delivery tests, `on_send` replaces the mailbox's answer, and `sent`
 * counts the attempts.
 */
#include "mail/service.h"

#include <gmock/gmock.h>

#include <latch>

#include "base/text.h"
#include "mail/mailbox_for_tests.h"

namespace kesp::mail {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> IdsOf(const std::vector<Message>& messages) {
  std::vector<std::string> ids;
  for (const Message& message : messages) ids.push_back(message.id);
  return ids;
}

// An unread mail that came so long before now.
Message New(std::string id, Duration age, std::string kind = "") {
  return {.id = std::move(id),
          .from = {.name = "Anna Berg", .email = "anna@berg.example"},
          .date = TestTime() - age,
          .labels = {"INBOX"},
          .unread = true,
          .kind = std::move(kind)};
}

TEST(Mail, HearsOfALetterBehindManyNewsletters) {
  TestMail mail;
  // Three newsletters share each minute, for example 3, 4 and 5, so the end of a page can fall
  // between mails of the same time. None may be lost or listed twice there.
  for (int i = 0; i < 45; ++i) {
    mail.mailbox->messages.push_back(New(Format("news {}", i), std::chrono::minutes(i / 3), "newsletter"));
  }
  mail.mailbox->messages.push_back(New("letter", std::chrono::hours(3)));
  // It is missing from the 44 automatic mails, but the estimate still counts it: 45 newsletters
  // and the letter make 46. The short page must not end the search before the letter.
  mail.mailbox->gone = "news 5";
  const Overview overview = mail.Start().List({}, "a", "new", {}).value();
  EXPECT_THAT(IdsOf(overview.personal), ElementsAre("letter"));
  EXPECT_EQ(overview.automatic.size(), 44u);
  EXPECT_EQ(overview.estimate, 46);

  for (int i = 0; i < 1000; ++i) mail.mailbox->messages.push_back(New(Format("more {}", i), Duration(i), "newsletter"));
  mail.mailbox->searches.clear();
  EXPECT_TRUE(mail.Start().List({}, "a", "new", {}));
  // The first search and kMostOlder further ones; after that List gives up, without an error.
  EXPECT_LE(mail.mailbox->searches.size(), 6u);
}

TEST(Mail, IsNewUntilItWasHeard) {
  TestMail mail(R"(, "mark_read": "when_spoken")");
  mail.mailbox->messages = {New("old", std::chrono::days(20)), New("heard", std::chrono::hours(1)),
                            New("new", std::chrono::hours(2)), New("own", std::chrono::hours(3))};
  mail.mailbox->messages.back().own = true;
  // Another service than the one below, so the state has to carry the mail over.
  ASSERT_TRUE(mail.Start().Heard({}, "a", {"heard"}));
  EXPECT_THAT(mail.mailbox->read, ElementsAre("heard"));

  const Service service = mail.Start();
  // The others fall away for three reasons: too old, heard already, and written by the user.
  EXPECT_THAT(IdsOf(service.List({}, "a", "new", {})->personal), ElementsAre("new"));
  // This mode asks neither for the age nor for what was heard.
  EXPECT_THAT(IdsOf(service.List({}, "a", "unread", {})->personal), ElementsAre("heard", "new", "old"));
}

TEST(Mail, FindsTheLatestOfSomebodyAlsoWhenItIsANewsletter) {
  TestMail mail;
  mail.mailbox->messages = {New("second", std::chrono::days(40), "newsletter"), New("first", std::chrono::days(60))};
  // Having been read must not matter when a sender is asked for.
  mail.mailbox->messages.front().unread = false;
  const Service service = mail.Start();
  // At 40 and 60 days both mails lie within the 90 for a named sender. The newsletter counts as
  // personal here because its sender was asked for.
  EXPECT_THAT(IdsOf(service.List({}, "a", "latest", {"anna@berg.example"})->personal), ElementsAre("second"));
  EXPECT_THAT(IdsOf(service.List({}, "a", "recent", {"anna@berg.example"})->personal), ElementsAre("second", "first"));
  // Without a sender, the much shorter limit for new mails applies, and both are too old.
  EXPECT_THAT(IdsOf(service.List({}, "a", "latest", {})->personal), IsEmpty());
  EXPECT_EQ(service.Get({}, "a", "t", "first").value()->id, "first");
  EXPECT_FALSE(service.Get({}, "a", "t", "third").value());
}

TEST(Mail, KnowsWhoTheUserIs) {
  const Sender sender = {.email = "me@box.example", .name = "Box", .signature_html = "<p>Alex<br>Rosenweg 4</p>"};
  // `account` is spliced into the JSON of account "a". A configured address is enough when the
  // mailbox says nothing, and gaps are filled from the mailbox when it does. "None " in any case
  // switches the mailbox's signature off. In the last row the JSON yields a backslash and an n,
  // which must become a line break.
  const struct {
    std::string_view account;
    std::optional<Sender> sender;
    Address from;
    std::string signature;
  } cases[] = {
      {R"("address": "a@b.example", "from_name": "A")", std::nullopt, {"A", "a@b.example"}, ""},
      {R"("address": "a@b.example")", std::nullopt, {"", "a@b.example"}, ""},
      {R"("address": "a@b.example")", sender, {"Box", "a@b.example"}, "Alex\nRosenweg 4"},
      {R"("from_name": "A", "signature": "None ")", sender, {"A", "me@box.example"}, ""},
      {R"("signature": "Alex\\nBerlin")", sender, {"Box", "me@box.example"}, "Alex\nBerlin"},
  };
  for (const auto& [account, known, from, signature] : cases) {
    // Doubled braces stand for single ones in Format. Account "b" is there to show that its
    // address is the user's own too, in whatever case.
    TestMail mail(Format(R"(, "accounts": [{{"id": "a", {}}}, {{"id": "b", "address": "Other@b.example"}}])", account));
    mail.mailbox->sender = known;
    const Service service = mail.Start();
    EXPECT_EQ(service.From({}, "a").value(), from) << account;
    EXPECT_EQ(service.Signature({}, "a"), signature) << account;
    EXPECT_TRUE(service.IsOwn({}, "a", text::Lower(from.email)));
    EXPECT_TRUE(service.IsOwn({}, "a", "other@b.example"));
    EXPECT_FALSE(service.IsOwn({}, "a", "anna@berg.example"));
    // From, Signature and IsOwn share one answer. Without a sender the count is not checked,
    // because failures are not remembered.
    if (known) EXPECT_LE(mail.mailbox->asked_for_sender, 1) << "once is enough";
  }
  EXPECT_FALSE(TestMail().Start().From({}, "a"));
}

class Delivery : public testing::Test {
 protected:
  // The capital in the address and the double space in the subject are deliberate: the copies
  // among the sent mails below lack them and must be recognised all the same.
  const Outgoing letter_ = {.account = "a",
                            .from = {.email = "me@box.example"},
                            .to = {{.email = "Anna@berg.example"}},
                            .subject = "Grüße  aus Köln",
                            .body = "Bis bald."};
  TestMail mail_;
  TestMailbox& mailbox_ = *mail_.mailbox;
};

TEST_F(Delivery, HappensOnceAKey) {
  EXPECT_EQ(mail_.Start().Deliver({}, "1", letter_, false)->id, "sent");
  // The key decides, not the flag: asking for a draft now returns the mail that has left. Below, a
  // draft is not sent under its old key either.
  const Sent again = mail_.Start().Deliver({}, "1", letter_, true).value();
  EXPECT_EQ(again.id, "sent");
  EXPECT_FALSE(again.draft);
  EXPECT_EQ(mailbox_.sent, 1);
  EXPECT_EQ(mailbox_.drafts, 0);

  EXPECT_TRUE(mail_.Start().Deliver({}, "2", letter_, true)->draft);
  EXPECT_TRUE(mail_.Start().Deliver({}, "2", letter_, false)->draft);
  EXPECT_EQ(mailbox_.sent, 1);
  EXPECT_EQ(mailbox_.drafts, 1);
}

TEST_F(Delivery, IsTriedAgainAfterARefusal) {
  const Service service = mail_.Start();
  mailbox_.on_send = [](const Context&) { return Failed("forbidden", "not today", true, 403); };
  EXPECT_EQ(service.Deliver({}, "1", letter_, false).error().text(), "mail: forbidden (HTTP 403): not today");
  // A refusal is a clear answer, so nobody has to look among the sent mails, and the same key may
  // be tried again.
  EXPECT_THAT(mailbox_.searches, IsEmpty());
  mailbox_.on_send = {};
  EXPECT_TRUE(service.Deliver({}, "1", letter_, false));
}

// The mailbox takes the mail, and its answer gets lost.
TEST_F(Delivery, IsFoundAmongTheSentMailsWhenNobodyConfirmsIt) {
  // Stores the mail and then reports a timeout. The three calls below use it just to store decoys
  // and ignore the error.
  const auto take = [&](std::string id, std::string subject, std::string text = "Bis  bald.\r\n") {
    mailbox_.messages.push_back({.id = std::move(id),
                                 .thread = "t",
                                 .to = {{.email = "anna@berg.example"}},
                                 .subject = std::move(subject),
                                 .date = TestTime(),
                                 .text = std::move(text),
                                 .own = true});
    return Failed("timeout", "the mailbox did not answer in time");
  };
  // Each decoy misses in one point: the subject, the text, or the time, which is an hour too
  // early.
  take("another", "Grüße aus Bonn");
  take("just before", "Grüße aus Köln", "Es regnet.");
  take("earlier", "Grüße aus Köln");
  mailbox_.messages.back().date = TestTime() - std::chrono::hours(1);
  mailbox_.on_send = [&](const Context&) { return take("taken", "Grüße aus Köln"); };
  const Sent sent = mail_.Start().Deliver({}, "1", letter_, false).value();
  EXPECT_EQ(sent.id, "taken");
  EXPECT_EQ(sent.thread, "t");
  // The outcome that was found is remembered like a confirmed one, so nothing is sent again.
  EXPECT_EQ(mail_.Start().Deliver({}, "1", letter_, false)->id, "taken");
  EXPECT_EQ(mailbox_.sent, 1);
}

// The program ends before the mailbox answers, or soon after it did not.
TEST_F(Delivery, IsFoundAfterARestart) {
  mailbox_.on_send = [](const Context&) { return Failed("unavailable", "the mailbox is not reachable"); };
  // The failure leaves open whether the mail has left, and that doubt must survive the next Start.
  EXPECT_FALSE(mail_.Start().Deliver({}, "1", letter_, false));
  mailbox_.messages = {{.id = "late",
                        .to = letter_.to,
                        .subject = letter_.subject,
                        .date = TestTime(),
                        .text = letter_.body,
                        .own = true}};
  // The second attempt finds the mail instead of sending it, so the count stays at one.
  EXPECT_EQ(mail_.Start().Deliver({}, "1", letter_, false)->id, "late");
  EXPECT_EQ(mailbox_.sent, 1);
}

TEST_F(Delivery, GoesOnWithoutItsRequest) {
  const Service service = mail_.Start();
  std::latch begun(1);
  std::latch may_end(1);
  // `begun` lets the user hang up only once the mailbox has the mail, and `may_end` holds the
  // answer back until then. The check of `ctx` would fail here if the cancellation reached the
  // delivery.
  mailbox_.on_send = [&](const Context& ctx) -> Result<Sent> {
    begun.count_down();
    may_end.wait();
    TRY(ctx.Alive());
    return Sent{.id = "late"};
  };
  Cancellation request{Context()};
  mail_.tasks.Go("the user hangs up", [&](const Context&) {
    begun.wait();
    request.Cancel();
  });
  EXPECT_TRUE(service.Deliver(request.context(), "1", letter_, false).error().Is<Cancelled>());
  mail_.tasks.Go("the mailbox answers", [&](const Context&) { may_end.count_down(); });
  // A second request with the same key gets the outcome of the first delivery.
  EXPECT_EQ(service.Deliver({}, "1", letter_, false)->id, "late");
  EXPECT_EQ(mailbox_.sent, 1);
  mail_.tasks.Join();  // they use the latches
}

}  // namespace
}  // namespace kesp::mail
