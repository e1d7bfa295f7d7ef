#include "mail/facts.h"

#include <algorithm>

#include "base/number.h"
#include "base/number_words.h"
#include "base/text.h"
#include "mail/html.h"
#include "messaging/secrets.h"

namespace kesp::mail {
namespace {

// "+49 (0)30 1234-0" and "030 / 12 34 56", but not the next number behind a wider gap.
const Expression kPhone(R"((?:\+\d{1,3}|\b0)(?:[ ()/-]{0,3}\d){6,})");
const Expression kDay(R"(\b\d{1,2}[/-]\d{1,2}[/-]\d{4}|\b\d{4}-\d{2}-\d{2})");  // may look like a phone number

const std::string kCurrency = R"((?:[€$£]|(?i:eur|euros?|usd|chf|gbp|dollars?|pounds?|franken)\b))";

// A number with its separators and the currency beside it. The zeros of "15:00" say nothing.
const Expression kNumber(R"((?:([€$£]|\b(?i:eur|usd|chf|gbp)\b) ?)?(\d+(?:[.,']\d+)*)(?::00\b)*(?: ?()" + kCurrency +
                         "))?");
const Expression kThousands(R"(^[1-9]\d{0,2}(?:(?:\.\d{3})+(?:,\d+)?|(?:,\d{3})+(?:\.\d+)?|(?:'\d{3})+(?:[.,]\d+)?)$)");
const Expression kDecimal(R"(^\d+,\d\d?$)");
const Expression kDecimalOfAmount(R"(^\d+[.,]\d\d?$)");

const Expression kAmountInGroups(R"(\b[1-9]\d{0,2}(?: \d{3})+(?:,\d\d)? ?)" + kCurrency);  // "1 500 Euro"

// A link as it is spoken; behind the point of a sentence a word of these is rare.
const Expression kDomain(R"((?i)\b[a-z0-9-]+\.(?:com|net|org|info|biz|de|at|ch|eu|uk|io|app|me|ly)\b)");

const Expression kClock(R"((?i)\b(\d{1,2})(?:[:.]\d\d)? ?(?:uhr|a\.?m|(p\.?m))\b|\b(\d{1,2}):\d\d\b)");

const Expression kWord(R"(\p{L}+(?:-\p{L}+)*)");

// The text with the plain form of blanks, hyphens and apostrophes that look alike, and without what cannot be seen:
// models and mail programs put them into numbers.
std::string Plain(std::string_view text) {
  const std::string visible = Visible(text);
  std::string plain;
  for (std::string_view rest = visible; !rest.empty();) {
    const char32_t c = text::Next(rest);
    const bool is_hyphen = (c >= U'\u2010' && c <= U'\u2015') || c == U'\u2212';
    const bool is_blank = c != U'\n' && text::IsSpace(c);
    text::Append(plain, is_blank ? U' ' : is_hyphen ? U'-' : c == U'\u2019' ? U'\'' : c);
  }
  return plain;
}

// With "1500 Euro" for "1 500 Euro".
std::string WithoutGroups(std::string_view text) {
  std::string joined;
  size_t done = 0;
  for (const Match& match : kAmountInGroups.FindAll(text)) {
    std::string amount(match[0]);
    std::erase(amount, ' ');
    joined.append(text, done, match.start() - done).append(amount);
    done = match.start() + match[0].size();
  }
  return joined.append(text, done);
}

std::string DigitsOf(std::string_view text) {
  std::string digits(text);
  std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
  return digits;
}

std::string WithoutZeros(std::string_view digits) {
  return std::string(digits.substr(std::min(digits.find_first_not_of('0'), digits.size() - 1)));
}

// What a number says, however it is written: "1500" for "1.500,00" and "12.5" for "12,5". That of "3.10." may be a day
// or a price, so its pieces count as well.
struct Number {
  std::string value;
  std::vector<std::string> pieces;
};

Number NumberIn(std::string_view run, bool is_amount) {
  const size_t last = run.find_last_of(".,'");
  if (last != run.npos && run.substr(last + 1) == "00") run = run.substr(0, last);

  if (kThousands.In(run)) {
    const size_t first = run.find_first_of(".,'");
    const size_t point = run.find_last_of(".,'");
    if (run[point] == run[first]) return {.value = DigitsOf(run)};
    return {.value = DigitsOf(run.substr(0, point)) + "." + std::string(run.substr(point + 1))};
  }
  Number number = {.value = WithoutZeros(run)};
  std::ranges::replace(number.value, ',', '.');
  const bool is_whole = !run.contains('.') && !run.contains(',') && !run.contains('\'');
  if (is_whole || (is_amount ? kDecimalOfAmount : kDecimal).In(run)) return number;
  for (size_t start = 0; start < run.size();) {
    const size_t end = std::min(run.find_first_of(".,'", start), run.size());
    number.pieces.push_back(WithoutZeros(run.substr(start, end - start)));
    start = end + 1;
  }
  return number;
}

Number NumberIn(const Match& match) { return NumberIn(match[2], match.Has(1) || match.Has(3)); }

// "+49301234567" or "0301234567"
std::string PhoneOf(std::string_view text) {
  const std::string digits = DigitsOf(text);
  const bool is_long = digits.starts_with("00");
  if (!text.starts_with('+') && !is_long) return digits;
  return "+" + (text.contains("(0)") ? DigitsOf(text::Without(text, "(0)")) : digits).substr(is_long ? 2 : 0);
}

// Whether the number with a country in front is the other one.
bool IsSamePhone(std::string_view abroad, std::string_view at_home) {
  if (!abroad.starts_with('+') || !at_home.starts_with('0')) return abroad == at_home;
  const std::string_view own = at_home.substr(1);
  const size_t country = abroad.size() - std::min(abroad.size(), own.size() + 1);
  return abroad.ends_with(own) && country >= 1 && country <= 3;
}

// Two that are joined by a slash come apart.
std::vector<std::string_view> PhonesIn(std::string_view text) {
  constexpr size_t kLongestAreaCode = 6;
  std::vector<std::string_view> phones;
  for (const Match& match : kPhone.FindAll(text)) {
    std::string_view rest = match[0];
    for (size_t slash = rest.find('/'); slash != rest.npos; slash = rest.find('/', slash + 1)) {
      const std::string_view next = text::Trim(rest.substr(slash + 1));
      if (DigitsOf(rest.substr(0, slash)).size() <= kLongestAreaCode || !next.starts_with('0')) continue;
      phones.push_back(rest.substr(0, slash));
      rest = next;
      slash = 0;
    }
    phones.push_back(rest);
  }
  return phones;
}

// The hours as those say who count to twelve, or those who do not: "18:40" and "6:40 pm" are one.
std::vector<std::string> OtherHours(std::string_view text) {
  std::vector<std::string> hours;
  for (const Match& match : kClock.FindAll(text)) {
    const int hour = ParseNumber<int>(match.Has(1) ? match[1] : match[3]).value_or(0);
    if (hour > 12 && hour < 24) hours.push_back(std::to_string(hour - 12));
    if (hour < 12 && match.Has(2)) hours.push_back(std::to_string(hour + 12));
  }
  return hours;
}

std::string AccountOf(std::string_view text) {
  std::string account(text);
  std::erase(account, ' ');
  return account;
}

}  // namespace

const Expression kMailAddress(R"((?i)[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,})");
const Expression kLink(R"((?i)\bhttps?://\S+|\bwww\.\S+)");

void Facts::Add(std::string_view text) {
  Allow(text);
  const std::string plain = Plain(text);
  for (const std::string_view phone : PhonesIn(plain)) phones_.push_back(PhoneOf(phone));
  for (const std::string_view account : messaging::BankAccountsIn(plain)) accounts_.insert(AccountOf(account));
}

void Facts::Allow(std::string_view text) {
  const std::string plain = Plain(text);
  const std::string joined = WithoutGroups(plain);
  for (const std::string& reading : {plain, joined, SpelledNumbers(plain)}) {
    for (const Match& match : kNumber.FindAll(reading)) {
      Number number = NumberIn(match);
      numbers_.insert(std::move(number.value));
      for (std::string& piece : number.pieces) numbers_.insert(std::move(piece));
    }
  }
  for (std::string& hour : OtherHours(plain)) numbers_.insert(std::move(hour));
}

std::string Facts::Unsupported(std::string_view answer) const {
  std::string rest = Plain(answer);
  const auto take = [&rest](std::string_view piece) {
    std::fill_n(rest.begin() + (piece.data() - rest.data()), piece.size(), ' ');
  };
  for (const std::string_view account : messaging::BankAccountsIn(rest)) {
    if (!accounts_.contains(AccountOf(account))) return std::string(account);
    take(account);
  }
  for (const std::string_view phone : PhonesIn(rest)) {
    if (kDay.In(phone)) continue;
    if (!HasPhone(phone)) return std::string(phone);
    take(phone);
  }
  const std::string joined = WithoutGroups(rest);
  for (const Match& match : kNumber.FindAll(joined)) {
    const Number number = NumberIn(match);
    const auto stands = [this](const std::string& value) { return numbers_.contains(value); };
    const bool in_pieces = !number.pieces.empty() && std::ranges::all_of(number.pieces, stands);
    if (!stands(number.value) && !in_pieces) return std::string(match[0]);
  }
  return "";
}

bool Facts::HasPhone(std::string_view phone) const {
  const std::string number = PhoneOf(phone);
  return std::ranges::any_of(phones_, [&number](const std::string& known) {
    return IsSamePhone(number, known) || IsSamePhone(known, number);
  });
}

std::string SpelledNumbers(std::string_view text) {
  std::string numbers;
  const std::string lower = text::Lower(text);
  for (const Match& word : kWord.FindAll(lower)) {
    if (const std::optional<int> number = NumberOf(word[0])) numbers += Format("{}, ", *number);
  }
  return numbers;
}

bool LeadsAway(std::string_view text) {
  const std::string plain = Plain(text);
  const std::vector<std::string_view> phones = PhonesIn(plain);
  return kMailAddress.In(plain) || kLink.In(plain) || kDomain.In(plain) || !messaging::BankAccountsIn(plain).empty() ||
         !std::ranges::all_of(phones, [](std::string_view phone) { return kDay.In(phone); });
}

}  // namespace kesp::mail
