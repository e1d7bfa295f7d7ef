/*
 * Runs the texts of mails through Read and compares what is left with what should be heard. Most
 * tests are tables for Check, which joins Read and Speakable; the others look at the parts of a
 * Letter, or call SubjectOf, Gist, ItemOf and LanguageOf themselves. Beside the texts that must be
 * cut stand similar ones that must stay whole, so a broader rule in the reader is likely to fail
 * here.
 */
#include "mail/letter.h"

#include <gtest/gtest.h>

namespace kesp::mail {
namespace {

// Several ways to write a mail share one expected result. The subject matters only where it
// decides whether a mail passes on another; its default lets the other tables leave it out.
struct Case {
  std::string heard;
  std::vector<std::string> texts;  // that all say this
  std::string subject = {};
};

// The text is printed with a failure because the cases all fail at the same line, and the result
// alone would not tell which spelling of the mail it was.
void Check(const std::vector<Case>& cases) {
  for (const auto& [heard, texts, subject] : cases) {
    for (const std::string& text : texts) EXPECT_EQ(Speakable(Read({.subject = subject, .text = text})), heard) << text;
  }
}

// A greeting may end at a comma, an exclamation mark or a line break, and what follows gets a
// capital letter and a full stop. A mail that is nothing but a greeting keeps it. "Lieber am
// Montag, Dienstag geht nicht" begins like a greeting with a comma but is a sentence, and "Hi Tom
// ruf mich an!" runs on into its sentence, so both stay.
TEST(Letter, BeginsBehindTheGreeting) {
  Check({
      {"Bin um acht da.",
       {
           "Hi Holger, bin um acht da",
           "Hallo Holger,\n\nbin um acht da",
           "Hallo ihr Lieben!\nbin um acht da",
           "Guten Morgen liebe Eva, lieber Tom,\nbin um acht da.",
           "Sehr geehrter Herr Dr. von der Heide,\r\nbin um acht da\r\n",
           "Hi Mr. O'Neil, bin um acht da",
           "Hey\nbin um acht da",
       }},
      {"Hallo Team.", {"Hallo Team", "Hallo Team,"}},
      {"Lieber am Montag, Dienstag geht nicht.", {"Lieber am Montag, Dienstag geht nicht"}},
      {"Hi Tom ruf mich an! Bitte.", {"Hi Tom ruf mich an!\nBitte"}},
  });
}

// The words of a farewell do not suffice to end the letter: "Thanks for the reply." and "Liebe
// Grüße aus Rom!" say something themselves and are kept. A postscript is heard even though it
// stands below the farewell, so "LG Tom" is left out from between the parcel and "PS: Papa ruft
// an".
TEST(Letter, EndsAtTheFarewell) {
  Check({
      {"Bin um acht da.",
       {
           "Bin um acht da.\n\nMit freundlichen Grüßen\nEva Berg\nBerg GmbH\nTel. 01 234",
           "Bin um acht da.\nVielen Dank und liebe Grüße, Eva",
           "Bin um acht da.\nMit freundlichem Gruß\n\nEva",
           "Bin um acht da.\nGruß Eva",
           "Bin um acht da.\nSportliche Grüße\nEva",
           "Bin um acht da.\nLG\nEva",
           "Bin um acht da.\nBest,\nEva",
           "Bin um acht da.\nKind regards\nEva",
           "Bin um acht da.\nMany thanks!\nEva",
           "Bin um acht da.\n-- \nEva\nBerg GmbH",
           "Bin um acht da.\n\nVon meinem Samsung Galaxy Smartphone gesendet.",
           "Bin um acht da.\n\nGet Outlook for iOS<https://aka.ms/x>",
       }},
      {"Thanks for the reply. Best time is 7 pm. Mia.", {"Hi Tom,\nThanks for the reply.\nBest time is 7 pm.\nMia"}},
      {"Thanks! I'll call you at 3. Bob.", {"Hi Eva,\n\nThanks!\n\nI'll call you at 3.\n\nBob"}},
      {"Thanks for the invitation, we'll be there!", {"Hi Tom,\n\nthanks for the invitation, we'll be there!\n\nMia"}},
      {"Alles Liebe zum Geburtstag! Oma.", {"Lieber Tom,\nalles Liebe zum Geburtstag!\nOma"}},
      {"Liebe Grüße aus Rom! Anna.", {"Liebe Grüße aus Rom!\nAnna"}},
      {"Danke für das Paket! PS: Papa ruft an.", {"Danke für das Paket!\nLG Tom\n\nPS: Papa ruft an"}},
  });
}

// History is known by its quotation marks, by a line that says who wrote when, or by a block of
// header fields. The line about the writer may itself be broken, even inside the address. The last
// cases hold the limits: two lines such as "Von: Berlin Hbf" and "An: 12:43 in Hamburg" are no
// mail header, and a rule of underscores with no header below it cuts nothing off.
TEST(Letter, HasNoHistory) {
  // Both pieces begin with a line break, so they can be put right behind a last line. `fields`
  // continues a header that the case has begun with its sender or its date.
  const std::string quote = "\n\n> Hallo Eva,\n> wann kommst du?";
  const std::string fields = "\nAn: Eva\nBetreff: Abend\n\nWann kommst du?";
  Check({
      {"Um acht.",
       {
           "Um acht." + quote,
           "> Wann kommst du?\nUm acht.",
           "Am 3. Mai 2024 schrieb Tom:\n> Wann kommst du?\n\nUm acht.\n> Und Eva?",
           "Um acht.\n\nAm Mi., 6. Mai 2026 um 10:00 Uhr schrieb Tom Lang <tom@post.example>:" + quote,
           "Um acht.\n\nAm Mi., 6. Mai 2026 um 10:00 Uhr schrieb Tom Lang <\ntom@post.example>:" + quote,
           "Um acht.\n\nAm 3. Mai 2024 schrieb das Team:\nWann kommst du?",
           "Um acht.\n\nOn Wed, May 6, 2026 at 10:00 AM Tom Lang <tom@post.example>\nwrote:\nWhen?",
           "Um acht.\n\nTom Lang <tom@post.example> schrieb am Mi., 6. Mai 2026, 10:00:" + quote,
           "Um acht.\n\nVon: Tom <tom@post.example>\nGesendet: Mittwoch" + fields,
           "Um acht.\n\n*Von:* Tom\n*Gesendet:* Mittwoch" + fields,
           "Um acht.\n\nGesendet: Mittwoch\nVon: Tom" + fields,
           "Um acht.\n\n-----Ursprüngliche Nachricht-----\nVon: Tom" + fields,
           "Um acht.\n________________________________\nVon: Tom" + fields,
       }},
      {"Am Montag schrieb Tom mir das: Er kommt nicht.", {"Am Montag schrieb Tom mir das:\nEr kommt nicht."}},
      {"Von: Berlin Hbf. An: 12:43 in Hamburg.", {"Von: Berlin Hbf\nAn: 12:43 in Hamburg"}},
      {"Datum: 12. Mai. Von: 14 bis 18 Uhr.", {"Datum: 12. Mai\nVon: 14 bis 18 Uhr"}},
      {"Einladung. Morgen um neun.", {"______________________\nEinladung\n______\nMorgen um neun"}},
  });
}

// A line that announces a forwarded mail suffices without a subject. A bare header needs a subject
// such as "WG:" or "Fwd:", and nothing above it but a greeting, a farewell or a rule. With "Zur
// Info" above it, those words are the letter; under "Re:" the same header is history, and nothing
// is left to hear.
TEST(Letter, ThatOnlyPassesOnAnotherIsThatOne) {
  const std::string header =
      "Von: Dach AG <office@dach.example>\nDatum: 5. Mai\nBetreff: Angebot\nAn: <eva@post.example>\n\n";
  // Has a greeting and a farewell of its own, to show that both are taken off the inner mail as
  // well.
  const std::string mail = "Sehr geehrte Frau Berg,\n\ndas Dach kostet 12.400 Euro.\n\nFreundliche Grüße\nFranz Huber";
  Check({
      {"Das Dach kostet 12.400 Euro.",
       {
           "---------- Forwarded message ---------\n" + header + mail,
           "Von meinem iPhone gesendet\n\n-------- Weitergeleitete Nachricht --------\n" + header + mail,
           "Begin forwarded message:\n\n> From: Dach AG\n> Date: 5 May\n> \n> Das Dach kostet 12.400 Euro.\n>\n> LG",
       }},
      {"Das Dach kostet 12.400 Euro.",
       {header + mail, "Hallo Tom,\n\nGruß\nEva Berg\n\n" + header + mail, "____________\n" + header + mail},
       "WG: Angebot"},
      {"Zur Info.", {"Zur Info\n\n" + header + mail}, "Fwd: Angebot"},
      {"", {header + mail}, "Re: Angebot"},
  });
}

// A line broken to fit a width is joined to the next, while a short line or one that ends a
// thought becomes a sentence of its own. List marks turn into sentences, and an address becomes
// "(Link)", once even where a name and its target stand together. In the last case the soft hyphen
// and the zero-width space vanish, and the byte that is not UTF-8 becomes the replacement
// character.
TEST(Letter, IsHeardInWholeSentences) {
  Check({
      {"Wegen der verspäteten Lieferung der neuen Fenster zahlen wir die Rechnung nicht vor dem 15. Mai. Wir melden "
       "uns.",
       {"Wegen der verspäteten Lieferung der neuen Fenster zahlen wir die Rechnung\nnicht vor dem 15. Mai.\nWir melden "
        "uns"}},
      {"I'm sorry to have to say that your message could not be delivered.",  // some break at 60
       {"I'm sorry to have to say that your message could not be\ndelivered."}},
      {"Wir sehen uns am Freitag um acht im Restaurant am alten Marktplatz. Anna. PS: Tom kommt auch, denn er muss am "
       "Samstag nicht arbeiten, und bringt am Sonntag seine beiden Kinder mit.",  // no line is broken where one is so
                                                                                  // long
       {"Wir sehen uns am Freitag um acht im Restaurant am alten Marktplatz\nAnna\n"
        "PS: Tom kommt auch, denn er muss am Samstag nicht arbeiten, und bringt am Sonntag seine beiden Kinder mit."}},
      {"Jour fixe im großen Besprechungsraum am Mittwoch um zehn Uhr. Ort: Raum 3.",
       {"Jour fixe im großen Besprechungsraum am Mittwoch um zehn Uhr\nOrt: Raum 3"}},
      {"Für Samstag brauchen wir: Brot. Eier. zwei Bänke, einen Grill.",
       {"Für Samstag brauchen wir:\n- Brot\n* Eier\n\n• zwei Bänke,\neinen  Grill,"}},
      {"Schau hier: (Link). Dann auf (Link), da steht mehr.",
       {"Schau hier: https://video.example/watch?v=abc.\nDann auf www.seite.example<http://www.seite.example>, da "
        "steht mehr."}},
      {"👍", {"👍"}},
      {"Bis morgen!",
       {
           "Bis morgen!\nDiese E-Mail enthält vertrauliche Informationen. Wenn Sie nicht der richtige Adressat sind, "
           "löschen Sie sie.",
           "Bis morgen!\n\nThis e-mail may contain confidential information. If you are not the intended recipient, "
           "delete it.",
           "Bis morgen!\n\nBitte denken Sie an die Umwelt, bevor Sie drucken.",
       }},
      {"Früh da\ufffd.", {"Fr\u00adüh da\xff\u200b"}},
  });
}

TEST(Letter, HidesSecretsAndKeepsAddresses) {
  // The signature mixes numbers that must stay, such as those for phone and bank, with a PIN on
  // the same line, so hiding has to go by the word before the number and not by digits alone.
  const Letter letter = Read({.text = "Hallo Eva,\ndie PIN ist 4711.\n\nGruß\nTom\n\nLindenweg 5\nTel. 01 234 56 78\n"
                                      "AT61 1904 3002 3457 3201 PIN 4711\n\nwww.lang.example"});
  // The greeting is still there, because Read keeps it and Speakable is what leaves it out.
  EXPECT_EQ(letter.text, "Hallo Eva,\ndie PIN ist […].");
  EXPECT_EQ(letter.signature,
            "Gruß\nTom\n\nLindenweg 5\nTel. 01 234 56 78\nAT61 1904 3002 3457 3201 PIN […]\n\n(Link)");
  EXPECT_EQ(SubjectOf({.subject = "Ihr Code: 123456"}), "Ihr Code: […]");
}

// Limits count characters, not bytes. A limit of 25 ends right behind "101." in "101.250", which
// must not pass for the end of a sentence, so the whole number goes. In "15. Mai" the full stop
// belongs to the date, so the gist goes on to " …". "Passt." has exactly its 6 characters and
// needs no mark.
TEST(Letter, GistEndsWhereSentencesDo) {
  const struct {
    std::string text;
    size_t characters;
    std::string gist;
  } kCases[] = {
      {"Der Termin ist am Montag. Bitte bestätigen Sie kurz den Raum.", 40, "Der Termin ist am Montag."},
      {"Bitte bestätigen Sie kurz den neuen Raum für das Treffen, danke", 30, "Bitte bestätigen Sie kurz den …"},
      {"Die Reparatur kostet 101.250 Euro.", 25, "Die Reparatur kostet …"},
      {"Wir kommen gern am 15. Mai zu dir.", 23, "Wir kommen gern am 15. …"},
      {"Passt.", 6, "Passt."},
  };
  for (const auto& [text, characters, gist] : kCases) EXPECT_EQ(Gist({.text = text}, characters), gist);
}

TEST(Letter, BecomesAnItem) {
  // Has no thread, so the item must take the id of the message for it, and has spaces around the
  // name, which must go.
  const Message message = {.id = "m1",
                           .account = "home",
                           .from = {.name = " Eva ", .email = "eva@post.example"},
                           .subject = "PIN 4711",
                           .text = "Hallo, der Schlüssel liegt unter der Matte.",
                           .unread = true,
                           .attachments = {{.name = "a.pdf"}, {.name = "b.png"}}};
  const Item item = ItemOf(message);
  EXPECT_EQ(item.thread, "m1");
  EXPECT_EQ(item.from, "Eva");
  EXPECT_EQ(item.subject, "PIN […]");
  EXPECT_EQ(item.gist, "Der Schlüssel liegt unter der Matte.");
  // No text was asked for, which does not count as cut.
  EXPECT_EQ(item.text, "");
  EXPECT_FALSE(item.cut);
  EXPECT_EQ(item.attachments, (std::vector<std::string>{"a.pdf", "b.png"}));

  // The sentence has 36 characters, though 37 bytes, so 36 keeps it whole. With 35 the last word
  // goes and `cut` is set.
  EXPECT_EQ(ItemOf(message, 140, 36).text, "Der Schlüssel liegt unter der Matte.");
  EXPECT_FALSE(ItemOf(message, 140, 36).cut);
  EXPECT_EQ(ItemOf(message, 140, 35).text, "Der Schlüssel liegt unter der …");
  EXPECT_TRUE(ItemOf(message, 140, 35).cut);

  // The text is only a quotation and leaves an empty letter, so the gist comes from the snippet,
  // with its secrets hidden too.
  EXPECT_EQ(ItemOf({.snippet = "PIN 4711 gilt", .text = "> Hallo"}).gist, "PIN […] gilt.");
}

// Case does not matter: "DIE" counts as German, and the single "you" is outvoted. A tie as in "und
// and" gives no language, just as a text without known words does.
TEST(Letter, LanguageIsThatOfMostWords) {
  EXPECT_EQ(LanguageOf("Bitte schick mir DIE Rechnung für you"), "de");
  EXPECT_EQ(LanguageOf("Please send the invoice"), "en");
  EXPECT_EQ(LanguageOf("OK"), "");
  EXPECT_EQ(LanguageOf("und and"), "");
}

}  // namespace
}  // namespace kesp::mail
