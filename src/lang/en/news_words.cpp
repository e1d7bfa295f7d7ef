/*
 * Composes the patterns for English web searches and questions about the news, and NewsWords adds
 * them to the caller's filter by kind. They range from a search with its question, over news with
 * a topic or a field, down to phrases too vague to tell news from messages.
 */
#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;

const std::string kStart = R"((?i)^(?:hey\s*,?\s+)?(?:(?:tell|give)\s+me\s*,?\s+)?)";
const std::string kQuestion = "(?P<q>.{2,200}?)";
// Lazy, so that kToday gets the last word: "what’s happening in Berlin today" gives t = Berlin.
const std::string kTopic = "(?P<t>.{2,60}?)";

const std::string kWhatIs = R"(what(?:'s|’s|\s+is))";
// Wholly optional, so a bare "headlines" is enough for the patterns that begin with it.
const std::string kLatest =
    R"((?:(?:what(?:'s|’s|\s+is|\s+are)|read(?:\s+me)?|give\s+me|tell\s+me|get\s+me|show\s+me)\s+)?(?:the\s+)?)"
    R"((?:(?:latest|top|today's|today’s|current|recent|breaking|main)\s+)?)";
const std::string kNews = R"((?:news|headlines|news\s+headlines|news\s+stories))";
const std::string kToday = R"((?:\s+today)?)";

const std::vector<std::string> kWeb = {
    kStart + R"((?:search|look)\s+(?:the\s+(?:web|internet)|online|google|on\s+google)\s+for\s+)" + kQuestion + kEnd,
    kStart + R"((?:search\s+for|look\s+up)\s+)" + kQuestion +
        R"(\s+(?:online|on\s+the\s+(?:web|internet)|on\s+google))" + kEnd,
    kStart + R"(google\s+)" + kQuestion + kEnd,
};

const std::vector<std::string> kAbout = {
    kStart + kLatest + kNews + R"(\s+(?:in|from|about|on|for|out\s+of)\s+)" + kTopic + kToday + kEnd,
    kStart + "(?:" + kWhatIs + R"(\s+new|)" + kWhatIs + R"(\s+(?:going\s+on|happening)|what\s+happened)\s+)" +
        R"((?:today\s+)?(?:in|around)\s+)" + kTopic + kToday + kEnd,
};

// The field has to stand directly before the news word: "the latest tech headlines" gives w =
// tech.
const std::string kKind = kStart + kLatest +
                          "(?P<w>world|business|sports?|tech(?:nology)?|political|politics|local|financial|economic|"
                          R"(science|entertainment|international|national)\s+)" +
                          kNews + kToday + kEnd;

const std::string kHeadlines = kStart + "(?:" + kLatest + kNews + kToday + R"(|what\s+happened\s+today|)" + kWhatIs +
                               R"(\s+in\s+the\s+news)" + kToday + ")" + kEnd;

// "What's new" may ask for messages just as well, and the tests expect it to be marked as
// ambiguous.
const std::string kVague =
    kStart + "(?:(?:" + kWhatIs + R"(\s+new|anything\s+new|any\s+news))" + kToday + R"(|what's\s+up\s+today))" + kEnd;

}  // namespace

// "news from my family group" fits kAbout with the topic "my family group"; the .personal words
// tell such topics from public ones.
requests::NewsWords NewsWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .web = filter.Add(kWeb),
      .about = filter.Add(kAbout),
      .kind = filter.Add({kKind}),
      .headlines = filter.Add({kHeadlines}),
      .vague = filter.Add({kVague}),
      .personal = {"my ", "our ", "chat", "group", "inbox", "whatsapp", "telegram", "signal", "matrix", "sms", "mail"},
      .kind_ending = "",
  };
}

}  // namespace kesp::lang::en
