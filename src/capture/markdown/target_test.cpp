/*
 * Runs the Markdown target against real folders and compares the paths it gives and the bytes it
 * leaves. The fixture fixes clock, zone, speaker and device, so that the expected lines can be
 * written out in full. Its Execute makes a new target for each call, which suits tests of a single
 * capture. Tests of what a target remembers between calls, such as keys already written or steps
 * to undo, make one target themselves and keep it.
 */
#include "capture/markdown/target.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <set>
#include <thread>

#include "base/hash.h"
#include "base/temp_folder_for_tests.h"
#include "core/request.h"

namespace kesp::capture::markdown {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

core::Action Action(std::string capability, core::Params params) {
  return {.capability = std::move(capability), .params = std::move(params)};
}

core::Action Note(std::string content) { return Action("note.create", {{"content", std::move(content)}}); }

// The fixture names the notes folder but doesn't make it, as the target makes missing folders when
// it writes. A test that puts something there beforehand has to create the folder first.
class Markdown : public testing::Test {
 protected:
  // Half an hour before midnight in UTC is past midnight in Berlin.
  Target::Options Options(std::string path = "", std::string entry = "") const {
    // Berlin is one hour ahead in January, so the clock reads 00:30 on 2026-01-10. A target that
    // took the date in UTC would write to 2026-01-09.md instead.
    return {.name = "notes",
            .folder = folder_,
            .path = std::move(path),
            .entry = std::move(entry),
            .zone = Zone::Load("Europe/Berlin").value(),
            .names = [](const std::string& id) { return id == "anna" ? "Anna Berg" : ""; },
            .now = [] { return ParseRfc3339("2026-01-09T23:30:00Z").value(); }};
  }

  // The key is the same each time, yet nothing is dropped as a repetition, since each set of
  // options brings its own empty log. The options must be ones that New accepts; tests of refused
  // ones call New directly.
  Result<std::string> Execute(Target::Options options, const core::Action& action) const {
    const Context ctx = Context().With(core::Request{.device = "Küche", .speaker = "ben"});
    return Target::New(std::move(options)).value()->Execute(ctx, "r1#0", action);
  }

  // A missing file reads as "no file", so a comparison fails with a readable difference.
  std::string Read(const std::string& path) const { return file::Read(folder_ + "/" + path).value_or("no file"); }

