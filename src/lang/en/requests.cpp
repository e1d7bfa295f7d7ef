/*
 * Assembles the English request language by handing its word builders and the caller's coder names
 * to requests::Collect.
 */
#include "lang/en/requests.h"

namespace kesp::lang::en {

std::unique_ptr<const requests::Language> Requests(std::span<const std::string> coder_names) {
  return requests::Collect({ShareWords, ListWords, CoderWords, MessageWords, ViaWords, NewsWords, MailWords},
                           coder_names);
}

}  // namespace kesp::lang::en
