/*
 * Builds the health report in two stages: a short one for everybody, and details for a device that
 * may read everything. The state of the roles feeds both, and descriptions of services pass
 * through WithoutSecrets before they are shown, which cuts addresses down to their server.
 */
#include "api/health.h"

#include "base/http/client.h"
#include "base/text.h"
#include "base/version.h"

namespace kesp::api {
namespace {

// The kind of failure of each role whose services fail.
json::Object Failing(const json::Object& roles) {
  json::Object failing;
  for (const auto& [role, health] : roles) {
    // A role {"status": "failing", "kind": "timeout"} is listed as "timeout"; one without a kind
    // is still listed, with an empty text.
    if (health["status"].TextOrEmpty() == "failing") failing.Set(role, health["kind"].TextOrEmpty());
  }
  return failing;
}

json::Object DescribeAll(const std::map<std::string, std::vector<std::string>>& providers) {
  json::Object all;
  for (const auto& [role, descriptions] : providers) {
    json::Array shown;
    for (const std::string& description : descriptions) shown.emplace_back(WithoutSecrets(description));
    all.Set(role, std::move(shown));
  }
  return all;
}

// Also of what is no whole address: a password may have unescaped signs.
std::string ServerOf(std::string_view address) {
  std::string server = http::ServerOf(std::string(address));
  if (!server.empty()) return server;
  // The last "@" counts, as a password may hold one: "me:p@ss@host:4222/x" becomes "host:4222/x",
  // and the cut at the end leaves "host:4222". Without any, npos + 1 wraps to 0 and nothing is
  // removed.
  address.remove_prefix(address.rfind('@') + 1);  // also where there is none
  if (const size_t scheme = address.find("://"); scheme != std::string_view::npos) address.remove_prefix(scheme + 3);
  return std::string(address.substr(0, address.find_first_of("/?#")));
}

}  // namespace

json::Value HealthReport(const Components& components, const Device* device) {
  json::Object report = {{"ok", true}, {"status", "ok"}, {"test", components.test}};
  // Asked once, so that the failures and "provider_health" below tell of the same moment.
  const json::Object roles = components.roles ? components.roles() : json::Object();
  if (json::Object failing = Failing(roles); !failing.empty()) {
    // "ok" stays true beside this.
    report.Set("status", "degraded");
    report.Set("degraded", std::move(failing));
  }
  // Nothing that is only for trusted readers may be set above this line.
  if (device == nullptr || !device->Has(scope::kReadAll) || (device->test_only && !components.test)) return report;

  report.Set("version", Version());
  report.Set("providers", DescribeAll(components.providers));
  report.Set("stt", components.recognizer != nullptr);
  report.Set("tts", components.synthesizer != nullptr);
  report.Set("targets", json::Object({components.targets.begin(), components.targets.end()}));
  if (components.connections) report.Set("connections", components.connections());
  if (components.roles) report.Set("provider_health", roles);
  return report;
}

std::string WithoutSecrets(std::string_view description) {
  std::vector<std::string> words;
  for (const std::string_view word : text::Words(description)) {
    words.push_back(word.contains("://") || word.contains('@') ? ServerOf(word) : std::string(word));
  }
  return text::Join(words, " ");
}

}  // namespace kesp::api
