/*
 * Plays spoken dialogues about writing, answering and forwarding mails and checks both what is
 * said and what leaves the mailbox. A talk hands each sentence to a house as a request of the same
 * speaker at a fixed time, and later sentences build on what the earlier ones left open. One kind
 * of test fills a mailbox in memory, scripts the model and reads the outbox afterwards. The other
 * kind steers a mailbox through callbacks that fail, wait or find new mails between two sentences.
 */
#include <gmock/gmock.h>

#include <thread>

#include "base/hash.h"
#include "base/queue.h"
#include "base/text.h"
#include "mail/mail_with_model_for_tests.h"
#include "mail/mailbox_for_tests.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/rules_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

using testing::ElementsAre;

// The mails stand newest first and are joined with commas but without brackets, so this is the
// inside of a list. All are older than the clock that Talk sets. The dialogues rely on this order:
// "die erste" is Anna's.
std::string Box() {
  const auto letter = [](const char* id, mail::Address from, const char* subject, const char* date, const char* text) {
    const mail::Message message = {.id = id,
                                   .thread = id,
                                   .account = "a",
                                   .message_id = Format("<{}@post.example>", id),
                                   .from = std::move(from),
                                   .subject = subject,
                                   .date = ParseRfc3339(date).value(),
                                   .text = text,
                                   .labels = {"INBOX", "UNREAD"}};
    return json::Write(message);
  };
  return letter("food", {"Anna Berg", "anna@berg.example"}, "Essen", "2026-12-31T08:00:00Z",
                "Kommst du am Freitag zum Essen?") +
         "," +
         letter("meter", {"Stadtwerke Köln", "service@stadtwerke.example"}, "Zählerstand", "2026-12-30T08:00:00Z",
                "Bitte melden Sie uns den Zählerstand bis Freitag.") +
         "," +
         letter("cake", {"Simone Kurz", "simone@kurz.example"}, "Kuchen", "2026-12-29T09:00:00Z",
                "Wie viele kommen am Freitag zum Kuchen?") +
         "," +
         letter("tom", {"Tom Wright", "tom@wright.example"}, "Visit", "2026-12-29T08:00:00Z",
                "When is the best weekend for you to have us in March?") +
         "," + letter("dora1", {"Dora Lang", "dora@firma.example"}, "Eins", "2026-11-02T08:00:00Z", "Hallo") + "," +
         letter("dora2", {"Dora Lang", "lang@firma.example"}, "Zwei", "2026-11-01T08:00:00Z", "Hallo");
}

// Anna is here and among the writers of Box with the same address. Carla never wrote, so her
// address can only come from here, while Dora and Tom are known from their mails alone.
std::vector<people::Entity> Known() {
  return {{.id = "anna",
           .kind = "person",
           .name = "Anna Berg",
           .channels = {{.kind = "mail", .address = "anna@berg.example"}}},
          {.id = "carla",
           .kind = "person",
           .name = "Carla Lenz",
           .channels = {{.kind = "mail", .address = "carla@lenz.example"}}}};
}

struct Line {
  // Both are views, so the text has to outlive the call of Expect. The tests pass literals and
  // local arrays.
  std::string_view said;
  std::string_view answer;  // without one, others test it
};

// Max and his house, which has this mailbox.
class Talk final {
 public:
  // What a test wants to change runs after the usual set-up and so has the last word on the parts.
  // Each test creates its service before the talk, which is therefore destroyed first.
  explicit Talk(
      const mail::Service& mail, const std::function<void(Parts&)>& change = [](Parts&) {})
      : house_([&](Parts& parts) {
          UnderstandMail(parts);
          change(parts);
        }) {
    // This is two hours after the newest mail of Box. With a fixed time the dialogues do not
    // depend on the day they run.
    house_.now = ParseRfc3339("2026-12-31T10:00:00Z")->In(kBerlin);
    house_.road().Add(std::make_unique<Mail>(house_.road(), mail));
  }

  House& house() { return house_; }

  // The speaker is the same for every sentence, since an answer like "Ja" has to come from the
  // person who was asked.
  core::Request Request(std::string_view text, const std::string& language = "de") {
    core::Request request = house_.Request(text);
    request.language = language;
    request.speaker = "max";
    return request;
  }

  // A line without an expected answer is still handled, because the next ones need what it leaves
  // behind. A wrong answer is reported and the dialogue goes on.
  void Expect(const std::vector<Line>& dialogue, const std::string& language = "de") {
    for (const Line& line : dialogue) {
      const std::string answer = house_.Handle(Request(line.said, language)).spoken;
      if (!line.answer.empty()) EXPECT_EQ(answer, line.answer) << line.said;
    }
  }

 private:
  House house_;
};

