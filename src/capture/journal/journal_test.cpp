/*
 * Drives a Journal on a file in a temporary folder and compares its answers with what the file
 * holds. The fixture owns the folder's lock, so a test can open a second journal on the same file
 * to see what a restart would find. The clock stands still and ids count up from "journal-1",
 * which lets expectations spell out whole lines and ids. Failures of the disk are brought about by
 * taking rights from the folder or the file.
 */
#include "capture/journal/journal.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <poll.h>
#include <sys/stat.h>

#include <thread>

#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "core/request.h"

namespace kesp::capture {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

core::Action Action(std::string capability, core::Params params = {}) {
  return {.capability = std::move(capability), .params = std::move(params)};
}

class JournalTest : public testing::Test {
 protected:
  // Reads the file afresh at each call. Journals opened by one test share the clock and the count
  // of changes.
  std::unique_ptr<Journal> Open() {
    auto journal = Journal::Open(lock_, "journal", [this] { return now_; }).value();
    journal->OnChange([this] { ++changes_; });
    return journal;
  }

  std::string Content() const { return file::Read(path_).value(); }

  // Newest first and without deleted entries, as List gives them; done ones are among them.
  static std::vector<std::string> Ids(const Journal& journal, std::string_view capability = "") {
    std::vector<std::string> ids;
    for (const auto& entry : journal.List(capability)) ids.push_back(entry->id);
    return ids;
  }

