/*
 * Posts sentences to a test API and checks what becomes of them. Depending on the test, the result
 * is read from the response, from the stored cards, from requests that Witness catches in the
 * pipeline, or from a local service that receives pushes. Tests wait for the last two with a limit
 * of ten seconds. Ids matter throughout: a request that repeats one gets the card stored under it.
 */
#include "api/text.h"

#include <gmock/gmock.h>

#include "api/api_for_tests.h"
#include "base/hash.h"
#include "base/http/service_for_tests.h"
#include "base/queue.h"

namespace kesp::api {
namespace {

using testing::StartsWith;

// Notes every request that the pipeline has answered.
class Witness final : public pipeline::Domain {
 public:
  // The queue is a copy that shares its content with the test's own, from which the requests are
  // popped.
  explicit Witness(Queue<core::Request> seen) : seen_(std::move(seen)) {}

  // Offers no capability and answers no command, so it watches without changing the outcome.
  std::vector<std::string_view> Capabilities() const override { return {}; }
  std::optional<pipeline::Reply> Handle(pipeline::Command) const override { return std::nullopt; }
  void Finished(const Context& ctx, const core::Card&, core::Session&) const override {
    seen_.TryPush(*ctx.Get<core::Request>());
  }

 private:
  mutable Queue<core::Request> seen_;
};

http::Request Post(std::string body, std::string type = "application/json", std::string_view url = "/v1/input/text") {
  return {.method = "POST",
          .url = std::string(url),
          .headers = {{"Content-Type", std::move(type)}},
          .body = std::move(body)};
}

TEST(TextInput, TakesSentencesAsDevicesSendThem) {
  const ApiForTests api;
  struct Case {
    std::string device;
    std::string body;
    std::string told;
    std::string type = "application/json";
  };
  // Blanks around the sentence and text behind the JSON object are ignored. With a JSON type, an
  // empty body is invalid and not an empty text. The last body has 65,537 bytes, one more than is
  // accepted.
  const Case cases[] = {
      {"kitchen", R"({"text": " Licht an "} and more)", "200 Okay."},
      {"kitchen", "Licht an", "200 Okay.", "text/plain; charset=utf-8"},
      {"watch", R"({"text": "Licht an"})", "202 Okay."},
      {"kitchen", R"({"text": "Note: buy milk", "language": "en-US"})", "200 Note saved."},
      {"kitchen", R"({"text": "  "})", "400 empty text"},
      {"kitchen", "", "400 invalid json"},
      {"kitchen", "Licht an", "400 invalid json"},
      {"kitchen", R"({"text": 7})", "400 invalid json"},
      {"kitchen", std::string((64 << 10) + 1, ' '), "413 request body too large"},
  };
  for (const Case& one : cases) {
    EXPECT_EQ(Told(api.Call(one.device, Post(one.body, one.type))), one.told) << one.body.substr(0, 100);
  }
}

// What a device says about a sentence counts as far as it is trusted.
TEST(TextInput, KnowsWhereASentenceComesFrom) {
  ApiForTests api;
  Queue<core::Request> seen(100);
  api.house().road().Add(std::make_unique<Witness>(seen));
  // Claims the connector "browser", which must not show up below, as the device's own one stays.
  const std::string shelf = R"("origin": {"connector": "browser", "device_id": "shelf", "area": "Flur"})";
  struct Case {
    std::string device;
    std::string said;
    std::string seen;
  };
  // "kitchen" is not trusted with an origin, so its claims change nothing. "hall" is, but a
  // speaker without an origin is ignored even there. The API's clock stands at 10:00 in Berlin:
  // 07:30 UTC is 08:30 there, a time 30 seconds ahead still counts, and one in 2099 does not.
  const Case cases[] = {
      {"kitchen", R"("id": "a")", "kitchen by anna in Küche through : 10:00"},
      {"kitchen", R"("speaker": "ben", )" + shelf, "kitchen by anna in Küche through : 10:00"},
      {"hall", R"("speaker": "ben", )" + shelf, "hall:shelf by ben in Flur through homeassistant: 10:00"},
      {"hall", R"("speaker": "ben")", "hall by  in  through homeassistant: 10:00"},
      {"kitchen", R"("recorded_at": "2026-03-11T07:30:00Z")", "kitchen by anna in Küche through : 08:30"},
      {"kitchen", R"("recorded_at": "2026-03-11T10:00:30+01:00")", "kitchen by anna in Küche through : 10:00:30"},
      {"kitchen", R"("recorded_at": "2099-01-01T00:00:00Z")", "kitchen by anna in Küche through : 10:00"},
  };
  for (const Case& one : cases) {
    api.Call(one.device, Post(R"({"text": "Licht an", )" + one.said + "}"));
    // If nothing comes in time, an empty request takes its place and the comparison below fails.
    const core::Request request = seen.Pop(Context().Within(std::chrono::seconds(10))).value_or(core::Request());
    // Takes "08:30:00" out of "2026-03-11T08:30:00+01:00"; seconds are dropped below when they are
    // zero.
    const std::string time = Rfc3339(request.recorded_at.In(pipeline::kBerlin)).substr(11, 8);
    EXPECT_EQ(Format("{} by {} in {} through {}: {}", request.device, request.speaker, request.room,
                     request.origin.connector, time.ends_with(":00") ? time.substr(0, 5) : time),
              one.seen);
  }
}

// A repeat gets the card of the first one, and another device's request of the same id a card of its own.
TEST(TextInput, GivesEachIdOneCard) {
  ApiForTests api;
  const auto id = [&](std::string_view device, http::Request request) {
    return json::Parse(api.Call(device, std::move(request)).body).value()["request_id"].TextOrEmpty();
  };
  EXPECT_EQ(id("kitchen", Post(R"({"id": "7", "text": "Licht an"})")), "7");
  // The new sentence is not handled, as the id already has a card; the last check looks at its
  // text.
  EXPECT_EQ(id("kitchen", Post(R"({"id": "7", "text": "Licht aus"})")), "7");
  // The same id from another device is extended, so the two cards stay apart.
  EXPECT_THAT(id("watch", Post(R"({"id": "7", "text": "Notiz: Milch"})")), StartsWith("7."));
  // Plain text has no field for an id, so the header carries it.
  http::Request with_key = Post("Licht aus", "text/plain");
  with_key.headers.push_back({"Idempotency-Key", "8"});
  EXPECT_EQ(id("kitchen", with_key), "8");
  EXPECT_EQ(api.house().cards().Card("7")->text, "Licht an");
}

TEST(TextInput, FitsOnAWatch) {
  ApiForTests api;
  // The actions get a target id but no capability, so the ids alone decide what the line adds.
  const auto card = [](core::Status status, std::string spoken, std::vector<std::string> ids) {
    core::Card made = {.text = "Milch", .device = "watch", .status = std::move(status), .spoken = std::move(spoken)};
    for (std::string& id : ids) made.actions.push_back({.target_id = std::move(id)});
    return made;
  };
  const std::pair<core::Card, std::string> cases[] = {
      {card("done", "Notiert.", {"journal-3"}), "✅ Notiert."},
      {card("handed_over", "", {}), "↗️ Milch"},
      {card("discarded", "Wie bitte?", {}), "• Wie bitte?"},
      {card("done", "Notiert.", {"", "HOME-12", "HOME-13"}), "✅ Notiert. (HOME-12)"},
      {card("done", "Hier.", {"journal-3", "push:https://maps.example/a-b"}), "✅ Hier.\nhttps://maps.example/a-b"},
  };
  // Each card is stored under a new id, which the request then repeats. That way the prepared card
  // comes back and "Licht an" is not handled.
  for (auto [stored, line] : cases) {
    stored.request_id = NewId();
    api.house().cards().SaveCard(stored);
    http::Request request = Post("Licht an", "text/plain", "/v1/input/text?format=text");
    request.headers.push_back({"Idempotency-Key", stored.request_id});
    const http::Response response = api.Call("watch", request);
    EXPECT_EQ(response.body, line);
    EXPECT_EQ(Find(response.headers, "Content-Type"), "text/plain; charset=utf-8");
  }
}

// Who dictates into a notes app sees on the phone what came of it, unless it was simply done.
TEST(TextInput, TellsNoteAppsByPush) {
  http::TestService topic([](const http::Request&) { return http::Response(); });
  const capture::Push phone({.url = topic.url()});
  const ApiForTests api([&](Components& components) { components.phone = &phone; });
  // The first sentence is simply done and must not cause a push; the second asks for an answer and
  // must.
  for (const std::string_view said : {"Licht an", "Wie spät ist es?"}) {
    // Doubled braces stand for single ones in the format. The sentence serves as its own id, so
    // the two requests do not share a card.
    http::Request request = Post(Format(R"({{"id": "{0}", "text": "{0}"}})", said));
    request.headers.push_back({"X-Vell-Note-ID", "any"});
    const http::Response response = api.Call("kitchen", request);
    EXPECT_EQ(Find(response.headers, "X-Vell-Note-ID"), said);
    EXPECT_EQ(json::Parse(response.body).value()["duplicate"], false);
  }
  // A background task sends the push, so it may arrive after the response.
  ASSERT_TRUE(topic.Await(Context().Within(std::chrono::seconds(10))));
  const std::vector<http::Request> pushes = topic.Requests();
  ASSERT_EQ(pushes.size(), 1u);
  EXPECT_EQ(Find(pushes[0].headers, "Title"), "kesp · kitchen");
  EXPECT_THAT(pushes[0].body, testing::StartsWith("„Wie spät ist es?“\n✅ Das kann ich nicht beantworten."));
}

}  // namespace
}  // namespace kesp::api