// To whom, and the first line: "anna@berg.example: Ich komme."
std::string Told(const mail::Memory::Handed& mail) {
  const std::string_view raw = mail.raw;
  // The line break in the pattern keeps "Reply-To: " from matching. The pattern has 6 characters,
  // so the address starts right behind it.
  const size_t to = raw.find("\r\nTo: ") + 6;
  std::string_view whom = raw.substr(to, raw.find("\r\n", to) - to);
  // Keeps what stands between the brackets: "Anna <a@b>" has 10 characters and the bracket at 5,
  // so 10 - 5 - 2 = 3 characters are taken from 6 on. This needs the closing bracket to be the
  // last character. A bare address stays as it is.
  if (const size_t address = whom.find('<'); address != whom.npos)
    whom = whom.substr(address + 1, whom.size() - address - 2);
  // The blank line that ends the headers is still part of this piece and goes away with the other
  // line breaks below. The rest has to be a single Base64 body.
  std::string encoded(raw.substr(raw.find("\r\n\r\n")));
  // Encoded bodies are wrapped into lines, and the breaks are no part of the data.
  std::erase_if(encoded, [](char c) { return c == '\r' || c == '\n'; });
  const std::string text = FromBase64(encoded).value();
  return Format("{}{}: {}", mail.draft ? "draft to " : "", whom, text.substr(0, text.find_first_of("\r\n")));
}

// The cast throws for any other provider, so this only works where the mailbox is the one in
// memory. The order of the outbox is kept, and the tests compare it.
std::vector<std::string> Left(const mail::Service& mail) {
  std::vector<std::string> left;
  for (const auto& handed : dynamic_cast<mail::Memory&>(mail.provider()).Outbox()) left.push_back(Told(handed));
  return left;
}

// Starts with a comma because it continues the fields of a JSON object.
constexpr char kSends[] = R"(, "deliver": "send")";

// Each case is one dialogue from the first sentence to the last, and the cases share nothing.
TEST(Writing, ReadsBackAndSendsAfterAYes) {
  const struct {
    const char* language;
    std::vector<Line> dialogue;
    // What has to be in the outbox at the end, in this order. Empty means that nothing may leave,
    // even after a "Ja".
    std::vector<std::string> left;
  } cases[] = {
      {"de",
       {{"Schreib Anna eine Mail, dass ich später komme",
         "Mail an Anna Berg, anna at berg punkt example. Betreff: „Ich komme später“. Text: „Ich komme später.“. "
         "Senden?"},
        {"Ja", "Mail an Anna Berg geschickt."}},
       {"anna@berg.example: Ich komme später."}},
      {"en",
       {{"Email Anna that I'm late",
         "Email to Anna Berg, anna at berg dot example. Subject: \"I'm late\". Text: \"I'm late.\". Send it?"},
        {"Yes", "Email sent to Anna Berg."}},
       {"anna@berg.example: I'm late."}},
      // Who is named has written; "ihr" is whoever was heard last.
      {"de",
       {{"Hab ich neue Mails?", ""},
        {"Antworte auf die Mail von den Stadtwerken: 4711",
         "Antwort an Stadtwerke Köln, service at stadtwerke punkt example. Betreff: „Re: Zählerstand“. Text: „4711.“. "
         "Senden?"},
        {"Ja", "Antwort an Stadtwerke Köln geschickt."},
        {"Antworte auf die Mail von Bernd: passt", "Welche Mail meinst du? Ich habe gerade keine vorgelesen."},
        {"Antworte auf die Mail von Simon: passt", "Welche Mail meinst du? Ich habe gerade keine vorgelesen."},
        {"Lies die erste vor", ""},
        {"Antworte ihr: ich komme",
         "Antwort an Anna Berg, anna at berg punkt example. Betreff: „Re: Essen“. Text: „Ich komme.“. Senden?"},
        {"Nein", "Okay, verworfen."}},
       {"service@stadtwerke.example: 4711."}},
      {"en",
       {{"Do I have new emails?", ""},
        {"Forward the email from Tom to Anna",
         "Forward to Anna Berg, anna at berg dot example. Subject: \"Fwd: Visit\". Send it?"},
        {"Yes", "Forwarded to Anna Berg."}},
       {"anna@berg.example: "}},
      // A pronoun is nobody's name, until somebody was written to.
      {"de",
       {{"Schreib ihm eine Mail: hallo", "Wem soll ich schreiben?"},
        {"Carla", "Mail an Carla Lenz, carla at lenz punkt example. Betreff: „Hallo“. Text: „Hallo.“. Senden?"},
        {"Ja", "Mail an Carla Lenz geschickt."},
        {"Schreib ihm eine Mail: bis morgen",
         "Mail an Carla Lenz, carla at lenz punkt example. Betreff: „Bis morgen“. Text: „Bis morgen.“. Senden?"}},
       {"carla@lenz.example: Hallo."}},
      // Both addresses belong to a Dora Lang of the same firm. Another name brings none of them along.
      {"de",
       {{"Schreib Dora eine Mail",
         "Für Dora kenne ich mehrere Adressen: dora@firma.example oder lang@firma.example. Welche?"},
        {"Die zweite", "Was soll ich schreiben?"},
        {"Dass ich komme",
         "Mail an Dora Lang, lang at firma punkt example. Betreff: „Ich komme“. Text: „Ich komme.“. Senden?"},
        {"Nein, an Tom",
         "Mail an Tom Wright, tom at wright punkt example. Betreff: „Ich komme“. Text: „Ich komme.“. Senden?"},
        {"Schreib lieber: Ich komme morgen",
         "Mail an Tom Wright, tom at wright punkt example. Betreff: „Ich komme morgen“. Text: „Ich komme morgen.“. "
         "Senden?"},
        {"Ja", "Mail an Tom Wright geschickt."}},
       {"tom@wright.example: Ich komme morgen."}},
      {"de",
       {{"Schreib Olga eine Mail: hallo", "Ich finde keine Mailadresse von Olga. Ich rate keine Adressen."},
        {"Ja", ""}},
       {}},
  };
  for (const auto& [language, dialogue, left] : cases) {
    // A new mailbox for each case, or the mails sent in one would count in the next.
    const mail::MailWithModel mail(Box(), kSends, Known());
    // The talk and its house are gone at the end of this statement, before the outbox is read.
    Talk(*mail.service).Expect(dialogue, language);
    EXPECT_EQ(Left(*mail.service), left) << dialogue.front().said;
  }
}

