/*
 * Checks the German and English sentences for web searches, news and replies that were handed
 * over, one case for each combination of capability, status and params that matters.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::status::kClarify;
using core::status::kError;

TEST(Web, Answers) {
  // The answer "Es regnet." stays German in both columns because it is passed on untranslated. A
  // clarification without an offer must stay silent, and a discarded search expects the general
  // wording, which SayWeb does not supply.
  ExpectSaid({
      {Done("query.web", {{"text", "Es regnet."}}), "Es regnet.", "Es regnet."},
      {Of("query.web", kError, {{"failure", "timeout"}}),
       "Die Websuche hat zu lange gebraucht. Frag mich gleich nochmal.",
       "The web search took too long. Ask me again in a moment."},
      {Of("query.news", kError), "Die Websuche antwortet gerade nicht.", "The web search isn't answering right now."},
      {Of("query.news", core::status::kRejected),
       "Nachrichten aus dem Netz kann ich nicht abrufen – die Websuche ist nicht eingerichtet.",
       "I can't get the news – web search isn't set up."},
      {Of("query.news", kClarify, {{"offer", "news"}}),
       "Keine neuen Nachrichten. Soll ich dir die Schlagzeilen vorlesen?",
       "No new messages. Want me to read you the headlines?"},
      {Of("query.web", kClarify), "", ""},
      {Of("chat.reply", core::status::kHandedOver), "Moment, ich schau nach.", "One moment, I'm looking it up."},
      {Of("query.web", core::status::kDiscarded), "Okay, verworfen.", "Okay, cancelled."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
