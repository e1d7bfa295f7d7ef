// Chat messages: written, read out and answered.
//
//   "message.send", "message.react"  who is meant → through which chat → may it go → a yes → it goes as it was read
//   back "query.messages"                 read out, and no longer new once it was heard "query.news" "Was gibt's
//   Neues?" asks for messages first
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "messaging/polish.h"
#include "messaging/service.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Belongs on the road before the news of the web, and before others who send messages: whoever no chat reaches is left
// to them.
class Messages final : public Domain {
 public:
  // All of them outlive this object.
  Messages(const Road& road, messaging::Service& chats, messaging::Polisher& polisher)
      : road_(road), chats_(chats), polisher_(polisher) {}

  std::vector<std::string_view> Capabilities() const override;
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  bool ReadsBack(const Command& message) const override;
  std::optional<core::Intent> PutRight(const Command& waiting, std::string_view said) const override;
  void Finished(const Context& ctx, const core::Card& card, core::Session& session) const override;

 private:
  // The other domains, as they would take the command without this one.
  bool OthersServe(std::string_view capability) const;
  static bool FoundNothing(const Command& question, const Reply& reply);
  bool IsReachable(const Command& question, const Reply& reply) const;
  std::optional<Reply> ByOthers(const Command& command) const;
  Reply ByMail(const Command& question, const Reply& messages) const;
  Reply WithMails(const Command& question, Reply messages) const;

  std::optional<Reply> News(Command command) const;
  void NoteStranger(const std::string& endpoint, const std::string& person) const;

  const Road& road_;
  messaging::Service& chats_;
  messaging::Polisher& polisher_;
};

}  // namespace kesp::pipeline
