/*
 * Picks the prompts for a language, and turns senders, subjects and times of mails into short
 * text, with headers passing through Inert before they are cut.
 */
#include "mail/prompts.h"

#include "base/expression.h"
#include "base/language.h"
#include "base/text.h"
#include "mail/letter.h"
#include "models/prompts.h"

namespace kesp::mail {

const Prompts& PromptsIn(std::string_view language) { return IsEnglish(language) ? kEnglish : kGerman; }

std::string Inert(std::string_view text) {
  // Runs of three or more double quotes shrink to two, so that no triple quote remains.
  static const Expression kQuotes(R"("{3,})");
  static const Expression kTag("<");
  return kTag.Replace(kQuotes.Replace(text, R"("")"), "‹");
}

std::string InertLine(std::string_view text) {
  constexpr size_t kLongest = 300;  // characters: a header may be as long as a book
  return text::Truncate(Inert(text::OneLine(text)), kLongest);
}

std::string SenderLine(const Message& message) { return InertLine(message.from.Label()); }
std::string SubjectLine(const Message& message) { return InertLine(SubjectOf(message)); }

std::string DayText(const Time& time) {
  const CivilDay day(time.Reading());
  // cctz counts weekdays from Monday as zero. The `models::` is needed, since the plain name means
  // the prompts of mail.
  const std::string_view weekday = models::kEnglish.weekdays[static_cast<size_t>(cctz::get_weekday(day))];
  return Format("{} {}", weekday, ToText(day));
}

std::string MomentText(const Time& time) {
  const CivilSecond reading = time.Reading();
  return Format("{} {:02}:{:02}", DayText(time), reading.hour(), reading.minute());
}

}  // namespace kesp::mail
