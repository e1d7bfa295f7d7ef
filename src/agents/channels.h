// Networks on which an outside agent sends messages in the user's name, as the channels file names them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/duration_text.h"
#include "calendar/config.h"
#include "core/ports/channels.h"
#include "people/directory.h"

namespace kesp::agents {

struct Channel {
  std::string agent;        // its name
  std::string instruction;  // with "{text}" and the like in it; kesp's own when empty
};
const json::Table& JsonTable(const Channel*);

// How long agents may work; zero leaves the usual time.
struct Deadlines {
  DurationText message;       // on a message, before they are asked about it
  DurationText delegate;      // on other work
  DurationText status_grace;  // on the answer to that
  DurationText interim;       // before whoever speaks hears that the answer comes later
};
const json::Table& JsonTable(const Deadlines*);

// What agents are told not to do on their own; kesp's own words where a text is empty.
struct Rules {
  std::string one_way;
  std::string interactive;
};
const json::Table& JsonTable(const Rules*);

// The channels file. Channels are named as messaging::Canon has them.
struct ChannelsFile {
  // Reads and checks the file.
  static Result<ChannelsFile> Load(const std::string& path);

  std::map<std::string, Channel> channels;
  std::map<std::string, std::string> usual;  // the channel that somebody prefers, by their id
  core::MessageLevel min_level;
  Deadlines deadlines;
  std::optional<calendar::Section> calendar;
  Rules rules;
};
const json::Table& JsonTable(const ChannelsFile*);

class Channels final : public core::Channels {
 public:
  // The directory outlives this object.
  Channels(ChannelsFile file, const people::Directory& directory) : file_(std::move(file)), directory_(directory) {}

  std::optional<core::Route> Find(std::string_view person, std::string_view channel) const override;
  std::string Instruction(const core::Route& route, std::string_view message, std::string_view task) const override;
  core::MessageLevel MinLevel() const override { return file_.min_level; }

  const ChannelsFile& file() const { return file_; }

 private:
  std::string UsualOf(const people::Entity& person) const;  // empty for none

  const ChannelsFile file_;
  const people::Directory& directory_;
};

}  // namespace kesp::agents
