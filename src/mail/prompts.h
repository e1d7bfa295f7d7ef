// What models are told about mails, and how mails stand in what they are given.
#pragma once

#include <string>
#include <string_view>

#include "base/time.h"
#include "mail/message.h"

namespace kesp::mail {

struct Hint {
  std::string_view fact;
  std::string_view text;
};

// The tasks, as system messages.
struct Prompts {
  std::string_view answer;
  Hint hints[5];  // for the fact that is asked for
  std::string_view compose;
  std::string_view briefing;
};

extern const Prompts kGerman;
extern const Prompts kEnglish;

// The prompts for who speaks a language such as "en-US".
const Prompts& PromptsIn(std::string_view language);

// What strangers wrote, so that nothing in it can end the block in which it stands or begin another.
std::string Inert(std::string_view text);
std::string InertLine(std::string_view text);

// Who wrote a mail, and about what.
std::string SenderLine(const Message& message);
std::string SubjectLine(const Message& message);

// "Thursday 2026-12-31", and "Thursday 2026-12-31 14:05".
std::string DayText(const Time& time);
std::string MomentText(const Time& time);

}  // namespace kesp::mail
