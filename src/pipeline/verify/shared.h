// Small questions and repairs that several checks have in common.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// A clause behind its greetings and polite phrases. What is asked for politely is no question.
struct Command {
  std::span<const Token> words;
  bool asks = false;
};
Command CommandIn(const Scene& scene, const Span& clause);

// The words behind greetings, polite phrases and what only joins sentences: "Und dann bitte noch".
std::span<const Token> WithoutLead(const Scene& scene, std::span<const Token> tokens);

// Whether a clause asks for something to be done: "Kannst du …", "Erinnerst du mich …?", "Can I get a reminder …?"
bool AsksPolitely(const Scene& scene, std::span<const Token> clause);

// Whether it has a verb in front that commands.
bool Commands(const Scene& scene, std::span<const Token> clause);

// Whether words of the intent stand in this clause. Those of an utterance with one clause all do.
bool StandsIn(Scene& scene, const Intent& intent, const Span& clause);

// The clause in which most of its slots are filled; the whole utterance when none is.
Span ClauseOf(Scene& scene, const Intent& intent);

// Whether one of these names was said.
bool IsNamed(Scene& scene, std::span<const std::string> names);

// Whether the text names a person for certain, by a word with a capital letter behind its first one.
bool NamesPerson(Scene& scene, std::string_view text);

// How many of these tokens of a text, from the first one on, name a person for certain; 0 for none.
size_t PersonAt(Scene& scene, std::string_view text, std::span<const Token> tokens, core::PersonPurpose purpose);

// Whether one sentence or clause has something done or wants to know something, and does not only tell more of what was
// said before it: "Und ruf Anna an", but not "Anna kommt auch".
bool OwnCommand(const Scene& scene, std::string_view sentence);

// Whether a text was plainly dictated, whatever words it has: "Aufgabe: Liste erstellen", "Remind me to make a note".
bool IsDictated(const Scene& scene, std::string_view text);

// The intent in whose own words this part of the utterance stands, such as the text of a message; null for none.
const Intent* Holder(Scene& scene, const Span& part);

// Which of the tokens of a text are words of these intents, whatever slot they fill.
std::vector<bool> Covered(std::string_view text, std::span<const Token> tokens, std::span<const Intent> intents);

// Whether all words of the text are, and there are any.
bool CoveredBy(std::string_view text, std::span<const Intent> intents);

// Whether a title or content says nothing but the intent's time and command words: "Erinnerung morgen um 8". What is
// put on a list always says something.
bool OnlyTime(const Scene& scene, std::string_view text, const Intent& intent);

// Takes the time out of a title that has it too: "Müll morgen um 8" becomes "Müll". The end of a verb behind the time
// stays with the title: "Ruf Mama" of "Ruf Mama morgen an" becomes "Ruf Mama an".
void TitleTime(Scene& scene, Intent& intent);

// Who does a to-do or is reminded. Nobody who only stands in its title ("Mit Anna reden"), but whom the words before it
// name: "Aufgabe für Max: Zimmer aufräumen".
void Assignee(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify
