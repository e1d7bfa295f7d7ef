/*
 * Corrects what a model made of sentences about appointments, by holding intents against the words
 * that were said. EventDetails works on the whole list: it drops intents that only describe a new
 * event, and files in the inbox what nothing else covers. The other three entry points take one
 * intent, leave it alone when its capability is not theirs, and otherwise change it in place: its
 * capability, its slots or a mark of doubt. All of them share the Scene, which finds where a
 * slot's words stand in the utterance, holds the word lists and takes the notes.
 */
#include "pipeline/verify/events.h"

#include <algorithm>
#include <optional>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/verify/shared.h"
#include "pipeline/words/phrases.h"

namespace kesp::pipeline::verify {
namespace {

constexpr std::string_view kCancel = "event.cancel";
constexpr std::string_view kCreate = "event.create";
constexpr std::string_view kMove = "event.move";

// Ends are exclusive, so spans that only touch do not overlap: 0 to 5 and 5 to 9 fail at 5 < 5.
bool Overlap(const Span& a, const Span& b) { return a.start < b.end && b.start < a.end; }

// The slot with the intent's own words; empty for none.
std::string_view MainSlot(const Scene& scene, const Intent& intent) {
  if (intent.capability == "call.start") return "person";
  if (intent.capability == "message.send" || intent.capability == "agent.delegate") return "text";
  return words::CaptureSlot(intent.capability, scene.background.catalog);
}

// Where the last sentence ends that names a new event or its time; 0 for none.
size_t EndOfEvents(Scene& scene) {
  size_t end = 0;
  for (const Intent& intent : scene.intents) {
    if (intent.capability != kCreate) continue;
    for (const std::string_view slot : {"title", "time"}) {
      const std::vector<Span>& places = scene.Places(Said(intent, slot));
      // The latest end wins, so a sentence between two new events is no detail of the first. In
      // "Zahnarzt morgen um 9. Anna kommt mit." title and time both stand in the first sentence,
      // and "Anna" begins behind its end.
      if (!places.empty()) end = std::max(end, scene.utterance.SentenceOf(places.front().start).end);
    }
  }
  return end;
}

// Whether a sentence tells how something is or will be: "Anna kommt mit", but not "Milch kaufen".
bool Tells(const Scene& scene, const Span& sentence) {
  constexpr std::string_view kTelling[] = {
      "beginnt", "bringt",  "dauert",     "fährt", "findet", "geht",    "holt",  "ist",         "kommen auch",
      "kommt",   "kostet",  "kommen mit", "nimmt", "sind",   "startet", "steht", "treffen uns", "wird",

      "are",     "brings",  "comes",      "costs", "is",     "it's",    "lasts", "starts",      "takes",
      "that's",  "there's", "we meet",    "we'll", "will",
  };
  static const words::Phrases telling(kTelling);
  const std::string_view text = sentence.In(scene.utterance.text);
  // One telling phrase anywhere in the sentence is enough, unless the sentence is a command of its
  // own.
  return telling.In(text) && !OwnCommand(scene, text);
}

// The sentence of which the intent was made, when that only tells more of an event before it. Who understood a part of
// it understood more: "Milch ist alle" puts milk on the list.
std::optional<Span> DetailOf(Scene& scene, const Intent& intent, size_t end_of_events) {
  if (intent.capability == kCreate || scene.OnlyAnswers(intent)) return std::nullopt;
  const std::vector<Span>& places = scene.Places(Said(intent, MainSlot(scene, intent)));
  // An intent whose main words are not found in the utterance is kept, as nothing shows which
  // sentence it came from.
  if (places.empty() || places.front().start < end_of_events) return std::nullopt;
  const Span sentence = scene.utterance.SentenceOf(places.front().start);
  const std::string_view text = sentence.In(scene.utterance.text);
  const std::vector<Token> tokens = words::Tokens(text);
  // Only this intent's own slots count, so a word that another intent covers still shows that this
  // one took just a part of the sentence.
  const std::vector<bool> covered = Covered(text, tokens, {&intent, 1});
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (!covered[i] && !scene.words.OnlyCommand(tokens[i].word)) return std::nullopt;
  }
  return Tells(scene, sentence) ? std::optional(sentence) : std::nullopt;
}

// Whether a clause asks when somebody else has time. "Hab ich Zeit für Anna?" and "Haben wir mit Anna Zeit?" do not.
bool AsksOfSomebody(Scene& scene, const Span& clause) {
  constexpr std::string_view kWe[] = {"us", "uns", "we", "wir"};
  const std::string_view text = scene.utterance.text;
  const std::span<const Token> tokens = scene.utterance.Within(clause);
  if (scene.words["verify:self"].In(clause.In(text))) return false;
  if (std::ranges::any_of(tokens, [&](const Token& token) { return Contains(kWe, token.word); })) return false;
  // Begins at the second word, because the one before decides whether a name is the person asked
  // about.
  for (size_t i = 1; i < tokens.size(); ++i) {
    const std::string& before = tokens[i - 1].word;
    const std::string_view word = tokens[i].place.In(text);
    // German nouns have capitals too, so a capital only makes a word worth looking up, and IsSure
    // decides. In "hat Peter am Freitag Zeit" the name follows "hat" and counts.
    if (Contains(kFor, before) || scene.words["verify:companion"].Is(before) || !text::IsCapitalized(word)) continue;
    if (scene.IsSure(word, core::PersonPurpose::kMention)) return true;
  }
  return false;
}

// The day that a question is about: what the model found, or else the clause's time.
std::string DayOf(const Scene& scene, const Intent& intent, const Span& clause) {
  if (const std::string_view time = Said(intent, "time"); !time.empty()) return std::string(time);
  // Reckoned from the time of recording, but handed back in the words that were said: "Hab ich
  // morgen den Zahnarzt?" gives "morgen". A time that is found but not understood counts as none.
  const auto found = scene.background.times.Extract(clause.In(scene.utterance.text),
                                                    scene.background.request.recorded_at, core::TimeKind::kDeadline);
  return found && IsUnderstood(found->value) ? found->phrase : "";
}

Intent DayQuery(std::string day) {
  Intent query{.capability = "query.calendar"};
  if (!day.empty()) query.spans["time"] = std::move(day);
  return query;
}

// "Morgen um 9 Zahnarzt?" has no verb, and names no event that both know of, as "der Zahnarzt" does.
bool IsNewEvent(const Scene& scene, std::string_view event, const Span& clause) {
  const std::vector<Token> name = words::Tokens(event);
  // The verb is looked for in the whole clause, the article only at the start of the event.
  // Without its question mark, as in "Der Zahnarzt morgen", the clause stays a search.
  return clause.In(scene.utterance.text).ends_with('?') && !name.empty() && !Contains(kDeterminers, name[0].word) &&
         !scene.words["verb_first"].In(clause.In(scene.utterance.text));
}

void EventSearch(Scene& scene, Intent& intent) {
  const Span clause = ClauseOf(scene, intent);
  if (scene.words["verify:when"].In(clause.In(scene.utterance.text))) return;
  std::string day = DayOf(scene, intent, clause);
  // Both rewrites below need a day. "Steht der Elternabend an?" has none and stays a search.
  if (day.empty()) return;
  const std::span<const Token> command = CommandIn(scene, clause).words;
  if (scene.words["verb_first"].At(command) > 0 || scene.words["question"].At(command) > 0) {
    // The whole intent is replaced, so its event goes: "Hab ich morgen den Zahnarzt?" keeps only
    // the time "morgen".
    intent = DayQuery(std::move(day));
    scene.Note("V29", "yes/no question about a day: query.calendar");
  } else if (const std::string event(Said(intent, "event")); IsNewEvent(scene, event, clause)) {
    // The event was copied beforehand, since the intent that held it is replaced here. "Morgen um
    // 9 Zahnarzt?" gives the time "Morgen um 9" and the title "Zahnarzt".
    intent = {.capability = std::string(kCreate), .spans = {{"time", std::move(day)}, {"title", event}}};
    scene.Note("V29", "an event asked as a question: event.create");
  }
}

// Takes "Verschieb" from "Verschieb das Meeting" where the command begins with it. An event may be called "Drop off".
void CutCommand(Scene& scene, Intent& intent, std::span<const Token> command) {
  const std::string event(Said(intent, "event"));
  const std::vector<Token> tokens = words::Tokens(event);
  const size_t count = scene.words["verify:event_verb"].At(tokens);
  // An event of nothing but command words stays whole, as a cut would leave no name.
  if (count == 0 || count == tokens.size() || command.empty()) return;
  const std::vector<Span>& places = scene.Places(event);
  // The event must stand where the command begins. In "Move Drop off to 8" it begins one word
  // later, so "Drop" is not cut.
  if (std::ranges::find(places, command.front().place.start, &Span::start) == places.end()) return;
  // These places count from the start of the event, not of the utterance: in "Verschieb das
  // Meeting" the second word starts at 10, and "das Meeting" is left.
  intent.spans["event"] = event.substr(tokens[count].place.start);
  scene.Note("V26", "command cut from the event");
}

// Whether a time stands right behind this word of a clause, beside articles: "auf den Freitag", "to 8".
bool LeadsToTime(const Scene& scene, const Span& word, const Span& clause) {
  std::span<const Token> behind = scene.utterance.Within({word.end, clause.end});
  while (!behind.empty() && Contains(kDeterminers, behind.front().word)) behind = behind.subspan(1);
  if (behind.empty()) return false;
  // A digit or a number word is enough, without a time being recognized: the "10" in "auf 10 Uhr".
  if (text::IsDigit(text::Characters(behind.front().word).front()) || scene.words["number"].At(behind) > 0) return true;
  const std::string_view rest = Span{behind.front().place.start, clause.end}.In(scene.utterance.text);
  const auto found =
      scene.background.times.Extract(rest, scene.background.request.recorded_at, core::TimeKind::kAppointment);
  // The time has to open the rest. In "auf Anna am Freitag" it comes only behind "Anna", so "auf"
  // does not lead to it.
  return found && IsUnderstood(found->value) && rest.starts_with(found->phrase);
}

// Why the time of a move is not the new one; empty when it may be.
std::string_view DoubtOfNewTime(Scene& scene, const Intent& move, const Span& clause) {
  const std::vector<Span>& events = scene.Places(Said(move, "event"));
  const std::vector<Span>& times = scene.Places(Said(move, "time"));
  if (events.empty() || times.empty()) return "";
  // A time that was said twice is first the old one.
  const auto time = std::ranges::find_if(times.rbegin(), times.rend(), [&](const Span& place) {
    return std::ranges::none_of(events, [&](const Span& event) { return Overlap(event, place); });
  });
  // Each place of the time lies in the event, like "am Montag" when the event is "das Meeting am
  // Montag".
  if (time == times.rend()) return "the new time is part of the event reference";

  const std::vector<Span> words = scene.words["verify:move_to"].Find(scene.utterance.text);
  // Either the time begins with the move word, as "auf Freitag" does, or nothing but articles
  // stands between them.
  const auto leads_here = [&](const Span& word) {
    const std::span<const Token> between = scene.utterance.Within({word.end, time->start});
    return word.start == time->start ||
           (word.end <= time->start &&
            std::ranges::all_of(between, [](const Token& token) { return Contains(kDeterminers, token.word); }));
  };
  if (std::ranges::any_of(words, leads_here)) return "";
  // Asked only when no move word leads to the chosen time. In "Verschieb das Meeting am Montag auf
  // Freitag" with the time "am Montag", "auf" comes later and leads to "Freitag", so the time is
  // doubted. Without any move word it is not.
  const auto leads_elsewhere = [&](const Span& word) {
    return word.start > time->start && clause.Holds(word) && LeadsToTime(scene, word, clause);
  };
  return std::ranges::any_of(words, leads_elsewhere) ? "the new time is not the one after the move word" : "";
}

}  // namespace

