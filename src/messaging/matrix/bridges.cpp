/*
 * Turns the state events by which bridges describe a room into a Bridge, and the ids and names of
 * bridged users into networks and phone numbers. The constructor compiles the configured patterns
 * and resolves the logins once; nothing changes afterwards, so calls need no lock. Read falls back
 * on NetworkOf when messaging has no name for a protocol.
 */
#include "messaging/matrix/bridges.h"

#include <algorithm>

#include "base/text.h"
#include "messaging/names.h"

namespace kesp::messaging::matrix {
namespace {

constexpr std::string_view kBridge = "m.bridge";
constexpr std::string_view kOldBridge = "uk.half-shot.bridge";

// The digits must run up to the colon: "@whatsapp_lid-491701234567:x.org" does not match because
// of "lid-".
const Expression kPhoneUser(R"(^@[a-z]+_\+?(\d{6,15}):)");
const Expression kPhoneName(R"(^\+?[\d\s()./-]{6,24}$)");

}  // namespace

Bridges::Bridges(const Config& config) : receiver_field_(config.bridges.receiver_field) {
  const messaging::Bridges& bridges = config.bridges;
  for (const auto& [network, pattern] : bridges.ghosts.value_or(std::map<std::string, std::string>())) {
    ghosts_.emplace_back(network, std::make_unique<const Expression>(pattern));
  }
  for (const std::string& pattern : bridges.bots.value_or(std::vector<std::string>())) {
    bots_.push_back(std::make_unique<const Expression>(pattern));
  }
  // An identity that is not found gives an empty login, but its ghost or space still gets an
  // entry.
  const auto login_of = [&config](const std::string& id) {
    const Identity* const identity = config.FindIdentity(id);
    return identity == nullptr ? "" : identity->login;
  };
  for (const auto& [identity, ghost] : bridges.login_ghosts) ghost_logins_.emplace(ghost, login_of(identity));
  for (const auto& [identity, space] : bridges.login_spaces) space_logins_.emplace(space, login_of(identity));
}

std::optional<Bridge> Bridges::Read(const Event& event) const {
  const json::Object& content = event.content.ObjectOrEmpty();
  const bool tells = event.state_key && (event.type == kBridge || event.type == kOldBridge);
  // State cannot be deleted, only emptied, so empty content means that the bridge is gone.
  if (!tells || content.empty()) return std::nullopt;

  const json::Value& channel = content["channel"];
  Bridge bridge{.bot = content["bridgebot"].TextOrEmpty(),
                .login = content[receiver_field_].TextOrEmpty(),
                .name = channel["displayname"].TextOrEmpty(),
                .is_old = event.type == kOldBridge};
  bridge.own_word = !bridge.bot.empty() && bridge.bot == event.sender;
  // The field may stand at the top or within the channel; the top one wins.
  if (bridge.login.empty()) bridge.login = channel[receiver_field_].TextOrEmpty();
  if (const std::string* const type = content["com.beeper.room_type"].Text()) bridge.type = *type;

  const std::string& protocol = content["protocol"]["id"].TextOrEmpty();
  std::string named = protocol.empty() ? *event.state_key : protocol;
  std::ranges::replace(named, '/', ' ');
  bridge.network = Network(named);
  // A protocol "gmessages" is tried as "@gmessages_", which a pattern such as "^@(gmessages|sms)_"
  // recognizes.
  if (bridge.network.empty() && !protocol.empty()) bridge.network = NetworkOf("@" + protocol + "_");  // as its users
  return bridge;
}

std::string_view Bridges::NetworkOf(std::string_view user) const {
  // ghosts_ is in the order of the network names, so the first of them wins where two patterns
  // match. The result points into ghosts_ and must not outlive this object.
  const auto found = std::ranges::find_if(ghosts_, [user](const auto& ghost) { return ghost.second->In(user); });
  return found == ghosts_.end() ? std::string_view() : found->first;
}

bool Bridges::IsBot(std::string_view user) const {
  return std::ranges::any_of(bots_, [user](const auto& bot) { return bot->In(user); });
}

std::string PhoneOfUser(std::string_view network, std::string_view user) {
  if (network != "whatsapp" && network != "signal" && network != "sms") return "";
  const std::optional<Match> match = kPhoneUser.Find(user);
  return match ? "+" + std::string((*match)[1]) : "";
}

std::string PhoneOfName(std::string_view network, std::string_view name) {
  name = text::Trim(name);
  if (network == "matrix" || !kPhoneName.In(name)) return "";
  const std::string digits = PhoneDigits(name);
  // A plus is kept but not made up: "0049 170 1234567" gives "491701234567".
  return name.starts_with('+') && !digits.empty() ? "+" + digits : digits;
}

}  // namespace kesp::messaging::matrix
