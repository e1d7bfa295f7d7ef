#include "api/request_ids.h"

#include <gtest/gtest.h>

#include <future>
#include <optional>
#include <set>

#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::api {
namespace {

const Device kHall = {.name = "hall"};
const Device kKitchen = {.name = "kitchen"};
const Context kNoWait = Context().Within(Duration());

struct Ids {
  std::string Take(std::string_view wanted, const Device& device) {
    const Result<RequestIds::Claim> claim = ids.Take(kNoWait, wanted, device);
    return claim ? claim->id() : "";
  }

  TempFolder folder;
  store::Cards cards{0};
  const std::unique_ptr<store::RetryQueue> retry = *store::RetryQueue::Open(*file::FolderLock::Take(folder.path()));
  RequestIds ids{cards, retry.get()};
};

// Two devices that count their notes from 1 must not read or replace each other's.
TEST(RequestIds, BelongToOneDevice) {
  Ids ids;
  ids.cards.SaveCard({.request_id = "card", .device = "hall:shelf"});
  ASSERT_TRUE(ids.retry->Add({.id = "stt:queued", .kind = "stt", .request = {.id = "queued", .device = "hall"}}));
  const Result<RequestIds::Claim> call = ids.ids.Take({}, "call", kHall);
  ASSERT_TRUE(call);
  for (const std::string id : {"card", "queued", "call"}) {
    const std::string other = ids.Take(id, kKitchen);
    EXPECT_TRUE(other.starts_with(id + ".")) << other;
    EXPECT_EQ(ids.Take(id, kKitchen), other);
    if (id != "call") EXPECT_EQ(ids.Take(id, kHall), id);
    // Nor by guessing what the other device got in its place.
    ids.cards.SaveCard({.request_id = other, .device = "kitchen"});
    EXPECT_NE(ids.Take(other, kHall), other);
  }
  EXPECT_EQ(ids.Take("new", kKitchen), "new");
  EXPECT_NE(ids.Take("", kKitchen), ids.Take("", kKitchen));
}

TEST(RequestIds, StayApartWhenTheyBeginAlike) {
  Ids ids;
  const std::string start = std::string(59, 'a') + "ä";  // a cut after 60 bytes would go through the last character
  std::set<std::string> others;
  for (const std::string_view end : {"", "1", "2"}) {
    const std::string id = start + std::string(end);
    ids.cards.SaveCard({.request_id = id, .device = "hall"});
    others.insert(ids.Take(id, kKitchen));
  }
  EXPECT_EQ(others.size(), 3u);
  for (const std::string& id : others) {
    EXPECT_EQ(text::Valid(id), id);
    EXPECT_LE(id.size(), 80u);
  }
}

// A device that sends again because it got no answer gets the first one's.
TEST(RequestIds, RepeatsWaitForTheFirst) {
  Ids ids;
  std::optional<Result<RequestIds::Claim>> first = ids.ids.Take({}, "note", kHall);
  EXPECT_EQ(ids.Take("note", kHall), "");
  std::future<std::string> repeat =
      std::async(std::launch::async, [&] { return (*ids.ids.Take({}, "note", kHall)).id(); });
  EXPECT_EQ(repeat.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
  first.reset();
  EXPECT_EQ(repeat.get(), "note");
}

}  // namespace
}  // namespace kesp::api
