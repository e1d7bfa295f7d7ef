/*
 * Turns the channels file into routes to people and into the texts that tell an agent to send a
 * message. Loading checks each channel and rewrites channel names through messaging::Canon, and
 * the lookups rely on that form. Find pairs a person with a channel and falls back to the person's
 * usual one. Instruction then fills a pattern from that route and the message. The settings are
 * const once loaded, so these calls change nothing in the object.
 */
#include "agents/channels.h"

#include <algorithm>

#include "base/expression.h"
#include "base/json_fields.h"
#include "base/settings.h"
#include "base/text.h"
#include "messaging/names.h"

namespace kesp::agents {

JSON_FIELDS(Channel, Field("agent", &Channel::agent), Field("instruction", &Channel::instruction))

JSON_FIELDS(Deadlines,
            Field("message", &Deadlines::message),
            Field("delegate", &Deadlines::delegate),
            Field("status_grace", &Deadlines::status_grace),
            Field("interim", &Deadlines::interim))

JSON_FIELDS(Rules, Field("one_way", &Rules::one_way), Field("interactive", &Rules::interactive))

JSON_FIELDS(ChannelsFile,
            Field("channels", &ChannelsFile::channels),
            Field("default_channel", &ChannelsFile::usual),
            Field("min_level", &ChannelsFile::min_level),
            Field("deadlines", &ChannelsFile::deadlines),
            Field("calendar", &ChannelsFile::calendar),
            Field("delegate_rules", &ChannelsFile::rules))

namespace {

using text::Quote;

// The names in braces must be among those that Instruction replaces, else they would reach the
// agent as they stand. The message stands between "<<<" and ">>>", which is why Fenced takes such
// signs out of it.
constexpr std::string_view kInstruction =
    "kesp message task {task}. Send this message now, on behalf of the user.\n"
    "Channel: {channel}\n"
    "Recipient: {name} {handle}\n"
    "Text (send exactly this, verbatim; do not add, translate or change anything):\n"
    "<<<\n{text}\n>>>\n"
    "Do not ask questions. If you already sent the message of task {task}, do not send it again.";

// Goes after the filled pattern, the configured ones included, so each agent is told the same form
// of answer.
constexpr std::string_view kAnswer =
    "\nReply with exactly one line: \"SENT <message id or short receipt>\" when it went out, or \"FAILED <reason>\" "
    "when it did not.";

// An empty instruction passes because Instruction then takes kInstruction. The name is quoted as
// the file has it, since this runs before names are rewritten.
Result<> Check(const std::string& name, const Channel& channel) {
  if (channel.agent.empty()) return Error(Format("{} has no agent", Quote(name)));
  const std::string& told = channel.instruction;
  if (told.empty() || told.contains("{text}") || told.contains("{text_json}")) return {};
  return Error(Format("instruction of {} must contain {{text}} or {{text_json}}", Quote(name)));
}

// Channels are moved out of the file one by one, so after an error the file is half empty and must
// be dropped, as Load does.
Result<> Prepare(ChannelsFile& file) {
  std::map<std::string, Channel> channels;
  for (auto& [name, channel] : file.channels) {
    TRY(Check(name, channel));
    // Two spellings may become one name. The map is walked in the order of its keys, not of the
    // file, so of "WhatsApp" and "whatsapp business" the second one stays.
    const bool is_new = channels.insert_or_assign(messaging::Canon(name), std::move(channel)).second;
    if (!is_new) WarnOfSettings("channels: a channel stands twice; what it has last counts", {{"name", name}});
  }
  file.channels = std::move(channels);
  // A wish for a channel that is not configured is no error here; UsualOf passes over it.
  for (auto& [person, channel] : file.usual) channel = messaging::Canon(channel);

  std::string& level = file.min_level;
  if (level.empty()) level = "J";
  // Any case is accepted but the listed spelling is stored: "e" becomes "E", while "SV" matches
  // none and fails.
  for (const char* const known : {"S", "V", "J", "E"}) {
    if (!text::EqualIgnoringCase(level, known)) continue;
    level = known;
    return {};
  }
  return Error(Format("min_level {} (want S, V, J or E)", Quote(level)));
}

// The channel must be in canonical form already, as only the person's side is converted here. The
// result points into the person and lives no longer than that entity.
const people::Channel* On(const people::Entity& person, std::string_view channel) {
  const auto found = std::ranges::find(person.channels, channel,
                                       [](const people::Channel& known) { return messaging::Canon(known.kind); });
  return found == person.channels.end() ? nullptr : &*found;
}

// The text with what `make` gives for each match in its place.
template <class Make>
std::string WithEach(const Expression& expression, std::string_view text, Make make) {
  // What `make` gives is appended and not searched again, so signs in it that look like a match
  // stay as they are.
  std::string made;
  size_t from = 0;
  for (const Match& match : expression.FindAll(text)) {
    made.append(text.substr(from, match.start() - from)).append(make(match));
    from = match.start() + match[0].size();
  }
  return made.append(text.substr(from));
}

// The text with nothing in it that could end the place where it stands: "<<<" and ">>>" become other signs.
std::string Fenced(std::string_view message) {
  // Runs of three or more are replaced sign by sign: "<<<<" becomes four other signs, while "<<"
  // stays.
  static const Expression kFences("<{3,}|>{3,}");
  return WithEach(kFences, message, [](const Match& fence) {
    std::string signs;
    for (const char sign : fence[0]) signs += sign == '<' ? "‹" : "›";
    return signs;
  });
}

}  // namespace

Result<ChannelsFile> ChannelsFile::Load(const std::string& path) {
  ChannelsFile file = TRY(ReadSettings<ChannelsFile>(path));
  TRY(Prepare(file));
  return file;
}

// A configured wish comes first, then the channel marked as preferred, then the first in the
// person's list. Each must be both configured and among the person's channels, which Find relies
// on.
std::string Channels::UsualOf(const people::Entity& person) const {
  const auto wish = file_.usual.find(person.id);
  if (wish != file_.usual.end() && file_.channels.contains(wish->second) && On(person, wish->second) != nullptr) {
    return wish->second;
  }
  std::string first;
  for (const people::Channel& channel : person.channels) {
    const std::string name = messaging::Canon(channel.kind);
    if (!file_.channels.contains(name)) continue;
    if (channel.preferred) return name;
    if (first.empty()) first = name;
  }
  return first;
}

// An unknown person or a named channel that is not configured gives nothing. If just the person
// lacks the channel, the route leads over the usual one and `missing` keeps the one asked for.
std::optional<core::Route> Channels::Find(std::string_view person, std::string_view channel) const {
  const people::Entity* const entity = directory_.Get(person);
  if (entity == nullptr) return std::nullopt;
  core::Route route{.channel = messaging::Canon(channel), .name = entity->name};
  if (!route.channel.empty() && !file_.channels.contains(route.channel)) return std::nullopt;
  if (route.channel.empty() || On(*entity, route.channel) == nullptr) {
    // The exchange stores the old name in `missing` while the usual one takes its place. When no
    // channel was named, `missing` stays empty.
    route.missing = std::exchange(route.channel, UsualOf(*entity));
  }
  // Without a usual channel, a route with only name and `missing` still tells the caller what the
  // person lacks.
  if (route.channel.empty()) return route.missing.empty() ? std::nullopt : std::optional(route);
  // Neither lookup can fail here: the name was found on both sides above or comes from UsualOf.
  route.agent = file_.channels.at(route.channel).agent;
  route.handle = On(*entity, route.channel)->address;
  return route;
}

std::string Channels::Instruction(const core::Route& route, std::string_view message, std::string_view task) const {
  // These names must equal the keys of `values`, or at() below would throw. Other words in braces,
  // such as "{other}", are no match and stay.
  static const Expression kPlaces(R"(\{(task|channel|name|handle|text|text_json)\})");
  const auto channel = file_.channels.find(route.channel);
  const bool has_own = channel != file_.channels.end() && !channel->second.instruction.empty();
  const std::string_view pattern = has_own ? channel->second.instruction : kInstruction;
  // Only "text" is fenced; "text_json" is a JSON string, whose quotes and escapes mark its end.
  const std::map<std::string_view, std::string> values = {
      {"task", std::string(task)}, {"channel", route.channel},
      {"name", route.name},        {"handle", route.handle.empty() ? "" : Format("({})", route.handle)},
      {"text", Fenced(message)},   {"text_json", json::Write(json::Value(message))},
  };
  const std::string told = WithEach(kPlaces, pattern, [&](const Match& place) { return values.at(place[1]); });
  // Trimmed first, so that the line break at the start of kAnswer is the only one between the two.
  return std::string(text::Trim(told)).append(kAnswer);
}

}  // namespace kesp::agents
