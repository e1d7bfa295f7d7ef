/*
 * Tries the two detection functions on short German texts, both those that must match and near
 * misses that must not. The near misses guard the word borders, which are the easiest part of the
 * expressions to break.
 */
#include "policy/content.h"

#include <gtest/gtest.h>

#include <vector>

namespace kesp::policy {
namespace {

TEST(Content, IsFoundInGermanWording) {
  using enum Content;
  // The texts of a row share one exact set, so an extra content fails as much as a missing one.
  // "Termine?" is just a question because the "e" breaks the word "termin", while "Passt dir der
  // Termin?" is an appointment proposal as well.
  const struct {
    std::set<Content> expected;
    std::vector<std::string_view> texts;
  } cases[] = {
      {{},
       {"", "Wir sehen uns heute Abend", "Die Preisänderung kommt, das Sonderpreisschild auch", "Pinnwand und Tante",
        "Freitag\num 9", "Freitags geht es um 9", "übermorgens um 9", "Freitag ist Baum 9 dran", "Europa 5"}},
      {{kPrice}, {"Das macht 50€", "1.200,50 Euro", "20\u00a0€", "10 %", "5 EUR.", "KOSTET nichts", "Preis"}},
      {{kLegal}, {"Ich kündige", "Die ABMAHNUNG liegt hier"}},
      {{kConfidential}, {"Meine Pin ist 1234", "PIN: 1234", "tan", "Das WLAN-Passwort lautet Sommer"}},
      {{kCancellation}, {"Das Training fällt aus", "Bitte stornieren"}},
      {{kComplaint, kNegativeEmotion}, {"Frechheit", "unverschämt"}},
      {{kNegativeEmotion}, {"Das nervt", "ÄRGERLICH"}},
      {{kCommitment}, {"Ich bestätige den Auftrag", "Wir liefern"}},
      {{kAppointmentProposal}, {"Montag um 9", "übermorgen um 9", "Übermorgen gegen 14 Uhr.", "morgen, um\u00a09"}},
      {{kAppointmentProposal, kQuestion}, {"Passt dir der Termin?", "Neuer Terminvorschlag: Ostern?"}},
      {{kQuestion}, {"Kommst du?", "Termine?"}},
      {{kStatusInfo}, {"Ich komme später", "Bin im Stau"}},
      {{kThanks}, {"Vielen Dank", "Grüße"}},
      {{kLegal, kAttachment}, {"Die Kündigung ist im Anhang"}},
  };
  for (const auto& [expected, texts] : cases) {
    for (const std::string_view text : texts) EXPECT_EQ(DetectContentDe(text), expected) << text;
  }
}

TEST(Content, KnowsWhatIsWorthLittleLater) {
  for (const char* text : {"Bin in ZEHN Minuten da", "in 5 minuten", "Ich komme gleich", "Komm sofort!", "Unterwegs"}) {
    EXPECT_TRUE(DetectTimeCriticalDe(text)) << text;
  }
  // Near misses: "in" is the end of "Kein", "Minuten" runs on into "Minutentakten", and "Gleiche"
  // is longer than "gleich".
  for (const char* text : {"", "Kein 10 Minuten", "in zehn Minutentakten", "Das Gleiche wie gestern"}) {
    EXPECT_FALSE(DetectTimeCriticalDe(text)) << text;
  }
}

}  // namespace
}  // namespace kesp::policy
