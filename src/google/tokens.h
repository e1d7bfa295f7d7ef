// Bearer tokens for Google's services.
#pragma once

#include <memory>
#include <string>

#include "base/context.h"
#include "base/time.h"
#include "google/account.h"

namespace kesp::google {

// All operations may be called from many requests at once. Failures are of the kind "auth", "timeout" or "unavailable".
class Tokens {
 public:
  virtual ~Tokens() = default;

  virtual Result<std::string> Get(const Context& ctx) = 0;

  // Forgets a token that was refused; the next Get brings another one if there is any.
  virtual void Refused(const std::string& token) = 0;
};

// The tokens of an account, from the file that holds them or from Google's login service.
std::unique_ptr<Tokens> TokensOf(const Account& account, Now now = SystemNow);

}  // namespace kesp::google
