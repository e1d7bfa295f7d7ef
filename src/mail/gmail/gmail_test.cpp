/*
 * Runs the Gmail client against TestGmail, a service on the loopback, and checks ReadMessage on
 * JSON built by hand. The fixture holds one service, which a test fills through Add, newest
 * message last, before a client from Open asks for it. Failures are planted with Fail ahead of the
 * call that should meet them. What reached the service is then read back through Count and Taken,
 * since several tests care how often it was asked and not only what came back.
 */
#include "mail/gmail/gmail.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "mail/gmail/message.h"
#include "mail/gmail_for_tests.h"
#include "mail/outbox.h"

namespace kesp::mail {
namespace {

using testing::IsEmpty;

constexpr auto Part = TestGmail::Part;

// A container has children but no data of its own, so ReadParts finds text only by going down into
// it.
json::Object Parts(std::string_view type, json::Array parts) {
  return {{"mimeType", type}, {"parts", std::move(parts)}};
}

// The file name alone makes a part an attachment for ReadParts, whatever its type. The new body
// takes the place of the text, so that only an id to fetch is left.
json::Object File(std::string_view name, json::Object part) {
  part.Set("filename", name);
  part.Set("body", json::Object{{"attachmentId", Format("id of {}", name)}, {"size", 1234}});
  return part;
}

TEST(GmailMessage, SaysWhatItsWriterWrote) {
  const json::Object plain = Part("text/plain; charset=UTF-8", "Hallo Jürgen");
  const json::Object html = Part("text/html; charset=UTF-8", "<p>Hallo <b>Jürgen</b></p>");
  const json::Object footer = Part("text/plain", "Diese Liste verlassen: …");
  // ReadParts turns back at "message/" types before it looks at the children, so this text must
  // not show up in a result.
  const json::Object attached = Parts("message/rfc822", {Part("text/plain", "Somebody else's words")});
  // Payloads with the text expected of them. Plain beats HTML only within multipart/alternative,
  // and only if it isn't blank; in multipart/mixed the first text stays, so the footer is ignored.
  // Bytes that are no UTF-8 are read as Windows-1252: \xFC is "ü" and \x80 is "€".
  const std::pair<json::Object, std::string> cases[] = {
      {plain, "Hallo Jürgen"},
      {html, "Hallo Jürgen"},
      {Parts("multipart/alternative", {html, plain}), "Hallo Jürgen"},
      {Parts("multipart/alternative", {Part("text/plain", " \r\n"), Parts("multipart/related", {html})}),
       "Hallo Jürgen"},
      {Parts("multipart/mixed", {html, footer}), "Hallo Jürgen"},
      {Parts("multipart/mixed", {attached, html}), "Hallo Jürgen"},
      {Parts("multipart/mixed", {File("notes.txt", footer), plain}), "Hallo Jürgen"},
      {Part("text/plain; charset=iso-8859-1", "Hallo Jürgen"), "Hallo Jürgen"},  // which Gmail had made UTF-8
      {Part("text/plain", "Hallo J\xFCrgen"), "Hallo Jürgen"},
      {Part("text/plain", "5 \x80, Jürgen"), "5 €, Jürgen"},
      {Parts("multipart/mixed", {attached}), "I'm here"},
      {{}, "I'm here"},
  };
  for (const auto& [payload, text] : cases) {
    // The snippet is what ReadMessage falls back to when the payload has no text, which is why the
    // last two cases expect it with its reference decoded.
    const json::Object message = {{"snippet", "I&#39;m here"}, {"payload", payload}};
    // The payload is printed on failure because the cases have no names.
    EXPECT_EQ(text::Trim(ReadMessage(message, {}, {}).text), text) << json::Write(json::Value(payload));
  }
}

class GmailTest : public testing::Test {
 protected:
  // A message with what `members` say in place of the usual.
  static json::Object Mail(std::string_view id, std::string_view labels = "INBOX UNREAD", json::Object payload = {}) {
    // One label for each word: "INBOX UNREAD" gives two, and "" gives an empty list.
    json::Array marks;
    for (const std::string_view label : text::Words(labels)) marks.push_back(label);
    if (payload.empty()) payload = Part("text/plain", "Hallo");
    // The thread is "t" for every mail made here, so asking for that thread covers the whole
    // mailbox of a test.
    return {{"id", id}, {"threadId", "t"}, {"labelIds", marks}, {"payload", payload}};
  }

  // A blank follows each id, the last one too, so expected strings end in a blank. The order of
  // the messages is part of the comparison.
  static std::string IdsOf(const std::vector<Message>& messages) {
    std::string ids;
    for (const Message& message : messages) ids += message.id + " ";
    return ids;
  }

  // Each call makes a new client without a kept connection, while the service and its mails stay
  // the same.
  Gmail Open(Duration limit = {}) {
    return Gmail({.accounts = {{"privat", service_.account()}}, .zone = berlin_, .limit = limit});
  }

