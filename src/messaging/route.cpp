#include "messaging/route.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "messaging/names.h"

namespace kesp::messaging {
namespace {

using Endpoints = std::vector<const Endpoint*>;

// Leaves out who only shows the name of somebody whose chat on the same network is known.
Endpoints WithoutStrangers(const Endpoints& all) {
  Endpoints own;
  for (const Endpoint* const endpoint : all) {
    const bool is_other = !IsTied(*endpoint) && std::ranges::any_of(all, [&](const Endpoint* known) {
      return IsTied(*known) && MayBeTwoPeople(*endpoint, *known);
    });
    if (!is_other) own.push_back(endpoint);
  }
  return own;
}

// Whether some of them are different people who show the same name.
bool AreSeveralPeople(const Endpoints& endpoints) {
  return std::ranges::any_of(endpoints, [&](const Endpoint* one) {
    return std::ranges::any_of(endpoints, [&](const Endpoint* other) { return MayBeTwoPeople(*one, *other); });
  });
}

Endpoints Fitting(const Endpoints& endpoints, const Default& way) {
  Endpoints fitting;
  std::ranges::copy_if(endpoints, std::back_inserter(fitting), [&](const Endpoint* one) { return way.Fits(*one); });
  return fitting;
}

// The one with the latest activity; null when there is no such one.
const Endpoint* Newest(const Endpoints& endpoints) {
  const Endpoint* const newest = *std::ranges::max_element(endpoints, {}, &Endpoint::last_at);
  const bool is_alone = std::ranges::count(endpoints, newest->last_at, &Endpoint::last_at) == 1;
  return is_alone && newest->last_at.IsSet() ? newest : nullptr;
}

std::string RecentReason(const Time& at) {
  return Format("most recent conversation ({})", ToText(CivilMinute(at.Reading())));
}

}  // namespace

Resolution Router::Choose(const Book& book, const std::string& person, const Default& way,
                          std::string_view endpoint) const {
  const Endpoints all = book.Of(person);
  const auto picked = std::ranges::find(all, endpoint, &Endpoint::key);
  if (picked != all.end()) return Chosen{.endpoint = **picked, .rule = "chosen", .reason = "picked in the dialog"};

  Endpoints own = WithoutStrangers(all);
  std::erase_if(own, [](const Endpoint* one) { return one->identity.empty(); });
  Endpoints left = Fitting(own, way);
  if (left.empty()) return Missing(book, person, way);
  if (left.size() == 1) {
    const bool is_only = own.size() == 1;
    if (way.empty()) return Chosen{*left[0], "only", "the only endpoint", is_only};
    return Chosen{*left[0], "override", "spoken: " + config_.Label(way), is_only};
  }

  if (AreSeveralPeople(left)) {
    Endpoints tied;
    std::ranges::copy_if(left, std::back_inserter(tied), [](const Endpoint* one) { return IsTied(*one); });
    if (tied.empty()) return Ask(book, left);
    left = std::move(tied);
  }
  for (const auto& [source, settled] : DefaultsOf(person)) {
    const Endpoints fitting = settled ? Fitting(left, *settled) : Endpoints();
    if (fitting.empty()) continue;
    left = fitting;
    if (left.size() > 1) break;
    return Chosen{*left[0], "default", Format("default of the person ({})", source), way.empty()};
  }
  if (const Endpoint* const newest = Newest(left)) {
    return Chosen{.endpoint = *newest, .rule = "recent", .reason = RecentReason(newest->last_at)};
  }
  const auto usual = std::ranges::find(config_.identities, true, &Identity::usual);
  if (usual != config_.identities.end() && std::ranges::count(left, usual->id, &Endpoint::identity) == 1) {
    const Endpoint& fitting = **std::ranges::find(left, usual->id, &Endpoint::identity);
    return Chosen{.endpoint = fitting, .rule = "default_identity", .reason = "default identity " + usual->id};
  }
  return Ask(book, left);
}

// Nothing that is known leads to the person.
Resolution Router::Missing(const Book& book, const std::string& person, const Default& way) const {
  for (const Endpoint* const similar : book.Similar(person)) {
    const bool may_be = !similar->identity.empty() && way.Fits(*similar) && !state_.IsDistinct(similar->key, person);
    if (may_be) return SamePerson{*similar};
  }
  const bool has_chats = !book.Of(person).empty();
  if (way.empty() || !has_chats) return NoWay{has_chats};
  NotThatWay missing{.asked = config_.Label(way)};
  const Resolution any = Choose(book, person, {}, "");
  if (const Chosen* const other = std::get_if<Chosen>(&any)) missing.other = *other;
  if (const WhichOne* const others = std::get_if<WhichOne>(&any)) missing.others = *others;
  return missing;
}

Resolution Router::Ask(const Book& book, const Endpoints& options) const {
  WhichOne question{.options = {}, .labels = {}, .reason = Format("{} endpoints, no rule decides", options.size())};
  for (const Endpoint* const option : options) {
    std::string label = book.Label(*option);
    if (Contains(question.labels, label)) continue;  // a second chat with the same one is no other way
    question.options.push_back(*option);
    question.labels.push_back(std::move(label));
  }
  if (question.options.size() > 1) return question;
  return Chosen{.endpoint = *options[0], .rule = "recent", .reason = RecentReason(options[0]->last_at)};
}

// What is settled for a person, in the order in which it counts.
std::vector<Router::Settled> Router::DefaultsOf(const std::string& person) const {
  const auto written = config_.defaults.find(person);
  std::vector<Settled> defaults = {
      {"config", written == config_.defaults.end() ? std::nullopt : std::optional(written->second)},
      {"voice", state_.DefaultOf(person)},
  };
  const people::Entity* const entity = people_.Get(person);
  if (entity == nullptr) return defaults;
  for (const people::Channel& channel : entity->channels) {
    if (!channel.preferred || channel.identity.empty()) continue;
    defaults.push_back({"directory", Default{channel.identity, std::string(Network(channel.kind))}});
    break;
  }
  return defaults;
}

}  // namespace kesp::messaging
