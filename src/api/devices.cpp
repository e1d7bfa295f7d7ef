/*
 * Reads, checks and writes the devices file, and decides what a device may do and which sources
 * are its own. Reading goes from the text to one raw JSON value for each token, then to a device,
 * and last to checks over all of them in the order of their names. Tokens are the keys of the
 * file, so errors are built from names and texts and leave out the paths.
 */
#include "api/devices.h"

#include <algorithm>
#include <array>

#include "base/contains.h"
#include "base/hash.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"

namespace kesp::api {
namespace {

using text::Quote;

constexpr size_t kShortestToken = 16;

// What a list of scopes may hold. The error for an unknown scope shows them in this order.
constexpr std::array<std::string_view, 7> kScopes = {
    scope::kInput, scope::kReadOwn, scope::kReadAll, scope::kNotebookWrite, scope::kSpeak, scope::kRing, scope::kAdmin,
};

// Whether a device has a scope when its entry lists none. `right` is one of the above.
bool HasByDefault(const Device& device, std::string_view right) {
  // These get everything but admin, which has to be listed.
  if (device.connector == "browser" || device.test_only) return right != scope::kAdmin;
  // The feature and the scope are the same word: a device that lists "speak" among its features
  // may use those routes.
  if (right == scope::kSpeak) return Contains(device.features, scope::kSpeak);
  return right == scope::kInput || right == scope::kReadOwn;
}

// The file as it is written, and as it is read: each device apart, so that its error can name it.
struct File {
  Devices devices;
};
struct Unread {
  json::Object devices;
};
JSON_FIELDS(File, Field("devices", &File::devices))
JSON_FIELDS(Unread, Field("devices", &Unread::devices))

// An error says what went wrong without the path to it, in which a token may stand.
template <class T>
Result<T> WithoutPath(Result<T> result) {
  if (result) return result;
  std::string text;
  // Each cause overwrites the one before, so that the text of the last one visited remains.
  result.error().Each([&text](const Error& cause) { text = cause.text(); });
  return Error(text);
}

// A device's name for errors.
std::string Named(const std::string& name) { return Quote(name.empty() ? "(unnamed)" : name); }

// `repeated` are the paths of the keys that stand more than once in the file.
Result<> Check(const std::string& token, const Device& device, const std::vector<std::string>& repeated) {
  const std::string name = Named(device.name);
  // The checks run from the token to the scopes, and the first that fails is reported. Errors
  // about the token name the device and not the token.
  if (token.size() < kShortestToken) {
    return Error(Format("the token of device {} is shorter than {} characters (generate one with `kesp token`)", name,
                        kShortestToken));
  }
  if (token != text::Trim(token)) {
    return Error(Format("the token of device {} has leading or trailing spaces", name));
  }
  // A repeated key shows only in the paths found in the file's text, as the map holds each token
  // once. Such a path ends with a dot and the token.
  if (std::ranges::any_of(repeated, [&](const std::string& path) { return path.ends_with("." + token); })) {
    return Error(Format("the token of device {} belongs to another device, too", name));
  }
  if (device.name.empty()) return Error("a device has no \"name\"");
  if (device.name.contains(':')) {
    return Error(Format("device name {} must not contain \":\" (reserved for sub-devices)", name));
  }
  // By the rule in Owns, a device with this name would own every source that begins with "nats:".
  if (device.name == "nats") {  // it would own what "nats:kitchen" says
    return Error(Format("device name {} is reserved for the devices on NATS", name));
  }
  if (device.mode != core::mode::kOneWay && device.mode != core::mode::kInteractive) {
    return Error(Format("device {} has mode {}; use \"one-way\" or \"interactive\"", name, Quote(device.mode)));
  }
  // A device without a list passes, since its rights then come from the defaults.
  for (const std::string& scope : device.scopes.value_or(std::vector<std::string>())) {
    if (Contains(kScopes, scope)) continue;
    const std::vector<std::string> known(kScopes.begin(), kScopes.end());
    return Error(Format("device {} has the unknown scope {} (known: {})", name, Quote(scope), text::Join(known, ", ")));
  }
  return {};
}

}  // namespace

bool Device::Has(std::string_view right) const {
  // No list and an empty list differ: the first gives the defaults, the second no rights at all.
  if (!scopes) return HasByDefault(*this, right);
  // Admin stands for every right, and reading all includes reading one's own.
  return Contains(*scopes, right) || Contains(*scopes, scope::kAdmin) ||
         (right == scope::kReadOwn && Contains(*scopes, scope::kReadAll));
}

bool Device::Owns(std::string_view source) const {
  // Every source starts with an empty name, so a device without one must own nothing.
  if (name.empty() || !source.starts_with(name)) return false;
  // The name has to end where the source ends or at a colon: "kitchen" owns "kitchen" and
  // "kitchen:tablet", but not "kitchen2". The comparison of sizes comes first and keeps the index
  // within the source.
  return source.size() == name.size() || source[name.size()] == ':';
}

Result<Devices> ParseDevices(std::string_view file, const std::string& path) {
  if (const std::string slip = FindSlip(file); !slip.empty()) return Error(slip);
  const Unread unread = TRY(WithoutPath(json::Read<Unread>(file)));
  // Has to look at the text of the file, because parsed devices no longer tell that a token stood
  // there twice.
  const std::vector<std::string> repeated = TRY(WithoutPath(json::RepeatedKeys(file)));
  Devices devices;
  for (const auto& [token, value] : unread.devices) {
    // Taken from the raw value, so that an entry that cannot be read as a device is still named in
    // the error.
    const std::string name = Named(value["name"].TextOrEmpty());
    Device device = TRY(Wrap("device " + name, ParseSettings<Device>(json::Write(value), path)));
    devices.emplace(token, std::move(device));
  }
  // Unlike the part for NATS, this one must name at least one device.
  if (devices.empty()) return Error("no device token configured");

  // The map is ordered by token. Sorting by name makes the first error reported follow the names,
  // and only devices with equal names keep the order of their tokens. The pointers hold because
  // the map no longer changes.
  std::vector<const Devices::value_type*> by_name;
  for (const auto& entry : devices) by_name.push_back(&entry);
  std::ranges::stable_sort(by_name, {}, [](const auto* entry) -> std::string_view { return entry->second.name; });
  for (const auto* entry : by_name) TRY(Check(entry->first, entry->second, repeated));
  return devices;
}

// The tokens are written in full, as the keys of the file, so the result is as secret as they are.
std::string WriteDevices(const Devices& devices) { return json::Write(File{devices}, json::Indent::kTwo); }

std::string NewToken() { return Hex(RandomBytes(24)); }

// Name, mode and speaker are written even when they are empty; the other fields are left out then,
// which keeps entries short.
JSON_FIELDS(Device,
            Field("name", &Device::name),
            Field("mode", &Device::mode),
            Field("speaker", &Device::speaker),
            Field("room", &Device::room, kOmitEmpty),
            Field("room_public", &Device::room_public, kOmitEmpty),
            Field("connector", &Device::connector, kOmitEmpty),
            Field("trust_origin", &Device::trust_origin, kOmitEmpty),
            Field("language", &Device::language, kOmitEmpty),
            Field("features", &Device::features, kOmitEmpty),
            Field("scopes", &Device::scopes, kOmitEmpty),
            Field("test_only", &Device::test_only, kOmitEmpty))

}  // namespace kesp::api
