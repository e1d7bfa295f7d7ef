/*
 * The cases write a JSON fixture into a temporary folder, load it as a mailbox and use it as a
 * mail service would: search, threads, read marks, attachments, sending, drafts and scripted model
 * replies. Each case loads its own mailbox, but the calls within a case share it, so the order of
 * steps matters where one changes what a later one sees. The expected ids and texts depend on one
 * another through kMailbox, so a change to the fixture can shift several cases.
 */
#include "mail/memory.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "models/ask_json.h"

namespace kesp::mail {
namespace {

// Mails 1 and 4 name no account, and 1 turns up for both "a" and "b", while the draft 4 turns up
// in neither search. In this raw string \f stays two characters, which the JSON parser then reads
// as a form feed.
constexpr char kMailbox[] = R"({
  "accounts": {"a": {"email": "alex@post.example", "name": "Alex", "signature_html": "<p>Alex</p>"}},
  "messages": [
    {"id": "1", "date": "2026-12-01T10:00:00Z", "from": {"email": "anna@berg.example"}, "labels": ["inbox", "unread"],
     "html": "<p>Hallo</p>", "attachments": [{"name": "Plan.pdf", "content": "Seite eins\fSeite zwei"},
                                             {"name": "Scan.pdf", "scan": true, "content": "x"},
                                             {"name": "notes.txt", "id": "notes", "content": "Milch"},
                                             {"name": "empty.txt"}]},
    {"id": "2", "thread_id": "1", "account": "a", "date": "2026-12-02T10:00:00Z", "from": {"email": "alex@post.example"},
     "text": "Danke", "html": "<p>x</p>", "labels": ["Sent"]},
    {"id": "3", "account": "b", "date": "2026-12-03T10:00:00Z", "from": {"email": "liste@berg.example"},
     "headers": {"List-Id": "<chor>"}},
    {"id": "4", "date": "2026-12-04T10:00:00Z", "from": {"email": "alex@post.example"}, "labels": ["DRAFT"]}
  ],
  "replies": [{"name": "mail_compose", "match": ["Anna", "spät"], "reply": {"text":  "Ich komme später."}},
              {"name": "mail_compose", "reply": {"text": "Hallo"}}]
})";

class MemoryTest : public testing::Test {
 protected:
  // Each call writes the same path, so a second Load in a case replaces the first fixture.
  // EXPECT_TRUE is used because the ASSERT macros return void and cannot stand in a method with a
  // result.
  Result<std::shared_ptr<Memory>> Load(std::string_view content) {
    EXPECT_TRUE(file::Replace(folder_.Path("mailbox.json"), content));
    return Memory::Load(folder_.Path("mailbox.json"), {});
  }

  static std::string IdsOf(const std::vector<Message>& messages) {
    std::string ids;
    for (const Message& message : messages) ids += message.id + " ";
    return ids;
  }

  const TempFolder folder_;
};

TEST_F(MemoryTest, IsAMailbox) {
  const std::shared_ptr<Memory> mailbox = Load(kMailbox).value();
  // Mails 1 and 2 match for "a". The limit of 1 keeps only the newer one, but the estimate still
  // counts both.
  const Found found = mailbox->Search({}, "a", {}, 1).value();
  EXPECT_EQ(IdsOf(found.messages), "2 ");
  EXPECT_EQ(found.estimate, 2);
  EXPECT_EQ(IdsOf(mailbox->Search({}, "b", {}, 0)->messages), "3 1 ");
  // The fixture gives mail 3 no kind; it has only a List-Id header to be recognised by.
  EXPECT_EQ(mailbox->Search({}, "b", {}, 0)->messages.at(0).kind, "newsletter");

  // A thread runs from old to new, the reverse of a search. Mail 1 has no thread_id and is found
  // under its own id.
  const std::vector<Message> thread = mailbox->Thread({}, "a", "1").value();
  ASSERT_EQ(IdsOf(thread), "1 2 ");
  // Mail 1 has only HTML, so its text is derived from that. Mail 2 has both, and there the plain
  // text wins.
  EXPECT_EQ(text::Trim(thread[0].text), "Hallo");
  EXPECT_TRUE(thread[0].unread);
  EXPECT_EQ(thread[1].text, "Danke");
  EXPECT_TRUE(thread[1].own);
  // This changes the loaded mailbox, so it has to follow the check above that mail 1 is unread.
  ASSERT_TRUE(mailbox->MarkRead({}, "a", {"1"}));
  EXPECT_EQ(IdsOf(mailbox->Search({}, "a", {.unread = true}, 0)->messages), "");

  EXPECT_EQ(mailbox->SenderOf({}, "a")->signature_html, "<p>Alex</p>");
  // Sent mails and drafts share one count, hence out-1 and then out-2. A mail sent without a
  // thread begins one under its own id.
  const Sent sent = mailbox->Send({}, "a", "raw", "").value();
  EXPECT_EQ(sent.id + " " + sent.thread, "out-1 out-1");
  const Sent draft = mailbox->Draft({}, "a", "raw 2", "1").value();
  EXPECT_EQ(draft.id + " " + draft.thread, "out-2 1");
  EXPECT_TRUE(draft.draft);
  EXPECT_EQ(mailbox->Outbox().at(1).raw, "raw 2");
}

