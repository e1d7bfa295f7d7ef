/*
 * Checks how a card becomes one answer and how the user's words join those of the language, then
 * tests Grammar and ShortTitle directly. The card tests use the shared objects of InLanguage,
 * while the others build their own settings with just what they need. The Grammar tests run each
 * row of a table through both languages, with Wednesday as the current day.
 */
#include "lang/speech/speech.h"

#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

// A start is a moment with its hour, the date of On() a whole day; the two are spoken of
// differently.
core::Params At(std::string_view start) { return {{"time", json::Object{{"start", start}}}}; }
core::Params On(std::string_view date) { return {{"time", json::Object{{"date", date}}}}; }

TEST(Speech, AnswersACard) {
  // The second idea repeats a sentence and "system.stop" has none, so four actions give two
  // sentences. The steps below add one field at a time, each of which outranks those set before
  // it.
  core::Card card{.actions = {Done("idea.create"), Done("todo.create", On("2026-03-12")), Done("idea.create"),
                              Done("system.stop")}};
  const Speech& german = InLanguage(true);
  // The card has no time yet, so the clock of the settings counts: 12 March is the day after its
  // Wednesday.
  EXPECT_EQ(german.Spoken(card), "Idee notiert. Notiert, bis morgen.");
  // Seen from Thursday the same date is today.
  card.at = kWednesday + std::chrono::days(1);
  EXPECT_EQ(german.Spoken(card), "Idee notiert. Notiert, bis heute.");
  // The time of recording wins over `at`, which is still set to Thursday.
  card.recorded_at = kWednesday;
  EXPECT_EQ(german.Spoken(card), "Idee notiert. Notiert, bis morgen.");
  card.question = "Für wann?";
  EXPECT_EQ(german.Spoken(card), "Für wann?");
  // A card without actions is silent.
  EXPECT_EQ(german.Spoken({}), "");
}

TEST(Speech, WordsOfTheUserFollowThoseOfTheLanguage) {
  // Static, as the lambda below captures nothing and returns a reference to it.
  static const WordMap lists = {{"capture:list", {"Liste"}}};
  const Language language{.words = [] -> const WordMap& { return lists; }};
  Settings settings;
  // One key that the language has too and one that is the user's alone, for both ways through
  // Extended().
  settings.custom.words = {{"capture:list", {"Einkauf"}}, {"capture:kind:dream", {"Traum"}}};
  const Speech speech(language, std::move(settings));
  // Copied into a vector because spans can't be compared with ==.
  const auto words = [&](std::string_view key) {
    const std::span<const std::string> list = speech.Words(key);
    return std::vector<std::string>(list.begin(), list.end());
  };
  EXPECT_EQ(words("capture:list"), (std::vector<std::string>{"Liste", "Einkauf"}));
  EXPECT_EQ(words("capture:kind:dream"), std::vector<std::string>{"Traum"});
  EXPECT_EQ(words("unknown"), std::vector<std::string>());
}

// Weekdays reach six days ahead: the 17th is "am Dienstag", but the 18th, a Wednesday again, needs
// its date, as does a day gone by. 23:30 UTC is 0:30 of the next day in Berlin and so "morgen".
// Only German has a word for the day after tomorrow. A date in another form than the ISO one gives
// nothing.
TEST(Grammar, DaysAndTimes) {
  const struct {
    core::Action action;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {Done("event.create", At("2026-03-11T15:30:00+01:00")), "heute um 15 Uhr 30", "today at 3:30 PM"},
      {Done("event.create", At("2026-03-11T23:30:00Z")), "morgen um 0 Uhr 30", "tomorrow at 12:30 AM"},
      {Done("event.create", At("2026-03-13T09:05:00+01:00")), "übermorgen um 9 Uhr 5", "on Friday at 9:05 AM"},
      {Done("event.create", On("2026-03-17")), "am Dienstag", "on Tuesday"},
      {Done("event.create", On("2026-03-18")), "am 18. März", "on March 18"},
      {Done("event.create", On("2026-03-10")), "am 10. März", "on March 10"},
      {Done("todo.create", On("2026-03-12")), "bis morgen", "due tomorrow"},
      {Done("todo.create", On("2026-03-15")), "bis Sonntag", "due Sunday"},
      {Done("todo.create", On("15.3.")), "", ""},
      {Done("todo.create"), "", ""},
  };
  // Has no clock: each Grammar is given its moment directly.
  const Settings settings{.zone = Zone::Load("Europe/Berlin").value()};
  for (const auto& [action, german, english] : cases) {
    EXPECT_EQ(Grammar({.german = true}, settings, kWednesday).When(action), german);
    EXPECT_EQ(Grammar({.german = false}, settings, kWednesday).When(action), english);
  }
}

// Each name goes through both languages, also the one it isn't from, since a home may mix them.
// English knows no German surfaces, hence "in the Balkon", and German gives "patio" its default
// "im". Names with a place or preposition of their own come out the same in both.
TEST(Grammar, Rooms) {
  const struct {
    std::string_view room;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {"Büro", "im Büro", "in the Büro"},
      {"Küche", "in der Küche", "in the Küche"},
      {"Küche EG", "in der Küche EG", "in the Küche EG"},
      {"Balkon", "auf dem Balkon", "in the Balkon"},
      {"Große Terrasse", "auf der großen Terrasse", "in the Große Terrasse"},
      {"Kleines Bad", "im kleinen Bad", "in the Kleines Bad"},
      {"obere Etage", "in der oberen Etage", "in the obere Etage"},
      {"neuer Flur", "im neuen Flur", "in the neuer Flur"},
      {"Omas Zimmer", "in Omas Zimmer", "in Omas Zimmer"},
      {"Anna's office", "in Anna's office", "in Anna's office"},
      {"living room", "im living room", "in the living room"},
      {"Flurs", "im Flurs", "in the Flurs"},
      {"Oben", "oben", "oben"},
      {"upstairs", "upstairs", "upstairs"},
      {"Upstairs bathroom", "im Upstairs bathroom", "in the Upstairs bathroom"},
      {"Annas Balkon", "auf Annas Balkon", "in Annas Balkon"},
      {"patio", "im patio", "on the patio"},
      // As the user says them.
      {"the ground floor", "im ground floor", "on the ground floor"},
      {"Im Erdgeschoss", "im Erdgeschoss", "im Erdgeschoss"},
      {"erster Stock", "im ersten Stock", "in the erster Stock"},
      {"unserem Keller", "im Keller", "in the Keller"},
      {" ", "", ""},
  };
  // Defaults will do, as InRoom asks for nothing but the language.
  const Settings settings;
  for (const auto& [room, german, english] : cases) {
    EXPECT_EQ(Grammar({.german = true}, settings, kWednesday).InRoom(room), german);
    EXPECT_EQ(Grammar({.german = false}, settings, kWednesday).InRoom(room), english);
  }
}

TEST(Grammar, TitlesAreCutForSpeaking) {
  // Brackets at the end are left out, while those at the start stay, as the next case shows.
  EXPECT_EQ(ShortTitle("Bericht fertig machen (Entwurf)"), "Bericht fertig machen");
  EXPECT_EQ(ShortTitle("(Entwurf) Bericht"), "(Entwurf) Bericht");
  // Cut after the eighth word, and the comma there goes as well, so that the title doesn't end on
  // it.
  EXPECT_EQ(ShortTitle("eins zwei drei vier fünf sechs sieben acht, neun"),
            "eins zwei drei vier fünf sechs sieben acht");
}

}  // namespace
}  // namespace kesp::lang::speech
