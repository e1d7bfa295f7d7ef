/*
 * Checks the German and English sentences told for message actions: sent, refused, failed, linked,
 * marked as read, summarized, discarded or still to be confirmed. A case pairs an action, built
 * from a capability, a status, parameters and at times a reason, with its German and then its
 * English wording. ExpectSaid takes what is told of an outcome, ExpectAsked the question put
 * before acting. The cases share one recipient, Mama on WhatsApp, and add the parameter that
 * should change the wording, so a case differs from its neighbours in little more than its cause.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kClarify;
using core::status::kDiscarded;
using core::status::kDone;
using core::status::kDraft;
using core::status::kError;
using core::status::kInbox;
using core::status::kRejected;

// To Mama over WhatsApp, with more.
Params ToMama(std::initializer_list<json::Member> more = {}) {
  // The person is given both by id and by name, and the route by an endpoint and a label. The
  // expected sentences hold only "Mama" and "WhatsApp", so an id or endpoint that slips into
  // speech fails the test.
  Params params{{"endpoint", "me|1"}, {"person", "mama"}, {"person_name", "Mama"}, {"route_label", "WhatsApp"}};
  // Set after the base, so that a case can add a parameter without repeating the four above.
  for (const auto& [key, value] : more) params.Set(key, value);
  return params;
}

// Covers messages that went out, or are drafted or handed over. A group takes the person's place
// when a message is sent, "Nachricht in Familie", but a reaction still names the person whose
// message it belongs to.
TEST(Messages, Sent) {
  // "obvious" drops the route from the sentence, as nobody needs to hear it then. The draft with
  // "ask" set to "same" names both Maria and Mama, because that doubt is put off to a
  // conversation. An action that still waits for an answer, kClarify, expects two empty strings:
  // its words come as a question and must not be told a second time as an outcome. A handed over
  // message must not be called sent, and with "interim" even the recipient is left out.
  ExpectSaid({
      {Done("message.send", ToMama()), "Nachricht an Mama über WhatsApp geschickt.",
       "Message to Mama on WhatsApp sent."},
      {Done("message.send", ToMama({{"obvious", true}})), "Nachricht an Mama geschickt.", "Message to Mama sent."},
      {Done("message.send", ToMama({{"thread", ""}})), "Antwort an Mama im Thread geschickt.",
       "Replied to Mama in the thread."},
      {Done("message.send", ToMama({{"group", "Familie"}})), "Nachricht in Familie über WhatsApp geschickt.",
       "Sent to Familie on WhatsApp."},
      {Done("message.react", ToMama({{"group", "Familie"}})), "Reaktion an Mama über WhatsApp geschickt.",
       "Reacted to Mama on WhatsApp."},
      {Of("message.send", kDraft, ToMama({{"dry_run", true}})), "Testmodus: Das würde ich Mama über WhatsApp schicken.",
       "Test mode: I would send that to Mama on WhatsApp."},
      {Of("message.send", kDraft, ToMama()), "Die Nachricht an Mama über WhatsApp liegt als Entwurf bereit.",
       "The message to Mama on WhatsApp is saved as a draft."},
      {Of("message.send", kDraft, {{"ask", "same"}, {"similar_name", "Maria"}, {"person", "mama"}}),
       "Ob Maria Mama ist, frage ich lieber im Gespräch. Die Nachricht liegt als Entwurf bereit.",
       "I'd rather ask in a conversation whether Maria is Mama. The message is saved as a draft."},
      {Of("message.send", kClarify, ToMama({{"ask", "route"}})), "", ""},
      {Of("message.send", core::status::kHandedOver, ToMama()),
       "Die Nachricht an Mama über WhatsApp ist unterwegs. Ob sie ankommt, weiß ich noch nicht.",
       "The message to Mama on WhatsApp is on its way. I don't know yet whether it gets there."},
      {Of("message.send", core::status::kHandedOver, ToMama({{"interim", true}})),
       "Das dauert noch einen Moment. Ich sag Bescheid, wenn es geklappt hat.",
       "That takes another moment. I'll let you know once it has worked."},
  });
}

// Covers refusals and failures. What matters most is that the sentence does not claim more than is
// known: a message may have gone out although the messenger gave no answer.
TEST(Messages, NotSent) {
  // The person has a longer name here, "Mama Maria". The refusal says it in full, while the sample
  // sentence offered through "link_hint" shortens it to "Mama".
  const Params unknown{{"person_name", "Mama Maria"}, {"failure", "no_chat"}, {"link_hint", true}};
  // The same "unavailable" is told in two ways. With a route label the messenger was already
  // involved, so whether anything went out stays open; without one the chats were not reached and
  // the sentence says that nothing was sent. "not_found" also depends on the capability: a refused
  // message.send speaks of a message not read out, a failed message.react only says that it didn't
  // work. Where "person_name" is missing, the id "mama" must still be told as "Mama". The last
  // case has neither failure nor reason and gets the plain refusal.
  ExpectSaid({
      {Of("message.send", kRejected, unknown),
       "Für Mama Maria kenne ich noch keinen Chat. Du kannst sagen: „Mama ist … auf …“.",
       "I don't know a chat with Mama Maria yet. You can say: “Mama is … on …”."},
      {Of("message.send", kRejected, {{"person", "mama"}, {"route_missing", "Signal"}}),
       "Mama ist über Signal nicht erreichbar.", "Mama isn't reachable on Signal."},
      {Of("message.default", kRejected, {{"person", "mama"}, {"route_missing", "Signal"}}),
       "Über Signal erreiche ich Mama nicht.", "I can't reach Mama on Signal."},
      {Of("message.default", kRejected, {{"person", "mama"}, {"failure", "configured"}, {"route_label", "Signal"}}),
       "Wie ich Mama schreibe, steht fest in den Einstellungen: über Signal.",
       "The settings say how I write Mama: on Signal."},
      {Of("message.send", kRejected, {{"failure", "private"}}),
       "Nachrichten lese und schreibe ich nur für dich, nicht hier.",
       "I only read and write messages for you, not here."},
      {Of("message.send", kError, ToMama({{"failure", "unavailable"}})),
       "WhatsApp antwortet gerade nicht. Ob die Nachricht an Mama rausgegangen ist, weiß ich nicht.",
       "WhatsApp isn't answering. I don't know whether the message to Mama went out."},
      {Of("message.react", kError, ToMama({{"failure", "timeout"}})),
       "WhatsApp antwortet gerade nicht. Ob die Reaktion an Mama angekommen ist, weiß ich nicht.",
       "WhatsApp isn't answering. I don't know whether the reaction got through to Mama."},
      {Of("message.react", kError, {{"person", "mama"}, {"failure", "unavailable"}}),
       "Deine Chats erreiche ich gerade nicht. Ich habe nichts geschickt.",
       "I can't reach your chats right now. I sent nothing."},
      {Of("message.send", kRejected, {{"failure", "not_found"}}),
       "Diese Nachricht habe ich dir gerade nicht vorgelesen.", "I haven't read you that message just now."},
      {Of("message.react", kError, ToMama({{"failure", "not_found"}})), "Die Reaktion hat nicht geklappt.",
       "The reaction didn't work."},
      {Of("message.react", kRejected, ToMama(), "unknown emoji: Dackel"), "Dieses Emoji kenne ich nicht.",
       "I don't know that emoji."},
      {Of("message.send", kRejected, ToMama()), "Das schicke ich so nicht.", "I won't send that like this."},
  });
}

// Covers links between a chat and a person, marking as read, and summaries of documents.
TEST(Messages, Settings) {
  // One set of parameters serves success, refusal and error, so for these three the status and the
  // reason alone decide the sentence.
  const Params maria{{"handle", "Maria"}, {"route_label", "Signal"}, {"linked_name", "Mama"}};
  // The reason "0 chats" turns a refused link into "finde ich nicht", and the failure "ambiguous"
  // into "mehrere Chats". For mark_read the count decides, though both cases are done: 2 gives
  // "Als gelesen markiert.", 0 gives "Da war nichts Ungelesenes.". The summary is told as it is in
  // both languages, only led by the file name.
  ExpectSaid({
      {Done("message.link", maria), "Gespeichert: Maria auf Signal ist Mama.", "Saved: Maria on Signal is Mama."},
      {Of("message.link", kRejected, maria, "0 chats"), "Einen Chat „Maria“ auf Signal finde ich nicht.",
       "I can't find a chat “Maria” on Signal."},
      {Of("message.link", kRejected, {{"handle", "Maria"}, {"failure", "ambiguous"}}), "Es gibt mehrere Chats „Maria“.",
       "There are several chats “Maria”."},
      {Of("message.link", kError, maria), "Das hat nicht geklappt.", "That didn't work."},
      {Of("message.unlink", kRejected, {{"failure", "not_found"}}),
       "Da ist keine Verknüpfung, die ich vergessen könnte.", "There's no link to forget."},
      {Of("message.unlink", kError), "Das hat nicht geklappt.", "That didn't work."},
      {Of("message.unlink", kInbox), "Das bestätige ich nur im Gespräch. Ich hab's in den Eingangskorb gelegt.",
       "I only confirm that in a conversation. It's in your inbox."},
      {Done("message.mark_read", {{"count", 2}}), "Als gelesen markiert.", "Marked as read."},
      {Done("message.mark_read", {{"count", 0}}), "Da war nichts Ungelesenes.", "There was nothing unread."},
      {Done("message.summarize", {{"filename", "Vertrag.pdf"}, {"summary", "Zwei Jahre."}}), "Vertrag.pdf: Zwei Jahre.",
       "Vertrag.pdf: Zwei Jahre."},
      {Of("message.summarize", kRejected, {{"failure", "not_configured"}}),
       "Dokumente zusammenfassen ist nicht eingerichtet.", "Summarizing documents isn't set up."},
  });
}

// After a "no", or kept for later, an action tells nothing but that.
TEST(Messages, NoResultsOfWhatWasNotDone) {
  // These capabilities have sentences of their own for other outcomes. None of those may be heard
  // once the action was discarded.
  for (const std::string_view capability : {"message.default", "message.link", "message.mark_read", "message.summarize",
                                            "message.unlink", "query.messages"}) {
    // No parameters are passed, so the sentence has to come from the status alone.
    ExpectSaid({{Of(capability, kDiscarded), "Okay, verworfen.", "Okay, cancelled."}});
  }
  // For a query the inbox sentence is the general one, unlike message.unlink above, which adds
  // that it is only confirmed in a conversation.
  ExpectSaid({
      {Of("query.messages", kInbox), "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
      {Of("query.messages", kError), "Die Nachrichten kann ich gerade nicht abrufen.",
       "I can't get your messages right now."},
  });
}

// Covers the questions asked before a message, a reaction or a link is acted on. They have to name
// what the user is agreeing to: recipient, route and text.
TEST(Messages, Questions) {
  // Fixes the status to kClarify, so that the cases below differ only in capability and
  // parameters.
  const auto ask = [](std::string_view capability, Params params) {
    return Of(capability, kClarify, std::move(params));
  };
  // This text has no closing mark, so the question puts a full stop after the quote. "Bist du da?"
  // below brings its own mark and must get no second one.
  const json::Member text{"text", "Bin da"};
  // With "person" set to "group:familie" the group itself is the recipient and is named once; with
  // a person inside a group both are named. "ask" picks the kind of question: "missing" offers the
  // one other route, "route" lets the user choose among the candidates, and "route_missing" adds
  // why the wanted one is out. In message.unlink the linked person goes before "linked_name", so
  // "mama" is told as "Mama" and not "M.". A message.link gets the general question.
  ExpectAsked({
      {ask("message.send", ToMama({text})), "An Mama über WhatsApp: „Bin da“. Senden?",
       "To Mama on WhatsApp: “Bin da”. Send it?"},
      {ask("message.send", ToMama({text, {"reply", "quote"}, {"obvious", true}})), "Antwort an Mama: „Bin da“. Senden?",
       "Reply to Mama: “Bin da”. Send it?"},
      {ask("message.send", ToMama({text, {"group", "Familie"}})), "An Mama in Familie über WhatsApp: „Bin da“. Senden?",
       "To Mama in Familie on WhatsApp: “Bin da”. Send it?"},
      {ask("message.send", ToMama({text, {"group", "Familie"}, {"person", "group:familie"}})),
       "In Familie über WhatsApp: „Bin da“. Senden?", "To Familie on WhatsApp: “Bin da”. Send it?"},
      {ask("message.send", ToMama({{"ask", "missing"}, {"route_missing", "Signal"}})),
       "Mama ist über Signal nicht erreichbar. Über WhatsApp schicken?",
       "Mama isn't reachable on Signal. Send it on WhatsApp?"},
      {ask("message.send", {{"ask", "route"}, {"person", "mama"}, {"candidates", json::Array{"Signal", "SMS"}}}),
       "An Mama über Signal oder SMS?", "To Mama on Signal or SMS?"},
      {ask("message.send", {{"ask", "route"},
                            {"person", "mama"},
                            {"route_missing", "Matrix"},
                            {"candidates", json::Array{"Signal", "SMS"}}}),
       "Mama ist über Matrix nicht erreichbar. Über Signal oder SMS schicken?",
       "Mama isn't reachable on Matrix. Send it on Signal or SMS?"},
      {ask("message.send", ToMama({{"text", "Bist du da?"}})), "An Mama über WhatsApp: „Bist du da?“ Senden?",
       "To Mama on WhatsApp: “Bist du da?” Send it?"},
      {ask("message.react", ToMama({{"emoji", "👍"}})), "Auf die Nachricht von Mama mit 👍 reagieren?",
       "React to Mama's message with 👍?"},
      {ask("message.react", ToMama({{"emoji", "👍"}, {"group", "Familie"}})),
       "Auf die Nachricht von Mama in Familie mit 👍 reagieren?", "React to Mama's message in Familie with 👍?"},
      {ask("message.unlink",
           {{"handle_name", "Maria"}, {"route_label", "Signal"}, {"linked_person", "mama"}, {"linked_name", "M."}}),
       "Die Verknüpfung von Maria auf Signal mit Mama vergessen?", "Forget that Maria on Signal is Mama?"},
      {ask("message.unlink", {{"linked_name", "Mama"}}), "Die Verknüpfung mit Mama vergessen?",
       "Forget the link to Mama?"},
      {ask("message.link", {{"handle", "Maria"}, {"route_label", "Signal"}}), "Soll ich das so machen?",
       "Should I go ahead?"},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
