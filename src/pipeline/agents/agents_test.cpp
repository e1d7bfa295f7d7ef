/*
 * Checks work for agents from the spoken line to the card, with a scripted agent, fixed channels
 * and a lenient policy. Talk puts these into a House and plays a dialogue line by line, and the
 * tables compare what comes back. The scripted agent notes the conversation and the request of its
 * last call, and late answers and failures are sent with these, so such a line makes sense only
 * after a call. Its hook `meanwhile` runs inside the call, for things that happen while an agent
 * is still thinking. The last tests try the reading of receipts and the naming and finding of
 * tasks on their own.
 */
#include "pipeline/agents/agents.h"

#include <gtest/gtest.h>

#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include "pipeline/agents/tasks.h"
#include "pipeline/road/house_for_tests.h"
#include "store/task_register.h"

namespace kesp::pipeline {
namespace {

using namespace std::chrono_literals;

// Answers what it knows, and leaves the rest for later.
class Zededa final : public core::Agent {
 public:
  std::string Name() const override { return "zededa"; }

  // The order of the steps matters: the call is noted, the hook runs, then come the failures, and
  // the table is last. The text is searched rather than compared, because the work arrives with
  // the rules behind it and a message arrives inside an instruction. What no row knows stays
  // pending.
  Result<core::AgentReply> Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                const core::AgentOptions& options) override {
    constexpr std::pair<std::string_view, std::string_view> kAnswers[] = {
        {"such ein Hotel", "In welcher Stadt?"}, {"find a hotel", "In which city?"},
        {"such ein Boot", "FAILED: kein Hafen"}, {"such ein Rad", "WORKING: fragt den Laden"},
        {"in Rom", "Das Roma hat noch Zimmer."}, {"bin da", "> **SENT** 42"},
        {"bin weg", "FAILED: Nummer unbekannt"}, {"bin krank", "Ich kümmere mich darum."},
    };
    // Noted before the hook runs, since a late answer played by the hook goes to this conversation
    // and this request.
    told.emplace_back(text);
    talk = conversation;
    from = options.from;
    if (meanwhile) meanwhile(ctx);
    // Looked at after the hook, so that a hook can stop the very call that it runs in.
    if (!ctx.Alive()) return ctx.Alive().error();
    // The two errors differ in what is known afterwards. With the first the work has not reached
    // the agent; with AnswerLost it may have, so Talk treats the call as one whose answer comes
    // later.
    if (text.contains("vergiss alles")) return Error("connection refused");
    if (text.contains("Funkloch")) return Error("connection broken", core::AnswerLost());
    for (const auto& [work, answer] : kAnswers) {
      // Without time to wait no row is taken, and even known work stays pending. That is the case
      // in one-way mode, where Talk passes a wait of zero.
      if (!text.contains(work) || options.wait == Duration()) continue;
      return core::AgentReply{.text = std::string(answer), .question = answer.ends_with('?')};
    }
    return core::AgentReply{.pending = true};
  }

  std::function<void(const Context&)> meanwhile;  // what happens before it answers
  std::vector<std::string> told;
  std::string talk;
  core::Request from;
};

// Anna and Carla are on WhatsApp, and Ben is nowhere.
class ChannelsForTests final : public core::Channels {
 public:
  // Whatever channel is asked for, the route is WhatsApp. Asked for another one, it also names
  // that one in `missing`, which lets the reply say that Carla has no Telegram before it offers
  // WhatsApp. An empty channel means no wish, so nothing is missing.
  std::optional<core::Route> Find(std::string_view person, std::string_view channel) const override {
    if (person != "anna" && person != "carla") return std::nullopt;
    const bool is_missing = !channel.empty() && channel != "whatsapp";
    return core::Route{.channel = "whatsapp",
                       .agent = "zededa",
                       .name = text::Capitalized(person),
                       .missing = is_missing ? std::string(channel) : ""};
  }
  // For Carla and "bin da" this gives "whatsapp to Carla: bin da", in which the scripted agent
  // finds its row "bin da".
  std::string Instruction(const core::Route& route, std::string_view message, std::string_view) const override {
    return Format("{} to {}: {}", route.channel, route.name, message);
  }
  core::MessageLevel MinLevel() const override { return "J"; }
};

// Everybody may do everything, but strangers have no work for agents.
class Trusting final : public core::Decider {
 public:
  // The stranger is turned away before missing values are looked at, so nobody is asked for
  // details of work that will be rejected anyway. An agent.reply is not held back here, whoever
  // speaks.
  core::Decision Decide(const core::DecideInput& input) const override {
    if (input.intent.capability == "agent.delegate" && input.request.speaker.empty()) {
      return {.verdict = core::Verdict::kReject};
    }
    return {.verdict = input.missing.empty() ? core::Verdict::kExecute : core::Verdict::kAsk, .level = "S"};
  }
};

// One device, and all that it hears.
class Talk final {
 public:
  explicit Talk(std::string_view language = "de", std::string_view mode = core::mode::kInteractive)
      : language_(language), mode_(mode) {
    // The road takes ownership, and the plain pointer is kept beside it because LateAnswer,
    // LateFailure and FollowUp are called on Agents itself. It stays valid as long as the house
    // does.
    auto agents =
        std::make_unique<Agents>(house.road(), AgentParts{.tasks = tasks, .agents = {&zededa}, .channels = &channels});
    agents_ = agents.get();
    house.road().Add(std::move(agents));
  }

