// Whether somebody asks, tells or only chats.
#pragma once

#include <string_view>

#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

enum class SentenceClass { kQuestion, kMixed, kStatement, kSmallTalk };

// The word for it in traces, such as "small_talk".
std::string_view ToText(SentenceClass sentence_class);

// Of a whole utterance. A question with a few words of explanation is one still; two words alone say nothing.
SentenceClass Classify(std::string_view utterance, const Lexicon& lexicon);

// Whether the utterance wants to know something, and neither has something done nor noted.
bool IsClearQuestion(std::string_view utterance, const Lexicon& lexicon);

// Whether one sentence is a greeting, thanks or the like, with at most so many `others` beside its words.
bool IsSmallTalk(std::string_view sentence, size_t others = 1);

// Whether this word asks for the time or the day in a question: "uhrzeit", "date".
bool IsTimeWord(std::string_view word);

}  // namespace kesp::pipeline::words
