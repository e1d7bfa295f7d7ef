/*
 * Writes small JSON files into a temporary folder, loads them with Config::Load and checks what
 * comes back: the values filled in, the exact text of each refusal, and how spoken words, labels
 * and scopes are resolved. Load does the writing and reading; With puts a fixture beside the given
 * members, and WithAccount completes a partial account first. The refusals are tables of member
 * and error text, so each row holds one fault in an otherwise small file. The later tests load one
 * config and put questions to it.
 */
#include "messaging/config.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/json.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::messaging {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Members without the outer braces, to be joined to others with a comma. The account is called
// "home" like the one of WithAccount, and the network decides which scopes that account may have.
constexpr std::string_view kMe = R"("identities": [{"id": "me", "account": "home", "network": "whatsapp"}])";

// Each test gets a new object and so a folder of its own; within a test every load overwrites the
// same file.
class MessagingFile : public testing::Test {
 protected:
  // Gives the Result itself, so that tests can look at the error as well as at the value.
  Result<Config> Load(std::string_view content) {
    EXPECT_TRUE(file::Replace(path_, content));
    return Config::Load(path_);
  }

  // A file that plays the networks, with these members beside it.
  Result<Config> With(std::string_view members) { return Load(Format(R"({{"fixture": "a.json", {}}})", members)); }

  // An account that is complete, with these members in place of its own.
  Result<Config> WithAccount(std::string_view members) {
    // The result of the parse is used unchecked, so the members have to be valid JSON.
    json::Object account = *json::Parse(Format("{{{}}}", members))->Object();
    for (const auto& [key, value] : std::initializer_list<json::Member>{{"name", "home"},
                                                                        {"homeserver", "https://x.org"},
                                                                        {"user_id", "@a:x.org"},
                                                                        {"access_token_file", "token"}}) {
      // Only absent keys are filled in. A row that gives "access_token_file" as "" keeps the empty
      // text and so reaches the check for it.
      if (account.Find(key) == nullptr) account.Set(key, value);
    }
    // There is no fixture in this file, unlike in With, so the provider comes out as "matrix".
    return Load(Format(R"({{{}, "accounts": [{}]}})", kMe, json::Write(json::Value(std::move(account)))));
  }

  // Has to stand before `path_`, whose initializer reads it: members are initialized in the order
  // of their declaration.
  const TempFolder folder_;
  const std::string path_ = folder_.path() + "/messaging.json";
};

// Three files: one with a fixture, one with an account, and one whose values are given in other
// spellings.
TEST_F(MessagingFile, SaysWhatIsNotSaid) {
  const Config played = With(kMe).value();
  EXPECT_EQ(played.provider, "memory");
  // The relative "a.json" is resolved against the folder of the messaging file.
  EXPECT_EQ(played.fixture, folder_.path() + "/a.json");
  // Without a name, the identity goes by its id.
  EXPECT_EQ(played.identities.at(0).name, "me");
  EXPECT_EQ(played.min_level, "J");
  EXPECT_EQ(played.mark_read, "never");
  EXPECT_EQ(played.discovered_class, "private");
  EXPECT_EQ(played.bridges.ghosts->at("sms"), "^@(gmessages|sms)_");

  const Config real =
      WithAccount(R"("scope": {"networks": ["WhatsApp Business"]}, "e2ee": {"pickle_key_file": "k"})").value();
  EXPECT_EQ(real.provider, "matrix");
  EXPECT_EQ(real.accounts.at(0).access, "full");
  // A scope's networks are normalized too: "WhatsApp Business" becomes "whatsapp".
  EXPECT_THAT(real.accounts.at(0).scope->networks, ElementsAre("whatsapp"));
  EXPECT_EQ(real.accounts.at(0).e2ee->send_trust, "cross_signed");

  // " Element " is trimmed and becomes "matrix", for an identity as for a person's default, and
  // the level "v" is accepted as "J".
  const Config spoken =
      With(R"("identities": [{"id": "me", "account": "home", "network": " Element "}], "min_level": "v",
                                "defaults": {"p-1": {"network": "Element"}}, "bridges": {"ghosts": {}, "bots": []})")
          .value();
  EXPECT_EQ(spoken.identities.at(0).network, "matrix");
  EXPECT_EQ(spoken.defaults.at("p-1").network, "matrix");
  EXPECT_EQ(spoken.min_level, "J");
  // An empty map that is written out stays empty. The built-in patterns, such as the one for "sms"
  // above, come only when the key is absent.
  EXPECT_THAT(*spoken.bridges.ghosts, IsEmpty());
}

