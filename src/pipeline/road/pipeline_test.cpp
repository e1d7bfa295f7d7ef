/*
 * Drives whole requests through a house and compares the cards, mostly as one line of
 * capabilities, statuses and spoken words. A table plays the model and small domains play the
 * clock, a slow search and a part that breaks, so the outcomes do not hang on the outside world.
 * Time passes only when a test moves `house.now`, which is how the windows for repeats, dialogue
 * and sessions are tried. Tests with threads use a queue to hold a request at a known point, and
 * join the tasks before they look at what those wrote.
 */
#include "pipeline/road/pipeline.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <stdexcept>

#include "base/queue.h"
#include "pipeline/road/history.h"
#include "pipeline/road/house_for_tests.h"
#include "pipeline/road/repeat.h"

namespace kesp::pipeline {
namespace {

using namespace std::chrono_literals;

// What the rules leave, and several commands at once.
const std::map<std::string_view, std::vector<std::string_view>> kTranslations = {
    {"Milch auf die Liste, und der Friseur", {"todo.create | title Milch", "event.create | title Friseur"}},
    {"Friseur und Zahnarzt eintragen", {"event.create | title Friseur", "event.create | title Zahnarzt"}},
    {"Ich brauche noch fünf Dinge",
     {"todo.create | title A", "todo.create | title B", "todo.create | title C", "todo.create | title D",
      "todo.create | title E"}},
    {"Lies mir alles vor, und trag den Friseur ein", {"query.todos", "event.create | title Friseur"}},
    {"Trag den Friseur ein, und lies mir alles vor", {"event.create | title Friseur", "query.todos"}},
    {"Lies mir alles zweimal vor", {"query.todos", "query.todos"}},
    {"Wibble wobble", {}},
    {"Erinner mich nicht an den Müll", {"reminder.create | title den Müll"}},
    {"Und am Freitag?", {"query.calendar | time am Freitag"}},
    {"Was gibt es Neues in der Welt?", {"query.news"}},
    {"Such im Netz, wer gewonnen hat", {"query.web | question wer gewonnen hat"}},
    {"Milch auf die Liste, und such im Netz, wer gewonnen hat",
     {"todo.create | title Milch", "query.web | question wer gewonnen hat"}},
    {"Wie spät ist es?", {"query.time | what time"}},
    {"Wie spät ist es in New York?", {"query.time | what time | place New York"}},
    {"Wie spät ist es in Atlantis?", {"query.time | what time | place Atlantis"}},
    {"Mach das Licht im Bad aus und sag mir, wie spät es ist", {"device.off | area Bad", "query.time | what time"}},
    {"Wie spät ist es in Tokio, und mach das Licht im Bad aus", {"query.time | what time", "device.off | area Bad"}},
    {"Wie viele Tage sind es in diesem Jahr noch bis Ostern?", {"query.time | what days_until | until Ostern"}},
};

// A sentence with an empty list is understood to mean nothing, one that is missing is a failure.
// The pipeline treats them differently: "Wibble wobble" is kept once, and "Mach es gemütlich" is
// tried anew.
Result<core::Understanding> Translate(const Context&, const core::Inquiry& inquiry) {
  const auto known = kTranslations.find(inquiry.request.text);
  if (known == kTranslations.end()) return Error("who knows");
  core::Understanding understanding{.model = "fake"};
  for (const std::string_view told : known->second) understanding.intents.push_back(Read(told));
  return understanding;
}

// Tells the time of a zone, as its request does.
class Watch final : public Domain {
 public:
  std::vector<std::string_view> Capabilities() const override { return {"query.time"}; }
  // Leaves `say` alone, so the spoken sentence is made from these params.
  std::optional<Reply> Handle(Command command) const override {
    core::Params& params = command.action.params;
    for (const char* const slot : {"place", "what", "zone"}) params.Set(slot, command.Said(slot));
    // From the request and not from a clock, so that a request at minute 1 hears 10:01.
    params.Set("now", Rfc3339(command.request().recorded_at));
    return End(command, core::status::kDone);
  }
};

// One utterance and the card it should get. The minute counts from the start of the conversation,
// not from the utterance before.
struct Said {
  int minute;
  std::string_view utterance;
  std::string_view card;  // "again" for that of an earlier request
  std::string_view speaker = "anna";
  std::string_view mode = core::mode::kInteractive;
};

// Utterances that share a house and so a memory; `shows` is printed when one of them fails.
struct Conversation {
  std::string_view shows;
  std::vector<Said> said;
};

// Goes through conversations in which the answer depends on what was said before, by whom and how
// long ago.
TEST(Pipeline, Conversations) {
  // In this mode nobody can be asked back: "Neue Aufgabe" goes to the inbox and no question about
  // its title is put.
  constexpr std::string_view kOneWay = core::mode::kOneWay;
  constexpr std::string_view kInbox = "inbox inbox: Hab ich in den Eingangskorb gelegt.";
  constexpr std::string_view kNoAnswer =
      "chat.reply done: Das kann ich nicht beantworten. "
      "Ich kann dir aber Termine, To-dos und Erinnerungen sagen, Geräte schalten oder etwas notieren.";
  constexpr std::string_view kNoted = "note.create done: Notiz gespeichert.";
  constexpr std::string_view kDrafted =
      "message.send draft: Ich kann noch nichts verschicken. Die Nachricht an Anna liegt als Entwurf bereit.";
  // Some rows turn on their minutes. The reminder of minute 0 is for 10:05, so at minute 2 the
  // same words are a repeat, but at minute 7 that time has passed and they mean 10:12, though the
  // ten minutes for repeats are not over. A note at minute 13 is beyond those ten minutes and is
  // new. "Und in Tokio?" at minute 4 comes three minutes after the last answer, more than the two
  // of the dialogue, and is only a scrap of a sentence.
  const Conversation conversations[] = {
      {"what is switched is switched as often as it is said",
       {{0, "Licht an", "device.on done: Okay."},
        {1, "Licht aus", "device.off done: Okay."},
        {2, "Licht an", "device.on done: Okay."}}},
      {"what is noted is noted once for each who says it",
       {{0, "Merk dir Milch kaufen", kNoted},
        {1, "merk dir  Milch kaufen", "again"},
        {2, "Merk dir Milch kaufen", kNoted, "ben"},
        {13, "Merk dir Milch kaufen", kNoted}}},
      {"another five minutes are another time",
       {{0, "Erinnere mich in 5 Minuten an den Tee", "reminder.create done: Ich erinnere dich heute um 10 Uhr 5."},
        {2, "Erinnere mich in 5 Minuten an den Tee", "again"},
        {7, "Erinnere mich in 5 Minuten an den Tee", "reminder.create done: Ich erinnere dich heute um 10 Uhr 12."}}},
      {"a question is asked again as long as it has no answer",
       {{0, "Termin beim Friseur", "event.create clarify: Wann?"},
        {1, "Termin beim Friseur", "event.create clarify: Wann?"},
        {5, "Termin beim Friseur", "event.create clarify: Wann?"}}},
      {"what means nothing is kept once, and what a model failed to read is tried again",
       {{0, "Wibble wobble", kInbox},
        {1, "Wibble wobble", "again"},
        {2, "Mach es gemütlich", kInbox},
        {3, "Mach es gemütlich", kInbox}}},
      {"what was ticked off is noted anew",
       {{0, "To-do Tee kaufen", "todo.create done: Notiert."},
        {1, "Hake Tee kaufen ab", "todo.complete done: Abgehakt."},
        {2, "To-do Tee kaufen", "todo.create done: Notiert."},
        {3, "Was steht auf meiner To-do-Liste?",
         "query.todos done: Du hast ein offenes To-do. Als Nächstes: „Tee kaufen“."}}},
      {"a room is no place of the clock",
       {{0, "Mach das Licht im Bad aus und sag mir, wie spät es ist",
         "device.off done, query.time done: Okay. Es ist 10:00 Uhr."},
        {1, "Wie spät ist es in Tokio, und mach das Licht im Bad aus",
         "query.time done, device.off done: In Tokio ist es 18:01 Uhr. Okay."}}},
      {"a year is no place", {{0, "Wie viele Tage sind es in diesem Jahr noch bis Ostern?", "query.time done"}}},
      {"who cannot be asked loses no words", {{0, "Neue Aufgabe", kInbox, "anna", kOneWay}}},
      {"a message is written once, an answer belongs to what it answers",
       {{0, "Schreib Anna: bin da", kDrafted, "anna", kOneWay},
        {1, "Schreib Anna: bin da", "again", "anna", kOneWay},
        {2, "Antworte Anna: bin da", kDrafted, "anna", kOneWay},
        {3, "Antworte Anna: bin da", kDrafted, "anna", kOneWay}}},
      {"a card asks one question, and asks it last",
       {{0, "Friseur und Zahnarzt eintragen",
         "event.create clarify, event.create inbox: Hab ich in den Eingangskorb gelegt. Wann?"},
        {1, "Ich brauche noch fünf Dinge",
         "todo.create done, todo.create done, todo.create done, todo.create done, todo.create done: Notiert."},
        {2, "Lies mir alles vor, und trag den Friseur ein",
         "query.todos done, event.create clarify: "
         "Du hast 5 offene To-dos. Als Nächstes: „A“, „B“ und „C“. Wann?"},
        {3, "Trag den Friseur ein, und lies mir alles vor",
         "event.create clarify, query.todos done: "
         "Du hast 5 offene To-dos. Als Nächstes: „A“, „B“ und „C“. Wann?"},
        {4, "Lies mir alles zweimal vor",
         "query.todos done, query.todos done: Du hast 5 offene To-dos. Als Nächstes: „A“, „B“ und „C“. "
         "Du hast 5 offene To-dos. Als Nächstes: „A“, „B“ und „C“. Soll ich weiterlesen?"}}},
      {"kesp does not hear itself",
       {{0, "Merk dir Milch kaufen", kNoted},
        {1, "NOTIZ GESPEICHERT", "none discarded"},
        {1, "Notiz gespeichert – Licht an", "device.on done: Okay."},
        {2, "Wen soll ich anrufen? Licht aus", "device.off done: Okay."}}},
      {"what needs no answer leaves the conversation as it is",
       {{0, "Wie spät ist es in New York?", "query.time done: In New York ist es 5:00 Uhr."},
        {0, "[Musik]", "none discarded"},
        {0, "Danke!", "chat.reply done: Gern geschehen."},
        {0, "Und in Tokio?", "query.time done: In Tokio ist es 18:00 Uhr."},
        {0, "Hm", "none discarded"},
        {1, "Wie bitte?", "system.repeat done: In Tokio ist es 18:00 Uhr."},
        {1, "Und in London?", "query.time done: In London ist es 9:01 Uhr."},
        {4, "Und in Tokio?", "none discarded: Da kam nur ein Satzteil an."},
        {5, "Wie spät ist es in Atlantis?", kNoAnswer}}},
      {"a yes to nothing is noise, and so is silence",
       {{0, "Ja", "none discarded"},
        {0, "Wie spät ist es?", "query.time done: Es ist 10:00 Uhr."},
        {0, "Ja", "none discarded"},
        {0, " ", "none discarded"}}},
  };
  for (const auto& [shows, said] : conversations) {
    // A new house for each conversation, or to-dos and questions of one would show up in the next.
    House house([](Parts& parts) { parts.services.translate = Translate; });
    house.road().Add(std::make_unique<Watch>());
    const Time start = house.now;
    for (const Said& each : said) {
      house.now = start + std::chrono::minutes(each.minute);
      core::Request request = house.Request(each.utterance);
      request.speaker = each.speaker;
      request.mode = each.mode;
      const core::Card card = house.Handle(request);
      // A repeat gets the stored card, which bears the id of the earlier request; that difference
      // is what "again" stands for.
      EXPECT_EQ(card.request_id == request.id ? Told(card) : "again", each.card) << shows << ": " << each.utterance;
      // Whatever is changed in a card after its save would show here, as the caller's and the
      // stored one would differ.
      EXPECT_EQ(json::Write(card), json::Write(*house.cards().Card(card.request_id))) << "as it is stored";
    }
  }
}

// The table turns "Erinner mich nicht" into a reminder, as a model might that misses the "nicht".
// The check against the words must discard it, while the trace still holds the intent.
TEST(Pipeline, HoldsWhatAModelUnderstoodAgainstTheWords) {
  House house([](Parts& parts) { parts.services.translate = Translate; });
  const core::Card cancelled = house.Handle(house.Request("Erinner mich nicht an den Müll"));
  EXPECT_EQ(Told(cancelled), "none discarded");
  EXPECT_THAT(cancelled.trace->checks, testing::Contains("V12:negated command"));
  EXPECT_EQ(cancelled.trace->understood->intents.size(), 1) << "as the model gave it";
}

TEST(Pipeline, GivesTheSameCardForTheSameRequest) {
  House house;
  const core::Request request = house.Request("Licht an");
  const core::Card card = house.Handle(request);
  // A day is far beyond the window for repeated words, so here the id alone must find the card.
  house.now = house.now + 24h;
  EXPECT_EQ(json::Write(house.Handle(request)), json::Write(card));
}

// Devices send a request again when they have waited too long, and a recogniser may hear other words in it then.
TEST(Pipeline, RepeatsWaitForTheCard) {
  // Counted on the threads of the devices, hence atomic.
  std::atomic<int> understood = 0;
  Queue<bool> all_sent(1);
  auto cards = std::make_unique<store::Cards>(0);
  // The house takes the pointer over, but the test still needs the cards behind it for `Admit`.
  store::Cards& stored = *cards;
  House house(
      [&](Parts& parts) {
        parts.services.translate = [&](const Context& ctx, const core::Inquiry&) -> Result<core::Understanding> {
          ++understood;
          // Keeps the first request in the middle of its work until the others are on their way.
          // The queue gets a single value, enough for one understanding and not for a second.
          TRY(all_sent.Pop(ctx));
          return core::Understanding{.intents = {Read("todo.create | title Brot kaufen")}};
        };
      },
      nullptr, std::move(cards));
  core::Request request = house.Request("Das Brot geht zur Neige");
  std::vector<std::string> told(4);
  Tasks devices;
  for (std::string& card : told) {
    // The request is captured as a copy, so that the change below reaches only the devices that
    // follow. All four share an id but differ in their words, from none to three times "!?", so it
    // is the id that must make them wait.
    devices.Go("device", [&, request](const Context&) { card = json::Write(house.Handle(request)); });
    request.text += "!?";
  }
  ASSERT_TRUE(all_sent.TryPush(true));
  devices.Join();
  EXPECT_EQ(understood, 1);
  EXPECT_THAT(told, testing::Each(told.front()));

  const core::Request broken = house.Request("To-do: Milch kaufen");
  // Admitted, but without a card: when the same request comes again there is nothing to give back,
  // and it has to be carried out.
  ASSERT_FALSE(stored.Admit(broken, {})) << "and then the first one broke off";
  EXPECT_EQ(Told(house.Handle(broken)), "todo.create done: Notiert.");
}

// Case and punctuation do not matter when the last words are cut off, but whole words do: "acht"
// is not cut from "achtzehn". A question that kesp is known to ask is cut even when nothing was
// spoken last, unless nothing would remain. "Okay" stays, although it was the last thing said.
TEST(Pipeline, HearsWhatStandsBehindItsOwnWords) {
  const struct {
    std::string_view utterance;
    std::string_view last_spoken;
    std::string_view rest;
  } cases[] = {
      {"übermorgen um acht, Änder das", "Übermorgen um acht.", "Änder das"},
      {"Übermorgen um achtzehn Uhr", "Übermorgen um acht", "Übermorgen um achtzehn Uhr"},
      {" Who should I call: +49 30 1234 ", "", "+49 30 1234"},
      {"Okay, mach das Licht an", "Okay.", "Okay, mach das Licht an"},
      {"Wen soll ich anrufen?", "", "Wen soll ich anrufen?"},
  };
  for (const auto& [utterance, last_spoken, rest] : cases) EXPECT_EQ(WithoutEcho(utterance, last_spoken), rest);
}

// A follow-up needs an opening such as "und" or "what about" and something short behind it. "und"
// alone has nothing to follow up with, and the long sentence about the weather can stand by
// itself.
TEST(Pipeline, LeavesFollowUpsToTheConversation) {
  for (const char* said : {"und morgen", "Und was ist mit Freitag?", "What about tomorrow, then?"}) {
    EXPECT_TRUE(IsElliptic(said)) << said;
  }
  for (const char* said : {"und", "und was ist mit dem Wetter morgen in Berlin", "Was ist morgen?"}) {
    EXPECT_FALSE(IsElliptic(said)) << said;
  }
  House house([](Parts& parts) {
    parts.services.translate = Translate;
    parts.services.answer = [](const Context&, const core::Inquiry&) { return core::Answer(); };
  });
  house.road().Add(std::make_unique<Watch>());
  house.Handle(house.Request("Wie spät ist es?"));
  const core::Card card = house.Handle(house.Request("Und am Freitag?"));
  // The table would make a calendar query of these words. The talk was about the time, though, so
  // they are left to the conversation, and the trace shows them as out of scope instead.
  EXPECT_EQ(card.trace->fast_guard, "follow_up");
  EXPECT_TRUE(card.trace->understood->out_of_scope);
}

// Breaks where it is told to.
class Broken final : public Domain {
 public:
  explicit Broken(std::string_view where) : where_(where) {}

