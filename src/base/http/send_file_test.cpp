#include "base/http/send_file.h"

#include <gtest/gtest.h>

#include "base/http/client.h"
#include "base/http/server.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::http {
namespace {

using namespace std::chrono_literals;

class SendFileTest : public testing::Test {
 protected:
  SendFileTest()
      : server_([this](const Context&, Incoming& request, Reply& reply) {
          reply.headers = {{"Content-Type", "audio/wav"}};
          if (!SendFile(folder_.Path("memo.wav"), request, reply)) reply.status = 404;
        }) {
    url_ = Format("http://127.0.0.1:{}", server_.Listen("127.0.0.1:0").value());
  }

  Response Ask(std::string method, Headers headers = {}) const {
    return Client().Fetch(Context().Within(20s), {std::move(method), url_, std::move(headers)}).value();
  }

  const TempFolder folder_;
  Server server_;
  std::string url_;
};

TEST_F(SendFileTest, SendsTheRangeThatIsAskedFor) {
  ASSERT_TRUE(file::Replace(folder_.Path("memo.wav"), "0123456789"));
  const struct {
    const char* range;
    int status;
    const char* content_range;
    const char* body;
  } cases[] = {
      {"bytes=0-", 206, "bytes 0-9/10", "0123456789"},
      {"bytes=0-1", 206, "bytes 0-1/10", "01"},
      {"bytes=9-9", 206, "bytes 9-9/10", "9"},
      {"bytes=8-99", 206, "bytes 8-9/10", "89"},
      {"bytes=8-18446744073709551615", 206, "bytes 8-9/10", "89"},
      {"bytes=-3", 206, "bytes 7-9/10", "789"},
      {"bytes=-99", 206, "bytes 0-9/10", "0123456789"},
      {"bytes=10-", 416, "bytes */10", ""},
      {"bytes=10-12", 416, "bytes */10", ""},
      {"bytes=-0", 416, "bytes */10", ""},
      {"bytes=0-5,3-8", 200, "", "0123456789"},
      {"bytes=5-3", 200, "", "0123456789"},
      {"bytes=-", 200, "", "0123456789"},
      {"bytes=--1", 200, "", "0123456789"},
      {"bytes=99999999999999999999-", 200, "", "0123456789"},
      {"lines=0-1", 200, "", "0123456789"},
      {"", 200, "", "0123456789"},
  };
  for (const auto& [range, status, content_range, body] : cases) {
    SCOPED_TRACE(range);
    const Response response = Ask("GET", {{"Range", range}});
    EXPECT_EQ(response.status, status);
    EXPECT_EQ(Find(response.headers, "Content-Range"), content_range);
    EXPECT_EQ(Find(response.headers, "Content-Length"), std::to_string(response.body.size()));
    EXPECT_EQ(Find(response.headers, "Content-Type"), "audio/wav");
    EXPECT_EQ(response.body, body);
  }
  const Response head = Ask("HEAD", {{"Range", "bytes=0-1"}});
  EXPECT_EQ(head.status, 200);
  EXPECT_EQ(Find(head.headers, "Content-Length"), "10");
}

TEST_F(SendFileTest, SendsNothingThatTheClientHas) {
  ASSERT_TRUE(file::Replace(folder_.Path("memo.wav"), "0123456789"));
  const std::string changed(Find(Ask("GET").headers, "Last-Modified"));
  const std::string before = Date(ParseDate(changed).value() - 1);
  EXPECT_EQ(Ask("GET", {{"If-Modified-Since", changed}}).status, 304);
  EXPECT_EQ(Ask("GET", {{"If-Modified-Since", Date(ParseDate(changed).value() + 86400)}}).status, 304);
  EXPECT_EQ(Ask("GET", {{"If-Modified-Since", before}}).status, 200);
  EXPECT_EQ(Ask("GET", {{"If-Modified-Since", "yesterday"}}).status, 200);
  EXPECT_EQ(Ask("GET", {{"Range", "bytes=0-1"}, {"If-Range", changed}}).status, 206);
  EXPECT_EQ(Ask("GET", {{"Range", "bytes=0-1"}, {"If-Range", before}}).status, 200);
}

TEST_F(SendFileTest, SendsFilesOfEverySize) {
  EXPECT_EQ(Ask("GET").status, 404);
  for (const size_t size : {0, 1, 64 << 10, (64 << 10) + 1, 3 << 20}) {
    std::string content(size, 'x');
    if (size > 0) content.back() = 'y';
    ASSERT_TRUE(file::Replace(folder_.Path("memo.wav"), content));
    EXPECT_EQ(Ask("GET").body, content);
  }
}

}  // namespace
}  // namespace kesp::http
