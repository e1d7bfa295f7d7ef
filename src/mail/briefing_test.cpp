/*
 * Runs Brief over one fixed mailbox and compares how the mails are divided: first by the code
 * alone, then with a scripted model, then with replies that must be refused. Told puts a whole
 * briefing into one line, so that order, lists and rules are checked together. Verdict writes one
 * entry of the model's reply.
 */
#include "mail/briefing.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "mail/mail_with_model_for_tests.h"

namespace kesp::mail {
namespace {

// With Anna as a contact the scores are: "anna" 5 (direct, contact, unread), "copy" 3 (contact,
// unread), "news" 3 (keyword, unread), "answer" 3 (thread), "bill" and "remind" 2 each (keyword).
// The sender of "answer" is not the one the user wrote to, so only the thread ties it to the user.
constexpr char kMails[] = R"(
  {"id": "anna", "subject": "Kino", "date": "2026-12-31T08:00:00Z", "labels": ["INBOX", "UNREAD"],
   "from": {"email": "anna@berg.example"}, "to": [{"email": "MAX@home.example"}], "text": "Kommst du mit ins Kino?"},
  {"id": "copy", "subject": "Fotos", "date": "2026-12-31T07:00:00Z", "labels": ["INBOX", "UNREAD"],
   "from": {"email": "anna@berg.example"}, "text": "Hier sind 3 Fotos."},
  {"id": "news", "subject": "Rechnung sparen", "date": "2026-12-31T09:00:00Z", "labels": ["INBOX", "UNREAD"],
   "kind": "newsletter", "from": {"email": "x@news.example"}, "text": "Jetzt sparen!"},
  {"id": "bill", "subject": "Ihre Rechnung", "date": "2026-12-30T09:00:00Z", "labels": ["INBOX"],
   "kind": "notification", "from": {"email": "x@strom.example"}, "text": "Zu zahlen sind 84,20 Euro. PIN: 4711"},
  {"id": "remind", "subject": "Reminder", "date": "2026-12-30T08:00:00Z", "labels": ["INBOX"],
   "kind": "notification", "from": {"email": "x@app.example"}, "text": "Open the app."},
  {"id": "answer", "thread_id": "t", "subject": "Re: Boot", "date": "2026-12-29T08:00:00Z", "labels": ["INBOX"],
   "from": {"email": "bo@boot.example"}, "text": "Das Boot ist weg."},
  {"id": "sent", "thread_id": "t", "subject": "Boot", "date": "2026-12-28T08:00:00Z", "labels": ["SENT"],
   "from": {"email": "max@home.example"}, "to": [{"email": "makler@boot.example"}], "text": "Ist das Boot noch da?"})";

std::vector<people::Entity> Anna() {
  return {{.id = "anna",
           .kind = people::kind::kPerson,
           .name = "Anna Berg",
           .channels = {{.kind = "email", .address = "Anna@berg.example"}}}};
}

// "important | other | automatic", and the rules.
std::string Told(const MailWithModel& mail) {
  const Briefing briefing = Brief({}, *mail.service, "a", "de").value();
  const auto ids = [](const std::vector<BriefItem>& items) {
    std::vector<std::string> found;
    for (const BriefItem& item : items) found.push_back(item.message.id);
    return text::Join(found, " ");
  };
  std::vector<std::string> automatic;
  for (const Message& message : briefing.automatic) automatic.push_back(message.id);
  return Format("{} | {} | {} | {}", ids(briefing.important), ids(briefing.other), text::Join(automatic, " "),
                text::Join(briefing.rules, ", "));
}

std::string Verdict(std::string_view id, std::string_view gist = "", bool important = false) {
  // Doubled braces stand for single ones in the output. The gist goes in unescaped, so it must not
  // contain quotation marks.
  return Format(R"({{"id": "{}", "gist": "{}", "important": {}}})", id, gist, important);
}

TEST(BriefingTest, PutsFirstWhatMatters) {
  const MailWithModel mail(kMails, R"(, "briefing": {"no_model": true})", Anna());
  // "answer" misses the threshold of 4 but belongs to a thread of the user's, and "bill" is a
  // notification with a strong keyword. "copy" has neither and stops at 3.
  EXPECT_EQ(Told(mail), "anna answer bill | copy | news remind | ");
  EXPECT_TRUE(mail.model->asked.empty());
  const Briefing briefing = Brief({}, *mail.service, "a", "de").value();
  EXPECT_EQ(text::Join(briefing.important[0].signals, " "), "direct contact unread");
  EXPECT_EQ(briefing.budget.queries, 2);
}

TEST(BriefingTest, LetsAModelJudgeWithinLimits) {
  MailWithModel mail(kMails, "", Anna());
  // Judges all six new mails, in an order unlike the code's. "anna" is turned down here and moves
  // to the other mails, though its score alone would have made it important.
  mail.model->said = {Format(R"({{"items": [{}, {}, {}, {}, {}, {}]}})", Verdict("copy", "Schickt 3 Fotos.", true),
                             Verdict("news", "Siehe www.news.example", true), Verdict("bill", "Will 8.420 Euro."),
                             Verdict("remind"), Verdict("answer", "Das Boot ist weg."), Verdict("anna"))};
  const Briefing briefing = Brief({}, *mail.service, "a", "de").value();
  EXPECT_TRUE(briefing.by_model);
  ASSERT_EQ(briefing.important.size(), 2u);
  EXPECT_EQ(briefing.important[0].gist, "Schickt 3 Fotos.");
  EXPECT_EQ(briefing.important[1].message.id, "answer");  // the user waits for it
  EXPECT_EQ(briefing.automatic.size(), 3u);               // a newsletter is never important
  // Only "bill" leaves a rule, since 8.420 is not the mail's 84,20. The link in the gist for
  // "news" is dropped silently.
  EXPECT_EQ(text::Join(briefing.rules, ", "), "V51:gist with a fact not in the mail, V51");
  EXPECT_THAT(mail.Task(), testing::Not(testing::HasSubstr("4711")));
}

TEST(BriefingTest, KeepsItsOwnOrderWhenTheModelFails) {
  // One verdict for six mails, the same mail twice, a mail that is not among the new ones, and a
  // reply that is no JSON. Each must give the same division as without a model.
  const std::pair<std::string, std::string> cases[] = {
      {Format(R"({{"items": [{}]}})", Verdict("copy")), "V51:mails missing"},
      {Format(R"({{"items": [{}, {}]}})", Verdict("copy"), Verdict("copy")), "V51:unknown or repeated id"},
      {Format(R"({{"items": [{}]}})", Verdict("sent")), "V51:unknown or repeated id"},
      {"Alles ruhig.", "V51:unreadable briefing"},
  };
  for (const auto& [said, rule] : cases) {
    const MailWithModel mail(kMails, "", Anna());
    mail.model->said = {said};
    EXPECT_EQ(Told(mail), "anna answer bill | copy | news remind | " + rule);
  }
  EXPECT_EQ(Told(MailWithModel(kMails, "", Anna())),
            "anna answer bill | copy | news remind | V51:model unavailable, code's order");
  // An empty inbox raises no question. Had the model been asked, the missing reply would have left
  // a rule.
  EXPECT_EQ(Told(MailWithModel("")), " |  |  | ");
}

}  // namespace
}  // namespace kesp::mail
