/*
 * Feeds Rooms with answers made by hand and checks what becomes of them: chats, names, logins,
 * messages, unread counts and what may be seen. Small functions build the events, and the fixture
 * applies them: Set and Begin replace all rooms, while Next adds news to the one room that Begin
 * made. Read turns the messages of a room into short strings and compares the unread ones with the
 * count of the chat on the way. Time comes from the ids of the events and a fixed now, so the
 * results do not depend on the clock.
 */
#include "messaging/matrix/rooms.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::messaging::matrix {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

constexpr std::string_view kMe = "@alex:x.org";

// The keys of access_for are a room and a person. The identity "me" is tied to a login by its
// ghost, "work" by its number and by a space whose rooms belong to it.
constexpr std::string_view kFile = R"({
  "accounts": [{"name": "home", "homeserver": "https://x.org", "user_id": "@alex:x.org", "access_token_file": "t",
                "access_for": {"!private:x.org": "unread", "@carla:x.org": "unread"}}],
  "identities": [{"id": "me", "account": "home", "network": "whatsapp"},
                 {"id": "work", "account": "home", "network": "whatsapp", "login": "49555"}],
  "bridges": {"login_spaces": {"work": "!work:x.org"}, "login_ghosts": {"me": "@whatsapp_49999:x.org"}}
})";

// The sender is the bridge's bot unless a test says otherwise, which matters where somebody's own
// word counts.
Event State(std::string type, json::Object content, std::string key = "", std::string sender = "@whatsappbot:x.org") {
  return {.type = std::move(type), .state_key = std::move(key), .sender = std::move(sender), .content = content};
}

// The state key says whose membership it is. An empty name leaves the field out altogether, as for
// people who have set none.
Event In(const std::string& user, const std::string& name, const std::string& membership = "join") {
  json::Object content = {{"membership", membership}};
  if (!name.empty()) content.Set("displayname", name);
  return State("m.room.member", content, user);
}

Event Named(const std::string& name) { return State("m.room.name", {{"name", name}}); }

// The bot that is named is also the default sender of State, so it speaks for itself here. What is
// passed in `more` stays beside the two fields added.
Event Bridged(const std::string& protocol, json::Object more = {}) {
  more.Set("protocol", json::Object{{"id", protocol}});
  more.Set("bridgebot", "@whatsappbot:x.org");
  return State("m.bridge", more, "whatsapp");
}

Event Dm(const std::string& protocol) { return Bridged(protocol, {{"com.beeper.room_type", "dm"}}); }

// Sent as many seconds after 1970 as its id says: "$7".
Event Write(const std::string& id, const std::string& sender, json::Object content,
            std::string type = "m.room.message") {
  // The id must be one character and then digits, as the time is read from it. Events count
  // milliseconds, messages seconds: "$7" becomes 7000 here and Time(7) later.
  return {
      .type = std::move(type), .sender = sender, .id = id, .at = std::stoll(id.substr(1)) * 1000, .content = content};
}

Event Say(const std::string& id, const std::string& sender, const std::string& text) {
  return Write(id, sender, {{"msgtype", "m.text"}, {"body", text}});
}

// The body with the star is what clients show that know nothing of edits. Tests expect the text of
// m.new_content, so "Um 8" and not "* Um 8".
Event Change(const std::string& id, const std::string& sender, const std::string& of, const std::string& text) {
  return Write(id, sender,
               {{"body", "* " + text},
                {"m.new_content", json::Object{{"msgtype", "m.text"}, {"body", text}}},
                {"m.relates_to", json::Object{{"rel_type", "m.replace"}, {"event_id", of}}}});
}

