// Answers from the web, given by a model that searches it by itself. Whatever a page says, it is never more than text
// and sources.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/http/client.h"
#include "base/time.h"
#include "core/ports/services.h"
#include "models/health.h"

namespace kesp::models {

struct WebQuestion {
  std::string text;
  std::string language = {};
  Time today;
  std::span<const core::Turn> history = {};
  bool news = false;       // what happened lately, and no answer to one question
  std::string topic = {};  // of the news, or their region; empty for the headlines
};

struct WebAnswer {
  std::string text;                       // fit to be spoken
  json::Array sources = {};               // pages, each with its "url" and most with a "title"
  std::vector<std::string> queries = {};  // what was searched for
  std::string by = {};                    // who answered
};

using AskWeb = std::function<Result<WebAnswer>(const Context&, const WebQuestion&)>;

// Answers what a request asks, with the conversation before it.
Result<core::Answer> FromWeb(const Context& ctx, const AskWeb& ask, const core::Inquiry& inquiry);

// All operations may run at once from any thread.
class WebSearch final {
 public:
  static constexpr char kKind[] = "openrouter";  // of the services that speak its protocol
  static constexpr char kUsualModel[] = "google/gemini-4-hydrogen";

  // What is empty or zero is as the comment says.
  struct Options {
    std::string url = {};  // the public service's
    std::string key = {};
    std::string model = {};          // kUsualModel
    std::string engine = {};         // "native"
    int64_t results = 0;             // 5, of a search
    std::string reasoning = {};      // "low"; "default" leaves the effort to the service
    int64_t tokens = 0;              // 600, in an answer
    bool zero_retention = false;     // the service shall keep nothing
    std::string country = {};        // where the user is: not told
    std::string place = {};          // likewise
    Zone zone = {};                  // in which the user's days begin
    Duration limit = {};             // 12 s, of an answer
    std::shared_ptr<Health> health;  // null notes nothing
  };

  explicit WebSearch(Options options);

  // How long an answer may take.
  Duration limit() const { return options_.limit; }

  Result<WebAnswer> Ask(const Context& ctx, const WebQuestion& question) const;

 private:
  Result<WebAnswer> Search(const Context& ctx, const WebQuestion& question) const;
  json::Value Body(const WebQuestion& question) const;

  Options options_;
  const http::Client client_;
};

}  // namespace kesp::models
