// The connection to a NATS server. Whoever asks gets an answer, a refusal, or the end of their context; a connection
// that breaks is made anew, and takes nothing from the old one with it.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/queue.h"
#include "base/tasks.h"

namespace kesp::bus {

struct Message {
  std::string subject;
  std::string data;
  std::vector<std::pair<std::string, std::string>> headers = {};
  std::string reply = {};  // where an answer is expected; empty for nowhere
};

// The payloads of errors: the server lets us not use a subject, nobody listens on it, or there is no server that
// answers. In all three cases nothing has been sent to anybody.
struct Refused : Error::Detail {};
struct NobodyListens : Error::Detail {};
struct NotConnected : Error::Detail {};

struct Login {
  std::string url;
  std::string creds;  // paths of files
  std::string user;
  std::string password_file;  // read again for each connection
  std::string tls_cert;
  std::string tls_key;
  std::string tls_ca;
  std::string name = "kesp";
  std::string inbox_prefix = "_INBOX_kesp";  // of the subjects on which answers come
  Duration pause = std::chrono::seconds(2);  // between two attempts to connect, and some more by chance
};

// All operations may run at once from any thread.
class Nats final {
 public:
  // Fails when the server cannot be reached, or does not take the login.
  static Result<std::unique_ptr<Nats>> Connect(Login login);

  // What was published leaves before.
  ~Nats();

  Nats(const Nats&) = delete;
  Nats& operator=(const Nats&) = delete;

  // The answer of whoever listens on the subject. A server that does not answer a round trip first gets nothing, so
  // that no request is carried out long after its caller has given up.
  Result<Message> Request(const Context& ctx, Message message);

  // Several at once: they are sent in their order, and each has its answer at its place.
  std::vector<Result<Message>> RequestAll(const Context& ctx, std::vector<Message> messages);

  // Sends a message, or an answer to whoever asked. The server has it when this returns; one that does not answer gets
  // nothing, as above.
  Result<> Publish(const Context& ctx, const Message& message);

  // What comes in on the subject from now on, also over later connections. Of several programs with one `group` each
  // message reaches one; without a group, all. Once for each subject.
  Result<Queue<Message>> Subscribe(const std::string& subject, const std::string& group = "");

  // Nothing more comes in there. What has come stays in the queues.
  void Unsubscribe(const std::vector<std::string>& subjects);

  // Waits until there is a connection.
  Result<> Connected(const Context& ctx) const;

  // For the health report: "ok", "status", "server" …
  json::Object Health() const;

 private:
  struct State;
  explicit Nats(std::shared_ptr<State> state);

  void Watch(const Context& ctx);
  void Reconnect(const Context& ctx);

  const std::shared_ptr<State> state_;  // the library's threads know it, too
  Tasks tasks_;
};

}  // namespace kesp::bus
