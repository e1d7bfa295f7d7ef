// A house that understands what is said about mail.
#pragma once

#include <memory>
#include <string_view>
#include <utility>

#include "core/ports/fast_path.h"
#include "lang/requests/mail.h"
#include "pipeline/road/languages_for_tests.h"

namespace kesp::pipeline {

// Where mail is configured, its requests are understood, too.
class RulesWithMail final : public core::FastPath {
 public:
  // Takes over the rules given to it. They stay in use behind the mail words instead of being
  // replaced.
  RulesWithMail(bool german, std::unique_ptr<const core::FastPath> others)
      : words_(*GrammarOf(german).requests), others_(std::move(others)) {}

  // Mail is tried first; what it does not recognise goes to the wrapped rules with text and
  // context unchanged. The context plays no part in whether a text is a mail request.
  Outcome Match(std::string_view text, const core::ActiveContext& context) const override {
    auto intent = MailRequest({text, words_.mail_filter}, words_.mail);
    if (!intent) return others_->Match(text, context);
    return {core::Understanding{.intents = {*std::move(intent)}, .path = core::path::kFastPath}, ""};
  }

 private:
  const lang::requests::Language& words_;
  const std::unique_ptr<const core::FastPath> others_;
};

inline void UnderstandMail(Parts& parts) {
  for (auto& [code, language] : parts.languages) {
    // The old rules are moved into the wrapper before the slot gets its new value, so nothing is
    // lost.
    language.rules = std::make_unique<RulesWithMail>(code == "de", std::move(language.rules));
  }
}

}  // namespace kesp::pipeline
