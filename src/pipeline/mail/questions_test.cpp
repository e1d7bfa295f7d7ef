/*
 * Checks how questions to the mailbox are understood and answered, from single words up to whole
 * dialogues. The first test compares what PartiesIn and TermsIn make of a question. The others
 * speak to a House with the Mail skill, over a mailbox kept in memory and a clock that stands
 * still. A model that can be held back keeps a deep search open while the dialogue goes on, and
 * what is told late or shared is caught in members of the fixture.
 */
#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "base/file.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "core/corpus_for_tests.h"
#include "mail/memory.h"
#include "pipeline/mail/mail.h"
#include "pipeline/mail/question_words.h"
#include "pipeline/mail/rules_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

// Writes parties and terms as one line, such as "about Anna; Paket". The terms are sought with the
// parties just found, as in the real search.
std::string Asked(std::string_view question) {
  const std::vector<std::string> known = {"Anna", "Anna Berg", "Merz"};
  const std::vector<Party> parties = PartiesIn(question, known);
  std::string told;
  for (const Party& party : parties) told += (party.is_topic ? "about " : "from ") + party.name + "; ";
  return told + text::Join(TermsIn(question, parties), " ");
}

// Each row is the expected line and the questions that must yield it. "Rechnung vom März" has no
// party although "vom" leads to a capitalized word, since a month is no name, and the known "Merz"
// is not taken for it, either.
TEST(QuestionWords, TellWhoAndWhat) {
  core::Expect(Asked, {
                          {"from Stadtverwaltung Köln; ", {"Was schreibt die Mail von der Stadtverwaltung Köln?"}},
                          {"about Anna; Paket", {"Wann kommt das Paket für Anna?", "Das Paket für die Anna?"}},
                          {"about Anna; package", {"When is the package for Anna?"}},
                          {"from Anna Berg; Geburtstag", {"Wann ist Anna Bergs Geburtstag?"}},
                          {"from Bank; Kredit", {"Hat die Bank wegen Kredit geantwortet?"}},
                          {"from Dr Lindner; Rechnung", {"Wie hoch ist die Rechnung von Dr. Lindner? Schau nach"}},
                          {"from Tom; flight", {"Did Tom say when his flight is?"}},
                          {"Rechnung März", {"Wie hoch ist die Rechnung vom März?"}},
                          {"Kündigungsfrist Vertrag", {"Welche Kündigungsfrist hat der Vertrag von der"}},
                          {"", {"Was steht im Anhang?", "What's in the attachment?", "When?"}},
                      });
}

// Says of the mailbox what its file has it say, as soon as it may.
class Patient final : public models::Model {
 public:
  explicit Patient(std::shared_ptr<const models::Model> model) : model_(std::move(model)) {}

  Result<models::Said> Ask(const Context& ctx, const models::Prompt& prompt) const override {
    // Counted before the wait, so that a call that is being held counts as well.
    ++asked;
    // Blocks until the test pushes to the queue, or until the context ends, whose error is then
    // returned without asking the model.
    if (waits) TRY(go.Pop(ctx));
    return model_->Ask(ctx, prompt);
  }

  // Ask is const and may run on several threads, hence mutable and atomic.
  mutable std::atomic<int> asked = 0;
  std::atomic<bool> waits = false;
  // One push lets one waiting call go on.
  mutable Queue<bool> go{1};

 private:
  const std::shared_ptr<const models::Model> model_;
};

class QuestionsTest : public testing::Test {
 protected:
  QuestionsTest() {
    house_.now = Now();
    house_.road().Add(std::make_unique<Mail>(house_.road(), mail_));
  }

  // Fixed, so that the spoken dates and the reach of "the last year" don't depend on the day of
  // the run.
  static Time Now() { return ParseRfc3339("2026-12-31T12:00:00+01:00")->In(kBerlin); }

  mail::Config Config() const {
    // The short interim makes a deep search that is being held turn into a late answer almost at
    // once.
    const std::string path = folder_.Path("mail.json");
    EXPECT_TRUE(file::Replace(path, R"({"provider": "memory", "fixture": "testdata/mailbox.json",
        "accounts": [{"id": "privat"}], "search": {"deep_interim": "1ms"}})"));
    return mail::Config::Load(path).value();
  }

  core::Card Say(std::string_view text, core::Mode mode = core::mode::kInteractive) {
    core::Request request = house_.Request(text);
    request.mode = std::move(mode);
    return house_.Handle(request);
  }

  // The order of the members matters. Config() writes into this folder while mail_ is being built,
  // and mail_ takes the mailbox, the directory, the tasks and the model declared before it.
  const TempFolder folder_;
  const people::Directory people_ = people::Directory::New({}).value();
  const std::shared_ptr<mail::Memory> mailbox_ = mail::Memory::Load("testdata/mailbox.json", {}, Now).value();
  const std::shared_ptr<Patient> model_ = std::make_shared<Patient>(mailbox_->model());
  // Declared before the house, whose services write to these two, so that they outlive it.
  Queue<std::string> told_{4};
  std::vector<std::string> shared_;
  Tasks tasks_;
  const mail::Service mail_{
      {.config = Config(),
       .provider = mailbox_,
       .people = people_,
       .tasks = tasks_,
       .model = std::make_shared<models::Role>(models::Role::Options{.name = "mail", .models = {model_}}),
       .zone = kBerlin,
       .now = Now}};
  House house_{[this](Parts& parts) {
    UnderstandMail(parts);
    // Late answers arrive here, from another thread than the test's; the queue hands them over.
    parts.services.tell = [this](const core::Request&, std::string text) { told_.TryPush(std::move(text)); };
    parts.services.share = [this](const Context&, std::string text) -> Result<json::Object> {
      shared_.push_back(std::move(text));
      return json::Object{{"channel", "push"}};
    };
  }};
};

