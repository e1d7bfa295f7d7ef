/*
 * Checks Classify with one sign at a time, and with a few that compete, against the expected kind.
 */
#include "mail/kind.h"

#include <gtest/gtest.h>

namespace kesp::mail {
namespace {

// The case with List-Id comes from a noreply address and still expects "newsletter", which pins
// the order of the two checks.
TEST(Kind, TellsProgramsFromPeople) {
  const struct {
    http::Headers headers;
    std::vector<std::string> labels;
    std::string sender;
    std::string kind;
  } kCases[] = {
      {{}, {"INBOX", "CATEGORY_PERSONAL"}, "anna@post.example", ""},
      {{{"Auto-Submitted", "No"}}, {}, "anna@post.example", ""},
      {{}, {}, "information@post.example", ""},
      {{{"List-Id", "<chor.listen.example>"}}, {}, "noreply@listen.example", "newsletter"},
      {{{"list-unsubscribe", "<https://shop.example>"}}, {}, "anna@shop.example", "newsletter"},
      {{{"Precedence", "Bulk"}}, {}, "anna@post.example", "newsletter"},
      {{}, {"CATEGORY_PROMOTIONS"}, "anna@post.example", "newsletter"},
      {{}, {}, "Team@Shop.example", "newsletter"},
      {{{"Auto-Submitted", "auto-replied"}}, {}, "anna@post.example", "notification"},
      {{}, {"CATEGORY_UPDATES"}, "anna@post.example", "notification"},
      {{}, {}, "No-Reply@bank.example", "notification"},
      {{}, {}, "bounces+17@bank.example", "notification"},
  };
  for (const auto& [headers, labels, sender, kind] : kCases) {
    EXPECT_EQ(Classify(headers, labels, sender, {" ", "@shop.example "}), kind) << sender;
  }
}

}  // namespace
}  // namespace kesp::mail
