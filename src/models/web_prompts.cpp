/*
 * Puts together the two texts for a model that searches the web, from the phrases that PromptsIn
 * gives for a language. WebRules says who the model is to be, the date and the user's whereabouts;
 * WebTask wraps the question or the request for news.
 */
#include "models/web_prompts.h"

#include "base/language.h"
#include "base/text.h"
#include "models/prompts.h"

namespace kesp::models {
namespace {

std::string DateOf(const CivilDay& day, std::string_view language) {
  const Prompts& prompts = PromptsIn(language);
  // cctz counts weekdays from Monday as 0, so the table must begin with Monday.
  const std::string_view weekday = prompts.weekdays[static_cast<size_t>(cctz::get_weekday(day))];
  // Months count from 1, the table from 0.
  const std::string_view month = prompts.web.months[day.month() - 1];
  return IsEnglish(language) ? Format("{}, {} {}, {}", weekday, month, day.day(), day.year())
                             : Format("{}, der {}. {} {}", weekday, day.day(), month, day.year());
}

}  // namespace

std::string WebRules(std::string_view language, const CivilDay& today, std::string_view country,
                     std::string_view place) {
  const Prompts& prompts = PromptsIn(language);
  std::string rules = Format("{}{}.", prompts.web.task, DateOf(today, language));
  if (!country.empty() || !place.empty()) {
    // With both known it reads "Wien, Austria"; with one, no comma is left over.
    const std::string_view comma = country.empty() || place.empty() ? "" : ", ";
    rules += Format(" {}{}{}{}.", prompts.user_in, place, comma, country);
  }
  return rules += prompts.web.rules;
}

std::string WebTask(const WebQuestion& question, std::string_view country) {
  const WebPrompts& words = PromptsIn(question.language).web;
  if (!question.news) return Format("{}{}", words.question, question.text);
  std::string task(words.news);
  // A topic of mere spaces counts as none and falls back to the country's headlines.
  if (const std::string_view topic = text::Trim(question.topic); !topic.empty()) {
    task += Format("{}{}.", words.topic, topic);
  } else if (!country.empty()) {
    task += Format("{}{}{}", words.headlines, country, words.and_world);
  }
  return task += Format("{}{}", words.request, question.text);
}

}  // namespace kesp::models
