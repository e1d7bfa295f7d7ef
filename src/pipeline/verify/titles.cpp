#include "pipeline/verify/titles.h"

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

// Whether the text says these words, and beside them only gives a command.
bool OnlySays(const Scene& scene, std::string_view text, std::string_view words) {
  return std::ranges::any_of(words::Places(text, words), [&](const Span& place) {
    return scene.words.OnlyCommand(text.substr(0, place.start)) && scene.words.OnlyCommand(text.substr(place.end));
  });
}

// Whether the title's first word leads from the command to the title. "That" does in "remind me that Anna comes", not
// in "remind me about that cake".
bool IsLead(Scene& scene, const Intent& intent, const Token& first) {
  if (!scene.words["verify:title_lead"].Is(first.word)) return false;
  const bool may_name = Contains(kDeterminers, first.word);
  const std::vector<Span>& persons = scene.Places(Said(intent, "person"));
  return std::ranges::any_of(scene.Places(Said(intent, "title")), [&](const Span& title) {
    const std::span<const Token> before = scene.utterance.Within({scene.ClauseOf(title.start).start, title.start});
    return !before.empty() &&
           (!may_name || Contains(persons | std::views::transform(&Span::end), before.back().place.end));
  });
}

// Whether a clause begins with the first `length` bytes of the title, and maybe other words of the command.
bool OpensClause(Scene& scene, std::string_view title, size_t length) {
  return std::ranges::any_of(scene.Places(title), [&](const Span& place) {
    const Span clause = scene.ClauseOf(place.start);
    const std::optional<words::CaptureName> capture = scene.words.CaptureKeyword(clause.In(scene.utterance.text));
    return capture && clause.start + capture->end == place.start + length;
  });
}

// Where the phrase ends with which a title names its own capability: "Neue Aufgabe Milch kaufen". It may also be what
// the title is about ("Aufgabe 3 rechnen", "To-dos mit Anna besprechen"); a mark behind it tells.
size_t EndOfCommand(Scene& scene, std::string_view title, const Intent& intent) {
  const std::optional<words::CaptureName> capture = scene.words.CaptureKeyword(title);
  if (!capture || capture->capability != intent.capability) return 0;
  const std::vector<Token> behind = words::Tokens(title.substr(capture->end));
  if (behind.empty() || HasMark(title.substr(capture->end, behind.front().place.start))) return capture->end;
  const std::string& next = behind.front().word;
  const bool is_thing = title.substr(0, capture->end).ends_with('s') || text::IsDigit(text::Characters(next).front()) ||
                        scene.words["verify:list_word"].Is(next);
  return !is_thing && OpensClause(scene, title, capture->end) ? capture->end : 0;
}

// Takes whom or when a to-do is for from the start of its title: "für Max: Rasen mähen", "für morgen: Rasen mähen". Of
// several people none is taken.
std::string_view WithoutFor(Scene& scene, Intent& intent, std::string_view title) {
  const std::vector<Token> tokens = words::Tokens(title);
  if (tokens.size() < 2 || !Contains(kFor, tokens.front().word)) return title;
  const std::span<const Token> behind = std::span(tokens).subspan(1);
  const std::vector<Span> times = words::Places(title, Said(intent, "time"));
  if (!times.empty() && times.front().start == behind.front().place.start) return title.substr(times.front().end);

  const size_t count = PersonAt(scene, title, behind, core::PersonPurpose::kAssign);
  if (count == 0 || (count < behind.size() && Contains(kConnectors, behind[count].word))) return title;
  const Span name = {behind.front().place.start, behind[count - 1].place.end};
  if (Said(intent, "person").empty()) intent.spans["person"] = name.In(title);
  return title.substr(name.end);
}

// Cuts "Remind me to" from a title.
void CutReminder(Scene& scene, Intent& intent) {
  constexpr std::string_view kAbout[] = {"about", "an", "daran", "that", "to"};
  const std::string title(Said(intent, "title"));
  const std::vector<Token> tokens = words::Tokens(title);
  if (intent.capability != "reminder.create" || tokens.size() < 3) return;
  if (!scene.words["verify:reminder_word"].Is(tokens[0].word) || !scene.words["verify:self"].Is(tokens[1].word)) return;
  const size_t first = tokens.size() > 3 && Contains(kAbout, tokens[2].word) ? 3 : 2;
  intent.spans["title"] = title.substr(tokens[first].place.start);
  scene.Note("V20", "command cut from the title");
}

