#include "wire/questions.h"

#include <algorithm>
#include <map>
#include <span>
#include <string>
#include <utility>

#include "base/expression.h"
#include "base/text.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/token.h"

namespace kesp::wire {
namespace {

namespace words = pipeline::words;
using Spans = std::map<std::string, std::string>;

// They say nothing beside a question, though "im Moment" looks like a place.
const std::string kNow =
    "(,? (gerade|grade|jetzt|schon|eigentlich|denn|aktuell|momentan|im moment|im augenblick|mal|bitte|danke|"
    "now|right now|currently|at the moment|please|thanks))*";

// An utterance that is nothing else, written as people say it: a blank stands for any white space, and brackets do no
// more than group.
std::string Whole(const std::string& phrase) {
  const std::string whole = Format("({}){}", phrase, kNow);
  std::string pattern = R"((?i)^\s*(?:hey,?\s+)?)";
  for (size_t i = 0; i < whole.size(); ++i) {
    const std::string_view rest = std::string_view(whole).substr(i);
    if (rest.front() == ' ') {
      pattern += R"(\s+)";
    } else {
      pattern += rest.front();
      if (rest.front() == '(' && !rest.starts_with("(?")) pattern += "?:";
    }
  }
  return pattern + R"(\s*[?.!]*\s*$)";
}

const std::string kPlace = R"(( (in|im) (?P<place>[^\d,;:?!]+?))?)";

const Expression kTime(
    Whole("((wie spät|wie viel uhr|wieviel uhr) (ist es|haben wir|haben wir es)|uhrzeit|"
          "what time is it|what('?s| is) the time)" +
          kNow + kPlace));
const Expression kTellTime(Whole("((sag mir|weißt du|kannst du mir sagen)" + kNow + ",? wie spät es" + kNow + kPlace +
                                 " ist|(tell me|do you know) what time it is" + kPlace + ")"));

const Expression kDate(
    Whole("((welche[rns]|was für ein(en)?) (tag|wochentag|datum) (ist|haben wir)( es)?|"
          "was ist heute für ein (tag|datum)|de[nr] wievielten? (ist|haben wir)|"
          "what (day|date|day of the week) is (it|today)|what('?s| is) (the|today's) date)( heute| today)?"));

// Where somebody names a region, its holidays are meant, and not those of here.
const Expression kSchoolHolidays(
    Whole("(wann (sind|beginnen|fangen|starten) (die )?(nächsten )?"
          "(?P<which>sommer|herbst|oster|weihnachts|winter|pfingst|schul)?ferien( an)?|"
          "when (are|is|do) (the )?(next )?((?P<which>summer|fall|autumn|easter|christmas|winter) "
          "(school )?(holidays|vacation|break)|school (holidays|vacation|break)|holidays)( start)?)"
          "( hier| bei uns| here)?"));
const Expression kHolidays(
    Whole("(((wann|was) (ist|sind) (der|die) )?nächste[nr]? (gesetzliche[nr]? )?"
          "feiertag(?P<all>e)?|"
          "(when is the |what (is|are) the )?next (public |bank )?holiday(?P<all>s)?)"
          "( hier| bei uns| here)?"));

const Expression kDaysUntil(
    Whole("((wie viele|wieviele) tage( sind es)?( noch)? bis|wie lange( ist es| dauert es)? noch bis|"
          "how many days (are left |are there |are there left |is it )?(until|till|to|before)|"
          "how long (is it )?(until|till)) (?P<until>.+?)"));

// How somebody travels, said before the destination or behind it.
const std::string kMode =
    "( ((?P<bike>mit (dem )?(fahrrad|rad)|by bike|by bicycle)|(?P<walk>zu fuß|on foot|walking)|"
    "(?P<transit>mit (den )?(öffis|öffentlichen|der bahn|dem zug|dem bus)|by (train|bus|transit|public transport))|"
    "(?P<car>mit dem auto|by car)))?";
constexpr const char* kModes[] = {"bike", "walk", "transit", "car"};

const Expression kRoute(
    Whole("(zeig mir (die route|den weg)|route|navigiere?|navigation|fahre? mich|bring mich|wie komme? ich|"
          "(get |give me )?directions|show me the (way|route)|navigate|(take|drive) me|how do i get)( mich| me)?" +
          kNow + "( am besten| am schnellsten)?" + kMode +
          " ((nach|zu der|zu dem|zu|zur|zum|in die|ins|to) (?P<to>.+?)|(?P<to>home))" + kMode));

// What stands beside a destination asks for something else, too, or takes it back.
constexpr std::string_view kElse[] = {"und", "oder", "aber", "dann", "wenn", "nein",
                                      "and", "or",   "but",  "then", "if",   "no"};
const Expression kClause(R"(,\s*\p{Ll})");  // "Hause, ich bin müde", but not "Lindenstraße 12, Köln"

// No road leads there.
constexpr std::string_view kNowhere[] = {"lachen", "geld",  "ruhe",         "internet",      "wlan",
                                         "fuß",    "sleep", "the settings", "the next song", "know *"};

bool IsPlace(std::string_view destination) {
  static const words::Phrases kElsewhere{std::span(kElse)};
  static const words::Phrases kNoPlaces{std::span(kNowhere)};
  return words::Split(destination, words::kPieceEnds).size() == 1 && !kElsewhere.In(destination) &&
         !kClause.In(destination) && !kNoPlaces.Is(destination);
}

// Empty when nothing was said of it.
std::string ModeOf(const Match& route) {
  const auto* const mode = std::ranges::find_if(kModes, [&](const char* name) { return route.Has(name); });
  return mode == std::end(kModes) ? "" : *mode;
}

core::Intent AskTime(std::string what, Spans spans = {}) {
  spans.emplace("what", std::move(what));
  return {.capability = "query.time", .spans = std::move(spans)};
}

}  // namespace

std::optional<core::Intent> Question(std::string_view text) {
  constexpr size_t kLongest = 200;  // bytes
  if (text.size() > kLongest) return std::nullopt;
  for (const Expression* const question : {&kTime, &kTellTime}) {
    const auto match = question->Find(text);
    if (!match) continue;
    const std::string place((*match)["place"]);
    return AskTime("time", place.empty() ? Spans() : Spans{{"place", place}});
  }
  if (const auto match = kRoute.Find(text); match && IsPlace((*match)["to"])) {
    return core::Intent{.capability = "nav.route",
                        .spans = {{"destination", std::string((*match)["to"])}, {"mode", ModeOf(*match)}}};
  }
  if (const auto match = kSchoolHolidays.Find(text)) {
    return AskTime("school_next", {{"which", text::Lower((*match)["which"])}});
  }
  if (const auto match = kHolidays.Find(text)) return AskTime(match->Has("all") ? "holidays_next" : "holiday_next");
  if (const auto match = kDaysUntil.Find(text)) {
    return AskTime("days_until", {{"until", std::string((*match)["until"])}});
  }
  if (kDate.In(text)) return AskTime("date");
  return std::nullopt;
}

}  // namespace kesp::wire
