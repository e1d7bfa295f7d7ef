/*
 * Builds an application from one set of options at a time and checks the error that Isolate gives
 * for it. Fault hangs Isolate into the options as the stage, so its error comes back as the error
 * of wire::Build. Settings that live in files are written to a temporary folder first, and their
 * paths go into the options.
 */
#include "eval/isolation.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "capability/plugins.h"
#include "wire/coder.h"

namespace kesp::eval {
namespace {

// What is wrong with an application for cases that was made from these options; empty for nothing.
std::string Fault(wire::Options options) {
  options.stage = [](wire::Application& app) { return Isolate(app, std::make_shared<calendar::Memory>()); };
  const auto app = wire::Build(std::move(options));
  return app ? "" : app.error().text();
}

TEST(Isolation, RefusesWhatIsReal) {
  const TempFolder folder;
  // A failed write is reported without ending the test, and the path is returned either way.
  const auto write = [&folder](std::string_view name, std::string_view content) {
    EXPECT_TRUE(file::Replace(folder.Path(name), content));
    return folder.Path(name);
  };
  const std::string key = write("key", "secret");
  // The mail and messaging files below name these two as their fixtures, so they are written
  // first.
  for (const char* const fixture : {"mailbox", "networks"}) write(fixture, "{}");
  // Each entry sets a single option, so the message has to be about that one.
  const std::pair<wire::Options, std::string> cases[] = {
      {{.data_dir = folder.Path("data")}, "data directory in use"},
      {{.region = "DE-HE"}, "holiday source configured"},
      {{.linear_key = "secret"}, "linear target configured"},
      {{.ntfy_url = "https://push.example/topic"}, "reminder delivery configured"},
      {{.agents = {std::make_shared<wire::Coder>(nullptr)}}, "agents configured"},
      {{.channels_path = "config/channels.example.json"}, "agent channels configured"},
      {{.coder_path = write("coder", Format(R"({{"url": "http://127.0.0.1:9/", "key_file": "{}"}})", key))},
       "coding agent is not the in-memory fake"},
      {{.mail_path = write("mail", R"({"fixture": "mailbox", "state_file": "state", "accounts": [{"id": "a"}]})")},
       "mail is not the in-memory fixture"},
      {{.messaging_path = write("chats", R"({"fixture": "networks", "state_file": "state",
                                             "identities": [{"id": "a", "account": "a", "network": "sms"}]})")},
       "messaging is not the in-memory fixture"},
      {{.calls_path = write("calls", R"({"dialer": {"kind": "asterisk-nats", "url": "nats://127.0.0.1:9"}})")},
       "dialer asterisk-nats is not a dry run"},
  };
  for (const auto& [options, fault] : cases) EXPECT_EQ(Fault(options), "eval isolation: " + fault);
  const std::string routing = write("routing", R"({
      "targets": {"hook": {"kind": "webhook", "url": "https://hook.example"}}, "routes": {"idea.create": [{"to": "hook"}]}})");
  // Just the beginning is pinned down; what follows "bound to" is left open.
  EXPECT_TRUE(Fault({.routing_path = routing}).starts_with("eval isolation: capability idea.create is bound to "));
}

TEST(Isolation, LeavesPluginsOut) {
  // The factory does nothing but fail, so its error would show as the fault if the build passed it
  // on.
  const capability::Plugin plugin(
      "idea.create", []() -> Result<std::shared_ptr<capability::Target>> { return Error("it was called"); });
  EXPECT_EQ(Fault({}), "");
}

}  // namespace
}  // namespace kesp::eval
