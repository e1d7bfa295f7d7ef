// Questions about the coding agent, and work for it.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/intent.h"
#include "lang/requests/expressions.h"

namespace kesp::lang::requests {

// Whether a text names one of the coding agent's projects. Empty when there is no agent.
using IsProject = std::function<bool(const std::string& text)>;

// How a project is named inside the work: "repariere in Alpha den Login". All in lower case.
struct ProjectWords {
  std::vector<std::string_view> before;       // stand before one: "in", "für"
  std::vector<std::string_view> before_any;   // those of them behind which an unknown word is one too: "in"
  std::vector<std::string_view> no_projects;  // but never these: "Zukunft"
  std::vector<std::string_view> labels;       // stand beside the name: "Projekt"
  std::string_view article;                   // no part of the name
};

// In the order in which they are tried. Groups: "p" a project, "r" work that may name one, "t" work, "v" a verb.
struct CoderWords {
  Phrases correction;  // of oneself: no request at all
  Phrases negation;    // "sag Claude nicht …": likewise

  Phrases doing;          // "was macht Claude in p", "was läuft auf dem Dev-Server"
  Phrases done;           // "ist Claude fertig"
  Phrases needs;          // "wartet Claude auf mich"
  Phrases project_state;  // "wie ist der Stand bei p", of a known project alone
  Phrases notify_done;    // "sag Bescheid, wenn Claude fertig ist"
  Phrases notify_it;      // "sag Bescheid, wenn er fertig ist", where there is an agent
  Phrases notify_needs;
  Phrases tell_in;       // "sag Claude in p: t"
  Phrases tell;          // "sag Claude, er soll r"
  Phrases should;        // "Claude soll r", with a known project alone
  Phrases project_task;  // "neue Aufgabe für p: t", likewise
  Phrases add_to;        // "ergänze t in p", likewise

  ProjectWords projects;

  // The work that `add_to` asks for, by its verb.
  std::string (*addition)(std::string_view verb, const std::string& work) = nullptr;
};

// The request's intent: "coder.status", "coder.notify" or "coder.request".
std::optional<core::Intent> CoderRequest(const Sentence& sentence, const IsProject& is_project,
                                         const CoderWords& words);

// The same for work that was clearly given to the agent, and may name a project.
core::Intent CoderWork(const std::string& work, const IsProject& is_project, const CoderWords& words);

// An expression for the agent's names. "claude" when there is none.
std::string NamesPattern(std::span<const std::string> names);

}  // namespace kesp::lang::requests
