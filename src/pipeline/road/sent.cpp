/*
 * Answers an undo aimed at written text that has gone out or was dropped. It takes the first
 * dictated or reacting action of the last card and builds a rejected reply whose `failure` tells
 * which of the two happened. With no such action, or one in another status such as a draft, it
 * returns nothing and leaves the undo to the caller.
 */
#include "pipeline/road/sent.h"

#include <algorithm>
#include <utility>

#include "pipeline/road/behind.h"
#include "pipeline/road/rewording.h"

namespace kesp::pipeline {
namespace {

bool IsWritten(const core::Action& action) {
  return IsDictated({.capability = action.capability}) || action.capability == "message.react";
}

}  // namespace

std::optional<Reply> TooLate(const Parts& parts, const Command& undo) {
  const store::Cards::CardPtr last = LastCard(parts, undo.ctx);
  if (last == nullptr) return std::nullopt;
  const auto written = std::ranges::find_if(last->actions, IsWritten);
  if (written == last->actions.end()) return std::nullopt;
  const bool is_sent = written->status == core::status::kDone || written->status == core::status::kHandedOver;
  if (!is_sent && written->status != core::status::kDiscarded) return std::nullopt;

  core::Action late = {.capability = written->capability,
                       .params = {{"failure", is_sent ? "sent" : "not_sent"}},
                       .status = core::status::kRejected,
                       .certainty = core::certainty::kSure,
                       .reason = is_sent ? "it has been sent" : "it was not sent"};
  // Set only where the written action has them, so the reply carries no empty name.
  for (const char* const name : {"person", "person_name"}) {
    if (written->params.Has(name)) late.params.Set(name, written->params.Text(name));
  }
  return Reply{.action = std::move(late)};
}

}  // namespace kesp::pipeline