// Whether the title begins with whom the to-do is for: "Aufgabe" [für Lena Zimmer aufräumen].
bool IsAddressed(Scene& scene, const Intent& intent, std::string_view title) {
  const std::vector<Token> tokens = words::Tokens(title);
  if (intent.capability != "todo.create" || tokens.size() < 3 || !Contains(kFor, tokens.front().word)) return false;
  return std::ranges::any_of(scene.Places(title), [&](const Span& place) {
    const std::span<const Token> before = scene.utterance.Within({0, place.start});
    return !before.empty() && scene.words["verify:todo_noun"].Is(before.back().word);
  });
}

void EmptyTitle(Scene& scene, Intent& intent) {
  intent.spans["title"].clear();
  scene.Note("V20", "title was the command");
}

// What is said behind a time, as far as it is about the same: "Morgen um 9 [Meeting] und Milch kaufen". The end of a
// verb is no part of it: "Trag morgen um 9 [ein Meeting] ein".
std::string_view BehindTime(const Scene& scene, const Span& time) {
  std::span<const Token> tokens = scene.utterance.Within({time.end, scene.ClauseOf(time.start).end});
  size_t end = time.end;
  size_t count = 0;
  for (; count < tokens.size() && !Contains(kConnectors, tokens[count].word); ++count) {
    if (HasMark(Span{end, tokens[count].place.start}.In(scene.utterance.text))) break;
    end = tokens[count].place.end;
  }
  if (count > 1 && scene.words["verify:particle"].Is(tokens[count - 1].word)) end = tokens[count - 2].place.end;
  return Span{time.end, end}.In(scene.utterance.text);
}

// The title of an event of which only the time was understood: what stands before it, or else behind it.
void EventTitle(Scene& scene, Intent& event) {
  const std::vector<Span>& times = scene.Places(Said(event, "time"));
  if (!Said(event, "title").empty() || times.empty()) return;
  const Span& time = times.front();
  const std::span<const Token> command = CommandIn(scene, scene.ClauseOf(time.start)).words;
  const size_t start = command.empty() ? time.start : std::min(command.front().place.start, time.start);
  for (std::string_view title : {Span{start, time.start}.In(scene.utterance.text), BehindTime(scene, time)}) {
    title = WithoutMarks(title);
    if (!scene.words["verify:event_word"].In(title) || OwnCommand(scene, title)) continue;
    event.spans["title"] = title;
    return scene.Note("V21", "event title from the utterance");
  }
}

// "Kaffee" [bei Oma]: who is visited is no place.
bool JoinPerson(Scene& scene, Intent& event, const Span& title) {
  const std::string_view text = scene.utterance.text;
  const std::string_view location = Said(event, "location");
  for (const Span& place : scene.Places(location)) {
    const std::span<const Token> words = scene.utterance.Within(place);
    if (place.start < title.end || words.size() < 2) continue;
    if (!text::Trim(Span{title.end, place.start}.In(text)).empty()) continue;
    if (!scene.IsSure(Span{words[1].place.start, place.end}.In(text), core::PersonPurpose::kMention)) continue;
    event.spans["title"] = Span{title.start, place.end}.In(text);
    event.spans.erase("location");
    scene.Note("V21", "the person after the title is not a place");
    return true;
  }
  return false;
}

// Where the name ends that begins with these words; 0 for none. Whom the model took for a person is one too.
size_t EndOfName(Scene& scene, const Intent& event, std::span<const Token> words) {
  if (words.empty()) return 0;
  for (const Span& person : scene.Places(Said(event, "person"))) {
    if (person.start == words.front().place.start) return person.end;
  }
  const size_t count = PersonAt(scene, scene.utterance.text, words, core::PersonPurpose::kMention);
  return count == 0 ? 0 : words[count - 1].place.end;
}

