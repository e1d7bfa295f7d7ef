/*
 * Checks that questions about the world are told from questions about the user's own messages,
 * using the same corpus form as the message tests.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

std::string Understood(std::string_view text) {
  // Both sets of words are added to this one filter, so it is declared first.
  static requests::Filter filter;
  static const requests::MessageWords messages = MessageWords(filter);
  static const requests::NewsWords words = NewsWords(filter);
  return core::Told(requests::NewsRequest(requests::Sentence(text, filter), {"work"}, words, messages));
}

// "news about work" has the form of a topic, but work is an identity here, so nothing is
// understood. "any new messages from Anna" gives nothing either, although MessageRequest
// understands it.
TEST(EnglishNews, AreToldFromMessages) {
  core::Expect(
      Understood,
      {
          {"query.web | question the tallest building in Asia",
           {"Search the web for the tallest building in Asia", "look up the tallest building in Asia online",
            "google the tallest building in Asia."}},
          {"query.news | topic Berlin", {"What's the latest news from Berlin?", "what’s happening in Berlin today"}},
          {"query.news | topic sports", {"Tell me the sports news"}},
          {"query.news | topic tech", {"the latest tech headlines"}},
          {"query.news", {"What's in the news today", "read me the headlines", "what happened today?"}},
          {"query.news | +ambiguous", {"What's new?", "What's new today?", "anything new", "any news"}},
          {"query.messages | scope new", {"Do I have any new messages?"}},
          {"-",
           {"any new messages from Anna", "news from my family group", "what's new in my WhatsApp chats",
            "news from Telegram", "news about work", "What's the news about the army", "Sorry, what's the news"}},
      });
}

}  // namespace
}  // namespace kesp::lang::en
