/*
 * Feeds scripted model answers through a Translator and checks what comes out as one line of text
 * per request. Each test sets `model->said.text`, translates a sentence, and compares either the
 * understanding or the messages that the model was asked with. The answer comes from the script,
 * so these tests cover how answers are read, filtered and matched against the catalogue, and how
 * prompts are worded, but not how well a model understands.
 */
#include "models/translate.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "models/model_for_tests.h"

namespace kesp::models {
namespace {

using testing::HasSubstr;
using testing::Not;

// The house and its model come from the base class, which is constructed before the members here.
// So `translator_` can bind to `role` and `house` in its initializer.
class TranslatorTest : public testing::Test, protected HouseForTests {
 protected:
  // Scripts the next answer before asking, since the model gives back whatever `said` holds at the
  // time of the call. The context is empty, so no deadline is set here.
  Result<core::Understanding> Translate(const core::Request& request, std::string answer) {
    model->said.text = std::move(answer);
    return translator_.Translate({}, {.request = request});
  }

  // All intents with "; " between them, "-" for none.
  std::string Told(std::string sentence, std::string answer) {
    // A failure is told as its error text, so the tables can list failures and intents in one
    // column. For successes it also checks two rules that hold in each case: out of scope means
    // exactly that no intents are left, and the model is named.
    const Result<core::Understanding> understood = Translate(Request(std::move(sentence)), std::move(answer));
    if (!understood) return understood.error().text();
    EXPECT_EQ(understood->out_of_scope, understood->intents.empty());
    EXPECT_EQ(understood->model, "test-model");
    return Told(understood->intents);
  }

  // Used for both the expected and the actual intents, so that a comparison of the two lines does
  // not depend on how core::Told writes them.
  static std::string Told(const std::vector<core::Intent>& intents) {
    std::vector<std::string> told;
    for (const core::Intent& intent : intents) told.push_back(core::Told(intent));
    return told.empty() ? "-" : text::Join(told, "; ");
  }

