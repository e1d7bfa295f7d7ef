// All that the pipeline works with. Start-up fills it once; requests only read it, many at a time.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/tasks.h"
#include "base/time.h"
#include "capability/capability.h"
#include "capability/registry.h"
#include "core/ports/decider.h"
#include "core/ports/device_resolver.h"
#include "core/ports/fast_path.h"
#include "core/ports/person_resolver.h"
#include "core/ports/services.h"
#include "core/ports/sessions.h"
#include "core/ports/time_resolver.h"
#include "core/window.h"
#include "lang/speech/speech.h"
#include "pipeline/words/lexicon.h"
#include "store/cards.h"

namespace kesp::pipeline {

struct Command;

// How long things count, and how long the pipeline waits.
struct Windows {
  Duration repeat = std::chrono::minutes(10);     // in which the same words from a device are a repeat
  Duration pronoun = std::chrono::minutes(10);    // in which "ihm", "her" finds who was spoken of
  Duration recent = std::chrono::minutes(10);     // in which a model hears of earlier actions
  Duration dialog = std::chrono::minutes(2);      // for an answer to a question, and for what a follow-up refers to
  Duration session = std::chrono::minutes(15);    // for which a device's session is kept
  Duration translator = std::chrono::seconds(3);  // for a model's understanding, where somebody waits for the answer
  Duration translator_one_way = std::chrono::seconds(20);  // and where nobody does
  Duration answer = std::chrono::seconds(10);              // for a model's answer to a question
  Duration search = std::chrono::seconds(15);              // for one from the web
  Duration notice = {};  // after which it is told that the web's will follow; never when it is none
  Duration compose = std::chrono::seconds(6);  // for one made of several
};

// What one language brings.
struct Language {
  std::unique_ptr<const core::FastPath> rules;
  std::unique_ptr<const core::TimeResolver> times;
  std::unique_ptr<const lang::speech::Speech> speech;
  std::shared_ptr<const words::Lexicon> words;                                         // by which sentences are judged
  std::optional<Duration> (*duration)(std::string_view text);                          // "zehn Minuten"
  std::optional<core::Window> (*mail_when)(std::string_view phrase, const Time& now);  // "seit letzter Woche"
  Zone zone = {};                                                                      // in which its days begin

  // The parts of a message request that are no part of the message, "emoji" and "identity". Missing where no chats are
  // set up.
  std::function<std::map<std::string, std::string>(std::string_view text)> message_via = {};
};

// A kind of capture that the user has defined.
struct Kind {
  std::string id;
  std::string capability;                    // a built-in one, or "capture." and the id
  std::map<std::string, std::string> spans;  // of the built-in capability
  std::map<std::string, std::string> fields;
};

struct Parts {
  store::Cards& cards;
  core::Sessions& sessions;
  const capability::Catalog& catalog;
  const capability::Registry& targets;
  const core::PersonResolver& people;
  const core::Decider& policy;
  Tasks& tasks;  // for work that outlives its request

  std::map<std::string, Language, std::less<>>
      languages;                               // by code; "de" stands in for what is missing, so it is there
  const core::DeviceResolver* home = nullptr;  // null without one
  core::Services services = {};
  std::map<std::string, Kind, std::less<>> kinds = {};  // by id
  std::vector<std::string> lists = {};                  // their names

  // The words by which outside agents are called.
  std::vector<std::string> agents = {"claude", "cloud code", "codex", "zededa"};

  // Keeps an action for the user to look at. `id` is the same for a repeat.
  // Gives the id of what it keeps.
  std::function<Result<std::string>(const Context&, std::string_view key, const core::Action&)> inbox = {};

  // Queues a command that its target could not carry out, to be tried again by Road::Try; no when it is not queued.
  std::function<bool(const Command&, std::string_view target, const Error&)> retry = {};

  std::map<std::string, std::string> versions = {};  // of the program's parts, for the cards
  Windows windows = {};
  bool test = false;  // nothing leaves the process
  Now now = SystemNow;

  // The language of a request, such as "en-US"; German where there is none of its own.
  const Language& LanguageOf(const core::Request& request) const;

  // What the home knows of the devices that somebody means; nothing without a home.
  std::optional<core::DeviceValue> DevicesOf(const core::Intent& intent, const core::Request& request) const;
};

}  // namespace kesp::pipeline
