// Answers from the web, and the news.
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {

// Picks a sentence by capability first and by status second. An empty result means that there is
// nothing to say here, so other capabilities and statuses are left to the caller.
Sentence SayWeb(const Grammar& grammar, const core::Action& action) {
  const bool is_news = action.capability == "query.news";
  const core::Status& status = action.status;
  // A chat reply counts only while it is handed over; with another status, even when done, it is
  // turned away below.
  const bool is_from_web = action.capability == "chat.reply" && status == core::status::kHandedOver;
  if (!is_news && !is_from_web && action.capability != "query.web") return std::nullopt;
  // The answer is passed on as it came, whichever language is being spoken.
  if (status == core::status::kDone) return action.params.Text("text");
  if (status == core::status::kHandedOver) {
    return grammar.Say("Moment, ich schau nach.", "One moment, I'm looking it up.");
  }
  if (status == core::status::kError) {
    // Only a timeout invites the user to ask again; other failures, an unnamed one too, get the
    // plain sentence.
    return action.params.Text("failure") == "timeout"
               ? grammar.Say("Die Websuche hat zu lange gebraucht. Frag mich gleich nochmal.",
                             "The web search took too long. Ask me again in a moment.")
               : grammar.Say("Die Websuche antwortet gerade nicht.", "The web search isn't answering right now.");
  }
  if (status == core::status::kRejected) {
    return is_news
               ? grammar.Say("Nachrichten aus dem Netz kann ich nicht abrufen – die Websuche ist nicht eingerichtet.",
                             "I can't get the news – web search isn't set up.")
               : grammar.Say("Im Netz suchen kann ich nicht – die Websuche ist nicht eingerichtet.",
                             "I can't search the web – web search isn't set up.");
  }
  // A clarification that offers no news falls through to the empty result.
  if (status == core::status::kClarify && action.params.Text("offer") == "news") {
    return grammar.Say("Keine neuen Nachrichten. Soll ich dir die Schlagzeilen vorlesen?",
                       "No new messages. Want me to read you the headlines?");
  }
  return std::nullopt;
}

}  // namespace kesp::lang::speech
