#include "wire/questions.h"

#include <algorithm>
#include <map>
#include <span>
#include <string>
#include <utility>

#include "base/expression.h"
#include "base/text.h"
#include "facts/calculator.h"
#include "lang/time/named_days.h"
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

// An utterance that is nothing else, written as people say it: a blank stands for any white space, an apostrophe also
// for a curved one, and brackets do no more than group.
std::string Whole(const std::string& phrase) {
  const std::string whole = Format("({}){}", phrase, kNow);
  std::string pattern = R"((?i)^\s*(?:hey,?\s+)?)";
  for (size_t i = 0; i < whole.size(); ++i) {
    const std::string_view rest = std::string_view(whole).substr(i);
    if (rest.front() == ' ') {
      pattern += R"(\s+)";
    } else if (rest.front() == '\'') {
      pattern += "['’]";
    } else {
      pattern += rest.front();
      if (rest.front() == '(' && !rest.starts_with("(?")) pattern += "?:";
    }
  }
  return pattern + R"(\s*[?.!]*\s*$)";
}

const std::string kPlace = R"(( (in|im) (?P<place>[^\d,;:?!]+?))?)";

const Expression kTime(
    Whole("((wie spät|wie viel uhr|wieviel uhr) (ist es|haben wir|haben wir es)|(sage? mir( bitte)? die )?uhrzeit|"
          "what time is it|(what('?s| is)|tell me) the time)" +
          kNow + kPlace));
const std::string kTell = "(sag mir|weißt du|kannst du mir sagen)" + kNow;
const Expression kTellTime(Whole("(" + kTell + ",? wie spät es" + kNow + kPlace +
                                 " ist|(tell me|do you know) what time it is" + kPlace + ")"));

const Expression kDate(
    Whole("((welche[rns]|was für ein(en)?) (tag|wochentag|datum) (ist|haben wir)( es)?|"
          "was ist heute für ein (tag|datum)|de[nr] wievielten? (ist|haben wir)|sage? mir( bitte)? das datum|"
          "what (day|date|day of the week) is (it|today)|(what('?s| is)|tell me) (the|today's) date)( heute| today)?"));

const std::string kUntil =
    "((wie viele?|wieviele?) tage( sind es)?( noch)? bis|wie lange?( ist es| dauert es)?( noch)? bis|"
    "how many days (are left |are there |are there left |is it )?(until|till|to|before)|"
    "how long (is it )?(until|till))";
const std::string kHere = "( hier| bei uns| here)?";

// Where somebody names a region, its holidays are meant, and not those of here.
const std::string kFerien = "(?P<which>sommer|herbst|oster|weihnachts|winter|pfingst|frühjahrs|schul)?ferien";
const Expression kGermanSchools(Whole(
    "(wann (sind|beginnen|fangen|starten|enden|haben wir)( wieder| endlich)?( die)?( nächsten)?|nächste|" + kUntil +
    "( zu den| zu| zum beginn der)?( nächsten)?|wie lange (sind|gehen|dauern)( noch)?( die)?|"
    "(sind|haben wir)( gerade| jetzt| heute| schon| noch)?) " +
    kFerien + "( an)?" + kHere));
const Expression kEnglishSchools(
    Whole("(when (are|is|do|does)|" + kUntil +
          ")( the)?( next)? "
          "((?P<which>summer|fall|autumn|easter|christmas|winter|spring) (school )?(holidays|vacation|break)|"
          "school (holidays|vacation|break)|holidays)( starts?| begins?| ends?)?" +
          kHere));

const Expression kHolidays(
    Whole("(((wann|was) (ist|sind|kommt) (der|die) )?nächste[nr]? (gesetzliche[nr]? )?"
          "feiertag(?P<all>e)?|"
          "(when is the |what (is|are) the )?next (public |bank )?holiday(?P<all>s)?)" +
          kHere));

const Expression kIsHoliday(Whole("((ist|haben wir)( am| an)? (?P<until>.+?)" + kHere +
                                  "( ein(en)?)?( gesetzliche[nr])? feiertag|"
                                  "is (?P<until>.+?) an? (public |bank |national )?holiday|"
                                  "is (it|there) an? (public |bank |national )?holiday( on)? (?P<until>.+?))" +
                                  kHere));
const Expression kIsFree(Whole("(ist|haben wir)( am| an)? (?P<until>.+?)" + kHere + " (arbeits)?frei"));

const Expression kDaysUntil(Whole(kUntil + " (?P<until>.+?)"));
const std::string kThisYear = "( dieses jahr| in diesem jahr| this year)?";
const Expression kDateOf(Whole("((wann|(an welchem|auf welchen|welcher) (wochen)?tag) (ist|fällt)" + kNow + kThisYear +
                               " (?P<until>.+?)|" + kTell + ",? wann" + kThisYear +
                               " (?P<until>.+?) ist|"
                               "(when is|when's|what (day|date|day of the week) is) (?P<until>.+?)( on)?|"
                               "(tell me|do you know) when (?P<until>.+?) is)" +
                               kThisYear));

// Of any other day, too, its date and its weekday are no secret: "Welcher Tag ist der 24. Dezember?"
const Expression kDayOf(Whole("((an welchem|auf welchen|welcher|was für ein) (wochen)?tag (ist|fällt|haben wir)" +
                              kNow +
                              " (?P<until>.+?)|"
                              "welches datum (ist|haben wir)" +
                              kNow +
                              " (?P<until>.+?)|"
                              "what (day|date|day of the week|weekday) is (it )?(?P<until>.+?)( on)?|"
                              "what('?s| is) the date (?P<until>.+?))"));

// "Was macht das" asks for no sum, as what stands there is none.
const Expression kSum(
    Whole("((und )?(was|wie ?viel) (ist|sind|macht|gibt|ergibt|wären)|rechne( mal| bitte)?|"
          "(and )?(what('?s| is)|how much (is|are))|calculate) (?P<sum>.+?)( zusammen| aus)?"));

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

core::Intent AskDay(std::string what, const Match& question) {
  return AskTime(std::move(what), {{"until", std::string(question["until"])}});
}

// Whether the day is one that everybody knows by its name: any other may be somebody's own.
bool HasName(const Match& question) { return lang::time::NamedDay(question["until"], {}).has_value(); }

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
  for (const Expression* const question : {&kGermanSchools, &kEnglishSchools}) {
    const auto match = question->Find(text);
    if (match) return AskTime("school_next", {{"which", text::Lower((*match)["which"])}});
  }
  if (const auto match = kHolidays.Find(text)) return AskTime(match->Has("all") ? "holidays_next" : "holiday_next");
  if (const auto match = kIsHoliday.Find(text)) return AskDay("holiday_on", *match);
  if (const auto match = kIsFree.Find(text); match && HasName(*match)) return AskDay("holiday_on", *match);
  if (const auto match = kDaysUntil.Find(text)) return AskDay("days_until", *match);
  if (const auto match = kDateOf.Find(text); match && HasName(*match)) return AskDay("date_of", *match);
  if (kDate.In(text)) return AskTime("date");
  if (const auto match = kDayOf.Find(text)) return AskDay("day_of", *match);
  if (const auto match = kSum.Find(text); match && facts::IsSum((*match)["sum"])) {
    return core::Intent{.capability = "calc", .spans = {{"expression", std::string((*match)["sum"])}}};
  }
  return std::nullopt;
}

}  // namespace kesp::wire
