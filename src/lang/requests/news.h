// Questions for the news, and searches of the web.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "core/intent.h"
#include "lang/requests/expressions.h"
#include "lang/requests/messages.h"

namespace kesp::lang::requests {

// In the order in which they are tried. Groups: "q" a question, "t" a topic, "w" a kind of news.
struct NewsWords {
  Phrases correction;  // of oneself: no request at all

  Phrases web;        // "google q"
  Phrases about;      // "Nachrichten aus t", "was gibt es Neues in t"
  Phrases kind;       // "Sportnachrichten"
  Phrases headlines;  // "die Schlagzeilen"
  Phrases vague;      // "was gibt's Neues", which may mean messages

  std::vector<std::string_view> personal;  // in a topic they make it the user's own affair: "chat"
  std::string_view kind_ending;            // no part of a kind: the "s" of "wirtschafts"
};

// A plain question for new messages comes back as what it is, "query.messages".
std::optional<core::Intent> NewsRequest(const Sentence& sentence, const Identities& identities, const NewsWords& words,
                                        const MessageWords& messages);

}  // namespace kesp::lang::requests
