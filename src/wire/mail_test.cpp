/*
 * Runs the mail service against a small mail file in testdata, through the same Build call that
 * assembles the whole application. One group of tests reads, searches, asks, briefs and composes
 * on a fixed clock, so that dates in the answers stay the same. The other group writes a mail file
 * of its own into a temporary folder to see how Build and the data folder treat it. Each test
 * builds its own application and shares only the clock and FileWith.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "mail/ask.h"
#include "mail/briefing.h"
#include "mail/compose.h"
#include "mail/senders.h"
#include "wire/application.h"

namespace kesp::wire {
namespace {

using testing::HasSubstr;

// A clock that stands still: each call gives the same instant, 09:00 UTC on the last day of the
// year. "15. Januar 2027" therefore lies two weeks ahead, whenever the tests run.
const Now kNewYearsEve = [] { return *ParseRfc3339("2026-12-31T10:00:00+01:00"); };

TEST(Mail, ComesFromAFileToTryItOut) {
  // The capture has to stand before Build, since the line looked for is logged while the
  // application is put together.
  log::Capture log;
  const auto app = Build({.mail_path = "testdata/mail.json", .now = kNewYearsEve}).value();
  const std::vector<log::Record> records = log.Take();
  const log::Record line = {.level = log::Level::kInfo,
                            .message = "mail",
                            .fields = {{"provider", "memory"},
                                       {"accounts", 2},
                                       {"deliver", "send"},
                                       {"mark_read", "when_spoken"},
                                       {"model", true},
                                       {"test", false}}};
  // Contains compares whole records, so a changed, added or missing field fails here, while other
  // log lines may come and go.
  EXPECT_THAT(records, testing::Contains(line));

  const mail::Service& service = *app->mail;
  EXPECT_EQ(service.List({}, "privat", "new", {})->personal.front().from.name, "Helga Sommer");
  EXPECT_EQ(mail::FindSenders({}, service, "privat", "Anna")->size(), 2u);
  EXPECT_EQ(mail::FindSenders({}, service, "privat", "Morgenrot")->size(), 1u) << "two people of one firm";
  EXPECT_EQ(mail::FindRecipients({}, service, "privat", "helga", "Mama")->addresses.front().email,
            "helga.sommer@rosenweg.example");
}

// Its model says what stands in the mails: everything passes the checks.
TEST(Mail, AnswersFromTheFileToTryItOut) {
  const auto app = Build({.mail_path = "testdata/mail.json", .now = kNewYearsEve}).value();
  const mail::Service& service = *app->mail;
  const struct {
    std::string_view question;
    mail::Plan plan;
    std::string_view answer;
  } cases[] = {
      {"Wann ist die Nachzahlung für den Strom fällig?",
       {.terms = {"Jahresrechnung"}, .fact = "date", .attachment = true},
       "15. Januar 2027"},
      {"Wann kommt Mamas Zug an?", {.terms = {"Zug"}, .fact = "date"}, "16:42 Uhr"},
      {"In welchem Raum ist der Elternabend?", {.terms = {"Elternabend"}}, "Raum 2.14"},
      {"Was kosten die Einladungskarten?", {.terms = {"Einladungskarten"}, .fact = "amount"}, "164,50 Euro"},
      {"When does Tom arrive?", {.sender_names = {"Tom"}, .terms = {"flight"}, .fact = "date"}, "6:40 pm"},
      {"Wie lange hat die Waschmaschine Garantie?", {.terms = {"Waschmaschine"}, .fact = "date"}, "12. September 2031"},
  };
  // The plan is handed in ready made, so a failure points at the search or the answer and not at
  // the reading of the question. HasSubstr leaves the wording around the fact free.
  for (const auto& [question, plan, text] : cases) {
    mail::Answer answer;
    ASSERT_TRUE(mail::Ask({}, service, {.account = "privat", .text = std::string(question), .plan = plan}, answer));
    EXPECT_THAT(answer.text, HasSubstr(text)) << question << " " << testing::PrintToString(answer.rules);
  }
  // The same question is asked twice and only "deep" changes. The first round has to offer the
  // deeper search, the second has to find the number.
  mail::Question frame = {
      .account = "privat", .text = "Welche Rahmennummer hat mein Fahrrad?", .plan = {.terms = {"Rahmennummer"}}};
  mail::Answer near;
  ASSERT_TRUE(mail::Ask({}, service, frame, near));
  EXPECT_TRUE(near.offer_deep);
  frame.deep = true;
  mail::Answer deep;
  ASSERT_TRUE(mail::Ask({}, service, frame, deep));
  EXPECT_THAT(deep.text, HasSubstr("88214"));

  const mail::Briefing briefing = mail::Brief({}, service, "privat", "de").value();
  EXPECT_TRUE(briefing.by_model);
  EXPECT_THAT(briefing.rules, testing::ElementsAre("V51"));
  EXPECT_EQ(briefing.important.front().message.id, "silvester");

  const mail::Composed mail = mail::Compose({}, service,
                                            {.account = "privat",
                                             .to = {{"Anna Berg", "anna.berg@lindenhof.example"}},
                                             .said = "dass ich eine halbe Stunde später komme",
                                             .language = "de"})
                                  .value();
  EXPECT_TRUE(mail.by_model) << testing::PrintToString(mail.rules);
}

// A mail file with one account at Gmail, and these members in its section "google".
std::string FileWith(const TempFolder& folder, std::string_view google) {
  EXPECT_TRUE(file::Replace(folder.Path("token"), "secret"));
  std::string path = folder.Path("mail.json");
  // Doubled braces come out as single ones. The second argument lands right behind the token
  // file's closing quote, so it must be empty or begin with a comma.
  EXPECT_TRUE(file::Replace(path, Format(R"({{"accounts": [{{"id": "a", "google": {{"token_file": "{}"{}}}}}]}})",
                                         folder.Path("token"), google)));
  return path;
}

TEST(Mail, GivesItsTokenToNoStranger) {
  const TempFolder folder;
  // What stands before the "@" is user information, so the host of this URL is mail.example and
  // not localhost.
  const std::string path = FileWith(folder, R"(, "base_url": "http://localhost@mail.example")");
  EXPECT_THAT(Build({.mail_path = path}).error().text(),
              HasSubstr("mail.json: account a: google: base_url must be an https URL"));
}

TEST(Mail, RemembersInTheDataFolderWhatWasHeard) {
  const TempFolder folder;
  // The test only names the data folder and puts nothing into it; the state file has to come from
  // Heard.
  const Options options = {.mail_path = FileWith(folder, ""), .data_dir = folder.Path("data")};
  const auto app = Build(options).value();
  ASSERT_TRUE(app->mail->Heard({}, "a", {"1"}));
  EXPECT_TRUE(std::filesystem::exists(folder.Path("data/mail-state.json")));
}

}  // namespace
}  // namespace kesp::wire
