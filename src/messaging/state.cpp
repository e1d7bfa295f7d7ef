/*
 * Keeps what messaging must remember in one StateData, which kept_ holds in memory and writes to
 * the file. Readers go through Look and take values out, so nothing points into the shared data
 * afterwards. Writers go through Change with a function that edits the data in place and returns
 * whether it altered anything. Rules such as cursors that only move forward and the limit on sent
 * keys are applied inside that function, so that the test and the edit are one step. The tables at
 * the end give the layout of the file.
 */
#include "messaging/state.h"

#include <algorithm>
#include <vector>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "messaging/names.h"

namespace kesp::messaging {
namespace {

constexpr size_t kMaxSent = 2000;

struct SentKey {
  std::string id;
  Time at;
};
const json::Table& JsonTable(const SentKey*);

// Copies the value out, since a pointer into the map could dangle once Look has returned and
// another thread makes a change.
template <class T>
std::optional<T> Find(const std::map<std::string, T>& map, const std::string& key) {
  const auto found = map.find(key);
  return found == map.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

struct StateData {
  std::map<std::string, VoiceLink> links;                    // by endpoint
  std::map<std::string, std::vector<std::string>> distinct;  // people, by endpoint
  std::map<std::string, Default> defaults;                   // by person
  std::map<std::string, Cursor> read_out;                    // by chat
  std::map<std::string, SentKey> sent;                       // by the keys they were sent with
  std::map<std::string, Time> hints;                         // by person
};
const json::Table& JsonTable(const StateData*);

State::State(std::string path)
    : kept_(std::make_unique<Kept<StateData>>(std::move(path), "what messaging remembered")) {}

// Defined here because StateData is complete only in this file, and destroying kept_ needs the
// whole type.
State::~State() = default;

std::map<std::string, VoiceLink> State::Links() const {
  return kept_->Look([](const StateData& data) { return data.links; });
}

// Searches a copy of the links, so the names are normalized outside Look and the work grows with
// the number of links.
std::optional<std::pair<std::string, VoiceLink>> State::LastLink(std::string_view person, std::string_view name) const {
  const std::string spoken = NormalizeName(name);
  // A link with a person is matched by id alone, even if its name fits; only a link without one is
  // compared by name. So "Anna" without a person does not find a link whose person is "anna". A
  // name that normalizes to nothing counts as no name.
  const auto is_meant = [&](const VoiceLink& link) {
    if (person.empty() && spoken.empty()) return true;
    return link.person.empty() ? !spoken.empty() && NormalizeName(link.name) == spoken : link.person == person;
  };
  std::optional<std::pair<std::string, VoiceLink>> last;
  for (const auto& link : Links()) {
    // Strictly newer, so of two links with the same time the one whose endpoint sorts first stays.
    if (is_meant(link.second) && (!last || last->second.at < link.second.at)) last = link;
  }
  return last;
}

// Replaces an earlier link of the endpoint as a whole. The list in distinct goes in the same
// change, as it could contradict the new link; Unlink does not bring it back.
Result<> State::Link(const std::string& endpoint, VoiceLink link) {
  return kept_->Change([&](StateData& data) {
    data.links[endpoint] = std::move(link);
    data.distinct.erase(endpoint);
    return true;
  });
}

Result<> State::Unlink(const std::string& endpoint) {
  return kept_->Change([&](StateData& data) { return data.links.erase(endpoint) > 0; });
}

bool State::IsDistinct(const std::string& endpoint, std::string_view person) const {
  return kept_->Look([&](const StateData& data) {
    const auto people = data.distinct.find(endpoint);
    return people != data.distinct.end() && Contains(people->second, person);
  });
}

Result<> State::SetDistinct(const std::string& endpoint, const std::string& person) {
  return kept_->Change([&](StateData& data) {
    // The brackets add an empty list for a new endpoint, but then the person is always pushed, so
    // the early return never leaves an empty list behind.
    std::vector<std::string>& people = data.distinct[endpoint];
    if (Contains(people, person)) return false;
    people.push_back(person);
    return true;
  });
}

std::optional<Default> State::DefaultOf(const std::string& person) const {
  return kept_->Look([&](const StateData& data) { return Find(data.defaults, person); });
}

// Reports a change even when the same default is set again, as nothing is compared here.
Result<> State::SetDefault(const std::string& person, Default way) {
  return kept_->Change([&](StateData& data) {
    data.defaults[person] = std::move(way);
    return true;
  });
}

std::optional<Cursor> State::ReadOut(const std::string& chat) const {
  return kept_->Look([&](const StateData& data) { return Find(data.read_out, chat); });
}

Result<> State::SetReadOut(const std::map<std::string, Cursor>& cursors) {
  return kept_->Change([&](StateData& data) {
    bool moved = false;
    for (const auto& [chat, cursor] : cursors) {
      const auto [known, is_new] = data.read_out.try_emplace(chat, cursor);
      // An equal time is not progress either: with cursors at 20, 10 and 20 for one chat, only the
      // first is stored. A new chat skips this test, because its entry already holds the cursor
      // and would compare as equal.
      if (!is_new && known->second.at >= cursor.at) continue;
      known->second = cursor;
      moved = true;
    }
    return moved;
  });
}

// A key that was stored with an empty id still counts as sent; only an unknown key gives nullopt.
std::optional<std::string> State::Sent(const std::string& key) const {
  return kept_->Look([&](const StateData& data) {
    const auto sent = data.sent.find(key);
    return sent == data.sent.end() ? std::nullopt : std::optional(sent->second.id);
  });
}

Result<> State::SetSent(const std::string& key, const std::string& id, const Time& at) {
  return kept_->Change([&](StateData& data) {
    std::map<std::string, SentKey>& sent = data.sent;
    sent[key] = {.id = id, .at = at};
    // Age goes by the given time and not by the order of calls, so a new key older than all the
    // others is itself the one removed. Setting a known key again replaces its entry and does not
    // grow the map.
    while (sent.size() > kMaxSent) {
      sent.erase(std::ranges::min_element(sent, {}, [](const auto& entry) { return entry.second.at; }));
    }
    return true;
  });
}

// Looking and noting happen in one change, so two threads asking about the same person cannot both
// hear yes. A later call leaves the first time in place.
bool State::FirstHint(const std::string& person, const Time& at) {
  bool is_first = false;
  const Result<> saved = kept_->Change([&](StateData& data) {
    is_first = data.hints.try_emplace(person, at).second;
    return is_first;
  });
  // The answer comes from memory and holds without the file, so a failed write is only logged.
  if (!saved) log::Warn("a hint was given and cannot be noted", {{"error", saved.error()}});
  return is_first;
}

JSON_FIELDS(VoiceLink,
            Field("person", &VoiceLink::person, kOmitEmpty),
            Field("name", &VoiceLink::name, kOmitEmpty),
            Field("at", &VoiceLink::at))

JSON_FIELDS(Cursor,
            Field("message", &Cursor::message),
            Field("at", &Cursor::at))

namespace {

// Stays in the unnamed namespace, as SentKey and the declaration of its table do.
JSON_FIELDS(SentKey,
            Field("id", &SentKey::id),
            Field("at", &SentKey::at))

}  // namespace

// The quoted names are the keys in the saved file, so a renamed one no longer matches files
// already written.
JSON_FIELDS(StateData,
            Field("links", &StateData::links, kOmitEmpty),
            Field("distinct", &StateData::distinct, kOmitEmpty),
            Field("defaults", &StateData::defaults, kOmitEmpty),
            Field("read_out", &StateData::read_out, kOmitEmpty),
            Field("sent", &StateData::sent, kOmitEmpty),
            Field("hints", &StateData::hints, kOmitEmpty))

}  // namespace kesp::messaging
