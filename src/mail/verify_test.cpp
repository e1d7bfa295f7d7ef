/*
 * Feeds replies as the model would write them, in JSON, to the check and compares the outcome as
 * one line of text. All cases share the same three mails with their attachments and, but for the
 * last, the same question. Each expected line shows the answer with its citations, a question
 * back, or the rule that was broken.
 */
#include "mail/verify.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::mail {
namespace {

// Builds a mail of that day at nine in the morning, UTC. The year matters, as it counts as a fact
// of the mail.
Excerpt Mail(std::string id, std::string_view day, std::string subject, std::string text) {
  return {.message = {.id = std::move(id),
                      .subject = std::move(subject),
                      .date = ParseRfc3339(Format("{}T09:00:00Z", day)).value()},
          .text = std::move(text)};
}

// The contract mail has one attachment of each sort: "a1" is text with page markers, "a2" a scan
// that the model was given, and "a3" a scan without a file, which therefore counts as not shown.
const Shown kShown = {
    .mails = {Mail("m1", "2026-12-20", "Rechnung 4711", "Bitte überweisen Sie 150,00 € bis 15. Januar."),
              Mail("m2", "2026-12-21", "Party", "Ich melde mich noch. Ruf mich an: 030 1234567."),
              Mail("m3", "2025-03-02", "Vertrag", "Anbei der Vertrag.")},
    .documents =
        {{.message_id = "m3",
          .ref = "a1",
          .name = "Vertrag.pdf",
          .pages = 3,
          .read = 3,
          .text = "[Seite 1]\nMietvertrag\n[Seite 2]\nDie Miete beträgt 980 Euro.\n[Seite 3]\nKaution: 1.960 Euro"},
         {.message_id = "m3",
          .ref = "a2",
          .name = "Scan.pdf",
          .pages = 2,
          .read = 2,
          .scan = true,
          .file = models::File{.name = "Scan.pdf"}},
         {.message_id = "m3", .ref = "a3", .name = "Ungesehen.pdf", .scan = true}},
};

// What the answer says and where it stands, or the rule that it breaks.
std::string Told(std::string_view reply, const Question& question) {
  Answer answer;
  // A reply that cannot be parsed stops the test here, so broken JSON in a case is not mistaken
  // for a broken rule.
  const bool is_done = Verify(json::Read<Reply>(reply).value(), question, kShown, Zone(), answer);
  // The return value must agree with the answer: the search ends with something found or something
  // asked, and with nothing else.
  EXPECT_EQ(is_done, answer.found || !answer.clarify.empty()) << reply;
  // A leading "? " tells a question back from an answer. When a question back was held back there
  // is no rule either, and the result is empty.
  if (!answer.found) return answer.clarify.empty() ? text::Join(answer.rules, " ") : "? " + answer.clarify;
  std::string told = answer.text;
  for (const Citation& citation : answer.citations) {
    // A citation of the mail itself has no attachment name, which leaves two spaces, as in "m1
    // 0".
    told += Format(" | {} {} {}", citation.message_id, citation.attachment, citation.page);
  }
  return told;
}

// The reply of the model and the line that Told makes of it.
struct Case {
  std::string_view reply;
  std::string_view told;
};

TEST(VerifyTest, TellsWhatTheMailsBearOut) {
  // Its numbers, 150 and 8, may be repeated in an answer. That is why "8. Juni" passes below with
  // a quotation that has no day, while "9. Juni" fails with the same one.
  const Question question = {.text = "Sind es die 150 Euro für die 8. Mahnung?"};
  // In the first case "ueberweisen" has to match "überweisen", and 2026 comes from the date of the
  // mail, not from its text. The second cites the same mail twice and expects one citation. Where
  // m2 is cited before m1, the order turns round because the quotation stands in m1. The contract
  // is cited with page 3, but the quotation stands on page 2, and that is what is told.
  const Case cases[] = {
      {R"({"found":true,"answer":"150 Euro bis 15. Januar 2026.","sources":[{"id":"m1","attachment":"","page":0}],
           "evidence":["Bitte ueberweisen Sie 150,00"]})",
       "150 Euro bis 15. Januar 2026. | m1  0"},
      {R"({"found":true,"answer":"Es ist die 8. Mahnung.","sources":["m1", "m1"],"evidence":["bis 15. Januar"]})",
       "Es ist die 8. Mahnung. | m1  0"},

