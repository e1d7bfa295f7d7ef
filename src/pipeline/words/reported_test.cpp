/*
 * Checks how a clause is chosen and what happens when it cannot be turned, with the German lists
 * but a simple language in place of a real one. Turning writes its arguments into the result, so
 * the expected strings show what InDirectSpeech passed on.
 */
#include "pipeline/words/reported.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

// Turns what it can into "word: content", with its recipient, and with "du" for an informal one.
class Turning final : public core::ReportedSpeech {
 public:
  std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                    bool informal) const override {
    // One word in the content makes turning fail, so a test can ask for the unsure result.
    if (content.contains("kompliziert")) return std::nullopt;
    const std::string to = recipient.empty() ? "" : Format(" (to {})", recipient);
    return Format("{}: {}{}{}", word, content, to, informal ? " (du)" : "");
  }
};

std::string Worded(const core::Intent& message, std::string_view text, bool informal = false) {
  const Wording wording = InDirectSpeech(message, text, informal, German(), Turning());
  return wording.text + (wording.unsure ? " (unsure)" : "");
}

TEST(Reported, BecomesDirectSpeech) {
  // "DASS" arrives as "dass", and "Dass," has no content, so it is no clause and stays whole.
  core::Expect([](std::string_view text) { return Worded({}, text); },
               {{"dass: ich später komme", {"dass ich später komme", "DASS, ich später komme "}},
                {"Ich komme später", {"Ich komme später"}},
                {"Dass,", {"Dass,"}},
                {"das kompliziert ist (unsure)", {"ob das kompliziert ist"}}});
  EXPECT_EQ(Worded({}, "ob du kommst", true), "ob: du kommst (du)");
}

TEST(Reported, SpansOfTheMessageCountFirst) {
  EXPECT_EQ(Worded({.spans = {{"clause", "dass"}, {"reported", "ich komme"}}}, "ich komme, ja"), "dass: ich komme");
  // Without "reported" the whole text is the content. Turning refuses it, and the fallback cuts
  // "ob" from the text.
  EXPECT_EQ(Worded({.spans = {{"clause", "ob"}}}, "ob es kompliziert ist"), "es kompliziert ist (unsure)");
  // The span "weil" is no clause word, so the "dass" in the text is not looked at either.
  EXPECT_EQ(Worded({.spans = {{"clause", "weil"}}}, "dass ich komme"), "dass ich komme");
  EXPECT_EQ(Worded({.spans = {{"person", "Mama"}}}, "ob er kommt"), "ob: er kommt (to Mama)");
}

TEST(Reported, HowARecipientIsAddressed) {
  EXPECT_TRUE(IsInformal("team"));
  EXPECT_FALSE(IsInformal("customer_known"));
  EXPECT_FALSE(IsInformal(""));
}

}  // namespace
}  // namespace kesp::pipeline::words
