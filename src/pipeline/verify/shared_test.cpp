/*
 * Tests the shared questions and repairs with German and English utterances. Questions about a
 * text alone go through Asking, which puts a scene without intents around each one; CoveredBy
 * needs no scene at all. The repairs TitleTime and Assignee are not called here: ExpectVerified
 * gets an utterance, the intents as understood and those expected.
 */
#include "pipeline/verify/shared.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// Asks about a text with a scene around it.
std::function<std::string(std::string_view)> Asking(bool german,
                                                    bool (*question)(Scene& scene, std::string_view text)) {
  // Each text gets a household, request, trace and scene of its own, so that no lookup is carried
  // over from one text to the next. They are local and live until the question is answered.
  return [german, question](std::string_view text) {
    const Household household(german);
    const core::Request request = household.Request(text);
    core::Trace trace;
    Scene scene({}, household.BackgroundOf(request), trace);
    return question(scene, text) ? "yes" : "no";
  };
}

TEST(Shared, NamesPerson) {
  // "Anna" alone is the first word, which is left out, and "anna" lacks the capital. "Zaun" has
  // one but is no person.
  core::Expect(Asking(true, NamesPerson),
               {{"yes", {"Hat Anna Zeit?"}}, {"no", {"", "Anna", "Hat anna Zeit?", "Der Zaun"}}});
}

TEST(Shared, OwnCommand) {
  // OwnCommand takes a const scene, so its address does not fit the parameter of Asking. A lambda
  // that captures nothing turns into the function pointer needed.
  const auto own = [](Scene& scene, std::string_view text) { return OwnCommand(scene, text); };
  // "Anna anrufen" counts though its verb comes last, and "Also kauf Milch" because the connector
  // is skipped. "Und" has nothing left behind its lead.
  core::Expect(Asking(true, own), {{"yes",
                                    {"Kommt Anna auch?", "Und dann noch bitte kauf Milch",
                                     "Kannst du bitte Brot mitbringen, kauf auch Milch?", "Noch eine Aufgabe: Milch",
                                     "Also kauf Milch", "Anna anrufen"}},
                                   {"no", {"", "Und", "Anna bringt Kuchen mit", "Im großen Saal"}}});
  core::Expect(Asking(false, own), {{"yes", {"Then please buy milk"}}, {"no", {"Anna brings a cake"}}});
}

TEST(Shared, CoveredBy) {
  const std::vector<core::Intent> intents = {core::Read("event.create | time morgen um 9 | title Zahnarzt"),
                                             core::Read("todo.create | title Milch kaufen")};
  // Upper and lower case make no difference, words may be repeated, and two intents may cover a
  // text together.
  for (const std::string_view text : {"Zahnarzt morgen um 9", "milch kaufen, Milch kaufen", "Zahnarzt: Milch kaufen"}) {
    EXPECT_TRUE(CoveredBy(text, intents)) << text;
  }
  // The first two have no words. "Milch" is only part of a title, "Zahnarzttermin" merely begins
  // with one, and "und" belongs to neither intent.
  for (const std::string_view text : {"", "?", "Milch", "Zahnarzttermin", "Zahnarzt und Milch kaufen"}) {
    EXPECT_FALSE(CoveredBy(text, intents)) << text;
  }
}

TEST(Shared, OnlyTime) {
  const Household household(true);
  // The first case cuts the intent's own time from the text, the second has to find one there.
  // "Müll" is left over in the third, and for a list any word is enough.
  const struct {
    std::string_view intent, text;
    bool only_time;
  } cases[] = {{"reminder.create | time morgen um 8", "Erinnerung morgen um 8", true},
               {"reminder.create", "Erinnerung morgen um 8", true},
               {"reminder.create", "Müll morgen um 8", false},
               {"list.add", "Notizen", false},
               {"list.add", "", true}};
  for (const auto& [intent, text, only_time] : cases) {
    const core::Request request = household.Request(text);
    core::Trace trace;
    const Scene scene({}, household.BackgroundOf(request), trace);
    EXPECT_EQ(OnlyTime(scene, text, core::Read(intent)), only_time) << intent << ": " << text;
  }
}

TEST(Shared, TitleTime) {
  // The pairs differ in small things. "um 8 Uhr" leaves the "an" of the verb alone, while for "8
  // Uhr" the "um" before it goes too. "Trag den Müll" is more than the title, so no "ein" is
  // added. "Morgen" is not found inside "Morgenmantel", and "heute" is said once more than the
  // title has it.
  const struct {
    std::string_view utterance, time, title, left;
  } cases[] = {
      {"Müll morgen um 8 rausbringen", "morgen um 8", "Müll morgen um 8 rausbringen", "Müll rausbringen"},
      {"Steuer bis Freitag abgeben", "Freitag", "Steuer bis Freitag abgeben", "Steuer abgeben"},
      {"Ruf Anna an um 8 Uhr", "um 8 Uhr", "Ruf Anna an um 8 Uhr", "Ruf Anna an"},
      {"Anna anrufen um 8 Uhr", "8 Uhr", "Anna anrufen um 8 Uhr", "Anna anrufen"},
      {"Bitte ruf Mama morgen an und kauf Milch", "morgen", "ruf Mama", "ruf Mama an"},
      {"Trag den Müll morgen ein", "morgen", "den Müll", "den Müll"},
      {"Morgen den Morgenmantel waschen", "Morgen", "den Morgenmantel waschen", "den Morgenmantel waschen"},
      {"Heute den Vortrag für heute üben", "heute", "den Vortrag für heute üben", "den Vortrag für heute üben"},
  };
  for (const auto& [utterance, time, title, left] : cases) {
    const std::string understood = Format("todo.create | time {} | title {}", time, title);
    ExpectVerified(true, {{utterance, {understood}, {Format("todo.create | time {} | title {}", time, left)}}});
  }
}

TEST(Shared, Assignee) {
  // Max is dropped where he only stands inside the title, but kept behind "für", and Jan is kept
  // because he stands outside it. The last two differ by the correction: "nein" takes Max back
  // before the title begins.
  ExpectVerified(true, {{"Mit Max über die Miete reden",
                         {"todo.create | person Max | title Mit Max über die Miete reden"},
                         {"todo.create | title Mit Max über die Miete reden"}},
                        {"Das Geschenk für Max einpacken",
                         {"todo.create | person Max | title Das Geschenk für Max einpacken"},
                         {"todo.create | person Max | title Das Geschenk für Max einpacken"}},
                        {"Die Januarabrechnung prüfen, das soll Jan machen",
                         {"todo.create | person Jan | title Die Januarabrechnung prüfen"},
                         {"todo.create | person Jan | title Die Januarabrechnung prüfen"}},
                        {"Neue Aufgabe für Max: das Zimmer aufräumen",
                         {"todo.create | title das Zimmer aufräumen"},
                         {"todo.create | person Max | title das Zimmer aufräumen"}},
                        {"Neue Aufgabe für Max, nein, für alle: das Zimmer aufräumen",
                         {"todo.create | title das Zimmer aufräumen"},
                         {"todo.create | title das Zimmer aufräumen"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify
