// A language model behind an HTTP service that speaks the common chat-completions protocol.
#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "base/http/client.h"
#include "models/model.h"

namespace kesp::models {

inline constexpr char kPublicUrl[] = "https://openrouter.ai/api/v1";  // of the service that is asked when none is named

// A call lasts as long as its context lets it. Errors never repeat the key, even where the service does. All operations
// may run at once from any thread.
class Service final : public Model {
 public:
  struct Options {
    std::string url = {};             // the public service's when empty
    std::string key = {};             // none is sent when empty
    std::vector<std::string> models;  // the first one is asked for; the service may choose among all
    bool zero_retention = false;      // the service shall keep nothing
    std::string app = {};             // how we call ourselves
    json::Object extra = {};          // joins what is sent; a null takes a field away
    std::string serves = {};          // the role and the place in it, such as "llm 1"; for a UsageMeter
  };

  explicit Service(Options options);

  Result<Said> Ask(const Context& ctx, const Prompt& prompt) const override;

 private:
  Result<http::Response> Send(const Context& ctx, const Prompt& prompt, json::Object body) const;
  Result<http::Response> Post(const Context& ctx, const Prompt& prompt, const json::Object& body) const;
  void Count(const Context& ctx, const Result<http::Response>& response) const;
  std::string Label(const std::string& answered) const;

  Options options_;
  const http::Client client_;
  mutable std::atomic<bool> refuses_temperature_ = false;  // has done so once; no call sends it from then on
};

}  // namespace kesp::models