  const Zone berlin_ = Zone::Load("Europe/Berlin").value();
  const Outgoing mail_ = {.account = "privat",
                          .from = {.email = "alex@post.example"},
                          .to = {{.name = "Berg, Jürgen", .email = "j@berg.example"}, {.email = "b@c.de"}},
                          .subject = "Grüße: bis morgen",
                          .body = "Bis morgen!"};
  TestGmail service_;
};

TEST_F(GmailTest, GivesAllThatIsKnownOfAMail) {
  json::Object payload =
      Parts("multipart/mixed", {Part("text/plain", "Hallo"), File("Plan.pdf", {{"mimeType", "application/pdf"}})});
  json::Array headers;
  // The names differ in case from those ReadMessage looks up ("to" for "To", "CC" for "Cc"), so
  // this also holds the lookup to ignoring case. The blanks around the Message-Id have to be
  // trimmed.
  for (const auto& [name, value] :
       std::vector<std::pair<std::string, std::string>>{{"From", "=?utf-8?q?J=C3=BCrgen?= <J@Berg.example>"},
                                                        {"to", "Alex <alex@post.example>, b@c.de"},
                                                        {"CC", "d@e.fr"},
                                                        {"Reply-To", "chor@berg.example"},
                                                        {"Subject", "=?utf-8?q?F=C3=BCr?= Samstag"},
                                                        {"Message-Id", " <1@berg.example> "},
                                                        {"References", "<0@berg.example>"},
                                                        {"List-Id", "<chor.berg.example>"}}) {
    headers.push_back(json::Object{{"name", name}, {"value", value}});
  }
  payload.Set("headers", headers);
  json::Object mail = Mail("1", "INBOX SENT UNREAD", payload);
  // Milliseconds: 1798711200 seconds and 500 ms, which is 10:00:00.5 UTC and so 11:00:00.5 in
  // Berlin in winter.
  mail.Set("internalDate", "1798711200500");
  mail.Set("snippet", "Hallo &amp; …");
  service_.Add(mail);

  const Message read = Open().Thread({}, "privat", "t").value().at(0);
  EXPECT_EQ(
      json::Write(read),
      R"({"id":"1","thread_id":"t","account":"privat","message_id":"\u003c1@berg.example\u003e",)"
      R"("references":"\u003c0@berg.example\u003e","from":{"name":"Jürgen","email":"j@berg.example"},)"
      R"("reply_to":[{"email":"chor@berg.example"}],"to":[{"name":"Alex","email":"alex@post.example"},{"email":"b@c.de"}],)"
      R"("cc":[{"email":"d@e.fr"}],"subject":"Für Samstag","date":"2026-12-31T11:00:00.5+01:00",)"
      R"("snippet":"Hallo \u0026 …","text":"Hallo","labels":["INBOX","SENT","UNREAD"],"unread":true,)"
      R"("attachments":[{"name":"Plan.pdf","mime":"application/pdf","size":1234,"id":"id of Plan.pdf"}],)"
      R"("kind":"newsletter","own":true})");
  // The service sends back the last piece of the path as the content, so getting the id proves
  // that the right one was asked for.
  EXPECT_EQ(Open().Fetch({}, "privat", "1", read.attachments.at(0)).value(), "id of Plan.pdf");

  // Without an internalDate the Date header counts, moved from 10:00 UTC to 11:00 in Berlin.
  payload.Set("headers", json::Array{json::Object{{"name", "Date"}, {"value", "Thu, 31 Dec 2026 10:00:00 +0000"}}});
  EXPECT_EQ(Rfc3339(ReadMessage(Mail("2", "", payload), berlin_, {}).date), "2026-12-31T11:00:00+01:00");
}

TEST_F(GmailTest, FindsWhatIsThere) {
  // Counts down because Add puts each mail in front: the service then lists 1 first and 9 last.
  for (int i = 9; i >= 1; --i) service_.Add(Mail(std::to_string(i)));
  service_.Add(Mail("draft", "DRAFT"));
  Gmail gmail = Open();
  service_.service().Fail("/messages/3", http::Refusal(404));  // was deleted a moment ago
  // The service lists 1 to 5. Number 3 is refused with 404, which costs the search that one mail
  // and is counted in `gone`, but is no error.
  const Found found = gmail.Search({}, "privat", {.unread = true, .inbox = true}, 5).value();
  EXPECT_EQ(IdsOf(found.messages), "1 2 4 5 ");
  // The service names this number with every list that isn't empty; it has nothing to do with how
  // many mails there are.
  EXPECT_EQ(found.estimate, 201);
  EXPECT_EQ(found.gone, 1u);
  EXPECT_EQ(service_.service().Count("q=in:inbox is:unread -in:drafts"), 1);

  // A limit of 0 doesn't mean none. Number 3 is back, as a planted failure is used up by one
  // request.
  EXPECT_EQ(IdsOf(gmail.Search({}, "privat", {}, 0)->messages), "1 2 3 4 5 6 7 8 9 ");
  // Threads run from oldest to newest, the reverse of a search. The draft is in the same thread
  // but has to be left out.
  EXPECT_EQ(IdsOf(gmail.Thread({}, "privat", "t").value()), "9 8 7 6 5 4 3 2 1 ");
  // A bare word is looked up in the snippet, and these mails have none. Finding nothing is a
  // success with an empty list.
  EXPECT_THAT(gmail.Search({}, "privat", {.words = {"nirgends"}}, 5)->messages, IsEmpty());

  // Unlike the 404 above, a 403 for a single message fails the whole search, and the message in
  // its body ends up in the error.
  service_.service().Fail("/messages/3", http::Refusal(403, R"({"error":{"message":"no"}})"));
  EXPECT_EQ(gmail.Search({}, "privat", {}, 5).error().text(), "mail: forbidden (HTTP 403): no");
}

TEST_F(GmailTest, FetchesWhatSeveralSearchesFindOnce) {
  service_.Add(Mail("1", "INBOX"));
  service_.Add(Mail("2", "SENT"));
  service_.Add(Mail("3", "INBOX SENT"));
  // The first search finds 3 and 1, the second 3 and 2. Mail 3 keeps its first place and isn't
  // repeated.
  EXPECT_EQ(IdsOf(Open().SearchAll({}, "privat", {{.inbox = true}, {.sent = true}}, 5).value()), "3 1 2 ");
  // Three fetches for four hits. The slash at the end keeps the two list requests, which go to
  // "/messages?", out of the count.
  EXPECT_EQ(service_.service().Count("/messages/"), 3);
  // If one of the searches is refused there is no partial result.
  service_.service().Fail("in:sent", http::Refusal(403));
  EXPECT_FALSE(Open().SearchAll({}, "privat", {{.inbox = true}, {.sent = true}}, 5));
}

TEST_F(GmailTest, KnowsWhoWritesAndWhatWasRead) {
  service_.Add(Mail("1"));
  Gmail gmail = Open();
  const Sender sender = gmail.SenderOf({}, "privat").value();
  // The service marks another address as the default; the primary one is expected here.
  EXPECT_EQ(sender.name + " " + sender.email + " " + sender.signature_html,
            "Alex Sommer alex@post.example <b>Alex</b>");
  EXPECT_TRUE(gmail.MarkRead({}, "privat", {"1"}));
  // Read anew from the service, so the label must really be gone there.
  EXPECT_FALSE(gmail.Thread({}, "privat", "t")->at(0).unread);
  // Nothing from here on may reach the service: an empty list of ids succeeds at once, and an
  // unknown account or a missing attachment id is refused before a request is made.
  const long asked = service_.service().Count();
  EXPECT_TRUE(gmail.MarkRead({}, "privat", {}));

  const std::pair<Error, std::string> errors[] = {
      {gmail.SenderOf({}, "verein").error(), "mail: no_account: no such account"},
      {gmail.Fetch({}, "privat", "1", {}).error(), "mail: not_found: no attachment id"},
  };
  for (const auto& [error, text] : errors) EXPECT_EQ(error.text(), text);
  EXPECT_EQ(service_.service().Count(), asked);
}

TEST_F(GmailTest, SendsOnce) {
  Gmail gmail = Open();
  const std::string raw = Write(mail_, SystemNow());
  ASSERT_TRUE(gmail.Search({}, "privat", {}, 5));  // the connection is kept from now on
  service_.service().Fail("POST", http::kMute);
  // The service has taken the mail but its answer never comes, so Send reports a failure. It must
  // not try again by itself, even on a kept connection, or the mail would go out twice.
  EXPECT_FALSE(gmail.Send({}, "privat", raw, ""));
  EXPECT_EQ(service_.Taken().size(), 1u);

  service_.service().Fail("POST", http::kCut);  // only the answer is broken
  EXPECT_EQ(gmail.Send({}, "privat", raw, "t")->thread, "t");
  // Up from 1 to 2, so the broken answer led to no second POST.
  EXPECT_EQ(service_.Taken().size(), 2u);

  const Sent draft = gmail.Draft({}, "privat", raw, "t").value();
  EXPECT_EQ(draft.id + " " + draft.thread, "draft t");
  EXPECT_TRUE(draft.draft);
}

// Who hears that it failed dictates the mail again.
TEST_F(GmailTest, FindsAMailWhoseAnswerGotLost) {
  Outbox outbox(std::make_shared<Gmail>(Gmail::Options{.accounts = {{"privat", service_.account()}}}),
                std::make_shared<State>(), SystemNow);
  service_.service().Fail("POST", http::kMute);
  // The answer to the POST is lost, and with it the id. Only a later request can have brought
  // "taken-1", the id the service gives to the first mail it takes.
  EXPECT_EQ(outbox.Deliver({}, "a", mail_, false)->id, "taken-1");
  EXPECT_EQ(service_.Taken().size(), 1u);
}

}  // namespace
}  // namespace kesp::mail
