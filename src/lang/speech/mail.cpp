// The user's mail: what became of a request, and what is asked before a mail leaves.
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

using core::status::kDiscarded;
using core::status::kDone;
using core::status::kDraft;
using core::status::kError;
using core::status::kHandedOver;
using core::status::kInbox;
using core::status::kRejected;

// Both entry points check this list first; an action of any other capability gets nothing from
// them, whatever its status or parameters.
constexpr std::string_view kCapabilities[] = {"mail.ask",    "mail.compose", "mail.forward", "mail.reply",
                                              "mail.search", "query.mail",   "share.self"};

// By the capability that writes a mail.
constexpr Phrase kKinds[] = {
    {"mail.compose", "Mail", "Email"},
    {"mail.forward", "Weiterleitung", "Forward"},
    {"mail.reply", "Antwort", "Reply"},
};

// By the kind of failure.
constexpr Phrase kFailures[] = {
    {"auth", "Die Anmeldung beim Postfach ist abgelaufen.", "The mailbox login has expired."},
    {"credit", "Das Guthaben beim Modellanbieter ist aufgebraucht.", "The credit at the model provider is used up."},
    {"empty_query", "Wonach soll ich suchen?", "What should I search for?"},
    {"end", "Das war die letzte.", "That was the last one."},
    {"no_context", "Welche Mail meinst du? Ich habe gerade keine vorgelesen.",
     "Which email do you mean? I haven't read one out."},
    {"not_configured", "Mail ist bei mir nicht eingerichtet.", "Mail isn't set up."},
    {"not_found", "Die Mail finde ich nicht mehr.", "I can't find that email anymore."},
    {"not_sent", "Die Mail ist gar nicht rausgegangen.", "The email never went out."},
    {"private", "Mails lese und schreibe ich nur für dich, nicht hier.",
     "I only read and write mail for you, not here."},
    {"rate_limited", "Das Postfach bremst gerade – zu viele Anfragen.",
     "The provider is rate limiting right now – too many requests. Try again in a moment."},
    {"sent", "Die Mail ist schon raus, zurückholen kann ich sie nicht.",
     "The email is already out, I can't take it back."},
    {"too_few", "So viele Mails waren es nicht.", "There weren't that many emails."},
    {"unavailable", "Das Postfach antwortet gerade nicht.", "The mailbox isn't answering right now."},
    {"unverified", "Das schicke ich so nicht: der Empfänger oder der Verlauf passt nicht.",
     "I won't send that: the recipient or the thread doesn't match."},
    {"when", "Den Zeitraum verstehe ich nicht.", "I don't understand that time range."},
};

// Where a question failed, that may also lie at the language model.
constexpr Phrase kQuestionFailures[] = {
    {"not_configured", "Fragen zum Postfach brauchen ein Sprachmodell für Mail, das ist nicht eingerichtet.",
     "Questions about your mailbox need a language model for mail, and none is set up."},
    {"rate_limited",
     "Der Modellanbieter oder das Postfach bremst gerade – zu viele Anfragen. Versuch es gleich nochmal.",
     "The provider is rate limiting right now – too many requests. Try again in a moment."},
    {"unavailable", "Das Sprachmodell oder das Postfach antwortet gerade nicht.",
     "The language model or the mailbox isn't answering right now."},
};

// Where the last answer was to go to the user's phone.
constexpr Phrase kSharingFailures[] = {
    {"not_configured", "Zu deinem Handy ist kein Kanal eingerichtet.", "There's no channel to your phone set up."},
    {"nothing", "Was soll ich dir schicken? Ich habe gerade nichts gesagt, was ich schicken könnte.",
     "What should I send you? I haven't said anything I could send."},
    {"private", "Das schicke ich nur dir, nicht von hier aus.", "I only send that to you, not from here."},
};