void EventDetails(Scene& scene) {
  const size_t end = EndOfEvents(scene);
  // An end above 0 needs a new event, so a single intent is that event itself and there is nothing
  // to drop.
  if (end == 0 || scene.intents.size() == 1) return;
  std::vector<Span> details;
  std::erase_if(scene.intents, [&](const Intent& intent) {
    const std::optional<Span> detail = DetailOf(scene, intent, end);
    if (!detail) return false;
    details.push_back(*detail);
    scene.Note("V27", Format("dropped {}: describes the event", intent.capability));
    return true;
  });
  // Asked after the removal, since a dropped intent would still cover its own sentence. One
  // covered word is enough: an event with the person Anna covers "Anna" in "Anna kommt mit".
  const auto is_lost = [&](const Span& detail) {
    const std::string_view text = detail.In(scene.utterance.text);
    return !Contains(Covered(text, words::Tokens(text), scene.intents), true);
  };
  // However many sentences are lost, this files once.
  if (std::ranges::any_of(details, is_lost)) scene.ToInbox("V27: describes the event");
}

void EventQuestion(Scene& scene, Intent& intent) {
  if (intent.capability == "query.event_search") return EventSearch(scene, intent);
  if (intent.capability != "query.free_time") return;
  const Span clause = ClauseOf(scene, intent);
  if (!AsksOfSomebody(scene, clause)) return;
  // Unlike in EventSearch, a missing day does not stop the rewrite: the calendar is then asked for
  // without a time.
  intent = DayQuery(DayOf(scene, intent, clause));
  scene.Note("V29", "free time of someone else: the own calendar of that day");
}

