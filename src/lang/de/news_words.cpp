/*
 * Holds the expressions that recognise German questions for news and web searches. Small pieces
 * for the opening, the adjective, the day and the verb are joined into whole patterns, which
 * NewsWords adds to the filter. The named groups q, t and w carry the question, the topic and the
 * kind of news. The strings are initialised from top to bottom, so a piece has to stand above the
 * patterns that use it.
 */
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;

// The leading (?i) holds for the whole joined pattern, so the pieces behind it need not repeat it.
const std::string kStart = R"((?i)^(?:hey\s*,?\s+)?(?:(?:sag|erzähl)\s+mir\s*,?\s+)?)";
// Lazy, so that closing punctuation is left to kEnd and stays out of the question.
const std::string kQuestion = "(?P<q>.{2,200}?)";
const std::string kTopic = "(?P<t>.{2,60}?)";

// Each part is optional and brings its own trailing space, so a bare "Schlagzeilen" matches too.
const std::string kLatest = R"((?:(?:was\s+sind|wie\s+lauten|gib\s+mir|lies(?:\s+mir)?|zeig\s+mir)\s+)?(?:die\s+)?)"
                            R"((?:(?:neu(?:e)?sten|aktuellen|heutigen|wichtigsten|letzten|neuen)\s+)?)";
const std::string kOfToday = R"((?:\s+(?:von\s+heute|heute|des\s+tages))?(?:\s+vor)?)";
const std::string kIsThere = R"(gibt(?:'s|’s|s|\s+es))";

const std::vector<std::string> kWeb = {
    kStart + R"((?:such|suche|schau)\s+(?:mal\s+)?(?:bitte\s+)?)" +
        R"((?:im\s+(?:internet|netz|web)|bei\s+google|online|in\s+google)\s+nach\s*,?\s+)" + kQuestion + kEnd,
    kStart + R"(google\s+(?:mal\s+)?(?:bitte\s+)?(?:nach\s+)?)" + kQuestion + kEnd,
};

const std::vector<std::string> kAbout = {
    kStart + kLatest + R"((?:nachrichten|news|schlagzeilen|meldungen|neuigkeiten)\s+)" +
        R"((?:in|aus|zu|zum|zur|über|für)\s+)" + kTopic + kOfToday + kEnd,
    kStart + R"((?:was\s+)" + kIsThere + R"(\s+(?:heute\s+)?neues|was\s+ist\s+(?:heute\s+)?neu)\s+)" +
        R"((?:in|aus|im|zum|zur)\s+)" + kTopic + kEnd,
    kStart + R"(was\s+ist\s+(?:denn\s+)?(?:heute\s+|gerade\s+|gestern\s+|aktuell\s+)?(?:in|auf)\s+)" +
        R"((?P<t>der\s+welt|deutschland|europa|\p{Lu}[\p{L}-]+(?:\s+\p{Lu}[\p{L}-]+)?)\s+)" +
        R"((?:heute\s+|gerade\s+|gestern\s+)?(?:passiert|los))" + kEnd,
};

// The group takes in the linking s: "Wirtschaftsnachrichten" gives "Wirtschafts", and
// `kind_ending` is the letter to drop for the topic "Wirtschaft".
const std::string kKind = kStart + kLatest +
                          "(?P<w>welt|wirtschafts|sport|politik|börsen|finanz|tech|technik|lokal|regional|kultur|promi)"
                          "-?(?:nachrichten|news|schlagzeilen)" +
                          kOfToday + kEnd;

// The group opened behind kStart closes with the last bracket before kEnd, so both anchors hold
// for every alternative.
const std::string kHeadlines =
    kStart + "(?:" + kLatest + "(?:schlagzeilen|news|tagesschau|tagesthemen|nachrichtenlage)" + kOfToday +
    R"(|was\s+(?:)" + kIsThere + R"(|kam|kommt|läuft)\s+(?:heute\s+)?in\s+den\s+nachrichten|)" +
    R"(was\s+(?:sagen\s+die\s+nachrichten|sind\s+die\s+nachrichten\s+(?:von\s+heute|des\s+tages))))" + kEnd;

// These could ask for the news or for one's own messages, and are kept apart so that the request
// can be marked ambiguous.
const std::string kVague = kStart + R"((?:was\s+)" + kIsThere + R"(\s+(?:heute\s+)?neues|)" + kIsThere +
                           R"(\s+(?:was|etwas)\s+neues|(?:die\s+)?(?:neu(?:e)?sten\s+|aktuellen\s+)?nachrichten|)" +
                           R"(neuigkeiten|was\s+sind\s+die\s+(?:neu(?:e)?sten|aktuellen)\s+nachrichten))" + kEnd;

}  // namespace

requests::NewsWords NewsWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .web = filter.Add(kWeb),
      .about = filter.Add(kAbout),
      .kind = filter.Add({kKind}),
      .headlines = filter.Add({kHeadlines}),
      .vague = filter.Add({kVague}),
      .personal = {"mein", "unser", "dein", "chat", "gruppe", "postfach", "whatsapp", "telegram", "signal", "matrix",
                   "sms", "mail"},
      .kind_ending = "s",
  };
}

}  // namespace kesp::lang::de
