/*
 * Turns a mail into the bytes that mail servers accept, and builds the subjects, references and
 * quotations of replies and forwards. Write composes the header line by line and appends the text
 * as base64. Names, subjects and addresses pass through CleanLine, and foreign message ids through
 * a pattern, before Header folds them, since a line break left in a value would begin a header of
 * its own. TextOf joins body, signature and quotation, and Body encodes exactly that text.
 */
#include "mail/outgoing.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "base/expression.h"
#include "base/hash.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

// Also the length of the base64 lines. As a multiple of 4 it keeps each group of four base64
// characters on one line.
constexpr size_t kLongestLine = 76;  // where there is a blank before
// Leaves room for the header's name before it: "Subject: " and a full word make 69 characters, so
// both fit on one line.
constexpr size_t kLongestWord = 60;  // of the encoded ones
constexpr char kNoDomain[] = "kesp.invalid";

constexpr const char* kDays[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};
constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

// The class runs from ! to ~ without < and >, so an id can hold no blank, control character or
// byte beyond ASCII.
const Expression kMessageId(R"(<[!-;=?-~]+>)");

// cctz counts weekdays from Monday as 0, which is why kDays begins there; months count from 1,
// hence the - 1 below.
const char* DayOf(const CivilSecond& reading) { return kDays[static_cast<int>(cctz::get_weekday(CivilDay(reading)))]; }
const char* MonthOf(const CivilSecond& reading) { return kMonths[reading.month() - 1]; }

bool IsPlain(std::string_view text) {
  // Text containing "=?" gets encoded even if it is all ASCII, as readers could take it for an
  // encoded word. Bytes beyond ASCII fail one of the two bounds, whether char is signed or not.
  return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~'; }) && !text.contains("=?");
}

// Whether the character may stand as it is in an encoded word, also in one of a name.
bool IsBare(char c) {
  // Setting bit 0x20 turns A to Z into a to z, so one range covers both cases. The characters =, ?
  // and _ have a meaning within encoded words and are therefore missing here.
  return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || std::string_view("!*+-/").contains(c);
}

// One line without control characters: what follows a line break would be a header of its own.
std::string CleanLine(std::string_view text) {
  std::string line(text);
  // The test for c >= 0 spares the bytes of UTF-8 characters, which are negative where char is
  // signed.
  std::ranges::replace_if(line, [](char c) { return (c >= 0 && c < ' ') || c == '\x7f'; }, ' ');
  return text::OneLine(line);
}

// "=?utf-8?q?B=C3=BCro_Nord?=", in several words where one gets too long.
std::string Encode(std::string_view text) {
  constexpr std::string_view kStart = "=?utf-8?q?";
  constexpr std::string_view kEnd = "?=";
  std::string words(kStart);
  size_t length = kStart.size();
  while (!text.empty()) {
    std::string character;
    // Next takes one whole character off the text, which also ends the loop. Its bytes stay
    // together below, so no word ends in the middle of a character: "ü" becomes "=C3=BC" at once.
    text::Append(character, text::Next(text));
    if (character == " ") {
      character = "_";
    } else if (!IsBare(character.front())) {
      std::string digits;
      for (const unsigned char byte : character) digits += Format("={:02X}", byte);
      character = std::move(digits);
    }
    // The closing "?=" is counted in. A new word begins with 10 characters and the longest
    // character takes 12, so it fits after a break.
    if (length + character.size() + kEnd.size() > kLongestWord) {
      // Readers drop the blank between two encoded words; a blank of the text itself survives as
      // "_".
      words.append(kEnd).append(" ").append(kStart);
      length = kStart.size();
    }
    words += character;
    length += character.size();
  }
  return words.append(kEnd);
}

std::string HeaderText(std::string_view text) {
  // Cleaning comes first, so that a mere line break in an otherwise plain text does not cause it
  // to be encoded.
  const std::string line = CleanLine(text);
  return IsPlain(line) ? line : Encode(line);
}

std::string HeaderAddress(const Address& address) {
  const std::string name = CleanLine(address.name);
  const std::string email = CleanLine(address.email);
  if (name.empty()) return email;
  // These characters have a meaning in address lists: a bare comma in "Berg, Anna" would split it
  // into two addresses. Such a name is encoded rather than quoted, here as
  // "=?utf-8?q?Berg=2C_Anna?=".
  const bool is_plain = IsPlain(name) && name.find_first_of(R"("(),:;<>@[\])") == std::string::npos;
  return Format("{} <{}>", is_plain ? name : Encode(name), email);
}

