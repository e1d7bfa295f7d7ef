/*
 * Checks which answers Facts lets stand on a mail and which texts LeadsAway notices. A table pairs
 * each mail with answers that must be supported and with near misses that must be refused. The
 * first test builds a new Facts for each row, so no mail lends its numbers to the next. The other
 * two cover Allow, which takes in numbers but no phone numbers, and LeadsAway with texts that do
 * and do not name a way to reach someone.
 */
#include "mail/facts.h"

#include <gtest/gtest.h>

namespace kesp::mail {
namespace {

// The views point into string literals, which live as long as the program, so the rows need not
// own their text.
struct Case {
  std::string_view mail;
  std::vector<std::string_view> stand;      // answers that rest on the mail
  std::vector<std::string_view> stand_not;  // … and what they must not pass off as its facts
};

// Refused answers are chosen close to the mail. With "1.500,00 EUR" the dot groups thousands and
// ",00" adds nothing, so "1500 Euro" stands, but "500 Euro" is only a part of the number and
// "15.000 Euro" another one. With "500 Euro bis 1. Mai" the numbers 1 and 500 must not be joined
// to "1.500". The last row shows that an answer without numbers, even an empty one, needs no
// support.
const Case kCases[] = {
    // Amounts.
    {"Bitte zahlen Sie 1.500,00 EUR.",
     {"1.500,00 €", "1500 Euro", "1.500 Euro", "1,500.00 EUR", "1 500 Euro", "1 500 €", "1'500 Euro"},
     {"15 Euro", "500 Euro", "1 Euro", "150 Euro", "15.000 Euro", "1.500,50 Euro", "1,50 Euro", "150.000 Euro"}},
    {"500 Euro bis 1. Mai", {"500 Euro", "am 1. Mai", "500,00 €"}, {"1.500 Euro", "1 500 Euro", "1500 Euro", "1,50 €"}},
    {"Gesamt: 150,00 €", {"150 Euro", "150,00 EUR", "€150"}, {"150.000 Euro", "15 Euro", "15.000 Euro", "1500 Euro"}},
    {"Das macht 12,50 Euro.", {"12,50 Euro", "12.50 EUR"}, {"1250 Euro", "1.250 Euro", "50 Euro", "12,05 Euro"}},
    {"Your total is $1,299.95, due 1 May.", {"$1,299.95", "1299.95 dollars", "1.299,95 $"}, {"$299", "$1.95", "$129"}},
    {"Total (EUR)   45.99", {"45.99 EUR", "45,99 Euro"}, {"4599 Euro", "49.95 Euro"}},
    {"Die Miete beträgt 1 250 Euro.", {"1.250 Euro", "1250 €"}, {"12.500 Euro"}},
    {"CHF 1'250.50", {"1'250.50 CHF", "1250,50 Franken"}, {"125 CHF"}},
    {"zwischen 1.200-1.500 Euro", {"1.200 bis 1.500 Euro", "1.500 €"}, {"200 Euro", "2.500 Euro"}},
    {"Ihr Zins: 3,5 %, Laufzeit 10 Jahre", {"3,5 Prozent", "10 Jahre"}, {"35 Prozent", "5 Prozent", "3 Prozent"}},

    // Days and times, as people and programs write them.
    {"Termin am 4.3. um 15:00", {"04.03.", "am 4.3.", "15 Uhr", "15:00", "15.00 Uhr"}, {"15:30", "14.3.", "5.3."}},
    {"Wir treffen uns um 15 Uhr.", {"15:00 Uhr", "15 Uhr", "15.00 Uhr"}, {"15:30 Uhr", "1500 Gäste"}},
    {"It leaves at 6:40 pm.", {"18:40 Uhr", "6:40"}, {"17:40 Uhr"}},
    {"Abflug ist um 18:40 Uhr.", {"6:40 pm"}, {"5:40 pm", "8:40"}},
    {"Abfahrt 08:05, Ankunft 10.45 Uhr", {"8:05 Uhr", "10:45", "8.05 bis 10.45"}, {"8:50", "10:54"}},
    {"Fällig: 2027-01-15", {"15. Januar", "15.01.2027", "15.1.2027", "01/15/2027"}, {"16. Januar", "15.1.2026"}},
    {"am 01/02/2027 um 9:00 oder 05-03-2027", {"1/2/2027", "01/02/2027", "01.02.2027", "5-3-2027"}, {"01/04/2027"}},
    {"Vom 03.04.2027 10:30 bis 05.04.2027", {"03.04.2027", "3. April", "10:30"}, {"6. April", "13.04."}},
    {"Treffpunkt um sieben, wir sind fünfundzwanzig", {"7 Uhr", "25 Leute", "7:00"}, {"17 Uhr", "20 Leute"}},
    {"at half past three, gate 12", {"3", "gate 12"}, {"3:30", "gate 2"}},

    // Phone numbers.
    {"Tel. 030 / 12 34 56-78",
     {"030 12345678", "+49 30 12345678", "0049 30 12345678", "+49 (0)30 1234-5678", "030-1234-5678"},
     {"030 12345679", "040 12345678", "030 1234567", "+49 40 12345678", "0900 12345678"}},
    {"Mobil +43 (0)664 123 45 67", {"0664 1234567", "+43 664 1234567"}, {"0664 1234568", "+49 30 1234567"}},
    {"T 030/1234567 / 0171/9876543", {"030 1234567", "0171 9876543"}, {"030 9876543"}},
    {"030 1234567          0171 9876543", {"030 1234567", "0171 9876543"}, {}},
    {"Call +1 (555) 010-9999", {"+1 555 010 9999"}, {"+1 555 010 9998"}},

    // Bank accounts.
    {"IBAN: AT61 1904 3002 3457 3201, BIC OPSKATWW",
     {"AT611904300234573201", "AT61 1904 3002 3457 3201", "AT61 1904 3002 3457 3201 BIC OPSKATWW"},
     {"AT61 1904 3002 3457 3202", "AT61 3002 1904 3457 3201", "AU61 1904 3002 3457 3201", "AT61 1904 3002 3457"}},
    {"DE89370400440532013000",
     {"DE89 3704 0044 0532 0130 00"},
     {"DE89 3704 0044 0532 0130", "DE75 5121 0800 1245 1261 99"}},

    // Other numbers.
    {"Rechnung RE-2026-00815 vom 3.12.", {"RE-2026-00815", "Rechnung 815"}, {"RE-2026-00816", "RE-2025-00815"}},
    {"Musterweg 5a, 04109 Leipzig", {"Musterweg 5a, 04109 Leipzig"}, {"Musterweg 6", "04108 Leipzig"}},
    {"Gleis 9, Wagen 12, Sitz 101", {"Gleis 9, Wagen 12, Sitz 101"}, {"Gleis 1", "Sitz 10"}},
    {"Keine Zahl weit und breit", {"", "Das steht dort nicht."}, {"0 Euro", "2027"}},
};

// The expectations do not stop the test, so one run reports each failing pair, with the mail and
// the answer in its message.
TEST(FactsTest, RestOnWhatTheMailSays) {
  for (const Case& one : kCases) {
    Facts facts;
    facts.Add(one.mail);
    for (const std::string_view answer : one.stand)
      EXPECT_EQ(facts.Unsupported(answer), "") << one.mail << " | " << answer;
    // Asks only that some fact is refused, not which one. An answer with several numbers passes
    // here as soon as one of them is unsupported, so a row meant to test one number should carry
    // no other doubtful one.
    for (const std::string_view answer : one.stand_not)
      EXPECT_NE(facts.Unsupported(answer), "") << one.mail << " | " << answer;
  }
}

// The same text holds a phone number and an amount: 20 is taken over, the phone number is not.
// Unsupported gives it back with its space, not reduced to digits.
TEST(FactsTest, TakesNumbersAloneFromWhatIsAllowed) {
  Facts facts;
  facts.Allow("Stimmt 030 1234567, und sind es 20 Euro?");
  EXPECT_EQ(facts.Unsupported("Ja, 20 Euro."), "");
  EXPECT_EQ(facts.Unsupported("Ja, 030 1234567."), "030 1234567");
}

TEST(FactsTest, SeesWhereATextLeadsTo) {
  for (const std::string_view text :
       {"Dein Konto ist gesperrt. Rufst du 0900 123456 an?", "Schreibst du an hilfe@bank.example?",
        "Öffnest du www.bank.example?", "Gehst du auf bank.example.com?", "Öffnest du https://bank.example/x?",
        "Zahlst du auf DE89 3704 0044 0532 0130 00?", "Rufst du +49 900 12 34 56 an?"}) {
    EXPECT_TRUE(LeadsAway(text)) << text;
  }
  // Amounts, dates and times share digits, dots, slashes and colons with phone numbers and links,
  // and must not be taken for either.
  for (const std::string_view text : {"Meinst du die Rechnung über 1.500 Euro oder die vom 01/02/2027?",
                                      "Den Termin am 03.04. um 08:00 oder den um 09:30?"}) {
    EXPECT_FALSE(LeadsAway(text)) << text;
  }
}

}  // namespace
}  // namespace kesp::mail
