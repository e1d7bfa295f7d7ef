/*
 * Cuts the place out of a question and finds the time zone of a city by its spoken name. PlaceIn
 * and FollowUp work by patterns alone and return a view into the caller's text, whether or not the
 * place is in the table. Lookup brings a name into the form of the table and searches that. The
 * table is constant, so the cities it returns stay valid for the whole run and can be shared by
 * threads.
 */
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
  // They must look as Lookup leaves its input, with single blanks and without a leading article:
  // "L.A." arrives as "l a". Unused places of the array are empty strings.
  std::array<std::string_view, 3> names;  // in lower case, with blanks for punctuation
};

// Cities without a zone of their own have that of another, as Munich has Europe/Berlin. The first
// row with the name wins, so a name should stand in one row only.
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
    {{"Europe/Berlin", "Berlin", "Berlin"}, {"berlin"}},
    {{"Europe/Berlin", "Hamburg", "Hamburg"}, {"hamburg"}},
    {{"Europe/Berlin", "München", "Munich"}, {"münchen", "muenchen", "munich"}},
    {{"Europe/Berlin", "Köln", "Cologne"}, {"köln", "koeln", "cologne"}},
    {{"Europe/Berlin", "Frankfurt", "Frankfurt"}, {"frankfurt", "frankfurt am main"}},
    {{"Europe/Vienna", "Wien", "Vienna"}, {"wien", "vienna"}},
    {{"Europe/Zurich", "Zürich", "Zurich"}, {"zürich", "zuerich", "zurich"}},
    {{"Europe/Zurich", "Bern", "Bern"}, {"bern"}},
    {{"Europe/Amsterdam", "Amsterdam", "Amsterdam"}, {"amsterdam"}},
    {{"Europe/Brussels", "Brüssel", "Brussels"}, {"brüssel", "brussels"}},
    {{"Europe/Dublin", "Dublin", "Dublin"}, {"dublin"}},
    {{"Europe/Lisbon", "Lissabon", "Lisbon"}, {"lissabon", "lisbon"}},
    {{"Europe/Madrid", "Barcelona", "Barcelona"}, {"barcelona"}},
    {{"Europe/Rome", "Mailand", "Milan"}, {"mailand", "milan"}},
    {{"Europe/Copenhagen", "Kopenhagen", "Copenhagen"}, {"kopenhagen", "copenhagen"}},
    {{"Europe/Oslo", "Oslo", "Oslo"}, {"oslo"}},
    {{"Europe/Stockholm", "Stockholm", "Stockholm"}, {"stockholm"}},
    {{"Europe/Helsinki", "Helsinki", "Helsinki"}, {"helsinki"}},
    {{"Europe/Warsaw", "Warschau", "Warsaw"}, {"warschau", "warsaw"}},
    {{"Europe/Prague", "Prag", "Prague"}, {"prag", "prague"}},
    {{"Europe/Budapest", "Budapest", "Budapest"}, {"budapest"}},
    {{"Europe/Athens", "Athen", "Athens"}, {"athen", "athens"}},
    {{"Europe/Kyiv", "Kiew", "Kyiv"}, {"kiew", "kyiv", "kiev"}},
    {{"Africa/Cairo", "Kairo", "Cairo"}, {"kairo", "cairo"}},
    {{"Africa/Johannesburg", "Kapstadt", "Cape Town"}, {"kapstadt", "cape town"}},
    {{"Asia/Jerusalem", "Tel Aviv", "Tel Aviv"}, {"tel aviv"}},
    {{"Asia/Kolkata", "Delhi", "Delhi"}, {"delhi", "neu delhi", "new delhi"}},
    {{"Asia/Bangkok", "Bangkok", "Bangkok"}, {"bangkok"}},
    {{"Asia/Seoul", "Seoul", "Seoul"}, {"seoul"}},
    {{"Asia/Shanghai", "Shanghai", "Shanghai"}, {"shanghai", "schanghai"}},
    {{"Australia/Melbourne", "Melbourne", "Melbourne"}, {"melbourne"}},
    {{"Pacific/Auckland", "Auckland", "Auckland"}, {"auckland"}},
    {{"Pacific/Honolulu", "Honolulu", "Honolulu"}, {"honolulu"}},
    {{"America/New_York", "Washington", "Washington"}, {"washington", "washington dc", "washington d c"}},
    {{"America/New_York", "Boston", "Boston"}, {"boston"}},
    {{"America/New_York", "Miami", "Miami"}, {"miami"}},
    {{"America/Denver", "Denver", "Denver"}, {"denver"}},
    {{"America/Los_Angeles", "Seattle", "Seattle"}, {"seattle"}},
    {{"America/Los_Angeles", "Las Vegas", "Las Vegas"}, {"las vegas", "vegas"}},
    {{"America/Toronto", "Toronto", "Toronto"}, {"toronto"}},
    {{"America/Vancouver", "Vancouver", "Vancouver"}, {"vancouver"}},
    {{"America/Mexico_City", "Mexiko-Stadt", "Mexico City"}, {"mexiko stadt", "mexico city"}},
    {{"America/Argentina/Buenos_Aires", "Buenos Aires", "Buenos Aires"}, {"buenos aires"}},
};

