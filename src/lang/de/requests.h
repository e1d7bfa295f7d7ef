// What the recognisers of requests listen for in German.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "lang/requests/language.h"

namespace kesp::lang::de {

// `coder_names` are those by which the coding agent is called.
std::unique_ptr<const requests::Language> Requests(std::span<const std::string> coder_names);

// The parts, a source file each.
requests::Phrases ShareWords(requests::Filter& filter);
requests::ListWords ListWords(requests::Filter& filter);
requests::CoderWords CoderWords(requests::Filter& filter, std::span<const std::string> names);
requests::MessageWords MessageWords(requests::Filter& filter);
requests::ViaWords ViaWords(requests::Filter& filter);
requests::NewsWords NewsWords(requests::Filter& filter);
requests::MailWords MailWords(requests::Filter& filter);
requests::MailQuestionWords MailQuestionWords(requests::Filter& filter);

}  // namespace kesp::lang::de
