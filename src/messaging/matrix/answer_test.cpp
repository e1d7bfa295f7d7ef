/*
 * Feeds hand-written sync bodies to Answer::Read and compares what comes out. One body mixes good
 * events with broken ones, to show that a bad event costs itself and not the answer. The other is
 * cut off at every length, to show that a partial body gives an error and no partial answer.
 */
#include "messaging/matrix/answer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::messaging::matrix {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> Ids(const std::vector<Event>& events) {
  std::vector<std::string> ids;
  for (const Event& event : events) ids.push_back(event.id);
  return ids;
}

// JSON lists within lists: Nested(2) is "[[]]". The reader gives up on 600 levels in a value that
// it has to read, and passes over them in one that it does not need.
std::string Nested(size_t depth) { return std::string(depth, '[') + std::string(depth, ']'); }

TEST(Answer, LeavesOutWhatNobodyCanReadAndKeepsTheRest) {
  const std::string deep = Format(R"({{"event_id": "deep", "content": {{"body": {}}}}})", Nested(600));
  // Seven items, of which three survive. 1.5 is no whole number of milliseconds, the deep body
  // cannot be read, and a text and null are no events. A list as the id costs that id alone, so it
  // is empty below, and the deep "age" costs nothing, as no field of Event takes it.
  const std::string events = Format(R"([
      {{"event_id": "first", "type": "m.room.message", "sender": "@anna:home", "Sender": "@alex:home",
        "origin_server_ts": 1700000000123, "content": {{"body": "Hallo"}}, "unsigned": {{"age": {}}}}},
      {{"event_id": "half a millisecond", "origin_server_ts": 1.5}},
      {}, "no event", null,
      {{"event_id": ["a list"]}},
      {{"event_id": "state", "state_key": "", "content": {{}}}}])",
                                    Nested(600), deep);
  const Result<Answer> answer = Answer::Read(Format(R"({{
      "next_batch": "s2",
      "presence": {{"events": {}}},
      "account_data": {{"events": {}}},
      "rooms": {{"join": {{"!a:home": {{"timeline": {{"events": {}, "limited": true}}, "ephemeral": {{}},
                                       "unread_notifications": {{"notification_count": 3}}}},
                           "!b:home": {{"unread_notifications": {{"notification_count": 1.5}}}}}},
                 "leave": {{"!c:home": {{"timeline": {}}}}}}},
      "to_device": {{"events": [{{"type": "m.room_key"}}, {}]}},
      "device_lists": {{"changed": ["@anna:home"], "left": ["@ben:home"]}},
      "device_one_time_keys_count": {{"signed_curve25519": 49}}}})",
                                                    Nested(600), events, events, Nested(600), deep));
  ASSERT_TRUE(answer) << answer.error().text();
  EXPECT_EQ(answer->next, "s2");
  ASSERT_THAT(answer->rooms, testing::SizeIs(2));
  const std::vector<Event>& timeline = answer->rooms[0].timeline;
  ASSERT_THAT(Ids(timeline), ElementsAre("first", "", "state"));
  // "Sender" comes later in the event but differs by case, so it does not replace "sender".
  EXPECT_EQ(timeline[0].sender, "@anna:home");
  EXPECT_EQ(timeline[0].at, 1'700'000'000'123);
  EXPECT_EQ(timeline[0].content["body"], "Hallo");
  EXPECT_FALSE(timeline[0].state_key);
  // Present but empty, which makes this one state; the first event has no key at all.
  EXPECT_EQ(timeline[2].state_key, "");
  EXPECT_TRUE(answer->rooms[0].limited);
  EXPECT_FALSE(answer->rooms[1].limited);
  EXPECT_EQ(answer->rooms[0].unread, 3);
  EXPECT_EQ(answer->rooms[1].unread, std::nullopt);
  EXPECT_THAT(answer->left, ElementsAre("!c:home"));
  EXPECT_THAT(answer->to_device, testing::SizeIs(1));
  EXPECT_THAT(answer->changed, ElementsAre("@anna:home"));
  EXPECT_THAT(answer->parted, ElementsAre("@ben:home"));
  EXPECT_EQ(answer->one_time_keys, 49);
}

TEST(Answer, NothingCountsOfOneThatIsNotWhole) {
  const std::string whole = R"({"next_batch": "s2", "rooms": {"join": {"!a:home": {"timeline": {"events": [
      {"event_id": "first", "content": {"body": "Hallo"}}, {"event_id": "second"}]}}}}})";
  ASSERT_TRUE(Answer::Read(whole));
  for (size_t size = 0; size < whole.size(); ++size) {
    // Even the longest piece, which names both events and lacks just the last brace, counts for
    // nothing.
    EXPECT_FALSE(Answer::Read(whole.substr(0, size))) << whole.substr(0, size);
  }
  EXPECT_FALSE(Answer::Read("<html>Please log in</html>"));
  // Whole JSON, but without the position from which the next sync would go on.
  EXPECT_FALSE(Answer::Read("{}"));
}

}  // namespace
}  // namespace kesp::messaging::matrix
