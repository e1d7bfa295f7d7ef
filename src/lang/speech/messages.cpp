// Chat messages: what became of them, and what is asked before they leave.
#include <algorithm>
#include <concepts>
#include <string_view>

#include "base/contains.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

using core::status::kDone;
using core::status::kDraft;
using core::status::kError;
using core::status::kHandedOver;
using core::status::kInbox;
using core::status::kRejected;

// These belong to chats whatever their parameters. message.send is absent because IsForChats
// decides it by parameters and failure.
constexpr std::string_view kCapabilities[] = {"message.default", "message.link",      "message.mark_read",
                                              "message.react",   "message.summarize", "message.unlink",
                                              "query.messages"};

// What tells that a message was meant for a chat: a parameter, or the kind of its failure.
constexpr std::string_view kChatParams[] = {"ask", "endpoint", "identity_unknown", "route_missing"};
// A message.send with one of these failures counts as a chat message even without a chat
// parameter. Other failures that Message has words for, such as "auth", "offline" or "timeout",
// get there only if a key from kChatParams is present too, for example "endpoint".
constexpr std::string_view kChatFailures[] = {"encrypted", "no_chat", "not_found",   "not_sent",
                                              "private",   "sent",    "unavailable", "unknown_login"};

// Decides whether this code speaks at all. For a message.send one sign is enough, and the mere
// presence of a key counts, whatever its value. Without any sign both entry points return nothing.
bool IsForChats(const core::Action& action) {
  if (action.capability != "message.send") return Contains(kCapabilities, action.capability);
  return std::ranges::any_of(kChatParams, [&](std::string_view key) { return action.params.Has(key); }) ||
         Contains(kChatFailures, action.params.Text("failure"));
}

