// What the writer of a mail wrote. People's ears and models get nothing else.
#pragma once

#include <string>
#include <string_view>

#include "mail/item.h"
#include "mail/message.h"

namespace kesp::mail {

// Without history, footers and secrets. Lines that were only broken to fit a width are whole.
struct Letter {
  std::string text;
  std::string signature;  // from the farewell on: addresses and phone numbers often stand there
};

// Of a mail that only passes on another, the letter is that one.
Letter Read(const Message& message);

// The subject without secrets.
std::string SubjectOf(const Message& message);

// One paragraph, without the greeting.
std::string Speakable(const Letter& letter);

// The first sentences, or words, of that: at most so many characters and " …".
std::string Gist(const Letter& letter, size_t characters);

// The mail as it is listed; its text too, when it may take any characters.
Item ItemOf(const Message& message, size_t gist = 140, size_t text = 0);

// "de" or "en", whichever has more of its words there; empty when neither has.
std::string_view LanguageOf(std::string_view text);

}  // namespace kesp::mail
