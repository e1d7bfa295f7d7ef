/*
 * Builds the whole vocabulary of one language by calling its writers, which add their expressions
 * to the filter they are given and keep the phrases.
 */
#include "lang/requests/language.h"

namespace kesp::lang::requests {

std::unique_ptr<const Language> Collect(const Writers& writers, std::span<const std::string> coder_names) {
  auto language = std::make_unique<Language>();
  // Filled in place on the heap, because the phrases point into this filter.
  Filter& filter = language->filter;
  language->share = writers.share(filter);
  language->lists = writers.lists(filter);
  language->coder = writers.coder(filter, coder_names);
  language->messages = writers.messages(filter);
  language->via = writers.via(filter);
  language->news = writers.news(filter);
  language->mail = writers.mail(language->mail_filter);
  return language;
}

}  // namespace kesp::lang::requests
