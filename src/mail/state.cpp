/*
 * Keeps three maps in one Kept<Data>, read through Look and altered through Change. A key enters
 * `leaving` when its mail is handed over, and moves to `delivered` once the outcome is known.
 * KeepNewest bounds the maps after each insertion, so the file cannot grow without end.
 */
#include "mail/state.h"

#include <algorithm>
#include <utility>

#include "base/json_fields.h"

namespace kesp::mail {
namespace {

constexpr size_t kMostHeard = 5'000;
// Also the limit for `leaving`, which is counted separately.
constexpr size_t kMostDelivered = 2'000;

// Takes the oldest away until no more than `most` are left.
template <class T>
void KeepNewest(std::map<std::string, T>& entries, size_t most, const auto& time) {
  while (entries.size() > most) {
    // Among equal times the smallest key goes first, as the map is sorted by key. Mails heard in
    // one call share their time.
    entries.erase(std::ranges::min_element(entries, {}, [&](const auto& entry) { return time(entry.second); }));
  }
}

}  // namespace

// Inline puts the fields of `sent` beside "at" instead of nesting them. The names are those in the
// file, so renaming one would lose what was stored under it.
JSON_FIELDS(State::Delivery,
            Inline(&State::Delivery::sent),
            Field("at", &State::Delivery::at))

JSON_FIELDS(State::Data,
            Field("read_out", &State::Data::heard, kOmitEmpty),
            Field("leaving", &State::Data::leaving, kOmitEmpty),
            Field("sent", &State::Data::delivered, kOmitEmpty))

State::State(std::string path) : kept_(std::move(path), "mail: the state") {}

bool State::WasHeard(const std::string& account, const std::string& message) const {
  return kept_.Look([&](const Data& data) {
    const auto found = data.heard.find(account);
    return found != data.heard.end() && found->second.contains(message);
  });
}

Result<> State::SetHeard(const std::string& account, const std::vector<std::string>& messages, const Time& at) {
  // Returns before an empty entry is made for the account or anything is written.
  if (messages.empty()) return {};
  return kept_.Change([&](Data& data) {
    std::map<std::string, Time>& heard = data.heard[account];
    // Hearing a mail again renews its time, so it is forgotten later.
    for (const std::string& message : messages) heard.insert_or_assign(message, at);
    KeepNewest(heard, kMostHeard, [](const Time& time) { return time; });
    return true;
  });
}

std::optional<Time> State::Leaving(const std::string& key) const {
  return kept_.Look([&](const Data& data) {
    const auto found = data.leaving.find(key);
    return found != data.leaving.end() ? std::optional(found->second) : std::nullopt;
  });
}

Result<> State::SetLeaving(const std::string& key, const std::optional<Time>& at) {
  return kept_.Change([&](Data& data) {
    // False when the key was not there, so nothing has changed.
    if (!at) return data.leaving.erase(key) > 0;
    data.leaving.insert_or_assign(key, *at);
    KeepNewest(data.leaving, kMostDelivered, [](const Time& time) { return time; });
    return true;
  });
}

std::optional<Sent> State::Delivered(const std::string& key) const {
  return kept_.Look([&](const Data& data) {
    const auto found = data.delivered.find(key);
    return found != data.delivered.end() ? std::optional(found->second.sent) : std::nullopt;
  });
}

Result<> State::SetDelivered(const std::string& key, const Sent& sent, const Time& at) {
  return kept_.Change([&](Data& data) {
    // Both maps change in one step, so a key is never kept as leaving and delivered at once.
    data.leaving.erase(key);
    data.delivered.insert_or_assign(key, Delivery{sent, at});
    KeepNewest(data.delivered, kMostDelivered, [](const Delivery& delivery) { return delivery.at; });
    return true;
  });
}

}  // namespace kesp::mail
