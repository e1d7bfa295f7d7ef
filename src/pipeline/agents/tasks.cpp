/*
 * Turns commands into task records, and records back into requests and actions. NewTask stores the
 * request, the place and the conversation with the task, so that RequestOf, MessageOf and StatusOf
 * can report on it later from the record alone. FindTasks picks the tasks that a user means by
 * comparing keywords.
 */
#include "pipeline/agents/tasks.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline {
namespace {

// In lower case, as TaskName lowers a word before it looks here.
constexpr std::string_view kSayNothing[] = {"mal",    "bitte", "nach", "doch", "eben", "kurz",
                                            "please", "into",  "for",  "look", "mir",  "me"};

// Long words count by their start, too: "Rechnung" finds "Rechnungen prüfen".
std::set<std::string> Keywords(std::string text) {
  // Counted in characters, since an umlaut takes more than one byte.
  constexpr size_t kShortest = 3;
  constexpr size_t kStem = 5;
  std::ranges::replace(text, '-', ' ');
  std::set<std::string> keywords;
  for (const words::Token& token : words::Tokens(text)) {
    const size_t length = text::CountCharacters(token.word);
    if (length < kShortest || Contains(kSayNothing, token.word)) continue;
    keywords.insert(token.word);
    // "Rechnung" and "Rechnungen" meet in "Rechn". A word of five letters is its own stem.
    if (length > kStem) keywords.emplace(text::First(token.word, kStem));
  }
  return keywords;
}

}  // namespace

// Drops such words only at the start and keeps six words at most: "Bitte mal die Rechnung prüfen."
// becomes "die Rechnung prüfen". The name is empty when nothing else was said.
std::string TaskName(std::string_view work) {
  constexpr size_t kMostWords = 6;
  const std::vector<std::string_view> said = text::Words(text::Trim(work, " .!?"));
  const auto first =
      std::ranges::find_if(said, [](std::string_view word) { return !Contains(kSayNothing, text::Lower(word)); });
  const std::vector<std::string> name(first, first + std::min<std::ptrdiff_t>(said.end() - first, kMostWords));
  return text::Join(name, " ");
}

core::Task NewTask(Command& command, std::string kind, std::string agent, std::string name) {
  const core::Request& request = command.request();
  // The place keeps the commands of one request apart: request "r7" at place 1 gives the task
  // "r7-1" and the conversation "kesp-r7-1".
  const std::string id = Format("{}-{}", request.id, command.place);
  core::Task task{.id = id,
                  .name = std::move(name),
                  .agent = std::move(agent),
                  .conversation = "kesp-" + id,
                  .speaker = request.speaker,
                  .device = request.device,
                  .request = request.text,
                  .kind = std::move(kind),
                  .from = request,
                  .request_id = request.id,
                  .action = command.place};
  // The command learns its task here, but nothing is saved: that is for Ledger::Begin.
  command.action.params.Set("task", task.id);
  command.action.params.Set("conversation", task.conversation);
  return task;
}

// Without a topic these are the speaker's open tasks, or a single recent one when none is open.
// With a topic, open or not, they are the recent tasks that share a keyword with it, best match
// first.
std::vector<core::Task> FindTasks(const core::TaskRegister& tasks, std::string_view speaker, std::string_view topic) {
  constexpr int kMost = 50;
  const auto is_others = [&](const core::Task& task) { return task.speaker != speaker; };
  std::vector<core::Task> recent = tasks.Recent(speaker, kMost);
  // The speaker is checked again here. Ledger passes an empty speaker to Open for the tasks of
  // everybody, and an unknown speaker must not hear those.
  std::erase_if(recent, is_others);
  if (text::Trim(topic).empty()) {
    std::vector<core::Task> open = tasks.Open(speaker);
    std::erase_if(open, is_others);
    if (open.empty() && !recent.empty()) open.push_back(std::move(recent.front()));
    return open;
  }

  const std::set<std::string> wanted = Keywords(std::string(topic));
  std::vector<std::pair<size_t, core::Task>> fitting;
  for (core::Task& task : recent) {
    const std::set<std::string> keywords = Keywords(Format("{} {}", task.name, task.request));
    // A long word can count twice, whole and by its stem. For "Rechnung", a task with that very
    // word scores 2, one with "Rechnungen" 1.
    const auto score = static_cast<size_t>(
        std::ranges::count_if(keywords, [&](const std::string& keyword) { return wanted.contains(keyword); }));
    if (score > 0) fitting.emplace_back(score, std::move(task));
  }
  // Stable, so that tasks of equal score stay in the order of Recent.
  std::ranges::stable_sort(fitting, std::greater(), &std::pair<size_t, core::Task>::first);
  std::vector<core::Task> found;
  for (auto& [score, task] : fitting) found.push_back(std::move(task));
  return found;
}

// A task without its request still yields the device and the speaker.
core::Request RequestOf(const core::Task& task) {
  return task.from.value_or(core::Request{.device = task.device, .speaker = task.speaker});
}

// Status and reason are left to the caller, who knows how it ended.
core::Action MessageOf(const core::Task& task) {
  return {.capability = "message.send",
          .params = {{"person", task.person}, {"channel", task.channel}, {"via", task.agent}, {"task", task.id}}};
}

core::Action StatusOf(const core::Task& task, const Time& now) {
  // Whole minutes, rounded down: 119 seconds are 1.
  const auto age = std::chrono::duration_cast<std::chrono::minutes>(now - task.created);
  // Done is the status query itself; how the task stands is in "task_status".
  return {.capability = "agent.status",
          .params = {{"task", task.id},
                     {"task_name", task.name},
                     {"task_status", task.status},
                     {"agent", task.agent},
                     {"task_message", task.kind == "message" ? "" : task.last_message},  // a receipt tells nobody
                     {"task_age_min", age.count()},
                     {"task_kind", task.kind},
                     {"task_person", task.person}},
          .status = core::status::kDone};
}

}  // namespace kesp::pipeline
