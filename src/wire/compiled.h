// What is compiled of one language: its rules, recognisers and word lists. That takes some time, so applications in
// which people use the same words share it.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "core/intent.h"
#include "core/window.h"
#include "fastpath/keywords.h"
#include "fastpath/language.h"
#include "fastpath/matcher.h"
#include "lang/requests/language.h"
#include "lang/speech/grammar.h"
#include "lang/speech/language.h"
#include "lang/time/times.h"
#include "pipeline/words/lexicon.h"

namespace kesp::wire {

// What the language itself brings; lang/de and lang/en have one of each.
struct Source {
  std::string_view code;
  const fastpath::Language& (*fast_path)();
  std::unique_ptr<const lang::requests::Language> (*requests)(std::span<const std::string> coder_names);
  std::optional<core::Intent> (*clock)(std::string_view text);
  lang::time::Grammar times;
  std::optional<Duration> (*duration)(std::string_view text);
  std::optional<core::Window> (*mail_when)(std::string_view phrase, const Time& now);
  const lang::speech::Language& (*speech)();
  std::string (*plain)(std::string_view text);  // the command in a request of another form; empty for none
};

// "de" and "en".
std::span<const Source> Sources();

// What people here add to the words of a language.
struct OwnWords {
  // Names of the agent and of the coding agent, in lower case; without any, those that the language knows.
  std::vector<std::string> agents;
  std::vector<std::string> coders;
  std::vector<std::string> devices;  // names of the home's devices

  std::vector<fastpath::CaptureKind> captures;  // with their keywords in this language
  std::vector<fastpath::Reserved> reserved;     // what these keywords must not be
  std::map<std::string, std::string> kinds;     // of capture, by id, each with its capability
  lang::speech::Custom speech;                  // what is said of them

  bool operator==(const OwnWords&) const = default;
};

// Knows neither clock nor people. It never changes, so any thread may use it at any time.
struct Compiled {
  const Source& source;
  OwnWords own;
  lang::time::Times times;  // for the rules alone: which words name a time does not depend on where somebody lives
  std::unique_ptr<const lang::requests::Language> requests = {};
  std::unique_ptr<const fastpath::Matcher> matcher = {};
  std::shared_ptr<const pipeline::words::Lexicon> words = {};
};

// The error tells of a keyword that cannot be one.
Result<std::shared_ptr<const Compiled>> Compile(const Source& source, OwnWords own = {});

// Does what the first requests would have to wait for, those about mail only with `mail`, until all is done or the
// context ends.
void Warm(const Context& ctx, const Compiled& language, bool mail);

}  // namespace kesp::wire
