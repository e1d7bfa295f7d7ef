/*
 * Pins down two uses of a Query: the search text that GmailSearch makes of it, and the verdict of
 * Fits on a message. The first test compares whole strings, so order and quoting count too. The
 * second holds one message against queries that must fit and queries that must not, with limits of
 * time tried on both sides.
 */
#include "mail/query.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

namespace kesp::mail {
namespace {

Time At(std::string_view text) { return ParseRfc3339(text).value(); }

// Blank terms, a lone quotation mark, empty groups and a negative number of days vanish, so the
// second case ends as empty as the first. Several alternatives get brackets and OR; a single one
// stands bare.
TEST(Query, SpeaksAsGmailDoes) {
  const std::pair<Query, std::string> cases[] = {
      {{}, ""},
      {{.from = {" ", "\""}, .words = {""}, .any_of = {{}, {" "}}, .newer_than_days = -1}, ""},
      {{.from = {"anna"}}, "from:anna"},
      {{.subject = {"Re: Angebot"}, .words = {"der \"große\" Plan"}}, "subject:\"Re: Angebot\" \"der große Plan\""},
      {{.from = {"billing", "Stadtwerke Nord"},
        .to = {"team"},
        .subject = {"Rechnung"},
        .words = {"Mai 2024", "pdf"},
        .any_of = {{"Vertrag", "Angebot"}},
        .subject_any = {{"Termin", "Meeting"}, {"heute"}},
        .after = At("2024-05-01T00:00:00+02:00"),
        .before = At("2024-06-01T00:00:00+02:00"),
        .newer_than_days = 30,
        .label = "Kunden Projekte",
        .unread = true,
        .attachment = true,
        .filename = "rechnung.pdf",
        .inbox = true,
        .sent = true},
       "from:(billing OR \"Stadtwerke Nord\") to:team subject:Rechnung after:1714514400 before:1717192800 "
       "newer_than:30d label:Kunden-Projekte in:inbox in:sent is:unread has:attachment filename:rechnung.pdf "
       "\"Mai 2024\" pdf subject:(Termin OR Meeting) subject:heute (Vertrag OR Angebot)"},
  };
  for (const auto& [query, search] : cases) EXPECT_EQ(GmailSearch(query), search);
}

TEST(Query, FitsWhatItAsksFor) {
  const Message mail = {.from = {.name = "Maximilian Größer", .email = "max@bau-gross.example"},
                        .to = {{.email = "alex@post.example"}},
                        .cc = {{.name = "Chor", .email = "chor@post.example"}},
                        .subject = "Gebuehren 2024",
                        .date = At("2024-05-10T12:00:00+02:00"),
                        .text = "Die Rechnung kommt am Montag.",
                        .labels = {"INBOX", "Kunden Projekte"},
                        .unread = true,
                        .attachments = {{.name = "Plan.pdf", .mime = "application/pdf"}}};
  // "chor" stands only in cc, and "Gebühr" is found in "Gebuehren". `after` takes in its own
  // instant, while `before` must lie past the mail.
  const Query fitting[] = {
      {},
      {.from = {"ben", "Max"}, .to = {"chor"}, .subject = {"Gebühr"}, .words = {"rechnung", "plan.pdf"}},
      {.from = {"bau-gross.example"}, .any_of = {{}, {"Vertrag", "montag"}}, .subject_any = {{"2024"}}},
      {.after = mail.date, .before = mail.date + std::chrono::seconds(1), .newer_than_days = 1},
      {.label = "kunden projekte", .unread = true, .attachment = true, .filename = "pdf", .inbox = true},
  };
  for (const Query& query : fitting) {
    EXPECT_TRUE(Fits(query, mail, At("2024-05-11T12:00:00+02:00"))) << json::Write(query);
  }
  // A group with nothing but a blank term fits no mail, unlike the empty group above.
  const Query others[] = {
      {.from = {"alex"}},
      {.to = {"max"}},
      {.subject = {"2024", "Rechnung"}},
      {.words = {"Rechnung", "Dienstag"}},
      {.any_of = {{" "}}},
      {.subject_any = {{"Montag"}}},
      {.after = mail.date + std::chrono::seconds(1)},
      {.before = mail.date},
      {.newer_than_days = 1},
      {.label = "Kunden-Projekte"},
      {.filename = "docx"},
      {.sent = true},
  };
  // The clock stands one second later than above, so the mail is just over 24 hours old and a
  // limit of one day shuts it out.
  for (const Query& query : others) {
    EXPECT_FALSE(Fits(query, mail, At("2024-05-11T12:00:01+02:00"))) << json::Write(query);
  }
}

}  // namespace
}  // namespace kesp::mail
