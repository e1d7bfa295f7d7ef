/*
 * Checks a Scene made from one German utterance with three intents: how it divides the text, which
 * words count as dictated, and what doubting an intent leaves in its features, the actions and the
 * trace.
 */
#include "pipeline/verify/scene.h"

#include <gmock/gmock.h>

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

using testing::ElementsAre;

class SceneTest : public testing::Test {
 protected:
  // The words must stand in the utterance, for front() of an empty list is undefined. Of several
  // places the first one counts.
  std::string ClauseOf(std::string_view words) {
    return std::string(scene_.ClauseOf(scene_.Places(words).front().start).In(request_.text));
  }

  // The order of the members matters: the scene is built last from the household, the request and
  // the trace, and keeps a reference to the trace.
  const Household household_{true};
  const core::Request request_ =
      household_.Request("Frag Anna, wann sie kommt, mach das Licht aus und kauf Milch, Milch ist alle");
  core::Trace trace_;
  Scene scene_{{.intents = {core::Read("message.send | person Anna | text wann sie kommt"),
                            core::Read("device.off | target das Licht"), core::Read("todo.create | title kauf Milch")}},
               household_.BackgroundOf(request_),
               trace_};
};

TEST_F(SceneTest, TellsClausesAndContents) {
  EXPECT_EQ(ClauseOf("sie kommt"), "Frag Anna, wann sie kommt");
  EXPECT_EQ(ClauseOf("Licht"), "mach das Licht aus");
  EXPECT_EQ(ClauseOf("Milch"), "kauf Milch, Milch ist alle");

  // The first "Milch" lies in the title "kauf Milch", the second in "Milch ist alle" behind it.
  ASSERT_EQ(scene_.Places("Milch").size(), 2);
  EXPECT_TRUE(scene_.InContent(scene_.Places("Milch").front()));
  EXPECT_FALSE(scene_.InContent(scene_.Places("Milch").back()));
  EXPECT_FALSE(scene_.InContent(scene_.Places("Licht").front())) << "a device is no content";
  EXPECT_TRUE(scene_.InTextOf("message.send", scene_.Places("kommt").front()));
}

TEST_F(SceneTest, DoubtsAnIntentOrFilesTheUtterance) {
  core::Intent todo = core::Read("todo.create | title Milch");
  EXPECT_TRUE(scene_.Demote(todo, "V24", "title without content"));
  // Doubting twice under one code leaves a single feature, though the trace gets both findings.
  EXPECT_TRUE(scene_.Demote(todo, "V24", "title without content"));
  EXPECT_THAT(todo.features, ElementsAre("unsure:V24"));
  EXPECT_TRUE(scene_.actions.empty());

  // A call is not kept as unsure: the whole utterance goes along in an action instead.
  core::Intent call = core::Read("call.start | person Anna");
  EXPECT_FALSE(scene_.Demote(call, "V03", "call not asked for"));
  ASSERT_EQ(scene_.actions.size(), 1);
  EXPECT_EQ(scene_.actions[0].reason, "V03: call not asked for");
  EXPECT_EQ(scene_.actions[0].params.Text("text"), request_.text);
  EXPECT_THAT(trace_.checks, ElementsAre("V24:unsure todo.create", "V24:unsure todo.create", "V03:unsure call.start"));
}

}  // namespace
}  // namespace kesp::pipeline::verify
