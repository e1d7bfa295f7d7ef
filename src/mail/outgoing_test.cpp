/*
 * Checks mails by having another implementation read them. ReadByOthers writes a mail, sends it
 * through Gmail to a test service, takes the bytes that arrived there and prints what Python's
 * email package understands of them. The expected texts are therefore decoded headers and content,
 * not the encoded form. Subjects, references and quotations are plain strings and are compared
 * directly.
 */
#include "mail/outgoing.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "base/process.h"
#include "base/text.h"
#include "mail/gmail/gmail.h"
#include "mail/gmail_for_tests.h"

namespace kesp::mail {
namespace {

// What another program reads in a mail, once it was sent: "From: …", a blank line, and the text.
std::string ReadByOthers(const Outgoing& mail) {
  // Parser defects, lines over 78 characters and line feeds without a return are printed too, so
  // any of them spoils the comparison. Addresses come out one by one as "name: address", which
  // shows whether a comma has split a name. The random half of the message id is replaced by a
  // fixed word to make the output repeatable.
  static constexpr char kReader[] = R"(
import email, email.policy, re, sys
raw = sys.stdin.buffer.read()
mail = email.message_from_bytes(raw, policy=email.policy.default)
longest = max(len(line) for line in raw.split(b"\r\n"))
if mail.defects or longest > 78 or raw.count(b"\n") != raw.count(b"\r\n"):
    print(mail.defects, longest)
for name, value in mail.items():
    if value.defects:
        print(value.defects)
    if name in ("From", "To", "Cc"):
        value = " | ".join(f"{one.display_name}: {one.addr_spec}" for one in value.addresses)
    if name not in ("MIME-Version", "Content-Type", "Content-Transfer-Encoding"):
        print(f"{name}: {re.sub('[0-9a-f]{16}@', 'random@', value)}")
print()
print(mail.get_content().replace("\r\n", "\n"), end="")
)";
  TestGmail service;
  Gmail gmail({.accounts = {{"a", service.account()}}});
  // The half second shows in the message id, which ends in 500000000 before the dot, but not in
  // the Date header.
  const Time now = *ParseRfc3339("2026-03-05T09:07:33.5+01:00");
  EXPECT_TRUE(gmail.Send({}, "a", Write(mail, now), ""));
  const process::Limits limits = {.time = std::chrono::minutes(1), .memory = 1 << 30, .output = 1 << 20};
  const Result<std::string> read = process::Run({}, {"/usr/bin/python3", "-c", kReader}, service.Taken().at(0), limits);
  // A reader that cannot run returns its error as text, which then appears in the failed
  // comparison.
  return read ? *read : read.error().text();
}

TEST(Outgoing, IsReadByOthersAsItWasMeant) {
  // The recipients cover a comma in a name, quotes in a name, and a quoted local part with both a
  // comma and an @. The subject is long enough for several encoded words and includes a character
  // of four bytes.
  const Outgoing mail = {
      .from = {.name = "Jürgen Sommer", .email = "juergen@sommer.example"},
      .to = {{.name = "Berg, Anna", .email = "anna@berg.example"},
             {.name = "Tom \"T\" Wright", .email = "tom@wright.example"},
             {.email = R"("eve@x.de, ben"@berg.example)"}},
      .cc = {{.name = "Chor", .email = "chor@berg.example"}},
      .subject = "Re: Grüße aus Köln, über die wir uns alle sehr gefreut haben 🎉 und noch viel mehr als das",
      .body = " Hallo Anna,\n\nbis morgen um 8 – ich freue mich!\n",
      .signature = "Jürgen",
      .quote = "> Wann?",
      .in_reply_to = "<a@berg.example>",
      .references = "<a@berg.example>",
  };
  // The blank before "Hallo" and the line break after the last sentence are gone, as TextOf trims
  // each part.
  EXPECT_EQ(ReadByOthers(mail), R"(From: Jürgen Sommer: juergen@sommer.example
To: Berg, Anna: anna@berg.example | Tom "T" Wright: tom@wright.example | : "eve@x.de, ben"@berg.example
Cc: Chor: chor@berg.example
Subject: Re: Grüße aus Köln, über die wir uns alle sehr gefreut haben 🎉 und noch viel mehr als das
Date: Thu, 05 Mar 2026 09:07:33 +0100
Message-ID: <1772698053500000000.random@sommer.example>
In-Reply-To: <a@berg.example>
References: <a@berg.example>

Hallo Anna,

bis morgen um 8 – ich freue mich!

-- 
Jürgen

> Wann?)");
}

// A stranger's mail is answered: nothing of its header may add a recipient, and a long talk makes no endless line.
TEST(Outgoing, KeepsStrangersOutOfItsHeader) {
  // Forty ids make well over a thousand characters, so the header has to be folded to pass the
  // reader's limit of 78.
  std::string references;
  for (int i = 0; i < 40; ++i) references += Format("<{}.of.a.long.talk@berg.example> ", i);
  // Each field tries to begin a Bcc line by another way: a return with line feed, a line feed
  // alone, or a vertical tab. The last id contains a control character, so the pattern for ids
  // rejects it as a whole.
  const Outgoing mail = {
      .from = {.name = "Alex\r\nBcc: eve@x.de", .email = "alex@post.example"},
      .to = {{.name = "Eve\nBcc: eve@x.de", .email = "eve@x.de"}},
      .subject = "Hi\r\nBcc: eve@x.de",
      .in_reply_to = "<a@x.de>\r\nBcc: eve@x.de",
      .references = references + "\vBcc: eve@x.de <\x01@x.de>",
  };
  // In names and subject the words stay, but as part of the value. In the two id headers they
  // vanish, since only ids are copied there.
  EXPECT_EQ(ReadByOthers(mail), Format(R"(From: Alex Bcc: eve@x.de: alex@post.example
To: Eve Bcc: eve@x.de: eve@x.de
Subject: Hi Bcc: eve@x.de
Date: Thu, 05 Mar 2026 09:07:33 +0100
Message-ID: <1772698053500000000.random@post.example>
In-Reply-To: <a@x.de>
References: {}

)",
                                       text::Trim(references)));
  // A sender without an @ has no domain to lend to the message id, so the reserved one stands in.
  EXPECT_TRUE(Write({.from = {.email = "alex"}}, {}).contains("@kesp.invalid>\r\n"));
}

