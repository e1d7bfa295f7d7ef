/*
 * Plays whole dialogues against a house with the call domain, a small directory and a telephone
 * that only writes down what it is asked to dial. Begin sets up a fresh house, Handle says one
 * sentence, and Expect compares the spoken answer and the dialled numbers line by line. The tests
 * cover reading back, calling at once, who may call at all, and that full numbers stay hidden.
 */
#include "pipeline/calls/calls.h"

#include <gmock/gmock.h>

#include "calls/directory.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

// Each entry serves a case: Helga has a preferred number and is found by relation, Ben's number
// has no label, "ship" and "boat" are both spoken as "andere Nummer", Peter Neu has no number, and
// the two Tom Webers differ only in theirs.
constexpr std::string_view kPeople = R"({"version": "1", "entities": [
  {"id": "anna", "kind": "person", "name": "Anna Berg", "phones": [{"label": "mobile", "number": "0171 100"}]},
  {"id": "mum", "kind": "person", "name": "Helga Winter", "relations": ["Mama", "mom"], "phones": [
      {"label": "home", "number": "030 101", "preferred": true}, {"label": "Handy", "number": "0171 102"}]},
  {"id": "ben", "kind": "person", "name": "Ben", "phones": [{"label": "", "number": "0171 103"}]},
  {"id": "carla", "kind": "person", "name": "Carla", "phones": [
      {"label": "ship", "number": "0171 104"}, {"label": "boat", "number": "0171 105"},
      {"label": "office", "number": "0171 106"}]},
  {"id": "peter_alt", "kind": "person", "name": "Peter Alt", "phones": [{"label": "work", "number": "0171 107"}]},
  {"id": "peter_neu", "kind": "person", "name": "Peter Neu"},
  {"id": "tom", "kind": "person", "name": "Tom Weber", "phones": [{"label": "mobile", "number": "0171 108"}]},
  {"id": "tom_2", "kind": "person", "name": "Tom Weber", "phones": [{"label": "mobile", "number": "0171 109"}]}]})";

class Phone final : public calls::Dialer {
 public:
  std::string Name() const override { return "phone"; }
  // A busy phone fails before it notes anything. Otherwise each call adds one piece such as "Ben
  // 0171103;", so a number dialled twice would show up twice.
  Result<std::string> Dial(const Context&, const calls::Call& call) override {
    if (is_busy) return Error("busy");
    dialled += Format("{} {};", call.contact, call.number);
    return "call-1";
  }

  std::string dialled;
  bool is_busy = false;
};

// What is said, what kesp answers, and whom it calls.
struct Line {
  // A line that leaves out the last part expects that nothing is dialled.
  std::string_view said, answer;
  std::string_view dialled = "";
};

class CallsTest : public testing::Test {
 protected:
  // Everything is made anew, so no open question and no remembered number leaks from one dialogue
  // into the next.
  void Begin(bool confirms) {
    phone_ = std::make_shared<Phone>();
    calls_ = std::make_unique<calls::Calls>(calls::Calls::Options{
        .sources = {std::make_shared<calls::Directory>(people_)}, .dialer = phone_, .confirms = confirms});
    house_ = std::make_unique<House>();
    house_->road().Add(std::make_unique<Calls>(house_->road(), *calls_));
  }

  core::Card Handle(std::string_view said, std::string_view language = "de") {
    core::Request request = house_->Request(said);
    request.language = language;
    return house_->Handle(request);
  }

  void Expect(std::string_view language, const std::vector<std::vector<Line>>& dialogues, bool confirms = true) {
    for (const std::vector<Line>& dialogue : dialogues) {
      Begin(confirms);
      for (const auto& [said, answer, dialled] : dialogue) {
        // Cleared before each sentence, so that a line answers only for the calls it sets off
        // itself.
        phone_->dialled.clear();
        EXPECT_EQ(Handle(said, language).spoken, answer) << said;
        EXPECT_EQ(phone_->dialled, dialled) << said;
      }
    }
  }

  const people::Directory people_ = people::Directory::Read(kPeople).value();
  std::shared_ptr<Phone> phone_;
  // Declared before the house, and so destroyed after it, because the domain inside the house
  // keeps a reference to it.
  std::unique_ptr<calls::Calls> calls_;
  std::unique_ptr<House> house_;
};

