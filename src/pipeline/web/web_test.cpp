/*
 * Runs whole requests through a test house whose translation is a fixed table and whose search is
 * a lambda. The first test checks what the search is asked and what a success, a failure and a
 * one-way failure leave on the card. The second lets two late answers overtake one another, with
 * two queues that fix the order of the threads.
 */
#include "pipeline/web/web.h"

#include <gmock/gmock.h>

#include <map>

#include "base/queue.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

using namespace std::chrono_literals;

// What a model makes of a sentence.
const std::map<std::string_view, std::vector<std::string_view>> kUnderstood = {
    {"Such im Netz, wer gewonnen hat", {"query.web | question wer gewonnen hat"}},
    {"Was gibt es Neues aus Wien?", {"query.news | topic Wien"}},
    {"Nachrichten aus Wien und aus Bonn", {"query.news | topic Wien", "query.news | topic Bonn"}},
};

// Each string of the table becomes one intent, in the order of the table. A sentence that is not
// listed makes at() throw, so a new test sentence needs its entry first.
Result<core::Understanding> Translate(const Context&, const core::Inquiry& inquiry) {
  core::Understanding understanding;
  for (const std::string_view told : kUnderstood.at(inquiry.request.text)) {
    understanding.intents.push_back(Read(told));
  }
  return understanding;
}

TEST(Web, AnswersQuestionsAndTellsTheNews) {
  std::string asked;
  // The search captures this by reference, so a later assignment changes what the next request
  // gets.
  Result<models::WebAnswer> answer = models::WebAnswer{.text = "Werder.",
                                                       .sources = {json::Object{{"url", "https://example.org"}}},
                                                       .queries = {"ergebnis"},
                                                       .by = "web"};
  House house([](Parts& parts) { parts.services.translate = Translate; });
  const auto search = [&](const Context&, const models::WebQuestion& question) {
    asked = Format("{}{} ({})", question.news ? "news: " : "", question.text, question.topic);
    return answer;
  };
  house.road().Add(std::make_unique<Web>(house.road(), search, 1h));

  const core::Card card = house.Handle(house.Request("Such im Netz, wer gewonnen hat"));
  EXPECT_EQ(asked, "wer gewonnen hat ()");
  EXPECT_EQ(Told(card), "query.web done: Werder.");
  // The keys stand in alphabetical order, not in the order in which they were set. No topic was
  // said, so none is listed.
  EXPECT_EQ(json::Write(json::Value(card.actions.front().params.values())),
            R"({"answered_by":"web","kind":"answer","queries":["ergebnis"],"question":"wer gewonnen hat",)"
            R"("sources":[{"url":"https://example.org"}],"text":"Werder."})");
  // The model found the topic Wien, yet the search gets the full sentence as its text and the
  // topic on its own.
  house.Handle(house.Request("Was gibt es Neues aus Wien?"));
  EXPECT_EQ(asked, "news: Was gibt es Neues aus Wien? (Wien)");

  house.now = house.now + 1h;  // or the same words would be a repeat
  answer = Error("too slow", DeadlinePassed());
  EXPECT_EQ(Told(house.Handle(house.Request("Such im Netz, wer gewonnen hat"))),
            "query.web error: Die Websuche hat zu lange gebraucht. Frag mich gleich nochmal.");
  // The error is the same as before, but nobody waits for a one-way request: it ends in the inbox,
  // and the reason keeps the error text.
  core::Request one_way = house.Request("Was gibt es Neues aus Wien?");
  one_way.mode = core::mode::kOneWay;
  const core::Card filed = house.Handle(one_way);
  EXPECT_EQ(Told(filed), "inbox inbox: Das kann ich gerade nicht beantworten. Ich hab's in den Eingangskorb gelegt.");
  EXPECT_EQ(filed.actions.front().reason, "answer failed: too slow");
}

TEST(Web, BringsEachLateAnswerToItsOwnQuestion) {
  std::vector<std::string> told;
  Queue<int> bonn_is_told(1);
  House house([&](Parts& parts) {
    parts.services.translate = Translate;
    parts.services.tell = [&](const core::Request&, std::string text) {
      // The text has to be stored before the push. The push releases the answer about Wien, which
      // then writes to the same vector.
      told.push_back(std::move(text));
      bonn_is_told.TryPush(1);
    };
  });
  Queue<int> card_is_stored(1);
  const auto search = [&](const Context& ctx, const models::WebQuestion& question) -> Result<models::WebAnswer> {
    // The second one is answered first.
    const Result<int> turn = (question.topic == "Bonn" ? card_is_stored : bonn_is_told).Pop(ctx);
    return models::WebAnswer{.text = question.topic + " feiert."};
  };
  // Neither search can end before the card is stored, so both outlast this millisecond and are
  // handed over.
  house.road().Add(std::make_unique<Web>(house.road(), search, 1ms));
  const core::Request request = house.Request("Nachrichten aus Wien und aus Bonn");
  EXPECT_EQ(Told(house.Handle(request)), "query.news handed_over, query.news handed_over: Moment, ich schau nach.");
  card_is_stored.TryPush(1);
  // Waits for both answers; before that, neither the card nor the list of told texts is complete.
  house.tasks().Join();

  const store::Cards::CardPtr card = house.cards().Card(request.id);
  EXPECT_EQ(Told(*card), "query.news done, query.news done: Moment, ich schau nach. Bonn feiert. Wien feiert.");
  // The first action is still the one for Wien, although its answer came last: an answer goes to
  // its own action, not to the next one that is open.
  EXPECT_EQ(card->actions.front().params.Text("text"), "Wien feiert.");
  EXPECT_THAT(told, testing::ElementsAre("Bonn feiert.", "Wien feiert."));
}

}  // namespace
}  // namespace kesp::pipeline
