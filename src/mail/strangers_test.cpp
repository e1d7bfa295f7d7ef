/*
 * Runs senders with real, borrowed and merely similar names through the marked mailbox and
 * compares how they are spoken of. A stranger shows by the domain that the label adds in brackets.
 */
#include "mail/strangers.h"

#include "mail/mailbox_for_tests.h"

namespace kesp::mail {
namespace {

// Anna has an address and an alias. Ben has no address, so a mail in his name is never marked.
TEST(Strangers, AreToldFromWhoeverHasTheirName) {
  const people::Directory people =
      people::Directory::New({{.id = "anna",
                               .kind = "person",
                               .name = "Anna Berg",
                               .aliases = {"Anni"},
                               .channels = {{.kind = "mail", .address = "anna@berg.example"}}},
                              {.id = "ben", .kind = "person", .name = "Ben Ott"}})
          .value();
  // The first case differs from the directory in letter case only. "Anni Kraus" stays unmarked
  // because the one-word alias "Anni" must be the whole name.
  const struct {
    Address from;
    std::string_view spoken;
  } cases[] = {
      {{"Anna Berg", "Anna@berg.example"}, "Anna Berg"},
      {{"Anna Berg", "anna@post.example"}, "Anna Berg (post.example)"},
      {{"Anna Berg (berg.example)", "anna@post.example"}, "Anna Berg (berg.example) (post.example)"},
      {{"anni", "a@post.example"}, "anni (post.example)"},
      {{"Anna Kraus", "anna@post.example"}, "Anna Kraus"},
      {{"Anni Kraus", "anna@post.example"}, "Anni Kraus"},
      {{"Ben Ott", "ben@post.example"}, "Ben Ott"},
  };
  const auto mailbox = std::make_shared<TestMailbox>();
  const std::shared_ptr<Provider> marked = WithStrangersMarked(mailbox, people);
  for (const auto& [from, spoken] : cases) {
    // The wrapper asks the mailbox anew on each call, so the messages can be exchanged after it
    // was made.
    mailbox->messages = {{.id = "1", .from = from, .reply_to = {from}, .date = TestTime()}};
    const Message message = marked->Thread({}, "a", "1")->front();
    EXPECT_EQ(message.from.Label(), spoken);
    EXPECT_EQ(message.reply_to.front().Label(), spoken);
    EXPECT_EQ(marked->Search({}, "a", {}, 1)->messages.front().from.Label(), spoken);
    EXPECT_EQ(marked->SearchAll({}, "a", {{}}, 1)->front().from.Label(), spoken);
  }
}

}  // namespace
}  // namespace kesp::mail