// Gives nothing where the general sentence of a status says it as well.
class Mail final : Grammar {
 public:
  // Holds references into the action, so it must not outlive it. The kind of mail is found by
  // capability: "mail.reply" gives "Antwort" or "Reply", while "mail.search" is in no row and
  // leaves it empty. That emptiness is how the methods tell the capabilities that write a mail
  // from the others.
  Mail(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        written_(Find(kKinds, action.capability)),
        recipient_(params_.Text("to_name")) {}

  // The order of the checks decides. Sharing comes first, as it has failure sentences of its own;
  // failures come before the sentences of written mails; and what is left at the end is a question
  // or a search, told by TellMail from the mailbox's contents.
  Sentence Said() const {
    if (Is("share.self")) return Shared();
    if (Ended(kError) || Ended(kRejected)) return Failed();
    // A question that was handed over is left out here, because TellMail has a sentence of its own
    // for it: that the whole mailbox is being searched now.
    if (Ended(kHandedOver) && !Is("mail.ask")) {
      return Say("Das dauert gerade länger. Ich sag dir Bescheid.", "That's taking longer. I'll let you know.");
    }
    // Must stay before the check for kDiscarded: a dropped mail is told as "Okay, verworfen.", and
    // only what writes no mail gets the bare "Okay."
    if (!written_.empty()) return Written();
    if (Ended(kDiscarded)) return "Okay.";
    // Only "mail.ask" can still be handed over at this point. With any other status, such as
    // kInbox, there are no results to tell, so nothing is returned.
    const bool is_told = Ended(kDone) || Ended(kHandedOver);
    return is_told ? Sentence(TellMail(*this, action_)) : std::nullopt;
  }

  // Doesn't look at the status; the caller decides that a question is due. An offer goes before a
  // choice of candidates, and both go before the reading back of a mail.
  Sentence Asked() const {
    const std::string offer = params_.Text("offer");
    if (offer == "deep") {
      return Say("Soll ich das ganze Postfach gründlich durchsuchen?", "Shall I search the whole mailbox thoroughly?");
    }
    if (offer == "full") return Say("Soll ich dir die ganze Mail vorlesen?", "Shall I read you the whole email?");
    const std::vector<std::string> candidates = params_.Texts("candidates");
    // A single candidate leaves no choice and falls through to the checks below.
    if (candidates.size() > 1) {
      const std::string person = params_.Text("person_spoken");
      // The question about addresses fits only where a mail is being written to a person the user
      // named. With "senders" set, or for a search, the same candidates give "Meinst du Eva
      // (a.example) oder Eva (b.example)?"
      return written_.empty() || person.empty() || params_.Flag("senders")
                 ? Say("Meinst du {}?", "Do you mean {}?", Or(candidates))
                 : Say("Für {} kenne ich mehrere Adressen: {}. Welche?",
                       "I know several addresses for {}: {}. Which one?", person, Or(candidates));
    }
    // Without a kind of mail or a recipient there is nothing to read back. For "mail.search"
    // without parameters the test expects the general "Soll ich das so machen?"
    if (written_.empty() || recipient_.empty()) return std::nullopt;
    return params_.Has("failure") ? TryAgain() : ReadBack();
  }

 private:
  bool Is(std::string_view capability) const { return action_.capability == capability; }
  bool Ended(std::string_view status) const { return action_.status == status; }

  // Knows the statuses done, draft, error and rejected; for the rest it returns nothing.
  Sentence Shared() const {
    if (Ended(kDone)) return Say("Hab ich dir aufs Handy geschickt.", "I've sent it to your phone.");
    if (Ended(kDraft)) {
      return Say("Testmodus: Das würde ich dir jetzt aufs Handy schicken.",
                 "Test mode: I would send that to your phone now.");
    }
    if (!Ended(kError) && !Ended(kRejected)) return std::nullopt;
    // Looks only in the table for sharing, as the general one speaks of the mailbox. So
    // "unavailable" finds no row here and ends in "Das konnte ich dir gerade nicht schicken."
    const std::string why = Find(kSharingFailures, params_.Text("failure"));
    return why.empty() ? Say("Das konnte ich dir gerade nicht schicken.", "I couldn't send that to you right now.")
                       : why;
  }

  // Not only for failed actions: Written puts its sentence before that of the inbox, and TryAgain
  // before its question. Nothing comes back only for a rejected action that writes no mail and
  // whose failure has no sentence.
  Sentence Failed() const {
    std::string failure = params_.Text("failure");
    // Must come before the tables are searched, as none of them has a row for "timeout".
    if (failure == "timeout") failure = "unavailable";
    if (failure == "no_address") return NoAddress();
    if (const std::string account = params_.Text("account_spoken"); failure == "no_account" && !account.empty()) {
      return Say("Ein Mailkonto „{}“ kenne ich nicht.", "I don't know a mail account \"{}\".", account);
    }
    // For a question the special table goes first, since the language model may be at fault too.
    // It has three rows, so "not_found" finds nothing there and gets its sentence from the general
    // table.
    std::string why = Is("mail.ask") ? Find(kQuestionFailures, failure) : "";
    if (why.empty()) why = Find(kFailures, failure);
    if (!why.empty()) return why;
    if (!Ended(kRejected)) return Say("Das hat beim Postfach nicht geklappt.", "That didn't work with the mailbox.");
    return written_.empty() ? std::nullopt : Sentence(Say("Das schicke ich so nicht.", "I won't send that."));
  }

  // Of the person to whom the user wants to write, or of a mail's sender, who cannot be answered.
  std::string NoAddress() const {
    // The name the user spoke wins over the sender of the original mail. If both are empty, Led
    // drops that part and the sentence stays whole: "Ich finde keine Mailadresse."
    const std::string person = params_.Text("person_spoken");
    return Say("Ich finde keine Mailadresse{}. Ich rate keine Adressen.",
               "I can't find an email address{}, and I don't guess addresses.",
               Led(" von {}", " for {}", person.empty() ? params_.Text("original_from") : person));
  }

  Sentence Written() const {
    if (Ended(kDone)) {
      if (Is("mail.forward")) return Led("An {} weitergeleitet.", "Forwarded to {}.", recipient_);
      return Say("{}{} geschickt.", "{} sent{}.", written_, Led(" an {}", " to {}", recipient_));
    }
    if (Ended(kDraft)) return Drafted();
    if (Ended(kDiscarded)) return Say("Okay, verworfen.", "Okay, dropped.");
    // A status not handled up to here, such as kClarify, gives no sentence.
    if (!Ended(kInbox)) return std::nullopt;
    // The reason ends in a blank because the next sentence is appended directly. With the status
    // kInbox Failed always has a sentence, if only the general one about the mailbox.
    const std::string why = params_.Has("failure") ? Failed().value_or("") + " " : "";
    if (!recipient_.empty()) {
      return why + Say("Die Mail an {} ist nicht rausgegangen. Ich hab sie in den Eingangskorb gelegt.",
                       "The email to {} wasn't sent. I put it in your inbox.", recipient_);
    }
    // Reached only without a recipient. That the parameter is there is enough, its entries aren't
    // counted, and the reason of a failure is not told in this case.
    return params_.Has("candidates")
               ? Say("Für diese Person kenne ich mehrere Adressen. Das kläre ich lieber im Gespräch, ich hab's in den "
                     "Eingangskorb gelegt.",
                     "I know several addresses for this person; I'd rather ask in a conversation, so it's in your "
                     "inbox.")
               : why + Say("Ich hab's in den Eingangskorb gelegt.", "I put it in your inbox.");
  }

  // The status kDraft stands for two things: a draft that lies in the mailbox, or, with "dry_run",
  // a test in which nothing but the intention is told.
  std::string Drafted() const {
    const std::string whom = Led(" an {}", " to {}", recipient_);
    if (!params_.Flag("dry_run")) {
      return Say("Die Mail{} liegt als Entwurf in deinem Postfach.", "The email{} is saved as a draft in your mailbox.",
                 whom);
    }
    // Always German, as only the German pattern has a second placeholder. The English one takes
    // the recipient and leaves this argument unused.
    const std::string_view how = IsForDrafts() ? "als Entwurf speichern" : "schicken";
    return Say("Testmodus: Die Mail{} würde ich jetzt {}.", "Test mode: I would now handle the email{}.", whom, how);
  }

  bool IsForDrafts() const { return params_.Text("deliver") == "draft"; }

  // The whole mail, before it leaves.
  std::string ReadBack() const {
    // Limits the text only; subject and address are read in full. A text of 100 times "Hallo" is
    // cut after 66 words: they take 395 characters with their blanks, and a 67th would make it
    // 401.
    constexpr size_t kLongest = 400;
    const std::string address = params_.Text("to");
    const bool is_named = !text::EqualIgnoringCase(address, recipient_);
    // Made one line before it is cut, so that line breaks don't count as they stand. A text of
    // nothing but blanks and breaks becomes empty, and its part is left out below.
    const std::string text = text::Truncate(text::OneLine(params_.Text("text")), kLongest);
    return Joined(
        {Say("{} an {}{}.", "{} to {}{}.", written_, recipient_, is_named ? Led(", {}", ", {}", Aloud(address)) : ""),
         Led("Vom Postfach „{}“.", "From the mailbox \"{}\".", params_.Text("mailbox")),
         Led("Betreff: „{}“.", "Subject: \"{}\".", params_.Text("subject")), Led("Text: „{}“.", "Text: \"{}\".", text),
         params_.Flag("signature") ? Say("Mit deiner Signatur.", "With your signature.") : "",
         IsForDrafts() ? Say("Als Entwurf speichern?", "Save it as a draft?") : Say("Senden?", "Send it?")});
  }

  std::string TryAgain() const {
    return Joined({Failed().value_or(""), Say("Soll ich es noch einmal versuchen?", "Shall I try again?")});
  }

  // "anna at firma punkt example".
  std::string Aloud(std::string_view address) const {
    std::string spoken;
    for (const char c : address) {
      if (c == '@') {
        spoken += " at ";
      } else if (c == '.') {
        spoken += Say(" punkt ", " dot ");
      } else {
        spoken += c;
      }
    }
    return spoken;
  }

  const core::Action& action_;
  // Must stay declared before recipient_, which is read from it: members are initialized in the
  // order of their declaration.
  const core::Params& params_;
  const std::string written_;  // the kind of mail; empty for what writes none
  const std::string recipient_;
};

}  // namespace

// The object lives only for this call, so its references into the action hold.
Sentence SayMail(const Grammar& grammar, const core::Action& action) {
  return Contains(kCapabilities, action.capability) ? Mail(grammar, action).Said() : std::nullopt;
}

Sentence ConfirmMail(const Grammar& grammar, const core::Action& action) {
  return Contains(kCapabilities, action.capability) ? Mail(grammar, action).Asked() : std::nullopt;
}

}  // namespace kesp::lang::speech
