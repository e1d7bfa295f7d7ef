#include "base/http/router.h"

#include <gmock/gmock.h>

#include "base/text.h"

namespace kesp::http {
namespace {

// Says which pattern answered, with what it read from the path and the path as it saw it.
Handler Says(std::string name) {
  return [name](const Context&, Incoming& request, Reply& reply) {
    reply.body = name;
    for (const Parameter& value : request.values) reply.body += " " + value.name + "=" + value.value;
    reply.body += " " + request.Path();
  };
}

Reply Ask(const Router& router, std::string_view method, std::string_view path) {
  Incoming request;
  request.method = method;
  for (const std::string_view part : text::Split(path.substr(1), "/")) request.segments.emplace_back(part);
  Reply reply;
  router({}, request, reply);
  EXPECT_EQ(request.Path(), path);
  return reply;
}

TEST(Router, TheMoreSpecificPatternAnswers) {
  Router below;
  below.Add("GET /v1/cards", Says("test cards"));
  below.Add("GET /{$}", Says("test home"));
  Router router;
  router.Add("/files/", Says("files"));
  router.Add("GET /{$}", Says("home"));
  router.Add("GET /v1/{kind}", Says("kind"));
  router.Add("GET /v1/cards", Says("cards"));
  router.Add("PATCH /v1/journal/{id}", Says("change"));
  router.Add("POST /v1/timers/{id}/{action}", Says("timer"));
  router.Add("DELETE /v1/cards", Says("delete"));
  router.Mount("/test", below);

  struct Case {
    std::string_view method;
    std::string_view path;
    int status;
    std::string_view answer;
  };
  const Case cases[] = {
      {"GET", "/", 200, "home /"},
      {"HEAD", "/v1/cards", 200, "cards /v1/cards"},
      {"DELETE", "/v1/cards", 200, "delete /v1/cards"},
      {"GET", "/v1/late", 200, "kind kind=late /v1/late"},
      {"POST", "/v1/timers/7/stop", 200, "timer id=7 action=stop /v1/timers/7/stop"},
      {"PUT", "/files/a/b", 200, "files /files/a/b"},
      {"PUT", "/files/", 200, "files /files/"},
      {"GET", "/test/v1/cards", 200, "test cards /v1/cards"},
      {"GET", "/test", 200, "test home /"},
      {"GET", "/test/", 200, "test home /"},
      {"GET", "/files", 404, "not found\n"},
      {"GET", "/v1/", 404, "not found\n"},
      {"GET", "/v1/cards/", 404, "not found\n"},
      {"GET", "/test/v1/late", 404, "not found\n"},
      {"POST", "/", 405, "method not allowed\n"},
      {"POST", "/v1/cards", 405, "method not allowed\n"},
  };
  for (const Case& expected : cases) {
    SCOPED_TRACE(std::string(expected.method) + " " + std::string(expected.path));
    const Reply reply = Ask(router, expected.method, expected.path);
    EXPECT_EQ(reply.status, expected.status);
    EXPECT_EQ(reply.body, expected.answer);
  }
  EXPECT_EQ(Find(Ask(router, "POST", "/v1/cards").headers, "Allow"), "DELETE, GET, HEAD");
}

}  // namespace
}  // namespace kesp::http
