/*
 * Decides what is told of sessions: the event a state stands for, the order of urgency, and a
 * summary fit for speech. One table gives both event and rank, so its order matters. Sanitize
 * strips a summary step by step, and ByProject builds on Sorted to keep one session for each
 * project.
 */
#include "agents/coder/sessions.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <utility>

#include "base/expression.h"
#include "base/text.h"
#include "messaging/secrets.h"

namespace kesp::agents::coder {
namespace {

// The position is the rank: a row moved up is told earlier. Ended has no row, so it has no event.
constexpr struct {
  std::string_view state;
  const char* event;
} kByUrgency[] = {
    {state::kNeedsApproval, event::kNeeds}, {state::kNeedsInput, event::kNeeds},
    {state::kFailed, event::kDone},         {state::kWorking, ""},
    {state::kFinished, event::kDone},
};

const auto* RowOf(std::string_view state) {
  return std::ranges::find(kByUrgency, state, [](const auto& row) { return row.state; });
}

// Markdown links become their texts.
std::string WithoutLinks(std::string_view text) {
  // Links must go before addresses are removed, or the address would take the closing bracket
  // along and leave "[text](" behind.
  static const Expression kLink(R"(\[([^\]]*)\]\([^)]*\))");
  std::string result;
  size_t end = 0;
  for (const Match& link : kLink.FindAll(text)) {
    result += text.substr(end, link.start() - end);
    result += link[1];
    end = link.start() + link[0].size();
  }
  return result.append(text.substr(end));
}

std::string_view FirstSentence(std::string_view text) {
  // The mark must be followed by a space or the end, so "Fixed v1.2 today. Next" gives "Fixed v1.2
  // today." Without such a mark the whole text counts.
  static const Expression kSentence(R"(^(.+?[.!?])(?:\s|$))");
  const auto sentence = kSentence.Find(text);
  return sentence ? (*sentence)[1] : text;
}

}  // namespace

Event EventOf(std::string_view state) {
  const auto* const row = RowOf(state);
  return row == std::end(kByUrgency) ? "" : row->event;
}

std::string Sanitize(std::string_view summary) {
  constexpr size_t kRead = 4'000;  // characters
  constexpr size_t kSpoken = 120;
  // The end of the text also closes a block, as the cut to 4,000 characters may have removed its
  // closing marks. Blocks go before inline code, whose expression would match parts of the fence.
  static const Expression kCodeBlock("(?s)```.*?(?:```|$)");
  static const Expression kCode("`[^`]*`");
  static const Expression kAddress(R"((?i)\b(?:https?|ftp|file|ssh)://\S+)");
  // Two parts are needed, so "/usr/bin" goes while "and/or" stays.
  static const Expression kPath(R"((?:~|\.{1,2})?(?:/[\w.@+-]+){2,}/?)");
  static const Expression kMarks(R"((?m)^\s*>+|[*_#|]+)");
  static const Expression kEnds(R"(^[\s:–-]+|[\s:–-]+$)");
  static const Expression kLooksLikeCode(R"([{};]|=>|:=|==|\(\)|</?\w+>)");

  std::string text = WithoutLinks(kCode.Replace(kCodeBlock.Replace(text::First(summary, kRead), " "), " "));
  for (const Expression* const unspoken : {&kAddress, &kPath, &kMarks}) text = unspoken->Replace(text, " ");
  text = kEnds.Replace(text::OneLine(text), "");
  text = messaging::RedactSecrets(FirstSentence(text)).text;
  // If code is still left, the whole sentence is dropped, not just the code.
  return kLooksLikeCode.In(text) ? "" : text::Truncate(text, kSpoken);
}

std::vector<Session> Sorted(std::vector<Session> sessions) {
  std::erase_if(sessions, [](const Session& session) { return session.state == state::kEnded; });
  // A state without a row ranks behind all others. Sessions equal in rank, time and project keep
  // their given order.
  std::ranges::stable_sort(sessions, {}, [](const Session& session) {
    return std::tuple(RowOf(session.state), session.since, std::string_view(session.project));
  });
  return sessions;
}

std::vector<Session> ByProject(std::vector<Session> sessions) {
  sessions = Sorted(std::move(sessions));
  std::set<std::string> told;
  // Inserting fails for a project already seen. As the list is sorted, the session that stays is
  // its most urgent one.
  std::erase_if(sessions, [&](const Session& session) { return !told.insert(session.project).second; });
  return sessions;
}

}  // namespace kesp::agents::coder
