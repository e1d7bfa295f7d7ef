// A service on the loopback for tests and benchmarks: it answers as it is told to, or fails in a way of their choice.
#pragma once

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/context.h"
#include "base/http/connection.h"
#include "base/http/stream.h"
#include "base/tasks.h"
#include "base/text.h"

namespace kesp::http {

// What goes wrong with one request. It may be late, and one other thing.
struct Fault {
  Duration wait{};               // the answer comes this much later …
  const Event* until = nullptr;  // … or as soon as this has happened; never once the client has left

  std::optional<Response> instead = {};  // is answered, and nothing is done
  std::optional<std::string> raw = {};   // likewise these bytes, as they are; then it hangs up
  bool cut = false;                      // all is done, but the answer breaks off in the middle
  bool mute = false;                     // all is done, but it hangs up without an answer
};

inline const Fault kSilence = {.wait = std::chrono::hours(1)};
inline const Fault kHangUp = {.raw = ""};  // clients that had kept the connection ask again, unless it is for once
inline const Fault kCut = {.cut = true};
inline const Fault kMute = {.mute = true};

inline Fault Refusal(int status, std::string body = "") {
  return {.instead = Response{.status = status, .body = std::move(body)}};
}

// What the query of a request says under this name; empty when it says nothing.
inline std::string ParameterOf(const Request& request, std::string_view name) {
  const std::string_view url = request.url;
  for (const std::string_view part : text::Split(url.substr(std::min(url.find('?'), url.size() - 1) + 1), "&")) {
    if (part.starts_with(name) && part.substr(name.size()).starts_with('=')) {
      return std::string(part.substr(name.size() + 1));
    }
  }
  return "";
}

// All operations may run at once from any thread.
class TestService final {
 public:
  // Answers whole requests, whose address begins with the path. It may be called for several at once, until this object
  // has gone: so that stands last in its owner.
  using Answer = std::function<Response(const Request&)>;

  // One that comes back after a restart listens at the address that it had.
  explicit TestService(Answer answer, const std::optional<Certificate>& certificate = {},
                       const std::string& address = "127.0.0.1:0")
      : answer_(std::move(answer)),
        scheme_(certificate ? "https" : "http"),
        listener_(Listener::Open(address, certificate).value()) {
    tasks_.Go("test service", [this](const Context&) { Accept(); });
  }

  ~TestService() { closing_.Set(); }

  // Without a path.
  std::string url() const { return Format("{}://127.0.0.1:{}", scheme_, listener_.port()); }

  // The next request that holds `word` goes wrong.
  void Fail(std::string word, Fault fault) {
    const std::unique_lock lock(mutex_);
    faults_.emplace_back(std::move(word), std::move(fault));
  }

  // What was asked so far.
  std::vector<Request> Requests() const {
    const std::unique_lock lock(mutex_);
    return requests_;
  }

  // How many requests held `word` so far, in "METHOD /path?query" or in their body.
  long Count(std::string_view word = "") const {
    const std::unique_lock lock(mutex_);
    return CountLocked(word);
  }

  // Waits until so many have come.
  Result<> Await(const Context& ctx, std::string_view word = "", long count = 1) {
    std::unique_lock lock(mutex_);
    return Wait(ctx, lock, changed_, [&] { return CountLocked(word) >= count; });
  }

 private:
  static bool Holds(const Request& request, std::string_view word) {
    return request.body.contains(word) || (request.method + " " + request.url).contains(word);
  }

  // With the mutex held.
  long CountLocked(std::string_view word) const {
    return std::ranges::count_if(requests_, [word](const Request& request) { return Holds(request, word); });
  }

  void Accept() {
    while (std::optional<Stream> accepted = listener_.Accept(closing_).value()) {
      const auto stream = std::make_shared<Stream>(*std::move(accepted));
      tasks_.Go("test service", [this, stream](const Context& ctx) {
        const auto serve = [&](const Context&, Incoming& incoming, Reply& reply) { Serve(*stream, incoming, reply); };
        Converse(ctx, *stream, serve, {}, closing_);
      });
    }
  }

  void Serve(Stream& stream, Incoming& incoming, Reply& reply) {
    const Request request = Read(incoming);
    const Fault fault = Note(request);
    const Event& end = fault.until != nullptr ? *fault.until : closing_;
    if (fault.wait > Duration() && stream.Await(Monotonic::now() + fault.wait, end)) return;  // the client has left
    if (fault.raw) return HangUp(stream, *fault.raw);

    Response response = fault.instead ? *fault.instead : answer_(request);
    if (fault.mute) return HangUp(stream, "");
    reply.status = response.status;
    reply.headers = std::move(response.headers);
    reply.body = std::move(response.body);
    if (!fault.cut) return;
    reply.body.resize(reply.body.size() / 2);
    if (reply.Flush()) HangUp(stream, "");
  }

  static Request Read(Incoming& incoming) {
    incoming.body_limit = 256 << 20;
    Request request = {.method = incoming.method, .url = incoming.Path(), .headers = incoming.headers};
    for (const Parameter& parameter : incoming.query) {
      request.url += (request.url.contains('?') ? "&" : "?") + parameter.name + "=" + parameter.value;
    }
    request.body = incoming.ReadAll().value();
    return request;
  }

  // Keeps the request, and gives the fault that is meant for it.
  Fault Note(const Request& request) {
    const std::unique_lock lock(mutex_);
    requests_.push_back(request);
    changed_.notify_all();
    const auto planned =
        std::ranges::find_if(faults_, [&request](const auto& plan) { return Holds(request, plan.first); });
    if (planned == faults_.end()) return {};
    Fault fault = std::move(planned->second);
    faults_.erase(planned);
    return fault;
  }

  static void HangUp(Stream& stream, std::string_view last_words) {
    const Monotonic::time_point soon = Monotonic::now() + std::chrono::seconds(1);
    if (stream.Write(last_words, soon)) stream.Close(soon);
  }

  const Answer answer_;
  const std::string scheme_;
  Listener listener_;
  Event closing_;

  mutable std::mutex mutex_;  // guards what stands below, up to the blank line
  std::condition_variable_any changed_;
  std::vector<std::pair<std::string, Fault>> faults_;
  std::vector<Request> requests_;

  Tasks tasks_;
};

}  // namespace kesp::http