  // It has to stand before `folder_`, which is initialised from it. The notes folder lies one
  // level below, which leaves room beside it for folders and links that aren't part of it.
  const TempFolder home_;
  const std::string folder_ = home_.Path("notes");
};

// Due times are given in the zone of the options: 08:05 UTC is written as 09:05. A list's name
// becomes its file's name, with "_" for an item without a list. The body is indented on a line of
// its own, with its line breaks and runs of blanks made into single blanks.
TEST_F(Markdown, HasALineForEachCapture) {
  const struct {
    core::Action action;
    std::string path;
    std::string entry;
  } cases[] = {
      {Action("todo.create", {{"title", "Müll"}, {"person", "ben"}}), "todo/2026-01-10.md", "- [ ] Müll\n"},
      {Action("todo.create", {{"title", "Müll"}, {"person", "anna"}, {"time", json::Object{{"date", "2026-02-01"}}}}),
       "todo/2026-01-10.md", "- [ ] Müll (for Anna Berg) (due 2026-02-01)\n"},
      {Action("reminder.create", {{"text", "Tee"}, {"time", json::Object{{"start", "2026-01-10T08:05:00Z"}}}}),
       "reminder/2026-01-10.md", "- [ ] Tee (due 2026-01-10 09:05)\n"},
      {Action("todo.complete", {{"title", "Müll"}}), "todo/2026-01-10.md", "- [x] Müll\n"},
      {Action("list.add", {{"title", "Brot"}, {"list", "Einkauf"}}), "list/Einkauf.md", "- [ ] Brot\n"},
      {Action("list.add", {{"title", "Brot"}}), "list/_.md", "- [ ] Brot\n"},
      {Action("note.create", {{"content", "WLAN"}, {"body", "Name:\n  kesp\n\nWort: x\n"}}), "note/2026-01-10.md",
       "- 00:30 WLAN\n  Name: kesp Wort: x\n"},
  };
  for (const auto& [action, path, entry] : cases) {
    EXPECT_EQ(Execute(Options(), action).value(), path);
    EXPECT_EQ(Read(path), entry);
    fs::remove_all(folder_);
  }
}

TEST_F(Markdown, FollowsTheTemplateOfItsEntries) {
  // The title holds a placeholder and a "$1" to show that inserted values are taken literally and
  // not expanded again. The line break within the amount must not split the entry: "12 \n €"
  // becomes "12 €".
  const core::Action expense =
      Action("capture.expense", {{"title", "Kino {device} $1"}, {"fields", json::Object{{"amount", "12 \n €"}}}});
  const struct {
    std::string form;
    core::Action action;
    std::string entry;
  } cases[] = {
      {"{date} {time} {kind} {title}: {field.amount} {speaker}@{device} #{id}{list}", expense,
       "2026-01-10 00:30 expense Kino {device} $1: 12 € ben@Küche #r1#0\n"},
      {"# {title}  \n{body}\t\n\n", expense, "# Kino {device} $1\n"},
      {"{", expense, "{\n"},
      // A template without a place for what was said would lose it.
      {"- {title} ({device})", Note("WLAN"), "- 00:30 WLAN\n"},
      {"- {field.amount} {time}", Note("WLAN"), "- 00:30 WLAN\n"},
      {"- {time} {device}", Note("WLAN"), "- 00:30 Küche\n"},
      {"* [ ] {title} [ ]", Action("todo.create", {{"title", "Müll"}}), "* [ ] Müll [ ]\n"},
      {"* [ ] {title} [ ]", Action("todo.complete", {{"title", "Müll"}}), "* [x] Müll [ ]\n"},
  };
  // A template that asks for a title or field which the note lacks gives way to the default entry,
  // while one that names neither is kept, as "- {time} {device}" shows. Completing a to-do ticks
  // just the first box of the line.
  for (const auto& [form, action, entry] : cases) {
    EXPECT_TRUE(Execute(Options("out.md", form), action));
    EXPECT_EQ(Read("out.md"), entry);
    fs::remove_all(folder_);
  }
}

TEST_F(Markdown, NamesFilesSafely) {
  std::string long_title;
  std::string longer_title;  // 80 of its characters are more than file systems take
  for (int i = 0; i < 100; ++i) {
    long_title += "ü";
    longer_title += "𝄞";
  }
  // Slashes become "-", runs of dots shrink to one, and dots and blanks at the ends go; "_" stands
  // for a name with nothing left. Long titles are cut at 80 characters, here 80 * 2 = 160 bytes.
  // With characters of 4 bytes the 255 bytes of a file name are the tighter limit: 63 * 4 = 252,
  // and ".md" takes the other 3.
  const std::pair<std::string, std::string> cases[] = {
      {"Termin 10:30 w/ Anna?", "Termin 10-30 w- Anna-"},
      {"../../etc/passwd", "-.-etc-passwd"},
      {"..", "_"},
      {" ./. ", "-"},
      {"a...b\x01\n", "a.b"},
      {"{date}", "{date}"},
      {long_title, long_title.substr(0, 160)},
      {longer_title, longer_title.substr(0, 252)},
  };
  for (const auto& [title, name] : cases) {
    // The to-do has no field "area", so that folder is called "_", and the empty and "." parts of
    // the path vanish.
    EXPECT_EQ(Execute(Options("{field.area}//./{title}.md"), Action("todo.create", {{"title", title}})).value(),
              "_/" + name + ".md");
    EXPECT_TRUE(fs::exists(folder_ + "/_/" + name + ".md")) << title;
  }
}

TEST_F(Markdown, RefusesABrokenConfiguration) {
  const std::string known =
      " (known: {kind}, {date}, {time}, {title}, {text}, {body}, {person}, {due}, {speaker}, {device}, {id}, {list}, "
      "{field.<name>})";
  // The first case is wrong in both templates, and the message shows that the path is checked
  // before the entry. A backslash separates folders here too, so ".." is also found between two of
  // them.
  const struct {
    std::string path;
    std::string entry;
    std::string message;
  } cases[] = {
      {"{kind}/{}.md", "{Title}", "unknown placeholder {}" + known},
      {"", "{title} {Title}", "unknown placeholder {Title}" + known},
      {"", "{field." + std::string(33, 'a') + "}", "unknown placeholder {field." + std::string(33, 'a') + "}" + known},
      {"/{kind}.md", "", "path \"/{kind}.md\" must be relative to dir"},
      {"~/{kind}.md", "", "path \"~/{kind}.md\" must be relative to dir"},
      {"a/../{kind}.md", "", "path \"a/../{kind}.md\" must not contain .."},
      {"a\\..\\b", "", "path \"a\\\\..\\\\b\" must not contain .."},
  };
  for (const auto& [path, entry, message] : cases) {
    const auto target = Target::New(Options(path, entry));
    ASSERT_FALSE(target) << path << entry;
    EXPECT_EQ(target.error().text(), message);
  }
  // Only a whole part of the path that reads ".." is refused, not two dots within a name. Field
  // names may have up to 32 characters; the case with 33 above fails.
  EXPECT_TRUE(Target::New(Options("{field.a_1}..{field." + std::string(32, 'a') + "}")));
  EXPECT_EQ(Target::New({.name = "notes"}).error().text(), "dir missing");
  // New accepts "./", so this shows up only when a capture is written: what remains of the path is
  // the folder itself, not a file in it.
  EXPECT_EQ(Execute(Options("./"), Note("x")).error().text(), "markdown notes: path \".\" leaves the directory");
}

TEST_F(Markdown, WritesNothingOutsideItsFolder) {
  const std::string outside = home_.Path("outside");
  fs::create_directories(outside);
  fs::create_directories(folder_ + "/inside");
  fs::create_directory_symlink(outside, folder_ + "/away");
  // This link's end doesn't exist. The target must fail there and not create the folder that the
  // link points to.
  fs::create_directory_symlink(outside + "/new", folder_ + "/nowhere");
  fs::create_directory_symlink(folder_ + "/inside", folder_ + "/near");
  fs::create_symlink(outside + "/file.md", folder_ + "/file.md");

  const std::pair<std::string, std::string> refused[] = {
      {"away/x.md", "markdown notes: " + folder_ + "/away leaves the directory"},
      {"away/new/deep/x.md", "markdown notes: " + folder_ + "/away/new/deep leaves the directory"},
      {"file.md", "markdown notes: file.md is not a regular file"},
      {"inside", "markdown notes: inside is not a regular file"},
      {"nowhere/x.md", "No such file or directory"},
      {"nowhere/deep/x.md", "No such file or directory"},
  };
  for (const auto& [path, message] : refused) {
    const Result<std::string> result = Execute(Options(path), Note("x"));
    ASSERT_FALSE(result) << path;
    EXPECT_THAT(result.error().text(), HasSubstr(message));
  }
  // Folders count as well as files: had the target made the missing ones for away/new/deep before
  // it looked where they lead, "new" would be here.
  EXPECT_TRUE(fs::is_empty(outside));

  // A link is no reason to refuse as long as it ends within the folder, and missing folders beyond
  // it are made.
  EXPECT_TRUE(Execute(Options("near/deep/x.md"), Note("x")));
  EXPECT_EQ(Read("inside/deep/x.md"), "- 00:30 x\n");
}

TEST_F(Markdown, KeepsWhatTheFileWas) {
  fs::create_directories(folder_);
  const std::string path = folder_ + "/out.md";
  // The text has no line break at its end. The target has to add one first, or the entry would
  // continue the heading.
  ASSERT_TRUE(file::Replace(path, "# Mine"));
  ASSERT_EQ(::chmod(path.c_str(), 0644), 0);
  EXPECT_TRUE(Execute(Options("out.md"), Note("a")));
  EXPECT_EQ(Read("out.md"), "# Mine\n- 00:30 a\n");
  struct stat info;
  ASSERT_EQ(::stat(path.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0644);
  // The file is replaced by a newly written one, and no temporary file may stay beside it.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder_), {}), 1);
}

TEST_F(Markdown, WritesACaptureOnceHoweverOftenItComes) {
  const std::unique_ptr<Target> target = Target::New(Options("out.md")).value();
  // A folder in the file's place makes the first attempt fail. A failed attempt must not mark the
  // key as done, or the retry below would report success without writing.
  fs::create_directories(folder_ + "/out.md");
  EXPECT_FALSE(target->Execute(Context(), "r1#0", Note("a")));
  fs::remove(folder_ + "/out.md");
  for (int i = 0; i < 3; ++i) EXPECT_EQ(target->Execute(Context(), "r1#0", Note("a")).value(), "out.md");
  EXPECT_EQ(Read("out.md"), "- 00:30 a\n");
}

TEST_F(Markdown, TakesBackWhatItWroteLast) {
  const std::unique_ptr<Target> target = Target::New(Options("out.md")).value();
  // Each note gets a key of its own, as the second "b" would otherwise pass for a repetition of
  // the first.
  for (const char* const text : {"a", "b", "b"}) ASSERT_TRUE(target->Execute(Context(), NewId(), Note(text)));
  ASSERT_TRUE(target->Undo(Context(), Note("b")));
  EXPECT_EQ(Read("out.md"), "- 00:30 a\n- 00:30 b\n");

  // Only whole lines count when something is taken back: "- 00:30 a" is now just the beginning of
  // a longer line and stays. The last line has lost its line break and is still recognised.
  ASSERT_TRUE(file::Replace(folder_ + "/out.md", "- 00:30 a little more\n- 00:30 b"));
  EXPECT_TRUE(capability::IsFinal(target->Undo(Context(), Note("a")).error())) << "somebody went on writing there";
  ASSERT_TRUE(target->Undo(Context(), Note("b")));
  EXPECT_EQ(Read("out.md"), "- 00:30 a little more\n");
  EXPECT_TRUE(capability::IsFinal(target->Undo(Context(), Note("b")).error())) << "it is gone already";
}

// An error here would have the entry written a second time.
TEST_F(Markdown, TakesAnEntryForWrittenWhereFoldersCannotBeSynced) {
  for (const std::string& path : {"out.md", "new/deep/out.md"}) {
    Target::Options options = Options(path);
    options.folder = home_.path();
    const std::unique_ptr<Target> target = Target::New(std::move(options)).value();
    {
      // With 0300 the folder can be written to and entered but not opened for reading, which a
      // sync of the folder needs. The second call has the same key and must not add a line.
      const FolderRights rights(home_.path(), 0300);
      EXPECT_TRUE(target->Execute(Context(), "r1#0", Note("a")));
      EXPECT_TRUE(target->Execute(Context(), "r1#0", Note("a")));
    }
    EXPECT_EQ(file::Read(home_.Path(path)).value(), "- 00:30 a\n");
  }
}

// Another program adds a line whenever the target has begun to write its new file, which takes a while. A line that
// went into a file already replaced is nobody's to keep.
TEST_F(Markdown, KeepsWhatOthersWriteMeanwhile) {
  fs::create_directories(folder_);
  const std::string path = folder_ + "/out.md";
  const std::string old = std::string(1 << 20, 'x') + "\n";
  // After 3 disturbances the other side stops, so the target must get through. With 1000 it may
  // also give up.
  for (const size_t most : {3, 1000}) {
    ASSERT_TRUE(file::Replace(path, old));
    std::set<std::string> seen;
    long in_time = 0;
    // Each new .tmp file is the sign that an attempt has begun, and is answered with one line;
    // `seen` keeps it from being answered twice.
    std::jthread other([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        for (const fs::directory_entry& entry : fs::directory_iterator(folder_)) {
          if (entry.path().extension() != ".tmp" || seen.size() == most || !seen.insert(entry.path()).second) continue;
          const file::Handle file = file::Open(path, O_WRONLY | O_APPEND).value();
          EXPECT_TRUE(file::WriteAll(file, path, "theirs\n"));
          // If the path still leads to the file just written to, the line was in before any
          // replacement and must survive. Otherwise it may or may not have been copied, so
          // `in_time` is only the lower bound.
          in_time += fs::equivalent(path, "/proc/self/fd/" + std::to_string(file.get()));
        }
      }
    });
    const Result<std::string> result = Execute(Options("out.md"), Note("mine"));
    other.request_stop();
    // The thread changes `seen` and `in_time` without a lock, so they can be read only after it
    // has ended.
    other.join();
    // Who adds a line each time has the target give up, if only it is quick enough.
    if (!result) EXPECT_EQ(result.error().text(), "markdown notes: out.md keeps changing");
    EXPECT_TRUE(result || most == 1000);
    const std::string content = Read("out.md");
    EXPECT_TRUE(content.starts_with(old));
    EXPECT_EQ(content.contains("- 00:30 mine\n"), result.has_value());
    // One line break belongs to the old content and one to the target's entry, if written: with 5
    // in the file after a success, 5 - 1 - 1 = 3 are theirs.
    const long theirs = std::ranges::count(content, '\n') - 1 - result.has_value();
    EXPECT_TRUE(in_time <= theirs && theirs <= static_cast<long>(seen.size())) << theirs << " of " << in_time;
  }
}

TEST_F(Markdown, SharesAFolderWithOtherTargets) {
  constexpr int kEntries = 40;
  fs::create_directories(folder_ + "/sub");
  fs::create_directory_symlink(folder_, home_.Path("link"));
  std::vector<std::unique_ptr<Target>> targets;
  // Three names for one file: directly, through a link to the folder, and with the linked
  // subfolder as the target's own. Locking by the path as configured would not keep these writers
  // apart.
  for (const auto& [folder, path] : {std::pair(folder_, "sub/out.md"), std::pair(home_.Path("link"), "sub/out.md"),
                                     std::pair(home_.Path("link/sub"), "out.md")}) {
    Target::Options options = Options(path);
    options.folder = folder;
    targets.push_back(Target::New(std::move(options)).value());
  }
  {
    // The threads join at the end of this block, so the count below sees all entries. The targets
    // share keys but not logs, hence 3 * 40 = 120 lines.
    std::vector<std::jthread> writers;
    for (const std::unique_ptr<Target>& target : targets) {
      writers.emplace_back([&target] {
        for (int i = 0; i < kEntries; ++i) EXPECT_TRUE(target->Execute(Context(), std::to_string(i), Note("x")));
      });
    }
  }
  EXPECT_EQ(std::ranges::count(Read("sub/out.md"), '\n'), 3 * kEntries);
}

}  // namespace
}  // namespace kesp::capture::markdown
