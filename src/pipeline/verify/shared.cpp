/*
 * Answers what the checks ask about clauses, commands, names and dictated text, and repairs two
 * slots of an intent, its title and its person. The questions work on tokens and spans: a clause
 * loses its polite opening first, then word lists from the lexicon are tried on what is left.
 * Spans are offsets into the text they were found in, mostly the utterance, so each must be read
 * against that same text. TitleTime and Assignee change the intent and note each change for the
 * trace. Functions that look up places or persons through the Scene take it as non-const.
 */
#include "pipeline/verify/shared.h"

#include <algorithm>
#include <ranges>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/marks.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/sentence.h"

namespace kesp::pipeline::verify {
namespace {

// "Ruf Mama" [morgen] "an".
bool KeepParticle(Scene& scene, Intent& intent, std::string_view title, const Span& time) {
  // Splits the clause around the time. In "Bitte ruf Mama morgen an" the polite "Bitte" is
  // skipped, "ruf Mama" stands before the time and "an" behind it, so the title "ruf Mama" becomes
  // "ruf Mama an".
  const std::string_view text = scene.utterance.text;
  const Span clause = scene.ClauseOf(time.start);
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  const std::span<const Token> command = tokens.subspan(LeadPolite(tokens, scene.words).count);
  const std::span<const Token> behind = scene.utterance.Within({time.end, clause.end});
  // Exactly one word may follow the time, or it could not be told from an object or a second verb.
  // The command has to begin before the time, so that the span below does not run backwards.
  if (command.empty() || command.front().place.start >= time.start || behind.size() != 1) return false;
  const Span before = {command.front().place.start, time.start};
  // The title has to be all of the command up to the time. In "Trag den Müll morgen ein" the title
  // "den Müll" lacks its verb, and "den Müll ein" would make no sense.
  if (!text::EqualIgnoringCase(text::Trim(before.In(text)), title)) return false;
  if (!scene.words["verify:particle"].Is(behind.front().word)) return false;
  intent.spans["title"] = Format("{} {}", title, behind.front().place.In(text));
  scene.Note("V16", "particle after the time kept in the title");
  return true;
}

// What stands before a time that is cut out, without the preposition that belongs to it. "An" in "Ruf Mama an morgen"
// belongs to the verb.
std::string_view WithoutPreposition(const Scene& scene, std::string_view before, std::string_view time) {
  const std::vector<Token> tokens = words::Tokens(before);
  // A lone word is kept, so that the title does not lose all it has before the time. A mark behind
  // the last word parts that word from the time.
  if (tokens.size() < 2 || HasMark(before.substr(tokens.back().place.end))) return before;
  const std::string& last = tokens.back().word;
  // A word such as "an" can be either. Before a digit it is taken for a preposition, otherwise for
  // the end of the verb: "Ruf Anna an" stays whole before "um 8 Uhr". The time must not be empty
  // here, which TitleTime sees to.
  const bool of_verb = scene.words["verify:particle"].Is(last) && !text::IsDigit(text::Characters(time).front());
  const bool of_time = scene.words["verify:time_preposition"].Is(last) && !of_verb;
  return of_time ? before.substr(0, tokens.back().place.start) : before;
}

// Whether the person stands in the title and nowhere else. At the title's start somebody may be told to do it, and
// "für Max" names whom it is for.
bool IsObject(Scene& scene, std::string_view person, std::span<const Span> titles) {
  // One place outside the titles is enough for a no: in "Die Januarabrechnung prüfen, das soll Jan
  // machen" Jan stands behind the title and remains the assignee. A person who was not said at all
  // is no object either.
  const std::vector<Span>& places = scene.Places(person);
  const auto in_title = [&](const Span& place) {
    const std::span<const Token> before = scene.utterance.Within({0, place.start});
    return !before.empty() && !Contains(kFor, before.back().word) &&
           std::ranges::any_of(titles,
                               [&](const Span& title) { return title.start < place.start && title.Holds(place); });
  };
  return !places.empty() && std::ranges::all_of(places, in_title);
}

// The name behind the last "Aufgabe für" before the title; empty for none.
std::string_view NamedBefore(Scene& scene, const Span& title) {
  const std::span<const Token> tokens = scene.utterance.Within({0, title.start});
  // Goes from right to left, so that the phrase nearest to the title decides; when that one names
  // nobody, earlier ones are not tried. It stops at index 1, as each "für" needs a word before it.
  for (size_t i = tokens.size(); i-- > 1;) {
    if (!Contains(kFor, tokens[i].word) || !scene.words["verify:todo_noun"].Is(tokens[i - 1].word)) continue;
    const size_t start = tokens[i].place.end;
    // A correction between the name and the title makes the name doubtful: after "Aufgabe für Max,
    // nein, für alle:" nobody is assigned.
    const auto taken_back = [&](const Span& correction) {
      return start < correction.start && correction.start < title.start;
    };
    if (std::ranges::any_of(scene.corrections, taken_back)) return "";
    const std::span<const Token> names = tokens.subspan(i + 1);
    const size_t count = PersonAt(scene, scene.utterance.text, names, core::PersonPurpose::kAssign);
    if (count == 0) return "";
    return Span{names.front().place.start, names[count - 1].place.end}.In(scene.utterance.text);
  }
  return "";
}

}  // namespace

Command CommandIn(const Scene& scene, const Span& clause) {
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  const Lead lead = LeadPolite(tokens, scene.words);
  const std::string_view text = clause.In(scene.utterance.text);
  // The clause is classified with its opening words, but a polite opening settles it beforehand: a
  // request in the form of a question is still a command.
  const bool asks = !lead.polite && words::Classify(text, scene.words) == words::SentenceClass::kQuestion;
  return {tokens.subspan(lead.count), asks};
}

std::span<const Token> WithoutLead(const Scene& scene, std::span<const Token> tokens) {
  // Polite phrases and connectors may take turns in any order, so both are tried again after each
  // cut. Every round drops at least one word, which ends the loop.
  while (!tokens.empty()) {
    const size_t polite = LeadPolite(tokens, scene.words).count;
    if (polite == 0 && !Contains(kConnectors, tokens.front().word)) break;
    tokens = tokens.subspan(std::max<size_t>(polite, 1));
  }
  return tokens;
}

bool AsksPolitely(const Scene& scene, std::span<const Token> clause) {
  constexpr std::string_view kWishes[] = {"can i get",           "can i have",     "can't you",     "could i get",
                                          "could i have",        "couldn't you",   "how about you", "is it ok*",
                                          "ist es ok*",          "kann ich bitte", "why don't you", "wäre es möglich",
                                          "would it be possible"};
  constexpr std::string_view kYou[] = {"du", "ihr", "you"};
  static const words::Phrases wishes(kWishes);
  const Lead lead = LeadPolite(clause, scene.words);
  const std::span<const Token> command = clause.subspan(lead.count);
  if (lead.polite || wishes.At(command) > 0) return true;
  // With "du", "ihr" or "you" in second place, the first word is taken for the verb. The clause
  // then asks for something if it opens with a phrase of the polite list, or if its opening is not
  // in "verb_first".
  return command.size() > 1 && Contains(kYou, command[1].word) &&
         (scene.words["question:polite"].At(command) > 0 || scene.words["verb_first"].At(command) == 0);
}

bool Commands(const Scene& scene, std::span<const Token> clause) {
  constexpr std::string_view kVerbs[] = {"verify:event_verb", "verify:imperative", "verify:reminder_word"};
  // The verbs count only at the very front, behind the polite opening. OwnCommand looks for some
  // of its words anywhere instead.
  const std::span<const Token> command = clause.subspan(LeadPolite(clause, scene.words).count);
  return std::ranges::any_of(kVerbs, [&](std::string_view key) { return scene.words[key].At(command) > 0; });
}

bool StandsIn(Scene& scene, const Intent& intent, const Span& clause) {
  return scene.clauses().size() <= 1 || std::ranges::any_of(intent.spans, [&](const auto& span) {
           return std::ranges::any_of(scene.Places(span.second),
                                      [&](const Span& place) { return clause.Holds(place); });
         });
}

Span ClauseOf(Scene& scene, const Intent& intent) {
  Span clause = {0, scene.utterance.text.size()};
  std::ptrdiff_t most = 0;
  for (const Span& other : scene.clauses()) {
    // Counts slots, not places: a slot whose words stand twice in a clause adds one. As only a
    // higher count replaces the choice, a tie goes to the clause that comes first in the list.
    const auto stands_here = [&](const auto& span) {
      return std::ranges::any_of(scene.Places(span.second), [&](const Span& place) { return other.Holds(place); });
    };
    const std::ptrdiff_t count = std::ranges::count_if(intent.spans, stands_here);
    if (count > most) clause = other;
    most = std::max(most, count);
  }
  return clause;
}

bool IsNamed(Scene& scene, std::span<const std::string> names) {
  return std::ranges::any_of(names, [&](const std::string& name) { return !scene.Places(name).empty(); });
}

bool NamesPerson(Scene& scene, std::string_view text) {
  const std::vector<Token> tokens = words::Tokens(text);
  // The first word is left out because its capital may only mark the start of a sentence. German
  // nouns have capitals too, so the lookup has the last word: "Der Zaun" names nobody.
  return std::ranges::any_of(tokens | std::views::drop(1), [&](const Token& token) {
    const std::string_view word = token.place.In(text);
    return text::IsCapitalized(word) && scene.IsSure(word, core::PersonPurpose::kMention);
  });
}

size_t PersonAt(Scene& scene, std::string_view text, std::span<const Token> tokens, core::PersonPurpose purpose) {
  constexpr size_t kLongestName = 3;  // "Herr Dr. Weber"
  // Tries the longest name first, so that a first name does not win over the full name it begins.
  // Without tokens the loop does not run and the result is 0.
  for (size_t count = std::min(tokens.size(), kLongestName); count > 0; --count) {
    const std::string_view name = Span{tokens.front().place.start, tokens[count - 1].place.end}.In(text);
    const bool ends = !scene.words["verify:possessive"].Is(tokens[count - 1].word);  // "Schick Anna" [meinen Standort]
    // A name may not reach across a mark such as a comma, which would join two parts of a
    // sentence. The full stop is missing from these marks, since titles like "Dr." have one.
    if (ends && !HasMark(name, U",;:!?") && scene.IsSure(name, purpose)) return count;
  }
  return 0;
}

bool OwnCommand(const Scene& scene, std::string_view sentence) {
  // These count wherever they stand, as a German infinitive comes last: "Anna anrufen".
  // Imperatives and capture keywords, tried below, must come first behind the lead.
  constexpr std::string_view kAnywhere[] = {"verify:call_verb", "verify:delegate_word", "verify:message_verb",
                                            "verify:reminder_word"};
  if (text::Trim(sentence).ends_with('?')) return true;
  if (std::ranges::any_of(kAnywhere, [&](std::string_view key) { return scene.words[key].In(sentence); })) return true;
  const std::vector<Token> tokens = words::Tokens(sentence);
  const std::span<const Token> rest = WithoutLead(scene, tokens);
  return !rest.empty() && (scene.words["verify:imperative"].At(rest) > 0 ||
                           scene.words.CaptureKeyword(sentence.substr(rest.front().place.start)).has_value());
}

bool IsDictated(const Scene& scene, std::string_view text) {
  // A colon between the start of the sentence and the text is enough, even for a text of one word.
  // Without one, a lead phrase must open the sentence or a lead word stand right before the text,
  // and the text needs at least two words.
  const auto is_led_to = [&](const Span& place) {
    const Span before = {scene.utterance.SentenceOf(place.start).start, place.start};
    if (HasMark(before.In(scene.utterance.text), U":")) return true;
    const std::span<const Token> tokens = scene.utterance.Within(before);
    const size_t need = scene.words["title:lead"].At(tokens.subspan(LeadPolite(tokens, scene.words).count));
    return !tokens.empty() && (need > 0 || scene.words["verify:title_lead"].Is(tokens.back().word)) &&
           scene.utterance.Within(place).size() > 1;
  };
  return std::ranges::any_of(words::Places(scene.utterance.text, text), is_led_to);
}

const Intent* Holder(Scene& scene, const Span& part) {
  // Only slots with free wording count. A part that stands in a person or a time has no holder by
  // that.
  constexpr std::string_view kSlots[] = {"content", "event", "text", "title"};
  const auto holds = [&](const Span& place) { return place.Holds(part); };
  const auto holder = std::ranges::find_if(scene.intents, [&](const Intent& intent) {
    return std::ranges::any_of(
        kSlots, [&](std::string_view slot) { return std::ranges::any_of(scene.Places(Said(intent, slot)), holds); });
  });
  // The pointer leads into scene.intents and is good only until that list is changed.
  return holder == scene.intents.end() ? nullptr : &*holder;
}

std::vector<bool> Covered(std::string_view text, std::span<const Token> tokens, std::span<const Intent> intents) {
  std::vector<Span> places;
  for (const Intent& intent : intents) {
    for (const auto& [slot, said] : intent.spans) {
      std::ranges::copy(words::Places(text, said), std::back_inserter(places));
    }
  }
  // Sorted by start, the places can be gone through once along with the tokens, which must come
  // from left to right as well.
  std::ranges::sort(places, {}, &Span::start);

  std::vector<bool> covered;
  covered.reserve(tokens.size());
  // The furthest end so far, so that a short place inside a longer one does not cut it off. With
  // "Zahnarzt" and "Milch kaufen" as titles, the "und" of "Zahnarzt und Milch kaufen" starts at 9,
  // behind the end at 8, and is not covered; "Milch" at 13 brings the end to 25.
  size_t end = 0;  // of the places that begin before the token's end
  auto next = places.begin();
  for (const Token& token : tokens) {
    for (; next != places.end() && next->start < token.place.end; ++next) end = std::max(end, next->end);
    covered.push_back(token.place.start < end);
  }
  return covered;
}

bool CoveredBy(std::string_view text, std::span<const Intent> intents) {
  const std::vector<Token> tokens = words::Tokens(text);
  // Without the first test a text with no words would pass, as nothing in it is uncovered.
  return !tokens.empty() && !Contains(Covered(text, tokens, intents), false);
}

bool OnlyTime(const Scene& scene, std::string_view text, const Intent& intent) {
  if (intent.capability == "list.add") return words::Tokens(text).empty();
  std::string rest(text);
  // The intent's own time goes first, and only its first place is cut; the space keeps the words
  // on both sides apart. Only an intent without a time has one searched for in the text, of the
  // kind that suits its capability.
  if (const std::string_view time = Said(intent, "time"); !time.empty()) {
    const std::vector<Span> places = words::Places(text, time);
    if (!places.empty()) rest = Format("{} {}", text.substr(0, places.front().start), text.substr(places.front().end));
  } else {
    const core::TimeKind kind = words::TimeKindOf(intent.capability);
    const auto found = scene.background.times.Extract(text, scene.background.request.recorded_at, kind);
    if (found && IsUnderstood(found->value)) rest = found->rest;
  }
  // A text that was plainly dictated counts as a title even if it has nothing but command words.
  return scene.words.OnlyCommand(rest) && !IsDictated(scene, text);
}

void TitleTime(Scene& scene, Intent& intent) {
  const std::string time(Said(intent, "time"));
  const std::string title(Said(intent, "title"));
  // A title that is nothing but the time would be left empty.
  if (time.empty() || title.empty() || text::EqualIgnoringCase(title, time)) return;
  const std::vector<Span>& said = scene.Places(time);
  // Has to come before the cut: here the time stands between the verb and its end, and mostly not
  // in the title at all.
  if (std::ranges::any_of(said, [&](const Span& place) { return KeepParticle(scene, intent, title, place); })) return;

  const std::vector<Span> places = words::Places(title, time);
  // If the time was said more often than the title has it, the one outside may be meant: in "Heute
  // den Vortrag für heute üben" it was said twice and stands once in the title, so the title keeps
  // it.
  if (places.empty() || said.size() > places.size()) return;
  const std::string_view before = std::string_view(title).substr(0, places.front().start);
  const std::string_view behind = std::string_view(title).substr(places.front().end);
  std::string cut =
      text::OneLine(Format("{} {}", WithoutMarks(WithoutPreposition(scene, before, time)), WithoutMarks(behind)));
  // If only command words would remain, the title stays as it was.
  if (scene.words.OnlyCommand(cut)) return;
  intent.spans["title"] = std::move(cut);
  scene.Note("V16", "time cut from the title");
}

void Assignee(Scene& scene, Intent& intent) {
  const bool is_todo = intent.capability == "todo.create";
  const std::vector<Span>& titles = scene.Places(Said(intent, "title"));
  if ((!is_todo && intent.capability != "reminder.create") || titles.empty()) return;
  // The person is taken away first, which leaves the slot free for a name before the title.
  // Reminders get only this step.
  if (IsObject(scene, Said(intent, "person"), titles)) {
    intent.spans.erase("person");
    scene.Note("V07", "person is the object of the title");
  }
  // An assignee that is still there after the first step is not replaced.
  if (!is_todo || !Said(intent, "person").empty()) return;
  if (const std::string_view name = NamedBefore(scene, titles.front()); !name.empty()) {
    intent.spans["person"] = name;
    scene.Note("V07", "assignee before the title");
  }
}

}  // namespace kesp::pipeline::verify