void Invitation(Scene& scene, Intent& intent) {
  if (intent.capability != kCreate || Said(intent, "invite").empty()) return;
  const std::vector<Span> places = scene.words["verify:invite"].Find(scene.utterance.text);
  // This holds for no places too, so the guest goes when no inviting word was said, or when each
  // one belongs to content such as a title. One outside of content, anywhere in the utterance,
  // keeps the guest.
  if (!std::ranges::all_of(places, [&](const Span& place) { return scene.InContent(place); })) return;
  intent.spans.erase("invite");
  scene.Note("V28", "no invitation asked for");
}

void EventTarget(Scene& scene, Intent& intent) {
  constexpr std::string_view kChanges[] = {kCancel, "event.delete", kMove};
  if (!Contains(kChanges, intent.capability)) return;
  const Span clause = ClauseOf(scene, intent);
  const std::span<const Token> command = CommandIn(scene, clause).words;
  // Only a cancellation can become a deletion, and only by the first word of its own clause's
  // command.
  if (intent.capability == kCancel && !command.empty() && scene.words["verify:delete_verb"].Is(command.front().word)) {
    intent.capability = "event.delete";
    scene.Note("V26", "delete verb: event.delete");
  }
  // Cut first, so that the checks below see the event without its command.
  CutCommand(scene, intent, command);
  if (Said(intent, "event").empty()) {
    scene.Demote(intent, "V26", "no event named");
  } else if (intent.capability == kMove) {
    const std::string_view doubt = DoubtOfNewTime(scene, intent, clause);
    if (!doubt.empty()) scene.Demote(intent, "V26", doubt);
  }
}

}  // namespace kesp::pipeline::verify
