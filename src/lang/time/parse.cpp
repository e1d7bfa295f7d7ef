/*
 * Takes a phrase through tokens, grammar and resolver to an answer. Read holds the steps that
 * Parse and ParseMove share, and they differ in the callback that resolves the phrase. A phrase
 * that the grammar rejects never reaches the callback, but its answer carries the normalized words
 * too.
 */
#include "lang/time/parse.h"

#include "lang/time/grammar.h"
#include "lang/time/moved.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {
namespace {

// Beside a part of the day, "8:30" may as well be the evening's: "jeden Abend um 8:30".
void LeaveHalfOpen(Phrase& phrase) {
  if (phrase.daypart == Daypart::kNone && (!phrase.rec || phrase.rec->daypart == Daypart::kNone)) return;
  for (auto* clock : {&phrase.clock, &phrase.clock_end, &phrase.only_end}) {
    // "8:30" becomes open to 20:30, while "20:30" can mean only one time and stays closed.
    if (*clock && (*clock)->rule == "U1") (*clock)->bare = (*clock)->h <= 12;
  }
}

// `resolve` gives the answer to the phrase that was read.
template <class Resolve>
Result Read(std::string_view phrase, const Language& language, Resolve resolve) {
  const Tokens tokens(phrase, language);
  auto parsed = ReadPhrase(tokens, language);
  if (parsed) LeaveHalfOpen(*parsed);
  Result result = parsed ? resolve(*parsed) : NotUnderstood(parsed.error());
  result.normalized = tokens.Joined();
  return result;
}

}  // namespace

Result Parse(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options,
             const Language& language) {
  const Resolver resolver(language, now, kind, options);
  return Read(phrase, language, [&](const Phrase& read) { return resolver.Resolve(read); });
}

Result ParseMove(std::string_view phrase, const core::Event& event, const Time& now, const Options& options,
                 const Language& language) {
  const Resolver resolver(language, now, core::TimeKind::kAppointment, options);
  return Read(phrase, language, [&](const Phrase& read) {
    // The event's day and hour must be in the phrase before it is resolved; the length needs the
    // resolved start.
    Result result = resolver.Resolve(Completed(resolver, read, event));
    AddLength(resolver, event, result);
    return result;
  });
}

}  // namespace kesp::lang::time
