// The lists of a Markdown target. They are files with a box to tick for each thing, which other programs change, too:
// so all that stands in them counts, whoever wrote it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "capability/target.h"
#include "capture/markdown/target.h"

namespace kesp::capture::markdown {

// Serves "list.add", "list.remove", "list.clear" and "query.list". All operations may run at once from any thread.
class Lists final : public capability::Target, public capability::Querier, public capability::Undoer {
 public:
  // Whether the target keeps its lists so that they can be told from all else: as it does without templates.
  static bool Fit(const markdown::Target& target);

  explicit Lists(std::shared_ptr<markdown::Target> target) : target_(std::move(target)) {}

  // Ticks off what is removed.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;
  Result<std::vector<std::string>> Query(const Context& ctx, const core::Action& action) override;
  Result<> Undo(const Context& ctx, const core::Action& done) override { return target_->Undo(ctx, done); }

  std::string Name() const override { return target_->Name(); }
  std::vector<capability::Trait> Traits() const override;

 private:
  struct Thing {
    std::string text;
    markdown::Target::Change tick;
  };

  Result<std::vector<Thing>> OpenOn(const std::string& list) const;

  const std::shared_ptr<markdown::Target> target_;
};

}  // namespace kesp::capture::markdown