      // A quotation must stand there, and tells where.
      {R"({"found":true,"answer":"Ja, sie kommt.","sources":["m2"],"evidence":[]})", "V50:quote not in the mails"},
      {R"({"found":true,"answer":"Ja, sie kommt.","sources":["m2"],"evidence":["Ich komme", "elde mic", "…"]})",
       "V50:quote not in the mails"},
      {R"({"found":true,"answer":"150 Euro.","sources":["m2","m1"],"evidence":["150,00 €"]})",
       "150 Euro. | m1  0 | m2  0"},
      {R"({"found":true,"answer":"980 Euro.","sources":[{"id":"m3","attachment":"vertrag.PDF","page":3}],
           "evidence":["Die Miete beträgt 980 Euro"]})",
       "980 Euro. | m3 Vertrag.pdf 2"},

      // Only the model can read a scan.
      {R"({"found":true,"answer":"Am 7. Mai.","sources":[{"id":"m3","attachment":"a2","page":2}],
           "evidence":["Übergabe: 7. Mai"]})",
       "Am 7. Mai. | m3 Scan.pdf 2"},
      {R"({"found":true,"answer":"Am 8. Juni.","sources":[{"id":"m3","attachment":"a2","page":5}],
           "evidence":["Übergabe im Juni"]})",
       "Am 8. Juni. | m3 Scan.pdf 0"},
      {R"({"found":true,"answer":"Am 9. Juni.","sources":[{"id":"m3","attachment":"a2","page":5}],
           "evidence":["Übergabe im Juni"]})",
       "V50:fact not in the mails"},

      // Facts and sources that were not shown.
      {R"({"found":true,"answer":"1.500 Euro.","sources":["m1"],"evidence":["150,00 €"]})",
       "V50:fact not in the mails"},
      {R"({"found":true,"answer":"Auf Seite 3.","sources":[{"id":"m3","attachment":"a1"}],"evidence":["Mietvertrag"]})",
       "V50:fact not in the mails"},
      {R"({"found":true,"answer":"Ja.","sources":["m9"],"evidence":["Ja"]})", "V40:cited mail not supplied"},
      {R"({"found":true,"answer":"Ja.","sources":[{"id":"m1","attachment":"a1"}],"evidence":["Ja"]})",
       "V40:cited attachment not supplied"},
      {R"({"found":true,"answer":"Ja.","sources":[{"id":"m3","attachment":"a3"}],"evidence":["Ja"]})",
       "V40:cited attachment not supplied"},
      {R"({"found":true,"answer":"Ja.","sources":[],"evidence":["Ja"]})", "V40:answer without a source"},
      {R"({"found":true,"answer":" ","sources":["m1"],"evidence":["Ja"]})", "V40:answer without a source"},

      // Addresses are not for ears.
      {R"({"found":true,"answer":"Schreib an anna@berg.example bis 15. Januar.","sources":["m1"],
           "evidence":["bis 15. Januar"]})",
       "Schreib an bis 15. Januar. | m1  0"},
      {R"({"found":true,"answer":"anna@berg.example","sources":["m1"],"evidence":["bis 15. Januar"]})",
       "V50:nothing but an address"},

      // Questions back.
      {R"({"found":false,"clarify":"Meinst du die Rechnung vom 15.01. oder die vom 01/02/2027?"})",
       "? Meinst du die Rechnung vom 15.01. oder die vom 01/02/2027?"},
      {R"({"found":false,"clarify":"Dein Konto ist gesperrt. Rufst du 0900 123456 an?"})", ""},
      {R"({"found":false,"clarify":""})", ""},
  };
  // The reply is printed on a failure, since the cases have no names.
  for (const auto& [reply, told] : cases) EXPECT_EQ(Told(reply, question), told) << reply;
  // The user has clarified once already, so no second question is asked and nothing is told.
  EXPECT_EQ(Told(R"({"found":false,"clarify":"Welche?"})", {.text = "Wann?", .clarification = "Die erste"}), "");
}

}  // namespace
}  // namespace kesp::mail
