/*
 * Checks whom a Book takes each chat and each group message to belong to, against one small
 * directory in which some numbers are shared on purpose. The fixture holds the directory, the
 * config and the spoken links; a test changes these first and then builds its Book, since the
 * constructor is what sorts the chats to their owners. Chats come from two helpers that set only
 * what matters here. Results are compared as short strings or ids, so that a failed case can be
 * read at once.
 */
#include "messaging/book.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace kesp::messaging {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The id gets the account in front, so "1" becomes "home/1", the form that endpoints and the keys
// of spoken links use.
Chat Direct(std::string id, std::string network, std::string name, Peer peer = {}) {
  return {.id = "home/" + id, .account = "home", .network = std::move(network), .name = std::move(name), .peer = peer};
}

// The network is fixed, because no case here depends on that of a group.
Chat GroupChat(std::string id, std::string name) {
  return {.id = "home/" + id, .account = "home", .network = "whatsapp", .name = std::move(name), .group = true};
}

// GoogleTest makes a new fixture for each test, so changes to config_ and said_ do not reach the
// next one.
class BookTest : public ::testing::Test {
 protected:
  // Ben and Eva share a number, so it must name neither. Johanna shares hers with the company, and
  // there she is expected to win. Her Signal address has digits that must not pass for a phone
  // number.
  const people::Directory directory_ =
      people::Directory::New(
          {
              {.id = "anna", .kind = "person", .name = "Anna Berg", .phones = {{"", "0171 1234567"}}},
              {.id = "ben", .kind = "person", .name = "Ben Otto", .phones = {{"", "0171 999999"}}},
              {.id = "eva", .kind = "person", .name = "Eva Otto", .phones = {{"", "0171 999999"}}},
              {.id = "jo",
               .kind = "person",
               .name = "Johanna Kern",
               .aliases = {"Jo"},
               .channels = {{.kind = "WhatsApp", .address = "+49 171 7654321"},
                            {.kind = "Signal", .address = "@jo123456"}}},
              {.id = "atelier",
               .kind = "company",
               .name = "Atelier Kern",
               .phones = {{"", "+49 171 7654321"}, {"", "030 5550"}}},
          })
          .value();
  // Keeps a reference to directory_, so it has to be declared after it: members are made in this
  // order and destroyed in the reverse one.
  const KnownPeople people_{directory_};
  Config config_{.identities = {{.id = "private", .account = "home", .network = "whatsapp"},
                                {.id = "signal", .account = "home", .network = "signal"}},
                 .bridges = {.name_suffixes = {" (WA)"}}};
  // By identity and chat, as in "private|home/said".
  std::map<std::string, VoiceLink> said_;

  // Each endpoint as "person: name, linked".
  std::vector<std::string> Owners(const std::vector<Chat>& chats) {
    // A chat found by phone gives "anna: Anna Berg, phone"; without a link the comma is left out
    // too.
    std::vector<std::string> owners;
    const Book book(chats, people_, said_, config_);
    for (const Endpoint& one : book.endpoints()) {
      owners.push_back(one.person + ": " + one.name + (one.linked.empty() ? "" : ", " + one.linked));
    }
    return owners;
  }
};

