// Received chat messages, read out.
#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "lang/speech/sentences.h"
#include "messaging/chat.h"

namespace kesp::lang::speech {
namespace {

// What somebody sent, by the kind of message.
constexpr Phrase kSent[] = {
    {"audio", "eine Audiodatei", "an audio file"},
    {"document", "ein Dokument", "a document"},
    {"image", "ein Bild", "a photo"},
    {"location", "einen Standort", "a location"},
    {"sticker", "einen Sticker", "a sticker"},
    {"text", "eine Nachricht", "a message"},
    {"video", "ein Video", "a video"},
    {"voice", "eine Sprachnachricht", "a voice message"},
};

// What was blanked out of a message.
constexpr Phrase kSecrets[] = {
    {"card", "eine Kartennummer", "a card number"},    {"code", "einen Code", "a code"},
    {"iban", "eine Kontonummer", "an account number"}, {"key", "einen Schlüssel", "a key"},
    {"password", "ein Passwort", "a password"},        {"token", "einen Zugangsschlüssel", "an access token"},
};

// Why a message could not be decrypted; its sender's name comes first.
constexpr Phrase kUndecryptable[] = {
    {"before_device", "hat eine verschlüsselte Nachricht von vor meiner Einrichtung, die kann ich nicht lesen.",
     "has an encrypted message from before I was set up; I can't read it."},
    {"no_key", "hat eine verschlüsselte Nachricht geschickt, den Schlüssel dafür habe ich noch nicht bekommen.",
     "sent an encrypted message; I haven't received its key yet."},
    {"reset",
     "hat eine verschlüsselte Nachricht geschickt. Die Verschlüsselung muss neu eingerichtet werden, bis dahin kann "
     "ich sie nicht lesen.",
     "sent an encrypted message. The encryption has to be set up again; until then I can't read it."},
    {"unverified",
     "hat eine verschlüsselte Nachricht geschickt, die ich nicht lesen kann: Mein Gerät ist noch nicht verifiziert.",
     "sent an encrypted message I can't read: my device isn't verified yet."},
};

// Blanked out secrets are "[…]".
std::string Heard(std::string_view text) { return text::Without(text::Trim(text), "[…]"); }

// Half a second counts as one.
int64_t Seconds(Duration span) { return (span / std::chrono::milliseconds(500) + 1) / 2; }

// Words received chats for reading aloud. Said picks the part to read and lets Chat word each
// group in turn; Chat builds every message from Message and Secrets and adds the network where a
// name alone would mislead. Grammar is the base class so that all of them reach the phrases in the
// user's language directly. Pieces may be empty, as Secrets is for most messages, and are still
// handed to Joined.
class Received final : Grammar {
 public:
  Received(const Grammar& grammar, const core::Params& params)
      : Grammar(grammar),
        params_(params),
        scope_(params.Text("scope")),
        chats_(params.List<messaging::Group>("groups")) {}

  // The sender serves only the case that nothing is there; otherwise the names come from the chats
  // themselves.
  std::string Said(const std::string& sender) const {
    if (chats_.empty()) return None(sender);
    const Excerpt part(chats_, params_);
    // The overview belongs before the first part only, and a single chat needs none. Parts read
    // later have an offset above zero and go straight to the messages.
    std::string said = params_.Int("offset") == 0 && chats_.size() > 1 ? Overview() : "";
    // A direct message right after a group would sound as if it were written in that group, so
    // Chat has to know what came before.
    bool was_group = false;
    for (const messaging::Group& chat : part.items) {
      said = Joined({said, Chat(chat, was_group)});
      // Set after the call, because Chat must still see the kind of the previous chat.
      was_group = chat.endpoint.group;
    }
    return part.has_more ? Joined({said, Say("Soll ich weiterlesen?", "Shall I go on?")}) : said;
  }

 private:
  std::string None(const std::string& sender) const {
    if (!sender.empty()) {
      // The space is part of the word, so that any other scope leaves no gap: "keine neue
      // Nachricht" or just "keine Nachricht".
      const std::string which = scope_ == "new"      ? Say("neue ", "new ")
                                : scope_ == "unread" ? Say("ungelesene ", "unread ")
                                                     : "";
      // A person that starts with "group:" is a chat, so it is "in" and not "from". The English
      // pattern swaps the numbers because there the name comes last.
      return params_.Text("person").starts_with("group:")
                 ? Say("In {} ist keine {}Nachricht da.", "There's no {1}message in {0}.", sender, which)
                 : Say("Von {} ist keine {}Nachricht da.", "There's no {1}message from {0}.", sender, which);
    }
    return scope_ == "unread" ? Say("Keine ungelesenen Nachrichten.", "No unread messages.")
                              : Say("Keine neuen Nachrichten.", "No new messages.");
  }

  std::string Overview() const {
    int64_t count = 0;
    // Counts what will not be read out as well: a chat with 2 items and 3 more, and another with 4
    // hidden, make 9.
    for (const messaging::Group& chat : chats_) count += std::ssize(chat.items) + chat.more + chat.hidden;
    return Say("{} {}Nachrichten in {} Chats.", "{} {}messages in {} chats.", count, Led("{} ", "{} ", Scope(scope_)),
               chats_.size());
  }

