/*
 * Decides which runs of words may fill a slot in an English sentence pattern. SlotKinds ties slot
 * names to limits and to the checks above it, and WordSets supplies the vocabulary flags that
 * those checks ask for, so a change to a word set shifts what several slots accept. The checks
 * look only at the tokens of the run and keep no state. Many read its first or last token
 * directly, so a run must hold at least one token.
 */
#include <algorithm>

#include "base/contains.h"
#include "fastpath/checks.h"
#include "lang/en/fast_path_parts.h"
#include "lang/en/words.h"
#include "people/relations.h"

namespace kesp::lang::en {
namespace {

using fastpath::BeginsWithWord;
using fastpath::Content;
using fastpath::IsText;
using fastpath::Joined;
using fastpath::NamesTime;
using fastpath::Token;
using fastpath::Tokens;
using fastpath::Words;

// "for" leads to a person.
bool IsTitle(Tokens run) { return IsText(run) && run.front().norm != "for"; }

bool IsList(Tokens run) { return !run.AnyIs(kTodo) && run.back().norm.ends_with("list"); }
// "bread, eggs and salt"
bool AreItems(Tokens run) {
  // Either sign of an enumeration will do: "bread, eggs" has the comma, "eggs and salt" has the
  // word.
  const bool are_several = run.HasPunctuation() || std::ranges::find(run, "and", &Token::norm) != run.end();
  return IsText(run) && are_several && !run.HasSentenceEnd();
}
bool IsOrdinal(Tokens run) { return run.front().word.Is(kOrdinal); }
// Only rules words out and does not ask whether a time is named at all; IsOccasionInTime does that
// with NamesTime.
bool IsTime(Tokens run) { return BeginsWithWord(run) && !run.AnyIs(kNoTime); }

// The "meeting notes" are no meeting.
bool IsEvent(Tokens run) { return IsText(run) && run.AnyIs(kEventWord) && !run.back().word.Is(kEventThing); }

// An event that is named without such a word: "the dentist".
bool IsEventReference(Tokens run) {
  // Neither asks for an event word nor for a capital, so it is much wider than IsEvent and relies
  // on kNoEvent to keep out tasks, lights and the like.
  return !run.HasPunctuation() && !run.AnyIs(kNoEvent) && !run.back().word.Is(kEventThing);
}

// "Choir practice"
bool IsNamedOccasion(Tokens run) { return run.back().word.Is(kOccasion) && IsEventReference(run); }

// "Dentist with Ben on Monday": names and times, and no word that tells more of them.
bool IsOccasion(Tokens run) {
  // One occasion word is the least that is needed. A colon or a sentence end shows that more than
  // a plain entry was said.
  if (!run.AnyIs(kOccasion) || run.HasSentenceEnd() || run.HasColon()) return false;
  // A single unexplained word spoils the run. In "Dentist with Ben on Monday" the first word is an
  // occasion, "with" and "on" are links, "Ben" is a capitalised name and "Monday" a time.
  return std::ranges::all_of(run, [&run](const Token& token) {
    // The first word of a sentence is capitalised whatever it is, so its capital does not prove a
    // name. The address tells the position, which works because the lambda takes the token by
    // reference.
    const bool may_be_verb = &token == &run.front();
    const bool ends_span = token.norm == "until" || token.norm == "through";  // "Vacation until Friday" began when?
    // Searches only the tokens before this one: "Vacation Monday until Friday" has its beginning,
    // "Vacation until Friday" does not. The pointer range needs the tokens to lie next to each
    // other in memory.
    if (ends_span) return std::any_of(run.data(), &token, NamesTime);
    // "yesterday" turns the whole run down, even where NamesTime would accept it.
    return token.norm != "yesterday" && (token.word.Is(kOccasion | kEventLink) || NamesTime(token) ||
                                         (token.capitalized && !token.word.Is(kNotName) && !may_be_verb));
  });
}

bool IsOccasionInTime(Tokens run) { return IsOccasion(run) && std::ranges::any_of(run, NamesTime); }

// Accepts capitalised names, a relation on its own and a relation after "my" or "our".
bool IsPerson(Tokens run) {
  if (run.HasPunctuation()) return false;
  const bool is_name = std::ranges::all_of(run, [&](const Token& token) {
    // A token that ends a sentence would split the name in two, unless it is the last one or a
    // title: the dot in "Dr. Smith" belongs to the name.
    const bool goes_on = !token.ends_sentence || &token == &run.back() || token.word.Is(kNameTitle);
    return token.capitalized && !token.word.Is(kNotName) && goes_on;
  });
  if (is_name) return true;
  const Token& last = run.back();
  // A single word without a capital must be known to people::IsRelationWord. Membership in
  // kRelation does not help it here; that counts only after a possessive, as in "my landlord".
  if (run.size() == 1) return !last.word.Is(kNotName) && people::IsRelationWord(last.norm);
  return run.size() == 2 && run.front().word.Is(kPossessive) &&
         (last.word.Is(kRelation) || people::IsRelationWord(last.norm));
}

// "family group"
bool IsGroup(Tokens run) {
  // "group" or "chat" alone names nothing, so a word has to stand before it.
  return run.size() > 1 && !run.HasPunctuation() && (run.back().norm == "group" || run.back().norm == "chat");
}

bool IsChat(Tokens run) { return IsGroup(run) || fastpath::IsChatName(run, kNotName); }

bool IsNumberedChat(Tokens run) { return fastpath::IsNumberedChat(run, kNotName); }

// "by an hour"
bool IsLater(Tokens run) {
  constexpr std::string_view kUnits[] = {"minute", "minutes", "hour", "hours", "day", "days", "week", "weeks"};
  // The words in between are not looked at, so "by half an hour" passes as well as "by an hour".
  return run.size() > 1 && run.front().norm == "by" && Contains(kUnits, run.back().norm);
}

}  // namespace

// Some slots share a check and differ in their limits: person and person1 both use IsPerson, with
// a max of 3 and 1. channel, clause, item and topic have no check here. _planned takes an occasion
// together with its time and so has more room than _occasion, 12 against 4.
std::vector<fastpath::SlotKind> SlotKinds() {
  return {
      {.name = "channel", .max = 1},
      {.name = "clause", .max = 1, .content = Content::kMessage},
      {.name = "item", .max = 6, .content = Content::kTitle},
      {.name = "items", .max = 20, .punctuation = true, .content = Content::kTitle, .check = AreItems},
      {.name = "topic", .max = 6, .content = Content::kTitle},
      {.name = "person", .max = 3, .check = IsPerson},
      {.name = "person1", .max = 1, .check = IsPerson},
      {.name = "tt", .punctuation = true, .content = Content::kTitle, .check = IsTitle},
      {.name = "rt", .punctuation = true, .content = Content::kTitle, .check = IsText},
      {.name = "title", .punctuation = true, .content = Content::kTitle, .check = IsText},
      {.name = "text", .punctuation = true, .content = Content::kMessage, .check = BeginsWithWord},
      {.name = "content", .punctuation = true, .content = Content::kFree, .check = BeginsWithWord},
      {.name = "list", .max = 3, .check = IsList},
      {.name = "event", .max = 6, .punctuation = true, .commands = true, .check = IsEvent},
      {.name = "_eventref", .max = 4, .check = IsEventReference},
      {.name = "_name", .max = 3, .check = IsPerson},
      {.name = "_group", .max = 4, .check = IsGroup},
      {.name = "_chat", .max = 4, .check = IsChat},
      {.name = "_numbered", .max = 4, .check = IsNumberedChat},
      {.name = "time", .max = 6, .punctuation = true, .commands = true, .check = IsTime},
      {.name = "_later", .max = 5, .check = IsLater},
      {.name = "_occasion", .max = 4, .check = IsNamedOccasion},
      {.name = "_planned", .max = 12, .punctuation = true, .check = IsOccasionInTime},
      {.name = "ordinal", .max = 1, .check = IsOrdinal},
      {.name = "name", .max = 3, .check = IsPerson},
      {.name = "_", .punctuation = true, .check = IsText},
  };
}

// clang-format off
std::vector<fastpath::WordSet> WordSets() {
  // A word may stand in several sets, and its flags add up: "lunch" is both an event word and an
  // occasion, "reminder" both no event and an event thing. kNotName is filled by two entries, the
  // weekdays and the list after them. "appointment" is also an event link, which lets "Dentist
  // appointment on Monday" pass IsOccasion. The words are written in lower case. Adding one to
  // kNotName keeps it out of names even when it is capitalised.
  return {
      {kNotName, Joined(Words(), kWeekdays)},
      {kNotName, {"a", "an", "the", "it", "him", "her", "them", "me", "my", "us", "our", "you", "your", "i", "we",
                  "they", "he", "she", "that", "this", "these", "those", "to", "about", "for", "with", "on", "at", "by",
                  "in", "of", "and", "or", "if", "today", "tomorrow", "tonight", "yesterday", "next", "everyone",
                  "everybody", "all", "someone", "somebody", "anyone", "zededa", "claude", "please", "now", "right",
                  "directly", "asap", "via", "email", "e-mail", "text", "what", "when", "who", "where", "whether",
                  "i'm", "i'll", "i've", "we're", "we'll", "we've", "it's", "let's", "noon", "midnight",
                  "there", "everything", "something", "nothing", "nobody", "self", "myself",
                  "light", "lights", "lamp", "lamps", "heating", "door", "doors", "window", "windows", "cc",
                  "note", "notes", "idea", "list", "todo", "task", "meeting", "appointment", "event", "reminder",
                  "message", "calendar"}},
      {kPossessive, {"my", "our"}},
      {kRelation, {"wife", "husband", "mom", "mother", "dad", "father", "boss", "brother", "sister", "son", "daughter",
                   "partner", "girlfriend", "boyfriend", "assistant", "accountant", "landlord"}},
      {kNameTitle, {"mr", "mrs", "ms", "dr", "prof"}},
      {kEventWord, {"meeting", "appointment", "call", "event", "standup", "stand-up", "lunch", "dinner", "interview",
                    "demo"}},
      {kNoEvent, {"todo", "todos", "task", "tasks", "reminder", "reminders", "alarm", "alarms", "timer", "timers",
                  "light", "lights", "deadline", "delivery", "order", "message", "email", "money", "time",
                  "to", "and", "or", "if", "that", "it", "me", "you", "i", "please", "one", "ones",
"subscription", "membership", "newsletter"}},
      {kEventThing, {"reminder", "reminders", "room", "notes", "link", "invite"}},
      {kOccasion, {"dentist", "doctor", "doctor's", "pediatrician", "vet", "therapist", "physio", "haircut",
                   "hairdresser", "barber", "checkup", "check-up", "massage", "vaccination", "practice", "rehearsal",
                   "training", "yoga", "swimming", "vacation", "party", "wedding", "brunch", "lunch", "dinner"}},
      {kEventLink, {"with", "at", "on", "in", "for", "the", "from", "to", "next", "this",
                    "appointment"}},
      {kOrdinal, {"first", "second", "third", "fourth", "fifth", "last", "1st", "2nd", "3rd", "4th", "5th"}},
      {kTodo, {"todo", "todos", "task", "tasks"}},
      {kNoTime, {"todo", "open"}},
  };
}
// clang-format on

}  // namespace kesp::lang::en
