/*
 * Reads the routing settings and answers which captures a route is meant for. Load fetches the
 * text and Parse turns it into a Config, checking each target by its kind and each route by
 * itself. Expand is a separate, later step because it needs the user's own capture kinds; only
 * there does a key that cannot be routed come to light. When::Match then tells for a single
 * request whether a route's conditions hold.
 */
#include "capture/routing/config.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::capture::routing {
namespace {

using text::Quote;

// The targets stay plain JSON at first, because only their "kind" tells which type to read them
// into.
struct File {
  std::map<std::string, json::Value> targets;
  std::map<std::string, std::vector<Route>> routes;
};
JSON_FIELDS(File, kNoOtherKeys, Field("targets", &File::targets), Field("routes", &File::routes))

const Expression kTargetName("^[a-z0-9][a-z0-9_-]{0,39}$");

// Members under which people would write a secret itself, and what the settings are called that say where it is.
constexpr struct {
  // The setting is the stem of the advice in the message: "api_key" leads to "key_file or
  // key_env".
  std::string_view member, setting;
} kSecrets[] = {
    {"token", "token"},    {"key", "key"},      {"api_key", "key"},         {"secret", "token"},
    {"password", "token"}, {"bearer", "token"}, {"authorization", "token"},
};

constexpr struct {
  std::string_view name;
  // The pointer lets CheckRoute go through the filters and name the faulty one. A new filter needs
  // a row here, or its blank values go unnoticed, besides its place in Match and in the JSON
  // fields.
  Values When::* values;
} kFilters[] = {
    {"speaker", &When::speaker},
    {"device", &When::device},
    {"connector", &When::connector},
    {"language", &When::language},
};

// It runs before the members are read into a type, so that the user learns where a secret belongs.
// The message names the member but not its value, which would otherwise end up wherever errors are
// shown.
Result<> RefuseSecrets(const json::Object& members) {
  for (const auto& [member, setting] : kSecrets) {
    if (members.Find(member) == nullptr) continue;
    return Error(
        Format("{}: secrets never go into routing.json; use {}_file or {}_env", Quote(member), setting, setting));
  }
  return {};
}

Result<WebhookSpec> ReadWebhook(json::Object members) {
  WebhookSpec spec = TRY(json::FromValue<WebhookSpec>(std::move(members)));
  // A timeout may be left out, but a given one must be above zero.
  if (spec.timeout && *spec.timeout <= Duration()) return Error("invalid duration " + Quote(ToText(*spec.timeout)));
  if (!http::IsAddress(spec.url)) return Error(Format("url {}: an http(s) URL is required", Quote(spec.url)));
  if (!spec.token_file.empty() && !spec.token_env.empty()) return Error("token_file and token_env are exclusive");
  return spec;
}

Result<MarkdownSpec> ReadMarkdown(json::Object members) {
  MarkdownSpec spec = TRY(json::FromValue<MarkdownSpec>(std::move(members)));
  if (spec.dir.empty()) return Error("dir missing");
  return spec;
}

Result<LinearSpec> ReadLinear(json::Object members) {
  LinearSpec spec = TRY(json::FromValue<LinearSpec>(std::move(members)));
  if (spec.team.empty()) return Error("team missing");
  // The two sides are equal when both settings are given or both are missing, so this refuses
  // either case.
  if (spec.key_file.empty() == spec.key_env.empty()) return Error("exactly one of key_file or key_env is required");
  return spec;
}

Result<decltype(TargetSpec::kind)> ReadTarget(const json::Value& value) {
  if (value.Object() == nullptr) return Error("expected an object");
  json::Object members = *value.Object();
  TRY(RefuseSecrets(members));
  const std::string kind = members["kind"].TextOrEmpty();
  // The types below have no member "kind" and take no unknown ones, so it has to go before they
  // are read.
  members.Remove("kind");
  if (kind.empty()) return Error("\"kind\" missing (webhook, markdown or linear)");
  if (kind == "webhook") return ReadWebhook(std::move(members));
  if (kind == "markdown") return ReadMarkdown(std::move(members));
  if (kind == "linear") return ReadLinear(std::move(members));
  return Error(Format("unknown kind {} (webhook, markdown or linear)", Quote(kind)));
}

Result<TargetSpec> ReadNamedTarget(const std::string& name, const json::Value& value) {
  // A name has 1 to 40 characters and starts with a letter or digit.
  if (!kTargetName.In(name)) {
    return Error(Format("target name {}: use lower-case letters, digits, - and _", Quote(name)));
  }
  // Only the name is taken: a target of the kind "linear" is fine under another one.
  if (name == "journal" || name == "linear") {
    return Error(Format("target name {} is predefined", Quote(name)));
  }
  auto kind = TRY(Wrap("target " + Quote(name), ReadTarget(value)));
  return TargetSpec{name, std::move(kind)};
}

Result<> CheckRoute(const std::string& key, const std::vector<Route>& legs) {
  const std::string route = "routes " + Quote(key);
  if (legs.empty()) return Error(route + ": empty list");
  for (size_t i = 0; i < legs.size(); ++i) {
    if (legs[i].to.empty()) return Error(Format("{}[{}]: \"to\" missing", route, i));
    if (!legs[i].when) continue;
    for (const auto& [name, values] : kFilters) {
      const auto blank = [](const std::string& value) { return text::Trim(value).empty(); };
      // A blank value differs from an empty list. The list sets no condition, whereas "" as a
      // speaker would match just the requests that have none.
      if (std::ranges::any_of((*legs[i].when).*values, blank)) {
        return Error(Format("{}[{}]: when.{}: empty value", route, i, name));
      }
    }
  }
  return {};
}

// The routable capabilities that a key of the file means, in their order.
Result<std::vector<std::string>> Meant(const std::string& key, const std::vector<std::string>& kinds) {
  // Built-in capabilities come first, then the user's own kinds. A key without a wildcard must be
  // one of them exactly, and a wildcard must match at least one, so that a typing error is
  // reported and doesn't leave a route without effect.
  std::vector<std::string> routable(kRoutable.begin(), kRoutable.end());
  routable.insert(routable.end(), kinds.begin(), kinds.end());
  if (key.ends_with(".*")) {
    const std::string group = key.substr(0, key.size() - 1);
    if (group == "." || group.contains('*')) {
      return Error(Format("{}: only one trailing wildcard of the form \"todo.*\" is supported", Quote(key)));
    }
    std::erase_if(routable, [&group](const std::string& capability) { return !capability.starts_with(group); });
    if (routable.empty()) return Error(Format("{} matches no routable capability", Quote(key)));
    return routable;
  }
  if (Contains(routable, key)) return std::vector<std::string>{key};
  if (key.starts_with("capture.")) {
    const std::string known = kinds.empty() ? "none: capture.json declares no own kinds" : text::Join(kinds, ", ");
    return Error(Format("{} is no capture kind of capture.json (known: {})", Quote(key), known));
  }
  return Error(Format("{} cannot be routed (routable: {})", Quote(key), text::Join(routable, ", ")));
}

}  // namespace

