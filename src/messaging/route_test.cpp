#include "messaging/route.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::messaging {
namespace {

// One of Anna's chats. A phone of hers ties it to her; without one the name does.
struct AnnasChat {
  std::string id;
  std::string network;
  std::string phone;
  int64_t at = 0;
  std::string name = "Anna Berg";
};

constexpr char kPhone[] = "+491711234567";

class RouteTest : public ::testing::Test {
 protected:
  Config config_{.identities = {{.id = "private", .name = "Privat", .account = "home", .network = "whatsapp"},
                                {.id = "signal", .name = "Signal", .account = "home", .network = "signal"},
                                {.id = "office", .name = "Büro", .account = "work", .network = "whatsapp"}}};
  people::Entity anna_{.id = "anna", .kind = "person", .name = "Anna Berg", .phones = {{"", kPhone}}};
  State state_;

  // How a message to her goes, as "whatsapp1 (recent)" or what is asked or told.
  std::string Route(const std::vector<AnnasChat>& own, const Default& way = {}, std::string_view picked = "",
                    const std::string& person = "anna") {
    std::vector<Chat> chats;
    for (const AnnasChat& one : own) {
      const std::string account = one.id.starts_with("work") ? "work" : "home";
      chats.push_back({.id = one.id,
                       .account = account,
                       .network = one.network,
                       .name = one.name,
                       .peer = Peer{.handle = "@" + one.id + ":home", .phone = one.phone},
                       .last_at = one.at == 0 ? Time() : Time(one.at)});
    }
    const people::Directory directory = people::Directory::New({anna_}).value();
    const KnownPeople people(directory);
    const Book book(chats, people, {}, config_);
    return Tell(Router(config_, state_, directory).Choose(book, person, way, picked));
  }

  static std::string Tell(const Resolution& resolution) {
    if (const auto* chosen = std::get_if<Chosen>(&resolution)) {
      return chosen->endpoint.chat + " (" + chosen->rule + (chosen->obvious ? ", obvious)" : ")");
    }
    if (const auto* question = std::get_if<WhichOne>(&resolution)) return text::Join(question->labels, " or ") + "?";
    if (const auto* similar = std::get_if<SamePerson>(&resolution)) return "same as " + similar->endpoint.name + "?";
    if (const auto* missing = std::get_if<NotThatWay>(&resolution)) {
      return "not on " + missing->asked + (missing->other ? ", but " + missing->other->endpoint.chat : "");
    }
    return std::get<NoWay>(resolution).has_chats ? "no account" : "no chat";
  }
};

TEST_F(RouteTest, ChoosesTheWayThatWasSaidOrSettledOrUsedLast) {
  const std::vector<AnnasChat> both = {{"w", "whatsapp", kPhone, 10}, {"s", "signal", kPhone, 20}};
  EXPECT_EQ(Route({{"w", "whatsapp", kPhone}}), "w (only, obvious)");
  EXPECT_EQ(Route(both), "s (recent)");
  EXPECT_EQ(Route(both, {.network = "whatsapp"}), "w (override)");
  EXPECT_EQ(Route(both, {.identity = "private", .network = "whatsapp"}), "w (override)");
  EXPECT_EQ(Route(both, {}, "private|w"), "w (chosen)");
  EXPECT_EQ(Route(both, {}, "private|somebody else's"), "s (recent)");

  anna_.channels = {{.kind = "matrix", .preferred = true},
                    {.kind = "WhatsApp", .preferred = true, .identity = "private"}};
  EXPECT_EQ(Route(both), "w (default, obvious)");
  ASSERT_TRUE(state_.SetDefault("anna", {.network = "signal"}));
  EXPECT_EQ(Route(both), "s (default, obvious)");
  config_.defaults["anna"] = {.network = "whatsapp"};
  EXPECT_EQ(Route(both), "w (default, obvious)");
  config_.defaults["anna"] = {.network = "telegram"};
  EXPECT_EQ(Route(both), "s (default, obvious)") << "a default that leads nowhere is passed over";
}

TEST_F(RouteTest, AsksWhenNothingDecides) {
  const std::vector<AnnasChat> both = {{"w", "whatsapp", kPhone, 10}, {"s", "signal", kPhone, 10}};
  EXPECT_EQ(Route(both), "WhatsApp Privat or Signal?");
  config_.identities[1].usual = true;
  EXPECT_EQ(Route(both), "s (default_identity)");
  EXPECT_EQ(Route({{"w1", "whatsapp", kPhone}, {"w2", "whatsapp", kPhone}}), "w1 (recent)") << "one number, one person";
}

TEST_F(RouteTest, NobodyTakesHerPlaceByHerName) {
  const AnnasChat anna = {"anna", "whatsapp", kPhone, 10};
  const AnnasChat stranger = {"stranger", "whatsapp", "+49555000", 20};
  EXPECT_EQ(Route({stranger, anna}), "anna (only, obvious)");
  EXPECT_EQ(Route({{"work", "whatsapp", "+49555000", 20}, anna}, {.identity = "office"}),
            "not on WhatsApp Büro, but anna");
  EXPECT_EQ(Route({{"s", "signal", kPhone, 5}, stranger, {"other", "whatsapp", "", 30}}), "s (recent)");

  // Two of whom only the name is known: no default, no activity tells them apart.
  config_.defaults["anna"] = {.identity = "private"};
  const std::vector<AnnasChat> two = {stranger, {"other", "whatsapp", "", 30}};
  EXPECT_EQ(Route(two), "WhatsApp Privat other or WhatsApp Privat +49555000?");
  EXPECT_EQ(Route({{"o1", "whatsapp", "", 1, "Olga"}, {"o2", "whatsapp", "", 2, "Olga"}}, {}, "", "contact:olga"),
            "WhatsApp Privat o2 or WhatsApp Privat o1?");
  EXPECT_EQ(Route({stranger}), "stranger (only, obvious)") << "a single chat of her name is hers";
}

TEST_F(RouteTest, SaysWhyThereIsNoWay) {
  const AnnasChat anna = {"w", "whatsapp", kPhone};
  const AnnasChat similar = {.id = "s", .network = "signal", .name = "Anna"};
  EXPECT_EQ(Route({}), "no chat");
  EXPECT_EQ(Route({}, {.network = "signal"}), "no chat");
  EXPECT_EQ(Route({{"t", "telegram", kPhone}}), "no account");
  EXPECT_EQ(Route({anna}, {.network = "signal"}), "not on Signal, but w");
  EXPECT_EQ(Route({anna, similar}, {.network = "signal"}), "same as Anna?");
  EXPECT_EQ(Route({similar}), "same as Anna?");
  ASSERT_TRUE(state_.SetDistinct("signal|s", "anna"));
  EXPECT_EQ(Route({similar}), "no chat");
}

}  // namespace
}  // namespace kesp::messaging