  std::vector<std::string_view> Capabilities() const override { return {"todo.create"}; }
  // Nothing means that another domain may take the command, which is why the case "finish" still
  // ends with its to-do noted.
  std::optional<Reply> Handle(Command) const override {
    Break("handle");
    return std::nullopt;
  }
  void Finished(const Context&, const core::Card&, core::Session&) const override { Break("finish"); }

 private:
  // A name that does not match does nothing, so the class can be added in each case, also in those
  // where something else breaks.
  void Break(std::string_view where) const {
    if (where == where_) throw std::runtime_error("broken");
  }

  const std::string_view where_;
};

// A failure should cost no more than it must. When the model breaks, the whole request is kept;
// when a domain breaks, its own action is kept and the appointment still asks its question; when
// the finish breaks, the card stays as it was. Only when the inbox itself breaks is there nowhere
// left to keep the words, and the card says so.
TEST(Pipeline, AnswersWhateverBreaks) {
  const struct {
    std::string_view broken;
    std::string_view card;
  } cases[] = {
      {"translate", "inbox inbox: Hab ich in den Eingangskorb gelegt."},
      {"handle", "todo.create inbox, event.create clarify: Hab ich in den Eingangskorb gelegt. Wann?"},
      {"finish", "todo.create done, event.create clarify: Notiert. Wann?"},
      {"inbox", "inbox error: Das hat nicht geklappt."},
  };
  for (const auto& [broken, card] : cases) {
    std::vector<std::string> kept;
    House house([&](Parts& parts) {
      parts.services.translate = [=](const Context& ctx, const core::Inquiry& inquiry) {
        if (broken == "translate") throw std::runtime_error("broken");
        return Translate(ctx, inquiry);
      };
      parts.inbox = [&, broken](const Context& ctx, std::string_view id, const core::Action&) {
        if (broken == "inbox") throw std::runtime_error("broken");
        // The text comes from the context, so this also checks that the inbox is given the request
        // and not just the action.
        kept.push_back(Format("{} {}", id, ctx.Get<core::Request>()->text));
        return Result<std::string>("");
      };
    });
    house.road().Add(std::make_unique<Broken>(broken));
    // The inbox can break only if something is put there, so this case needs a sentence that means
    // nothing.
    const std::string_view text = broken == "inbox" ? "Wibble wobble" : "Milch auf die Liste, und der Friseur";
    EXPECT_EQ(Told(house.Handle(house.Request(text))), card) << broken;
    const bool is_kept = broken == "translate" || broken == "handle";
    // The key is made of the request's id and a number and not of the text, which keeps it the
    // same when the request is sent again.
    EXPECT_EQ(kept, is_kept ? std::vector{Format("r1#inbox0 {}", text)} : std::vector<std::string>()) << broken;
  }
}

TEST(Pipeline, SendsWhatWasHeardToThePhone) {
  std::vector<std::string> sent;
  House house([&](Parts& parts) {
    parts.services.translate = Translate;
    parts.services.share = [&](const Context&, std::string text) -> Result<json::Object> {
      sent.push_back(std::move(text));
      return json::Object{{"channel", "push"}};
    };
  });
  house.road().Add(std::make_unique<Watch>());
  const auto share = [&] { return house.Handle(house.Request("Schick mir das aufs Handy")); };
  EXPECT_EQ(share().actions.front().params.Text("failure"), "nothing");

  house.Handle(house.Request("Wie spät ist es?"));
  // Thanks need no answer that counts, so the time remains what "das" refers to.
  house.Handle(house.Request("Danke!"));
  core::Request aloud = house.Request("Schick mir das aufs Handy");
  // Others may hear in such a room, so the text is refused here, and the same words in a private
  // one send it right after. That also shows that a refusal is not given back as a repeat.
  aloud.room_public = true;
  EXPECT_EQ(house.Handle(aloud).actions.front().params.Text("failure"), "private");
  EXPECT_EQ(share().actions.front().params.Text("channel"), "push");
  EXPECT_EQ(sent, std::vector<std::string>{"Es ist 10:00 Uhr."});

  // One minute more than a session is kept, after which there is nothing to refer to.
  house.now = house.now + 16min;
  EXPECT_EQ(share().actions.front().params.Text("failure"), "nothing");
}

// Looks something up, which takes until the test lets it go on. News are there even before the card is.
class Search final : public Domain {
 public:
  explicit Search(const Road& road) : road_(road) {}

