/*
 * Finds out what a German text talks about by matching it against regular expressions. Prepared
 * lowers the text and pads it with blanks, and both detection functions pass it on in that form.
 * The expressions are put together from smaller strings at start-up, each defined above its first
 * use, and that order must stay because they are initialized from top to bottom.
 */
#include "policy/content.h"

#include <ranges>
#include <string>
#include <utility>

#include "base/expression.h"
#include "base/text.h"

namespace kesp::policy {
namespace {

// The expressions read lower case with a blank at either end, so that a character stands on both sides of each word.
std::string Prepared(std::string_view text) { return " " + text::Lower(text) + " "; }

const std::string kSpace = R"([\s\p{Z}])";
const std::string kBorder = R"([^\p{L}\p{Nd}_])";    // the character beside a word; \b takes umlauts for one
const std::string kInLine = R"([^\p{L}\p{Nd}_\n])";  // likewise, but no line break

// Word consumes the character on either side, so "preis" is found in " preis " but not in
// "preisänderung", where the next character is a letter.
std::string Word(const std::string& choices) { return kBorder + "(" + choices + ")" + kBorder; }

// A bare "eur" needs a border after it, while "euro" also counts at the start of a longer word.
const std::string kAmount = R"(\d[\d.,]*)" + kSpace + "*(€|euro|eur" + kBorder + "|prozent|%)";
const std::string kDay = "(montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag|morgen|übermorgen)";
const std::string kHour = "(um" + kSpace + R"(+\d|uhr)" + kBorder + ")";
// The day and the hour must be separate words: "freitag ist baum 9 dran" fails because a letter
// stands before "um", and "freitag\num 9" because a line break is no kInLine.
const std::string kDayAndHour = kBorder + kDay + kInLine + "(.*" + kInLine + ")?" + kHour;
const std::string kMeetingAskedFor = kBorder + "termin(vorschlag)?(" + kInLine + R"(.*)?\?)";
const std::string kMinutes = R"((\d+|zehn|fünf|fünfzehn|zwanzig|ein paar))";
const std::string kInMinutes = Word("in" + kSpace + "+" + kMinutes + kSpace + "+minuten");

// Plain words count inside longer ones too.
const std::pair<Content, std::string> kWordings[] = {
    {Content::kPrice, kAmount + "|" + Word("preis|kostet|kosten|rabatt|stundensatz")},
    {Content::kLegal, "kündig|mahnung|anwalt|vertragsstrafe|haftung|rechtlich|widerruf"},
    {Content::kConfidential, "passwort|kennwort|iban|zugangsdaten|login-daten|geheimzahl|" + Word("pin|tan")},
    {Content::kCancellation, "absag|storn|fällt aus|ausfällt|ausfallen|abbestell"},
    {Content::kComplaint, "frechheit|unverschämt|inakzeptabel|beschwer|reklamation|enttäuscht"},
    {Content::kNegativeEmotion, "frechheit|unverschämt|sauer|wütend|ärgerlich|nervt"},
    {Content::kCommitment, "angebot gilt|sage zu|zusage|wir liefern|verbindlich|bestätige|ist zugesagt"},
    {Content::kAppointmentProposal, kDayAndHour + "|" + kMeetingAskedFor},
    {Content::kQuestion, R"(\?)"},
    {Content::kStatusInfo, "später|verspäte|unterwegs|gleich da|minuten da|bin da|komme gleich|homeoffice|im stau"},
    {Content::kThanks, "danke|vielen dank|grüße|daumen hoch"},
    {Content::kAttachment, "anhang|angehängt|beigefügt"},
};

const auto kExpressions = std::views::values(kWordings);
// Built in the order of kWordings, because DetectContentDe uses the places it reports as indexes
// into that table.
const ExpressionSet kContents({kExpressions.begin(), kExpressions.end()});

const Expression kTimeCritical(kInMinutes + "|" + Word("gleich|jetzt|sofort") + "|unterwegs|bin da|verspäte|im stau");

}  // namespace

std::set<Content> DetectContentDe(std::string_view text) {
  // A text can have several contents: "frechheit" stands in two rows and yields both a complaint
  // and a negative emotion.
  std::set<Content> found;
  for (const int place : kContents.In(Prepared(text))) found.insert(kWordings[place].first);
  return found;
}

bool DetectTimeCriticalDe(std::string_view text) { return kTimeCritical.In(Prepared(text)); }

}  // namespace kesp::policy
