#include "pipeline/verify/corrections.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

constexpr size_t kNear = 20;  // words on each side of a correction that it may be about
constexpr size_t kMost = 10;  // corrections; who needs more talks of something else

// What one correction parts.
struct Sides {
  Span correction;
  Span wrong;                    // from the start of its clause
  std::span<const Token> right;  // to the end of theirs, without the words that only lead to them
};

// How many of these words lead to what is right: "nein, warte, ruf lieber …".
size_t LeadAt(const Scene& scene, std::span<const Token> words) {
  constexpr std::string_view kLeads[] = {"verify:call_verb",       "verify:companion", "verify:correction",
                                         "verify:correction_skip", "verify:move_to",   "verify:reminder_word"};
  size_t longest = 0;
  for (const std::string_view key : kLeads) longest = std::max(longest, scene.words[key].At(words));
  return longest;
}

Sides SidesOf(const Scene& scene, const Span& correction) {
  const size_t end = scene.utterance.text.size();
  const std::span<const Token> before = scene.utterance.Within({0, correction.start});
  const size_t clause = scene.ClauseOf(before.back().place.start).start;
  const size_t near = before[before.size() - std::min(before.size(), kNear)].place.start;

  std::span<const Token> right = scene.utterance.Within({correction.end, end});
  right = right.first(std::min(right.size(), kNear));
  while (const size_t count = LeadAt(scene, right)) right = right.subspan(count);
  if (!right.empty()) {
    const size_t start = right.front().place.start;
    right = scene.utterance.Within({start, std::min(right.back().place.end, scene.ClauseOf(start).end)});
  }
  return {.correction = correction, .wrong = {std::max(clause, near), correction.start}, .right = right};
}

std::string_view RightWords(const Scene& scene, const Sides& sides) {
  if (sides.right.empty()) return "";
  return Span{sides.right.front().place.start, sides.right.back().place.end}.In(scene.utterance.text);
}

// Where these words were said last, when that is on the wrong side; a text may also hold the correction.
std::optional<Span> LastWrong(Scene& scene, const Sides& sides, std::string_view words) {
  const std::vector<Span>& places = scene.Places(words);
  if (places.empty() || places.back().start < sides.wrong.start) return std::nullopt;
  return places.back().start < sides.correction.start ? std::optional(places.back()) : std::nullopt;
}

// Whether the intent's person is the one that may be corrected. The speaker is none, nor is Anna in "Anna und Max,
// nein, …".
bool IsPersonWrong(Scene& scene, const Intent& intent, const Sides& sides) {
  const std::string_view person = Said(intent, "person");
  const std::optional<Span> place = LastWrong(scene, sides, person);
  if (!place || scene.words["verify:self"].Is(person)) return false;
  const Span behind = {scene.utterance.Within(*place).back().place.start, sides.correction.start};
  return behind.start >= behind.end || !NamesPerson(scene, behind.In(scene.utterance.text));
}

// "Essen mit Peter, nein, mit Anna": with the person, her name in the title is put right.
bool CorrectPerson(Scene& scene, Intent& intent, const Sides& sides) {
  const size_t count = PersonAt(scene, scene.utterance.text, sides.right, words::PurposeOf(intent.capability));
  if (count == 0) return false;
  const Span place = {sides.right.front().place.start, sides.right[count - 1].place.end};
  const std::string right(place.In(scene.utterance.text));
  const std::string title(Said(intent, "title"));
  for (const Span& wrong : words::Places(title, Said(intent, "person"))) {
    intent.spans["title"] = Format("{}{}{}", title.substr(0, wrong.start), right, title.substr(wrong.end));
  }
  intent.spans["person"] = right;
  scene.Note("V05", "person after the correction");
  return true;
}

// A time phrase in its parts, whichever was said first: "am Montag" and "um 9".
struct Parts {
  std::string_view day, clock;
};