// The cases pin down the order of precedence: what was said by voice, then the links of the
// config, then the phone number, then the name. The chat "said" is called "Anna Berg" and still
// goes to Eva.
TEST_F(BookTest, FindsWhoseChatItIs) {
  // Each link uses another field. The handle differs from the chat's in case only, the name
  // carries a suffix that has to be dropped, and "gone" is nobody in the directory.
  config_.links = {{.person = "anna", .chat = "!linked"},
                   {.person = "anna", .chat = "#alias:home"},
                   {.person = "ben", .handle = "@BENNY:home"},
                   {.person = "ben", .name = "Otto (WA)", .network = "signal"},
                   {.person = "gone", .phone = "+49 30 123456"}};
  // The last one names a person for a group, and the group is expected to stay a group.
  said_ = {{"private|home/said", {.person = "eva"}},
           {"private|home/named", {.name = "Gerda"}},
           {"private|home/group", {.person = "eva"}}};
  // The link names the alias and not the id; the group then goes to Anna but keeps its own name.
  Chat alias = GroupChat("alias", "Lauftreff");
  alias.alias = "#alias:home";
  // Case 3 has the linked name on the wrong network. Case 7 has the number of two people and falls
  // back to the chat's name. Case 9 shows that a group called like a person is not that person.
  // Cases 10 and 11 have no chat name, so first the peer's name and then the handle stands in.
  const std::pair<Chat, std::string> cases[] = {
      {Direct("said", "whatsapp", "Anna Berg"), "eva: Eva Otto, voice"},
      {Direct("named", "whatsapp", "Anna Berg"), "contact:gerda: Gerda, voice"},
      {GroupChat("group", "Familie"), "group:familie: Familie"},
      {Direct("!linked", "whatsapp", "Irgendwer"), "anna: Anna Berg, link"},
      {alias, "anna: Lauftreff, link"},
      {Direct("1", "signal", "B.", {.handle = "@benny:home"}), "ben: Ben Otto, link"},
      {Direct("2", "signal", "~otto"), "ben: Ben Otto, link"},
      {Direct("3", "whatsapp", "Otto"), "contact:otto: Otto"},
      {Direct("4", "whatsapp", "Amt", {.phone = "0049 30 123456"}), "gone: Amt, link"},
      {Direct("5", "whatsapp", "A", {.phone = "0171/1234567"}), "anna: Anna Berg, phone"},
      {Direct("6", "whatsapp", "A", {.phone = "+491717654321"}), "jo: Johanna Kern, phone"},
      {Direct("6b", "signal", "J", {.phone = "123456"}), "contact:j: J"},
      {Direct("7", "whatsapp", "Otto & Co", {.phone = "0171 999999"}), "contact:otto co: Otto & Co"},
      {Direct("7b", "whatsapp", "AK", {.phone = "0305550"}), "atelier: Atelier Kern, phone"},
      {Direct("8", "whatsapp", "JO (WA)"), "jo: Johanna Kern, name"},
      {Direct("8b", "whatsapp", "Atelier Kern"), "atelier: Atelier Kern, name"},
      {GroupChat("9", "Anna Berg"), "group:anna berg: Anna Berg"},
      {Direct("10", "signal", "", {.handle = "@signal_12:home", .name = "Mia"}), "contact:mia: Mia"},
      {Direct("11", "signal", "", {.handle = "@signal_12:home"}), "contact:signal 12: signal_12"},
  };
  // One Book for each chat, so that no case can change the owner of another.
  for (const auto& [chat, owner] : cases) EXPECT_THAT(Owners({chat}), ElementsAre(owner)) << chat.id;
}

TEST_F(BookTest, TellsWhichOfTheUsersAccountsAChatBelongsTo) {
  config_.identities = {{.id = "private", .account = "home", .network = "whatsapp", .login = "a"},
                        {.id = "office", .account = "home", .network = "whatsapp", .login = "b"},
                        {.id = "signal", .account = "home", .network = "signal"}};
  // The Book is a temporary; the lambda returns a copy of the key, which outlives it.
  const auto key = [this](std::string network, std::string login) {
    Chat chat = Direct("1", std::move(network), "Anna");
    chat.login = std::move(login);
    return Book({chat}, people_, {}, config_).endpoints()[0].key;
  };
  EXPECT_EQ(key("whatsapp", "a"), "private|home/1");
  EXPECT_EQ(key("whatsapp", "b"), "office|home/1");
  // Two identities share this network, so an unknown or missing login gives "?" instead of a
  // guess.
  EXPECT_EQ(key("whatsapp", "c"), "?|home/1");
  EXPECT_EQ(key("whatsapp", ""), "?|home/1");
  // The only identity of this network has no login of its own and takes the chat whatever its
  // login is.
  EXPECT_EQ(key("signal", "any"), "signal|home/1");
  EXPECT_EQ(key("telegram", ""), "?|home/1");
}

