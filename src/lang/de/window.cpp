/*
 * Turns a German time phrase into a window: the shared question reader goes first, and a phrase it
 * can't read, or reads as past, goes to the mail rules.
 */
#include "lang/time/window.h"

#include "lang/de/mail_when.h"
#include "lang/de/time.h"
#include "lang/time/question.h"

namespace kesp::lang::de {

std::optional<core::Window> WindowOf(std::string_view phrase, const Time& now, const time::Options& options) {
  const time::Resolver resolver(time::German(), now, core::TimeKind::kDeadline, options);
  const auto question = time::ReadQuestion(phrase, time::German());
  if (question && question->special != time::Special::kPast) return time::WindowOf(resolver, *question);
  const auto past = MailWhen(phrase, resolver.now);
  // A range that is open at either end counts as no window.
  return past && past->from.IsSet() && past->to.IsSet() ? past : std::nullopt;
}

}  // namespace kesp::lang::de
