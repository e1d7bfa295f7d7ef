// No word of a model about mails is told that the mails do not bear out.
#pragma once

#include "base/zone.h"
#include "mail/ask.h"
#include "mail/reply.h"

namespace kesp::mail {

// Fills the answer from a reply that rests on what the model was shown. Whether this ends the search: with an answer,
// or with a question back. Otherwise the answer's rules say what is wrong.
bool Verify(const Reply& reply, const Question& question, const Shown& shown, const Zone& zone, Answer& answer);

}  // namespace kesp::mail