  std::string Chat(const messaging::Group& chat, bool follows_group) const {
    // Hidden messages cannot be read, so such a chat gets this one sentence, and its items and
    // older messages are left out.
    if (chat.hidden > 0) return Hidden(chat);
    std::string said = chat.endpoint.group ? "In " + chat.label + ":" : "";
    std::string network = Network(chat, follows_group);
    for (const messaging::Item& item : chat.items) {
      const std::string name = item.name.empty() ? Say("Jemand", "Someone") : item.name;
      said = Joined({said, Message(name + network, item), Secrets(item)});
      // The network is said once, with the first message: "Anna auf Telegram: …", then only "Anna:
      // …".
      network.clear();
    }
    if (chat.more == 0) return said;
    return Joined({said, chat.more == 1 ? Say("Und eine ältere.", "And one older one.")
                                        : Say("Und {} ältere.", "And {} older ones.", chat.more)});
  }

  std::string Hidden(const messaging::Group& chat) const {
    // The German verb changes with the number, "ist eine" but "sind 3", so it belongs to this
    // part; the English "has" stays in the sentence around it.
    const std::string what = chat.hidden == 1
                                 ? Say("ist eine ungelesene Nachricht", "one unread message")
                                 : Say("sind {} ungelesene Nachrichten", "{} unread messages", chat.hidden);
    return Say("Im verschlüsselten Chat mit {} {}, die kann ich noch nicht lesen.",
               "The encrypted chat with {} has {} I can't read yet.", chat.label, what);
  }

  // For the first message where another chat has the same name, or it would seem to stand in the group before it. A
  // group's names its writers alone.
  std::string Network(const messaging::Group& chat, bool follows_group) const {
    // The chat finds itself as well, so a count of 1 means that no other has its label. All chats
    // are searched, also those outside the part now read.
    const bool is_alone = std::ranges::count(chats_, chat.label, &messaging::Group::label) == 1;
    return (is_alone && !follows_group) || chat.endpoint.group
               ? ""
               : Led(" auf {}", " on {}", Channel(chat.endpoint.network));
  }

  std::string Secrets(const messaging::Item& item) const {
    std::vector<std::string> secrets;
    for (const std::string& kind : item.secrets) {
      // A kind without a phrase is passed over, so it is not announced at all.
      if (std::string secret = Find(kSecrets, kind); !secret.empty()) secrets.push_back(std::move(secret));
    }
    return Led("Die Nachricht enthält {}, das lese ich nicht vor.", "The message contains {}, which I won't read out.",
               And(secrets));
  }

  std::string Message(const std::string& name, const messaging::Item& item) const {
    const messaging::Message& message = item.message;
    // A message without a kind is treated as text.
    const std::string_view kind = message.kind.empty() ? "text" : std::string_view(message.kind);
    const std::string text = Heard(message.text);
    // A text of nothing but blanked out secrets is empty once Heard has removed the marks. It
    // falls through to "hat eine Nachricht geschickt", and Secrets then tells what was in it.
    if (kind == "text" && !text.empty()) return Say("{}: „{}“", "{}: “{}”", name, text);
    if (kind == "undecryptable") return Joined({name, Undecryptable(message.undecryptable)});
    if (kind == "voice") {
      const std::string words = Heard(item.transcript);
      if (!words.empty()) return Say("Sprachnachricht von {}: „{}“", "Voice message from {}: “{}”", name, words);
      const int64_t seconds = Seconds(message.duration);
      // The length is a fallback for a missing transcript. 1.5 seconds are 3 halves, (3 + 1) / 2 =
      // 2, and are told; 1.4 seconds are 2 halves, (2 + 1) / 2 = 1, and go to the general
      // sentence. So the plural "Sekunden" is right whenever it is said.
      if (seconds > 1) {
        return Say("{} hat eine Sprachnachricht geschickt, {} Sekunden.", "{} sent a voice message, {} seconds.", name,
                   seconds);
      }
    }
    const std::string sent = Find(kSent, kind);
    // A file name is told for documents and for kinds without a phrase, which are called "eine
    // Datei". It takes the place of the caption; a photo has its caption quoted and its file name
    // left out.
    const bool has_title = !message.filename.empty() && (sent.empty() || kind == "document");
    return Say("{} hat {} geschickt{}.", "{} sent {}{}.", name, sent.empty() ? Say("eine Datei", "a file") : sent,
               has_title ? ": " + message.filename : Led(": „{}“", ": “{}”", Heard(message.caption)));
  }

  // Only the rest of the sentence, as Message puts the name before it. An unknown or empty reason
  // gets the general wording.
  std::string Undecryptable(std::string_view reason) const {
    const std::string known = Find(kUndecryptable, reason);
    return known.empty() ? Say("hat eine verschlüsselte Nachricht geschickt, die ich nicht lesen kann.",
                               "sent an encrypted message I can't read.")
                         : known;
  }

  // Only a reference, so the parameters must outlive this object. TellMessages builds it and uses
  // it up within one expression.
  const core::Params& params_;
  const std::string scope_;
  // All chats and not just the part being read, since Overview counts them all and Network
  // compares their labels.
  const std::vector<messaging::Group> chats_;
};

}  // namespace

// A reading that has ended is answered before the chats are looked at; otherwise an empty list
// would be told as "Keine neuen Nachrichten."
std::string TellMessages(const Grammar& grammar, const core::Action& action, const std::string& sender) {
  if (action.params.Flag("ended")) return "Okay.";
  return Received(grammar, action.params).Said(sender);
}

}  // namespace kesp::lang::speech
