/*
 * Turns the functions of a language and the words of a household into one shared, read-only set of
 * recognisers. Compile first moves the words into the new object and then builds requests, matcher
 * and lexicon from that copy. Warm later exercises the result, so that the first speaker does not
 * have to wait.
 */
#include "wire/compiled.h"

#include <utility>

#include "lang/de/durations.h"
#include "lang/de/fast_path.h"
#include "lang/de/mail_when.h"
#include "lang/de/polite.h"
#include "lang/de/requests.h"
#include "lang/de/speech.h"
#include "lang/de/time.h"
#include "lang/de/timers.h"
#include "lang/en/durations.h"
#include "lang/en/fast_path.h"
#include "lang/en/mail_when.h"
#include "lang/en/polite.h"
#include "lang/en/requests.h"
#include "lang/en/speech.h"
#include "lang/en/time.h"
#include "lang/en/timers.h"
#include "lang/speech/speech.h"
#include "wire/questions.h"

namespace kesp::wire {
namespace {

namespace de = lang::de;
namespace en = lang::en;

// Compiled keeps a reference to its entry, so the table has to last as long as the program.
// Compile and Warm call these functions without a check, so a new language must fill in each of
// them.
constexpr Source kSources[] = {
    {
        .code = "de",
        .fast_path = de::FastPath,
        .requests = de::Requests,
        .clock = de::ClockCommand,
        .times = {de::ParseTime, de::ExtractTime, de::WindowOf, de::Moved},
        .duration = de::SpokenDuration,
        .mail_when = de::MailWhen,
        .speech = de::Speech,
        .plain = de::PlainCommand,
    },
    {
        .code = "en",
        .fast_path = en::FastPath,
        .requests = en::Requests,
        .clock = en::ClockCommand,
        .times = {en::ParseTime, en::ExtractTime, en::WindowOf, en::Moved},
        .duration = en::SpokenDuration,
        .mail_when = en::MailWhen,
        .speech = en::Speech,
        .plain = en::PlainCommand,
    },
};

// As people say the coding agent's name, and as recognisers write it.
const std::vector<std::string> kCoders = {"claude", "claude code", "cloud code", "klaut", "codex"};

}  // namespace

std::span<const Source> Sources() { return kSources; }

Result<std::shared_ptr<const Compiled>> Compile(const Source& source, OwnWords own) {
  // Own names replace the built-in ones and do not add to them: with {"bob"} alone, "claude" is no
  // longer a name.
  if (own.coders.empty()) own.coders = kCoders;
  const auto made = std::make_shared<Compiled>(source, std::move(own), lang::time::Times(source.times));
  const OwnWords& words = made->own;
  made->requests = source.requests(words.coders);
  // The matcher gets a pointer to the times inside the shared object, which are declared before it
  // and so outlive it.
  const fastpath::Matcher::Options options = {
      .names = {{"agent", words.agents}, {"coder", words.coders}, {"devalias", words.devices}},
      .time = &made->times,
      .capture_kinds = words.captures,
      .reserved = words.reserved,
  };
  // A bad keyword returns here, and the half-built object is dropped unseen.
  std::unique_ptr<const fastpath::Matcher> matcher = TRY(fastpath::Matcher::Compile(source.fast_path(), options));
  made->matcher = std::move(matcher);
  const lang::speech::Speech speech(source.speech(), {.custom = words.speech});
  made->words = std::make_shared<const pipeline::words::Lexicon>(speech, words.kinds);
  return made;
}

void Warm(const Context& ctx, const Compiled& language, bool mail) {
  language.requests->filter.Warm(ctx);
  if (mail) language.requests->mail_filter.Warm(ctx);
  // The calls below take no context and cannot be interrupted, so this is the last chance to stop.
  if (!ctx.Alive()) return;
  constexpr std::string_view kNothing = "timer";  // says so little that every other expression is tried, too
  (void)Question(kNothing);
  (void)language.source.clock(kNothing);
}

}  // namespace kesp::wire
