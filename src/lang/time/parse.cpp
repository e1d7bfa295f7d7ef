#include "lang/time/parse.h"

#include "lang/time/grammar.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {
namespace {

// Beside a part of the day, "8:30" may as well be the evening's: "jeden Abend um 8:30".
void LeaveHalfOpen(Phrase& phrase) {
  if (phrase.daypart == Daypart::kNone && (!phrase.rec || phrase.rec->daypart == Daypart::kNone)) return;
  for (auto* clock : {&phrase.clock, &phrase.clock_end, &phrase.only_end}) {
    if (*clock && (*clock)->rule == "U1") (*clock)->bare = (*clock)->h <= 12;
  }
}

}  // namespace

Result Parse(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options,
             const Language& language) {
  const Tokens tokens(phrase, language);
  auto parsed = ReadPhrase(tokens, language);
  if (parsed) LeaveHalfOpen(*parsed);
  Result result = parsed ? Resolver(language, now, kind, options).Resolve(*parsed) : NotUnderstood(parsed.error());
  result.normalized = tokens.Joined();
  return result;
}

}  // namespace kesp::lang::time
