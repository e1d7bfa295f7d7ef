// A service of language models on the loopback for tests and benchmarks: it says what it is told to.
#pragma once

#include <memory>
#include <mutex>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "models/service.h"

namespace kesp::models {

class TestService final {
 public:
  static constexpr char kKey[] = "sk-secret";

  // It answers with this text until it is told another one.
  explicit TestService(std::string text = "Okay.") { Say("", std::move(text)); }

  // What it answers from now on to requests that hold `word`, and why it ends there.
  void Say(std::string word, std::string text, std::string reason = "stop") {
    const std::unique_lock lock(mutex_);
    lines_.push_back({std::move(word), std::move(text), std::move(reason)});
  }

  // The requests' bodies so far.
  std::vector<json::Value> Asked() const {
    std::vector<json::Value> asked;
    for (const http::Request& request : line.Requests()) asked.push_back(json::Parse(request.body).value());
    return asked;
  }

  // How to reach it. Its model is called "test-model".
  Service::Options options() const { return {.url = line.url(), .key = kKey, .models = {"test-model"}}; }
  std::shared_ptr<const Service> Client() const { return std::make_shared<Service>(options()); }

 private:
  struct Line {
    std::string word;
    std::string text;
    std::string reason;
  };

  http::Response Answer(const http::Request& request) const {
    const std::unique_lock lock(mutex_);
    for (const Line& said : lines_ | std::views::reverse) {
      if (!request.body.contains(said.word)) continue;
      const json::Object choice = {{"message", json::Object{{"role", "assistant"}, {"content", said.text}}},
                                   {"finish_reason", said.reason}};
      return {.body = json::Write(json::Object{{"choices", json::Array{choice}}})};
    }
    return {.status = 500};
  }

  mutable std::mutex mutex_;  // guards `lines_`
  std::vector<Line> lines_;

 public:
  http::TestService line{[this](const http::Request& request) { return Answer(request); }};
};

}  // namespace kesp::models
