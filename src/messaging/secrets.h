// Passwords, codes, keys and numbers in what others wrote: nobody reads them aloud or shows them to a model.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::messaging {

struct Redacted {
  std::string text;  // with "[…]" in place of each secret
  std::vector<std::string>
      kinds;  // of those that were found, sorted: "card", "code", "iban", "key", "password", "token"
};

enum class BankAccounts { kHidden, kKept };

// A text without secrets stays as it is, byte for byte. May be called from any thread.
Redacted RedactSecrets(std::string_view text, BankAccounts accounts = BankAccounts::kHidden);

// What has the form of a bank account number, up to its end where its check digits are right.
std::vector<std::string_view> BankAccountsIn(std::string_view text);

}  // namespace kesp::messaging
