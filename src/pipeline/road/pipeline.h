// The way of one utterance: from a request to its finished card.
#pragma once

#include <vector>

#include "base/context.h"
#include "base/keyed_mutex.h"
#include "core/card.h"
#include "core/request.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/notices.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

class Pipeline final {
 public:
  explicit Pipeline(Parts parts);

  // For components and their domains, while the application is assembled.
  Parts& parts() { return parts_; }
  Road& road() { return road_; }

  // Understands the request, carries it out, and stores and publishes the card that it gives back. Never fails: every
  // failure is an action of the card. Any number of requests may run at once.
  core::Card Handle(const Context& ctx, core::Request request) const;

 private:
  std::vector<Reply> Answer(Context& ctx, core::Card& card) const;

  Parts parts_;
  Road road_;
  mutable Notices notices_;
  mutable KeyedMutex turns_;  // by id, then by device and text: a repeat waits for the card of what it repeats
};

}  // namespace kesp::pipeline
