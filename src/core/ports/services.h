// What the pipeline asks of components that may not be there: language models, the web, the speaker's phone, a bus.
// Each function may be missing, and may be called from many requests at once.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "core/intent.h"
#include "core/request.h"
#include "core/session.h"

namespace kesp::core {

// What a model is asked about.
struct Inquiry {
  const Request& request;
  std::span<const Turn> history = {};
  std::span<const std::string> recent = {};        // actions, newest first
  std::map<std::string, std::string> routes = {};  // of a plan: capabilities, each with what it is good for
  std::span<const std::string> results = {};       // of its steps, to make one answer of
};

struct Answer {
  std::string kind;  // "answer", "live" for the web, "agent", "steps" or "cannot"
  std::string text;  // fit to be spoken
  json::Array sources;
  std::vector<Intent> steps;        // backed by what was said
  bool compose = false;             // one answer is to be made of their results
  std::vector<std::string> checks;  // for the trace
  int64_t tokens = 0;
  std::string model;  // who answered, for the trace
};

struct Services {
  template <class T>
  using Model = std::function<Result<T>(const Context&, const Inquiry&)>;

  Model<Understanding> translate;
  Model<Answer> answer, search, plan;

  // Tells the request's device what comes after its card.
  std::function<void(const Request&, std::string text)> tell;

  // Sends a text to the speaker's phone, without the secrets that it holds. What it gives joins the action: the
  // "channel", a "preview", and which kinds of secrets were "redacted".
  std::function<Result<json::Object>(const Context&, std::string text)> share;

  // Tells others of an event, a JSON document, and never waits for them.
  std::function<void(std::string subject, std::string id, std::string event)> publish;

  // Gives work to whoever takes it, and waits until it is kept for them. What fails nobody gets later.
  std::function<Result<>(const Context&, std::string subject, std::string id, const json::Value& work)> hand_out;
};

}  // namespace kesp::core
