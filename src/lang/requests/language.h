// All that the recognisers listen for in one language.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "lang/requests/coder.h"
#include "lang/requests/expressions.h"
#include "lang/requests/lists.h"
#include "lang/requests/mail.h"
#include "lang/requests/messages.h"
#include "lang/requests/news.h"

namespace kesp::lang::requests {

// Filled once; then any thread may use it at any time:
//
//   const Sentence sentence(text, german->filter);
//   if (auto intent = NewsRequest(sentence, accounts, german->news, german->messages)) …
struct Language {
  Filter filter;  // of all the others but the mail
  Phrases share;  // ShareRequest
  ListWords lists;
  CoderWords coder;
  MessageWords messages;
  ViaWords via;
  NewsWords news;

  // Apart: they are as many as all the others, and a house without mail never waits for them.
  Filter mail_filter;
  MailWords mail;
};

// Where a language writes these words down.
struct Writers {
  Phrases (*share)(Filter& filter);
  ListWords (*lists)(Filter& filter);
  CoderWords (*coder)(Filter& filter, std::span<const std::string> names);
  MessageWords (*messages)(Filter& filter);
  ViaWords (*via)(Filter& filter);
  NewsWords (*news)(Filter& filter);
  MailWords (*mail)(Filter& filter);
};

// `coder_names` are those by which the coding agent is called.
std::unique_ptr<const Language> Collect(const Writers& writers, std::span<const std::string> coder_names);

}  // namespace kesp::lang::requests
