// "Schreib Mira und Helga: …" is a message for each of them. Each is read back by itself, one after the other.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// In the intent of a message: the names of those who get the same when it has gone, with " und " between them.
inline constexpr char kOthers[] = "others";

// Who is to get a message as well: "Ja, auch an Mira", "Send the same to Helga". Empty for nobody.
std::string AlsoTo(std::string_view utterance);

// "Jonas" of "Nein, nur Jonas"; empty for any other utterance.
std::string OnlyTo(std::string_view utterance);

// Belongs on the road before whoever carries out its capability, "message.send" or "mail.compose".
class EachRecipient final : public Domain {
 public:
  // Both outlive this object.
  EachRecipient(const Road& road, std::string_view capability) : road_(road), capability_(capability) {}

  std::vector<std::string_view> Capabilities() const override { return {capability_}; }
  std::optional<Reply> Handle(Command command) const override;
  std::optional<Reply> CarryOut(Command command) const override;
  bool ReadsBack(const Command& message) const override;

 private:
  // The names of several people, all of whom are known; none for one, and for a group with such a name.
  std::vector<std::string> NamesIn(const Command& message) const;
  bool IsKnown(const Command& message, std::string_view name) const;
  bool OthersReadBack(Command message, std::string_view name) const;
  Reply Send(const Command& message) const;

  const Road& road_;
  const std::string_view capability_;
};

}  // namespace kesp::pipeline