std::string HeaderAddresses(const std::vector<Address>& addresses) {
  std::vector<std::string> written;
  std::ranges::transform(addresses, std::back_inserter(written), HeaderAddress);
  return text::Join(written, ", ");
}

// What a stranger's header says beside message ids stays out of ours.
std::string HeaderIds(std::string_view ids) {
  std::vector<std::string> written;
  for (const Match& id : kMessageId.FindAll(ids)) written.emplace_back(id[0]);
  return text::Join(written, " ");
}

// Nothing for a header that says nothing. Long ones go on in the next line, which begins with a blank.
std::string Header(std::string_view name, std::string_view value) {
  if (value.empty()) return "";
  std::string header = Format("{}:", name);
  size_t length = header.size();
  for (const std::string_view word : text::Words(value)) {
    // The second condition keeps the first word beside the header's name even if it is too long,
    // so no line holds the name alone. A word longer than the limit is not cut.
    const bool goes_on = length + 1 + word.size() > kLongestLine && length > name.size() + 1;
    header.append(goes_on ? "\r\n " : " ").append(word);
    length = (goes_on ? 0 : length) + 1 + word.size();
  }
  return header + "\r\n";
}

std::string DateHeader(const Time& time) {
  const CivilSecond reading = time.Reading();
  // The sign is taken from the whole minutes and the parts from their absolute value: -12600
  // seconds are -210 minutes and give "-0330". An offset of minus half an hour thus keeps its
  // sign.
  const auto minutes = static_cast<int>(time.Offset().count() / 60);
  return Format("{}, {:02} {} {:04} {:02}:{:02}:{:02} {}{:02}{:02}", DayOf(reading), reading.day(), MonthOf(reading),
                reading.year(), reading.hour(), reading.minute(), reading.second(), minutes < 0 ? '-' : '+',
                std::abs(minutes) / 60, std::abs(minutes) % 60);
}

std::string NewMessageId(const Address& from, const Time& now) {
  const std::string email = CleanLine(from.email);
  const size_t at = email.rfind('@');
  const std::string domain = at == std::string::npos ? kNoDomain : email.substr(at + 1);
  // The count is in nanoseconds, and 8 random bytes as 16 hex digits tell apart mails written at
  // the same moment. Each call gives a new id, also for the same mail.
  return Format("<{}.{}@{}>", (now - Time(0)).count(), Hex(RandomBytes(8)), domain);
}

std::string WithoutReturns(std::string_view text) {
  std::string lines(text);
  std::erase(lines, '\r');
  return lines;
}

std::string Body(const Outgoing& mail) {
  std::string lines;
  // Returns are removed first and one is put before each line feed, so "\n" and "\r\n" both end up
  // as one "\r\n".
  for (const char c : WithoutReturns(TextOf(mail))) {
    if (c == '\n') lines += '\r';
    lines += c;
  }
  const std::string encoded = Base64(lines);
  std::string body;
  // The test for start == 0 lets an empty text still yield one line break. An encoded text of 100
  // characters gives lines of 76 and 24.
  for (size_t start = 0; start == 0 || start < encoded.size(); start += kLongestLine) {
    body.append(encoded, start, kLongestLine).append("\r\n");
  }
  return body;
}

bool BeginsWithOneOf(std::string_view subject, std::initializer_list<std::string_view> prefixes) {
  // Only the subject is lowered, so the prefixes have to be passed in lower case.
  const std::string lower = text::Lower(subject);
  return std::ranges::any_of(prefixes, [&lower](std::string_view prefix) { return lower.starts_with(prefix); });
}

std::string Shown(const Address& address) {
  return address.name.empty() ? address.email : Format("{} <{}>", address.name, address.email);
}

std::string Shown(const std::vector<Address>& addresses) {
  std::vector<std::string> shown;
  for (const Address& address : addresses) shown.push_back(Shown(address));
  return text::Join(shown, ", ");
}

// "05.03.2024 09:07"
std::string Shown(const CivilSecond& date, std::string_view between = " ") {
  return Format("{:02}.{:02}.{:04}{}{:02}:{:02}", date.day(), date.month(), date.year(), between, date.hour(),
                date.minute());
}

}  // namespace

