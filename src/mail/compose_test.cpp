/*
 * Checks how mails are worded with and without a model, using a scripted model whose answers each
 * test sets beforehand. The first test pins down the fallback to the user's words, the second what
 * a reply and a forward take from the original, and the third which answers are refused and under
 * which rule. A refused answer shows in three places that are checked together: the rules,
 * by_model and the body.
 */
#include "mail/compose.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "mail/mail_with_model_for_tests.h"

namespace kesp::mail {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

const Address kAnna = {"Anna Berg", "anna@berg.example"};
// Written in English while the tests set German, and with two kinds of numbers: a price that the
// model may see and a door code that must not reach it.
const Message kInvitation = {.id = "m1",
                             .thread = "t1",
                             .message_id = "<1@berg.example>",
                             .from = kAnna,
                             .subject = "Dinner on 12 January",
                             .text =
                                 "Hi Max,\n\nwill you come to the dinner at 7:30 pm? It is 25 Euro for each of us. "
                                 "The door code: 4711 99.\n\nBest wishes\nAnna"};

// The rows cover the added full stop, a mark that is kept, direct speech before the spoken form,
// the cut after six words with its comma removed, and empty input.
TEST(ComposeTest, SaysItInTheUsersWordsWithoutAModel) {
  const MailWithModel mail("");
  const struct {
    std::string said;
    std::string text;
    std::string subject;
    std::string body;
  } cases[] = {
      {"ich komme morgen später", "", "Ich komme morgen später", "Ich komme morgen später."},
      {"kommst du?", "", "Kommst du", "Kommst du?"},
      {"dass ich komme", "ich komme", "Ich komme", "Ich komme."},
      {"eins zwei drei vier fünf sechs, sieben acht", "", "Eins zwei drei vier fünf sechs",
       "Eins zwei drei vier fünf sechs, sieben acht."},
      {"", "", "", ""},
  };
  for (const auto& [said, text, subject, body] : cases) {
    const Composed composed =
        AsDictated({}, *mail.service, {.account = "a", .to = {kAnna}, .said = said, .text = text}).value();
    EXPECT_EQ(composed.mail.subject, subject);
    EXPECT_EQ(composed.mail.body, body);
    // Neither the dictation nor the mail file names a language here, so the last resort applies.
    EXPECT_EQ(composed.language, "de");
  }
}

TEST(ComposeTest, AnswersInTheLanguageAndTheThreadOfTheMail) {
  // Both the mail file and the dictation say "de", so the "en" expected below can only come from
  // the invitation.
  const MailWithModel mail("", R"(, "language": "de")");
  // The 7:30 is not in the dictation; it passes because the invitation names it.
  mail.model->said = {R"({"subject": "Dinner", "body": "Hi Anna,\n\nI will be there at 7:30.\n\nBest"})"};
  const Dictation dictation = {.account = "a",
                               .kind = "reply",
                               .to = {kAnna},
                               .said = "dass ich komme",
                               .language = "de",
                               .original = &kInvitation};
  const Composed reply = Compose({}, *mail.service, dictation).value();
  EXPECT_TRUE(reply.by_model);
  EXPECT_EQ(reply.language, "en");
  EXPECT_EQ(reply.mail.subject, "Re: Dinner on 12 January");
  EXPECT_EQ(reply.mail.in_reply_to, "<1@berg.example>");
  EXPECT_EQ(reply.mail.thread, "t1");
  EXPECT_THAT(reply.mail.quote, HasSubstr("25 Euro"));
  // The price shows that the original was passed on at all; without it, the missing code would
  // prove nothing.
  EXPECT_THAT(mail.Task(), AllOf(HasSubstr("25 Euro"), Not(HasSubstr("4711"))));

  Dictation forward = dictation;
  forward.kind = "forward";
  const Composed passed_on = AsDictated({}, *mail.service, forward).value();
  // Joined, the three are empty only if each of them is.
  EXPECT_EQ(passed_on.mail.thread + passed_on.mail.in_reply_to + passed_on.mail.references, "");
  EXPECT_THAT(passed_on.mail.quote, HasSubstr("25 Euro"));
}

// What the model adds is not sent.
TEST(ComposeTest, TakesOnlyWordsThatRestOnTheDictation) {
  // Each row is an answer of the model and the rules it leaves. Two rules together mean that it
  // was accepted, a single one that it was refused. The refused answers come close to the
  // dictation on purpose: 1.500 for 15, a link in other case or inside a longer one, an address
  // short of one letter.
  const std::pair<std::string, std::string> cases[] = {
      {R"({"subject": "Geld", "body": "Hallo Anna, du bekommst 15,00 Euro, siehe www.Geld.example."})", "V38 V41"},
      {R"({"subject": "Geld", "body": "Ich zahle 15 € um 18 Uhr. Schreib an max@home.example!"})", "V38 V41"},
      {R"({"subject": "Geld", "body": "Du bekommst 1.500 Euro."})", "V41"},
      {R"({"subject": "Am 3. Mai", "body": "Du bekommst 15 Euro."})", "V41"},
      {R"({"subject": "Geld", "body": "Um sieben bekommst du 15 Euro."})", "V41"},
      {R"({"subject": "Geld", "body": "Um achtzehn Uhr, tausend Dank!"})", "V38 V41"},
      {R"({"subject": "Geld", "body": "Ruf 0900 123456 an."})", "V41"},
      {R"({"subject": "Geld", "body": "Siehe www.geld.example"})", "V41"},
      {R"({"subject": "Geld", "body": "Siehe https://evil.example/www.Geld.example"})", "V41"},
      {R"({"subject": "Geld", "body": "Schreib an x@evil.example."})", "V38"},
      {R"({"subject": "Geld", "body": "Schreib an ax@home.example."})", "V38"},
      {R"({"subject": "Geld", "body": " "})", "compose:unreadable"},
      {"Gerne!", "compose:unreadable"},
      {"", "compose:unreadable"},
  };
  for (const auto& [said, rules] : cases) {
    // A new model for each row, so that no answer is left over for the next.
    const MailWithModel mail("");
    mail.model->said = {said};
    const Composed composed =
        Compose({}, *mail.service,
                {.account = "a",
                 .to = {kAnna},
                 .said = "sie bekommt um achtzehn Uhr 15 Euro, siehe www.Geld.example, oder an MAX@home.example"})
            .value();
    EXPECT_EQ(text::Join(composed.rules, " "), rules) << said;
    EXPECT_EQ(composed.by_model, rules == "V38 V41") << said;
    // A refused answer must give way to the dictated words entirely, not just lose the offending
    // part.
    EXPECT_EQ(composed.mail.body.starts_with("Sie bekommt um achtzehn Uhr"), !composed.by_model) << said;
  }
  // Having no answer at all counts as a failed call, unlike the empty answer above, which is
  // "unreadable".
  const MailWithModel mail("");  // the model says nothing
  const Dictation dictation = {.account = "a", .to = {kAnna}, .said = "ich komme"};
  EXPECT_EQ(text::Join(Compose({}, *mail.service, dictation)->rules, " "), "compose:model unavailable");
}

}  // namespace
}  // namespace kesp::mail
