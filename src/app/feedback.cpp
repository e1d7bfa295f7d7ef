#include <cstdio>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/commands.h"
#include "base/environment.h"
#include "base/json_fields.h"
#include "core/card.h"
#include "eval/case.h"
#include "store/lines.h"

namespace kesp::app {
namespace {

// What is read of an entry in the journal of feedback.
struct Entry {
  Time at;
  core::Params params;
};
JSON_FIELDS(Entry, Field("at", &Entry::at), Field("params", &Entry::params))

// Feedback beside the request that it is about.
struct Line {
  std::vector<core::Action> actions;
  Time at;
  eval::Case draft;
  std::string device;
  json::Value feedback;
  core::Path path;
  std::string refers_to;
  std::string said;
  core::Status status;
  std::optional<core::Trace> trace;
};
JSON_FIELDS(Line,
            Field("actions", &Line::actions, kNullEmpty),
            Field("at", &Line::at),
            Field("case", &Line::draft),
            Field("device", &Line::device),
            Field("feedback", &Line::feedback),
            Field("path", &Line::path),
            Field("refers_to", &Line::refers_to),
            Field("said", &Line::said),
            Field("status", &Line::status),
            Field("trace", &Line::trace))

// By the ids of the requests; an empty card stands for a request that is not known, or not any more.
using Cards = std::map<std::string, core::Card>;

// Reads the cards that `cards` has ids for. The last line of a card counts.
Result<> Fill(Cards& cards, const std::string& path) {
  const Result<> read = store::ReadLines(path, [&cards](std::string_view line) {
    Result<core::Card> card = json::Read<core::Card>(line);
    if (!card) return;
    const auto wanted = cards.find(card->request_id);
    if (wanted != cards.end()) wanted->second = *std::move(card);
  });
  return !read && file::IsMissing(read.error()) ? Result<>() : read;
}

}  // namespace

Result<> Feedback(Arguments arguments) {
  std::string folder = file::ExpandHome(Variable("KESP_DATA_DIR"));
  TRY(ReadFlags("feedback", {{"data", &folder, "data directory"}}, arguments));
  if (folder.empty()) return Error("-data or KESP_DATA_DIR required");

  std::vector<Entry> entries;
  Cards cards;
  TRY(store::ReadLines(folder + "/feedback.jsonl", [&](std::string_view line) {
    Result<Entry> entry = json::Read<Entry>(line);
    if (!entry) return;
    cards.try_emplace(entry->params.Text("refers_to"));
    entries.push_back(*std::move(entry));
  }));
  TRY(Fill(cards, folder + "/cards.jsonl"));

  for (const Entry& entry : entries) {
    const std::string id = entry.params.Text("refers_to");
    const core::Card& card = cards[id];
    const Line line = {
        .actions = card.actions,
        .at = entry.at,
        .draft = eval::FeedbackCase(id, card),
        .device = card.device,
        .feedback = entry.params.values()["text"],
        .path = card.path,
        .refers_to = id,
        .said = card.text,
        .status = card.status,
        .trace = card.trace,
    };
    std::puts(json::Write(line).c_str());
  }
  return {};
}

}  // namespace kesp::app
