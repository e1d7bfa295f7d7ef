/*
 * Reads the server's settings from a JSON file and derives the token and the reload interval from
 * them. `Load` hands the text to `Parse`, which fills a `Config` through the field table below and
 * then checks the URL. The token file is not opened until `Token` is called, so a missing
 * `token_file` does not make loading fail.
 */
#include "home/assistant/config.h"

#include "base/environment.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::home::assistant {
namespace {

constexpr std::chrono::minutes kRefreshEvery(5);

Result<Config> Parse(std::string_view text) {
  Config config = TRY(json::Read<Config>(text));
  if (config.url.empty()) return Error("url missing");
  if (!http::IsAddress(config.url)) return Error(Format("url {}: an http(s) URL is required", text::Quote(config.url)));
  config.token_file = file::ExpandHome(std::move(config.token_file));
  return config;
}

}  // namespace

JSON_FIELDS(Config,
            Field("url", &Config::url),
            Field("token_file", &Config::token_file),
            Field("refresh_seconds", &Config::refresh_seconds),
            Inline(&Config::settings))

Result<Config> Config::Load(const std::string& path) {
  const std::string text = TRY(file::Read(path));
  return Wrap("homeassistant config " + path, Parse(text));
}

Result<std::string> Config::Token() const {
  if (token_file.empty()) return Error("homeassistant: token_file missing");
  return Wrap("homeassistant token", Secret(token_file, ""));
}

Duration Config::RefreshEvery() const {
  // Zero and negative values both give five minutes; 30 gives 30 seconds.
  return refresh_seconds > 0 ? Duration(std::chrono::seconds(refresh_seconds)) : kRefreshEvery;
}

}  // namespace kesp::home::assistant
