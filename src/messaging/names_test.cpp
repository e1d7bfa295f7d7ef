/*
 * Checks the forms of names, phone numbers, networks and channels with tables of input and
 * expected result. Each table is a temporary array that lives until its loop ends. Most rows stand
 * for one rule or limit, so a changed rule should show in a row of its own.
 */
#include "messaging/names.h"

#include <gmock/gmock.h>

#include <utility>

namespace kesp::messaging {
namespace {

using Cases = std::pair<std::string_view, std::string_view>[];

// "ÄRGER" needs lowering before the umlaut is replaced, "José" shows that other accents stay, and
// " -a/b- " that marks part words without leaving blanks at the ends.
TEST(Names, AreComparedAsPlainWords) {
  for (const auto& [name, normalized] : Cases{{"Grüne Wiese GbR", "gruene wiese gbr"},
                                              {"ÄRGER", "aerger"},
                                              {"José", "josé"},
                                              {" -a/b- ", "a b"},
                                              {"", ""}}) {
    EXPECT_EQ(NormalizeName(name), normalized);
  }
  EXPECT_EQ(FirstWord("Anna-Lena Berg"), "anna");
  EXPECT_EQ(FirstWord("…"), "");
}

// Six digits are the least: "(555) 010" passes and "12345" does not. A national number keeps its
// single zero, so it does not equal the same number written with a country code.
TEST(Names, ReadPhoneNumbers) {
  for (const auto& [text, digits] : Cases{{"+49 1234", "491234"},
                                          {"0049 1234", "491234"},
                                          {"030 1234", "0301234"},
                                          {"12345", ""},
                                          {"(555) 010", "555010"},
                                          {"0001234", "01234"}}) {
    EXPECT_EQ(PhoneDigits(text), digits);
  }
}

TEST(Names, LoseWhatBridgesAdd) {
  // The empty suffix must be skipped. The other has no blank in front, so the trimming after the
  // cut has to remove it.
  const std::string suffixes[] = {"", "(WA)"};
  for (const auto& [name, clean] : Cases{{"~ Nachbarin (+49 1234)", "Nachbarin"},
                                         {"Nachbarin (Arbeit)", "Nachbarin (Arbeit)"},
                                         {"Nachbarin (wa)", "Nachbarin"},
                                         {"Nachbarin (+49 1234) (WA)", "Nachbarin (+49 1234)"},
                                         {"(WA)", "(WA)"},
                                         {"~~", ""}}) {
    EXPECT_EQ(CleanName(name, suffixes), clean);
  }
}

// "text" counts as a whole word, hence "Texte" names no network. Of two networks, the one that
// stands first in the text wins.
TEST(Names, TellNetworks) {
  for (const auto& [text, network] : Cases{{"per WhatsApp Business", "whatsapp"},
                                           {"mein Element-Konto", "matrix"},
                                           {"SMS-Nachricht", "sms"},
                                           {"Signal, Telegram", "signal"},
                                           {"text", "sms"},
                                           {"Texte", ""},
                                           {"Threema", ""},
                                           {"", ""}}) {
    EXPECT_EQ(Network(text), network) << text;
  }
}

// " Matrix message" passes through every step: trimmed, lowered, without its ending, then renamed
// to "element". An unknown channel such as "threema" comes back in lower case.
TEST(Names, TellChannels) {
  for (const auto& [spoken, channel] : Cases{{"WhatsApp-Nachricht", "whatsapp"},
                                             {"E-Mail", "mail"},
                                             {" Matrix message", "element"},
                                             {"Threema Nachricht", "threema"},
                                             {"Nachricht", "nachricht"},
                                             {"", ""}}) {
    EXPECT_EQ(Canon(spoken), channel);
  }
}

}  // namespace
}  // namespace kesp::messaging
