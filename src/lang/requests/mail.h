// Requests about the user's mail: what is new, reading, answering, writing, searching. One recogniser for every
// language; what it listens for is the language's own.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/expression.h"
#include "core/intent.h"
#include "lang/requests/expressions.h"
#include "lang/requests/mail_questions.h"

namespace kesp::lang::requests {

// What a search asks for. Each takes what it matched out of the text, but for its group "rest"; the next is tried on
// what is left. Group "v" is what is sought.
struct MailSearchWords {
  Phrases when;        // "seit letzter Woche"
  Phrases attachment;  // "mit PDF-Anhang"
  Phrases unread;
  Phrases label;
  Phrases subject;
  Phrases other_time;  // what `when` does not know of a time: nothing was understood
  Phrases from;
  Phrases to;
  Phrases about;
};

// In the order in which they are tried. Groups: "s" new or unread, "p" a person, "o" which mail of a list, "rest" the
// text, "pr" a pronoun; in `again` "b" is one that may mean something else than mail; in `forward` "f" is whose mail;
// in `compose` "s" is the subject; in `search` "u" is unread, and "c" asks only how many.
struct MailWords {
  Phrases correction;           // of oneself: no request at all
  Phrases polite;               // "kannst du mir rest vorlesen"
  std::string_view plain[2];    // what stands around the rest in plain words: "lies … vor"
  MailQuestionWords questions;  // asked first; what they leave, and is still a question, last

  Phrases again;         // "lies die Mail vor", "lies sie nochmal"
  Phrases any;           // "hab ich neue Mails von p"
  Phrases read;          // "lies die neuen Mails von p vor"
  Phrases wrote;         // "was hat p geschrieben"
  Phrases latest;        // "lies die letzte Mail von p vor"
  Phrases ordinal;       // "und die zweite"
  Phrases date;          // "wann kam die zweite", "wann kam die Mail von p"
  Phrases forward;       // "leite sie an p weiter: …"
  Phrases reply;         // "antworte auf die Mail von p, dass …"
  Phrases reply_heard;   // "antworte ihm: …", "antworte auf die zweite": a mail or a message
  Phrases compose;       // "schreib eine Mail an p: …"
  Phrases compose_open;  // "schreib p eine Mail", and the text is still to come
  Phrases task;          // of those, what may also be a task to note: "Mail an p schreiben"
  Phrases search;        // "such Mails …"
  MailSearchWords criteria;

  Phrases second_command;  // a text that goes on with one is not sent: "…, dass ich krank bin, und sag den Termin ab"
  Phrases several_people;  // what begins with several names, or is them: nobody knows whom a text is for

  Phrases names_mail;  // in `ordinal` and `date`: nothing else is meant
  Phrases follow_up;   // in `ordinal`: the next one of what was just read

  std::vector<std::string_view> unread;   // how words for unread begin
  std::string_view this_mail;             // the ordinal of the mail under discussion
  std::string mailbox_lead;               // an expression for what stands before the name of a mailbox
  std::string sender_lead;                // and before one from which a mail goes
  std::vector<std::string_view> clauses;  // open reported speech: "dass"
};

// The request's intent: "query.mail", "mail.search", "mail.ask", "mail.reply", "mail.forward" or "mail.compose".
std::optional<core::Intent> MailRequest(const Sentence& sentence, const MailWords& words);

// The same where the user has several mailboxes. What is read, sought or asked may name one of them, and so may a new
// mail; then the intent has it as "account": "Hab ich neue Mails im Verein?", "Schreib Anna eine Mail vom Verein"
class MailRequests final {
 public:
  // The words must outlive this object. Any thread may use it at any time.
  MailRequests(const MailWords& words, std::vector<std::string> mailboxes);

  std::optional<core::Intent> Find(const Sentence& sentence) const;

 private:
  std::optional<core::Intent> Written(const Sentence& sentence) const;

  const MailWords& words_;
  std::unique_ptr<const Expression> mailbox_;  // null where there is only one
  std::unique_ptr<const Expression> sender_;   // likewise
};

}  // namespace kesp::lang::requests