// The mail that is answered tells the model what to add, far behind what is read out.
TEST(Writing, SendsNothingUnheard) {
  const mail::MailWithModel mail(Box(), kSends, Known());
  std::string body = "Ich komme.";
  // 10 characters and 50 times 10 more make 510 before the sentence that nobody ordered.
  for (int i = 0; i < 50; ++i) body += " Bis bald!";
  // One answer for each of the two drafts. The first hides a promise at its end, and what is sent
  // is the speaker's own "Ich komme."; the second only adds a greeting and is sent as the model
  // wrote it. Both are a single line, so Told would show the hidden end.
  mail.model->said = {Format(R"({{"subject": "", "body": "{} Ich zahle alles."}})", body),
                      R"({"subject": "", "body": "Liebe Anna, ich komme."})"};
  Talk talk(*mail.service);
  const char kAnswer[] = "Antworte auf die erste Mail: ich komme";
  talk.Expect({{"Hab ich neue Mails?", ""}, {kAnswer, ""}, {"Ja", ""}, {kAnswer, ""}, {"Ja", ""}});
  EXPECT_THAT(Left(*mail.service),
              ElementsAre("anna@berg.example: Ich komme.", "anna@berg.example: Liebe Anna, ich komme."));
}

// Four threads say yes to one question, and one mail may leave. Which thread sends it is left
// open, so their answers are not compared.
TEST(Writing, SendsOnceForTwoYesesAtOnce) {
  const mail::MailWithModel mail(Box(), kSends, Known());
  Talk talk(*mail.service);
  // The question has to be open before the threads start, or there is nothing to agree to.
  talk.Expect({{"Schreib Anna eine Mail: hallo", ""}});
  std::vector<std::thread> yeses;
  for (int i = 0; i < 4; ++i) {
    // The request is built here, before the thread starts, so that only Handle runs at the same
    // time.
    yeses.emplace_back([&talk, yes = talk.Request("Ja")] { talk.house().Handle(yes); });
  }
  // Joined before the outbox is read, and before the talk that the threads refer to goes away.
  for (std::thread& yes : yeses) yes.join();
  EXPECT_THAT(Left(*mail.service), ElementsAre("anna@berg.example: Hallo."));
}

TEST(Writing, KeepsTheMailWhileTheMailboxIsAway) {
  mail::TestMail mail(kSends, Known());
  mail.mailbox->sender = {.email = "max@home.example", .name = "Max"};
  // Each attempt fails until the callback is taken away again below.
  mail.mailbox->on_send = [](const Context&) { return mail::Failed("rate_limited", "too many"); };
  const mail::Service service = mail.Start();
  Talk talk(service);
  constexpr char kAway[] = "Das Postfach bremst gerade – zu viele Anfragen. Soll ich es noch einmal versuchen?";
  // After a failure the mail is still waiting, so the next "Ja" means another attempt and not a
  // new mail.
  talk.Expect({{"Schreib Anna eine Mail: hallo", ""}, {"Ja", kAway}, {"Ja", kAway}});
  mail.mailbox->on_send = nullptr;
  talk.Expect({{"Ja", "Mail an Anna Berg geschickt."}});
  // Two failed attempts and the one that worked: the mailbox counts them all.
  EXPECT_EQ(mail.mailbox->sent, 3);
}