TEST(Outgoing, IsCalledAsItsRecipientsKnowIt) {
  // Blanks around a subject are trimmed, a prefix already there keeps its letter case, and an
  // empty subject leaves "Re: " with its blank.
  const std::pair<std::string, std::string> replies[] = {
      {" Angebot ", "Re: Angebot"}, {"AW: Angebot", "AW: Angebot"}, {"re: x", "re: x"}, {"", "Re: "}};
  for (const auto& [subject, reply] : replies) EXPECT_EQ(ReplySubject(subject), reply);
  // Only the beginning of the language counts, so "de-AT" is treated as German.
  EXPECT_EQ(ForwardSubject("Angebot", "de-AT"), "WG: Angebot");
  EXPECT_EQ(ForwardSubject("Angebot", "en"), "Fwd: Angebot");
  // A foreign prefix is kept as it is and not replaced by the German one.
  EXPECT_EQ(ForwardSubject("Fw: Angebot", "de"), "Fw: Angebot");
}

TEST(Outgoing, QuotesWhatItAnswers) {
  // The date is in UTC and the text has returns and an empty line, so the quotations below also
  // show the change of zone and the cleaned line ends.
  const Message mail = {.message_id = "<b@x>",
                        .references = " <a@x> ",
                        .from = {.name = "Anna Berg", .email = "anna@berg.example"},
                        .to = {{.email = "alex@post.example"}, {.name = "Ben", .email = "ben@berg.example"}},
                        .subject = "Termin",
                        .date = *ParseRfc3339("2024-03-05T08:07:33Z"),
                        .text = "Passt Dienstag?\r\n\r\nAnna\r\n"};
  const Zone berlin = Zone::Load("Europe/Berlin").value();
  EXPECT_EQ(ReferencesOf(mail), "<a@x> <b@x>");
  // The empty line is quoted as well and becomes "> " with its blank.
  EXPECT_EQ(Quoted("reply", "de", berlin, mail),
            "Am 05.03.2024 um 09:07 schrieb Anna Berg <anna@berg.example>:\n> Passt Dienstag?\n> \n> Anna");
  // The English form writes the day without a leading zero, "Mar 5", where the German one has
  // "05.03.".
  EXPECT_EQ(Quoted("reply", "en", berlin, mail),
            "On Tue, Mar 5, 2024 at 09:07, Anna Berg <anna@berg.example> wrote:\n> Passt Dienstag?\n> \n> Anna");
  // A recipient without a name is shown by the bare address, one with a name by both.
  EXPECT_EQ(Quoted("forward", "de", berlin, mail),
            "---------- Weitergeleitete Nachricht ----------\nVon: Anna Berg <anna@berg.example>\n"
            "Datum: 05.03.2024 09:07\nBetreff: Termin\nAn: alex@post.example, Ben <ben@berg.example>\n\n"
            "Passt Dienstag?\n\nAnna");
}

}  // namespace
}  // namespace kesp::mail