 private:
  const Translator translator_{role, house};
};

// A round trip: the intents of the corpus are written as a model would answer them, and must come
// back unchanged. It fails if the translator's checks are too strict for an everyday sentence,
// such as by rejecting a span that the corpus takes from it.
TEST_F(TranslatorTest, LetsRightUnderstandingsThrough) {
  for (const bool german : {true, false}) {
    for (auto& [utterance, intents] : core::EverydaySentences(german)) {
      // Capabilities that are `fast_only` are dropped from a model's answer, as the query.web case
      // below shows, so they must not be expected here. Where nothing else remains, the answer has
      // an empty list and both sides are "-".
      std::erase_if(intents, [&](const core::Intent& intent) { return catalog.at(intent.capability).fast_only; });
      json::Array answered;
      for (const core::Intent& intent : intents) {
        std::vector<json::Member> spans(intent.spans.begin(), intent.spans.end());
        answered.push_back(json::Object{{"capability", intent.capability}, {"spans", json::Object(std::move(spans))}});
      }
      const std::string answer = json::Write(json::Object{{"intents", std::move(answered)}});
      EXPECT_EQ(Told(utterance, answer), Told(intents)) << utterance;
    }
  }
}

// How models answer in everyday life, most of all where no schema binds them.
TEST_F(TranslatorTest, ReadsWhatModelsWrite) {
  // One intent in its plainest form, and how it is told. The cases wrap it in fences, prose,
  // thoughts, bare lists and bare objects, all of which must yield the same line.
  const std::string milk = R"({"capability":"todo.create","spans":{"title":"Milch kaufen"}})";
  const std::string bought = "todo.create | title Milch kaufen";
  // Each case has the sentence, the raw answer and the expected line. The sentence matters as much
  // as the answer: the note "x" is dropped with the empty and null slots, and the duration 10 is
  // kept as the text "10". A repeated "Milch kaufen" yields one intent, whereas two equal timers
  // stay two. A thought that is never closed swallows the rest, so the JSON that is left is empty.
  const struct {
    std::string sentence;
    std::string answer;
    std::string told;
  } cases[] = {
      {"Milch kaufen", R"({"out_of_scope":false,"reply":null,"intents":[)" + milk + "]}", bought},
      {"Milch kaufen", "```json\n{\"intents\":[" + milk + "]}\n```", bought},
      {"Milch kaufen", "Hier ist das Ergebnis [als JSON]:\n\n{\"intents\":[" + milk + "]}\n\nSag Bescheid!", bought},
      {"Milch kaufen", "<think>{\"intents\": []}? Nein.</think>\n{\"intents\":[" + milk + "]}", bought},
      {"Milch kaufen", "[" + milk + "]", bought},
      {"Milch kaufen", milk, bought},
      {"Milch kaufen", R"({"intents":)" + milk + "}", bought},
      {"Milch kaufen", R"({"intents":[{"capability":"todo.create","title":"Milch kaufen"}]})", bought},
      {"Milch kaufen", "<think>{\"intents\":[" + milk, "translator: invalid JSON: the text is empty"},
      {"Milch kaufen", "Dabei kann ich leider nicht helfen.", "translator: invalid JSON"},

      // Nothing for a slot, in all its forms; numbers and other keys.
      {"Milch kaufen",
       R"({"intents":[{"capability":"todo.create","spans":{"title":"Milch kaufen","time":"","person":null,"note":"x"},)"
       R"("confidence":0.9}]})",
       bought},
      {"Timer 10 Minuten", R"({"intents":[{"capability":"clock.timer","spans":{"duration":10,"name":"null"}}]})",
       "clock.timer | duration 10"},
      {"Alle Timer weg", R"({"intents":[{"capability":"clock.cancel","spans":{"all":true,"kind":"timer"}}]})",
       "clock.cancel | all true | kind timer"},

      // Invented capabilities, those of rules alone, and the same thing twice.
      {"Milch kaufen", R"({"intents":[{"capability":"shopping.add","spans":{"item":"Milch"}}]})", "-"},
      {"Such im Netz nach Milch", R"({"intents":[{"capability":"query.web","spans":{"question":"Milch"}}]})", "-"},
      {"Milch kaufen", R"({"intents":[)" + milk + "," + milk + "]}", bought},
      {"Zwei Timer auf 5 Minuten",
       R"({"intents":[{"capability":"clock.timer","spans":{"duration":"5 Minuten"}},)"
       R"({"capability":"clock.timer","spans":{"duration":"5 Minuten"}}]})",
       "clock.timer | duration 5 Minuten; clock.timer | duration 5 Minuten"},
      {"Was ist das?", R"({"intents":[{"capability":"calc","spans":{"expression":""}}]})", "-"},

      // Only messages have features, and only ours.
      {"Schreib Anna, es kostet 5 Euro",
       R"({"intents":[{"capability":"message.send","spans":{"person":"Anna","text":"es kostet 5 Euro"},)"
       R"("features":["price","friendly"]},)"
       R"({"capability":"note.create","spans":{"content":"5 Euro"},"features":["price"]}]})",
       "message.send | person Anna | text es kostet 5 Euro | +price; note.create | content 5 Euro"},
  };
  // The answer is printed on failure because several cases share a sentence.
  for (const auto& [sentence, answer, told] : cases) EXPECT_EQ(Told(sentence, answer), told) << answer;
}

// A reply needs both an answer that declares itself out of scope and a text worth saying; all the
// answers here have no intents.
TEST_F(TranslatorTest, OffersRepliesOnlyWhenNothingIsToBeDone) {
  // Doubled braces are Format's escapes for single ones. `scope` goes in without quotes and so
  // becomes a JSON boolean, while `text` goes in unescaped and must hold no quotes or backslashes.
  const auto reply = [this](std::string_view scope, std::string_view text) {
    const std::string answer = Format(R"({{"out_of_scope":{},"reply":"{}","intents":[]}})", scope, text);
    return Translate(Request("Wie hoch ist der Mont Blanc?"), answer)->reply;
  };
  EXPECT_EQ(reply("true", "4.806 Meter."), "4.806 Meter.");
  // The same text is dropped once the model says that the request is in scope, even though it
  // names no intent.
  EXPECT_EQ(reply("false", "4.806 Meter."), "");
  // Bracketed markers, a mere acknowledgement and an empty text all count as no reply.
  for (const std::string_view text : {"[ZEDEDA]", "[LIVE]", "Okay.", ""}) EXPECT_EQ(reply("true", text), "") << text;
}

// Checks the prompts themselves: which capabilities and names are offered, in which language, and
// how the request is framed.
TEST_F(TranslatorTest, TellsTheModelWhatItMayChoose) {
  // The house is filled before a second translator is built, because the system messages are
  // constant members made in the constructor. The fixture's `translator_` was made earlier,
  // without these names.
  house.people = {"Anna", "Ben"};
  house.lists = {"Einkauf"};
  const Translator translator(role, house);
  // An object without any intents is still a valid answer, so each call below succeeds and leaves
  // its messages in `model->asked`.
  model->said.text = "{}";
  const std::vector<std::string> recent = {"todo.create: Milch", "clock.timer"};
  // The order fixes the indices below: 0 is "de-AT", 1 is "EN_us" and 2 is "fr". Region, case and
  // the kind of separator must not matter for the choice of language.
  for (const char* const language : {"de-AT", "EN_us", "fr"}) {
    const core::Request request = Request(R"(Ruf """Anna""" an)", language);
    ASSERT_TRUE(translator.Translate({}, {.request = request, .recent = recent}));
  }

  const std::vector<Message>& german = model->asked[0].messages;
  // Slots stand in parentheses after the name, those with fixed values list them, and a capability
  // without slots keeps empty parentheses.
  EXPECT_THAT(german[0].text, HasSubstr("\n\nCapabilities (slots):\n- agent.delegate(text): Hand"));
  EXPECT_THAT(german[0].text, HasSubstr("\n- clock.query(kind: \"timer\" | \"alarm\" | \"reminder\", name, time): "));
  EXPECT_THAT(german[0].text, HasSubstr("\n- feedback(text): "));
  EXPECT_THAT(german[0].text, HasSubstr("\n- system.stop(): "));
  // Capabilities for rules alone are not even offered, besides being dropped from answers.
  EXPECT_THAT(german[0].text, Not(HasSubstr("- query.web(")));
  EXPECT_THAT(german[0].text, testing::EndsWith("\nBekannte Personen: Anna, Ben\nListen: Einkauf\n"));
  // Time and recent actions change with each request, so they are in the user's message and leave
  // the system message the same from call to call.
  EXPECT_EQ(german[1].text,
            "Jetzt: Freitag, 2026-12-25 09:05\nLetzte Aktionen: todo.create: Milch | clock.timer\n\n"
            "Satz:\n\"\"\"\nRuf \"\"\"Anna\"\"\" an\n\"\"\"");

  EXPECT_THAT(model->asked[1].messages[0].text, testing::StartsWith("You are the translator"));
  EXPECT_THAT(model->asked[1].messages[1].text, testing::StartsWith("Now: Friday, 2026-12-25 09:05\nRecent actions: "));
  // A language that is neither German nor English gets the German prompt, equal to the last
  // character.
  EXPECT_EQ(model->asked[2].messages[0].text, german[0].text);
}

}  // namespace
}  // namespace kesp::models
