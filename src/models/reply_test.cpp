/*
 * Runs Judged over tables of replies, first for the kind it picks and then for the text it hands
 * on. No model is needed, as Judged works on the two strings alone.
 */
#include "models/reply.h"

#include <gtest/gtest.h>

namespace kesp::models {
namespace {

// The same reply can go either way: "Okay." is no answer to who built the cathedral, but is one to
// "How’s it going?", because small talk in the question lifts the demand that the reply say
// something. "8." and "[2]" pass through their digits, while "[END]" is a mark without any.
TEST(Reply, IsAnAnswerUnlessItSaysNothing) {
  const struct {
    std::string_view question;
    std::string_view reply;
    std::string_view kind;
  } cases[] = {
      {"Wie viele Beine hat eine Spinne?", "8.", "answer"},
      {"Welcher davon?", "[2]", "answer"},
      {"Was ist die Hauptstadt von Frankreich?", " Paris.\n", "answer"},
      {"Sind Tomaten Obst?", "Ja.", "answer"},
      {"Wer baute den Kölner Dom?", "Okay.", "cannot"},
      {"Wer baute den Kölner Dom?", "Gerne! Wie kann ich dir helfen?", "cannot"},
      {"Pizza", "Hallo! Wie kann ich dir heute helfen?", "cannot"},
      {"Tell me about K2", "How can I help you today?", "cannot"},
      {"Tell me about K2", "", "cannot"},
      {"Tell me about K2", "Out_of_scope, I’d say", "cannot"},
      {"Tell me about K2", "[END]", "cannot"},

      // To small talk, small talk is an answer.
      {"Wie geht es dir?", "Gut, danke! Was kann ich für dich tun?", "answer"},
      {"How’s it going?", "Okay.", "answer"},

      // Marks end here, wherever they stand.
      {"Wie wird das Wetter?", "Das hängt vom Ort ab. [LIVE]", "live"},
      {"Wie wird das Wetter?", "LIVE", "live"},
      {"Buch mir einen Flug", "[ZEDEDA]", "agent"},
      {"Book me a flight", "Zededa can take this over for you.", "agent"},
  };
  for (const auto& [question, reply, kind] : cases) {
    const core::Answer answer = Judged(reply, question);
    EXPECT_EQ(answer.kind, kind) << question << " " << reply;
    // Text comes with an answer and with no other kind, so callers may not expect words beside
    // "live", "agent" or "cannot".
    EXPECT_EQ(answer.text.empty(), kind != "answer") << reply;
  }
}

// Only the text is compared. "Sure: [2, 5]" ends in a bracket and so skips Speakable, which is why
// it gets no full stop, unlike "Paris.". The bare link ends up empty.
TEST(Reply, IsFitToBeSpoken) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {" **Paris**\n", "Paris."},
      {"Laut [Wikipedia](https://example.org) 8.849 Meter.", "Laut Wikipedia 8.849 Meter."},
      {"Rosen sind rot,\nVeilchen sind blau.\nEins. Zwei. Drei.",
       "Rosen sind rot, Veilchen sind blau. Eins. Zwei. Drei."},
      {"2 * 3 * 4 = 24", "2 × 3 × 4 = 24."},
      {"Sure: [2, 5]", "Sure: [2, 5]"},
      {"https://example.org/a b", "b."},
      {"https://example.org/a", ""},
  };
  for (const auto& [reply, text] : cases) EXPECT_EQ(Judged(reply, "Was?").text, text);
}

}  // namespace
}  // namespace kesp::models