TEST_F(MemoryTest, HandsOutItsFiles) {
  const std::shared_ptr<Memory> mailbox = Load(kMailbox).value();
  // Without an id in the fixture, an attachment gets one from its mail and its position, here
  // "1-att0".
  const std::vector<Attachment> files = mailbox->Thread({}, "a", "1")->at(0).attachments;
  EXPECT_EQ(files[0].id, "1-att0");
  // For a PDF the fixture holds mere text, and Fetch gives a PDF document instead; a text file
  // comes back unchanged.
  EXPECT_THAT(mailbox->Fetch({}, "a", "1", files[0]).value(), testing::StartsWith("%PDF"));
  EXPECT_THAT(mailbox->Fetch({}, "a", "1", files[1]).value(), testing::StartsWith("%PDF"));
  EXPECT_EQ(mailbox->Fetch({}, "a", "1", files[2]).value(), "Milch");

  // In turn: an attachment without content, one that belongs to another mail, a thread that only
  // "b" has, and an account that the fixture does not describe.
  const std::pair<Error, std::string> errors[] = {
      {mailbox->Fetch({}, "a", "1", files[3]).error(), "mail: not_found: no content in the fixture"},
      {mailbox->Fetch({}, "a", "2", files[2]).error(), "mail: not_found: no such attachment"},
      {mailbox->Thread({}, "a", "3").error(), "mail: not_found: no such thread"},
      {mailbox->SenderOf({}, "b").error(), "mail: not_found: no send-as identity"},
  };
  for (const auto& [error, text] : errors) EXPECT_EQ(error.text(), text);
}

TEST_F(MemoryTest, HasAModelSayItsReplies) {
  const std::shared_ptr<const models::Model> model = Load(kMailbox).value()->model();
  const auto ask = [&model](const std::string& name, const std::string& user) {
    const Result<models::Said> said =
        model->Ask({}, models::PromptOf({.name = name, .system = "Schreibe an ANNA.", .user = user, .tokens = 1}));
    return said ? said->text : said.error().text();
  };
  // "Anna" matches in the system prompt and "spät" in the question, both in another letter case.
  // The two blanks after the colon show that the reply comes out as the fixture writes it.
  EXPECT_EQ(ask("mail_compose", "Ich komme SPÄTER"), R"({"text":  "Ich komme später."})");
  // Without "spät" the first entry does not fit, so the second one, which has no condition,
  // answers.
  EXPECT_EQ(ask("mail_compose", "Ich komme"), R"({"text": "Hallo"})");
  EXPECT_EQ(ask("mail_briefing", "später"), "scripted model: no reply for mail_briefing");
  EXPECT_EQ(Load("{}").value()->model(), nullptr);
}

TEST_F(MemoryTest, SaysWhatIsWrongWithItsFile) {
  // The message names the place down to the index in the list, so that the faulty entry can be
  // found in a long fixture.
  EXPECT_EQ(Load(R"({"messages": [{"id": 1}]})").error().text(),
            Format("mail fixture {}: messages[0].id: expected a string, found a number", folder_.Path("mailbox.json")));
  EXPECT_THAT(Memory::Load(folder_.Path("none"), {}).error().text(), testing::StartsWith("mail fixture: open "));
}

}  // namespace
}  // namespace kesp::mail
