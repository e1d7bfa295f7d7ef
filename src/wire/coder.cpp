#include "wire/coder.h"

#include "base/text.h"

namespace kesp::wire {

Result<core::AgentReply> Coder::Send(const Context& ctx, std::string_view, std::string_view text,
                                     const core::AgentOptions& options) {
  const std::string ticket = TRY(linear_->Delegate(ctx, Name(), text, options.speaker));
  const bool english = text::Lower(options.from.language).starts_with("en");
  return core::AgentReply{.text = english ? Format("Ticket {} for the coding agent.", ticket)
                                          : Format("Ticket {} an den Coding-Agenten.", ticket)};
}

}  // namespace kesp::wire