// "Essen" [mit Anna und Max].
bool JoinCompanions(Scene& scene, Intent& event, const Span& title) {
  const std::string_view text = scene.utterance.text;
  const size_t sentence_end = scene.utterance.SentenceOf(title.start).end;
  std::span<const Token> behind = scene.utterance.Within({title.end, sentence_end});
  if (behind.empty() || !scene.words["verify:companion"].Is(behind.front().word)) return false;
  if (!text::Trim(Span{title.end, behind.front().place.start}.In(text)).empty()) return false;
  size_t end = title.end;
  do {
    const size_t name_end = EndOfName(scene, event, behind.subspan(1));
    if (name_end == 0) break;
    end = name_end;
    behind = scene.utterance.Within({end, sentence_end});
  } while (!behind.empty() && Contains(kConnectors, behind.front().word));
  if (end == title.end) return false;
  event.spans["title"] = Span{title.start, end}.In(text);
  scene.Note("V21", "people kept in the title");
  return true;
}

}  // namespace

void BodyCopy(Scene& scene, Intent& intent) {
  const std::string_view body = Said(intent, "body");
  const std::string slot(words::BuiltInCaptureSlot(intent.capability));
  if (body.empty() || slot.empty()) return;
  const std::string_view main = Said(intent, slot);
  if (main.empty()) {
    intent.spans[slot] = std::string(body);
    scene.Note("V06", "body is the " + slot);
  } else if (!words::Places(main, body).empty() || OnlySays(scene, body, main)) {
    scene.Note("V06", "body copied from the title");
  } else {
    return;
  }
  intent.spans.erase("body");
}

void CommandTitle(Scene& scene, Intent& intent) {
  if (words::BuiltInCaptureSlot(intent.capability) != "title") return;
  CutReminder(scene, intent);
  const std::string given(Said(intent, "title"));
  std::string_view title = given;
  const std::vector<Token> tokens = words::Tokens(title);
  if (tokens.size() > 1 && IsLead(scene, intent, tokens.front())) {
    title.remove_prefix(tokens[1].place.start);
    intent.spans["title"] = title;
    scene.Note("V20", "lead word cut from the title");
  }
  if (title.empty()) return;
  if (OnlyTime(scene, title, intent)) return EmptyTitle(scene, intent);

  const size_t end = EndOfCommand(scene, title, intent);
  if (end == 0 && !IsAddressed(scene, intent, title)) return;
  title = WithoutFor(scene, intent, title.substr(end));
  title.remove_prefix(static_cast<size_t>(WithoutMarks(title).data() - title.data()));
  if (scene.words.OnlyCommand(title)) return EmptyTitle(scene, intent);
  const std::vector<Span> sentences = words::Split(title);
  if (sentences.size() > 1 && Said(intent, "body").empty()) {
    intent.spans["body"] = title.substr(sentences[1].start);
    title = sentences[0].In(title);
  }
  intent.spans["title"] = WithoutMarks(title, U".!…");
  scene.Note("V20", "command cut from the title");
}

void PriorityTitle(Scene& scene, Intent& intent) {
  constexpr std::string_view kMarks[] = {":", ",", "!"};
  const std::string slot(words::BuiltInCaptureSlot(intent.capability));
  const std::string text(Said(intent, slot));
  const std::vector<Token> tokens = words::Tokens(text);
  if (tokens.size() < 2 || !scene.words["verify:priority"].Is(tokens[0].word)) return;
  const Span gap = {tokens[0].place.end, tokens[1].place.start};
  if (!Contains(kMarks, text::Trim(gap.In(text)))) return;
  intent.spans[slot] = text.substr(gap.end);
  scene.Note("V22", "priority marker cut from the title");
}

void Companions(Scene& scene, Intent& intent) {
  if (intent.capability != "event.create") return;
  EventTitle(scene, intent);
  for (const Span& title : scene.Places(Said(intent, "title"))) {
    if (JoinPerson(scene, intent, title) || JoinCompanions(scene, intent, title)) return;
  }
}

}  // namespace kesp::pipeline::verify
