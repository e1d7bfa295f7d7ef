/*
 * Exercises the test instance's folder handling: how many folders it keeps on disk while it is
 * reset under load, and what it removes from a data folder that was already in use. The first test
 * drives it over a real local HTTP server with concurrent clients and counts folder entries
 * afterwards. The second calls it directly and looks only at the file system.
 */
#include "wire/test_instance.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <iterator>
#include <string>

#include "base/http/client.h"
#include "base/http/server.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::wire {
namespace {

// Resets come while others talk to the instance: each is answered by the one that it began with.
TEST(TestInstance, LeavesNoFolderBehind) {
  const TempFolder folder;
  ::setenv("TMPDIR", folder.path().c_str(), 1);
  const log::Capture log;
  const api::Devices devices = {
      {"secret", {.name = "tests", .mode = core::mode::kInteractive, .connector = "browser", .test_only = true}}};
  // Counts direct entries only, so a whole instance folder counts as one however much it holds.
  const auto folders = [&folder] {
    return std::distance(std::filesystem::directory_iterator(folder.path()), std::filesystem::directory_iterator());
  };
  {
    // Declared before the server whose handler refers to it, so it is destroyed after the server.
    TestInstance test(Options{.linear_key = "never used"}, devices);
    http::Server server(
        [&test](const Context& ctx, http::Incoming& request, http::Reply& reply) { test.Serve(ctx, request, reply); });
    const std::string url = Format("http://127.0.0.1:{}/v1/", server.Listen("127.0.0.1:0").value());
    const http::Client client;
    const auto post = [&](std::string_view path, std::string body) {
      const http::Response response = client
                                          .Fetch({}, {.method = "POST",
                                                      .url = url + std::string(path),
                                                      .headers = {{"Authorization", "Bearer secret"}},
                                                      .body = std::move(body)})
                                          .value();
      return Format("{} {}", response.status, response.body);
    };
    // Until the first reset there is nothing to answer requests, hence 503.
    EXPECT_TRUE(post("input/text", "").starts_with("503 "));
    ASSERT_TRUE(test.Reset());
    {
      Tasks load;
      for (int i = 0; i < 4; ++i) {
        load.Go("talk", [&, i](const Context&) {
          for (int j = 0; j < 10; ++j) {
            // Doubled braces come out as single ones: i = 2, j = 7 sends {"text": "Notiz: 2 und
            // 7"}.
            const std::string answer = post("input/text", Format(R"({{"text": "Notiz: {} und {}"}})", i, j));
            EXPECT_TRUE(answer.contains("Notiz gespeichert.")) << answer;
          }
        });
      }
      for (int i = 0; i < 3; ++i) EXPECT_TRUE(post("reset", "").starts_with("200 "));
      load.Join();
    }
    // Four resets have succeeded by now, one direct and three over HTTP, yet only the current
    // folder may remain.
    EXPECT_EQ(folders(), 1);
  }
  // The instance went out of scope above, which must take its last folder along.
  EXPECT_EQ(folders(), 0);
  ::unsetenv("TMPDIR");
}

// The data folder may be one in which people keep things of their own.
TEST(TestInstance, ClearsUpAfterAProgramThatWasKilledAndNothingElse) {
  const TempFolder folder;
  const std::string left = folder.Path("test/kesp-test-1");
  const std::string own = folder.Path("test/thesis");
  ASSERT_TRUE(file::MakeFolder(left) && file::MakeFolder(own));
  TestInstance test(Options{.data_dir = folder.path()}, {});
  ASSERT_TRUE(test.Reset());
  EXPECT_FALSE(std::filesystem::exists(left));
  EXPECT_TRUE(std::filesystem::exists(own));
}

}  // namespace
}  // namespace kesp::wire
