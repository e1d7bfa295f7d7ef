// Questions that the user's mail answers, and the wish to have an answer on one's own phone.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "core/intent.h"
#include "lang/requests/expressions.h"
#include "lang/requests/names.h"

namespace kesp::lang::requests {

// In the order in which they are tried. Groups: "i" important, "p" a person or company, "f" what is looked up, "q" the
// question inside a request.
struct MailQuestionWords {
  Phrases share_suffix;  // "…, und schick es mir aufs Handy"; its first group is the question
  Phrases mail_word;     // "mails", "postfach"

  Phrases overview;         // "was ist neu im Postfach"
  Phrases read_whole;       // "lies die von p ganz vor"
  Phrases read_from;        // "lies die Mail von p vor", "was steht in der Mail von p"
  Phrases fact;             // "wie ist die Adresse von p, schau in den Mails nach"
  Phrases look_and_ask;     // "schau in die Mail von p und sag mir, q"
  Phrases look_in_mails;    // "schau in meinen Mails nach, q"
  Phrases wants;            // "was will p in der letzten Mail von mir"
  Phrases look_attachment;  // "schau in den Anhang und sag mir, q"
  Phrases in_attachment;    // "was steht im Anhang"
  Phrases question_word;    // only then the next two count, and a free question whose answer is to be shared
  Phrases in_mail_from;     // "… in der Mail von P"
  Phrases in_mail;          // "… in der Mail"
  Phrases document;         // makes a question one about an attachment

  std::string_view attachment_question;  // asked when only the attachment was named
  bool share_before_attachment = false;  // the order of the two features after `look_and_ask`

  // "address", "phone", "iban", or empty for what is none of these. The word is in lower case.
  std::string_view (*fact_kind)(std::string_view word) = nullptr;

  // A free question: it starts like one, and somebody's answer, a mail word, or something ordered from a named party
  // is asked for.
  Phrases question_start;
  Phrases no_mail;  // in a question that only seems to ask for a mail: "Where did I put the mailbox key?"
  Phrases answered;
  Phrases business;
  Phrases named_party;

  std::vector<std::string_view> overview_words;  // a question of these alone asks for an overview

  NameWords names;
};

// A request whose answer stands in a mail; MailRequest asks it first.
std::optional<core::Intent> MailQuestion(const Sentence& sentence, const MailQuestionWords& words);

// A question about the content of mail in none of the forms above.
std::optional<core::Intent> FreeMailQuestion(const Sentence& sentence, const MailQuestionWords& words);

// "Schick mir das aufs Handy": the intent "share.self".
std::optional<core::Intent> ShareRequest(const Sentence& sentence, const Phrases& share);

}  // namespace kesp::lang::requests
