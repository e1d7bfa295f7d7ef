#include "home/assistant/config.h"

#include "base/environment.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::home::assistant {
namespace {

constexpr std::chrono::minutes kRefreshEvery(5);

}  // namespace

JSON_FIELDS(Config,
            Field("url", &Config::url),
            Field("token_file", &Config::token_file),
            Field("refresh_seconds", &Config::refresh_seconds),
            Inline(&Config::settings))

Result<Config> Config::Load(const std::string& path) {
  Config config = TRY(ReadSettings<Config>(path));
  if (config.url.empty()) return Error("url missing");
  if (!http::IsAddress(config.url)) return Error(Format("url {}: an http(s) URL is required", text::Quote(config.url)));
  return config;
}

Result<std::string> Config::Token() const {
  if (token_file.empty()) return Error("token_file missing");
  return Wrap("token_file", Secret(token_file, ""));
}

Duration Config::RefreshEvery() const {
  return refresh_seconds > 0 ? Times(std::chrono::seconds(1), refresh_seconds) : kRefreshEvery;
}

}  // namespace kesp::home::assistant