// Lookup tries each once and in this order, so "in the" goes as a whole. The blank at the end
// keeps names like "Indien" intact.
constexpr std::string_view kLeads[] = {"in ", "the ", "der ", "die "};

// Ends a question and names no place, though "im Moment" looks like one.
const std::string kEnd =
    R"((?:[\s,]+(?:gerade|grade|jetzt|eigentlich|denn|aktuell|momentan|im\s+moment|im\s+augenblick|heute|ist|bitte|)"
    R"(now|right\s+now|currently|at\s+the\s+moment|today|please))*[\s?.!]*$)";

// Behind the last "in" all is the place: whoever asks about one that is not known must not be told the time at home.
const Expression kQuestionEnd("(?i)" + kEnd);
// The greedy start runs to the last "in" or "im": "im Moment in Tokio" gives "Tokio". A question
// with "in" only at its front gives all that follows it.
const Expression kPlace(R"((?is)^.*\b(?:in|im)\s+(\S.*)$)");

// A bare "wie spät ist es" is a question of its own and needs "und" before it to count here. The
// place is matched as briefly as possible, which leaves "gerade" in "und in New York gerade" to
// kEnd. It holds no comma, so "Und schreib Anna, ich komme später" does not match.
const Expression kFollowUp(
    R"((?i)^\s*(?:(?:(?:und|and)\s+)?(?:was\s+ist\s+mit|wie\s+ist\s+es|what\s+about|how\s+about)|)"
    R"((?:und|and)(?:\s+(?:wie\s+spät\s+ist\s+es|what\s+time\s+is\s+it))?)\s+)"
    R"((?:(?:in|im)\s+)?(\p{L}[\p{L}.' -]*?))" +
    kEnd);

}  // namespace

// Languages other than English get the German name.
std::string_view City::Name(std::string_view language) const { return IsEnglish(language) ? english : german; }

const City* Lookup(std::string_view place) {
  std::string name = text::Lower(place);
  // The signs replaced are all ASCII, so going byte by byte does not break up the umlauts in
  // UTF-8. "Washington, D.C." ends up as "washington d c" once the blanks are joined.
  std::ranges::replace_if(name, [](char c) { return std::string_view("?.!,;:\"'-").contains(c); }, ' ');
  name = text::OneLine(name);
  std::string_view rest = name;
  for (const std::string_view lead : kLeads) {
    if (rest.starts_with(lead)) rest.remove_prefix(lead.size());
  }
  for (const auto& [city, names] : kRows) {
    // An empty name would equal the unused third entry of the first row and be taken for Tokyo.
    if (!rest.empty() && Contains(names, rest)) return &city;
  }
  return nullptr;
}

std::string_view PlaceIn(std::string_view question) {
  // The endings are cut first, or the "im" of "im Moment" would be taken for the last preposition.
  // "Wie spät ist es in Tokio im Moment?" is shortened to "Wie spät ist es in Tokio".
  const auto end = kQuestionEnd.Find(question);
  const auto place = end ? kPlace.Find(question.substr(0, end->start())) : std::nullopt;
  // Points into the question, which has to outlive it.
  return place ? (*place)[1] : "";
}

std::string_view FollowUp(std::string_view utterance) {
  const auto place = kFollowUp.Find(utterance);
  return place ? (*place)[1] : "";
}

}  // namespace kesp::facts
