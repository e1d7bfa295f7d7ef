/*
 * Tests the gateway with a transport that takes its answers from a queue, so that each test
 * decides when a turn can end. The turns sent go into a second queue, and what the gateway tells
 * late arrives as text in a third. Covered are answers in time, callers that leave, the end of the
 * tasks, and answers that race with the end of the wait.
 */
#include "agents/gateway.h"

#include <gmock/gmock.h>

#include <chrono>
#include <string>

#include "base/queue.h"
#include "base/text.h"

namespace kesp::agents {
namespace {

using namespace std::chrono_literals;

// Answers when it may.
class SlowTransport final : public Transport {
 public:
  explicit SlowTransport(Queue<Result<std::string>> answers, Queue<Turn> turns) : answers_(answers), turns_(turns) {}

  // Blocks until a test has queued an answer or the context ends, whose error TRY hands on. The
  // queued item is itself a result, so a test can also let the agent fail.
  Result<std::string> Ask(const Context& ctx, const Turn& turn) const override {
    turns_.TryPush(turn);
    Result<std::string> answer = TRY(answers_.Pop(ctx));
    return answer;
  }

 private:
  // Copies of a queue share their contents, so what the fixture pushes arrives here. Mutable
  // because Ask is const.
  mutable Queue<Result<std::string>> answers_;
  mutable Queue<Turn> turns_;
};

class GatewayTest : public testing::Test {
 protected:
  Result<core::AgentReply> Send(const core::AgentOptions& options, const Context& ctx = {}) {
    return gateway_.Send(ctx, "kesp-7", "Such ein Hotel", options);
  }

  std::string Late() {
    const Result<std::string> told = late_.Pop(Context().Within(10s));
    return told ? *told : "nothing";
  }

  Queue<Result<std::string>> answers_{10};
  Queue<Turn> turns_{10};
  // Has room for the late answers of all 100 turns in TellsEachAnswerOnce, as TryPush does not
  // wait for a free place.
  Queue<std::string> late_{1000};
  // Optional, so that a test can end the tasks while the gateway still stands.
  std::optional<Tasks> tasks_{std::in_place};
  Gateway gateway_{
      std::make_unique<SlowTransport>(answers_, turns_),
      [this](const core::Request& request, std::string_view conversation, const Result<std::string>& said) {
        late_.TryPush(Format("{} {} {}", request.id, conversation, said ? *said : said.error().text()));
      },
      *tasks_};
};

TEST_F(GatewayTest, AnswersInTime) {
  answers_.TryPush("In welcher Stadt?");
  const core::AgentReply reply = Send({.wait = 10s, .autonomous = true, .origin = "Küche", .voice = true}).value();
  EXPECT_EQ(reply.text, "In welcher Stadt?");
  EXPECT_TRUE(reply.question);
  EXPECT_FALSE(reply.pending);
  EXPECT_EQ(
      turns_.Pop({})->instructions,
      "Diese Nachricht kommt über den Sprachassistenten. Gerät/Raum: Küche. Die Antwort wird vorgelesen: 1–3 kurze "
      "Sätze, kein Markdown, keine Links, keine Tabellen. Wenn dir etwas Wichtiges fehlt, stell genau eine kurze "
      "Frage und beende die Antwort mit einem Fragezeichen. Arbeite autonom ohne Rückfragen und melde nur das "
      "Ergebnis.");
  // An error that comes in time is returned by the call itself, like an answer.
  answers_.TryPush(Error("refused"));
  EXPECT_EQ(Send({.wait = 10s}).error().text(), "refused");
}

TEST_F(GatewayTest, TellsLaterWhatTakesLong) {
  // No answer is queued yet, so the call can only come back as pending.
  EXPECT_TRUE(Send({.from = {.id = "r1"}})->pending);
  answers_.TryPush("Das Roma.");
  EXPECT_EQ(Late(), "r1 kesp-7 Das Roma.");

  // Whoever asks may leave before their time is over, and the agent works on.
  Cancellation caller((Context()));
  // Cancelled before the call, so that the 10 s of waiting are cut short at once.
  caller.Cancel();
  EXPECT_TRUE(Send({.wait = 10s, .from = {.id = "r2"}}, caller.context())->pending);
  answers_.TryPush(Error("refused"));
  EXPECT_EQ(Late(), "r2 kesp-7 refused");

  EXPECT_TRUE(Send({.quiet = true})->pending);
  EXPECT_TRUE(Send({.from = {.id = "r3"}})->pending);
  // Both turns are still waiting for an answer here, and this ends them.
  tasks_.reset();
  EXPECT_THAT(Late(), testing::StartsWith("r3 kesp-7 ")) << "the stop ends a turn, and what was quiet is not told";
}

// Of an answer that comes as its caller leaves, one of both hears, and only one.
TEST_F(GatewayTest, TellsEachAnswerOnce) {
  int in_time = 0;
  constexpr int kTurns = 100;
  // The waits grow from 0 to 99 microseconds, so that some may end before the answer comes, some
  // after it and some just as it comes.
  for (int turn = 0; turn < kTurns; ++turn) {
    answers_.TryPush("Fertig.");
    if (!Send({.wait = std::chrono::microseconds(turn)})->pending) ++in_time;
  }
  tasks_->Join();
  // After the join no turn can add anything, so a wait of zero finds all there is. The sum is 100
  // only if no answer was lost or told twice.
  int late = 0;
  while (late_.Pop(Context().Within({}))) ++late;
  EXPECT_EQ(in_time + late, kTurns);
}

}  // namespace
}  // namespace kesp::agents
