// What the words of a question to the mailbox tell: whose mails it is about, and what is looked up there.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kesp::pipeline {

struct Party {
  std::string name;
  bool is_topic = false;  // "das Paket für Anna": others write of her, too
};

// "Hat Anna etwas von der Sparbank geschrieben?" names Anna and the Sparbank. `known` are names that count wherever
// they stand.
std::vector<Party> PartiesIn(std::string_view question, std::span<const std::string> known);

// "address", "phone", "iban", "amount", "date", or empty for none of them.
std::string_view FactIn(std::string_view question);

// Whether the answer may stand in an attachment.
bool NamesAttachment(std::string_view question);

// The words by which the mail can be found, without those of the parties; the longest first.
std::vector<std::string> TermsIn(std::string_view question, std::span<const Party> parties);

}  // namespace kesp::pipeline
