// Requests about chat messages: what is new, reading, reacting, whose address is whose.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/expression.h"
#include "core/intent.h"
#include "lang/requests/emoji.h"
#include "lang/requests/expressions.h"
#include "lang/requests/names.h"

namespace kesp::lang::requests {

// The names and other names of the user's own messaging accounts, in lower case.
using Identities = std::vector<std::string>;

// In the order in which they are tried. Groups: "s" new or unread, "p" a person, in `any` and `read` perhaps an
// account, "a" an account, "all", "o" which of a list, "x" what is reacted to, "e" an emoji in words, "h" a handle.
struct MessageWords {
  Phrases correction;  // of oneself: no request at all

  Phrases mine;             // "welche neuen Nachrichten hab ich"
  Phrases any;              // "gibt es neue Nachrichten von p"
  Phrases read;             // "lies alle Nachrichten von p vor"
  Phrases read_account;     // "lies die a-Nachrichten vor", "gibt es neue a-Nachrichten"
  Phrases lately;           // "was hat p auf a geschrieben"
  Phrases latest;           // "was hat p zuletzt auf a geschrieben"
  Phrases again;            // "lies die zweite nochmal vor"
  Phrases react;            // "reagiere auf x mit e"
  Phrases mark_read;        // "markiere die Nachrichten von p als gelesen"
  Phrases summarize;        // "fass das Dokument von p zusammen"
  Phrases link;             // "p ist h auf a"
  Phrases unlink;           // "vergiss die Verknüpfung mit p"
  Phrases default_network;  // "schreib p ab jetzt per a"
  Phrases send_emoji;       // "schick p ein e"
  Phrases thank;            // "sag p t", where t is a mere thanks, which elsewhere is for kesp

  Phrases ordinal;   // what x may be: "die zweite Nachricht"
  Phrases whose;     // or "ps Nachricht", "die Nachricht von p"
  Phrases question;  // a question, an order or what is denied links nothing

  NameWords names;
  Phrases joined;  // a person "p" and an account "a", or the other way round: "Anna auf WhatsApp"

  std::vector<std::string_view> unread;  // how words for unread begin
  std::vector<std::string_view> scopes;  // in place of an account: "neuen"
  bool text_is_network = true;           // "text" alone means SMS
  const EmojiWords* emoji = nullptr;
};

// The request's intent: "query.messages", or one of those that begin with "message.".
std::optional<core::Intent> MessageRequest(const Sentence& sentence, const Identities& identities,
                                           const MessageWords& words);

// Whether the phrase names a messaging network or ends in one of the user's accounts.
bool NamesAccount(std::string_view phrase, const Identities& identities, const MessageWords& words);

// Parts of a message request that are no part of the message: "…, mit einem Herz", "von meinem Geschäftskonto", "auf
// WhatsApp".
struct ViaWords {
  Phrases trailing_emoji;  // "e" an emoji in words; "n" one that counts only by its full name
  Phrases message;         // how a message begins that stands behind no colon or comma
  std::string lead;        // an expression for what stands before an account or a network
  std::string tail;        // and one for what may be joined to its name
  const EmojiWords* emoji = nullptr;
};

// Takes such parts off. Any thread may use it at any time; the words must outlive it.
class MessageVia final {
 public:
  struct Split {
    std::string rest;
    std::map<std::string, std::string> spans;  // "emoji", and "identity" or "channel"; at least one
  };

  MessageVia(const ViaWords& words, Identities identities);

  // Nothing when there is no such part.
  std::optional<Split> Take(const Sentence& sentence) const;

 private:
  struct Way {
    std::string_view slot;
    std::unique_ptr<const Expression> expression;
  };

  void Add(std::string_view slot, std::vector<std::string> names);
  std::string_view Request(const Sentence& sentence) const;

  const ViaWords& words_;
  std::vector<Way> ways_;  // the first one that a request names counts
};

}  // namespace kesp::lang::requests