std::string_view Follows(std::string_view capability) {
  if (capability == "query.todos" || capability == "todo.complete") return "todo.create";
  if (capability == "query.list" || capability == "list.remove" || capability == "list.clear") return "list.add";
  return "";
}

Result<> ReadJson(json::Reader& reader, Values& values) {
  json::Value value;
  TRY(ReadJson(reader, value));
  // A single string counts as a list of one, so "anna" and ["anna"] mean the same.
  const json::Array items = value.List() != nullptr ? *value.List() : json::Array{value};
  values.clear();
  for (const json::Value& item : items) {
    if (item.Text() == nullptr) return Error("expected a string or a list of strings");
    values.push_back(*item.Text());
  }
  return {};
}

// All four filters must pass, and within one filter a single fitting value is enough. A filter
// without values lets every request pass.
bool When::Match(const core::Request& request) const {
  const auto passes = [](const Values& values, auto matches) {
    return values.empty() || std::ranges::any_of(values, matches);
  };
  const std::string spoken = text::Lower(request.language);
  return passes(speaker, [&](const std::string& id) { return id == request.speaker; }) &&
         passes(device,
                [&](const std::string& name) {
                  // The colon keeps similar names apart: "kitchen" fits "kitchen:2" but not
                  // "kitchen2".
                  return name == request.device || request.device.starts_with(name + ":") ||
                         name == request.origin.name;
                }) &&
         passes(connector,
                [&](const std::string& name) { return text::EqualIgnoringCase(name, request.origin.connector); }) &&
         passes(language, [&](const std::string& code) {
           const std::string wanted = text::Lower(code);
           // A bare language covers its regions, so "de" fits "de-AT" and "de_AT". The reverse
           // isn't true: "de-AT" doesn't fit a request in "de".
           return spoken == wanted || spoken.starts_with(wanted + "-") || spoken.starts_with(wanted + "_");
         });
}

Result<Config> Config::Load(const std::string& path) {
  const std::string text = TRY(ReadSettingsFile(path));
  return Parse(text, path);
}

Result<Config> Config::Parse(std::string_view text, const std::string& path) {
  File file = TRY(ParseSettings<File>(text, path));
  Config config;
  for (const auto& [name, value] : file.targets) {
    TargetSpec target = TRY(ReadNamedTarget(name, value));
    config.targets.push_back(std::move(target));
  }
  // The check has to come before the move below, which takes the routes out of `file`.
  for (const auto& [key, legs] : file.routes) TRY(CheckRoute(key, legs));
  config.routes = std::move(file.routes);
  return config;
}

Result<std::map<std::string, Routed>> Config::Expand(const std::vector<std::string>& kinds) const {
  std::map<std::string, Routed> expanded;
  for (const auto& [key, legs] : routes) {
    const std::vector<std::string> meant = TRY(Meant(key, kinds));
    for (const std::string& capability : meant) {
      if (capability == key || !routes.contains(capability)) expanded[capability] = {key, legs};
    }
  }
  return expanded;
}

JSON_FIELDS(When, kNoOtherKeys,
            Field("speaker", &When::speaker),
            Field("device", &When::device),
            Field("connector", &When::connector),
            Field("language", &When::language))

JSON_FIELDS(Route, kNoOtherKeys,
            Field("to", &Route::to),
            Field("mirror", &Route::mirror),
            Field("when", &Route::when))

JSON_FIELDS(WebhookSpec, kNoOtherKeys,
            Field("url", &WebhookSpec::url),
            Field("token_file", &WebhookSpec::token_file),
            Field("token_env", &WebhookSpec::token_env),
            Field("timeout", &WebhookSpec::timeout),
            Field("traits", &WebhookSpec::traits))

JSON_FIELDS(MarkdownSpec, kNoOtherKeys,
            Field("dir", &MarkdownSpec::dir),
            Field("path", &MarkdownSpec::path),
            Field("entry", &MarkdownSpec::entry))

JSON_FIELDS(LinearSpec, kNoOtherKeys,
            Field("team", &LinearSpec::team),
            Field("key_file", &LinearSpec::key_file),
            Field("key_env", &LinearSpec::key_env),
            Field("users", &LinearSpec::users),
            Field("url", &LinearSpec::url))

}  // namespace kesp::capture::routing
