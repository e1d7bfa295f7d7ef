#include "messaging/secrets.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <set>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"

namespace kesp::messaging {
namespace {

constexpr std::string_view kMark = "[…]";

using Kinds = std::set<std::string>;

// Each form is a service's own, so that it needs no word in front of it.
const Expression kKeys(
    "-----BEGIN [A-Z ]*PRIVATE KEY-----(?s:.*?)-----END [A-Z ]*PRIVATE KEY-----"
    "|\\bsk-[A-Za-z0-9_-]{16,}"
    "|\\bsk_(?:live|test)_[A-Za-z0-9]{16,}"
    "|\\bgh[pousr]_[A-Za-z0-9]{20,}"
    "|\\bgithub_pat_[A-Za-z0-9_]{20,}"
    "|\\bglpat-[A-Za-z0-9_-]{16,}"
    "|\\bxox[abprs]-[A-Za-z0-9-]{10,}"
    "|\\bAKIA[A-Z0-9]{16}\\b"
    "|\\bAIza[A-Za-z0-9_-]{30,}"
    "|\\bsyt_[A-Za-z0-9_=-]{16,}"
    "|\\beyJ[A-Za-z0-9_-]{5,}\\.[A-Za-z0-9_-]{8,}\\.[A-Za-z0-9_-]{8,}");

// The password stands behind a mark or a verb, which may come a few words later: "Das Passwort für das WLAN ist …".
// A list of them names each before its mark: "Login: Passwort: …". Where one has several words, it stands between
// quotation marks.
const Expression kPassword(
    "(?i)\\b(\\p{L}*(?:passwort|kennwort)|password|passwd|pw|(?:karten|handy|sim)?pin|geheimzahl|cv[vc]|passcode"
    "|zugangscode|zugangsdaten|login|secret|geheimnis|api[- _]?key|token|access[- _]?token)\\b"
    "((?:(?:\\s+(?:fürs?|zu[mr]?|vo[mn]|im|de[rs]|(?:d|m)eine[rs]?|unsere[rs]?|for|to|of|on)\\s[^\\n.,:;=!?]{1,40}?)?"
    "\\s*(?:[:=]|(?:ist|lautet|is)\\b(?:\\s+(?:jetzt|nun|noch|immer noch|wieder|now|still)\\b)?\\s*:?)\\s*|\\s+)"
    "(?:\\p{L}+:\\s+)?)"
    "(\"[^\"\\n]{1,60}\"|[„“][^“”\\n]{1,60}[“”]|\\S+)");

// "Ihr Code", "Türcode", "gate code": the word in front tells what it opens.
const Expression kCode(
    "(?i)\\b(?:(?P<of>\\p{L}*)[- ]?code|(?:m|i|sms|push|chip|photo)?tan|otp|verification|one-time|zahlenkombination)\\b"
    "(?P<between>[^\\d\\n]{0,40}?)(?P<code>\\d[\\d -]{2,9}\\d)\\b");

// "4711 is your code"
const Expression kCodeInFront(
    "(?i)\\b(?P<code>\\d{3}[ -]?\\d{1,5})\\s+(?:ist|als|is|as)\\s[^\\d\\n.,;!?]{0,30}?"
    "(?P<of>\\p{L}*)[- ]?(?:code|tan)\\b");

// Codes that open nothing.
constexpr std::string_view kOpenCodes[] = {
    "aktions", "area",  "artikel", "bar",    "booking",   "buchungs", "country", "discount",
    "error",   "farb",  "fehler",  "länder", "gutschein", "post",     "postal",  "promo",
    "qr",      "quell", "rabatt",  "source", "status",    "strich",   "voucher", "zip",
};

const Expression kAccount("\\b[A-Z]{2}\\d{2}(?: ?[A-Z0-9]{4}){3,7}(?: ?[A-Z0-9]{1,4})?\\b");
const Expression kCard("\\b\\d(?:[ -]?\\d){12,18}\\b");
const Expression kToken("[A-Za-z0-9+/_=-]{24,}");

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLower(char c) { return c >= 'a' && c <= 'z'; }

// The text with what `replace` makes of each match; one that it leaves stays.
std::string ReplaceEach(const Expression& expression, std::string_view text,
                        const std::function<std::optional<std::string>(const Match&)>& replace) {
  std::string replaced;
  size_t kept = 0;
  for (const Match& match : expression.FindAll(text)) {
    const std::optional<std::string> with = replace(match);
    if (!with) continue;
    replaced.append(text, kept, match.start() - kept).append(*with);
    kept = match.start() + match[0].size();
  }
  return replaced.append(text, kept);
}

// The check of ISO 13616.
bool IsAccount(std::string_view text) {
  std::string digits(text);
  std::erase(digits, ' ');
  if (digits.size() < 15 || digits.size() > 34) return false;
  std::ranges::rotate(digits, digits.begin() + 4);
  int rest = 0;
  for (const char c : digits) rest = (IsDigit(c) ? rest * 10 + (c - '0') : rest * 100 + (c - 'A' + 10)) % 97;
  return rest == 1;
}

// The account number at the start of such a text, behind which a further word may look like a part of it; empty for
// none.
std::string_view AccountIn(std::string_view text) {
  while (!text.empty() && !IsAccount(text)) text = text.substr(0, text.contains(' ') ? text.rfind(' ') : 0);
  return text;
}

// Luhn's check.
bool IsCard(std::string_view text) {
  int sum = 0;
  int place = 0;
  for (size_t i = text.size(); i-- > 0;) {
    if (!IsDigit(text[i])) continue;
    const int digit = (text[i] - '0') * (place++ % 2 + 1);
    sum += digit > 9 ? digit - 9 : digit;
  }
  return place >= 13 && sum % 10 == 0;
}

// Whether the characters are as mixed as those of a random key.
bool LooksRandom(std::string_view run) {
  if (!std::ranges::any_of(run, IsUpper) || !std::ranges::any_of(run, IsLower) || !std::ranges::any_of(run, IsDigit)) {
    return false;
  }
  std::array<int, 128> counts = {};
  for (const char c : run) ++counts[static_cast<size_t>(c)];
  double entropy = 0;
  for (const int count : counts) {
    const double share = static_cast<double>(count) / static_cast<double>(run.size());
    if (count > 0) entropy -= share * std::log2(share);
  }
  return entropy >= 3.8;
}

std::string KindOfPassword(std::string_view keyword) {
  const std::string word = text::Lower(keyword);
  if (word.contains("token") || word.contains("key") || word == "secret") return "token";
  return word == "pin" || word == "passcode" || word == "zugangscode" ? "code" : "password";
}

// What is said of passwords themselves.
constexpr std::string_view kStates[] = {"abgelaufen", "falsch",    "ungültig", "erforderlich", "expired",
                                        "wrong",      "incorrect", "invalid",  "required"};

// Whether a word behind "Passwort" is one. Where nothing but a blank stands between them, "Passwort vergessen" is not.
bool IsPassword(std::string_view value, std::string_view separator) {
  const std::u32string characters = text::Characters(value);
  const bool is_number = !value.empty() && std::ranges::all_of(value, IsDigit);
  if (value == kMark || is_number) return is_number;
  if (Contains(kStates, text::Lower(value)) || characters.size() < 3) return false;
  if (value.starts_with('(') || value.starts_with("http")) return false;  // a remark, or where to set a new one
  const bool has_letter = std::ranges::any_of(characters, text::IsLetter);
  const bool is_mixed = has_letter && !std::ranges::all_of(characters, text::IsLetter);
  return is_mixed || !text::Trim(separator).empty();
}

std::optional<std::string> HidePassword(const Match& match, Kinds& kinds) {
  const std::string_view value = match[3].substr(0, match[3].find_last_not_of(".,;!?)") + 1);
  if (!IsPassword(value, match[2])) return std::nullopt;
  kinds.insert(KindOfPassword(match[1]));
  return Format("{}{}{}{}", match[1], match[2], kMark, match[3].substr(value.size()));
}

std::optional<std::string> HideCode(const Match& match, Kinds& kinds) {
  const bool is_last = !text::Lower(match["between"]).contains("code");  // "Buchungscode und Türcode"
  if (is_last && Contains(kOpenCodes, text::Lower(match["of"]))) return std::nullopt;
  kinds.insert("code");
  const std::string_view code = match["code"];
  const size_t start = static_cast<size_t>(code.data() - match[0].data());
  return Format("{}{}{}", match[0].substr(0, start), kMark, match[0].substr(start + code.size()));
}

// `behind` is what follows the number: the month of "12/27" is no part of it.
std::optional<std::string> HideCard(std::string_view number, std::string_view behind, Kinds& kinds) {
  const size_t end = behind.starts_with('/') ? number.find_last_of(" -") : number.npos;
  if (!IsCard(number.substr(0, end))) return std::nullopt;
  kinds.insert("card");
  return std::string(kMark) += end != number.npos ? number.substr(end) : "";
}

// A text in which no account number stands.
std::string Hide(std::string_view text, Kinds& kinds) {
  std::string hidden = ReplaceEach(kKeys, text, [&](const Match&) {
    kinds.insert("key");
    return std::string(kMark);
  });
  hidden = ReplaceEach(kPassword, hidden, [&](const Match& match) { return HidePassword(match, kinds); });
  for (const Expression* const code : {&kCode, &kCodeInFront}) {
    hidden = ReplaceEach(*code, hidden, [&](const Match& match) { return HideCode(match, kinds); });
  }
  hidden = ReplaceEach(kCard, hidden, [&](const Match& match) {
    return HideCard(match[0], std::string_view(hidden).substr(match.start() + match[0].size()), kinds);
  });
  return ReplaceEach(kToken, hidden, [&](const Match& match) -> std::optional<std::string> {
    if (!LooksRandom(match[0])) return std::nullopt;
    kinds.insert("token");
    return std::string(kMark);
  });
}

}  // namespace

Redacted RedactSecrets(std::string_view text, BankAccounts accounts) {
  Kinds kinds;
  std::string redacted;
  size_t done = 0;
  for (const Match& match : kAccount.FindAll(text)) {
    const std::string_view account = AccountIn(match[0]);
    if (account.empty()) continue;
    redacted += Hide(text.substr(done, match.start() - done), kinds);
    if (accounts == BankAccounts::kHidden) kinds.insert("iban");
    redacted += accounts == BankAccounts::kHidden ? kMark : account;
    done = match.start() + account.size();
  }
  redacted += Hide(text.substr(done), kinds);
  return {.text = std::move(redacted), .kinds = {kinds.begin(), kinds.end()}};
}

std::vector<std::string_view> BankAccountsIn(std::string_view text) {
  std::vector<std::string_view> accounts;
  for (const Match& match : kAccount.FindAll(text)) {
    const std::string_view account = AccountIn(match[0]);
    accounts.push_back(account.empty() ? match[0] : account);
  }
  return accounts;
}

}  // namespace kesp::messaging