// Some rows depend on state from earlier lines. After "Nein, Ben" the wish for "Handy" remains, so
// the first "Ja" accepts Ben's other number and only the second one dials. Carla's second call
// reads back the number chosen in the first, without asking again. A "Ja" after the end of a
// dialogue gets no answer and dials nothing.
TEST_F(CallsTest, AreReadBackFirst) {
  const std::string_view mama = "Helga Winter, privat, anrufen?";
  const std::string_view calling = "Ich rufe Helga Winter an. Dein Telefon klingelt gleich.";
  Expect("de", {
                   {{"Ruf Mama an", mama}, {"Ja", calling, "Helga Winter 030101;"}, {"Ja", ""}},
                   {{"Ruf Mama an", mama}, {"Nein", "Okay, verworfen."}, {"Ja", ""}},
                   {{"Ruf Mama an", mama},
                    {"Nein, auf dem Handy", "Helga Winter, Handy, anrufen?"},
                    {"Ja", calling, "Helga Winter 0171102;"}},
                   {{"Ruf Mama auf dem Handy an", "Helga Winter, Handy, anrufen?"},
                    {"Nein, Ben", "Für Ben ist keine Nummer „Handy“ hinterlegt. Andere Nummer?"},
                    {"Ja", "Ben anrufen?"},
                    {"Ja", "Ich rufe Ben an. Dein Telefon klingelt gleich.", "Ben 0171103;"}},
                   {{"Ruf Mama an", mama}, {"Privat", calling, "Helga Winter 030101;"}},
                   {{"Ruf Mama im Büro an", "Für Helga Winter ist keine Nummer „Büro“ hinterlegt. Privat oder Handy?"},
                    {"Handy", "Helga Winter, Handy, anrufen?"},
                    {"Nein, Ben", "Ben anrufen?"}},
                   {{"Ruf Carla an", "Welche Nummer von Carla: andere Nummer …104, andere Nummer …105 oder Büro?"},
                    {"Die zweite", "Carla anrufen?"},
                    {"Ja", "Ich rufe Carla an. Dein Telefon klingelt gleich.", "Carla 0171105;"},
                    {"Ruf Carla an", "Carla anrufen?"},
                    {"Nein, im Büro", "Carla, Büro, anrufen?"}},
                   {{"Ruf Peter an", "Wen meinst du: Peter Alt oder Peter Neu?"},
                    {"Neu", "Für Peter Neu ist keine Telefonnummer hinterlegt."}},
                   {{"Ruf Tom an", "Wen meinst du: Tom Weber …108 oder Tom Weber …109?"},
                    {"Der zweite", "Tom Weber, Handy, anrufen?"},
                    {"Ja", "Ich rufe Tom Weber an. Dein Telefon klingelt gleich.", "Tom Weber 0171109;"}},
                   {{"Ruf an", "Wen soll ich anrufen?"}, {"Mama", mama}},
                   {{"Ruf Zacharias an", "Ich finde Zacharias nicht im Adressbuch."}},
               });
  // In English "her" is dropped from "No, her cell", which leaves the one word that names a phone.
  Expect("en",
         {{{"Call mom", "Call Helga Winter, home?"},
           {"No, her cell", "Call Helga Winter, mobile?"},
           {"Yes", "Calling Helga Winter. Your phone will ring in a moment.", "Helga Winter 0171102;"}},
          {{"Call Peter", "Who do you mean: Peter Alt or Peter Neu?"}, {"The first one", "Call Peter Alt, work?"}}});
}

// Confirmation is off here, yet "Helge" only sounds like Helga and is still read back. Choosing
// between the two Peters is enough, and no second question follows.
TEST_F(CallsTest, AreMadeAtOnceWhereNothingIsInDoubt) {
  Expect("de",
         {{{"Ruf Mama an", "Ich rufe Helga Winter an. Dein Telefon klingelt gleich.", "Helga Winter 030101;"}},
          {{"Ruf Helge Winter an", "Helga Winter, privat, anrufen?"}},
          {{"Ruf Peter an", "Wen meinst du: Peter Alt oder Peter Neu?"},
           {"Alt", "Ich rufe Peter Alt an. Dein Telefon klingelt gleich.", "Peter Alt 0171107;"}}},
         false);
  // Goes to the road directly, in the house that the last dialogue left behind, where confirmation
  // is off. The name is clear as well, so it is the delegation alone that brings up the question.
  core::Intent delegated = core::Read("call.start | person Mama | via_agent zededa");
  delegated.features = {"delegated"};
  const Context ctx = Context().With(house_->Request("")).With(core::Session());
  EXPECT_EQ(house_->road().Handle(ctx, delegated, 0).action.status, core::status::kClarify);
}

TEST_F(CallsTest, AreTheOwnersAlone) {
  // Changes one thing in a request that would otherwise lead to a question, and gives status and
  // reason as one text. Each case gets a house of its own.
  const auto outcome = [&](const std::function<void(core::Request&)>& change) {
    Begin(true);
    core::Request request = house_->Request("Ruf Mama an");
    change(request);
    const core::Card card = house_->Handle(request);
    return card.status + ": " + card.actions[0].reason;
  };
  EXPECT_EQ(outcome([](core::Request& request) { request.speaker.clear(); }),
            "inbox: calls only for the owner, not from a public room");
  EXPECT_EQ(outcome([](core::Request& request) { request.room_public = true; }),
            "inbox: calls only for the owner, not from a public room");
  // The speaker is known and the room is private in this case, so it gets past the first check and
  // stops only where a dialog is needed.
  EXPECT_EQ(outcome([](core::Request& request) { request.mode = core::mode::kOneWay; }),
            "inbox: one-way device: a call needs a dialog");
}

TEST_F(CallsTest, HideTheirNumbers) {
  Begin(true);
  // Looks through the whole written card, not just the spoken text, since the number could slip
  // out in any parameter.
  EXPECT_THAT(json::Write(Handle("Ruf Mama an")), testing::Not(testing::HasSubstr("030101")));
  const core::Card card = Handle("Ja");
  EXPECT_THAT(json::Write(card), testing::Not(testing::HasSubstr("030101")));
  // Compares all parameters, so a call that was left in them would fail the test too. The number
  // is cut to "…101", and "person" holds the id because she comes from the directory.
  const core::Params expected = {{"dialer", "phone"}, {"dry_run", false}, {"name", "Helga Winter"}, {"number", "…101"},
                                 {"person", "mum"},   {"phone", "home"},  {"spoken", "Mama"}};
  EXPECT_EQ(card.actions[0].params, expected);
  EXPECT_EQ(card.actions[0].target_id, "call-1");
  // The command and its "Ja" make a single entry between them.
  EXPECT_EQ(house_->cards().Recent("anna", "", house_->now).size(), 1U);

  // The failure comes only after the yes, as reading back does not touch the phone.
  phone_->is_busy = true;
  Handle("Ruf Mama an");
  EXPECT_EQ(Handle("Ja").spoken, "Der Anruf bei Helga Winter hat nicht geklappt.");
}

}  // namespace
}  // namespace kesp::pipeline