// Anna's receipt stands beside the user's and is later than those the tests give him. If hers were
// taken for his, the case with a thread below would find "$4" unread instead of nothing.
Event Receipt(const std::string& event, const std::string& kind, json::Object receipt) {
  const json::Object users = {{std::string(kMe), std::move(receipt)}, {"@anna:x.org", json::Object{{"ts", 999'000}}}};
  return {.type = "m.receipt", .content = json::Object{{event, json::Object{{kind, users}}}}};
}

// Holds one account without a device, its rooms, and the steps that the tests share. GoogleTest
// makes a new one for each test, so no rooms are carried over.
class MatrixRooms : public testing::Test {
 protected:
  // Lets these rooms be all that there are.
  void Set(std::vector<RoomNews> rooms) { rooms_.Apply({.whole = true, .rooms = std::move(rooms)}, now_); }

  // Lets there be one chat with Anna and Bert.
  void Begin(std::vector<Event> timeline, const std::string& room = "!a:x.org") {
    // As the answer is whole, what was known of the room before is gone, and a test can begin
    // again in a loop. `limited` says that the room has older events than these.
    Set({{.room = room,
          .state = {In(std::string(kMe), "Alex"), In("@anna:x.org", "Anna"), In("@bert:x.org", "Bert")},
          .timeline = std::move(timeline),
          .limited = true}});
  }

  // Lets this happen there.
  void Next(RoomNews news) {
    // Whatever room the news names is overwritten. The answer is not whole, so earlier events and
    // other rooms stay.
    news.room = "!a:x.org";
    rooms_.Apply({.rooms = {std::move(news)}}, now_);
  }

  // The messages, each with "!" when it is unread.
  std::vector<std::string> Read(const std::string& room = "!a:x.org") const {
    // Gives, for example, "!Anna: Um 8 (edited)" for an unread message that was changed. A message
    // that cannot be decrypted shows the reason in place of its text, a forgotten one "…".
    std::vector<std::string> read;
    for (const Message& message : rooms_.Messages(room)) {
      read.push_back(Format("{}{}: {}{}", message.unread ? "!" : "", message.own ? "I" : message.sender_name,
                            message.forgotten ? "…" : message.text + message.undecryptable,
                            message.edited ? " (edited)" : ""));
    }
    // The chat's count and the marks on the messages must agree after each step. So this is only
    // for rooms that are chats and whose unread messages are all known; where the homeserver
    // counts more than is here, tests look at `unread` directly.
    EXPECT_EQ(std::ranges::count_if(read, [](const std::string& one) { return one.starts_with('!'); }),
              rooms_.Find(room)->unread);
    return read;
  }

  // The fields are made in this order, and each needs those before it: the configuration is
  // written to the folder and loaded from there, the bridges read it, and the rooms refer to both.
  const TempFolder folder_;
  const Config config_ = [this] {
    EXPECT_TRUE(file::Replace(folder_.Path("messaging.json"), kFile));
    return Config::Load(folder_.Path("messaging.json")).value();
  }();
  const Bridges bridges_{config_};
  const Time now_{1'700'000'000};
  // Without a device, so an encrypted chat has `encrypted` set but not `e2ee`.
  Rooms rooms_{config_.accounts[0], bridges_, false};
};

// How a chat looks to somebody who wants to write to a person.
std::string Seen(const Chat& chat) {
  // Name and id of the peer appear for direct chats, the phone number only where one could be
  // found. In the expected strings a group ends after its name.
  std::string seen = Format("{} {}: {}", chat.network, chat.group ? "group" : "direct", chat.name);
  if (chat.peer) seen += Format(" = {} {}", chat.peer->handle, chat.peer->name);
  if (chat.peer && !chat.peer->phone.empty()) seen += " " + chat.peer->phone;
  return seen;
}

// Later events about the same member win, so Anna joining and leaving is "none". Groups without a
// name list three people in the order of their ids: Dora comes first in the state but is left out,
// and bert, who has no name, appears by his id. A name of the room can make a group of two people:
// "Einkaufsliste" with Anna is one, "Anna Büro" with Dr. Anna Berg is not.
TEST_F(MatrixRooms, AreChatsWithThosePeopleWhoAreThere) {
  // In bridged rooms, the phone number comes from the id on WhatsApp and from the shown name on
  // Signal. The ghost whose number is the receiver's is the user himself, so with 49150 only Anna
  // remains. Two other ghosts make a group even where the bridge says "dm". Without a bridge
  // event, the ghost's id still tells the network.
  const struct {
    std::vector<Event> state;
    std::string seen;
  } cases[] = {
      {{In("@anna:x.org", "Anna")}, "matrix direct: Anna = @anna:x.org Anna"},
      {{In("@anna:x.org", "")}, "matrix direct:  = @anna:x.org "},
      {{In("@anna:x.org", "Anna", "invite")}, "matrix direct: Anna = @anna:x.org Anna"},
      {{In("@anna:x.org", "Anna"), In("@anna:x.org", "", "leave")}, "none"},
      {{In("@anna:x.org", "Anna"), In("@whatsappbot:x.org", "Bridge")}, "matrix direct: Anna = @anna:x.org Anna"},
      {{In("@whatsappbot:x.org", "Bridge")}, "none"},
      {{Named("Notizen")}, "none"},
      {{Named("Elternbeirat"), In("@anna:x.org", "Anna"), In("@bert:x.org", "Bert", "invite")},
       "matrix group: Elternbeirat"},
      {{In("@dora:x.org", "Dora"), In("@anna:x.org", "Anna"), In("@bert:x.org", ""), In("@carl:x.org", "Carl")},
       "matrix group: Anna, bert, Carl"},
      {{In("@anna:x.org", "Anna"), In("@bert:x.org", "Bert"), State("m.room.canonical_alias", {{"alias", "#Umzug:x"}})},
       "matrix group: Umzug"},
      {{Named("Einkaufsliste"), In("@anna:x.org", "Anna")}, "matrix group: Einkaufsliste"},
      {{Named("Anna Büro"), In("@anna:x.org", "Dr. Anna Berg")},
       "matrix direct: Anna Büro = @anna:x.org Dr. Anna Berg"},
      {{In("@anna:x.org", "Anna"), State("m.room.create", {{"type", "m.space"}})}, "none"},
      {{In("@anna:x.org", "Anna"), State("m.space.child", {{"via", "x"}}, "!b:x")}, "none"},

      {{Dm("whatsapp"), In("@whatsapp_491701234567:x.org", "Anna (WA)"), In("@whatsappbot:x.org", "Bridge")},
       "whatsapp direct: Anna (WA) = @whatsapp_491701234567:x.org Anna (WA) +491701234567"},
      {{Dm("signal"), In("@signal_1-2-3:x.org", "+49 170 1234567")},
       "signal direct: +49 170 1234567 = @signal_1-2-3:x.org +49 170 1234567 +491701234567"},
      {{Dm("gmessages"), In("@anna:x.org", "Anna"), In("@gmessages_7:x.org", "Praxis"), Named("Praxis")},
       "sms direct: Praxis = @gmessages_7:x.org Praxis"},
      {{Bridged("whatsapp", {{"com.beeper.room_type", "dm"}, {"fi.mau.receiver", "49150"}}),
        In("@whatsapp_49150:x.org", "Alex"), In("@whatsapp_491701234567:x.org", "Anna")},
       "whatsapp direct: Anna = @whatsapp_491701234567:x.org Anna +491701234567"},
      {{Dm("gmessages"), In("@gmessages_7:x.org", "Anna"), In("@gmessages_8:x.org", "Bert")}, "sms group: Anna, Bert"},
      {{Dm("whatsapp"), In("@whatsapp_491701234567:x.org", "Anna", "leave")}, "none"},
      {{Bridged("whatsapp", {{"com.beeper.room_type", "group"}, {"channel", json::Object{{"displayname", "Chor"}}}}),
        In("@whatsapp_491701234567:x.org", "Anna")},
       "whatsapp group: Chor"},
      {{Bridged("whatsapp", {{"com.beeper.room_type", "space"}}), In("@whatsapp_491701234567:x.org", "Anna")}, "none"},
      {{Bridged("whatsapp"), Named("Nachbarn")}, "whatsapp group: Nachbarn"},
      {{State("uk.half-shot.bridge", {{"channel", "?"}}, "de.sorunome.telegram://telegram/7"), In("@a:x", "Anna")},
       "telegram direct: Anna = @a:x Anna"},
      {{In("@signal_1-2-3:x.org", "Anna")}, "signal direct: Anna = @signal_1-2-3:x.org Anna"},
  };
  for (const auto& [state, seen] : cases) {
    std::vector<Event> all = {In(std::string(kMe), "Alex")};
    // The state of the case comes after the user's own membership, in the order in which it is
    // written.
    all.insert(all.end(), state.begin(), state.end());
    // Replaces the room of the case before, so that none of its members or names remain.
    Set({{.room = "!a:x.org", .state = std::move(all)}});
    const Chat* const chat = rooms_.Find("!a:x.org");
    EXPECT_EQ(chat == nullptr ? "none" : Seen(*chat), seen);
  }
}

// Rooms 1, 2 and 7 name the receiver, room 3 lies in the space of "work", and room 4 has the ghost
// of "me" in it. 49557 belongs to no identity and is passed on as it is, while 49999 becomes "me",
// whose ghost has that number. Room 5 gives no hint, and room 6 has no bridge.
TEST_F(MatrixRooms, TellWhichOfTheUsersLoginsAChatBelongsTo) {
  const Event anna = In("@whatsapp_491701234567:x.org", "Anna");
  Set({{.room = "!1:x.org", .state = {Bridged("whatsapp", {{"fi.mau.receiver", "49557"}}), anna}},
       {.room = "!2:x.org",
        .state = {Bridged("whatsapp", {{"channel", json::Object{{"fi.mau.receiver", "49556"}}}}), anna}},
       {.room = "!3:x.org", .state = {Dm("whatsapp"), anna}},
       {.room = "!4:x.org", .state = {Dm("whatsapp"), anna, In("@whatsapp_49999:x.org", "Alex")}},
       {.room = "!5:x.org", .state = {Dm("whatsapp"), anna}},
       {.room = "!6:x.org", .state = {anna, In("@bert:x.org", "Bert")}},
       {.room = "!7:x.org", .state = {Bridged("whatsapp", {{"fi.mau.receiver", "49999"}}), anna}},
       {.room = "!work:x.org",
        .state = {State("m.room.create", {{"type", "m.space"}}), State("m.space.child", {{"via", "x"}}, "!3:x.org")}}});
  std::vector<std::pair<std::string, std::string>> logins;
  for (const Chat& chat : rooms_.Chats()) logins.emplace_back(chat.id, chat.login);
  // The chats come in the order of their room ids, and the space itself is not among them.
  EXPECT_THAT(logins, ElementsAre(Pair("home/!1:x.org", "49557"), Pair("home/!2:x.org", "49556"),
                                  Pair("home/!3:x.org", "49555"), Pair("home/!4:x.org", "me"),
                                  Pair("home/!5:x.org", ""), Pair("home/!6:x.org", ""), Pair("home/!7:x.org", "me")));

  // A room that joins the space later.
  rooms_.Apply({.rooms = {{.room = "!work:x.org",
                           .timeline = {State("m.space.child", {{"via", "x"}}, "!5:x.org"),
                                        State("m.space.child", {}, "!3:x.org")}}}},
               now_);
  // A child event without content takes the room out of the space. The news is about the space
  // alone, yet both rooms it speaks of must be described anew.
  EXPECT_EQ(rooms_.Find("!3:x.org")->login, "");
  EXPECT_EQ(rooms_.Find("!5:x.org")->login, "49555");
}

// Somebody may send a book for a name.
TEST_F(MatrixRooms, HaveNamesThatCanBeSaid) {
  // A name can come from a member, from the room or from the bridge's channel, and each of them
  // has to be cut, here from 60,000 to 100 bytes.
  const std::string book(60'000, 'x');
  Set({{.room = "!a:x.org", .state = {In("@anna:x.org", book)}},
       {.room = "!b:x.org", .state = {Named(book), In("@anna:x.org", "Anna")}},
       {.room = "!c:x.org", .state = {Bridged("signal", {{"channel", json::Object{{"displayname", book}}}})}}});
  ASSERT_EQ(rooms_.Chats().size(), 3);
  for (const Chat& chat : rooms_.Chats()) EXPECT_EQ(chat.name.size(), 100);
}

// The old version of a room stays joined, but nobody reads there any more.
TEST_F(MatrixRooms, GiveWayToTheirSuccessors) {
  const Event anna = In("@anna:x.org", "Anna");
  Set({{.room = "!old:x.org", .state = {anna}, .timeline = {Say("$1", "@anna:x.org", "Wir ziehen um")}}});
  // The tombstone names the successor, but this alone hides nothing: the old room stays a chat
  // until the new one is among the account's rooms.
  rooms_.Apply({.rooms = {{.room = "!old:x.org",
                           .timeline = {State("m.room.tombstone", {{"replacement_room", "!new:x.org"}})}}}},
               now_);
  EXPECT_NE(rooms_.Find("!old:x.org"), nullptr);  // the user has not followed yet
  rooms_.Apply({.rooms = {{.room = "!new:x.org", .state = {anna}}}}, now_);
  EXPECT_EQ(rooms_.Find("!old:x.org"), nullptr);
  ASSERT_EQ(rooms_.Chats().size(), 1);
  EXPECT_EQ(rooms_.Chats()[0].id, "home/!new:x.org");
}

// A bot that one room names serves a bridge in the others, too, unless somebody else says so of it.
TEST_F(MatrixRooms, KnowWhoServesABridge) {
  // The event names the same bot each time; only who sends it differs.
  const auto named_by = [](const std::string& sender) {
    return State("m.bridge", {{"bridgebot", "@bot:x.org"}, {"protocol", json::Object{{"id", "signal"}}}}, "", sender);
  };
  // Besides the user only the bot is here, so the room is a chat just as long as the bot passes
  // for a person.
  const RoomNews management = {.room = "!a:x.org", .state = {In(std::string(kMe), "Alex"), In("@bot:x.org", "Bot")}};
  // Eve's word about another user does not count. If it did, anybody could make a person's chats
  // vanish by naming them as a bot.
  Set({management, {.room = "!b:x.org", .state = {named_by("@eve:x.org"), In("@eve:x.org", "Eve")}}});
  EXPECT_NE(rooms_.Find("!a:x.org"), nullptr);
  Set({management, {.room = "!b:x.org", .state = {named_by("@bot:x.org"), In("@eve:x.org", "Eve")}}});
  // What was learned in one room changes another that had no news of its own in this respect.
  EXPECT_EQ(rooms_.Find("!a:x.org"), nullptr);

  // Whoever says so of themselves does not vanish from where others talk: a message to Anna would go to them, too.
  Next({.timeline = {In("@anna:x.org", "Anna")}});
  EXPECT_TRUE(rooms_.Find("!a:x.org")->group);
}

TEST_F(MatrixRooms, FollowWhatIsWritten) {
  // What the bridge's bot says is no message of the chat, so only two of the three remain.
  Begin({Say("$1", "@anna:x.org", "Um 7"), Say("$2", "@bert:x.org", "Gut"), Say("$3", "@whatsappbot:x.org", "Online")});
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 7", "Bert: Gut"));

  // Only the first change counts: Anna may not edit what Bert wrote, an edit to blank text is
  // dropped, and "$2" is not added again when it comes twice.
  Next({.timeline = {Change("$4", "@anna:x.org", "$1", "Um 8"), Change("$5", "@anna:x.org", "$2", "Schlecht"),
                     Change("$6", "@bert:x.org", "$2", " "), Say("$2", "@bert:x.org", "Gut")}});
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 8 (edited)", "Bert: Gut"));
  // An edit leaves the message at its old time and does not make the chat more recent: "$4"
  // changes the text, but the times stay 1 and 2.
  EXPECT_EQ(rooms_.Messages("!a:x.org")[0].at, Time(1));
  EXPECT_EQ(rooms_.Find("!a:x.org")->last_at, Time(2));

  Event redaction = Write("$8", "@bert:x.org", {{"redacts", "$1"}}, "m.room.redaction");
  redaction.opened = true;  // nobody has checked whether he may
  Next({.timeline = {redaction}});
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 8 (edited)", "Bert: Gut"));

  redaction = Write("$7", "@anna:x.org", {{"redacts", "$1"}}, "m.room.redaction");
  // The two places disagree on purpose. That "$1" vanishes and "$2" stays shows that the content
  // is what counts.
  redaction.redacts = "$2";
  // Bert leaves in the same news, and without a name, but his message must still be shown under
  // the one he had.
  Next({.state = {In("@bert:x.org", "", "leave")}, .timeline = {redaction}});
  EXPECT_THAT(Read(), ElementsAre("Bert: Gut"));

  // With Bert's there are 61 messages, of which the last 50 are kept: 110 to 159.
  for (int i = 100; i < 160; ++i) Next({.timeline = {Say(Format("${}", i), "@anna:x.org", Format("{}", i))}});
  EXPECT_EQ(Read().size(), 50);
  EXPECT_EQ(Read().front(), "Anna: 110");
}

// A clock that goes wrong does not make a chat the latest for ever. One that is a little ahead tells the same time
// after each start, or messages that were heard would seem to be new.
TEST_F(MatrixRooms, HaveNoMessagesFromTheFuture) {
  // The first is billions of seconds ahead and is put back to now; the second is 20 seconds ahead
  // and keeps its time.
  Begin({Say("$4102444800", "@anna:x.org", "Hallo"), Say("$1700000020", "@anna:x.org", "Hallo")});
  EXPECT_EQ(rooms_.Messages("!a:x.org")[0].at, now_);
  EXPECT_EQ(rooms_.Messages("!a:x.org")[1].at, Time(1'700'000'020));
  EXPECT_EQ(rooms_.Find("!a:x.org")->last_at, Time(1'700'000'020));
}

// Each case tells by other means how far the user has read. A place in the timeline goes before
// the homeserver's number: with a receipt for "$2", two messages are unread although it counts
// one.
TEST_F(MatrixRooms, KnowWhatTheUserHasRead) {
  const std::vector<Event> said = {Say("$1", "@anna:x.org", "1"), Say("$2", "@bert:x.org", "2"),
                                   Say("$3", "@anna:x.org", "3"), Say("$4", "@anna:x.org", "4")};
  // Sent by the user himself and later than all messages, like a reply. Only its type shows that
  // he need not have read anything, so the count of 3 has to stay.
  Event renamed = In(std::string(kMe), "Alexander");  // which clients tell all rooms by themselves
  renamed.sender = kMe;
  renamed.id = "$5";
  const struct {
    std::string name;
    RoomNews news;
    size_t unread;
  } cases[] = {
      {"nothing is known", {}, 0},
      {"the homeserver counts", {.unread = 3}, 3},
      {"a receipt", {.ephemeral = {Receipt("$2", "m.read", {{"ts", 9'000}})}, .unread = 1}, 2},
      {"a private one", {.ephemeral = {Receipt("$3", "m.read.private", {{"ts", 9'000}, {"thread_id", "main"}})}}, 1},
      {"one of a thread", {.ephemeral = {Receipt("$3", "m.read", {{"ts", 9'000}, {"thread_id", "$1"}})}}, 0},
      {"one for a message of long ago", {.ephemeral = {Receipt("$0", "m.read", {{"ts", 3'000}})}, .unread = 1}, 1},
      {"a marker", {.account_data = {Write("$9", "", {{"event_id", "$1"}}, "m.fully_read")}}, 3},
      {"a marker, and later a receipt for a message that never came",
       {.timeline = {Say("$9", "@anna:x.org", "9")},
        .account_data = {Write("$9", "", {{"event_id", "$1"}}, "m.fully_read")},
        .ephemeral = {Receipt("$7", "m.read", {{"ts", 7'000}})}},
       1},
      {"the user writes", {.timeline = {Say("$5", std::string(kMe), "5")}, .unread = 3}, 0},
      {"the user reacts", {.timeline = {Write("$5", std::string(kMe), {{"a", 1}}, "m.reaction")}, .unread = 3}, 0},
      {"the user has another name now", {.timeline = {renamed}, .unread = 3}, 3},
      {"the user writes from a phone", {.timeline = {Say("$5", "@whatsapp_49999:x.org", "5")}, .unread = 3}, 0},
  };
  // The room begins anew each time, so receipts and markers of one case do not reach the next.
  for (const auto& [name, news, unread] : cases) {
    Begin(said);
    Next(news);
    EXPECT_EQ(static_cast<size_t>(rooms_.Find("!a:x.org")->unread), unread) << name;
    const std::vector<std::string> read = Read();
    // The unread messages have to be the last ones: with 3 out of 4, those at 1, 2 and 3. The
    // subtraction is unsigned, so a case must not expect more unread messages than there are.
    for (size_t i = 0; i < read.size(); ++i) EXPECT_EQ(read[i].starts_with('!'), i >= read.size() - unread) << name;
  }
  Begin(said);
  Next({.unread = 4});
  // Four were unread by count alone; a place known from here replaces that count and leaves what
  // comes after "$3".
  rooms_.MarkRead("!a:x.org", "$3");
  EXPECT_THAT(Read(), ElementsAre("Anna: 1", "Bert: 2", "Anna: 3", "!Anna: 4"));
}

TEST_F(MatrixRooms, KeepNothingOfWhatIsReadWhereOnlyNewsMayBeSeen) {
  // Nothing tells of unread messages yet, so both count as read, and their text is dropped at
  // once.
  Begin({Say("$1", "@anna:x.org", "Alt"), Say("$2", "@anna:x.org", "Neu")}, "!private:x.org");
  EXPECT_THAT(Read("!private:x.org"), ElementsAre("Anna: …", "Anna: …"));
  rooms_.Apply({.rooms = {{.room = "!private:x.org",
                           .timeline = {Say("$3", "@anna:x.org", "3"), Say("$4", "@bert:x.org", "4")},
                           .account_data = {Write("$9", "", {{"event_id", "$2"}}, "m.fully_read")}}}},
               now_);
  EXPECT_THAT(Read("!private:x.org"), ElementsAre("Anna: …", "Anna: …", "!Anna: 3", "!Bert: 4"));
  // Reading takes the text away, too: "3" turns into "…" as soon as it is marked, while "4" keeps
  // its text.
  rooms_.MarkRead("!private:x.org", "$3");
  EXPECT_THAT(Read("!private:x.org"), ElementsAre("Anna: …", "Anna: …", "Anna: …", "!Bert: 4"));
  EXPECT_FALSE(rooms_.WantsHistory("!private:x.org"));

  // Access given for a person holds for the direct chat with her, not for a group that she is in.
  Set({{.room = "!b:x.org", .state = {In("@carla:x.org", "Carla")}},
       {.room = "!c:x.org", .state = {In("@carla:x.org", "Carla"), In("@bert:x.org", "Bert")}}});
  EXPECT_EQ(rooms_.Find("!b:x.org")->access, "unread");
  EXPECT_EQ(rooms_.Find("!c:x.org")->access, "full");
}

// An event that could not be decrypted as yet: it carries the reason, which is shown instead of
// text, and the session whose key it waits for.
Event Closed(const std::string& id, const std::string& session) {
  Event event = Write(id, "@anna:x.org", {{"ciphertext", "…"}}, "m.room.encrypted");
  event.unreadable = "no_key";
  event.session = session;
  return event;
}

// Marks an event as one that came encrypted and has been decrypted.
Event Opened(Event event) {
  event.opened = true;
  return event;
}

TEST_F(MatrixRooms, OpenWhatWaitedForItsKey) {
  // "$5" has neither a reason nor a session, and no message is made of it; the four others stand
  // in the timeline with their reason.
  Begin({Closed("$1", "s1"), Closed("$2", "s1"), Closed("$3", "s1"), Closed("$4", "s2"),
         Write("$5", "@anna:x.org", {}, "m.room.encrypted"), Say("$6", "@bert:x.org", "Hallo")});
  EXPECT_THAT(Read(), ElementsAre("Anna: no_key", "Anna: no_key", "Anna: no_key", "Anna: no_key", "Bert: Hallo"));

  // Nothing waits for "s3", which does no harm. The events come oldest first, so the last of the
  // three is "$3".
  const auto waiting = rooms_.Waiting({"s1", "s3"});
  ASSERT_EQ(waiting.size(), 3);
  EXPECT_EQ(waiting[2].first + waiting[2].second.id, "!a:x.org$3");
  // A message takes the place of the one that waited. The edit and the reaction turn out to be no
  // messages, so their places vanish, and the edit goes to "$1". Only "$4", which waits for
  // another session, remains closed.
  rooms_.Resolve("!a:x.org", Opened(Say("$1", "@anna:x.org", "Um 7")));
  rooms_.Resolve("!a:x.org", Opened(Change("$2", "@anna:x.org", "$1", "Um 8")));
  rooms_.Resolve("!a:x.org", Opened(Write("$3", "@anna:x.org", {{"a", 1}}, "m.reaction")));
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 8 (edited)", "Anna: no_key", "Bert: Hallo"));
  EXPECT_THAT(rooms_.Waiting({"s1"}), IsEmpty());
}

// The homeserver could write whatever it likes in the clear.
TEST_F(MatrixRooms, ChangeNoEncryptedMessageInTheClear) {
  json::Object picture = {{"msgtype", "m.image"}, {"body", "a.jpg"}, {"file", json::Object{{"url", "mxc://x/1"}}}};
  Begin({Opened(Say("$1", "@anna:x.org", "Um 7")), Opened(Write("$2", "@anna:x.org", picture))});
  // The same sender and a valid edit, but in the clear: it must not touch a message that came
  // encrypted. The same kind of edit is taken below once it has been opened itself.
  Next({.timeline = {Change("$3", "@anna:x.org", "$1", "Um 9")}});
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 7", "Anna: "));
  Next({.timeline = {Opened(Change("$4", "@anna:x.org", "$1", "Um 8"))}});
  EXPECT_THAT(Read(), ElementsAre("Anna: Um 8 (edited)", "Anna: "));

  // The keys are the `file` object of the attachment as it was sent; a message of text has none
  // and gives null.
  EXPECT_EQ(json::Write(rooms_.KeysOf("!a:x.org", "$2")), R"({"url":"mxc://x/1"})");
  EXPECT_TRUE(rooms_.KeysOf("!a:x.org", "$1").IsNull());
}

// Only the homeserver can count what nobody here can read.
TEST_F(MatrixRooms, AreEncryptedForEver) {
  const Event encryption = State("m.room.encryption", {{"algorithm", "m.megolm.v1.aes-sha2"}});
  Set({{.room = "!a:x.org",
        .state = {encryption, In("@anna:x.org", "Anna")},
        .timeline = {Write("$7", "@anna:x.org", {{"ciphertext", "…"}}, "m.room.encrypted")},
        .unread = 2}});
  // State without an algorithm must not turn encryption off again, or messages could go out in the
  // clear afterwards.
  Next({.state = {State("m.room.encryption", {})}});
  const Chat& chat = *rooms_.Find("!a:x.org");
  EXPECT_TRUE(chat.encrypted);
  EXPECT_FALSE(chat.e2ee);
  // No readable message is here, so the homeserver's count stands. The closed event still moves
  // the time of the chat, to 7.
  EXPECT_EQ(chat.unread, 2);
  EXPECT_EQ(chat.last_at, Time(7));
  EXPECT_FALSE(rooms_.WantsHistory("!a:x.org"));
}

TEST_F(MatrixRooms, AskForTheirHistoryOnce) {
  // A reaction is no message, so nothing is known of what was written, and the history is needed.
  Begin({Write("$5", "@anna:x.org", {{"a", 1}}, "m.reaction")});
  EXPECT_TRUE(rooms_.WantsHistory("!a:x.org"));
  Next({.unread = 2});
  EXPECT_EQ(rooms_.Find("!a:x.org")->unread, 2);
  Next({.timeline = {Say("$7", "@anna:x.org", "7")}});  // while the history is on its way
  // The history overlaps with what is known and runs from new to old. The user's own "$3" shows
  // how far he has read, so three messages are unread and not the two counted before. Bert's
  // leaving is older than the present state and must not change it: he keeps the name "Bert".
  rooms_.TakeHistory(
      "!a:x.org",
      {Say("$6", "@anna:x.org", "6"), Write("$5", "@anna:x.org", {{"a", 1}}, "m.reaction"),
       Say("$4", "@bert:x.org", "4"), In("@bert:x.org", "Robert", "leave"), Say("$3", std::string(kMe), "3")},
      now_);
  EXPECT_THAT(Read(), ElementsAre("I: 3", "!Bert: 4", "!Anna: 6", "!Anna: 7"));
  // "$6" is known from the history by now and must not appear twice.
  Next({.timeline = {Say("$6", "@anna:x.org", "6"), Say("$8", "@anna:x.org", "8")}});
  EXPECT_THAT(Read(), ElementsAre("I: 3", "!Bert: 4", "!Anna: 6", "!Anna: 7", "!Anna: 8"));

  Begin({});
  Next({.unread = 2});
  // Even an empty history is an answer: it is not asked for again, and the count falls to 0, as
  // there is no message that could be unread.
  rooms_.TakeHistory("!a:x.org", {}, now_);
  EXPECT_FALSE(rooms_.WantsHistory("!a:x.org"));
  EXPECT_EQ(rooms_.Find("!a:x.org")->unread, 0);
}

// Reactions may push unread messages out of what the homeserver tells at first, as a busy night does later.
TEST_F(MatrixRooms, FindAllThatIsUnread) {
  const Event reaction = Write("$7", "@bert:x.org", {{"a", 1}}, "m.reaction");
  Begin({reaction, Say("$8", "@anna:x.org", "8")});
  // Three are unread, but only "$8" and "$9" are here, so one must be further back.
  Next({.timeline = {Say("$9", "@anna:x.org", "9")}, .unread = 3});
  EXPECT_EQ(rooms_.Find("!a:x.org")->unread, 3);
  ASSERT_TRUE(rooms_.WantsHistory("!a:x.org"));
  // Only "$6" is new in this history; "$8" and the reaction are known already.
  rooms_.TakeHistory("!a:x.org", {Say("$8", "@anna:x.org", "8"), reaction, Say("$6", "@bert:x.org", "6")}, now_);
  EXPECT_THAT(Read(), ElementsAre("!Bert: 6", "!Anna: 8", "!Anna: 9"));

  rooms_.MarkRead("!a:x.org", "$8");
  // A new gap: after "$8" only "$9" and "$30" are known, but three are unread, so the history is
  // wanted a second time.
  Next({.timeline = {Say("$30", "@bert:x.org", "30")}, .limited = true, .unread = 3});
  ASSERT_TRUE(rooms_.WantsHistory("!a:x.org"));
  rooms_.TakeHistory("!a:x.org", {Say("$30", "@bert:x.org", "30"), Say("$20", "@anna:x.org", "20")}, now_);
  // "$20" has to land between "$9" and "$30" by its place in the history, not at the end where it
  // was added.
  EXPECT_THAT(Read(), ElementsAre("Bert: 6", "Anna: 8", "!Anna: 9", "!Anna: 20", "!Bert: 30"));
  EXPECT_FALSE(rooms_.WantsHistory("!a:x.org"));
}

TEST_F(MatrixRooms, AreThoseThatTheAccountSees) {
  const auto room = [](const std::string& id) { return RoomNews{.room = id, .state = {In("@anna:x.org", "Anna")}}; };
  const auto seen = [this] {
    std::string seen;
    for (const Chat& chat : rooms_.Chats()) seen += chat.id;
    return seen;
  };
  Set({room("!a"), room("!b"), room("!c")});
  // "!c" goes at once, and "!d" may come although nothing is known of it yet.
  rooms_.Keep({"!a", "!b", "!d"}, {});
  EXPECT_EQ(seen(), "home/!ahome/!b");
  // "!c" has news but stays out, "!d" is let in, and "!a" goes because the account has left it.
  rooms_.Apply({.rooms = {room("!c"), room("!d")}, .left = {"!a"}}, now_);
  EXPECT_EQ(seen(), "home/!bhome/!d");
  Set({room("!b")});
  EXPECT_EQ(seen(), "home/!b");
  EXPECT_TRUE(rooms_.HasMember("@anna:x.org"));
  // Anna now counts as a bot, so nobody is left to chat with, and the room is no chat.
  rooms_.Keep({"!b"}, {"@anna:x.org"});
  EXPECT_EQ(seen(), "");

  // Who can read along is another matter than who is shown: Anna is still a member and has to be
  // in the audience, bot or not.
  const e2ee::Audience audience = rooms_.AudienceOf("!b");
  EXPECT_THAT(audience.members, ElementsAre("@anna:x.org"));
}

}  // namespace
}  // namespace kesp::messaging::matrix