  // What follows from a line. That is the card of an utterance, and what the device is told after "< " and a late
  // answer, "! " and a late failure, "/" when a call has reached its own limit, or "+" and minutes that pass.
  std::string Play(std::string_view line) {
    // Cleared only at the start of a line. When a hook plays a line of its own inside an
    // utterance, what that one told is still there after the utterance has ended.
    told_.clear();
    // A line needs at least one character, since substr(1) throws on an empty one. For an
    // utterance `rest` is not used.
    const std::string_view rest = line.substr(1);
    if (line.starts_with('<')) {
      agents_->LateAnswer(zededa.from, "zededa", zededa.talk, rest);
    } else if (line.starts_with('!')) {
      agents_->LateFailure(zededa.from, "zededa", zededa.talk, Error(std::string(rest)));
    } else if (line.starts_with('/')) {
      // A context without any time left supplies the genuine error of a call that ran out. It has
      // to differ from the plain errors of "!": after "/" the task goes on and nothing is told.
      agents_->LateFailure(zededa.from, "zededa", zededa.talk, Context().Within({}).Alive().error());
    } else if (line.starts_with('+')) {
      // The whole time passes at once and is followed by a single round: "+2" is one FollowUp
      // after two minutes, not two of them, and "+0" is a round without any time passing.
      house.now = house.now + std::chrono::minutes(std::stoi(std::string(rest)));
      agents_->FollowUp({});
    } else {
      // Kept after the line, because tests look up its card by `last.id`. The lines with a sign
      // leave it alone, so it remains the latest utterance.
      last = house.Request(line);
      last.language = language_;
      last.mode = mode_;
      return Told(house.Handle(last));
    }
    return told();
  }

  const Agents& agents() const { return *agents_; }
  std::string told() const { return text::Join(told_, " / "); }  // since the last line began

  // These stand before the house, so they are destroyed after it. The Agents on its road refer to
  // the agent, the channels and the tasks until the end.
  Zededa zededa;
  ChannelsForTests channels;
  store::TaskRegister tasks;
  core::Request last;
  std::vector<std::string> kept;  // in the inbox
  const Trusting policy;
  House house{[this](Parts& parts) {
                parts.services.tell = [this](const core::Request&, std::string text) {
                  // Late answers and rounds of FollowUp may tell something from several threads at
                  // once, as in KeepWhatIsDone.
                  const std::unique_lock lock(mutex_);
                  told_.push_back(std::move(text));
                };
                parts.inbox = [this](const Context& ctx, std::string_view, const core::Action&) {
                  // What is put into the inbox has to arrive even when the call behind it was
                  // stopped, so the context must be alive here. KeepWhatDoesNotReachThem cancels a
                  // call to try this.
                  EXPECT_TRUE(ctx.Alive());
                  kept.push_back(ctx.Get<core::Request>()->text);
                  return Result<std::string>("");
                };
              },
              &policy};

