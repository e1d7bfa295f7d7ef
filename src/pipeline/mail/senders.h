// Whom a spoken name means, as the writer of mails.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "core/ports/person_resolver.h"
#include "mail/service.h"
#include "pipeline/mail/heard.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// "dem Vermieter", "von der Bank" without the first word; the name as it is when it is no more than that word.
std::string WithoutArticle(std::string_view name);

// The same name as others write it: "den Stadtwerken" are the Stadtwerke. Only behind an article, where no people are
// meant: Simon is no Simone.
std::vector<std::string> FormsOf(std::string_view name);

class Senders final {
 public:
  // Of several people with one name, where the directory knows none of them: the user is asked who is meant, or all
  // are, as in a list that names each sender.
  enum class Several { kAsk, kAll };

  // What was only guessed to be a name must be spelt like one of the directory: "März" is not Mrs Merz.
  enum class Spelling { kSimilar, kSame };

  Senders(const Road& road, const mail::Service& mail) : road_(road), mail_(mail) {}

  // By the directory alone. Enough for what was heard, and asks nothing.
  Sender Known(const Command& command, std::string_view name) const;

  // The id of whoever has this address in the directory, or this name and no address there; empty for nobody.
  std::string IdOf(std::string_view name, std::string_view email) const;

  // The heard mail that the command means by its "ordinal", its "person" or both.
  std::optional<size_t> Meant(const Command& command, const Heard& heard) const;

  // With the help of earlier mails in the command's account. Or a question back, whose answer holds for this name
  // alone. Nobody in particular for an empty name, and then `match` is empty, too.
  std::variant<Sender, Reply> Who(const Command& command, std::string_view name, Several several = Several::kAsk,
                                  Spelling spelling = Spelling::kSimilar) const;

 private:
  Sender Of(const core::PersonValue& person, std::string_view name) const;

  // Those of the directory who may be meant by an ambiguous name.
  std::vector<core::Choice> Namesakes(const Command& command, const core::PersonValue& person) const;

  const Road& road_;
  const mail::Service& mail_;
};

}  // namespace kesp::pipeline
