// The facts on which a model's words must rest.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/expression.h"

namespace kesp::mail {

// Numbers, phone numbers and bank accounts of texts. "1.500 Euro" rests on "1500", and "15:00" on "15 Uhr" or "fünfzehn
// Uhr"; "1500" does not rest on "15", nor "1.500" on "1. Mai" and "500 Euro". Days, months, hours and minutes may stand
// in another order.
class Facts final {
 public:
  void Add(std::string_view text);

  // Its numbers alone: the user's question, the years of the mails.
  void Allow(std::string_view text);

  // The first fact of `answer` that stands nowhere; empty when all do.
  std::string Unsupported(std::string_view answer) const;

 private:
  bool HasPhone(std::string_view phone) const;

  std::set<std::string, std::less<>> numbers_;
  std::vector<std::string> phones_;
  std::set<std::string, std::less<>> accounts_;
};

// The numbers that stand there as words, in digits: "7, 25, " for "um sieben, mit fünfundzwanzig".
std::string SpelledNumbers(std::string_view text);

extern const Expression kMailAddress;
extern const Expression kLink;

// Whether the text names a mail address, a link, a phone number or a bank account: a stranger's mail may want the user
// to turn there.
bool LeadsAway(std::string_view text);

}  // namespace kesp::mail
