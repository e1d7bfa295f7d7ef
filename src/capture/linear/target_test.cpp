/*
 * Runs the target with a real client against a test service that keeps issues in memory, counts
 * requests and can be told to fail the next ones. The fixture holds the folder, the service and
 * the tasks, while Start() replaces the target on top of them. Calling it again in a test
 * therefore stands for a restart: the done log is read from the same folder, and the issues are
 * still there.
 */
#include "capture/linear/target.h"

#include <gmock/gmock.h>

#include <optional>

#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "capture/linear/service_for_tests.h"
#include "core/request.h"

namespace kesp::capture::linear {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

using Issue = TestService::Issue;

// The fixed id expected in MakesOneIssueHoweverOftenItIsAsked is computed from this key, so the
// two change together.
constexpr char kKey[] = "req-1#0";

core::Action ToDo(core::Params params) { return {.capability = "todo.create", .params = std::move(params)}; }

class LinearTarget : public testing::Test {
 protected:
  LinearTarget() { Start(); }

  // As after a start of the program.
  void Start(Target::Options options = {}) {
    // Set here whatever the caller passes. Bob is listed with an empty user, which must count the
    // same as not being listed.
    options.users = {{"ada", "u-ada"}, {"coder", "u-coder"}, {"bob", ""}};
    options.zone = Zone::Load("Europe/Berlin").value();
    const Client::Options account = {.key = TestService::kKey, .team = TestService::kTeam, .url = service.url()};
    // Opens the log from the same file as before, so the new target knows what the last one
    // finished.
    target.emplace(std::make_shared<Client>(account), OpenDoneLog(lock, kDoneLog), *tasks, std::move(options));
  }

