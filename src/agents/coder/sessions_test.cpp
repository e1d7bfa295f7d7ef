/*
 * Checks how what an agent says is cut down to one speakable sentence, and in which order sessions
 * are listed, both all together and by project.
 */
#include "agents/coder/sessions.h"

#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"

namespace kesp::agents::coder {
namespace {

TEST(Sessions, AreToldInOneSentenceThatCanBeReadAloud) {
  const std::string word(200, 'x');
  // Each row gives the expected sentence first and then the inputs that must lead to it. An empty
  // result means that the input holds nothing to read aloud, as with code, markup or a fence left
  // open.
  core::Expect(
      Sanitize,
      {
          {"The tests pass.", {"**The tests pass.** Next I'll look at the login.", "> The `npm test` tests pass."}},
          {"Siehe den Bericht", {"Siehe [den Bericht](https://example.org/a) https://example.org/b"}},
          {"Ich ändere", {"- Ich ändere ~/shop/src/main.cpp:", "Ich ändere\n```\nint x;\n```"}},
          {"Das Passwort ist […]", {"Das Passwort ist hunter2geheim"}},
          {"", {"", "int main() { return 0; }", "`x`", "```\nleft open", "a => b", "Now <b>bold</b>"}},
      });
  // A single word of 200 letters has no space to cut at, and must still shrink.
  EXPECT_LE(Sanitize(word).size(), 125);
}

TEST(Sessions, BeginWithTheMostUrgent) {
  const auto at = [](int64_t second) { return Time(second); };
  const std::vector<Session> sessions = {
      {.project = "a", .id = "1", .state = state::kFinished, .since = at(1)},
      {.project = "b", .id = "2", .state = state::kEnded, .since = at(1)},
      {.project = "b", .id = "3", .state = state::kWorking, .since = at(1)},
      {.project = "c", .id = "4", .state = state::kNeedsApproval, .since = at(9)},
      {.project = "b", .id = "5", .state = state::kNeedsApproval, .since = at(3)},
      {.project = "a", .id = "6", .state = state::kFailed, .since = at(2)},
  };
  const auto ids = [](const std::vector<Session>& sorted) {
    std::string all;
    for (const Session& session : sorted) all += session.id;
    return all;
  };
  // Approvals come first, the longer waiting before the newer (5 since second 3, 4 since second
  // 9), then failed, working and finished; the ended session 2 is dropped. By project, only the
  // most urgent of each stays: 5 for b, 4 for c, 6 for a.
  EXPECT_EQ(ids(Sorted(sessions)), "54631");
  EXPECT_EQ(ids(ByProject(sessions)), "546");
}

}  // namespace
}  // namespace kesp::agents::coder
