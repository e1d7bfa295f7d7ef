/*
 * Ties the keys of the configuration to the members of an account, and finds what would keep an
 * account from working. Check first counts which files are named, then asks the system whether
 * they can be read, then judges the two addresses, and returns the first problem it meets. It
 * opens no file and sends nothing, so what the files hold is not looked at.
 */
#include "google/account.h"

#include <unistd.h>

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/file.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::google {

JSON_FIELDS(Account, kNoOtherKeys,
            Field("base_url", &Account::base_url, kOmitEmpty),
            Field("allow_http", &Account::allow_http, kOmitEmpty),
            Field("token_file", &Account::token_file, kOmitEmpty),
            Field("client_id_file", &Account::client_id_file, kOmitEmpty),
            Field("client_secret_file", &Account::client_secret_file, kOmitEmpty),
            Field("refresh_token_file", &Account::refresh_token_file, kOmitEmpty),
            Field("token_url", &Account::token_url, kOmitEmpty))

Result<> Check(const Account& account) {
  const std::pair<std::string_view, std::string> files[] = {
      {"client_id_file", account.client_id_file},
      {"client_secret_file", account.client_secret_file},
      {"refresh_token_file", account.refresh_token_file},
      {"token_file", account.token_file},
  };
  const bool has_tokens = !account.token_file.empty();
  const auto given = std::ranges::count_if(files, [](const auto& file) { return !file.second.empty(); });
  if (given == 0) return Error("token_file or client_id_file/client_secret_file/refresh_token_file required");
  if (has_tokens && given > 1) return Error("either token_file (gateway) or the OAuth files, not both");
  // One or two of the three login files end here. None at all and a mixture with token_file are
  // gone already, so without tokens a count of 3 means that the set is whole.
  if (!has_tokens && given < 3) {
    return Error("OAuth needs client_id_file, client_secret_file and refresh_token_file");
  }
  for (const auto& [key, path] : files) {
    const std::string whole = file::ExpandHome(path);
    // A file that is not named is no error here, since the counts above have settled which ones
    // are needed.
    if (path.empty() || ::access(whole.c_str(), R_OK) == 0) continue;
    return Wrap(Format("{} not readable", key), file::SystemError("open", whole));
  }

  const bool base_is_safe = account.base_url.empty() || http::KeepsSecrets(account.base_url, account.allow_http);
  if (base_is_safe && (account.token_url.empty() || http::KeepsSecrets(account.token_url))) return {};
  return Error(
      Format("{} must be an https URL (plain http only for localhost, or for base_url with \"allow_http\": true "
             "on a private network)",
             base_is_safe ? "token_url" : "base_url"));
}

}  // namespace kesp::google
