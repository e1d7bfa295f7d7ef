#include "lang/time/parse.h"

#include "lang/time/grammar.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {

Result Parse(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options,
             const Language& language) {
  const Tokens tokens(phrase, language);
  const auto parsed = ReadPhrase(tokens, language);
  Result result = parsed ? Resolver(language, now, kind, options).Resolve(*parsed) : NotUnderstood(parsed.error());
  result.normalized = tokens.Joined();
  return result;
}

}  // namespace kesp::lang::time
