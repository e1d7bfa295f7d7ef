#include "facts/cities.h"

#include <algorithm>
#include <array>
#include <string>

#include "base/contains.h"
#include "base/expression.h"
#include "base/language.h"
#include "base/text.h"

namespace kesp::facts {
namespace {

struct Row {
  City city;
  std::array<std::string_view, 3> names;  // in lower case, with blanks for punctuation
};

constexpr Row kRows[] = {
    {{"Asia/Tokyo", "Tokio", "Tokyo"}, {"tokio", "tokyo"}},
    {{"America/New_York", "New York", "New York"}, {"new york", "new york city", "nyc"}},
    {{"Europe/London", "London", "London"}, {"london"}},
    {{"Australia/Sydney", "Sydney", "Sydney"}, {"sydney"}},
    {{"America/Los_Angeles", "Los Angeles", "Los Angeles"}, {"los angeles", "la", "l a"}},
    {{"America/Los_Angeles", "San Francisco", "San Francisco"}, {"san francisco"}},
    {{"America/Chicago", "Chicago", "Chicago"}, {"chicago"}},
    {{"Europe/Paris", "Paris", "Paris"}, {"paris"}},
    {{"Europe/Moscow", "Moskau", "Moscow"}, {"moskau", "moscow"}},
    {{"Asia/Shanghai", "Peking", "Beijing"}, {"peking", "beijing"}},
    {{"Asia/Dubai", "Dubai", "Dubai"}, {"dubai"}},
    {{"Asia/Singapore", "Singapur", "Singapore"}, {"singapur", "singapore"}},
    {{"Asia/Kolkata", "Mumbai", "Mumbai"}, {"mumbai", "bombay"}},
    {{"America/Sao_Paulo", "São Paulo", "São Paulo"}, {"são paulo", "sao paulo"}},
    {{"Europe/Rome", "Rom", "Rome"}, {"rom", "rome"}},
    {{"Europe/Madrid", "Madrid", "Madrid"}, {"madrid"}},
    {{"Europe/Istanbul", "Istanbul", "Istanbul"}, {"istanbul"}},
    {{"Asia/Hong_Kong", "Hongkong", "Hong Kong"}, {"hongkong", "hong kong"}},
};

constexpr std::string_view kLeads[] = {"in ", "the ", "der ", "die "};

// Ends a question and names no place, though "im Moment" looks like one.
const std::string kEnd =
    R"((?:[\s,]+(?:gerade|grade|jetzt|eigentlich|denn|aktuell|momentan|im\s+moment|im\s+augenblick|heute|ist|bitte|)"
    R"(now|right\s+now|currently|at\s+the\s+moment|today|please))*[\s?.!]*$)";

// Behind the last "in" all is the place: whoever asks about one that is not known must not be told the time at home.
const Expression kQuestionEnd("(?i)" + kEnd);
const Expression kPlace(R"((?is)^.*\b(?:in|im)\s+(\S.*)$)");

const Expression kFollowUp(
    R"((?i)^\s*(?:(?:(?:und|and)\s+)?(?:was\s+ist\s+mit|wie\s+ist\s+es|what\s+about|how\s+about)|)"
    R"((?:und|and)(?:\s+(?:wie\s+spät\s+ist\s+es|what\s+time\s+is\s+it))?)\s+)"
    R"((?:(?:in|im)\s+)?(\p{L}[\p{L}.' -]{0,30}?))" +
    kEnd);

}  // namespace

std::string_view City::Name(std::string_view language) const { return IsEnglish(language) ? english : german; }

const City* Lookup(std::string_view place) {
  std::string name = text::Lower(place);
  std::ranges::replace_if(name, [](char c) { return std::string_view("?.!,;:\"'-").contains(c); }, ' ');
  name = text::OneLine(name);
  std::string_view rest = name;
  for (const std::string_view lead : kLeads) {
    if (rest.starts_with(lead)) rest.remove_prefix(lead.size());
  }
  for (const auto& [city, names] : kRows) {
    if (!rest.empty() && Contains(names, rest)) return &city;
  }
  return nullptr;
}

std::string_view PlaceIn(std::string_view question) {
  const auto end = kQuestionEnd.Find(question);
  const auto place = end ? kPlace.Find(question.substr(0, end->start())) : std::nullopt;
  return place ? (*place)[1] : "";
}

std::string_view FollowUp(std::string_view utterance) {
  const auto place = kFollowUp.Find(utterance);
  return place ? (*place)[1] : "";
}

}  // namespace kesp::facts
