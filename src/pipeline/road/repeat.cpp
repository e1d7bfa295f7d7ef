#include "pipeline/road/repeat.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/road/recent.h"

namespace kesp::pipeline {
namespace {

// What notes words or passes them on, which nobody wants twice. Lamps, timers, calls and questions are meant anew.
constexpr std::string_view kNoting[] = {
    "agent.delegate", "coder.request", "event.create", "idea.create",     "list.add",
    "mail.compose",   "message.send",  "note.create",  "reminder.create", "todo.create",
};

constexpr std::string_view kKept[] = {core::status::kDone, core::status::kDraft, core::status::kHandedOver,
                                      core::status::kScheduled};

// "In five minutes" means another time once the first has come.
bool IsOver(const core::Action& action, const Time& now) {
  const json::Value& time = action.params.values()["time"];
  if (!time["rrule"].IsNull()) return false;
  if (const Result<Time> start = ParseRfc3339(time["start"].TextOrEmpty())) return *start <= now;
  const std::string& date = time["date"].TextOrEmpty();
  return !date.empty() && date < Rfc3339(now).substr(0, date.size());
}

bool HasNoted(const core::Action& action) {
  const std::string_view capability = action.capability;
  // A model that failed may answer now.
  if (action.status == core::status::kInbox) {
    return !capability.starts_with("query.") && !action.params.Has("provider_failure");
  }
  return (Contains(kNoting, capability) || capability.starts_with("capture.")) &&
         (Contains(kKept, action.status) || action.retry);
}

bool AnswersMessage(const core::Intent& intent) { return intent.Has("reply"); }

// Whether the card stands for the same words said again. One that nobody understood, as a model failed, is tried anew.
// So is the answer to a question: it may answer another one now.
bool StandsFor(const core::Card& card, const core::Request& request) {
  if (!card.trace || !card.trace->understood || card.expects_reply || card.speaker != request.speaker) return false;
  if (std::ranges::any_of(card.trace->understood->intents, AnswersMessage)) return false;
  return std::ranges::all_of(card.actions, [&](const core::Action& action) {
    return HasNoted(action) && !IsOver(action, request.recorded_at);
  });
}

// Whether something was ticked off, moved, cancelled or taken back since then. What was noted may be gone, and is meant
// anew.
bool HasChanged(const Parts& parts, const core::Request& request, const Time& since) {
  constexpr std::string_view kChanging[] = {"event.cancel", "event.delete", "event.move", "system.undo",
                                            "todo.complete"};
  const auto changes = [&](const core::Action& action) {
    const bool is_on_clock = action.capability == "clock.cancel" || action.capability == "clock.change";
    const bool is_reminder = is_on_clock && action.params.Text("kind") == "reminder";
    const bool is_changing = is_reminder || Contains(kChanging, action.capability) || action.params.Has("instead_of");
    return is_changing && action.status == core::status::kDone;
  };
  return std::ranges::any_of(RecentCards(parts, request, since), [&](const store::Cards::CardPtr& card) {
    return std::ranges::any_of(card->actions, changes);
  });
}

// Takes the next run of letters and digits off `text`, in lower case; empty when there is none.
std::string NextWord(std::string_view& text) {
  std::string word;
  while (!text.empty()) {
    std::string_view rest = text;
    const char32_t character = text::Next(rest);
    if (text::IsLetter(character) || text::IsDigit(character)) {
      text::Append(word, text::Lower(character));
    } else if (!word.empty()) {
      break;
    }
    text = rest;
  }
  return word;
}

// What follows the words of `start` in a text that begins with them, however both are punctuated. Nothing for another
// text, and for a start shorter than `least`, which anybody may say.
std::optional<std::string_view> Behind(std::string_view text, std::string_view start, size_t least) {
  std::string words;
  for (std::string word = NextWord(start); !word.empty(); word = NextWord(start)) {
    if (NextWord(text) != word) return std::nullopt;
    words.append(words.empty() ? "" : " ").append(word);
  }
  if (words.size() < least) return std::nullopt;
  return text;
}

std::string_view WithoutMarks(std::string_view text) {
  constexpr std::u32string_view kMarks = U" ,.;:!?–-";
  for (std::string_view rest = text; !rest.empty() && kMarks.contains(text::Next(rest));) text = rest;
  return text::Trim(text);
}

}  // namespace

std::optional<core::Card> Repeated(const Parts& parts, const core::Request& request, const core::Session& session) {
  constexpr Duration kIdAlone(-1);
  const Duration window = session.question == nullptr ? parts.windows.repeat : kIdAlone;
  const std::optional<std::string> earlier = parts.cards.Admit(request, window);
  if (!earlier) return std::nullopt;
  const store::Cards::CardPtr card = parts.cards.Card(*earlier);
  const bool is_same = *earlier == request.id;
  if (card != nullptr && (is_same || (StandsFor(*card, request) && !HasChanged(parts, request, card->recorded_at)))) {
    return *card;
  }
  if (!is_same) parts.cards.Admit(request, kIdAlone);
  return std::nullopt;
}

bool IsEcho(std::string_view utterance, const core::Session& session) {
  constexpr size_t kShortest = 12;
  const core::Question* const open = session.question.get();
  // "Abschicken?" and an agent's "Freitag?" may be answered with the same word, "Wann?" may not.
  const bool is_short =
      open != nullptr && !open->slot.empty() && open->choices.empty() && open->intent.capability != "agent.reply";
  std::optional<std::string_view> rest = Behind(utterance, session.last_spoken, is_short ? 1 : kShortest);
  return rest && NextWord(*rest).empty();
}

std::string_view WithoutEcho(std::string_view utterance, std::string_view last_spoken) {
  constexpr size_t kShortest = 7;
  // Beside the last words what is asked most, also by a device whose session is over.
  const std::string_view spoken[] = {last_spoken, "Ich habe dich nicht verstanden.", "Sorry, I didn't catch that.",
                                     "Wen soll ich anrufen?", "Who should I call?"};
  for (const std::string_view each : spoken) {
    const std::optional<std::string_view> rest = Behind(utterance, each, kShortest);
    if (std::string_view words = rest.value_or(""); !NextWord(words).empty()) return WithoutMarks(*rest);
  }
  return text::Trim(utterance);
}

}  // namespace kesp::pipeline
