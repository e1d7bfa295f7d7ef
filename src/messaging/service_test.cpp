/*
 * Tests the service against networks in memory that can be told to fail, hang or lose answers.
 * Each test puts chats together with From, Direct and GroupChat and hands them to Start; Hear then
 * reads, reports what was read as heard and gives it back as short lines. Restart makes a new
 * service on the same networks and state file, which shows what survives on disk. The clock stands
 * still unless a test moves now_.
 */
#include "messaging/service.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <set>

#include "base/http/client.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "capability/target.h"
#include "messaging/memory.h"

namespace kesp::messaging {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The networks of a fixture, which fail, hang or lose their answers on demand.
class Networks final : public Provider {
 public:
  explicit Networks(std::vector<FixtureChat> chats) : memory(std::move(chats)) {}

  Result<std::vector<Chat>> Chats(const Context& ctx) override {
    ++listed;
    // Runs in the middle of GetBook, between its two looks at the changes, so a test can make a
    // change right there.
    if (on_chats) on_chats();
    if (down) return Failed("unavailable", "no network");
    return memory.Chats(ctx);
  }
  Result<std::vector<Message>> Messages(const Context& ctx, const std::string& chat, size_t limit) override {
    if (broken.contains(chat)) return Failed("unavailable", "no history");
    // The slow chat waits for a sign that some call has got past this point; with one chat asked
    // at a time it may wait in vain.
    if (chat == slow) TRY(others_asked.Pop(ctx));
    others_asked.TryPush(true);
    std::vector<Message> messages = TRY(memory.Messages(ctx, chat, limit));
    // Plays the arrival of keys: the id and all else stay the same, and only the reason for not
    // decrypting goes.
    if (has_keys) std::ranges::for_each(messages, [](Message& message) { message.undecryptable.clear(); });
    return messages;
  }
  Result<std::string> Media(const Context& ctx, const Message& message) override { return memory.Media(ctx, message); }
  Result<std::string> Send(const Context& ctx, const Outgoing& outgoing) override {
    // Refused tries count too: with reachable at 1 the first send gets through and the second does
    // not.
    if (++sends > reachable) {
      // Carries both causes: the kind "unavailable", on which the service tries again, and
      // NotConnected, which says that nothing left.
      return Error::Because("refused", {Failed("unavailable", "refused"), Error("refused", http::NotConnected())});
    }
    if (hangs) TRY(held.Pop(ctx));
    Result<std::string> id = memory.Send(ctx, outgoing);
    // The message is already stored when its answer gets lost, so a second try meets a key that
    // the memory knows. The number falls below zero with further sends, and tests set it anew when
    // they need it.
    if (answers_lost-- > 0) return Failed("unavailable", "connection lost");
    return id;
  }
  Result<> MarkRead(const Context& ctx, const std::string& chat, const std::string& message) override {
    return memory.MarkRead(ctx, chat, message);
  }
  void Watch(std::function<void()> changed) override { memory.Watch(std::move(changed)); }

  Memory memory;
  std::function<void()> on_chats;
  std::atomic<int> listed = 0;
  std::atomic<int> sends = 0;
  std::atomic<int> reachable = INT_MAX;  // so often
  std::atomic<int> answers_lost = 0;
  std::atomic<bool> down = false;
  std::atomic<bool> hangs = false;  // until something is in `held`
  Queue<bool> held{1};
  std::set<std::string> broken;  // chats
  std::string slow;              // a chat that answers once another one was asked
  Queue<bool> others_asked{1};
  bool has_keys = false;  // for messages that could not be decrypted before
};

// The id serves as the text too, and the handle is "@" with the name, which matches the peer that
// Direct gives its chat.
FixtureMessage From(std::string sender, std::string id, int64_t at) {
  return {
      .message = {.id = id, .sender = "@" + sender, .sender_name = sender, .at = Time(at), .text = id, .unread = true}};
}

FixtureChat Direct(std::string name, std::vector<FixtureMessage> messages) {
  Chat chat{.id = name, .account = "home", .network = "whatsapp", .name = name, .peer = Peer{.handle = "@" + name}};
  return {.chat = std::move(chat), .messages = std::move(messages)};
}

FixtureChat GroupChat(std::string name, std::vector<FixtureMessage> messages) {
  return {.chat = {.id = name, .account = "home", .network = "whatsapp", .name = name, .group = true},
          .messages = std::move(messages)};
}

class ServiceTest : public ::testing::Test {
 protected:
  // The state file outlives a second Start within one test; only the networks are replaced.
  void Start(std::vector<FixtureChat> chats) {
    networks_ = std::make_shared<Networks>(std::move(chats));
    Restart();
  }

