#include "base/zone.h"

#include <cctz/zone_info_source.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <system_error>

#include "base/text.h"

// The zone database, made by tools/zones.cmake: a table in the order of the names. Places count from the table's start.
struct ZoneFile {
  uint32_t name;
  uint32_t content;
  uint32_t size;
};
extern "C" const ZoneFile kesp_zones[];
extern "C" const ZoneFile kesp_zones_end[];

namespace kesp {
namespace {

const char* At(uint32_t place) { return reinterpret_cast<const char*>(kesp_zones) + place; }

// The compiled rules of a zone; empty for a name that the database does not know.
std::string_view FindRules(std::string_view name) {
  const std::span zones(kesp_zones, kesp_zones_end);
  const auto name_of = [](const ZoneFile& file) { return std::string_view(At(file.name)); };
  const auto found = std::ranges::lower_bound(zones, name, {}, name_of);
  if (found == zones.end() || name_of(*found) != name) return {};
  return {At(found->content), found->size};
}

class BuiltInRules final : public cctz::ZoneInfoSource {
 public:
  explicit BuiltInRules(std::string_view rest) : rest_(rest) {}

  size_t Read(void* target, size_t size) override {
    const size_t count = rest_.copy(static_cast<char*>(target), size);
    rest_.remove_prefix(count);
    return count;
  }

  int Skip(size_t count) override {
    if (count > rest_.size()) return -1;
    rest_.remove_prefix(count);
    return 0;
  }

 private:
  std::string_view rest_;
};

using OpenFile = std::function<std::unique_ptr<cctz::ZoneInfoSource>(const std::string&)>;

// Only the machine's own zone comes from a file, by its whole path.
std::unique_ptr<cctz::ZoneInfoSource> OpenRules(const std::string& name, const OpenFile& open_file) {
  if (const std::string_view rules = FindRules(name); !rules.empty()) return std::make_unique<BuiltInRules>(rules);
  return name.starts_with('/') ? open_file(name) : nullptr;
}

// The name of the zone that such a link leads to: /etc/localtime mostly is one.
std::string LinkedZone(const std::string& path) {
  constexpr std::string_view kFolder = "/zoneinfo/";
  std::error_code no_link;
  const std::string target = std::filesystem::read_symlink(path, no_link);
  const size_t folder = target.find(kFolder);
  return folder != std::string::npos ? target.substr(folder + kFolder.size()) : "";
}

}  // namespace

Result<Zone> Zone::Load(std::string_view name) {
  cctz::time_zone rules;
  if (FindRules(name).empty() || !cctz::load_time_zone(std::string(name), &rules)) {
    return Error("unknown time zone " + text::Quote(name));
  }
  return Zone(rules, {});
}

Zone Zone::Local() {
  static const Zone local = [] {
    const Zone machine(cctz::local_time_zone(), {});
    return Load(LinkedZone(machine.rules_.name())).value_or(machine);
  }();
  return local;
}

std::string Zone::Name() const {
  std::string name = rules_.name();
  return ahead_.count() == 0 && !FindRules(name).empty() ? name : "";
}

std::chrono::seconds Zone::OffsetAt(int64_t instant) const {
  if (rules_ == cctz::time_zone()) return ahead_;  // most times read from files: no search among the rules of UTC
  const cctz::time_point<cctz::seconds> point{cctz::seconds(instant)};
  return std::chrono::seconds(rules_.lookup(point).offset) + ahead_;
}

int64_t Zone::InstantOf(const CivilSecond& reading) const {
  return rules_.lookup(reading - ahead_.count()).pre.time_since_epoch().count();
}

}  // namespace kesp

// The library asks this function for every zone.
cctz_extension::ZoneInfoSourceFactory cctz_extension::zone_info_source_factory = kesp::OpenRules;
