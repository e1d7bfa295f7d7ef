#include "messaging/secrets.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::messaging {
namespace {

// The text, and behind it the kinds that were found.
std::string Heard(std::string_view text, BankAccounts accounts = BankAccounts::kHidden) {
  const Redacted redacted = RedactSecrets(text, accounts);
  return redacted.kinds.empty() ? redacted.text : redacted.text + " " + text::List(redacted.kinds);
}

TEST(Secrets, AreHidden) {
  const struct {
    std::string text;
    std::string heard;
  } kCases[] = {
      {"Passwort: Sommer24!", "Passwort: […]! [password]"},
      {"Das Passwort ist Sommer", "Das Passwort ist […] [password]"},
      {"Das Passwort ist: Sommer24", "Das Passwort ist: […] [password]"},
      {"Das Passwort ist jetzt Sommer24.", "Das Passwort ist jetzt […]. [password]"},
      {"The password is now: summer", "The password is now: […] [password]"},
      {"PIN 42", "PIN […] [code]"},
      {"Hier der api-key=abc und das WLAN-Passwort hunde3",
       "Hier der api-key=[…] und das WLAN-Passwort […] [password token]"},
      {"Dein Code lautet 123 456, nicht weitergeben", "Dein Code lautet […], nicht weitergeben [code]"},
      {"Ihr Code für die Anmeldung lautet 482913.", "Ihr Code für die Anmeldung lautet […]. [code]"},
      {"Der Türcode lautet 4711#, der Alarmcode ist 08 15", "Der Türcode lautet […]#, der Alarmcode ist […] [code]"},
      {"Übergabecode: 4711. Ihre mTAN: 482913", "Übergabecode: […]. Ihre mTAN: […] [code]"},
      {"The gate code is 4711.", "The gate code is […]. [code]"},
      {"Gutscheincode und Türcode: 4711", "Gutscheincode und Türcode: […] [code]"},
      {"Das Masterpasswort: Sommer", "Das Masterpasswort: […] [password]"},
      {"Das Passwort für das WLAN ist immer noch sommer", "Das Passwort für das WLAN ist immer noch […] [password]"},
      {"The password for the wifi is summer.", "The password for the wifi is […]. [password]"},
      {"Die PIN deiner Karte lautet 4711", "Die PIN deiner Karte lautet […] [code]"},
      {"Das Passwort ist \"Hund und Katze\", ja", "Das Passwort ist […], ja [password]"},
      {"Das Passwort ist „Hund und Katze“.", "Das Passwort ist […]. [password]"},
      {"Zugangsdaten:\nLogin: eva\nPasswort: Sommer24", "Zugangsdaten:\nLogin: […]\nPasswort: […] [password]"},
      {"Login Passwort: Sommer24", "Login Passwort: […] [password]"},
      {"482913 ist Ihr Code, G-482 913 is your verification code.",
       "[…] ist Ihr Code, G-[…] is your verification code. [code]"},
      {"access-token: ghp_abcdefghijklmnopqrstuvwxyz", "access-token: […] [key]"},
      {"-----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY----- Gruß", "[…] Gruß [key]"},
      {"Karte 4111 1111 1111 1111, Anna", "Karte […], Anna [card]"},
      {"4111 1111 1111 1111 12/27", "[…] 12/27 [card]"},
      {"Konto DE89 3704 0044 0532 0130 00 bitte", "Konto […] bitte [iban]"},
      {"ES91 2100 0418 4502 0005 1332 EUR", "[…] EUR [iban]"},
      {"Code für DE89370400440532013000: 4711", "Code für […]: 4711 [iban]"},
      {"Nimm xK9vQ2mZ7pL4nR8sT1wY6bD3", "Nimm […] [token]"},
  };
  for (const auto& [text, heard] : kCases) EXPECT_EQ(Heard(text), heard);
}

TEST(Secrets, LeaveOtherTextsAlone) {
  for (const std::string_view text : {
           "",
           "Passwort vergessen",
           "Dein Passwort ist abgelaufen.",
           "Reset your password: https://bank.example/new",
           "2027 ist das Jahr. 12345 ist die Nummer neben dem Barcode",
           "Das Passwort für Anna kommt morgen",
           "Gutscheincode 123456, Buchungs-Code: 482913, zip code 90210",
           "Der Login ab 8",
           "Ich hab das Passwort im Istanbul-Ordner",
           "Der Code steht auf dem Zettel neben der Tür im Flur, Nummer 12345",
           "Rechnung 4111 1111 1111 1112",
           "DE89 3704 0044 0532 0130 02",
           "donaudampfschifffahrtsgesellschaft",
           "https://example.org/a/b/c/d/e/f/g/h/i/j/k",
       }) {
    EXPECT_EQ(Heard(text), text);
  }
}

TEST(Secrets, BankAccountsCanStay) {
  EXPECT_EQ(Heard("An AT61 1904 3002 3457 3201 PIN 4711", BankAccounts::kKept),
            "An AT61 1904 3002 3457 3201 PIN […] [code]");
}

}  // namespace
}  // namespace kesp::messaging