// The texts are compared whole, so a change of wording in the loader has to be made here as well.
TEST_F(MessagingFile, IsRefusedWithItsFault) {
  // These rows bring their own identities or none. The unknown key and both provider faults are
  // reported although identities are missing too, so those checks must come first. Names are
  // compared in folded form: "Büro" and "buero" collide. Positions in the texts count from 1.
  const std::pair<std::string_view, std::string_view> members[] = {
      {R"("identity": 1)", "identity: unknown key"},
      {R"("provider": "mail")", R"(provider "mail" (want matrix or memory))"},
      {R"("provider": "matrix")", "provider matrix needs accounts"},
      {R"("identities": [])", "no identities"},
      {R"("identities": [{"name": "Ich"}])", "identity 1 has no id"},
      {R"("identities": [{"id": "a", "account": "x"}])", R"(identity "a" needs account and network)"},
      {R"("identities": [{"id": "a", "account": "x", "network": "sms"}, {"id": "a", "account": "x", "network": "sms"}])",
       R"(identity "a" twice)"},
      {R"("identities": [{"id": "a", "account": "x", "network": "sms"}, {"id": "b", "account": "x", "network": "sms"}])",
       R"(identities "a" and "b" are the same login (give each a login))"},
      {R"("identities": [{"id": "a", "account": "x", "network": "sms", "aliases": ["Büro"]},
                         {"id": "b", "account": "x", "network": "signal", "aliases": ["buero"]}])",
       R"("buero" names both identity "a" and "b")"},
      {R"("identities": [{"id": "a", "account": "x", "network": "sms", "default": true},
                         {"id": "b", "account": "x", "network": "signal", "default": true}])",
       "more than one default identity"},
  };
  for (const auto& [member, error] : members) {
    const auto config = With(member);
    // Stops the test here, because error() below needs a failed result; the member names the row.
    ASSERT_FALSE(config) << member;
    EXPECT_EQ(config.error().text(), error);
  }

  // These faults are found only once the identities are in order, so each row stands beside a
  // valid one.
  const std::pair<std::string_view, std::string_view> beside[] = {
      {R"("bridges": {"login_spaces": {"you": "!a"}})", R"(login_spaces names unknown identity "you")"},
      {R"("bridges": {"ghosts": {"signal": "(a"}})", "ghost pattern of signal: missing ): (a"},
      {R"("bridges": {"bots": ["[z"]})", R"(bot pattern "[z": missing ]: [z)"},
      {R"("defaults": {"p-1": {"identity": "you"}})", R"(default of "p-1" names unknown identity "you")"},
      {R"("links": [{"person": "p-1"}])", "link 1 needs person and chat, handle, phone or name"},
      {R"("links": [{"person": "p-1", "name": "A", "network": "Threema"}])", R"(link 1: network "Threema")"},
      {R"("min_level": "X")", R"(min_level "X" (want S, J or E))"},
      {R"("mark_read": "always")", R"(mark_read "always" (want never or when_spoken))"},
      {R"("discovered_class": "friend")", R"(discovered_class "friend")"},
  };
  for (const auto& [member, error] : beside) {
    const auto config = With(Format("{}, {}", kMe, member));
    ASSERT_FALSE(config) << member;
    EXPECT_EQ(config.error().text(), error);
  }

  // The texts are what follows the account's name, so some begin with a colon and others with a
  // space.
  const std::pair<std::string_view, std::string_view> account[] = {
      {R"("scope": {"networks": ["Element"]})", R"(: scope network "Element" is not a bridged network)"},
      {R"("scope": {"rooms": ["a"]})", R"(: scope room "a" is no room id or alias)"},
      {R"("scope": {"contacts": ["@a"]})", R"(: scope contact "@a" is no user id)"},
      {R"("access_for": {"!a": "none"})", R"(: access_for "!a": "none" (want full or unread))"},
      {R"("access": "none")", R"(: access "none" (want full or unread))"},
      {R"("e2ee": {})", ": e2ee needs pickle_key_file (the key is never in the config)"},
      {R"("access_token_file": "")", " needs access_token_file (the token is never in the config)"},
      {R"("homeserver": "")", " needs homeserver and user_id"},
      {R"("homeserver": "http://192.168.0.2")", ": homeserver must be https (or allow_http on a private network)"},
  };
  for (const auto& [member, error] : account) {
    const auto config = WithAccount(member);
    ASSERT_FALSE(config) << member;
    EXPECT_EQ(config.error().text(), Format(R"(account "home"{})", error));
  }
  // The identity is on whatsapp but the scope lists only signal, so no chat of it could be seen.
  // With "linked" the same scope loads, since links may name further chats.
  EXPECT_EQ(WithAccount(R"("scope": {"networks": ["signal"]})").error().text(),
            R"(identity "me": the scope of account "home" includes no whatsapp rooms)");
  EXPECT_TRUE(WithAccount(R"("scope": {"networks": ["signal"], "linked": true})"));
  // Plain http to a private address needs "allow_http", while the loopback address below does
  // without.
  EXPECT_TRUE(WithAccount(R"("homeserver": "http://192.168.0.2", "allow_http": true)"));
  EXPECT_TRUE(WithAccount(R"("homeserver": "http://[::1]:8008")"));
  // A file that does not exist can be told from one with a fault in it.
  EXPECT_TRUE(file::IsMissing(Config::Load("/nowhere/messaging.json").error()));
}

// The test before has two identities on one account and network refused. Here a login ghost for
// one of them is enough: "b" gets a login that the file does not spell out.
TEST_F(MessagingFile, TellsAccountsOfOneNetworkApart) {
  const std::string_view two = R"("identities": [{"id": "a", "account": "x", "network": "sms"},
                                                 {"id": "b", "account": "x", "network": "sms"}])";
  const Result<Config> config = With(Format(R"({}, "bridges": {{"login_ghosts": {{"b": "@sms_b:x.org"}}}})", two));
  ASSERT_TRUE(config);
  EXPECT_EQ(config->identities.at(1).login, "b");
}

// Three identities, two of them on one network, one of which has the network's own name as its id.
TEST_F(MessagingFile, UnderstandsWhichAccountIsMeant) {
  const Config config = With(R"("identities": [
      {"id": "privat", "name": "Privat", "account": "x", "network": "signal"},
      {"id": "whatsapp", "name": "Mobil", "account": "x", "network": "whatsapp", "login": "1"},
      {"id": "shop", "name": "WhatsApp Business", "aliases": [" Laden ", ""], "account": "x", "network": "whatsapp"}])")
                            .value();
  // Names and aliases are trimmed and lowered, and empty ones dropped. Ids are not among them:
  // "whatsapp" and "shop" are missing.
  EXPECT_THAT(config.Words(), ElementsAre("privat", "mobil", "whatsapp business", "laden"));

  // A label of nullopt means that ParseVia gives nothing; an empty one means a way that fits every
  // chat. Words before a name are passed over, so "mein Laden" finds the shop, but "Laden Konto"
  // finds none. "WhatsApp" as an identity means the network, not the identity with that id, or the
  // label would hold "Mobil". The shop's label does not repeat the network that its name begins
  // with.
  const struct {
    std::string_view channel, identity;
    std::optional<std::string_view> label;
  } cases[] = {
      {"", "", ""},
      {"per SMS", "", "SMS"},
      {"", "mein Laden", "WhatsApp Business"},
      {"", "meinem Konto Privat", "Signal Privat"},
      {"Signal", "privat", "Signal Privat"},
      {"WhatsApp", "privat", std::nullopt},
      {"", "Laden Konto", std::nullopt},
      {"", "WhatsApp", "WhatsApp"},
      {"Telegram", "WhatsApp", std::nullopt},
      {"", "Threema", std::nullopt},
  };
  for (const auto& [channel, identity, label] : cases) {
    const std::optional<Default> way = config.ParseVia(channel, identity);
    ASSERT_EQ(way.has_value(), label.has_value()) << channel << "/" << identity;
    if (way) EXPECT_EQ(config.Label(*way), *label);
  }

  const Default shop = {.identity = "shop", .network = "whatsapp"};
  EXPECT_TRUE(shop.Fits({.network = "whatsapp", .identity = "shop"}));
  // An endpoint without an identity does not fit a way that asks for one, even on the right
  // network.
  EXPECT_FALSE(shop.Fits({.network = "whatsapp"}));
  EXPECT_TRUE(Default().Fits({.network = "sms"}));
  // A network without a spoken name is labelled with its id.
  EXPECT_EQ(config.Label(Endpoint{.network = "threema"}), "threema");
}

// One identity's id is another one's name: nobody can tell which is meant.
TEST_F(MessagingFile, AsksWhenANameMeansTwoAccounts) {
  // Loading accepts this, though it refuses an alias shared by two identities; the doubt shows
  // only when somebody asks.
  const Config config = With(R"("identities": [
      {"id": "privat", "name": "Eins", "account": "x", "network": "signal"},
      {"id": "b", "name": "Zwei", "aliases": ["privat", "signal privat"], "account": "x", "network": "sms"}])")
                            .value();
  EXPECT_FALSE(config.ParseVia("", "privat"));
  // After "mein", the words are the whole alias "signal privat" of "b", which settles it although
  // "privat" alone does not.
  EXPECT_EQ(config.ParseVia("", "mein Signal privat")->identity, "b");
}

// Rooms of the scope come first, then those of links in their order. "!a" is named by both and
// stands once, "work/!b" belongs to another account, and "!c" without an account counts for this
// one.
TEST_F(MessagingFile, KnowsWhatAScopeNames) {
  const Config config =
      Load(Format(R"({{{}, "accounts": [{{"name": "home", "homeserver": "https://x.org", "user_id": "@a:x.org",
                       "access_token_file": "token", "scope": {{"rooms": ["!r", "!a"], "linked": true}}}}],
                       "links": [{{"person": "p", "chat": "home/!a"}}, {{"person": "p", "chat": "work/!b"}},
                                 {{"person": "p", "chat": "!c"}}, {{"person": "p", "handle": "@anna:x.org"}},
                                 {{"person": "p", "handle": "anna"}}, {{"person": "p", "chat": "#d"}}]}})",
                  kMe))
          .value();
  EXPECT_THAT(config.RoomsOf(config.accounts.at(0)), ElementsAre("!r", "!a", "!c", "#d"));
  // Of the handles only a full user id counts; "anna" is left out.
  EXPECT_THAT(config.ContactsOf(config.accounts.at(0)), ElementsAre("@anna:x.org"));
  // Without a scope nothing is named, which here means that everything is seen.
  EXPECT_THAT(config.RoomsOf(Account()), IsEmpty());
}

}  // namespace
}  // namespace kesp::messaging
