// Questions for the web, and the news.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "models/web_search.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Web final : public Domain {
 public:
  // A device is told to wait when an answer takes longer than `patience`; zero lets it wait to the end.
  Web(const Road& road, models::AskWeb search, Duration patience);

  std::vector<std::string_view> Capabilities() const override { return {"query.news", "query.web"}; }
  std::optional<Reply> Handle(Command command) const override;

 private:
  Reply Ask(Command command) const;

  const Road& road_;
  const models::AskWeb search_;
  const Duration patience_;
};

}  // namespace kesp::pipeline