Parts PartsOf(const Scene& scene, std::string_view phrase) {
  const std::vector<Span> clocks = scene.words["verify:clock"].Find(phrase);
  if (clocks.empty()) return {.day = phrase, .clock = ""};
  const bool clock_first = clocks.front().start == 0;
  const std::vector<Span> days = scene.words["verify:day"].Find(phrase);
  size_t border = !clock_first ? clocks.front().start : days.empty() ? phrase.size() : days.front().start;
  const std::vector<Token> first = words::Tokens(phrase.substr(0, border));
  if (first.size() > 1 && scene.words["verify:time_preposition"].Is(first.back().word)) {
    border = first.back().place.start;  // "morgen | um halb 9"
  }
  const Parts parts = {.day = text::Trim(phrase.substr(0, border)), .clock = text::Trim(phrase.substr(border))};
  return clock_first ? Parts{.day = parts.clock, .clock = parts.day} : parts;
}

// The time phrase with which a text begins; empty for none.
std::string TimeAt(const Scene& scene, std::string_view text, core::TimeKind kind) {
  while (const auto found = scene.background.times.Extract(text, scene.background.request.recorded_at, kind)) {
    const size_t start = text.find(found->phrase);
    if (start == 0 || start == std::string_view::npos) return IsUnderstood(found->value) ? found->phrase : "";
    text = text.substr(0, start);
  }
  return "";
}

// The last time phrase in a part of the utterance.
std::optional<Span> LastTime(const Scene& scene, Span part, core::TimeKind kind) {
  std::optional<Span> last;
  while (const auto found = scene.background.times.Extract(part.In(scene.utterance.text),
                                                           scene.background.request.recorded_at, kind)) {
    const size_t start = part.start + part.In(scene.utterance.text).find(found->phrase);
    last = Span{start, start + found->phrase.size()};
    part.start = last->end;
  }
  return last;
}

// The time phrase that may be corrected, when it is the intent's. The intent may have it from the right side too: "um
// 10" of "morgen um 9, nein, um 10".
std::optional<Span> WrongTime(Scene& scene, const Intent& intent, const Sides& sides) {
  const std::string_view time = Said(intent, "time");
  if (time.empty()) return std::nullopt;
  const std::optional<Span> last = LastTime(scene, sides.wrong, words::TimeKindOf(intent.capability));
  if (!last) return LastWrong(scene, sides, time);
  const size_t right = sides.right.empty() ? sides.correction.end : sides.right.front().place.start;
  const bool is_own = std::ranges::any_of(
      scene.Places(time), [&](const Span& place) { return last->start < place.end && place.start <= right; });
  return is_own ? last : std::nullopt;
}

// What is meant when these words correct a time. What was not said again still holds: "morgen um 9, nein, um 10",
// "morgen um 9, nein, übermorgen". Empty when they are no time.
std::string RightTime(const Scene& scene, std::string_view wrong, std::string_view words, core::TimeKind kind) {
  const auto is_time = [&](std::string_view phrase) {
    return IsUnderstood(scene.background.times.Resolve(phrase, scene.background.request.recorded_at, kind));
  };
  const Parts before = PartsOf(scene, wrong);
  std::string right = TimeAt(scene, words, kind);
  Parts after = PartsOf(scene, right);
  if (right.empty()) {  // "um 9, nein, 10"
    right = words.substr(0, words.find_first_of(",;:.!?"));
    if (!is_time(right)) return "";
    after = {.day = "", .clock = right};
  }
  std::string whole = right;
  if (after.day.empty() && !before.day.empty() && !before.clock.empty()) whole = Format("{} {}", before.day, right);
  if (after.clock.empty() && !before.clock.empty() && scene.words["verify:day"].In(right)) {
    whole = Format("{} {}", right, before.clock);
  }
  return is_time(whole) ? whole : "";
}

// "Termin morgen um 9, nein, um 10"
bool CorrectTime(Scene& scene, Intent& intent, const Sides& sides, const Span& wrong) {
  const std::string right =
      RightTime(scene, wrong.In(scene.utterance.text), RightWords(scene, sides), words::TimeKindOf(intent.capability));
  if (right.empty()) return false;
  const std::string_view time = Said(intent, "time");
  if (!LastWrong(scene, sides, time) && !words::Places(time, right).empty()) return true;
  intent.spans["time"] = right;
  scene.Note("V05", "time after the correction");
  return true;
}

