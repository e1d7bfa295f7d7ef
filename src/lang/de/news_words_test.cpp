/*
 * Checks which sentences ask for news, for a web search or for one's own messages. Understood
 * gives NewsRequest both the news and the message words, since the same nouns serve for either,
 * and the table compares the printed results.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

std::string Understood(std::string_view text) {
  // One filter serves both sets of words, and both are made before the first Sentence is built
  // against it.
  static requests::Filter filter;
  static const requests::MessageWords messages = MessageWords(filter);
  static const requests::NewsWords words = NewsWords(filter);
  return core::Told(requests::NewsRequest(requests::Sentence(text, filter), {"arbeit"}, words, messages));
}

// "Gibt es neue Nachrichten?" goes to the messages, while a bare "Nachrichten" stays with the news
// and is flagged ambiguous. News from a messenger or from the account "arbeit" is refused, as is a
// sentence that corrects itself.
TEST(GermanNews, AreToldFromMessages) {
  core::Expect(
      Understood,
      {
          {"query.web | question dem höchsten Haus in Asien",
           {"Such bitte im Internet nach dem höchsten Haus in Asien", "Google mal nach dem höchsten Haus in Asien."}},
          {"query.news | topic Berlin",
           {"Was sind die neuesten Nachrichten aus Berlin?", "Lies mir die Schlagzeilen aus Berlin von heute vor",
            "Was gibt’s Neues in Berlin?", "Was ist heute in Berlin passiert?"}},
          {"query.news | topic berlin", {"was ist in berlin los"}},
          {"query.news | topic der Politik", {"Was gibt es Neues in der Politik?"}},
          {"query.news | topic Wirtschaft", {"die aktuellen Wirtschaftsnachrichten", "Wirtschafts-News"}},
          {"query.news | topic Sport", {"Gib mir die Sportnachrichten des Tages"}},
          {"query.news",
           {"Die Schlagzeilen von heute", "Was kam heute in den Nachrichten?", "Was sind die Nachrichten von heute?",
            "Tagesschau"}},
          {"query.news | +ambiguous", {"Nachrichten", "Was gibt's Neues?", "Gibt es was Neues"}},
          {"query.messages | scope new", {"Gibt es neue Nachrichten?"}},
          {"-",
           {"Gibt es neue Nachrichten von Anna?", "Nachrichten aus Mailand", "Neuigkeiten aus Telegram",
            "Neuigkeiten aus der Arbeit", "Was ist neu auf WhatsApp?", "Nachrichten, nee, die Schlagzeilen"}},
      });
}

}  // namespace
}  // namespace kesp::lang::de