TEST(Writing, TellsLaterWhatASlowMailboxSays) {
  mail::TestMail mail(kSends, Known());
  mail.mailbox->sender = {.email = "max@home.example", .name = "Max"};
  // The mailbox waits on this until the test pushes something, so the test decides how slow it is.
  // It is declared before the service and the talk, which are gone before it.
  Queue<std::string> answer(1);
  mail.mailbox->on_send = [&](const Context& ctx) -> Result<mail::Sent> {
    const std::string id = TRY(answer.Pop(ctx));
    return mail::Sent{.id = id};
  };
  const mail::Service service = mail.Start();
  Queue<std::string> told(1);
  Talk talk(service, [&](Parts& parts) {
    // Takes the place of the service that speaks up later, so the test can wait for the sentence.
    parts.services.tell = [&](const core::Request&, const std::string& text) { told.TryPush(text); };
  });
  talk.Expect({{"Schreib Anna eine Mail: hallo", ""}});
  // Set only after the draft is read back. A search made while drafting would otherwise wait for
  // an answer that nobody pushes yet.
  mail.mailbox->on_search = [&](const Context& ctx) { (void)answer.Pop(ctx); };
  const std::pair<std::string_view, std::string_view> slow[] = {{"Ja", "Mail an Anna Berg geschickt."},
                                                                {"Hab ich neue Mails?", "Keine neuen Mails."}};
  for (const auto& [said, later] : slow) {
    // Nothing is pushed before Handle returns, so the 300 milliseconds have to run out and the
    // answer has to be the excuse.
    const core::Card card = talk.house().Handle(talk.Request(said), Context().Within(std::chrono::milliseconds(300)));
    EXPECT_EQ(card.spoken, "Das dauert gerade länger. Ich sag dir Bescheid.") << said;
    // Becomes the id of the sent mail in the first round and merely ends the search in the second.
    answer.TryPush("m1");
    // Returns as soon as the sentence is there; ten seconds are only the limit for a failing test.
    // Taking it out also empties the queue for the next round.
    EXPECT_EQ(told.Pop(Context().Within(std::chrono::seconds(10))).value(), later);
  }
}

// Somebody else writes while the text is asked for.
TEST(Writing, StaysWithTheAddressThatWasMeant) {
  // Nobody is known from the directory here, so the address can only come from the mails.
  mail::TestMail mail(kSends);
  mail.mailbox->sender = {.email = "max@home.example", .name = "Max"};
  const auto write = [&](const char* address) {
    mail.mailbox->messages.push_back(
        {.id = address, .thread = address, .from = {"Dora Lang", address}, .date = mail::TestTime()});
  };
  write("dora@firma.example");
  const mail::Service service = mail.Start();
  Talk talk(service);
  talk.Expect({{"Schreib Dora eine Mail", "Was soll ich schreiben?"}});
  // Now the name fits two addresses. Looking it up again could end in a question, so the draft has
  // to keep the address it found first.
  write("dora@post.example");
  talk.Expect({{"Hallo", "Mail an Dora Lang, dora at firma punkt example. Betreff: „Hallo“. Text: „Hallo.“. Senden?"}});
}

TEST(Writing, DraftsWhereNobodyHearsTheMail) {
  const mail::MailWithModel mail(Box(), kSends, Known());
  Talk talk(*mail.service);
  core::Request request = talk.Request("Schreib Anna und Carla, dass ich komme");
  // Nobody can answer "Senden?" in this mode, so even with sending switched on a mail is only
  // drafted.
  request.mode = core::mode::kOneWay;
  // The road is called directly and not through the house, so the request and an empty session
  // have to be put into the context by hand.
  const Context ctx = Context().With(request).With(core::Session());
  for (int place = 0; const char* person : {"Anna", "Carla", "Dora", "Olga"}) {
    const core::Intent intent = {.capability = "message.send",
                                 .spans = {{"person", person}, {"channel", "per Mail"}, {"text", "dass ich komme"}}};
    const Reply reply = talk.house().road().Handle(ctx, intent, place++);
    // The place was already counted up in the call above: Anna is 1, Carla 2, Dora 3 and Olga 4.
    const bool is_known = place <= 2;  // Dora has two addresses, Olga none
    EXPECT_EQ(reply.action.status, is_known ? core::status::kDraft : core::status::kInbox) << person;
  }
  // The people who were not certain leave no trace here, not even a draft.
  EXPECT_THAT(Left(*mail.service),
              ElementsAre("draft to anna@berg.example: Ich komme.", "draft to carla@lenz.example: Ich komme."));
}

}  // namespace
}  // namespace kesp::pipeline