// A title that holds the correction: "Milch kaufen, nein, Butter kaufen". Where fewer words follow than they replace
// ("Anna anrufen, nein, Peter"), it stays as it was said.
void CorrectTitle(Scene& scene, Intent& intent, const Sides& sides) {
  const std::string_view text = scene.utterance.text;
  const std::vector<Span>& titles = scene.Places(Said(intent, "title"));
  const auto title = std::ranges::find_if(titles, [&](const Span& place) { return place.Holds(sides.correction); });
  if (title == titles.end()) return;
  const std::string_view wrong = WithoutMarks(Span{title->start, sides.correction.start}.In(text));
  const std::string_view right = WithoutMarks(Span{sides.correction.end, title->end}.In(text));
  const std::vector<Token> behind = words::Tokens(right);
  if (behind.empty()) return;

  std::string corrected;
  if (OnlyTime(scene, right, intent)) {  // "den Müll um 8, nein, um 9"
    const auto time = scene.background.times.Extract(wrong, scene.background.request.recorded_at,
                                                     words::TimeKindOf(intent.capability));
    corrected = time ? time->rest : std::string(wrong);
  } else {
    // "Milch bei Rewe, nein, bei Edeka": the same word leads to what is replaced.
    const std::vector<Token> before = words::Tokens(wrong);
    const auto same = std::ranges::find(before.rbegin(), before.rend(), behind.front().word, &Token::word);
    const size_t replaced = same == before.rend() ? before.size() : static_cast<size_t>(same - before.rbegin()) + 1;
    if (behind.size() < replaced) return;
    const size_t start = same == before.rend() ? 0 : same->place.start;
    corrected = Format("{}{}", wrong.substr(0, start), right);
  }
  intent.spans["title"] = std::move(corrected);
  scene.Note("V05", "title after the correction");
}

// Whether the right side names something that no intent has.
bool IsMissed(const Scene& scene, const Sides& sides, bool of_title) {
  constexpr size_t kFirst = 3;  // words that name it: "in der Küche"
  if (sides.right.empty()) return true;
  const size_t start = sides.right.front().place.start;
  const bool commands = scene.ClauseOf(start).start == start;  // "mach es aus"
  const bool is_word =                                         // "Licht an, nein, aus"
      !of_title && sides.right.size() == 1 && !text::IsCapitalized(RightWords(scene, sides));
  if (commands || is_word) return false;

  const std::string_view wrong = sides.wrong.In(scene.utterance.text);
  const auto is_new = [&](const Token& token) { return words::Places(wrong, token.word).empty(); };
  const auto is_understood = [&](const Token& token) {
    return std::ranges::any_of(scene.given, [&](const Intent& intent) {
      return std::ranges::any_of(intent.spans,
                                 [&](const auto& span) { return !words::Places(span.second, token.word).empty(); });
    });
  };
  auto first = sides.right.first(std::min(sides.right.size(), kFirst)) | std::views::filter(is_new);
  return !first.empty() && std::ranges::none_of(first, is_understood);
}

bool Correct(Scene& scene, Intent& intent, const Span& correction) {
  const Sides sides = SidesOf(scene, correction);
  CorrectTitle(scene, intent, sides);
  const bool person = IsPersonWrong(scene, intent, sides);
  const std::optional<Span> time = WrongTime(scene, intent, sides);
  const bool has_person = person && CorrectPerson(scene, intent, sides);
  const bool has_time = time && CorrectTime(scene, intent, sides, *time);
  const bool title = !person && !time && LastWrong(scene, sides, Said(intent, "title"));
  if ((!person && !time && !title) || has_person || has_time || !IsMissed(scene, sides, title)) return true;
  const std::string_view wrong = person ? "person" : time ? "time" : "title";
  return scene.Demote(intent, "V05", Format("{} before a self-correction", wrong));
}

}  // namespace

bool Corrected(Scene& scene, Intent& intent) {
  const std::span<const Span> all = scene.corrections;
  return std::ranges::all_of(all.last(std::min(all.size(), kMost)),
                             [&](const Span& correction) { return Correct(scene, intent, correction); });
}

}  // namespace kesp::pipeline::verify