// Its answer stands in a mail of November 2024. That is more than a year before the fixed day, so
// the usual search misses it and offers the deep one.
constexpr char kFrame[] = "Wo steht in meinen Mails die Rahmennummer vom Fahrrad?";

// Two people agree to the same offer at once, and a list is read out before the deep search ends.
// One search must run, and its late answer must become the mail that is talked about without
// pushing the list aside.
TEST_F(QuestionsTest, LateAnswersJoinWhatWasHeard) {
  EXPECT_EQ(Told(Say(kFrame)),
            "mail.ask done: Dazu finde ich keine Mail. Ich habe im Posteingang und in den Mails des letzten Jahres "
            "gesucht. Soll ich das ganze Postfach gründlich durchsuchen?");
  // Set only now, so that the first question above was answered without waiting.
  model_->waits = true;
  std::vector<core::Card> cards(2);
  {
    // The requests are made on the test's own thread, and each thread writes to its own card. The
    // end of the block joins both, so the cards can be read behind it.
    const std::jthread first([&, yes = house_.Request("Ja")] { cards[0] = house_.Handle(yes); });
    const std::jthread second([&, yes = house_.Request("Ja bitte")] { cards[1] = house_.Handle(yes); });
  }
  const auto waits = [](const core::Card& card) { return card.status == core::status::kHandedOver; };
  // An offer can be taken once: whichever "yes" comes first hands the search over, and the other
  // must not start a second.
  ASSERT_EQ(std::ranges::count_if(cards, waits), 1);
  const std::string id = std::ranges::find_if(cards, waits)->request_id;

  EXPECT_THAT(Say("Hab ich neue Mails?").spoken, StartsWith("Du hast"));
  // Lets the held search go on, now that the list was heard in between.
  model_->go.TryPush(true);
  EXPECT_EQ(told_.Pop(Context().Within(std::chrono::seconds(10))).value(),
            "Die Rahmennummer ist 88214. Das steht in der Mail von Radhaus Lenz vom 5. November 2024.");
  // The card that was handed over is brought up to date under its old id, and the offer is gone
  // from it.
  const core::Action late = house_.cards().Card(id)->actions.front();
  EXPECT_EQ(late.status, core::status::kDone);
  EXPECT_FALSE(late.params.Has("offer"));
  // Nothing is left in the queue, so a later call of the model would block otherwise.
  model_->waits = false;

  // "Die Mail" is now that of the late answer, while "die zweite" still counts in the list heard
  // before it.
  EXPECT_THAT(Say("Antworte auf die Mail: danke").spoken, StartsWith("Antwort an Radhaus Lenz"));
  EXPECT_THAT(Say("Lies die zweite vor").spoken, StartsWith("Mail von Mira Sommer"));
}

TEST_F(QuestionsTest, AnswersGoToThePhoneWithTheirSource) {
  Say("Wann ist der Elternabend laut meinen Mails?");
  // Sharing works in both ways: as a request of its own about the last answer, and as part of the
  // question itself, as below. Both send the source along.
  Say("Schick mir das aufs Handy");
  const core::Card card = Say("Was kosten die Karten laut meinen Mails, und schick es mir aufs Handy");
  EXPECT_EQ(card.spoken,
            "80 Karten kosten 164,50 Euro. Das steht in der Mail von Siobhan Keller vom 22. Dezember. Ich hab's dir "
            "aufs Handy geschickt.");
  EXPECT_THAT(shared_, ElementsAre("Der Elternabend ist am Dienstag, 12. Januar, um 19 Uhr in Raum 2.14.\nQuelle: Mail "
                                   "von Anna Kraus vom 17. Dezember",
                                   "80 Karten kosten 164,50 Euro.\nQuelle: Mail von Siobhan Keller vom 22. Dezember"));
}

TEST_F(QuestionsTest, AsksNobodyWhereNobodyAnswers) {
  const core::Card card = Say(kFrame, core::mode::kOneWay);
  // Nobody can say "yes" here, so the card notes that a deep search is possible and doesn't wait
  // for a reply.
  EXPECT_TRUE(card.actions.front().params.Flag("deep_possible"));
  EXPECT_FALSE(card.expects_reply);
  EXPECT_EQ(Told(Say("Wann ist mein Termin laut meinen Mails?", core::mode::kOneWay)),
            "mail.ask done: Das steht in den Mails, die ich gefunden habe, nicht drin.");
}

}  // namespace
}  // namespace kesp::pipeline
