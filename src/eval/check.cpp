/*
 * Decides whether a case is well formed, and whether it can run with a given catalog. Check
 * returns the first error it meets, going from the head of the case through its setup to the
 * expectations and their content. SkipReason is independent of it and gives a text instead of an
 * error; Check asks it last, because a case that is left out need not state its content.
 */
#include "eval/check.h"

#include <initializer_list>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "base/duration.h"
#include "base/text.h"
#include "eval/content.h"
#include "eval/params.h"

namespace kesp::eval {
namespace {

using capability::Catalog;
using text::Quote;

// Used for the status of a card as well as for that of each expected action.
constexpr std::string_view kStatuses[] = {
    core::status::kDone,      core::status::kPartial,    core::status::kDraft,    core::status::kScheduled,
    core::status::kInbox,     core::status::kHandedOver, core::status::kRejected, core::status::kError,
    core::status::kDiscarded, core::status::kClarify,
};
constexpr std::string_view kCertainties[] = {
    core::certainty::kSure,      core::certainty::kMinor,         core::certainty::kRelevant,
    core::certainty::kAmbiguous, core::certainty::kNotUnderstood, "unsupported",
};
// The message in CheckExpected spells these out, so both must change together.
constexpr std::string_view kLevels[] = {"S", "V", "J", "E"};

// What cards call the outcomes that are no capability.
constexpr std::string_view kOutcomes[] = {"inbox", "none", "clarify", "agent.reply", "chat.reply"};

// Lists ids in the order of the expectations; one expected twice appears twice.
std::vector<std::string> Unsupported(const Case& test, const Catalog& catalog) {
  std::vector<std::string> unsupported;
  for (const Expected& expected : test.expect) {
    const std::string& id = expected.capability;
    if (!catalog.contains(id) && !Contains(kOutcomes, id)) unsupported.push_back(id);
  }
  return unsupported;
}

// The last word is split off for the "or" of the message: question, agent and list read "want
// question, agent or list". `known` must not be empty, as its last element is read.
Result<> CheckWord(std::string_view name, std::string_view word, std::initializer_list<std::string_view> known) {
  if (Contains(known, word)) return {};
  const std::vector<std::string> others(known.begin(), known.end() - 1);
  return Error(Format("{} {}: want {} or {}", name, Quote(word), text::Join(others, ", "), *(known.end() - 1)));
}

// An empty span passes, because the field may be left out. One that does not parse, or is
// negative, is an error.
Result<> CheckBefore(std::string_view what, std::string_view name, const std::string& before) {
  if (before.empty()) return {};
  const Result<Duration> span = ParseDuration(before);
  if (span && *span >= Duration(0)) return {};
  return Error(
      Format("{} {}: before {}: want a positive duration such as 30s or 25m", what, Quote(name), Quote(before)));
}

// Stops at the first error, turns before state and tasks.
Result<> CheckSetup(const Setup& setup, const Catalog& catalog) {
  for (const Turn& turn : setup.turns) {
    // Trimmed first, so that blanks alone do not count as text.
    if (text::Trim(turn.text).empty()) return Error("setup turn without text");
    TRY(CheckBefore("setup turn", turn.text, turn.before));
  }
  if (!setup.open.empty()) TRY(CheckWord("setup open", setup.open, {"question", "agent", "list"}));
  for (const Fixture& fixture : setup.state) {
    // Only the catalog counts here, not kOutcomes: a capability has to make the fixture, and
    // "inbox" or "none" makes nothing.
    if (!catalog.contains(fixture.capability)) {
      return Error("setup state: unknown capability " + Quote(fixture.capability));
    }
  }
  for (const AgentTask& task : setup.tasks) TRY(CheckBefore("setup task", task.name, task.before));
  return {};
}

// The status is required, since an empty one is not in the list, while certainty and level may be
// empty. An unknown capability is no error here; SkipReason reports it.
Result<> CheckExpected(const Expected& expected) {
  if (expected.capability.empty()) return Error("missing capability");
  if (!Contains(kStatuses, expected.status)) return Error(Format("status {} unknown", Quote(expected.status)));
  const std::string& certainty = expected.time_certainty;
  if (!certainty.empty() && !Contains(kCertainties, certainty)) {
    return Error(Format("time_certainty {} unknown", Quote(certainty)));
  }
  const std::string& level = expected.message_level;
  if (!level.empty() && !Contains(kLevels, level)) {
    return Error(Format("message_level {}: want S, V, J or E", Quote(level)));
  }
  for (const auto& [name, value] : expected.params) TRY(CheckParam(name, value));
  return {};
}

}  // namespace

Result<> Check(const Case& test, const Catalog& catalog) {
  if (test.id.empty()) return Error("missing id");
  TRY(CheckWord("mode", test.mode, {core::mode::kOneWay, core::mode::kInteractive}));
  if (test.device.empty()) return Error("missing device");
  if (!test.recorded_at.IsSet()) return Error("missing recorded_at");
  if (!test.card_status.empty() && !Contains(kStatuses, test.card_status)) {
    return Error(Format("card_status {} unknown", Quote(test.card_status)));
  }
  // A fixture needs `home` and a name without slash, backslash or dot, because the name becomes
  // part of a file name: "flat" passes, "flat.json" does not.
  if (!test.home_fixture.empty() && (!test.home || test.home_fixture.find_first_of("/\\.") != std::string::npos)) {
    return Error(Format("home_fixture {}: needs \"home\": true and a plain name (testdata/home-<name>.json)",
                        Quote(test.home_fixture)));
  }
  if (!test.coder.empty()) TRY(CheckWord("coder", test.coder, {"fixture", "unreachable"}));
  if (!test.fast_path.empty()) TRY(CheckWord("fast_path", test.fast_path, {"must", "may", "never"}));
  if (test.setup) TRY(CheckSetup(*test.setup, catalog));
  if (test.expect.empty()) return Error("no expectation");
  for (size_t i = 0; i < test.expect.size(); ++i) {
    // Counts from 0, so an error in the first expectation is reported under "expect #0".
    TRY(Wrap(Format("expect #{}", i), CheckExpected(test.expect[i])));
  }
  const std::string missing = MissingContent(test);
  // Missing content is accepted with a written justification, where blanks alone do not count, or
  // when the case is skipped anyway.
  if (missing.empty() || !text::Trim(test.no_content_check).empty() || !SkipReason(test, catalog).empty()) return {};
  return Error(
      Format("expectation does not state its content ({}): add the params or justify no_content_check", missing));
}

// An empty text means that the case can run. Preconditions win over unsupported capabilities,
// which are then not mentioned: "a" and "b" give "preconditions: a; b".
std::string SkipReason(const Case& test, const Catalog& catalog) {
  if (!test.preconditions.empty()) return "preconditions: " + text::Join(test.preconditions, "; ");
  const std::vector<std::string> unsupported = Unsupported(test, catalog);
  return unsupported.empty() ? "" : "unsupported capability: " + text::Join(unsupported, ", ");
}

}  // namespace kesp::eval