  void Restart() {
    // Running tasks use the service, so they have to end before it goes.
    tasks_.Join();
    // The old service must go before the new one is made: its destructor sets an empty watch,
    // which would otherwise wipe out the one that the new service has just set.
    service_.reset();
    service_ = std::make_unique<Service>(Service::Options{.config = config_,
                                                          .provider = networks_,
                                                          .people = directory_,
                                                          .tasks = tasks_,
                                                          .state_path = folder_.Path("state.json"),
                                                          .transcribe = transcribe_,
                                                          .now = [this] { return now_; }});
  }

  // The ids of what is read out, each chat as "Anna: a1 a2 +1"; it counts as heard.
  std::vector<std::string> Hear(const Selection& selection = {}) {
    const Result<std::vector<Group>> groups = service_->Read({}, selection);
    // The error stands as the only line, so that a failed comparison shows it.
    if (!groups) return {groups.error().text()};
    std::vector<std::string> told;
    for (const Group& group : *groups) {
      std::string& line = told.emplace_back(group.label + ":");
      for (const Item& item : group.items) line += " " + item.message.id;
      if (group.more > 0) line += " +" + std::to_string(group.more);
      if (group.hidden > 0) line += " hidden " + std::to_string(group.hidden);
    }
    service_->Heard({}, *groups);
    // Waits until cursors and marks are written, so that a Restart or a look at the networks right
    // after sees them.
    tasks_.Join();
    return told;
  }

  ToSend To(const std::string& chat, std::string key, std::string text = "Ich komme") {
    const std::shared_ptr<const Book> book = service_->GetBook({}).value();
    // The key of an endpoint is the id of its identity and the chat, so this works only for chats
    // of the login "private"; Find must not come back empty.
    return {.key = std::move(key), .endpoint = *book->Find("private|" + chat), .text = std::move(text)};
  }

  static std::string Kind(const auto& result) { return result ? "" : capability::FailureKind(result.error()); }

