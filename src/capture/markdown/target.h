// Writes captures as lines into Markdown files, as a notes program or a synchronised vault reads them.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/zone.h"
#include "capability/target.h"
#include "capture/capture.h"
#include "capture/key_log.h"

namespace kesp::capture::markdown {

// Two templates say where a capture goes and how its lines read. Their placeholders are {kind}, {date}, {time},
// {title}, {text}, {body}, {person}, {due}, {speaker}, {device}, {id}, {list} and, for the user's own kinds,
// {field.<name>}. All operations may run at once from any thread.
class Target final : public capability::Target, public capability::Undoer {
 public:
  // Whole lines of a file, and what comes in their place. Without old ones, the new ones go to its end.
  struct Change {
    std::string path;  // below the folder
    std::string before;
    std::string after;
  };

  struct Options {
    std::string name;
    std::string folder;      // an absolute path; nothing outside it is written
    std::string path = {};   // below the folder; when empty, a file for each kind and day, and one for each list
    std::string entry = {};  // when empty, a box to tick for to-dos and the like, the time and the text for others
    Zone zone = Zone::Local();
    Names names = {};
    std::unique_ptr<KeyLog> done = std::make_unique<KeyLog>();
    Now now = SystemNow;
  };

  // Fails for an unknown placeholder and for a path that leaves the folder.
  static Result<std::unique_ptr<Target>> New(Options options);

  // Gives the file's path below the folder.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  // The same for an action that means the changes which `plan` gives.
  Result<std::string> Carry(const Context& ctx, std::string_view key, const core::Action& action,
                            const std::function<Result<std::vector<Change>>()>& plan);

  // Puts the lines back as they were before one of the last actions since the start. A line that somebody else has
  // changed stays, and is a final error.
  Result<> Undo(const Context& ctx, const core::Action& done) override;

  // Where a capture goes, below the folder.
  std::string PathOf(const Capture& capture) const;
  const Options& options() const { return options_; }

  std::string Name() const override { return options_.name; }
  std::vector<capability::Trait> Traits() const override { return {"due", "assignable", "body"}; }

 private:
  struct Step {
    core::Action action;
    std::vector<Change> changes;
  };

  explicit Target(Options options) : options_(std::move(options)) {}

  Result<Change> Entry(const Capture& capture) const;
  Result<> Apply(const Context& ctx, const std::vector<Change>& changes) const;

  const Options options_;
  std::mutex mutex_;        // guards `steps_`
  std::deque<Step> steps_;  // what may be taken back, the newest last
};

}  // namespace kesp::capture::markdown
