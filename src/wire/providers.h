// Which services of language models and of speech stand behind each role, and how long they may take: the providers
// file.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "models/health.h"
#include "models/role.h"
#include "models/web_search.h"
#include "voice/recognizer.h"
#include "voice/synthesizer.h"
#include "wire/options.h"

namespace kesp::wire {

struct Providers {
  // Those that have a service, by name: "llm" understands people, "answer" and "answer_live" answer their questions,
  // "mail" reads mails, "polish" tidies dictated messages.
  std::map<std::string, std::shared_ptr<const models::Role>, std::less<>> roles;

  std::shared_ptr<const models::WebSearch> web;  // null without one
  Duration web_patience{};                       // after which a device is told to wait for it; zero for never

  // Speech; null without a service.
  std::unique_ptr<const voice::Recognizer> recognizer;
  std::unique_ptr<const voice::Synthesizer> synthesizer;

  // Who serves each role, "web", "stt" and "tts", for people to read.
  std::map<std::string, std::vector<std::string>> described;

  // Null when no service stands behind the role.
  std::shared_ptr<const models::Role> Find(std::string_view role) const;

  // Whoever understands can answer, too; whoever searches the web does so when there is nobody else.
  std::shared_ptr<const models::Role> Answering() const;
};

// From the options' file or, where that names nobody who understands people, from the options themselves. Keys are read
// now: an entry whose key is missing does not count. The home's clocks run in `zone`.
Result<Providers> LoadProviders(const Options& options, std::shared_ptr<models::Health> health, const Zone& zone = {});

}  // namespace kesp::wire