  // The call of a request that Grace spoke in the kitchen.
  Context Said(std::string text, std::string language = "de") const {
    core::Request request = {.text = std::move(text), .language = std::move(language), .speaker = "grace"};
    // This is 08:00 UTC on 15 January 2027, and so 09:00 in the Berlin zone set by Start().
    request.recorded_at = Time(1'800'000'000);
    request.origin.name = "Küche";
    return patience.With(std::move(request));
  }

  Result<std::string> Complete(std::string_view key, std::string_view title) {
    return target->Execute(patience, key, {.capability = "todo.complete", .params = {{"title", title}}});
  }

  // The identifiers of the issues that are not done.
  std::vector<std::string> Open() const {
    std::vector<std::string> open;
    for (const Issue& issue : service.Issues()) {
      if (issue.state != "s-done") open.push_back(issue.identifier);
    }
    return open;
  }

  static constexpr char kDoneLog[] = "linear-done.jsonl";

  // Longer than the five seconds a target allows itself by default, so that its own limit is the
  // one that acts.
  const Context patience = Context().Within(20s);
  const TempFolder folder;
  const file::FolderLock lock = file::FolderLock::Take(folder.path()).value();
  TestService service;
  std::optional<Target> target;
  // Declared last and so destroyed first: background work ends while the target and the service
  // still exist.
  std::optional<Tasks> tasks{std::in_place};
};

TEST_F(LinearTarget, AssignsToThePersonAndNeedsAnAccountForOthersAlone) {
  const struct {
    std::string person;
    std::string outcome;  // the assignee or the error
  } cases[] = {
      {"ada", "u-ada"},
      {"", ""},
      {"grace", ""},  // the speaker, who stands in every to-do for nobody else
      {"bob", "linear: no Linear user for \"bob\""},
      {"eve", "linear: no Linear user for \"eve\""},
  };
  for (const auto& [person, outcome] : cases) {
    // Each person gets a key of their own; with a shared one the log would answer with the first
    // issue.
    const Result<std::string> issue =
        target->Execute(Said("Milch kaufen"), "key-" + person, ToDo({{"title", "Milch"}, {"person", person}}));
    EXPECT_EQ(issue ? service.Issues().back().assignee : issue.error().text(), outcome) << person;
    // A missing account must be final, because a retry cannot mend it.
    EXPECT_TRUE(issue || capability::IsFinal(issue.error())) << person;
  }
}

TEST_F(LinearTarget, WritesWhatWasSaid) {
  // 201 characters but 202 bytes, as "ü" takes two. A cut that counted bytes would keep one "x"
  // too few.
  const std::string text = "ü" + std::string(200, 'x');
  const std::string footer = "Küche · 15.01.2027, 09:00 · ";
  // In turn: a body above the rule, a timestamp cut to its date, a blank title replaced by the cut
  // text with a time that holds no date, and an origin in the action that wins over the device of
  // the request.
  const struct {
    core::Params params;
    std::string language;
    Issue issue;
  } cases[] = {
      {{{"title", "Milch"}, {"body", " fettarm\n"}, {"time", json::Object{{"date", "2027-01-16"}}}},
       "de",
       {.title = "Milch",
        .description = "fettarm\n\n---\n**Diktiert:** „so gesagt“\n\n" + footer + "per Sprache (kesp)",
        .due = "2027-01-16"}},
      {{{"content", "Milk"}, {"time", json::Object{{"start", "2027-01-16T18:00:00+01:00"}}}},
       "en-GB",
       {.title = "Milk",
        .description = "**Dictated:** „so gesagt“\n\n" + footer + "by voice (kesp)",
        .due = "2027-01-16"}},
      {{{"title", " "}, {"text", text}, {"time", json::Object{{"start", "18:00"}}}},
       "EN",
       {.title = "ü" + std::string(199, 'x') + "…",
        .description = text + "\n\n---\n**Dictated:** „so gesagt“\n\n" + footer + "by voice (kesp)"}},
      {{{"title", "Milk"}, {"origin", json::Object{{"name", "Car"}}}},
       "en",
       {.title = "Milk", .description = "**Dictated:** „so gesagt“\n\nCar · 15.01.2027, 09:00 · by voice (kesp)"}},
  };
  for (const auto& [params, language, expected] : cases) {
    // The number of issues grows with each case, which keeps the keys distinct.
    const std::string key = Format("key-{}", service.Issues().size());
    ASSERT_TRUE(target->Execute(Said("so gesagt", language), key, ToDo(params)));
    const Issue issue = service.Issues().back();
    EXPECT_EQ(issue.title, expected.title);
    EXPECT_EQ(issue.description, expected.description);
    EXPECT_EQ(issue.due, expected.due);
  }
}

TEST_F(LinearTarget, MakesOneIssueHoweverOftenItIsAsked) {
  const log::Capture quiet;
  const core::Action action = ToDo({{"title", "Milk"}});
  // A plain refusal: nothing is made, the search finds nothing, and the error of the creation
  // comes back.
  service.line.Fail("issueCreate", kRefusal);
  EXPECT_EQ(target->Execute(patience, kKey, action).error().text(), "linear: no entry with …");

  // The answer is lost, and with it the way to ask for the issue.
  service.line.Fail("issueCreate", http::kCut);
  // Lets the search fail as well, so this attempt has to report the lost connection although the
  // issue exists.
  service.line.Fail("issue(", kPage);
  EXPECT_TRUE(target->Execute(patience, kKey, action).error().Is<http::ConnectionFailed>());
  // The failed attempts left nothing in the log, so this one asks the service again and ends with
  // the issue already made.
  EXPECT_EQ(target->Execute(patience, kKey, action).value(), "HOME-1");
  ASSERT_EQ(service.Issues().size(), 1u);
  EXPECT_EQ(service.Issues().front().id, "5d64c852-c941-402c-8b29-d31386d1e445")
      << "which later versions must give, too";

  Start();
  // An empty string matches every request, so this counts them all.
  const long before = service.line.Count("");
  EXPECT_EQ(target->Execute(patience, kKey, action).value(), "HOME-1");
  EXPECT_EQ(service.line.Count(""), before) << "the log knows it";
}

TEST_F(LinearTarget, FindsTheIssueOfACallerWhoGaveUp) {
  service.line.Fail("issueCreate", http::kSilence);
  // Stands for an issue made by an attempt whose answer never came: it has the very id that the
  // target will compute.
  service.Add({.id = IssueId(TestService::kTeam, kKey), .identifier = "HOME-1", .title = "Milk"});
  Cancellation call(patience);
  Tasks caller;
  // Execute blocks on the silent service, so it runs in a task while the test cancels the call.
  caller.Go("caller", [&](const Context&) {
    EXPECT_EQ(target->Execute(call.context(), kKey, ToDo({{"title", "Milk"}})).value(), "HOME-1");
  });
  // Cancelling any earlier could end the call before it has tried to create the issue.
  ASSERT_TRUE(service.line.Await(patience, "issueCreate"));
  call.Cancel();
  caller.Join();
}

TEST_F(LinearTarget, AllRequestsOfAnActionShareOneLimit) {
  Start({.limit = 300ms});
  // Each wait alone fits into the 300 ms, but both together take 400 ms. The test would fail if
  // every request had a limit of its own.
  for (const char* const request : {"teams(", "issueCreate"}) service.line.Fail(request, {.wait = 200ms});
  EXPECT_TRUE(target->Execute(patience, kKey, ToDo({{"title", "Milk"}})).error().Is<DeadlinePassed>());
}

TEST_F(LinearTarget, CompletesWhatTheTitleMeans) {
  // The last two differ only in a trailing space, so "pay RENT" matches both equally well and must
  // be refused.
  const std::vector<std::string> titles = {"Milk", "Milk for Ada", "Call Ada", "Pay rent ", "Pay rent"};
  for (size_t i = 0; i < titles.size(); ++i) {
    service.Add({.id = Format("i{}", i + 1), .identifier = Format("HOME-{}", i + 1), .title = titles[i]});
  }
  // The order matters, as each success closes an issue. " milk" takes the exact title first, then
  // "milk" is left with "Milk for Ada" alone, and the third time nothing matches.
  const struct {
    std::string title;
    std::string outcome;
  } cases[] = {
      {"ada", "linear: 2 open issues match \"ada\""},
      {"pay RENT", "linear: 2 open issues match \"pay RENT\""},
      {"bread", "linear: no open issue matches \"bread\""},
      {" ", "linear: no open issue matches \" \""},
      {" milk", "HOME-1"},
      {"milk", "HOME-2"},
      {"milk", "linear: no open issue matches \"milk\""},
  };
  int number = 0;
  for (const auto& [title, outcome] : cases) {
    // A fresh key each time, or the second "milk" would get the remembered result of the first.
    const Result<std::string> issue = Complete(Format("key-{}", ++number), title);
    EXPECT_EQ(issue ? *issue : issue.error().text(), outcome);
    EXPECT_TRUE(issue || capability::IsFinal(issue.error())) << "a retry could close an issue that is made later";
  }
  EXPECT_THAT(Open(), ElementsAre("HOME-3", "HOME-4", "HOME-5"));
}

TEST_F(LinearTarget, CompletingAgainClosesNoOtherIssue) {
  const log::Capture quiet;
  service.Add({.id = "i1", .identifier = "HOME-1", .title = "Milk"});
  service.Add({.id = "i2", .identifier = "HOME-2", .title = "Milk for Ada"});
  // The answer to the closing is lost. Choosing again by title could then hit "Milk for Ada", the
  // only match still open.
  service.line.Fail("issueUpdate", http::kCut);
  const Result<std::string> lost = Complete(kKey, "milk");
  ASSERT_FALSE(lost);
  // Not final, so that the caller tries again.
  EXPECT_FALSE(capability::IsFinal(lost.error()));
  Start();
  // The choice was read back from the file after the restart. The next call finds the finished key
  // itself.
  EXPECT_EQ(Complete(kKey, "milk").value(), "HOME-1");
  EXPECT_EQ(Complete(kKey, "milk").value(), "HOME-1");
  EXPECT_THAT(Open(), ElementsAre("HOME-2"));
}

TEST_F(LinearTarget, ListsWhatIsDueFirst) {
  // Milk and Bread have no date and must keep this order. The finished issue must not be listed at
  // all.
  service.Add({.id = "i1", .title = "Milk"});
  service.Add({.id = "i2", .title = "Rent", .assignee = "u-ada", .due = "2027-02-01"});
  service.Add({.id = "i3", .title = "Bread", .assignee = "u-ada"});
  service.Add({.id = "i4", .title = "Tax", .due = "2027-01-31"});
  service.Add({.id = "i5", .title = "Done", .state = "s-done"});
  const auto list = [this](std::string_view person) {
    return target->Query(patience, {.capability = "query.todos", .params = {{"person", person}}}).value();
  };
  // No person means the issues of everybody, including those without an assignee.
  EXPECT_THAT(list(""), ElementsAre("Tax|2027-01-31", "Rent|2027-02-01", "Milk|", "Bread|"));
  EXPECT_THAT(list("ada"), ElementsAre("Rent|2027-02-01", "Bread|"));
}

TEST_F(LinearTarget, HandsWorkToAgents) {
  EXPECT_EQ(target->Delegate(patience, "bob", "x", "ada").error().text(), "linear: no Linear user for agent \"bob\"");
  // The unknown agent was refused before anything was sent.
  EXPECT_EQ(service.line.Count(""), 0);

  // One character more than a work title may have.
  const std::string text(81, 'x');
  EXPECT_EQ(target->Delegate(patience, "coder", text, "ada").value(), "HOME-1");
  const Issue issue = service.Issues().front();
  EXPECT_EQ(issue.title, std::string(80, 'x') + "…");
  EXPECT_EQ(issue.description, "Per Sprache beauftragt von ada:\n\n> " + text);
  EXPECT_EQ(issue.assignee, "u-ada");
  EXPECT_EQ(issue.delegate, "u-coder");
}

TEST_F(LinearTarget, PolishesTheWording) {
  // The title changes only if the mode allows it and every word was spoken. The description is
  // taken over in each mode but "off", even when the proposed title is rejected.
  const struct {
    std::string mode;
    Result<Wording> wording;
    std::string title;
    bool described;
  } cases[] = {
      {"", Wording{" Oat milk ", "Two bottles."}, "Oat milk", true},
      {"", Wording{"Oat milk for Ada", "Two bottles."}, "milk", true},  // nobody spoke of Ada
      {"description", Wording{"Oat milk", "Two bottles."}, "milk", true},
      {"off", Wording{"Oat milk", "Two bottles."}, "milk", false},
      {"", Error("no model"), "milk", false},
  };
  for (const auto& [mode, wording, title, described] : cases) {
    Start(
        {.polish =
             [&](const Context&, const std::string& language, const std::string& utterance, const std::string& spoken) {
               // The polisher must get the words as they were said, along with the title the issue
               // already has.
               EXPECT_EQ(language + "|" + utterance + "|" + spoken, "en|two bottles of oat milk|milk");
               return wording;
             },
         .polish_mode = mode});
    const std::string key = Format("key-{}", service.Issues().size());
    ASSERT_TRUE(target->Execute(Said("two bottles of oat milk", "en"), key, ToDo({{"title", "milk"}})));
    // The polish runs in the background, so the issue is read only after it has ended. The
    // polisher also refers to variables of this loop.
    tasks->Join();
    const Issue issue = service.Issues().back();
    EXPECT_EQ(issue.title, title);
    EXPECT_EQ(issue.description.starts_with("Two bottles.\n\n---\n**Dictated:** "), described) << issue.description;
  }
}

TEST_F(LinearTarget, PolishGoesOnWithoutItsCallerAndTarget) {
  // `release` holds the polish back until the test lets it go on, and `ended` tells whether it was
  // cancelled instead.
  Queue<int> release(1);
  Queue<bool> ended(1);
  const auto polish = [&](const Context& ctx, const std::string&, const std::string&,
                          const std::string&) -> Result<Wording> {
    // Waits on the context given to the polisher, so it returns either with the release or when
    // that context is cancelled.
    const Result<int> released = release.Pop(ctx);
    ended.TryPush(!released && released.error().Is<Cancelled>());
    TRY(released);
    return Wording{"Oat milk", ""};
  };
  // The case that stops comes last because it destroys the tasks, which Start() needs.
  for (const bool stops : {false, true}) {
    Start({.polish = polish});
    Cancellation call(Said("oat milk"));
    const std::string key = stops ? "key-1" : "key-2";
    ASSERT_TRUE(target->Execute(call.context(), key, ToDo({{"title", "milk"}})));
    // Neither the cancelled caller nor the destroyed target may end the polish; only the end of
    // the tasks does.
    call.Cancel();
    target.reset();
    if (stops) {
      tasks.reset();  // as the program does when it ends
    } else {
      release.TryPush(1);
      tasks->Join();
    }
    EXPECT_EQ(ended.Pop(patience).value(), stops);
    // A cancelled polish leaves the spoken title in place.
    EXPECT_EQ(service.Issues().back().title, stops ? "milk" : "Oat milk");
  }
}

TEST_F(LinearTarget, WorksWithoutItsLog) {
  log::Capture log;
  // A folder where the log file should be makes opening it fail.
  ASSERT_TRUE(file::MakeFolder(folder.Path("folder")));
  const std::unique_ptr<KeyLog> done = OpenDoneLog(lock, "folder");
  // The log kept in memory still carries out the work and gives its result.
  EXPECT_EQ(done->Once(patience, "a", [] { return "HOME-1"; }).value(), "HOME-1");
  const std::vector<log::Record> records = log.Take();
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0].message, "linear: reading the done log failed; retries may create duplicates");

  // Takes away the right to write in the folder, so the finished key cannot be recorded. The issue
  // must be made all the same.
  const FolderRights rights(folder.path(), 0500);
  EXPECT_EQ(target->Execute(patience, kKey, ToDo({{"title", "Milk"}})).value(), "HOME-1");
  EXPECT_EQ(log.Take().at(0).message, "capture: recording a done key failed; a retry after restart may duplicate");
}

}  // namespace
}  // namespace kesp::capture::linear
