// A Google account, as the section "google" of configuration files names it.
#pragma once

#include <string>

#include "base/json.h"

namespace kesp::google {

// No secret stands here, only the paths of files that hold one each. Either there is a file with tokens, which somebody
// else keeps fresh, or there are the three files for Google's login service.
struct Account {
  std::string base_url;  // of the service that is used; Google's own when empty
  bool allow_http = false;

  std::string token_file;
  std::string client_id_file;
  std::string client_secret_file;
  std::string refresh_token_file;
  std::string token_url;  // of the login service; Google's own when empty
};
const json::Table& JsonTable(const Account*);

// Whether the account is complete, its files are there and its addresses keep secrets.
Result<> Check(const Account& account);

}  // namespace kesp::google