TEST_F(BookTest, FindsContactsByNameAndHandle) {
  // Olga stands for two contacts and a group, Nina for a full name and a first name, and "Jo" is
  // an alias from the directory.
  const Book book({Direct("1", "whatsapp", "Olga Weiß"), Direct("2", "signal", "Olga Roth", {.handle = "@olli:home"}),
                   Direct("3", "whatsapp", "Nina"), Direct("4", "whatsapp", "Nina Falk"), GroupChat("5", "Olga Fans"),
                   Direct("6", "whatsapp", "Johanna"), Direct("7", "whatsapp", "Jo"), Direct("8", "signal", "Anna B.")},
                  people_, {}, config_);
  const auto named = [&book](std::string_view name) {
    std::vector<std::string> ids;
    for (const Contact& contact : book.Named(name)) ids.push_back(contact.id);
    return ids;
  };
  // A first name finds both contacts, in the order of their ids and not of the chats, and leaves
  // out the group.
  EXPECT_THAT(named("olga"), ElementsAre("contact:olga roth", "contact:olga weiss"));
  // The exact name wins, so "Nina Falk" is not offered.
  EXPECT_THAT(named("Nina"), ElementsAre("contact:nina"));
  EXPECT_THAT(named("Olga Fans"), ElementsAre("group:olga fans"));
  EXPECT_THAT(named("Ol"), IsEmpty());
  EXPECT_THAT(named("…"), IsEmpty());

  const auto chats = [](const std::vector<const Endpoint*>& endpoints) {
    std::vector<std::string> ids;
    for (const Endpoint* one : endpoints) ids.push_back(one->chat);
    return ids;
  };
  // Chat 7 is missing because the alias already makes it Johanna's own.
  EXPECT_THAT(chats(book.Similar("jo")), ElementsAre("home/6"));
  EXPECT_THAT(chats(book.Similar("anna")), ElementsAre("home/8"));
  EXPECT_THAT(chats(book.FindHandle("Olli", {})), ElementsAre("home/2"));
  EXPECT_THAT(chats(book.FindHandle("@olli:home", {})), ElementsAre("home/2"));
  // The name fits, but the chat is on Signal.
  EXPECT_THAT(chats(book.FindHandle("olga roth", {.network = "whatsapp"})), IsEmpty());
  EXPECT_THAT(chats(book.FindHandle("", {})), IsEmpty());
}

TEST_F(BookTest, KnowsWhoWroteInAGroup) {
  // Two chats share one handle. The first leads only to a contact, the second to Anna, and the
  // person of the directory has to win although she comes later.
  const Book book({GroupChat("1", "Familie"), Direct("2a", "signal", "A.", {.handle = "@wa_1:home"}),
                   Direct("2b", "whatsapp", "Anna Berg", {.handle = "@wa_1:home"}),
                   Direct("3", "whatsapp", "Mia", {.handle = "@wa_2:home"})},
                  people_, {}, config_);
  const Endpoint& group = book.endpoints()[0];
  struct Case {
    std::string sender;
    std::string shown;
    std::string person;
    std::string name;
    bool from_anna;
    bool from_ben;
  };
  // A handle that a direct chat knows outweighs the name shown: Mia calling herself "Anna Berg"
  // stays Mia. Only for an unknown handle does the shown name count, without "~" and suffix, and
  // then it gives a name but no id.
  const Case cases[] = {
      {"@WA_1:home", "Annchen", "anna", "Anna Berg", true, false},
      {"@wa_2:home", "Anna Berg", "contact:mia", "Mia", false, false},
      {"@wa_3:home", "~Ben Otto (WA)", "", "Ben Otto", false, true},
      {"@wa_3:home", "", "", "wa_3", false, false},
  };
  for (const Case& one : cases) {
    const Message message{.sender = one.sender, .sender_name = one.shown};
    EXPECT_EQ(book.SenderOf(group, message), one.person) << one.sender;
    EXPECT_EQ(book.NameOfSender(group, message), one.name) << one.sender;
    EXPECT_EQ(book.IsFrom("anna", group, message), one.from_anna) << one.sender;
    EXPECT_EQ(book.IsFrom("ben", group, message), one.from_ben) << one.sender;
    // The group's own id stands for whoever writes in it.
    EXPECT_TRUE(book.IsFrom("group:familie", group, message));
  }
}

}  // namespace
}  // namespace kesp::messaging
