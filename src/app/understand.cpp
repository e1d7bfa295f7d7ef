/*
 * Answers sentences from the command line with the same application that the server uses, and
 * prints each resulting card as JSON. Understand turns flags and words into one request and a list
 * of sentences, adapts the options for a fake home or a trial, and builds the application.
 * Converse then runs the sentences through the pipeline in order, as one device and one speaker,
 * so that a later sentence can refer to an earlier one. Unlike the server, the process ends after
 * the last card, which is why some deliveries are switched off first.
 */
#include <chrono>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "app/commands.h"
#include "base/hash.h"
#include "base/text.h"
#include "wire/application.h"

namespace kesp::app {
namespace {

// Builds the application, and adds advice to one error only: when the data is in use, by a running
// server for instance, -test still works beside it.
Result<std::unique_ptr<wire::Application>> Assemble(wire::Options options) {
  Result<std::unique_ptr<wire::Application>> app = wire::Build(std::move(options));
  if (app || !app.error().Is<file::InUse>()) return app;
  return Error::Because(app.error().text() + "; add -test to try a sentence beside it", {app.error()});
}

// Says the sentences one after the other, and shows the card of each. After a given time, one every 5 s.
Result<> Converse(const wire::Application& app, core::Request request, const std::vector<std::string>& sentences) {
  for (const std::string& sentence : sentences) {
    // Each sentence is a request of its own and needs a fresh id; device, speaker and mode stay
    // the same.
    request.id = NewId();
    request.text = sentence;
    const core::Card card = app.pipeline.Handle({}, request);
    // Flushed card by card, so that a reader sees each one at once and a closed or full output is
    // noticed before the next sentence is acted on.
    const bool shown = std::puts(json::Write(card, json::Indent::kTwo).c_str()) >= 0 && std::fflush(stdout) == 0;
    if (!shown) return Error("standard output cannot be written");
    // With -at 08:00:00 the second sentence counts as said at 08:00:05 and the third at 08:00:10.
    // Without -at the time stays unset.
    if (request.recorded_at.IsSet()) request.recorded_at = request.recorded_at + std::chrono::seconds(5);
  }
  return {};
}

}  // namespace

Result<> Understand(Arguments arguments) {
  wire::Options options = wire::FromEnvironment();
  core::Request request = {.device = "cli", .speaker = "alex", .mode = core::mode::kOneWay};
  std::string at;
  bool test = false;
  std::vector<std::string> then;
  std::vector<Flag> flags = {
      {"mode", &request.mode, "one-way or interactive"},
      {"at", &at, "reference time (RFC3339), default now"},
      {"speaker", &request.speaker, "speaker entity id"},
      {"lang", &request.language, "language (de, en)"},
      {"room", &request.room, "area of the requesting device (home control)"},
      {"home", &options.home_fixture, "fake home fixture instead of Home Assistant (e.g. testdata/home.json)"},
      {"test", &test, "test mode: no Linear, agents, channels, pushes or calls; home writes are dry runs"},
      {"then", &then, "follow-up sentence on the same device (repeatable)"},
  };
  for (Flag& flag : FileFlags(options)) flags.push_back(std::move(flag));
  const std::vector<std::string_view> words = TRY(ReadFlags("understand", flags, arguments));
  // The words are joined by spaces, so the sentence works with or without quotes in the shell.
  std::vector<std::string> sentences = {text::Join(std::vector<std::string>(words.begin(), words.end()), " ")};
  if (text::Trim(sentences.front()).empty()) return Error("sentence missing");
  if (request.mode != core::mode::kOneWay && request.mode != core::mode::kInteractive) {
    return Error("mode must be one-way or interactive");
  }
  // The sentences of -then follow in the order in which they were given.
  sentences.insert(sentences.end(), then.begin(), then.end());
  request.origin.area = request.room;
  if (!at.empty()) {
    const Time reference = TRY(ParseRfc3339(at));
    request.recorded_at = reference;
  }

  // A fake home replaces the real one. The configuration is cleared so that no sentence switches
  // real lamps.
  if (!options.home_fixture.empty()) options.home_assistant_config.clear();
  if (test) options = wire::ForTests(std::move(options));
  std::unique_ptr<wire::Application> app = TRY(Assemble(std::move(options)));
  app->pipeline.parts().services.tell = {};  // nobody is here to hear what comes later: wait for it
  // Without a data folder a reminder would be forgotten when the process ends, so the journal must
  // not promise to deliver it.
  if (!test && !app->stores.folder) app->stores.journal->SetDelivers("reminder.create", false);
  // The rules are to know the coding agent's projects from the first sentence on. A server has a watcher for that.
  if (app->coder != nullptr) app->coder->Poll(Context().Within(std::chrono::milliseconds(500)));
  wire::FollowChats(*app, std::chrono::minutes(1));
  Result<> outcome = Converse(*app, std::move(request), sentences);
  return End(std::move(app), std::move(outcome));
}

}  // namespace kesp::app
