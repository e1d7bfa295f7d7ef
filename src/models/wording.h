// How models word what was dictated.
#pragma once

#include <string>

#include "base/json.h"
#include "models/role.h"

namespace kesp::models {

struct Ticket {
  std::string title;
  std::string description;  // in Markdown; empty when the title says it all
};
const json::Table& JsonTable(const Ticket*);

// A ticket of a dictated to-do, whose title so far is `title`.
Result<Ticket> WordTicket(const Context& ctx, const Role& role, const std::string& language,
                          const std::string& dictation, const std::string& title);

// A dictated chat message without the slips of its recognition.
Result<std::string> Polish(const Context& ctx, const Role& role, const std::string& language,
                           const std::string& dictation);

}  // namespace kesp::models