JSON_FIELDS(Outgoing,
            Field("account", &Outgoing::account),
            Field("from", &Outgoing::from),
            Field("to", &Outgoing::to),
            Field("cc", &Outgoing::cc, kOmitEmpty),
            Field("subject", &Outgoing::subject),
            Field("body", &Outgoing::body),
            Field("signature", &Outgoing::signature, kOmitEmpty),
            Field("quote", &Outgoing::quote, kOmitEmpty),
            Field("in_reply_to", &Outgoing::in_reply_to, kOmitEmpty),
            Field("references", &Outgoing::references, kOmitEmpty),
            Field("thread_id", &Outgoing::thread, kOmitEmpty),
            Field("kind", &Outgoing::kind))

std::string TextOf(const Outgoing& mail) {
  std::string text(text::Trim(mail.body));
  const std::string_view signature = text::Trim(mail.signature);
  const std::string_view quote = text::Trim(mail.quote);
  // The line of two dashes and a blank is the usual mark by which mail programs recognise a
  // signature; the blank belongs to it. A signature of only blanks brings no such line.
  if (!signature.empty()) text.append("\n\n-- \n").append(signature);
  if (!quote.empty()) text.append("\n\n").append(quote);
  return text;
}

std::string Write(const Outgoing& mail, const Time& now) {
  // Header returns nothing for an empty value, so a mail without Cc or references lacks those
  // lines. The lone "\r\n" before the body ends the header, so further headers must go above it.
  return Header("From", HeaderAddress(mail.from)) + Header("To", HeaderAddresses(mail.to)) +
         Header("Cc", HeaderAddresses(mail.cc)) + Header("Subject", HeaderText(mail.subject)) +
         Header("Date", DateHeader(now)) + Header("Message-ID", NewMessageId(mail.from, now)) +
         Header("In-Reply-To", HeaderIds(mail.in_reply_to)) + Header("References", HeaderIds(mail.references)) +
         "MIME-Version: 1.0\r\n"
         "Content-Type: text/plain; charset=utf-8\r\n"
         "Content-Transfer-Encoding: base64\r\n"
         "\r\n" +
         Body(mail);
}

std::string ReplySubject(std::string_view subject) {
  subject = text::Trim(subject);
  // Existing prefixes are recognised in any letter case, also the German one, so a long exchange
  // does not pile them up. An empty subject gives "Re: ".
  return BeginsWithOneOf(subject, {"re:", "aw:"}) ? std::string(subject) : Format("Re: {}", subject);
}

std::string ForwardSubject(std::string_view subject, std::string_view language) {
  subject = text::Trim(subject);
  if (BeginsWithOneOf(subject, {"fwd:", "wg:", "fw:"})) return std::string(subject);
  return Format("{}: {}", language.starts_with("de") ? "WG" : "Fwd", subject);
}

std::string ReferencesOf(const Message& message) {
  // The mail's own id goes last, after those it refers to. The outer Trim removes the blank that
  // is left when either part is empty.
  return std::string(text::Trim(Format("{} {}", text::Trim(message.references), message.message_id)));
}

std::string Quoted(std::string_view kind, std::string_view language, const Zone& zone, const Message& message) {
  const bool is_german = language.starts_with("de");
  // The moment is shown in the given zone: 08:07 UTC in March reads as 09:07 in Berlin.
  const CivilSecond date = message.date.In(zone).Reading();
  const std::string from = Shown(message.from);
  // Without this, lines split at "\n" below would keep a return at their end.
  const std::string text(text::Trim(WithoutReturns(message.text)));
  // Any other kind is quoted as a reply. A forwarded text follows its heading unchanged, without
  // "> " before its lines.
  if (kind == "forward") {
    const std::string to = Shown(message.to);
    if (is_german) {
      return Format("---------- Weitergeleitete Nachricht ----------\nVon: {}\nDatum: {}\nBetreff: {}\nAn: {}\n\n{}",
                    from, Shown(date), message.subject, to, text);
    }
    return Format("---------- Forwarded message ----------\nFrom: {}\nDate: {}\nSubject: {}\nTo: {}\n\n{}", from,
                  Shown(date), message.subject, to, text);
  }

  std::string quote = is_german ? Format("Am {} schrieb {}:", Shown(date, " um "), from)
                                : Format("On {}, {} {}, {:04} at {:02}:{:02}, {} wrote:", DayOf(date), MonthOf(date),
                                         date.day(), date.year(), date.hour(), date.minute(), from);
  for (const std::string_view line : text::Split(text, "\n")) quote.append("\n> ").append(line);
  return quote;
}

}  // namespace kesp::mail
