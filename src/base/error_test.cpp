/*
 * Checks how errors travel through TRY and Wrap, how payloads are found in the tree of causes, and
 * what a Procedure accepts.
 */
#include "base/error.h"

#include <gtest/gtest.h>

#include <memory>

namespace kesp {
namespace {

// It does not derive from Detail. As still finds it, because dynamic_cast can cross from the
// Detail base of a Refused to its other base.
struct Transient {
  virtual ~Transient() = default;
};
struct Refused : Error::Detail, Transient {
  int status = 503;
};
struct Unknown : Error::Detail {};

Result<std::unique_ptr<int>> Make(bool well) {
  if (!well) return Error("no room", Refused());
  return std::make_unique<int>(7);
}

Result<int> Use(bool well) {
  // The pointer cannot be copied, so this compiles only as long as Wrap and TRY move the value
  // through.
  const std::unique_ptr<int> made = TRY(Wrap("make", Make(well)));
  return *made;
}

TEST(Error, TryHandsTheValueOverOrTheErrorOn) {
  EXPECT_EQ(Use(true).value(), 7);
  const Result<int> failed = Use(false);
  ASSERT_FALSE(failed);
  EXPECT_EQ(failed.error().text(), "make: no room");
  ASSERT_TRUE(failed.error().Is<Refused>());
  EXPECT_EQ(failed.error().As<Refused>()->status, 503);
  EXPECT_TRUE(failed.error().Is<Transient>()) << "a payload is found by its facets too";
  EXPECT_FALSE(failed.error().Is<Unknown>());
}

TEST(Procedure, TakesOnlyWorkThatGivesNothingBack) {
  const auto fails = [](int) -> Result<> { return Error("lost"); };
  // Checked by the compiler: the constraint rejects the lambda because it returns a Result.
  static_assert(!std::is_constructible_v<Procedure<int>, decltype(fails)>);

  int sum = 0;
  const Procedure<int> add = [&sum](int number) { sum += number; };
  // The copy holds the same reference to `sum`, so calling it changes the variable above.
  const Procedure<int> copy = add;
  copy(2);
  EXPECT_EQ(sum, 2);
  EXPECT_FALSE(Procedure<int>());
}

TEST(Error, CombinedErrorsKeepTheirOrder) {
  EXPECT_TRUE(Combine({}));
  Refused second;
  second.status = 500;
  const Result<> combined = Combine({Error("a"), Wrap("b", Error("c", Refused())), Error("d", second)});
  ASSERT_FALSE(combined);
  EXPECT_EQ(combined.error().text(), "a\nb: c\nd");
  // The search goes down before it goes on: the 503 below "b" comes before the 500 of "d",
  // although it lies one level deeper.
  EXPECT_EQ(combined.error().As<Refused>()->status, 503) << "the first in order";

  std::string visited;
  combined.error().Each([&](const Error& error) { visited += error.text().back(); });
  // The last letters of the combined text, "a", "b: c", its cause "c", and "d".
  EXPECT_EQ(visited, "daccd");
}

}  // namespace
}  // namespace kesp