  // The order matters: the lock and the path are both made from the folder, and the lock is given
  // up before the folder goes.
  const TempFolder folder_;
  const file::FolderLock lock_ = file::FolderLock::Take(folder_.path()).value();
  const std::string path_ = folder_.Path("journal.jsonl");
  const Context ctx_;
  // This is 2027-01-15T08:00:00.5Z; the half second shows that fractions reach the file.
  Time now_{1'800'000'000, 500'000'000};
  int changes_ = 0;
};

TEST_F(JournalTest, KeepsWhatIsKnownOfAnAction) {
  core::Request request;
  request.text = "remind me of the milk";
  request.language = "en";
  request.device = "kitchen";
  request.audio = "a1.wav";
  const core::Action reminder = Action("reminder.create", {{"title", "milk"}});
  const auto journal = Open();
  EXPECT_EQ(journal->Execute(ctx_.With(request), "r1#0", reminder).value(), "journal-1");
  // A named origin takes the place of the device in the entry, and the device itself stays as
  // "source": "Sink" and "kitchen" below.
  request.origin.name = "Sink";
  EXPECT_EQ(journal->RecordFailed(ctx_.With(request), "failed:r2#0", "refused", reminder).value(), "journal-2");
  // Without a request in the context its fields are left out of the line, and an empty reason is
  // stored as "failed", so that the entry still counts as one.
  EXPECT_EQ(journal->RecordFailed(ctx_, "failed:r3#0", "", Action("feedback")).value(), "journal-3");
  EXPECT_EQ(changes_, 3);

  // Ends before "lang" because the status and the two flags, once set, are written between "audio"
  // and "lang".
  const std::string first =
      R"({"id":"journal-1","key":"r1#0","capability":"reminder.create","params":{"title":"milk"},)"
      R"("at":"2027-01-15T08:00:00.5Z","utterance":"remind me of the milk","device":"kitchen","audio":"a1.wav",)";
  const std::string others =
      R"({"id":"journal-2","key":"failed:r2#0","capability":"reminder.create","params":{"title":"milk"},)"
      R"("at":"2027-01-15T08:00:00.5Z","utterance":"remind me of the milk","device":"Sink","audio":"a1.wav",)"
      R"("lang":"en","source":"kitchen","failed":"refused"})"
      "\n"
      R"({"id":"journal-3","key":"failed:r3#0","capability":"feedback","params":null,)"
      R"("at":"2027-01-15T08:00:00.5Z","failed":"failed"})"
      "\n";
  EXPECT_EQ(Content(), first + R"("lang":"en","source":"kitchen"})" + "\n" + others);

  ASSERT_TRUE(journal->MarkFired("journal-1", Time(1'800'000'060), true));
  // Marking a reminder as fired is no change that listeners hear of; the count moves on with Set
  // below.
  EXPECT_EQ(changes_, 3);
  const Change change = {.done = true, .deleted = true, .status = "seen", .text = "oat milk", .ref = "HOME-7"};
  EXPECT_EQ(journal->Set("journal-1", change).value()->MainText(), "oat milk");
  EXPECT_EQ(changes_, 4);
  std::string changed = first;
  // The first "milk" is the title's. The utterance behind it keeps what was really said.
  changed.replace(changed.find("milk"), 4, "oat milk");
  changed += R"("status":"seen","done":true,"deleted":true,"lang":"en","source":"kitchen",)"
             R"("fired":"2027-01-15T08:01:00Z","missed":true,"ref":"HOME-7"})"
             "\n";
  EXPECT_EQ(Content(), changed + others);
  // Marks the entry with the values that it has, though it is deleted, so that a fresh journal
  // writes out what it read. A field lost in reading would be missing from the file.
  ASSERT_TRUE(Open()->MarkFired("journal-1", Time(1'800'000'060), true));
  EXPECT_EQ(Content(), changed + others) << "read and written again";
}

TEST_F(JournalTest, AKeyIsTakenForGood) {
  auto journal = Open();
  EXPECT_EQ(journal->Execute(ctx_, "a", Action("note.create")).value(), "journal-1");
  EXPECT_EQ(journal->Execute(ctx_, "b", Action("idea.create")).value(), "journal-2");
  // Hiding the entry must not free its key: "a" has to lead to "journal-1" in both rounds below.
  ASSERT_TRUE(journal->Set("journal-1", {.deleted = true}));
  const std::string content = Content();
  changes_ = 0;
  for (const bool restart : {false, true}) {
    // The second round finds the keys in the file, the first one in memory.
    if (restart) journal = Open();
    EXPECT_EQ(journal->Execute(ctx_, "a", Action("note.create")).value(), "journal-1");
    // A taken key wins over all else that is passed: the entry stays an "idea.create" and does not
    // become a failed note.
    EXPECT_EQ(journal->RecordFailed(ctx_, "b", "late", Action("note.create")).value(), "journal-2");
    EXPECT_THAT(Ids(*journal), ElementsAre("journal-2"));
  }
  EXPECT_EQ(changes_, 0);
  EXPECT_EQ(Content(), content);
}

TEST_F(JournalTest, NumbersGoOnAfterTheHighest) {
  struct Case {
    std::vector<std::string> ids;
    const char* next;
  };
  const log::Capture quiet;
  // The blank line does not count, the unreadable one does: 41 is the highest, 42 may be in that
  // line, so 43 follows. In the third case no id gives a usable number, and the next is one more
  // than the four entries and the unreadable line. A bare "12" does count as a number: 12, 13 for
  // the unreadable line, then 14.
  const Case cases[] = {
      {{}, "journal-2"},  // here and below, the line that is no entry may hold the number before
      {{"journal-41", "journal-7"}, "journal-43"},
      {{"x-90", "journal-9x", "journal", ""}, "journal-6"},
      {{"12"}, "journal-14"},
  };
  for (const auto& [ids, next] : cases) {
    std::string lines = "no entry\n\n";
    for (const std::string& id : ids) lines += Format("{{\"id\":\"{}\",\"key\":\"key of {}\",\"more\":1}}\n", id, id);
    ASSERT_TRUE(file::Replace(path_, lines));
    EXPECT_EQ(Open()->Execute(ctx_, "a", Action("note.create")).value(), next) << lines;
  }
}

// Somebody mended an entry by hand and forgot a comma, or power went in the middle of a line.
TEST_F(JournalTest, KeepsLinesThatItCannotRead) {
  // The first line lacks a comma, the second has a text where a flag belongs, and the last breaks
  // off without a line end. With the good one left out that makes the three of the warning.
  const std::string secret = R"({"id":"journal-1" "key":"a","capability":"note.create"})";
  const std::string other = R"({"id":"journal-2","key":"b","done":"yes"})";
  const std::string good = json::Write(Entry{.id = "journal-3", .key = "c"});
  ASSERT_TRUE(file::Replace(path_, secret + "\n" + other + "\n" + good + "\n{\"id\":\"jour"));
  log::Capture log;
  const auto journal = Open();
  // The record holds the path and a number but nothing of the lines' text.
  EXPECT_THAT(log.Take(), ElementsAre(log::Record{log::Level::kWarn,
                                                  "journal: some lines cannot be read; they stay in the file",
                                                  {{"path", path_}, {"lines", 3}}}));
  EXPECT_THAT(Ids(*journal), ElementsAre("journal-3"));
  // Alters nothing in the entry, but makes the journal write its file.
  ASSERT_TRUE(journal->Set("journal-3", {.deleted = false}));
  // Unreadable lines move behind the entries and keep their order. The broken one gets a line end,
  // without which the next entry would be glued to it.
  EXPECT_EQ(Content(), good + "\n" + secret + "\n" + other + "\n{\"id\":\"jour\n");
}

TEST_F(JournalTest, AnswersWithOpenEntries) {
  const auto journal = Open();
  int count = 0;
  // The second has an empty title, so its text is read out. The third has neither a title nor a
  // text, and "item" is not looked at, so its capability has to do as its line.
  for (const core::Action& action : {
           Action("todo.create", {{"title", "milk"}, {"person", "ann"}}),
           Action("todo.create", {{"title", ""}, {"text", "bread"}, {"person", "Ann"}}),
           Action("todo.create", {{"item", "eggs"}}),
           Action("list.add", {{"content", "tea"}, {"person", "bob"}}),
           Action("event.create", {{"title", "party"}}),
           Action("todo.create", {{"title", "done"}, {"person", "ann"}}),
           Action("todo.create", {{"title", "deleted"}}),
           Action(""),
       }) {
    ASSERT_TRUE(journal->Execute(ctx_, std::to_string(++count), action));
  }
  ASSERT_TRUE(journal->Set("journal-6", {.done = true}));
  ASSERT_TRUE(journal->Set("journal-7", {.deleted = true}));

  struct Case {
    core::Action query;
    std::vector<std::string> lines;
  };
  // A person is compared letter by letter: "Ann" does not answer for "ann", nor does an entry
  // without a person. For lists the person is ignored, and tea, which names no list, answers for
  // every list that is asked about.
  const Case cases[] = {
      {Action("query.todos"), {"todo.create", "bread", "milk"}},
      {Action("query.todos", {{"person", "ann"}}), {"milk"}},
      {Action("query.todos", {{"person", "eve"}}), {}},
      {Action("query.list", {{"person", "ann"}, {"list", "hardware"}}), {"tea"}},
      {Action("query.calendar"), {"party"}},
      {Action("query.free_time"), {"party"}},
      {Action("query.weather"), {}},
  };
  for (const auto& [query, lines] : cases) {
    EXPECT_EQ(journal->Query(ctx_, query).value(), lines) << json::Write(query);
  }
  // List shows what is done, unlike Query; what is deleted is in neither.
  EXPECT_THAT(Ids(*journal, "todo.create"), ElementsAre("journal-6", "journal-3", "journal-2", "journal-1"));

  // Changes both the openness and the text, which are also kept beside the entry for queries. The
  // entry keeps its place in the order.
  ASSERT_TRUE(journal->Set("journal-6", {.done = false, .text = "again"}));
  EXPECT_THAT(journal->Query(ctx_, Action("query.todos", {{"person", "ann"}})).value(), ElementsAre("again", "milk"));
}

TEST_F(JournalTest, TicksOffTheToDoThatIsMeant) {
  auto journal = Open();
  int count = 0;
  for (const char* const title : {"Milch kaufen", "Brot kaufen", "milch kaufen", "Milchreis kochen"}) {
    ASSERT_TRUE(journal->Execute(ctx_, std::to_string(++count), Action("todo.create", {{"title", title}})));
  }
  const auto complete = [&](std::string_view key, std::string_view title) {
    return journal->Execute(ctx_, key, Action("todo.complete", {{"title", title}}));
  };
  for (const bool restart : {false, true}) {
    if (restart) journal = Open();
    // Part of a title is enough, and case does not matter. In the second round the to-do is done
    // already, but key "a" still leads to it, also after a restart.
    EXPECT_EQ(complete("a", "brot").value(), "journal-2") << "once, and the same key again";
    const Result<std::string> gone = complete("b", "brot");
    EXPECT_EQ(gone.error().text(), "journal: no open to-do matches \"brot\"");
    // Final because trying again would find no open to-do either.
    EXPECT_TRUE(capability::IsFinal(gone.error()));
  }
  // Whole words are compared, so "Milchreis" is no match. The two others differ in case alone, but
  // "Milch" is just a part of them, and the journal does not choose.
  EXPECT_EQ(complete("c", "Milch").error().text(), "journal: 2 open to-dos match \"Milch\"");
  EXPECT_EQ(complete("d", "Milch kaufen").value(), "journal-1") << "the oldest of two that are the same";
  EXPECT_THAT(journal->Query(ctx_, Action("query.todos")).value(), ElementsAre("Milchreis kochen", "milch kaufen"));
}

// Also what stands on a list, and what somebody is still to be reminded of.
TEST_F(JournalTest, TicksOffAllThatIsDoneOnce) {
  const auto journal = Open();
  const auto add = [&](const char* capability, const char* title, json::Object time = {}) {
    const core::Action action = Action(capability, {{"title", title}, {"time", std::move(time)}});
    return journal->Execute(ctx_, title, action).value();
  };
  add("list.add", "Milch");
  const std::string told = add("reminder.create", "Herd");
  add("reminder.create", "Müll");
  add("reminder.create", "Tabletten", {{"rrule", "FREQ=DAILY"}});
  ASSERT_TRUE(journal->MarkFired(told, now_, false));
  // Milk is missing because it stands on a list, yet it can be ticked off below.
  EXPECT_THAT(journal->Query(ctx_, Action("query.todos")).value(), ElementsAre("Müll"));
  for (const char* const title : {"Milch", "Müll", "Herd", "Tabletten"}) {
    // True for "Milch" and "Müll". "Herd" has gone out and "Tabletten" comes again daily, so
    // neither can be ticked off.
    const bool is_once = title[0] == 'M';
    EXPECT_EQ(journal->Execute(ctx_, Format("done {}", title), Action("todo.complete", {{"title", title}})).has_value(),
              is_once)
        << title;
  }
}

TEST_F(JournalTest, TakesBackWhatItWasGiven) {
  for (const bool in_memory : {false, true}) {
    const std::unique_ptr<Journal> journal = in_memory ? std::make_unique<Journal>("journal") : Open();
    const auto execute = [&](std::string_view key, core::Action action) {
      // Undo gets the action as it was carried out, with the id that Execute gave for it.
      action.target_id = journal->Execute(ctx_, key, action).value();
      return action;
    };
    const core::Action made = execute("a", Action("todo.create", {{"title", "Milch"}}));
    const core::Action completed = execute("b", Action("todo.complete", {{"title", "Milch"}}));
    // The completion has to be taken back first: it opens the to-do again, and taking back the
    // making then hides it.
    ASSERT_TRUE(journal->Undo(ctx_, completed));
    EXPECT_THAT(journal->Query(ctx_, Action("query.todos")).value(), ElementsAre("Milch"));
    ASSERT_TRUE(journal->Undo(ctx_, made));
    EXPECT_THAT(Ids(*journal), IsEmpty());
    EXPECT_TRUE(capability::IsFinal(journal->Undo(ctx_, made).error()));
  }
}

TEST_F(JournalTest, ListsLoseOneThingOrAll) {
  const auto journal = Open();
  const auto on = [&](const char* list) {
    return journal->Query(ctx_, Action("query.list", {{"list", list}})).value();
  };
  for (const char* const title : {"Brot", "Milch", "Salz"}) {
    ASSERT_TRUE(journal->Execute(ctx_, title, Action("list.add", {{"title", title}, {"list", "Einkaufsliste"}})));
  }
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("list.add", {{"title", "Schrauben"}, {"list", "Baumarktliste"}})));
  ASSERT_TRUE(journal->Execute(ctx_, "b", Action("todo.create", {{"title", "Schrauben kaufen"}})));

  const core::Params bread = {{"title", "brot"}, {"list", "einkaufsliste"}};
  // Completing makes no entry of its own: it gives the id of the bread, whose title and list match
  // in any case.
  EXPECT_EQ(journal->Execute(ctx_, "c", Action("list.remove", bread)).value(), "journal-1");
  // The screws are on another list, and the to-do about them is on none.
  EXPECT_FALSE(journal->Execute(ctx_, "d", Action("list.remove", {{"title", "Schrauben"}, {"list", "Einkaufsliste"}})));
  // Names no list, so it answers for the shopping list too and is struck off together with the
  // older "Milch".
  ASSERT_TRUE(journal->Execute(ctx_, "g", Action("list.add", {{"title", "milch"}})));
  core::Action strike = Action("list.remove", {{"title", "Milch"}, {"list", "Einkaufsliste"}});
  strike.target_id = journal->Execute(ctx_, "h", strike).value();
  EXPECT_THAT(on("Einkaufsliste"), ElementsAre("Salz")) << "whoever strikes milk off wants none";
  ASSERT_TRUE(journal->Undo(ctx_, strike));
  // Both come back through one Undo, though the action carries a single id. The newest is first.
  EXPECT_THAT(on("Einkaufsliste"), ElementsAre("milch", "Salz", "Milch"));

  core::Action clear = Action("list.clear", {{"list", "Einkaufsliste"}});
  clear.target_id = journal->Execute(ctx_, "e", clear).value();
  EXPECT_THAT(on("Einkaufsliste"), IsEmpty());
  // The "milch" without a list was cleared as well, or it would show up here.
  EXPECT_THAT(on("Baumarktliste"), ElementsAre("Schrauben"));
  ASSERT_TRUE(journal->Execute(ctx_, "f", Action("list.add", {{"title", "Mehl"}, {"list", "Einkaufsliste"}})));
  // The key is taken, so the same id comes back and nothing is cleared a second time.
  EXPECT_EQ(journal->Execute(ctx_, "e", clear).value(), clear.target_id);
  EXPECT_THAT(on("Einkaufsliste"), ElementsAre("Mehl")) << "it came after the list was cleared";
  // Opens what this clearing had completed, and leaves alone the bread, which was ticked off
  // earlier.
  ASSERT_TRUE(journal->Undo(ctx_, clear));
  EXPECT_THAT(on("Einkaufsliste"), ElementsAre("Mehl", "milch", "Salz", "Milch")) << "bread was gone before";
  EXPECT_THAT(journal->Query(ctx_, Action("query.todos")).value(), ElementsAre("Schrauben kaufen"));

  // Without the right to write, no new file can be made in the folder, so the clearing cannot be
  // stored.
  const FolderRights rights(folder_.path(), 0500);
  const Result<std::string> failed = journal->Execute(ctx_, "i", clear);
  EXPECT_TRUE(!failed && capability::IsFinal(failed.error())) << "a later try would clear what is added until then";
}

TEST_F(JournalTest, ACorrectionIsTakenBackAsAWhole) {
  const auto journal = Open();
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("reminder.create")));
  core::Action later = Action("reminder.create", {{"instead_of", "journal-1"}});
  later.target_id = journal->Execute(ctx_, "b", later).value();
  // Recording the correction has not hidden the first entry, or this would fail as an unknown
  // entry. Hiding it is the caller's part.
  ASSERT_TRUE(journal->Set("journal-1", {.deleted = true}));
  {
    // Hiding one entry and showing the other must fail together; the ids below prove that neither
    // happened.
    const FolderRights rights(folder_.path(), 0500);
    EXPECT_FALSE(journal->Undo(ctx_, later));
  }
  EXPECT_THAT(Ids(*journal), ElementsAre("journal-2"));
  ASSERT_TRUE(journal->Undo(ctx_, later));
  EXPECT_THAT(Ids(*journal), ElementsAre("journal-1"));
}

TEST_F(JournalTest, DeletedEntriesCanOnlyBeMarked) {
  const auto journal = Open();
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("reminder.create")));
  // Asking for what is already so is no error while the entry is visible.
  ASSERT_TRUE(journal->Set("journal-1", {.deleted = false}));
  ASSERT_NE(journal->Get("journal-1"), nullptr);
  ASSERT_TRUE(journal->Set("journal-1", {.deleted = true}));
  EXPECT_EQ(journal->Get("journal-1"), nullptr);
  EXPECT_TRUE(journal->Set("journal-1", {.done = true}).error().Is<UnknownEntry>());
  // A reminder may go out just as its entry is deleted, so marking still finds it. An id that was
  // never given is refused below.
  EXPECT_TRUE(journal->MarkFired("journal-1", now_, false));
  EXPECT_EQ(journal->MarkFired("journal-2", now_, false).error().text(), "journal: unknown entry");
}

TEST_F(JournalTest, FailuresLeaveNoTrace) {
  const auto journal = Open();
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("note.create")));
  const std::string content = Content();
  changes_ = 0;
  // 8 << 20 is 8,388,608, the limit itself, so the text fills it and the rest of the line goes
  // beyond. The pattern leaves open by how many bytes.
  const core::Action large = Action("note.create", {{"content", std::string(8 << 20, 'x')}});
  EXPECT_THAT(journal->Execute(ctx_, "b", large).error().text(),
              testing::MatchesRegex(R"(jsonl: line too large \(8388[0-9]+ bytes, limit 8388608\))"));
  const std::string file = folder_.Path("journal.jsonl");
  // Two locks for two ways of writing: the file now refuses lines at its end, and the folder below
  // refuses a new file beside it.
  ASSERT_EQ(chmod(file.c_str(), 0400), 0);
  {
    const FolderRights rights(folder_.path(), 0500);
    EXPECT_FALSE(journal->Execute(ctx_, "b", Action("note.create")));
    EXPECT_FALSE(journal->Set("journal-1", {.done = true}));
    EXPECT_FALSE(journal->MarkFired("journal-1", now_, true));
  }
  ASSERT_EQ(chmod(file.c_str(), 0600), 0);
  EXPECT_EQ(changes_, 0);
  EXPECT_EQ(Content(), content);
  // Memory must not run ahead of the file: the failed changes have left the entry as it was
  // stored.
  EXPECT_EQ(json::Write(*journal->Get("journal-1")) + "\n", content);
  // The failed attempts have used up neither the key "b" nor the number 2.
  EXPECT_EQ(journal->Execute(ctx_, "b", Action("note.create")).value(), "journal-2");
}

