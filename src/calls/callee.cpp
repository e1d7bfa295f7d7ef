/*
 * Turns the words of a request into something to search and dial: a name, a label and a number in
 * plain digits. PickNumber joins them, cleaning and filtering a contact's numbers and choosing one
 * only when the choice is clear; otherwise the answer carries what the user has to be asked.
 * Nothing here keeps state between calls.
 */
#include "calls/callee.h"

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"

namespace kesp::calls {
namespace {

constexpr std::string_view kMarks = " ,.";

// Compared with single words in lower case, so entries need that form too.
constexpr std::string_view kArticles[] = {"die", "der", "den", "dem", "das", "the", "bei", "beim", "at"};
constexpr std::string_view kCompanyWords[] = {"firma", "company", "unternehmen", "firm"};
constexpr std::string_view kTitles[] = {"herr", "herrn", "frau", "mr", "mr.", "mrs", "mrs.", "ms", "ms."};

// Umlauts are listed in both spellings, as nothing converts "ü" to "ue" before the comparison.
constexpr struct {
  std::string_view label;
  std::initializer_list<std::string_view> words;
} kLabels[] = {
    {"mobile", {"mobile", "cell", "cellphone", "handy", "handynummer", "mobil", "mobilnummer", "mobiltelefon"}},
    {"work", {"work", "office", "büro", "buero", "arbeit", "geschäftlich", "geschaeftlich", "dienstlich"}},
    {"home", {"home", "landline", "hause", "zuhause", "daheim", "privat", "festnetz"}},
    {"other", {"other"}},
};

std::string_view Without(std::string_view text, std::string_view ending) {
  return text.ends_with(ending) ? text.substr(0, text.size() - ending.size()) : text;
}

// Those that can be dialled and have this label, or any where it is empty; none stands there twice.
std::vector<Number> Dialable(const std::vector<Number>& numbers, std::string_view label) {
  std::vector<Number> dialable;
  for (const Number& number : numbers) {
    const std::string digits = CleanNumber(number.number);
    const std::string known = ParseLabel(number.label);
    if (digits.empty() || (!label.empty() && known != label)) continue;
    const auto same = std::ranges::find(dialable, digits, &Number::number);
    // "0171 3" and "0171/3" are both 01713 and stand there once, with the first one's label,
    // preferred if either was.
    if (same != dialable.end()) {
      same->preferred |= number.preferred;
    } else {
      // A label that ParseLabel does not know, such as "iPhone", stays as the contact has it.
      dialable.push_back({known.empty() ? number.label : known, digits, number.preferred});
    }
  }
  return dialable;
}

}  // namespace

Query ParseName(std::string_view said) {
  Query query;
  const std::vector<std::string_view> words = text::Words(said);
  // Also notes whether a company was named, so it has to see the words in order, up to the first
  // that belongs to the name.
  const auto belongs = [&](size_t place) {
    const std::string word = text::Lower(words[place]);
    const bool is_company = Contains(kCompanyWords, word);
    query.company |= is_company;
    const bool is_title = place + 1 < words.size() && Contains(kTitles, word);  // "Frau" alone is somebody
    return !is_company && !is_title && !Contains(kArticles, word);
  };
  size_t first = 0;
  while (first < words.size() && !belongs(first)) ++first;
  if (first == words.size()) return query;

  // The words are views into `said`, so the distance is an offset: 14 for "Nordlicht" in "bei der
  // Firma Nordlicht".
  const std::string_view rest = said.substr(static_cast<size_t>(words[first].data() - said.data()));
  const std::string name = text::OneLine(rest);
  // Marks go first, or the comma in "Anna's," would hide the ending.
  query.name = Without(Without(text::Trim(name, kMarks), "'s"), "’s");
  return query;
}

std::string ParseLabel(std::string_view said) {
  const std::string lower = text::Lower(said);
  // The first word that fits decides, not the order of kLabels.
  for (const std::string_view word : text::Words(lower)) {
    for (const auto& [label, words] : kLabels) {
      if (Contains(words, text::Trim(word, kMarks))) return std::string(label);
    }
  }
  return "";
}

std::string CleanNumber(std::string_view number) {
  static const Expression kGaps(R"([\s\p{Z}\p{Cf}\p{Pd}\x{2212}/.])");
  static const Expression kTrunkZero(R"(^(?:\+|00)\d{1,3}(\(0\)))");
  static const Expression kBrackets("[()]");
  static const Expression kDialable(R"(^\+?[0-9]{3,20}$)");
  std::string digits = kGaps.Replace(number, "");
  // Works only between the two replacements: gaps would hide the "(0)" in "+49 (0) 30", and
  // without brackets it could not be told from a real zero. "+49(0)30" becomes "+4930", while
  // "(030)" keeps its zero.
  if (const std::optional<Match> match = kTrunkZero.Find(digits)) {
    digits.erase(static_cast<size_t>((*match)[1].data() - digits.data()), (*match)[1].size());
  }
  digits = kBrackets.Replace(digits, "");
  // What passes comes out unchanged when cleaned again; Calls::Dial relies on that.
  return kDialable.In(digits) ? digits : "";
}

std::string Masked(std::string_view number) {
  constexpr size_t kShown = 3;
  // Of three characters or fewer nothing is shown, as that would be the whole number.
  return Format("…{}", number.size() > kShown ? number.substr(number.size() - kShown) : "");
}

Callee PickNumber(Contact contact, std::string_view label) {
  std::vector<Number> fitting = Dialable(contact.numbers, label);
  if (fitting.empty()) {
    std::vector<Number> others = Dialable(contact.numbers, "");
    if (others.empty()) return NoNumber{std::move(contact)};
    // The label fits none of the numbers, so all that can be dialled are offered.
    return WhichNumber{std::move(contact), std::move(others), true};
  }
  // One preferred number settles it; with none, or with two, the user has to choose.
  if (std::ranges::count(fitting, true, &Number::preferred) == 1) {
    fitting = {*std::ranges::find(fitting, true, &Number::preferred)};
  }
  if (fitting.size() == 1) return Found{std::move(contact), fitting.front()};
  return WhichNumber{std::move(contact), std::move(fitting)};
}

}  // namespace kesp::calls
