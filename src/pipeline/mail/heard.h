// The mails that were last read out or found on a device: what "die zweite" and "die von Anna" mean.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "mail/item.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Whose mails a name means.
struct Sender {
  std::string name;                // as it is spoken
  std::vector<std::string> match;  // addresses, domains, names: one of them is enough
};
const json::Table& JsonTable(const Sender*);

// Never changed once made.
struct Heard {
  std::vector<mail::Item> items;  // newest first, without their texts, each with its account; what an answer rested on
                                  // stands behind them
  size_t spoken = 0;              // "die letzte" is the last of these; reading on adds to them
  std::optional<size_t> current;  // read in full, or where an answer stood
  Time at;

  // By place, by sender or by both: "die letzte von Anna" is her newest. Of several the current one, else the first.
  std::optional<size_t> Find(std::string_view place, const Sender* sender) const;
};

// What the device heard in the last 15 minutes; null for nothing.
std::shared_ptr<const Heard> HeardOn(const Command& command);

// Whether chat messages were read out on the device since these mails were: "Antworte ihr" means them, then. `heard`
// may be null.
bool IsChatLast(const Command& command, const Heard* heard);

// What the device has heard when this card was spoken; the same as before when it told of no mail.
std::shared_ptr<const Heard> After(const core::Card& card, std::shared_ptr<const Heard> before);

// The mail that was told of alone, or as the current one of several; null for none.
const mail::Item* CurrentOf(const Heard& heard);

// Whether mails of several people were told of, and none of them alone: "ihr" can be any of them.
bool IsOfSeveral(const Heard& heard);

// The mail that was heard last when `person` is a pronoun for whoever wrote it, whom the directory does not know.
std::optional<mail::Item> WrittenBy(const Parts& parts, const Command& command, const core::PersonValue& person);

// Whether a pronoun means somebody who was named since a mail was heard: whoever that is, the mail is not theirs.
bool IsAnother(const Parts& parts, const Command& command);

}  // namespace kesp::pipeline
