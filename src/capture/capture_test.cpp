/*
 * Turns actions into captures with From and compares the fields. The cases cover the kind read
 * from a capability, the order in which parameters supply the main text, nested parameters of the
 * wrong type, and the source of the time. An empty or fixed context keeps each result independent
 * of a real request.
 */
#include "capture/capture.h"

#include <gmock/gmock.h>

#include "core/request.h"

namespace kesp::capture {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

Capture Of(core::Params params, std::string capability = "todo.create") {
  return From(Context(), "key", {.capability = std::move(capability), .params = std::move(params)});
}

TEST(Capture, IsOfTheKindThatItsCapabilityNames) {
  // "capture." has no name after its prefix and so falls back to the part before the dot, while
  // ".create" has nothing before the dot and stays whole.
  const std::pair<std::string, std::string> cases[] = {
      {"todo.create", "todo"}, {"list.add", "list"},    {"inbox", "inbox"},     {"capture.expense", "expense"},
      {"capture.a.b", "a.b"},  {"capture.", "capture"}, {".create", ".create"},
  };
  for (const auto& [capability, kind] : cases) EXPECT_EQ(Kind(capability), kind);
}

TEST(Capture, HasTheMainTextFromWhereverItStands) {
  EXPECT_EQ(Of({{"title", " Milch\u00A0"}, {"content", "x"}, {"text", "x"}}).text, "Milch");
  EXPECT_EQ(Of({{"title", " "}, {"content", " Milch "}, {"text", "x"}}).text, "Milch");
  // A title that is a number counts as no title, so the search goes on to "text".
  EXPECT_EQ(Of({{"title", 7}, {"text", " Milch\n"}}).text, "Milch");
}

TEST(Capture, TakesTextsAloneFromNestedParameters) {
  // An empty "date" gives way to "start", and the number in "end" is read as no text.
  const Capture dated = Of({{"time", json::Object{{"date", ""}, {"start", "2026-05-04T09:00:00Z"}, {"end", 5}}}});
  EXPECT_EQ(dated.due, "2026-05-04T09:00:00Z");
  EXPECT_EQ(dated.end, "");
  EXPECT_EQ(Of({{"time", "morgen"}}).due, "");

  EXPECT_THAT(Of({{"fields", json::Object{{"amount", "12"}, {"count", 3}}}}).fields, ElementsAre(Pair("amount", "12")));
  EXPECT_THAT(Of({{"fields", "amount"}}).fields, IsEmpty());
}

TEST(Capture, KnowsWhatTheInboxWasToBecome) {
  EXPECT_EQ(Of({{"capability", "todo.create"}}, "inbox").inbox_capability, "todo.create");
  EXPECT_EQ(Of({{"capability", "todo.create"}}, "note.create").inbox_capability, "");
}

TEST(Capture, HasTheTimeOfItsRequestOrElseOfNow) {
  const Now now = [] { return Time(1000); };
  const core::Action action = {.capability = "note.create"};
  EXPECT_EQ(From(Context(), "key", action, {}, now).at, Time(1000));
  // A request without a recorded time is treated like no request at all: the clock's 1000 is used.
  EXPECT_EQ(From(Context().With(core::Request{.id = "r"}), "key", action, {}, now).at, Time(1000));
  EXPECT_EQ(From(Context().With(core::Request{.recorded_at = Time(5)}), "key", action, {}, now).at, Time(5));
}

}  // namespace
}  // namespace kesp::capture