  const TempFolder folder_;
  const people::Directory directory_ =
      people::Directory::New({{.id = "anna", .kind = "person", .name = "Anna"}}).value();
  Config config_{.identities = {{.id = "private", .account = "home", .network = "whatsapp"}}};
  Time now_{1'000'000};
  Transcriber transcribe_;
  std::shared_ptr<Networks> networks_;
  std::unique_ptr<Service> service_;
  // Declared last and so destroyed first, while the service that its tasks use is still there.
  Tasks tasks_;
};

TEST_F(ServiceTest, WhatWasNotHeardStaysNew) {
  Start({Direct("Anna", {From("Anna", "a1", 10), From("Anna", "a2", 20), From("Anna", "a3", 30)}),
         GroupChat("Familie", {From("Ben", "b1", 11), From("Anna", "a4", 12), From("Ben", "b2", 13)})});
  EXPECT_THAT(Hear({.person = "anna", .scope = "latest"}), ElementsAre("Anna: a3"));
  // That a3 was heard does not cover a1 and a2 before it. Anna's chat comes first, as a2 at 20 is
  // later than a4 at 12.
  EXPECT_THAT(Hear({.person = "anna", .scope = "new"}), ElementsAre("Anna: a1 a2", "Familie: a4"));
  EXPECT_THAT(Hear(), ElementsAre("Familie: b1 b2"));
  EXPECT_THAT(Hear(), IsEmpty());

  // Its time lies before a2 and a3, which were both heard, and yet it is new: hearing goes by the
  // message and not only by the latest time.
  networks_->memory.Receive({.message = {.id = "late", .chat = "Anna", .at = Time(15), .unread = true}});
  EXPECT_THAT(Hear(), ElementsAre("Anna: late"));
  EXPECT_THAT(Hear(), IsEmpty());
}

TEST_F(ServiceTest, AfterARestartTheCursorDecidesAndNothingUnheardIsLost) {
  Start({Direct("Anna", {From("Anna", "a1", 10), From("Anna", "a2", 20), From("Anna", "a3", 30)})});
  // As a1 at 10 is still open and a3 at 30 lies after it, ProgressOf finds no time up to which all
  // is known, and no cursor is saved. Hence all three come again after the restart.
  EXPECT_THAT(Hear({.scope = "latest"}), ElementsAre("Anna: a3"));
  Restart();
  EXPECT_THAT(Hear(), ElementsAre("Anna: a1 a2 a3")) << "rather twice than never";
  // By now everything was heard, so the cursor stands at a3 and holds over this restart.
  Restart();
  EXPECT_THAT(Hear(), IsEmpty());
  networks_->memory.Receive({.message = {.id = "late", .chat = "Anna", .at = Time(15), .unread = true}});
  EXPECT_THAT(Hear(), ElementsAre("Anna: late"));
  networks_->memory.Receive({.message = {.id = "a4", .chat = "Anna", .at = Time(40), .unread = true}});
  // What was heard up to 30 stays quiet after the restart, the late one included, and only a4 at
  // 40 lies beyond.
  Restart();
  EXPECT_THAT(Hear(), ElementsAre("Anna: a4"));
}

// The message of a clock that is years ahead counts as sent when it came, which is told anew with each start.
TEST_F(ServiceTest, AMessageFromTheFutureIsHeardOnce) {
  Start({Direct("Anna", {From("Anna", "a1", 10), From("Anna", "a2", 20)})});
  EXPECT_THAT(Hear(), ElementsAre("Anna: a1 a2"));
  // The same a2 now has the time 90 instead of 20, while the state file still names it as the last
  // one heard. Going by the time alone, it would be new.
  Start({Direct("Anna", {From("Anna", "a1", 10), From("Anna", "a2", 90)})});
  EXPECT_THAT(Hear(), IsEmpty());
}

TEST_F(ServiceTest, OldOnesAreCountedAndHeardWithTheOthers) {
  std::vector<FixtureMessage> seven;
  for (int i = 1; i <= 7; ++i) seven.push_back(From("Anna", "a" + std::to_string(i), i));
  Start({Direct("Anna", seven)});
  // Seven are new and five are told, so 7 - 5 = 2 are counted. The next line shows that these two
  // do not come up later.
  EXPECT_THAT(Hear(), ElementsAre("Anna: a3 a4 a5 a6 a7 +2"));
  EXPECT_THAT(Hear(), IsEmpty());
}

TEST_F(ServiceTest, AMessageThatCanBeReadOnlyNowIsNew) {
  FixtureMessage secret = From("Anna", "a1", 10);
  secret.message.kind = "undecryptable";
  secret.message.undecryptable = "no key yet";
  Start({Direct("Anna", {secret})});
  // Even a message that nobody can decrypt yet is told, and counts as heard in that state.
  EXPECT_THAT(Hear(), ElementsAre("Anna: a1"));
  EXPECT_THAT(Hear(), IsEmpty());
  networks_->has_keys = true;
  // Same id and same time, but now with something to read, so it comes once more and then no
  // further.
  EXPECT_THAT(Hear(), ElementsAre("Anna: a1"));
  EXPECT_THAT(Hear(), IsEmpty());
}

TEST_F(ServiceTest, EncryptedChatsAreAnnouncedOnce) {
  FixtureChat closed{.chat = {.id = "c", .account = "home", .network = "whatsapp", .name = "Anna", .encrypted = true}};
  closed.chat.last_at = Time(10);
  // Copied before unread is set, so it has nothing hidden and does not show up in any answer
  // below.
  FixtureChat silent = closed;
  silent.chat.id = "s";
  closed.chat.unread = 3;
  FixtureChat group = closed;
  group.chat.id = "g";
  group.chat.group = true;
  group.chat.name = "Familie";
  Start({closed, silent, group});
  // The group fits every person at first but is dropped in SelectIn, as nobody can tell who wrote
  // in an encrypted one.
  EXPECT_THAT(Hear({.person = "anna", .scope = "recent"}), ElementsAre("Anna: hidden 3"));
  // Anna's chat was announced by the line before, though under another scope, so only the group is
  // left.
  EXPECT_THAT(Hear(), ElementsAre("Familie: hidden 3"));
  EXPECT_THAT(Hear(), IsEmpty());
  // There is no message id to remember here; the saved time of the chat alone has to keep it
  // quiet.
  Restart();
  EXPECT_THAT(Hear(), IsEmpty());
}

TEST_F(ServiceTest, ScopesSelectWhatWasAskedFor) {
  constexpr int64_t kHour = 3600;
  std::vector<FixtureMessage> read = {From("Ben", "b1", 10 * kHour), From("Ben", "b2", 12 * kHour),
                                      From("Ben", "b3", 35 * kHour)};
  for (FixtureMessage& message : read) message.message.unread = false;
  read.push_back(From("Ben", "mine", 70 * kHour));
  read.back().message.own = true;
  FixtureChat private_chat = Direct("Cem", {From("Cem", "c1", 1), From("Cem", "c2", 2)});
  private_chat.messages[0].message.unread = false;
  private_chat.chat.access = "unread";
  Start({Direct("Anna", {From("Anna", "a1", 34 * kHour)}), Direct("Ben", read), private_chat});
  // Counted from b3 at 35 h, b2 is 23 h older and stays, while b1 is 25 h older and goes. Ben's
  // chat is placed by b3 and not by the user's own message at 70 h. Cem's would be the third chat,
  // and "recent" gives two.
  EXPECT_THAT(Hear({.scope = "recent"}), ElementsAre("Ben: b2 b3", "Anna: a1"));
  // Without a person each chat gives its latest one.
  EXPECT_THAT(Hear({.scope = "latest"}), ElementsAre("Ben: b3", "Anna: a1", "Cem: c2"));
  // The scope "unread" does not ask what was heard: a1 was told twice already and comes again.
  EXPECT_THAT(Hear({.scope = "unread"}), ElementsAre("Anna: a1", "Cem: c2"));
  // Ben is not in the directory, so he goes by a key made from his contact. The user's own message
  // is missing even under "all".
  EXPECT_THAT(Hear({.person = "contact:ben", .scope = "all"}), ElementsAre("Ben: b1 b2 b3"));
  // The scope is left at "new", but a message id overrides it; otherwise b1, which is long read,
  // would not be found.
  EXPECT_THAT(Hear({.chat = "Ben", .message = "b1"}), ElementsAre("Ben: b1"));
  EXPECT_THAT(Hear({.way = {.network = "signal"}, .scope = "all"}), IsEmpty());
}

TEST_F(ServiceTest, AChatThatFailsIsLeftOut) {
  Start({Direct("Anna", {From("Anna", "a1", 10)}), Direct("Ben", {From("Ben", "b1", 20)})});
  networks_->broken = {"Ben"};
  // The request has no time left, which must give an error even though each chat could be left out
  // on its own.
  EXPECT_FALSE(service_->Read(Context().Within(0s), {})) << "half an answer is none";
  EXPECT_THAT(Hear(), ElementsAre("Anna: a1"));
  // Anna's message was heard by now, so nothing is left but the failure of Ben's chat.
  EXPECT_EQ(Kind(service_->Read({}, {})), "unavailable") << "silence would say that there is nothing";
}

TEST_F(ServiceTest, AChatThatHangsHoldsUpNoOthers) {
  Start({Direct("Anna", {From("Anna", "a1", 10)}), Direct("Ben", {From("Ben", "b1", 20)})});
  networks_->slow = "Anna";
  // Asked one after the other with Anna first, her chat would use up its patience and be missing
  // here.
  EXPECT_THAT(Hear(), ElementsAre("Ben: b1", "Anna: a1"));
}

TEST_F(ServiceTest, MarksReadOnlyWhatWasMeant) {
  // Set before Start, as the service takes a copy of the configuration.
  config_.mark_read = "when_spoken";
  Start({Direct("Anna", {From("Anna", "a1", 10), From("Anna", "a2", 20)}),
         GroupChat("Familie", {From("Ben", "b0", 10), From("Ben", "b1", 11), From("Anna", "a3", 12)})});
  const auto unread = [this] {
    tasks_.Join();
    std::vector<int64_t> counts;
    for (const Chat& chat : networks_->memory.Chats({}).value()) counts.push_back(chat.unread);
    return counts;
  };
  EXPECT_THAT(Hear({.person = "anna", .scope = "latest"}), ElementsAre("Anna: a2"));
  // A chat can only be marked up to a place, and marking a2 would take the unheard a1 with it.
  EXPECT_THAT(unread(), ElementsAre(2, 3)) << "what comes before was not heard";
  // Both of Anna's own are meant, and her chat is marked. In the group b0 and b1 stand open before
  // a3, so it is passed over without an error, since another chat was marked.
  EXPECT_EQ(service_->MarkRead({}, {.person = "anna"}), 1);
  EXPECT_THAT(unread(), ElementsAre(0, 3));
  EXPECT_THAT(Hear({.chat = "Familie", .message = "b0"}), ElementsAre("Familie: b0"));
  // Only b0 is marked; b1 and a3 after it remain unread.
  EXPECT_THAT(unread(), ElementsAre(0, 2));
  // Her own chat has nothing unread any more, so the blocked group alone is left and the call
  // fails.
  EXPECT_FALSE(service_->MarkRead({}, {.person = "anna"})) << "Ben's message comes before hers";
  EXPECT_THAT(Hear(), ElementsAre("Familie: b1 a3"));
  EXPECT_THAT(unread(), ElementsAre(0, 0));
  // Nothing to mark is no error, unlike being blocked.
  EXPECT_EQ(service_->MarkRead({}, {}), 0);
}

TEST_F(ServiceTest, VoiceMessagesAreHeardAtOnceAndSecretsAreNot) {
  std::atomic<int> begun = 0;
  transcribe_ = [&begun](const Context& ctx, const std::string& audio, const std::string& name,
                         const std::vector<std::string>& names) -> Result<std::string> {
    EXPECT_LE(ctx.deadline(), Monotonic::now() + 10s);
    // Each one waits until three have begun, so this ends in time only if they really run side by
    // side; one alone would sleep until its limit.
    for (++begun; begun < 3;) TRY(Sleep(ctx, 1ms));
    if (audio == "media:2") return Error("noise");
    return " Das Passwort ist Sommer24, " + names.at(0) + " " + name;
  };
  std::vector<FixtureMessage> voices;
  for (const std::string id : {"1", "2", "3", "4"}) {
    FixtureMessage& voice = voices.emplace_back(From("Anna", id, std::stoi(id)));
    voice.message.kind = "voice";
    voice.message.media = id;
  }
  // The transcriber is set above, before the service takes its copy.
  Start({Direct("Anna", voices)});
  const std::vector<Group> groups = service_->Read({}, {}, {"Ben"}).value();
  std::vector<std::string> texts;
  for (const Item& item : groups.at(0).items) texts.push_back(item.transcript);
  const std::string heard = "Das Passwort ist […], Ben voice.ogg";
  // The second one fails and the fourth is beyond the three that are transcribed; both stay in the
  // list without a text. The others are trimmed, have their secret taken out, and bear the default
  // name, as the messages have no file name.
  EXPECT_THAT(texts, ElementsAre(heard, "", heard, ""));
  EXPECT_THAT(groups[0].items[0].secrets, ElementsAre("password"));
}

TEST_F(ServiceTest, FindsTheNewestDocument) {
  std::vector<FixtureMessage> messages = {From("Anna", "plan", 1), From("Anna", "song", 2)};
  messages[0].message.kind = messages[1].message.kind = "file";
  // Both are of the kind "file"; only the type tells the document from the song.
  messages[0].message.mime = "application/pdf";
  messages[1].message.mime = "audio/ogg";
  // Puts nine messages after the two, so that the plan lies well beyond the five that Read would
  // give out.
  for (int i = 3; i < 12; ++i) messages.push_back(From("Anna", std::to_string(i), i));
  FixtureMessage newer = messages[0];
  // Would win with its time 20 if chats with the access "unread" were searched.
  newer.message.at = Time(20);
  FixtureChat closed = Direct("Anna", {newer});
  closed.chat.id = "of which only news may be read";
  closed.chat.access = "unread";
  Start({Direct("Anna", messages), closed});
  EXPECT_EQ(service_->Document({}, "anna").value().message.at, Time(1));
  EXPECT_EQ(Kind(service_->Document({}, "contact:ben")), "not_found");
}

TEST_F(ServiceTest, SendsOnceWhateverBecomesOfTheAnswer) {
  Start({Direct("Anna", {})});
  networks_->answers_lost = 1;
  const Sent first = service_->Send({}, To("Anna", "abc")).value();
  // The first try is stored and its answer lost. The second carries the same key, so the memory
  // still holds one message.
  EXPECT_EQ(networks_->sends, 2);
  ASSERT_EQ(networks_->memory.Sent().size(), 1);
  EXPECT_EQ(networks_->memory.Sent()[0].key, "kesp-ba7816bf8f01cfea414140de");

  // The new service knows the key from the state file alone, and answers with the old id without
  // asking the networks.
  Restart();
  const Sent again = service_->Send({}, To("Anna", "abc")).value();
  EXPECT_TRUE(again.duplicate);
  EXPECT_EQ(again.id, first.id);
  EXPECT_EQ(networks_->sends, 2);

  // Enough to spoil both tries of one Send. Nothing is noted then, so the next Send goes out
  // again, and its unchanged key keeps the memory at one message for "def".
  networks_->answers_lost = 2;
  EXPECT_EQ(Kind(service_->Send({}, To("Anna", "def"))), "unavailable");
  EXPECT_TRUE(service_->Send({}, To("Anna", "def"))) << "what failed may be tried again";
  EXPECT_EQ(networks_->memory.Sent().size(), 2);
}

TEST_F(ServiceTest, TellsWhatCannotHaveLeft) {
  Start({Direct("Anna", {})});
  networks_->answers_lost = 1;
  // The first try arrives and loses its answer, the second is refused. The error of the first must
  // win, as it leaves open whether the message has left.
  networks_->reachable = 1;
  EXPECT_FALSE(service_->Send({}, To("Anna", "abc")).error().Is<http::NotConnected>()) << "the first try may have left";
  // Both tries are refused now, so it is certain that nothing left, and the error may say so.
  EXPECT_TRUE(service_->Send({}, To("Anna", "def")).error().Is<http::NotConnected>());
}

TEST_F(ServiceTest, ASendOutlivesItsRequest) {
  Start({Direct("Anna", {})});
  const ToSend message = To("Anna", "abc");
  // Turned away before a task is started.
  EXPECT_FALSE(service_->Send(Context().Within(0s), message));
  tasks_.Join();
  EXPECT_EQ(networks_->sends, 0) << "nobody wants it any more";
  networks_->hangs = true;
  // The task stays in the networks with a context of its own, while the caller gives up after 20
  // ms.
  EXPECT_FALSE(service_->Send(Context().Within(20ms), message));
  EXPECT_FALSE(service_->Send(Context().Within(20ms), message)) << "the same one waits for the first";
  Tasks client;
  client.Go("the same request again", [&](const Context& ctx) {
    const Result<Sent> again = service_->Send(ctx, message);
    EXPECT_TRUE(again && again->duplicate);
  });
  // Lets exactly one send pass. A second one with this key would find nothing in the queue and
  // hang, but the waiting ones see the noted id and come back as duplicates.
  networks_->held.TryPush(true);
  client.Join();
  EXPECT_EQ(networks_->memory.Sent().size(), 1);
  EXPECT_EQ(networks_->sends, 1);
}

TEST_F(ServiceTest, AnswersTheMessageThatIsMeant) {
  FixtureMessage threaded = From("Anna", "a2", 20);
  threaded.message.thread = "a0";
  FixtureChat own = Direct("Ben", {From("Ben", "b1", 10)});
  own.messages[0].message.own = true;
  Start({Direct("Anna", {From("Anna", "a1", 10), threaded}), own});
  const auto answer = [this](const std::string& chat, std::string reply, std::string message, std::string emoji = "") {
    static int count = 0;
    // A new key each time; with an old one the service would only report a duplicate, whose fields
    // are empty.
    ToSend answer = To(chat, std::to_string(++count));
    answer.reply = std::move(reply);
    answer.message = std::move(message);
    answer.emoji = std::move(emoji);
    const Result<Sent> sent = service_->Send({}, answer);
    return sent ? sent->reply_to + "/" + sent->thread : sent.error().text();
  };
  EXPECT_EQ(answer("Anna", "", ""), "/");
  // The newest one, a2, belongs to the thread a0, so both the message and its thread are named.
  EXPECT_EQ(answer("Anna", "thread", ""), "a2/a0");
  // As a1 is in no thread, there is none to answer in, and the message goes out plain.
  EXPECT_EQ(answer("Anna", "thread", "a1"), "/");
  EXPECT_EQ(answer("Anna", "quote", "a1"), "a1/");
  EXPECT_EQ(answer("Anna", "quote", "gone"), "messaging: not_found: message gone is not in the chat any more");
  // A reaction names its message but no thread, even though a2 is in one.
  EXPECT_EQ(answer("Anna", "", "", "👍"), "a2/");
  // Ben's chat holds only an own message. A quote without anything to quote is sent as a plain
  // message, while a reaction, which needs one, fails below.
  EXPECT_EQ(answer("Ben", "quote", ""), "/");
  EXPECT_EQ(answer("Ben", "", "", "👍"), "messaging: not_found: no message to react to");
}

TEST_F(ServiceTest, RefusesWhatCannotBeSent) {
  FixtureChat closed = Direct("Ben", {});
  closed.chat.encrypted = true;
  FixtureChat foreign = Direct("Cem", {});
  // The only login is for another network, so this chat belongs to none and its key begins with
  // "?" instead of "private".
  foreign.chat.network = "signal";
  Start({Direct("Anna", {}), closed, foreign});
  EXPECT_EQ(Kind(service_->Send({}, To("Ben", "1"))), "encrypted");
  EXPECT_EQ(Kind(service_->Send({}, To("Anna", "1", " "))), "not_found");
  EXPECT_FALSE(service_->Send({}, To("Anna", "")));
  const Endpoint unknown = *service_->GetBook({}).value()->Find("?|Cem");
  EXPECT_EQ(Kind(service_->Send({}, {.key = "1", .endpoint = unknown, .text = "Hallo"})), "unknown_login");
  EXPECT_EQ(networks_->sends, 0);
}

TEST_F(ServiceTest, TheAddressBookIsMadeWhenItIsOld) {
  Start({Direct("Anna", {})});
  networks_->down = true;
  // There is no earlier book to fall back on yet, so the failure has to show.
  EXPECT_EQ(Kind(service_->Resolve({}, "anna", {})), "unavailable") << "which is not: nobody knows her";
  networks_->down = false;
  const auto first = service_->GetBook({}).value();
  now_ = now_ + 4s;
  EXPECT_EQ(service_->GetBook({}).value(), first);
  // Makes it five seconds in all, which is the first moment at which the book counts as old.
  now_ = now_ + 1s;
  networks_->down = true;
  const int listed = networks_->listed;
  // Asks in vain and gives the old book. The failed try counts as a fresh one, so the next line
  // gets the same book without asking.
  EXPECT_EQ(service_->GetBook({}).value(), first);
  EXPECT_EQ(service_->GetBook({}).value(), first);
  EXPECT_EQ(networks_->listed, listed + 1) << "nobody waits twice for networks that hang";
  networks_->down = false;
  // Counted from the failed try, which had renewed the time.
  now_ = now_ + 5s;

  // A link that is made while the networks are asked is in the next book at the latest.
  networks_->on_chats = [this] {
    networks_->on_chats = nullptr;
    // Works only because GetBook lets go of its mutex while it asks; Link needs the same one to
    // put the book out of date.
    EXPECT_TRUE(service_->Link("private|Anna", "", "Gerda"));
  };
  // The change during the asking keeps this book from counting as fresh, so the next call asks
  // again although no time has passed.
  EXPECT_TRUE(service_->GetBook({}));
  EXPECT_EQ(service_->GetBook({}).value()->endpoints()[0].name, "Gerda");
  ASSERT_TRUE(service_->Unlink("private|Anna"));
  EXPECT_EQ(service_->GetBook({}).value()->endpoints()[0].name, "Anna");
}

}  // namespace
}  // namespace kesp::messaging
