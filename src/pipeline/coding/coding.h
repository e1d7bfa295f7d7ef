// "Sag Claude, er soll im Shop die Tests reparieren", "Was macht Claude gerade?", "Sag Bescheid, wenn er fertig ist".
//
//   which project? → "Soll Claude im Shop jetzt loslegen?" → "Ja" → bridge
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "agents/coder/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

class Coding final : public Domain {
 public:
  // Without a service, an agent of the name "coder" gets the work, and nobody knows how it is doing. Both outlive this
  // object.
  Coding(const Road& road, agents::coder::Service* service) : road_(road), service_(service) {}

  std::vector<std::string_view> Capabilities() const override;
  std::optional<Reply> Handle(Command command) const override;

  // "Nein, in der Kasse"
  std::optional<core::Intent> PutRight(const Command& waiting, std::string_view said) const override;

  // Hands over the work that was read back.
  std::optional<Reply> CarryOut(Command command) const override;

 private:
  const Road& road_;
  agents::coder::Service* const service_;
};

// What is said when a session of the agent has come to what somebody waits for.
std::string SpokenNews(const Road& road, const core::Request& request, const std::string& agent,
                       const agents::coder::Session& session);

}  // namespace kesp::pipeline