// Gives nothing where the general sentence of a status says it as well.
class Message final : Grammar {
 public:
  // Members are initialised in the order of their declaration, and later ones read earlier ones:
  // route_ needs label_, and whom_ needs who_ and route_. Reordering the fields would read strings
  // before they exist. whom_ stays empty without a name, even if there is a route, so that Whole
  // still notices the gap.
  Message(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        failure_(params_.Text("failure")),
        label_(params_.Text("route_label")),
        route_(params_.Flag("obvious") ? "" : Led(" über {}", " on {}", label_)),
        who_(params_.Text("person_name").empty() ? Name(params_.Text("person")) : params_.Text("person_name")),
        whom_(who_.empty() ? "" : who_ + route_) {}

  // Refusals come first because they cut across capabilities. After that each capability with its
  // own method ends here, even if that method has nothing to say; only message.send and
  // message.react go on to the status checks below.
  Sentence Said() const {
    if (Sentence refused = Refused()) return refused;
    if (Is("message.default")) return MadeDefault();
    if (Is("message.link")) return Linked();
    if (Is("message.mark_read")) return MarkedRead();
    if (Is("message.summarize")) return Summarized();
    if (Is("message.unlink")) return Unlinked();
    if (Is("query.messages")) return Read();
    if (Ended(kDone)) return Sent();
    if (Ended(kDraft)) return Drafted();
    // Handed over without "interim" means the outcome is open, so the sentence promises neither
    // success nor a later report. With "interim" the next branch does promise one.
    if (Ended(kHandedOver) && !params_.Flag("interim")) {
      return Whole("Die Nachricht an {} ist unterwegs. Ob sie ankommt, weiß ich noch nicht.",
                   "The message to {} is on its way. I don't know yet whether it gets there.", whom_);
    }
    if (Ended(kHandedOver)) {
      return Say("Das dauert noch einen Moment. Ich sag Bescheid, wenn es geklappt hat.",
                 "That takes another moment. I'll let you know once it has worked.");
    }
    if (Ended(kError)) return Failed();
    // Reached when Refused had no sentence, which includes a known failure whose name is missing:
    // "encrypted" without a person ends up here if the status is rejected.
    if (Ended(kRejected)) return Say("Das schicke ich so nicht.", "I won't send that like this.");
    return std::nullopt;
  }

  // An open question in "ask" goes before the capability's own confirmation, since who is meant
  // and which way to take must be settled first. An unknown value of "ask" falls through to the
  // capability.
  Sentence Asked() const {
    const std::string ask = params_.Text("ask");
    if (ask == "same") {
      return Whole("Ist {} auf {} dieselbe Person wie {}?", "Is {} on {} the same person as {}?",
                   params_.Text("similar_name"), params_.Text("similar_label"), who_);
    }
    // One other way is left, so label_ names it and a yes is enough. With several ways "route" is
    // asked instead, and the candidates are listed.
    if (ask == "missing") {
      return Whole("{} ist über {} nicht erreichbar. Über {} schicken?", "{} isn't reachable on {}. Send it on {}?",
                   who_, params_.Text("route_missing"), label_);
    }
    if (ask == "route") {
      const std::string ways = Or(params_.Texts("candidates"));
      const std::string missing = params_.Text("route_missing");
      // The unreachable route is mentioned only if there was one; otherwise the question is just
      // which of the ways to take.
      return missing.empty() ? Whole("An {} über {}?", "To {} on {}?", who_, ways)
                             : Whole("{} ist über {} nicht erreichbar. Über {} schicken?",
                                     "{} isn't reachable on {}. Send it on {}?", who_, missing, ways);
    }
    if (Is("message.default")) {
      return Whole("{} ab jetzt immer über {} schreiben?", "Always write {} on {} from now on?", who_, label_);
    }
    if (Is("message.link")) {
      return Whole("{} auf {} ist {}. Speichern?", "{} on {} is {}. Save that?", params_.Text("handle"), label_,
                   params_.Text("linked_name"));
    }
    if (Is("message.react")) {
      // The emoji's words are preferred because the sentence may be spoken; the sign itself is the
      // fallback.
      const std::string words = params_.Text("emoji_words");
      const std::string emoji = words.empty() ? params_.Text("emoji") : words;
      const std::string group = params_.Text("group");  // all of which sees it
      return group.empty()
                 ? Whole("Auf die Nachricht von {} mit {} reagieren?", "React to {}'s message with {}?", who_, emoji)
                 : Whole("Auf die Nachricht von {} in {} mit {} reagieren?", "React to {}'s message in {} with {}?",
                         who_, group, emoji);
    }
    if (Is("message.unlink")) return AskedToUnlink();
    // Capabilities without a question, such as message.mark_read, end here with nothing.
    return Is("message.send") ? AskedToSend() : std::nullopt;
  }

 private:
  bool Is(std::string_view capability) const { return action_.capability == capability; }
  bool Ended(std::string_view status) const { return action_.status == status; }
  bool HasFailed() const { return Ended(kError) || Ended(kRejected); }

  // Nothing when a value is missing, rather than a broken sentence.
  template <std::same_as<std::string>... V>
  Sentence Whole(Pattern<const V&...> german, Pattern<const V&...> english, const V&... values) const {
    // One empty value is enough to drop the sentence. The constraint admits std::string only, so a
    // literal or a string_view doesn't compile. Where a value may rightly be empty, as route_ may,
    // use Say instead.
    if ((values.empty() || ...)) return std::nullopt;
    return Say(german, english, values...);
  }

  // Speaks only for errors and rejections. The order decides when several signs are present: an
  // unknown identity wins over the failure, and a missing route wins over "configured" and the
  // checks after it. A branch whose name is missing returns nothing at once, and Said then goes on
  // with its own checks.
  Sentence Refused() const {
    if (!HasFailed()) return std::nullopt;
    if (params_.Has("identity_unknown")) {
      return Whole("Ein Konto „{}“ kenne ich nicht.", "I don't know an account called “{}”.",
                   params_.Text("identity_unknown"));
    }
    if (failure_ == "private") {
      return Say("Nachrichten lese und schreibe ich nur für dich, nicht hier.",
                 "I only read and write messages for you, not here.");
    }
    // Uses Say because the name is optional here: without who_ the part "to …" drops out and the
    // sentence still stands.
    if (failure_ == "sent") {
      return Say("Die Nachricht{} ist schon raus, zurückholen kann ich sie nicht.",
                 "The message{} is already out, I can't take it back.", Led(" an {}", " to {}", who_));
    }
    if (failure_ == "not_sent") return Say("Die Nachricht ist gar nicht rausgegangen.", "The message never went out.");
    if (failure_ == "no_chat") return NoChat();
    if (failure_ == "encrypted") {
      return Whole("Der Chat mit {} ist verschlüsselt, das kann ich noch nicht.",
                   "The chat with {} is encrypted, I can't do that yet.", who_);
    }
    if (failure_ == "unknown_login") {
      return Whole("Den Chat mit {} kann ich keinem eingerichteten Konto zuordnen, deshalb schreibe ich dort nicht.",
                   "I can't tell which of your accounts the chat with {} belongs to, so I won't write there.", who_);
    }
    // Holds for every chat capability, so the methods further down needn't handle it.
    if (failure_ == "not_configured") {
      return Is("message.summarize")
                 ? Say("Dokumente zusammenfassen ist nicht eingerichtet.", "Summarizing documents isn't set up.")
                 : Say("Nachrichten sind nicht eingerichtet.", "Messaging isn't set up.");
    }
    if (const std::string missing = params_.Text("route_missing"); !missing.empty()) {
      // Both languages get the values in the same order, and the German pattern swaps them by
      // index: "Eva" and "WhatsApp" give "Über WhatsApp erreiche ich Eva nicht."
      return Is("message.default")
                 ? Whole("Über {1} erreiche ich {0} nicht.", "I can't reach {} on {}.", who_, missing)
                 : Whole("{} ist über {} nicht erreichbar.", "{} isn't reachable on {}.", who_, missing);
    }
    if (failure_ == "configured") {
      return Whole("Wie ich {} schreibe, steht fest in den Einstellungen: über {}.",
                   "The settings say how I write {}: on {}.", who_, label_);
    }
    // For these three, not_found means the message referred to. message.summarize uses the same
    // failure for a document and message.link for a chat, so both must pass through to their own
    // methods.
    const bool answers = Is("message.send") || Is("message.react") || Is("query.messages");
    if (answers && Ended(kRejected) && failure_ == "not_found") {
      return Say("Diese Nachricht habe ich dir gerade nicht vorgelesen.", "I haven't read you that message just now.");
    }
    // Compares only the start of the reason, so whatever follows the prefix doesn't matter.
    // Changing that wording where the reason is set would silently lose this sentence.
    if (action_.reason.starts_with("unknown emoji")) {
      return Say("Dieses Emoji kenne ich nicht.", "I don't know that emoji.");
    }
    return std::nullopt;
  }

  Sentence NoChat() const {
    Sentence said = Whole("Für {} kenne ich noch keinen Chat.", "I don't know a chat with {} yet.", who_);
    // Without a name there is no sentence to extend, so said has to be checked before it is
    // dereferenced below.
    if (!said || !params_.Flag("link_hint")) return said;
    const std::string identity = params_.Text("hint_identity");
    // Takes the first word of the name: "Eva Lang" gives "Eva". A name without a space is kept
    // whole, because find then returns npos. An unknown identity is shown as an ellipsis for the
    // user to fill in.
    return *said + Say(" Du kannst sagen: „{} ist … auf {}“.", " You can say: “{} is … on {}”.",
                       who_.substr(0, who_.find(' ')), identity.empty() ? "…" : identity);
  }

  Sentence MadeDefault() const {
    if (Ended(kDone)) {
      return Whole("Okay, {} schreibe ich ab jetzt über {}.", "Okay, from now on I'll write {} on {}.", who_, label_);
    }
    if (Ended(kInbox)) return LeftForLater();
    // The cast gives both branches one type; a plain string and std::nullopt have none in common.
    // Any other status yields nothing.
    return HasFailed() ? Sentence(Say("Das konnte ich nicht speichern.", "I couldn't save that.")) : std::nullopt;
  }

  // Shared by MadeDefault and Unlinked. Linked has its own wording for the same status.
  std::string LeftForLater() const {
    return Say("Das bestätige ich nur im Gespräch. Ich hab's in den Eingangskorb gelegt.",
               "I only confirm that in a conversation. It's in your inbox.");
  }

  Sentence Linked() const {
    const std::string handle = params_.Text("handle");
    if (Ended(kDone)) {
      return Whole("Gespeichert: {} auf {} ist {}.", "Saved: {} on {} is {}.", handle, label_,
                   params_.Text("linked_name"));
    }
    if (Ended(kInbox)) {
      return Say("Verknüpfungen bestätige ich nur im Gespräch. Ich hab's in den Eingangskorb gelegt.",
                 "I only confirm links in a conversation. It's in your inbox.");
    }
    // An error, or a rejection without a handle, is left to the general sentence.
    if (!Ended(kRejected) || handle.empty()) return std::nullopt;
    // Every rejection that isn't ambiguous and that Refused let pass is told as a chat not found.
    // The label may be empty, in which case the place is left out.
    if (failure_ != "ambiguous") {
      return Say("Einen Chat „{}“{} finde ich nicht.", "I can't find a chat “{}”{}.", handle,
                 Led(" auf {}", " on {}", label_));
    }
    return label_.empty()
               ? Say("Es gibt mehrere Chats „{}“.", "There are several chats “{}”.", handle)
               : Say("Auf {1} gibt es mehrere Chats „{0}“.", "There are several chats “{}” on {}.", handle, label_);
  }

  Sentence Unlinked() const {
    if (Ended(kDone)) return Say("Verknüpfung vergessen.", "Link forgotten.");
    if (Ended(kInbox)) return LeftForLater();
    // By now a rejection can only be told as a missing link; an error gets no sentence of its own.
    if (!Ended(kRejected)) return std::nullopt;
    return Say("Da ist keine Verknüpfung, die ich vergessen könnte.", "There's no link to forget.");
  }

  // The chat itself may be gone by now.
  Sentence AskedToUnlink() const {
    // The stored person goes first and is turned into a name; linked_name only fills in when there
    // is none.
    const std::string person = params_.Text("linked_person");
    const std::string linked = person.empty() ? params_.Text("linked_name") : Name(person);
    const std::string handle = params_.Text("handle_name");
    // Without a handle the link is named by its person alone. If the handle is there but the label
    // is missing, Whole returns nothing rather than falling back to this shorter question.
    if (handle.empty()) return Whole("Die Verknüpfung mit {} vergessen?", "Forget the link to {}?", linked);
    return Whole("Die Verknüpfung von {} auf {} mit {} vergessen?", "Forget that {} on {} is {}?", handle, label_,
                 linked);
  }

  Sentence MarkedRead() const {
    if (HasFailed()) return Say("Das Markieren hat nicht geklappt.", "Marking them didn't work.");
    if (!Ended(kDone)) return std::nullopt;
    // Has to come before the count, so that a dry run never claims that messages were marked.
    if (params_.Flag("dry_run")) {
      return Say("Testmodus: Ich würde die Nachrichten als gelesen markieren.",
                 "Test mode: I would mark them as read.");
    }
    return params_.Int("count") != 0 ? Say("Als gelesen markiert.", "Marked as read.")
                                     : Say("Da war nichts Ungelesenes.", "There was nothing unread.");
  }

  Sentence Summarized() const {
    // Needs both the file name and the summary; if either is empty, nothing is said.
    if (Ended(kDone)) return Whole("{}: {}", "{}: {}", params_.Text("filename"), params_.Text("summary"));
    if (!HasFailed()) return std::nullopt;
    // Refused leaves not_found alone for this capability, so it arrives here, where it means a
    // document. A missing name again gives nothing.
    if (failure_ == "not_found") {
      return Whole("Ich finde kein Dokument von {}.", "I can't find a document from {}.", who_);
    }
    return Say("Das Zusammenfassen hat nicht geklappt.", "The summary didn't work.");
  }

  Sentence Read() const {
    // Passes itself on as the Grammar. The base is private, so this conversion works only inside
    // the class.
    if (Ended(kDone)) return TellMessages(*this, action_, who_);
    if (!HasFailed()) return std::nullopt;
    return Say("Die Nachrichten kann ich gerade nicht abrufen.", "I can't get your messages right now.");
  }

  // Reads the text back before it goes out. Without a recipient Whole returns nothing, so no
  // question is asked about a message to nobody.
  Sentence AskedToSend() const {
    const std::string text = QuotedSentence(params_.Text("text"));
    const std::string person = params_.Text("person");
    if (const std::string group = params_.Text("group"); !group.empty()) {
      // The route is attached to the group here, which is why the sentences below use who_ and not
      // whom_; otherwise it would be heard twice.
      const std::string where = group + route_;
      // A person starting with "group:" is the group itself, so only the group is named. With
      // group "Familie" and route " on WhatsApp" that gives "To Familie on WhatsApp: …", while a
      // real person gives "To Eva in Familie on WhatsApp: …".
      return person.empty() || person.starts_with("group:")
                 ? Whole("In {}: {} Senden?", "To {}: {} Send it?", where, text)
                 : Whole("An {} in {}: {} Senden?", "To {} in {}: {} Send it?", who_, where, text);
    }
    return params_.Has("reply") ? Whole("Antwort an {}: {} Senden?", "Reply to {}: {} Send it?", whom_, text)
                                : Whole("An {}: {} Senden?", "To {}: {} Send it?", whom_, text);
  }

  // Reactions, replies in a thread and messages to a group are told apart in this order, so a
  // thread reply inside a group is told as a thread reply.
  Sentence Sent() const {
    if (Is("message.react")) return Whole("Reaktion an {} geschickt.", "Reacted to {}.", whom_);
    if (params_.Has("thread")) {
      return Whole("Antwort an {} im Thread geschickt.", "Replied to {} in the thread.", who_);
    }
    const std::string group = params_.Text("group");
    // The group is known to be filled here while route_ may be empty, so Say is used; Whole would
    // drop the sentence whenever the route is obvious.
    return group.empty() ? Whole("Nachricht an {} geschickt.", "Message to {} sent.", whom_)
                         : Say("Nachricht in {}{} geschickt.", "Sent to {}{}.", group, route_);
  }

  // Tells as a statement what Asked would put as a question, and says that the message was kept.
  // The dry run is checked first, since its sentence mustn't claim a saved draft.
  Sentence Drafted() const {
    const std::string ask = params_.Text("ask");
    if (params_.Flag("dry_run")) {
      return Whole("Testmodus: Das würde ich {} schicken.", "Test mode: I would send that to {}.", whom_);
    }
    if (ask == "route") {
      return Whole("Ich weiß nicht, über welches Konto ich {} schreiben soll. Die Nachricht liegt als Entwurf bereit.",
                   "I don't know which account to write {} from. The message is saved as a draft.", who_);
    }
    if (ask == "same") {
      return Whole("Ob {} {} ist, frage ich lieber im Gespräch. Die Nachricht liegt als Entwurf bereit.",
                   "I'd rather ask in a conversation whether {} is {}. The message is saved as a draft.",
                   params_.Text("similar_name"), who_);
    }
    if (const std::string missing = params_.Text("route_missing"); !missing.empty()) {
      return Whole("{} ist über {} nicht erreichbar. Die Nachricht liegt als Entwurf bereit.",
                   "{} isn't reachable on {}. The message is saved as a draft.", who_, missing);
    }
    return Whole("Die Nachricht an {} liegt als Entwurf bereit.", "The message to {} is saved as a draft.", whom_);
  }

  // Reached for errors that Refused had no sentence for. What matters is whether the message may
  // have gone out: some failures rule it out, others leave it open, and the wording keeps the two
  // apart. label_ and who_ are named separately, because the network is part of the message here
  // even if its route is obvious.
  Sentence Failed() const {
    if (failure_ == "auth") {
      return Whole("Die Anmeldung bei {} ist abgelaufen. Die Nachricht an {} ist nicht rausgegangen.",
                   "The sign-in to {} expired. The message to {} didn't go out.", label_, who_);
    }
    if (failure_ == "relogin") {
      return Whole(
          "Die Verschlüsselung von {} muss neu eingerichtet werden. Die Nachricht an {} ist nicht rausgegangen.",
          "The encryption of {} has to be set up again. The message to {} did not go out.", label_, who_);
    }
    if (failure_ == "untrusted") {
      return Whole(
          "Im verschlüsselten Chat mit {} ist ein Gerät nicht verifiziert, es könnte die Nachricht nicht lesen. "
          "Ich habe nichts geschickt.",
          "In the encrypted chat with {} a device is not verified and could not read the message. I sent nothing.",
          who_);
    }
    // Must stand before the general "unavailable" branch below. That one names the network, so
    // with an empty label it would say nothing at all.
    if (failure_ == "unavailable" && label_.empty()) {
      return Say("Deine Chats erreiche ich gerade nicht. Ich habe nichts geschickt.",
                 "I can't reach your chats right now. I sent nothing.");
    }
    // Offline means that nothing went out, unlike a timeout. An offline reaction skips this and
    // gets the short sentence further down.
    if (failure_ == "offline" && !Is("message.react")) {
      return Whole("{} ist gerade nicht erreichbar. Die Nachricht an {} ist nicht rausgegangen.",
                   "I can't reach {} right now. The message to {} didn't go out.", label_, who_);
    }
    if (failure_ == "timeout" || failure_ == "unavailable") {  // the answer alone may have been lost
      return Is("message.react")
                 ? Whole("{} antwortet gerade nicht. Ob die Reaktion an {} angekommen ist, weiß ich nicht.",
                         "{} isn't answering. I don't know whether the reaction got through to {}.", label_, who_)
                 : Whole("{} antwortet gerade nicht. Ob die Nachricht an {} rausgegangen ist, weiß ich nicht.",
                         "{} isn't answering. I don't know whether the message to {} went out.", label_, who_);
    }
    if (Is("message.react")) return Say("Die Reaktion hat nicht geklappt.", "The reaction didn't work.");
    // The last resort for any other failure; without a name even this yields nothing.
    return Whole("Die Nachricht an {} ist nicht rausgegangen.", "The message to {} didn't go out.", who_);
  }

  // Both references point into the caller's action, so a Message mustn't outlive it. The functions
  // below use it only as a temporary and return the finished sentence.
  const core::Action& action_;
  const core::Params& params_;
  // Empty if the action has no failure, in which case none of the comparisons match.
  const std::string failure_;
  const std::string label_;  // of the chat's network or account
  const std::string route_;  // " über WhatsApp"; empty where nobody needs to hear it
  // The given person_name, or else the name made from "person"; empty if neither is known.
  const std::string who_;
  const std::string whom_;  // with the route
};

}  // namespace

// Tells the outcome. Nothing comes back both for actions that aren't about chats and for those
// without a sentence of their own, and the caller can't tell the two apart.
Sentence SayMessages(const Grammar& grammar, const core::Action& action) {
  return IsForChats(action) ? Message(grammar, action).Said() : std::nullopt;
}

// Asks before the action is carried out. It shares the check with SayMessages, so question and
// outcome of one action are claimed by the same rule, as long as its parameters still mark it as a
// chat message.
Sentence ConfirmMessage(const Grammar& grammar, const core::Action& action) {
  return IsForChats(action) ? Message(grammar, action).Asked() : std::nullopt;
}

}  // namespace kesp::lang::speech