 private:
  const std::string language_;
  const core::Mode mode_;
  std::mutex mutex_;  // guards `told_`
  std::vector<std::string> told_;
  Agents* agents_ = nullptr;
};

// One dialogue. Each pair is a line for Talk::Play and what it returns, where an empty string
// means that nothing may be told. `shows` says in a failure what the dialogue is about.
struct Conversation {
  std::string_view shows;
  std::vector<std::pair<std::string_view, std::string_view>> lines;
  std::string_view language = "de";
  std::string_view mode = core::mode::kInteractive;
};

// Silence is counted from the last word of the agent. In "who is silent is asked once" minutes 9
// and 10 pass quietly, WORKING at minute 10 starts the count again, 19 and 20 are quiet too, and
// the notice comes at 21. The round at 22 adds nothing, yet an answer after that is still told.
TEST(Agents, Conversations) {
  constexpr std::string_view kWhere = "agent.delegate done: In welcher Stadt?";
  // Two ways lead to this card: "vergleich die Angebote" is in no row of the scripted agent and
  // stays pending, while "such ein Rad" is answered at once, but with WORKING.
  constexpr std::string_view kMoment = "agent.delegate handed_over: Moment, ich frag Zededa.";
  constexpr std::string_view kCompare = "Zededa: vergleich die Angebote";
  constexpr std::string_view kOneWay = core::mode::kOneWay;
  const Conversation conversations[] = {
      {"what an agent asks is answered to it",
       {{"Sag Zededa: such ein Hotel", kWhere},
        {"in Rom", "agent.reply done: Das Roma hat noch Zimmer."},
        {"Ja", "none discarded"},
        {"Sag Zededa: such ein Hotel, bitte", kWhere},
        {"Das war’s", "agent.reply done: Okay."},
        {"Ja", "none discarded"}}},
      {"what comes late is told once",
       {{kCompare, kMoment},
        {"Wie weit ist Zededa?", "agent.status done: Zededa ist noch an „vergleich die Angebote“ dran."},
        {"< Das zweite ist besser.", "Das zweite ist besser."},
        {"Wie bitte?", "system.repeat done: Das zweite ist besser."},
        {"< Das zweite ist besser.", ""},
        {"< FAILED unknown task", ""},
        {"! connection lost", ""},
        {"+20", ""},
        {"Was hat Zededa zu den Angeboten?",
         "agent.status done: Zededa ist fertig mit „vergleich die Angebote“: Das zweite ist besser."}}},
      {"a question that comes late can be answered",
       {{kCompare, kMoment},
        {"< Welche?", "Zededa fragt: Welche?"},
        {"< Welche?", ""},
        {"Die von gestern", "agent.reply handed_over: Moment, ich frag Zededa."},
        {"< Das zweite ist besser.", "Das zweite ist besser."}}},
      {"it never takes the place of one of kesp's own",
       {{kCompare, kMoment},
        {"Termin beim Friseur", "event.create clarify: Wann?"},
        {"< Welche?", "Zededa fragt: Welche?"},
        {"Am Freitag um 9", "event.create done: Termin übermorgen um 9 Uhr eingetragen."},
        {"Wie weit ist Zededa?", "agent.status done: Zededa fragt: Welche?"},
        {"Die von gestern", "agent.reply handed_over: Moment, ich frag Zededa."}}},
      {"who is silent is asked once",
       {{kCompare, kMoment},
        {"+9", ""},
        {"+1", ""},
        {"< WORKING: liest noch", ""},
        {"+9", ""},
        {"+1", ""},
        {"+1", "Zededa hat sich zu „vergleich die Angebote“ nicht gemeldet."},
        {"+1", ""},
        {"< Das zweite ist besser.", "Das zweite ist besser."}}},
      {"work may take longer than a call, and be told in Markdown",
       {{kCompare, kMoment},
        {"/", ""},
        {"Wie weit ist Zededa?", "agent.status done: Zededa ist noch an „vergleich die Angebote“ dran."},
        {"+10", ""},
        {"< **Das zweite** ist [besser](https://shop.example/2).", "Das zweite ist besser."}}},
      {"what has failed can still turn out well",
       {{kCompare, kMoment},
        {"< FAILED: kein Zugriff", "Bei „vergleich die Angebote“ ist etwas schiefgegangen. Kein Zugriff."},
        {"< FAILED: kein Zugriff", ""},
        {"! connection refused", ""},
        {"< Das zweite ist besser.", "Das zweite ist besser."},
        {"< ", ""},
        {"Sag Zededa: such ein Boot", "agent.delegate error: Das hat nicht geklappt. Kein Hafen."},
        {"Sag Zededa: such ein Rad", kMoment},
        {"< ", "Bei „such ein Rad“ ist etwas schiefgegangen."}}},
      {"what has only lost its answer is asked about",
       {{"Sag Zededa: such im Funkloch", "agent.delegate handed_over: Moment, ich frag Zededa."},
        {"+10", ""},
        {"! connection refused", ""},
        {"< Nichts.", "Nichts."}}},
      {"who says goodbye is waited for no more",
       {{"Sag Zededa: such ein Hotel", kWhere},
        {"Danke", "agent.reply done: Okay."},
        {"< In welcher Stadt denn?", ""},
        {"Wie weit ist Zededa?", "agent.status done: Zededa ist fertig mit „such ein Hotel“: In welcher Stadt?"}}},
      {"in English",
       {{"Ask Zededa to find a hotel", "agent.delegate done: In which city?"},
        {"Berlin", "agent.reply handed_over: One moment, asking Zededa."},
        {"< Which district?", "Zededa asks: Which district?"},
        {"That's it", "agent.reply done: Okay."}},
       "en-US"},
      {"nobody can answer from afar",
       {{"Sag Zededa: such ein Hotel", "agent.delegate handed_over: Ich geb das an Zededa. Ich sag Bescheid."},
        {"< In welcher Stadt?", "Zededa fragt: In welcher Stadt?"}},
       "de",
       kOneWay},
  };
  // Each dialogue gets a Talk of its own, so no open question, task or clock carries over. Within
  // one the lines build on each other and cannot be reordered.
  for (const auto& [shows, lines, language, mode] : conversations) {
    Talk talk(language, mode);
    for (const auto& [line, follows] : lines) EXPECT_EQ(talk.Play(line), follows) << shows << ": " << line;
  }
}

// The first line of a message only yields a draft; the agent is called after the "Ja". Its answer
// then needs a receipt: "> **SENT** 42" completes the card, whereas "Ich kümmere mich darum."
// contains none and leaves the message waiting for one.
TEST(Agents, SendMessages) {
  constexpr std::string_view kReadBack = "message.send draft: Per WhatsApp an Carla: „bin da“. Abschicken?";
  // The card while no receipt is there, be it that the answer is pending, was lost or says neither
  // SENT nor FAILED.
  constexpr std::string_view kWaits =
      "message.send handed_over: Die Nachricht an Carla ist bei Zededa. Ich sag Bescheid, sobald sie raus ist.";
  const Conversation conversations[] = {
      {"after a yes",
       {{"Schreib Carla: bin da", kReadBack}, {"Ja", "message.send done: Nachricht an Carla per WhatsApp geschickt."}}},
      {"an agent may refuse",
       {{"Schreib Carla: bin weg", "message.send draft: Per WhatsApp an Carla: „bin weg“. Abschicken?"},
        {"Ja", "message.send error: Die Nachricht an Carla ist nicht rausgegangen: Nummer unbekannt."}}},
      {"what breaks is no reason to read out",
       {{"Schreib Carla: vergiss alles", "message.send draft: Per WhatsApp an Carla: „vergiss alles“. Abschicken?"},
        {"Ja", "message.send error: Die Nachricht an Carla ist nicht rausgegangen."},
        {"Schreib Carla: komme", "message.send draft: Per WhatsApp an Carla: „komme“. Abschicken?"},
        {"Ja", kWaits},
        {"! connection lost", "Die Nachricht an Carla ist nicht rausgegangen."}}},
      {"nobody is on the channel that was asked for",
       {{"Schreib Carla per Telegram: bin da",
         "message.send clarify: Für Carla ist kein Telegram hinterlegt. Per WhatsApp an Carla: „bin da“. Abschicken?"},
        {"Ja", "message.send done: Nachricht an Carla per WhatsApp geschickt."}}},
      {"no channel reaches them", {{"Schreib Ben: bin da", "message.send done: Nachricht an Ben geschickt."}}},
      {"when its answer is lost, nobody knows yet",
       {{"Schreib Carla: bin im Funkloch", "message.send draft: Per WhatsApp an Carla: „bin im Funkloch“. Abschicken?"},
        {"Ja", kWaits},
        {"+2", ""},
        {"! connection refused", ""},
        {"+1", "Zededa hat die Nachricht an Carla nicht bestätigt. Ob sie raus ist, weiß ich nicht."}}},
      {"a receipt comes late, and none for the same message after it",
       {{"Schreib Carla: komme", "message.send draft: Per WhatsApp an Carla: „komme“. Abschicken?"},
        {"Ja", kWaits},
        {"< Moment …", ""},
        {"< SENT 42", "Nachricht an Carla per WhatsApp geschickt."},
        {"< FAILED unknown task", ""},
        {"+5", ""},
        {"Wie weit ist Zededa?", "agent.status done: Zededa ist fertig mit „Carla: komme“."}}},
      {"without one the agent is asked, and then the user told",
       {{"Schreib Carla: bin krank", "message.send draft: Per WhatsApp an Carla: „bin krank“. Abschicken?"},
        {"Ja", kWaits},
        {"+0", ""},
        {"+1", "Zededa hat die Nachricht an Carla nicht bestätigt. Ob sie raus ist, weiß ich nicht."},
        {"< SENT", "Nachricht an Carla per WhatsApp geschickt."}}},
      {"an agent is asked for one",
       {{"Sag Zededa: schreib Carla: bin da", kReadBack}, {"Nein", "message.send discarded: Okay, verworfen."}}},
      {"nobody can say yes from afar",
       {{"Schreib Carla: bin da", "message.send draft: Die Nachricht an Carla liegt als Entwurf bereit."}},
       "de",
       core::mode::kOneWay},
  };
  for (const auto& [shows, lines, language, mode] : conversations) {
    Talk talk(language, mode);
    for (const auto& [line, follows] : lines) EXPECT_EQ(talk.Play(line), follows) << shows << ": " << line;
  }
}

// The receipt may come during the call or after it, and the card must end up the same: done, with
// both sentences in this order, even when the receipt was there before the call returned.
TEST(Agents, ReceiptsJoinTheCard) {
  for (const bool is_early : {false, true}) {
    Talk talk;
    talk.Play("Schreib Carla: komme");
    // The agent is not called before the "Ja", so the hook can be set after the first line.
    if (is_early) talk.zededa.meanwhile = [&](const Context&) { talk.Play("< SENT 42"); };
    talk.Play("Ja");
    if (!is_early) talk.Play("< SENT 42");
    // A late receipt leaves `last` alone, so this is the card of the "Ja" that sent the message.
    const store::Cards::CardPtr card = talk.house.cards().Card(talk.last.id);
    EXPECT_EQ(Told(*card),
              "message.send done: Die Nachricht an Carla ist bei Zededa. Ich sag Bescheid, sobald sie raus ist. "
              "Nachricht an Carla per WhatsApp geschickt.");
    // The text behind SENT becomes the target of the action, and the message keeps its own words.
    EXPECT_EQ(card->actions.front().target_id, "42");
    EXPECT_EQ(card->actions.front().params.Text("text"), "komme");
  }
}

// An agent may answer a call and send the same answer after it.
TEST(Agents, AreHeardOnce) {
  const struct {
    std::vector<std::string_view> said;
    std::string_view late;
    std::string_view told;
  } cases[] = {
      {{"Sag Zededa: such ein Hotel"},
       "< In welcher Stadt?",
       "agent.delegate handed_over: Moment, ich frag Zededa. / Zededa fragt: In welcher Stadt?"},
      {{"Sag Zededa: vergiss alles"},
       "< Vergessen.",
       "agent.delegate handed_over: Moment, ich frag Zededa. / Vergessen."},
      {{"Schreib Carla: bin da", "Ja"},
       "< SENT 42",
       "message.send handed_over: Die Nachricht an Carla ist bei Zededa. Ich sag Bescheid, sobald sie raus ist. / "
       "Nachricht an Carla per WhatsApp geschickt."},
      {{"Schreib Carla: vergiss alles", "Ja"},
       "< SENT 42",
       "message.send handed_over: Die Nachricht an Carla ist bei Zededa. Ich sag Bescheid, sobald sie raus ist. / "
       "Nachricht an Carla per WhatsApp geschickt."},
  };
  for (const auto& [said, late, told] : cases) {
    Talk talk;
    // The late answer overtakes the call: it is told first, and only then does Send return with
    // the same answer or with an error. Neither may be told again, so the card only says handed
    // over.
    talk.zededa.meanwhile = [&](const Context&) { talk.Play(late); };
    std::string heard;
    for (const std::string_view line : said) heard = talk.Play(line);
    // The card stands first in the expected text although the late answer was told before it,
    // since `heard` is what the last line returned and told() is read afterwards.
    EXPECT_EQ(Format("{} / {}", heard, talk.told()), told) << said.front();
  }
}

// The agent answers in the very round in which it is given up.
TEST(Agents, KeepWhatIsDone) {
  // Whichever thread comes first, the one receipt has to win: neither a round that gives the task
  // up nor an agent that no longer knows it may undo a message that was sent.
  Talk talk;
  talk.Play("Schreib Carla: komme");
  talk.Play("Ja");
  talk.Play("+2");
  // The clock is moved by hand and not with "+1", as that would run a round here and give the task
  // up before the threads start.
  talk.house.now = talk.house.now + 1min;
  Tasks agents;
  for (int i = 0; i < 8; ++i) {
    agents.Go("agent", [&, i](const Context& ctx) {
      // Of the eight threads 0, 2, 4 and 6 run a round, 5 brings the receipt, and 1, 3 and 7
      // report an unknown task.
      if (i % 2 == 0) return talk.agents().FollowUp(ctx);
      talk.agents().LateAnswer(talk.last, "zededa", talk.zededa.talk, i == 5 ? "SENT 42" : "FAILED unknown task");
    });
  }
  // The threads use `talk` by reference, so the results are read only after all of them have
  // ended.
  agents.Join();
  EXPECT_EQ(talk.tasks.Recent("", 1).front().status, core::task_status::kDone);
  EXPECT_EQ(talk.house.cards().Card(talk.last.id)->status, core::status::kDone);
}

// A second command is handled in the middle of the agent's call. If the call kept the device's
// turn to itself, the light would have to wait for an agent that is itself waiting for the light.
TEST(Agents, LeaveTheDeviceFree) {
  Talk talk;
  talk.zededa.meanwhile = [&](const Context&) {
    talk.zededa.meanwhile = nullptr;
    EXPECT_EQ(talk.Play("Licht an"), "device.on done: Okay.");
  };
  EXPECT_EQ(talk.Play("Sag Zededa: such ein Hotel"), "agent.delegate done: In welcher Stadt?");
}

// A voice that only answers is often not known.
TEST(Agents, TakeAnswersButNoWorkFromStrangers) {
  // Both are said while the agent's question is open. "in Rom" answers it and goes on as an
  // agent.reply, but the second names the agent and is new work, which the policy rejects without
  // a speaker.
  for (const auto& [said, card] :
       {std::pair("in Rom", "agent.reply done: Das Roma hat noch Zimmer."),
        std::pair("Zededa: lies die Post vor", "agent.delegate rejected: Das mache ich so nicht.")}) {
    Talk talk;
    talk.Play("Sag Zededa: such ein Hotel");
    // Built by hand rather than with Play, because the speaker has to be removed before the
    // request is handled.
    core::Request request = talk.house.Request(said);
    request.speaker.clear();
    EXPECT_EQ(Told(talk.house.Handle(request)), card);
  }
}

// Work that an agent never got must not be lost. Four ways are tried: a refused call, a refused
// answer to a question, a call that is stopped, and a failure that comes late.
TEST(Agents, KeepWhatDoesNotReachThem) {
  constexpr std::string_view kSaved = "inbox: Zededa ist gerade nicht erreichbar. Ich hab's gespeichert.";
  const std::vector<std::string> said = {"Sag Zededa: vergiss alles", "Sag Zededa: such ein Hotel",
                                         "Sag Zededa: such ein Hotel vergiss alles", "Sag Zededa: vergleich"};
  Talk talk;
  EXPECT_EQ(talk.Play(said[0]), Format("agent.delegate {}", kSaved));

  talk.Play(said[1]);
  // The words "vergiss alles" alone would say little in the inbox. What is kept is said[2], the
  // first request joined with this answer, although nobody says that sentence as a whole.
  EXPECT_EQ(talk.Play("vergiss alles"), Format("agent.reply {}", kSaved)) << "with what led to it";

  Cancellation call{{}};
  // Stops the call from inside, after the agent was told and before it answers.
  talk.zededa.meanwhile = [&](const Context&) { call.Cancel(); };
  EXPECT_EQ(Told(talk.house.Handle(talk.house.Request(said[1]), call.context())), Format("agent.delegate {}", kSaved))
      << "at the stop";

  // The hook would go on cancelling `call`; the last case needs an agent that simply leaves its
  // answer for later.
  talk.zededa.meanwhile = nullptr;
  talk.Play(said[3]);
  EXPECT_EQ(talk.Play("! connection refused"),
            "Bei „vergleich“ ist etwas schiefgegangen. Hab ich in den Eingangskorb gelegt.");
  // The card had said handed over; the late failure changes it as well, not just what the device
  // is told.
  EXPECT_EQ(talk.house.cards().Card(talk.last.id)->status, core::status::kInbox);
  // In the order in which they failed, so the joined sentence comes before the stopped call.
  EXPECT_EQ(talk.kept, (std::vector<std::string>{said[0], said[2], said[1], said[3]}));
}

// Which rule an agent hears depends on the mode, the language and the work itself: "selbstständig"
// in an interactive request brings the same rule as one-way mode, in which nobody could be asked.
TEST(Agents, AreToldTheRules) {
  const struct {
    std::string_view language;
    std::string_view mode;
    std::string_view work;
    std::string_view rule;
  } cases[] = {
      {"de", core::mode::kInteractive, "such ein Hotel", "[kesp] Aktionen nach außen"},
      {"de", core::mode::kInteractive, "such selbstständig ein Hotel", "[kesp] Dieser Auftrag"},
      {"de", core::mode::kOneWay, "such ein Hotel", "[kesp] Dieser Auftrag"},
      {"en-US", core::mode::kInteractive, "find a hotel", "[kesp] Outward actions"},
  };
  for (const auto& [language, mode, work, rule] : cases) {
    Talk talk(language, mode);
    talk.Play(Format("Zededa: {}", work));
    // Asserted, as front() below needs an element.
    ASSERT_EQ(talk.zededa.told.size(), 1) << work;
    EXPECT_TRUE(talk.zededa.told.front().starts_with(Format("{}\n\n{}", work, rule))) << talk.zededa.told.front();
  }
  const core::Request request{.mode = core::mode::kInteractive};
  // Work and rule are both trimmed and joined by an empty line. A rule that is given replaces the
  // built-in one.
  EXPECT_EQ(WithRule("zededa", " x ", request, {.interactive = " Frag! "}), "x\n\nFrag!");
  // Without rules of its own "coder" gets the bare work, while "zededa" was told the built-in ones
  // in the cases above.
  EXPECT_EQ(WithRule("coder", "x", request, {}), "x");
}

// "Und nach Wien?" means nothing to an agent that hasn't heard the question before it. The stubs
// answer the first question themselves and name the agent as soon as there is a history, so the
// work has to carry both sentences.
TEST(Agents, HearWhatAFollowUpIsAbout) {
  House house([](Parts& parts) {
    parts.services.translate = [](const Context&, const core::Inquiry&) { return core::Understanding(); };
    parts.services.answer = [](const Context&, const core::Inquiry& inquiry) {
      return inquiry.history.empty() ? core::Answer{.kind = "answer", .text = "200 Euro."}
                                     : core::Answer{.kind = "agent"};
    };
  });
  Zededa zededa;
  store::TaskRegister tasks;
  house.road().Add(std::make_unique<Agents>(house.road(), AgentParts{.tasks = tasks, .agents = {&zededa}}));
  for (const std::string_view said : {"Was kostet ein Flug nach Rom?", "Und nach Wien?", "Ja"}) {
    house.Handle(house.Request(said));
  }
  // One call for three lines: the first is answered without the agent, and the "Ja" must not send
  // the work a second time.
  ASSERT_EQ(zededa.told.size(), 1);
  EXPECT_TRUE(zededa.told.front().starts_with("Was kostet ein Flug nach Rom? Und nach Wien?")) << zededa.told.front();
}

TEST(Agents, MayBeOnTheBus) {
  // No agent is connected in either round, so Delegate finds none and hands the work out. The two
  // rounds differ in whether the bus takes it.
  for (const bool is_there : {true, false}) {
    std::vector<std::string> published;
    House house([&](Parts& parts) {
      parts.services.hand_out = [&, is_there](const Context&, std::string_view subject, const std::string& id,
                                              const json::Value& work) -> Result<> {
        // Noted before the result is chosen, so the same entry is expected when the bus refuses:
        // the attempt was made once, and the work then went to the inbox.
        published.push_back(Format("{} {} {}", subject, id, work["params"]["text"].TextOrEmpty()));
        return is_there ? Result<>() : Error("away");
      };
    });
    store::TaskRegister tasks;
    house.road().Add(std::make_unique<Agents>(house.road(), AgentParts{.tasks = tasks}));
    const core::Card card = house.Handle(house.Request("Sag Zededa: such ein Hotel"));
    EXPECT_EQ(Told(card), is_there ? "agent.delegate handed_over: Ich geb das an Zededa. Ich sag Bescheid."
                                   : "agent.delegate inbox: Hab ich in den Eingangskorb gelegt.");
    EXPECT_EQ(published, std::vector<std::string>{"kesp.command.agent.delegate r1#0 such ein Hotel"});
  }
}

// Expected values are written as "+" for sent or "-" for failed, followed by the text, and as an
// empty string for no receipt. Of several receipts the last counts: "FAILED busy" and then "SENT
// 42" gives "+42". Only the capital word by itself is taken, so "SENTINEL" and "sent 42" give
// none.
TEST(Agents, AnswerInOneLine) {
  const struct {
    std::string_view answer;
    std::string_view receipt;
  } cases[] = {
      {"SENT", "+"},
      {"Fertig.\n> **SENT**: 42\n", "+42"},
      {"`FAILED: no: number`", "-no: number"},
      {"FAILED busy\nSENT 42", "+42"},
      {"SENT 42\nFAILED busy", "-busy"},
      {"SENTINEL", ""},
      {"sent 42", ""},
      {"", ""},
  };
  for (const auto& [answer, expected] : cases) {
    const std::optional<Receipt> receipt = ReceiptIn(answer);
    EXPECT_EQ(receipt ? (receipt->is_sent ? "+" : "-") + receipt->text : "", expected) << answer;
  }
}

TEST(Agents, TasksAreFoundByTheirWords) {
  // Polite words at the front and the second half after "und" are dropped from the name. When
  // nothing but such words was said, the name is empty.
  EXPECT_EQ(TaskName("Bitte mal kurz die Rechnung an die Firma schicken und dann aufräumen."),
            "die Rechnung an die Firma schicken");
  EXPECT_EQ(TaskName("bitte mal"), "");

  store::TaskRegister tasks;
  // The name also serves as the id, so the names have to differ. The assertion leaves only this
  // lambda, not the test.
  const auto add = [&](const char* name, const char* speaker, const char* status) {
    ASSERT_TRUE(tasks.Save({.id = name, .name = name, .speaker = speaker, .status = status}));
  };
  add("Rechnung an die Firma schicken", "anna", "done");
  add("Rechnungen prüfen", "anna", "running");
  add("Flug buchen", "anna", "running");
  add("Geschenk für Anna suchen", "ben", "running");
  const struct {
    std::string_view speaker;
    std::string_view topic;
    std::string_view found;
  } cases[] = {
      {"anna", "der Rechnung", "Rechnung an die Firma schicken, Rechnungen prüfen"},
      {"anna", "", "Rechnungen prüfen, Flug buchen"},
      {"anna", "Geschenk", ""},
      {"", "", ""},
      {"ben", "", "Geschenk für Anna suchen"},
  };
  // With a topic finished tasks are found too, and "der Rechnung" also matches "Rechnungen".
  // Without one only Anna's running tasks are listed. Ben's present stays hidden from her, and an
  // empty speaker finds nothing.
  for (const auto& [speaker, topic, expected] : cases) {
    std::vector<std::string> names;
    for (const core::Task& task : FindTasks(tasks, speaker, topic)) names.push_back(task.name);
    EXPECT_EQ(text::Join(names, ", "), expected) << topic;
  }
}

}  // namespace
}  // namespace kesp::pipeline