  std::vector<std::string_view> Capabilities() const override { return {"query.news", "query.web"}; }
  std::optional<Reply> Handle(Command command) const override {
    if (command.intent.capability == "query.news") {
      // Settles the command before the reply for the card is returned, the reverse of the usual
      // order, to try what happens when the result is quicker than its card.
      road_.Settle(command, Found(command, "Es regnet."));
      return End(command, core::status::kHandedOver);
    }
    // After a millisecond the request goes on without the result, and the function is left to
    // finish as a task. It blocks there until the test pushes an answer.
    return road_.Later(command, 1ms, [this](const Command& late) { return Found(late, *answer.Pop(late.ctx)); });
  }

  // Mutable, since a domain handles commands as const and taking an answer changes the queue.
  mutable Queue<std::string> answer{1};

 private:
  static Reply Found(const Command& command, std::string text) {
    Reply reply = End(command, core::status::kDone);
    reply.say = std::move(text);
    return reply;
  }

  const Road& road_;
};

TEST(Pipeline, TellsLateWhatTakesLong) {
  std::vector<std::string> told;
  std::vector<std::string> published;
  House house([&](Parts& parts) {
    parts.services.translate = Translate;
    parts.services.tell = [&](const core::Request& request, std::string text) {
      told.push_back(Format("{}: {}", request.device, text));
    };
    parts.services.publish = [&](std::string subject, std::string id, const std::string&) {
      published.push_back(Format("{} {}", id, subject));
    };
  });
  house.road().Add(std::make_unique<Search>(house.road()));
  // The house owns the domain, so the test gets back to its queue through the last one added.
  const auto& search = dynamic_cast<const Search&>(*house.road().domains().back());
  const core::Request request = house.Request("Milch auf die Liste, und such im Netz, wer gewonnen hat");

  // Partial, because the to-do is done while the search still waits. Nothing may have been told
  // yet, as the queue is empty up to here.
  EXPECT_EQ(house.Handle(request).status, core::status::kPartial);
  EXPECT_TRUE(told.empty());
  ASSERT_TRUE(search.answer.TryPush("Werder."));
  // The late part runs on another thread; the card, `told` and `published` are settled only after
  // this.
  house.tasks().Join();
  const store::Cards::CardPtr card = house.cards().Card(request.id);
  EXPECT_EQ(Told(*card), "todo.create done, query.web done: Notiert. Moment, ich schau nach. Werder.");
  // Just the late sentence is told, not the whole card, whose first part was heard already.
  EXPECT_EQ(told, std::vector<std::string>{"kitchen: Werder."});
  // The late event has an id of its own, from the request, the action's place and its status, so
  // it is not taken for the first one. The search is the second action, hence 1.
  EXPECT_EQ(published, (std::vector<std::string>{"r1 kesp.event.card.partial", "r1#1:done kesp.event.card.done"}));
  EXPECT_EQ(house.Handle(house.Request("Wie bitte?")).spoken, "Werder.");

  const core::Request news = house.Request("Was gibt es Neues in der Welt?");
  // The caller still gets the card as it was handed over, while the stored one has the result that
  // came before it.
  EXPECT_EQ(house.Handle(news).status, core::status::kHandedOver);
  EXPECT_EQ(house.cards().Card(news.id)->status, core::status::kDone);
  EXPECT_EQ(told.back(), "kitchen: Es regnet.");

  // A connector that is gone by then waits.
  core::Request call = house.Request("Such im Netz, wer gewonnen hat");
  call.origin.connector = "phone";
  // Pushed ahead, because `Handle` does not return without the result here, and this thread could
  // not push it later.
  ASSERT_TRUE(search.answer.TryPush("Werder."));
  EXPECT_EQ(Told(house.Handle(call)), "query.web done: Werder.");
}

TEST(Pipeline, KeepsTheQuestionThatAQuickerRequestAsked) {
  House house([&](Parts& parts) {
    // Puts a whole quick request into the middle of the slow one. The rules know "Termin beim
    // Friseur", so the inner request does not come here again and the nesting ends.
    parts.services.translate = [&](const Context& ctx, const core::Inquiry& inquiry) {
      EXPECT_TRUE(house.Handle(house.Request("Termin beim Friseur")).expects_reply);
      return Translate(ctx, inquiry);
    };
  });
  const core::Request slow = house.Request("Wibble wobble");
  // The slow request began before the question was asked, so its end must not clear what it never
  // knew of.
  EXPECT_FALSE(house.Handle(slow).expects_reply);
  EXPECT_TRUE(Recall(house.road().parts(), slow).question);
  house.Handle(house.Request("Licht an"));
  EXPECT_FALSE(Recall(house.road().parts(), slow).question) << "what is said next closes it";
}

TEST(Pipeline, HandlesManyRequestsAtOnce) {
  constexpr size_t kRequests = 100;
  House house;
  Tasks people;
  // Two requests for each text: 0 and 1 say "Nummer 0", 2 and 3 say "Nummer 1". They are made on
  // this thread and only handled on the others.
  for (size_t i = 0; i < 2 * kRequests; ++i) {
    core::Request request = house.Request(Format("Merk dir Nummer {}", i / 2));
    // Ids count from r1, so request 1 gets the id of request 0, and request 5 that of request 4.
    // Half the pairs are thus repeats by id and the other half by their words alone, and both
    // locks are tried.
    if (i % 4 == 1) request.id = Format("r{}", i);  // that of the one before
    people.Go("person", [&house, request](const Context&) {
      EXPECT_EQ(house.Handle(request).status, core::status::kDone) << "also for who comes second";
    });
  }
  people.Join();
  // From 200 requests come 100 cards and 100 notes: the second of a pair got the card of the first
  // and wrote nothing.
  EXPECT_EQ(house.cards().RecentCards(-1).size(), kRequests);
  EXPECT_EQ(house.mocks.at("notes")->Items().size(), kRequests);
}

}  // namespace
}  // namespace kesp::pipeline
