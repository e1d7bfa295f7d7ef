/*
 * Runs Client against an HTTP service within the test and looks at both ends: what the service was
 * sent and what the caller gets. A test sets answer_ before it calls client_, since the service
 * replies with what answer_ holds at that moment. Covered are paths, refusals, broken connections,
 * a cancelled call, a long answer and media addresses.
 */
#include "messaging/matrix/client.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/http/service_for_tests.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::messaging::matrix {
namespace {

using testing::HasSubstr;
using testing::Not;

class ClientTest : public testing::Test {
 protected:
  // Stands before service_, whose handler reads it, and service_ before client_, which needs its
  // address: members are built in this order and destroyed in the reverse.
  http::Response answer_{.body = "{}"};
  http::TestService service_{[this](const http::Request&) { return answer_; }};
  // The slashes at the end must not show up in the requests.
  const Client client_{service_.url() + "//", "secret"};
  const Context ctx_;
};

TEST_F(ClientTest, NamesOfOthersStayInTheirPartOfThePath) {
  answer_.body = R"({"event_id": "$1"})";
  EXPECT_EQ(client_.Send(ctx_, "!a/b?c:home", "m.room.message", "key#1;2", json::Object{{"body", "Hallo"}}), "$1");
  const http::Request sent = service_.Requests().at(0);
  EXPECT_EQ(sent.method + " " + sent.url,  // as the service reads it: all of that is the path
            "PUT /_matrix/client/v3/rooms/!a/b?c:home/send/m.room.message/key#1;2");
  EXPECT_EQ(sent.body, R"({"body":"Hallo"})");
  EXPECT_EQ(http::Find(sent.headers, "Authorization"), "Bearer secret");
}

TEST_F(ClientTest, SaysOfWhatKindARefusalIs) {
  // The two rows with 403 get different kinds, because the code of the first beats the status. The
  // two with 200 fail later: one on text that is not JSON, the other on the missing "user_id".
  const struct {
    int status;
    std::string body;
    std::string kind;
    std::string text;
  } cases[] = {
      {401, R"({"errcode": "M_UNKNOWN_TOKEN", "error": "Signed out"})", "auth",
       "matrix 401 M_UNKNOWN_TOKEN: Signed out"},
      {403, R"({"errcode": "M_UNKNOWN_TOKEN", "error": "Signed out"})", "auth",
       "matrix 403 M_UNKNOWN_TOKEN: Signed out"},
      {403, R"({"errcode": "M_FORBIDDEN", "error": "No"})", "forbidden", "matrix 403 M_FORBIDDEN: No"},
      {404, "", "not_found", "matrix 404 : no homeserver answers there"},
      {500, "<html>", "unavailable", "matrix 500 : no homeserver answers there"},
      {302, "", "unavailable", "matrix 302 : "},
      {200, "<html>", "unavailable", "matrix GET /_matrix/client/v3/account/whoami: invalid JSON"},
      {200, "{}", "unavailable", "matrix: no \"user_id\" in the answer"},
  };
  for (const auto& [status, body, kind, text] : cases) {
    answer_ = {.status = status, .body = body};
    const Result<Client::Login> answer = client_.WhoAmI(ctx_);
    ASSERT_FALSE(answer);
    EXPECT_EQ(capability::FailureKind(answer.error()), kind);
    EXPECT_THAT(answer.error().text(), HasSubstr(text));
  }
}

TEST_F(ClientTest, ErrorsTellNothingThatWasAskedFor) {
  for (const http::Fault& fault : {http::kMute, http::kCut}) {
    service_.Fail("/sync", fault);
    // Both values contain "private", so that one search below finds either of them in the error.
    const Result<Answer> answer = client_.Sync(ctx_, {.filter = "private filter", .since = "private position"});
    ASSERT_FALSE(answer);
    EXPECT_EQ(capability::FailureKind(answer.error()), "unavailable");
    EXPECT_THAT(answer.error().text(), HasSubstr("matrix GET /_matrix/client/v3/sync: "));
    EXPECT_THAT(answer.error().text(), Not(HasSubstr("private")));
    EXPECT_THAT(answer.error().text(), Not(HasSubstr(service_.url())));
  }
  // Cancelled before the call begins, so that the outcome does not depend on timing.
  Cancellation cancelled(ctx_);
  cancelled.Cancel();
  const Result<Answer> answer = client_.Sync(cancelled.context(), {});
  ASSERT_FALSE(answer);
  EXPECT_TRUE(answer.error().Is<Cancelled>());
  EXPECT_EQ(capability::FailureKind(answer.error()), "") << "a call that we ended is nobody's failure";
}

TEST_F(ClientTest, AccountsWithVeryManyRoomsHaveLongAnswers) {
  // 33 MiB of padding is more than the 32 MiB of an ordinary call, so this needs the larger cap of
  // Sync.
  answer_.body = R"({"next_batch": "s1", "padding": ")" + std::string(33 << 20, 'x') + "\"}";
  EXPECT_TRUE(client_.Sync(ctx_, {}));
}

TEST_F(ClientTest, DownloadsWhatAMediaAddressNames) {
  answer_.body = "bytes";
  EXPECT_EQ(client_.Download(ctx_, "mxc://home:8448/a/b"), "bytes");
  EXPECT_EQ(service_.Requests().at(0).url, "/_matrix/client/v1/media/download/home:8448/a/b");
  for (const std::string uri :
       {"", "mxc://", "mxc:///id", "mxc://home", "mxc://home/", "mxc://../id", "mxc://home/..", "https://home/id"}) {
    const Result<std::string> bytes = client_.Download(ctx_, uri);
    ASSERT_FALSE(bytes) << uri;
    EXPECT_THAT(bytes.error().text(), HasSubstr("matrix: not a media uri: " + text::Quote(uri)));
  }
  // That is the one good download; the bad addresses were turned away before anything was sent.
  EXPECT_EQ(service_.Count(), 1);
}

}  // namespace
}  // namespace kesp::messaging::matrix
