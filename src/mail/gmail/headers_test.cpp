/*
 * Holds the header readers to what real and broken mails contain: wrong charsets, encoded words
 * cut in the middle, groups, and lists far beyond a sensible length. Most tests are tables of a
 * header and its expected reading; addresses go through Show first, so that a whole list compares
 * as one string.
 */
#include "mail/gmail/headers.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "base/text.h"

namespace kesp::mail {
namespace {

TEST(MailHeaders, ReadAsTheirWritersMeant) {
  // The blank between two encoded words belongs to the encoding and vanishes. The byte 0x80 reads
  // as "€" even where the header claims iso-8859-1, and an encoded word without an end stays as it
  // was written.
  const std::pair<std::string, std::string> cases[] = {
      {"Grüße aus Köln", "Grüße aus Köln"},
      {"=?utf-8?q?Gr=C3=BC=C3=9Fe?= =?UTF-8?B?IGF1cw==?= Wien", "Grüße aus Wien"},
      {"=?utf-8?Q?Gr=C3?= =?utf-8?Q?=BC=C3=9Fe?=", "Grüße"},  // cut within a character
      {"=?iso-8859-1?Q?100_=80_f=FCr_M=FCller?=", "100 € für Müller"},
      {"=?windows-1252?Q?100_=80?=", "100 €"},
      {"100 \x80 f\xFCr M\xFCller", "100 € für Müller"},
      {"=?utf-8?Q?Hallo=0D=0ABcc:_x?=", "Hallo Bcc: x"},
      {"=?UTF-8?Q?broken", "=?UTF-8?Q?broken"},
  };
  for (const auto& [header, text] : cases) EXPECT_EQ(ReadText(header), text);
}

// "Anna <anna@x>, ben@y"
std::string Show(const std::vector<Address>& addresses) {
  std::vector<std::string> shown;
  for (const Address& address : addresses) {
    shown.push_back(address.name.empty() ? address.email : Format("{} <{}>", address.name, address.email));
  }
  return text::Join(shown, ", ");
}

TEST(MailHeaders, NameEverybody) {
  // A comma or an address within quotes separates nothing. Groups give their members without the
  // group's name, an empty group gives nobody, and a comment behind a bare address serves as its
  // name.
  const std::pair<std::string, std::string> cases[] = {
      {"Anna Berg <Anna.Berg@Post.Example>", "Anna Berg <anna.berg@post.example>"},
      {R"("Berg, Anna" <a@x.de>, =?iso-8859-1?Q?J=FCrgen?= <j@y.de>)", "Berg, Anna <a@x.de>, Jürgen <j@y.de>"},
      {"Chor: a@x.de, Ben <b@x.de>;, c@x.de", "a@x.de, Ben <b@x.de>, c@x.de"},
      {"a@x.de (Anna)", "Anna <a@x.de>"},
      {R"("a@x.de, b" <"c, d@x.de"@y.de>)", R"(a@x.de, b <"c, d@x.de"@y.de>)"},
      {"undisclosed-recipients:;", ""},
      {"", ""},
  };
  for (const auto& [header, shown] : cases) EXPECT_EQ(Show(ReadAddresses(header)), shown);
}

TEST(MailHeaders, EndTheirListsSomewhere) {
  std::string list;
  std::string nested;
  for (int i = 0; i < 100'000; ++i) {
    list += Format("a{}@x.de, ", i);
    // Opens a group and never closes it, so each round nests one level deeper.
    nested += "a:,";
  }
  const std::vector<Address> read = ReadAddresses(list);
  // The cut at 32768 bytes leaves 2823 whole entries: the first 1000 take 10890 bytes, and 1823
  // more of 12 bytes fit into the other 21878.
  EXPECT_GT(read.size(), 2'000u);
  // The numbers count up from 0, so the last one shows that no address was lost or cut in half.
  EXPECT_EQ(read.back().email, Format("a{}@x.de", read.size() - 1));
  EXPECT_TRUE(ReadAddresses(nested).empty());
  // Has no comma to cut at, so the parser gets the full 32 KiB of open comments.
  EXPECT_TRUE(ReadAddresses(std::string(100'000, '(')).empty());
}

TEST(MailHeaders, SayWhen) {
  EXPECT_EQ(ReadDate("Thu, 31 Dec 2026 10:00:00 +0100 (CET)"), *ParseRfc3339("2026-12-31T10:00:00+01:00"));
  EXPECT_FALSE(ReadDate("yesterday").IsSet());
}

}  // namespace
}  // namespace kesp::mail
