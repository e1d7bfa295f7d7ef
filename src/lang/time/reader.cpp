#include "lang/time/reader.h"

namespace kesp::lang::time {
namespace {

// The stems of the words that tell which week, weekday or year is meant.
constexpr struct {
  std::string_view stem;
  Modifier modifier;
} kModifiers[] = {
    {"diese", Modifier::kThis},
    {"kommende", Modifier::kComing},
    {"nächste", Modifier::kNext},
    {"übernächste", Modifier::kAfterNext},
};

// Whether it is one of "diese|dieser".
bool IsAnyOf(std::string_view word, std::string_view words) {
  while (true) {
    const size_t end = words.find('|');
    if (word == words.substr(0, end)) return true;
    if (end == std::string_view::npos) return false;
    words.remove_prefix(end + 1);
  }
}

}  // namespace

Match Reader::Compare(const Form& form, size_t k) const {
  Match match;
  for (const Form::Part& part : form) {
    if (Fits(part, k + match.length, match)) {
      ++match.length;
    } else if (!part.optional) {
      return {};
    }
  }
  return match;
}

bool Reader::Fits(const Form::Part& part, size_t k, Match& match) const {
  const Token& token = At(k);
  const auto note = [&token](int& place, Word kind, int least, int most) {
    if (token.word != kind || token.value < least || token.value > most) return false;
    place = token.value;
    return true;
  };
  const auto note_weekday = [&token, &match](Word kind) {
    if (token.word != kind) return false;
    match.weekday = static_cast<Weekday>(token.value);
    return true;
  };
  switch (part.letter) {
    case 'N': return note(match.number, Word::kNumber, 0, INT32_MAX);
    case 'M': return !token.article && note(match.number, Word::kNumber, 1, 29);
    case 'H': return (!token.article || Is(k + 1, "uhr")) && note(match.hour, Word::kNumber, 1, 12);
    case 'O': return note(match.number, Word::kOrdinal, 1, INT32_MAX);
    case 'P': return note(match.second, Word::kOrdinal, 1, INT32_MAX);
    case 'W': return note_weekday(Word::kWeekday);
    case 'A': return note_weekday(Word::kWeekdayAdverb);
    case 'D':
      if (token.word != Word::kDaypart && token.text != "morgen") return false;
      match.daypart = token.word == Word::kDaypart ? static_cast<Daypart>(token.value) : Daypart::kMorgens;
      return true;
    default: return IsAnyOf(token.text, part.words);
  }
}

Modifier Reader::ModifierAt(size_t k) const {
  const std::string_view text = At(k).text;
  for (const auto& [stem, modifier] : kModifiers) {
    if (!text.starts_with(stem)) continue;
    const std::string_view ending = text.substr(stem.size());
    if (ending.empty() || ending == "n" || ending == "r" || ending == "s") return modifier;
  }
  return Modifier::kNone;
}

}  // namespace kesp::lang::time
