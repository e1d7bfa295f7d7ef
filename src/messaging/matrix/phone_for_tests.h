// Somebody's phone for tests: a device at the small homeserver with the encryption of today's Matrix clients.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "base/dialogue_for_tests.h"
#include "base/json.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::messaging::matrix {

// One thread at a time. It does something, and takes news in, only while it is told to; what it waits for in vain for
// 30 s throws.
class TestPhone final {
 public:
  // Logs in as a new device, which must not have had keys before.
  TestPhone(const TestHomeserver& home, const std::string& user, const std::string& device)
      : program_(
            {"node", "src/messaging/matrix/phone_for_tests.mjs", home.url(), user, device, TestHomeserver::kPassword}) {
    Answer();
  }

  // Makes the keys with which the account signs its devices, and signs this one.
  void CrossSign() { Do({"crossSign"}); }

  // Sends an event into a room, sealed where that is encrypted. `strict` keeps the key back from devices that their
  // owners have not signed. Gives its id.
  std::string Write(const std::string& room, const std::string& type, json::Object content, bool strict = false) {
    return Do({"write", room, type, std::move(content), strict}).TextOrEmpty();
  }
  std::string Write(const std::string& room, const std::string& text, bool strict = false) {
    return Write(room, "m.room.message", {{"msgtype", "m.text"}, {"body", text}}, strict);
  }

  // The next message gets a key of its own.
  void RenewKey(const std::string& room) { Do({"renewKey", room}); }

  // Waits for a message of this text, and gives its event as it was inside, with "encrypted" when it was.
  json::Value Read(const std::string& room, const std::string& text) { return Do({"read", room, text}); }

  // All events that it has seen in the room, opened where that can be done; else they say their "error".
  json::Array Events(const std::string& room) { return *Do({"events", room}).List(); }

  // Verifies another device of the same user: asks it to, or waits until it asks. Gives the emoji.
  std::vector<std::string> Compare(const std::string& device, bool ask) {
    std::vector<std::string> signs;
    for (const json::Value& sign : *Do({"compare", device, ask}).List()) signs.push_back(sign.TextOrEmpty());
    return signs;
  }

  // Says whether the emoji are the same, and gives whether both sides say so.
  bool Confirm(bool same) { return *Do({"confirm", same}).Flag(); }

  // Whether a device is signed by its owner, whom this phone believes.
  bool Trusts(const std::string& user, const std::string& device) { return *Do({"trusts", user, device}).Flag(); }

 private:
  json::Value Do(json::Array command) {
    program_.Say(json::Write(json::Value(std::move(command))) + "\n");
    return Answer();
  }

  json::Value Answer() {
    const std::optional<std::string> line = program_.Hear();
    if (!line) throw std::runtime_error("the phone has gone");
    json::Value answer = json::Parse(*line).value();
    if (!answer["failed"].IsNull()) throw std::runtime_error("phone: " + answer["failed"].TextOrEmpty());
    return answer;
  }

  DialogueForTests program_;
};

}  // namespace kesp::messaging::matrix