TEST_F(JournalTest, AChangeInTheFileStandsThoughItsNameIsNotDurable) {
  const log::Capture logged;
  const auto journal = Open();
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("note.create")));
  {
    // Files can still be made and renamed here, but the folder cannot be opened for reading, which
    // syncing it needs. The new content is in place by then, so Set reports success.
    const FolderRights rights(folder_.path(), 0300);
    EXPECT_TRUE(journal->Set("journal-1", {.done = true}));
  }
  EXPECT_TRUE(journal->Get("journal-1")->done);
  EXPECT_TRUE(Open()->Get("journal-1")->done);
}

// The file's next content goes into a pipe, which holds the change up until somebody reads.
TEST_F(JournalTest, ReadingDoesNotWaitForTheDisk) {
  const auto journal = Open();
  // The text of 1 MiB is far more than a pipe takes by default, so the writer gets stuck halfway.
  ASSERT_TRUE(journal->Execute(ctx_, "a", Action("todo.create", {{"title", std::string(1 << 20, 'x')}})));
  const std::string pipe = path_ + ".tmp";
  ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
  // The reading end comes first: opened without blocking it needs no writer, and the writer then
  // does not hang in its own open.
  const file::Handle end = file::Open(pipe, O_RDONLY | O_NONBLOCK).value();
  std::thread change([&] { EXPECT_FALSE(journal->Set("journal-1", {.done = true})) << "a pipe cannot be synced"; });
  pollfd written = {end.get(), POLLIN, 0};
  // Waits up to 20 seconds for the first bytes. From then on the change is under way and holds its
  // lock while the calls below have to answer.
  EXPECT_EQ(::poll(&written, 1, 20'000), 1);

  EXPECT_EQ(journal->Query(ctx_, Action("query.todos")).value().size(), 1u);
  EXPECT_THAT(Ids(*journal), ElementsAre("journal-1"));
  EXPECT_FALSE(journal->Get("journal-1")->done);

  // Reading has to wait for the writer again; without blocking it would fail as soon as the pipe
  // is empty for a moment.
  ASSERT_EQ(::fcntl(end.get(), F_SETFL, 0), 0);
  // Drains the pipe until the writer closes it. It must come before the join, which would
  // otherwise wait forever.
  EXPECT_TRUE(file::Read(end, pipe, [](std::string_view) {}));
  change.join();
  // The sync failed after the writing, and the entry is replaced in memory after a successful save
  // alone.
  EXPECT_FALSE(journal->Get("journal-1")->done);
}

TEST_F(JournalTest, ManyUseItAtOnce) {
  const auto journal = Open();
  std::atomic<int> changes = 0;
  // Takes the place of the fixture's plain counter, which several threads must not touch. Calling
  // List from here would hang if the journal still held its lock.
  journal->OnChange([&] { changes += static_cast<int>(journal->List("").size() > 0); });
  constexpr int kKeys = 20;
  {
    std::vector<std::jthread> users;
    for (int user = 0; user < 4; ++user) {
      users.emplace_back([&] {
        for (int i = 0; i < kKeys; ++i) {
          // The four users share their keys, so whoever comes first records the entry and the
          // others get its id.
          const std::string id = journal->Execute(ctx_, std::to_string(i), Action("todo.create")).value();
          EXPECT_TRUE(journal->MarkFired(id, now_, false));
          EXPECT_THAT(journal->Query(ctx_, Action("query.todos")).value(), testing::Not(IsEmpty()));
        }
      });
    }
  }
  // 20 and not 80: neither a repeated key nor MarkFired is announced.
  EXPECT_EQ(changes, kKeys);
  const auto entries = journal->List("");
  const auto stored = Open()->List("");
  ASSERT_EQ(entries.size(), size_t{kKeys});
  ASSERT_EQ(stored.size(), entries.size());
  // The same entries in the same order, so no thread's change got into memory without reaching the
  // file.
  for (size_t i = 0; i < entries.size(); ++i) EXPECT_EQ(json::Write(*entries[i]), json::Write(*stored[i]));
}

}  // namespace
}  // namespace kesp::capture
