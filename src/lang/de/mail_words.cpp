/*
 * Builds the German phrases for reading, searching, answering, forwarding and writing mail. The
 * pieces at the top are put together by string concatenation; MailWords registers the finished
 * patterns with the filter, takes the question phrases from MailQuestionWords and the search
 * criteria from SearchWords, and returns the whole as one table. Group names carry the result:
 * rest is the text of a message or the remainder of a search, v the value of a criterion, and o
 * the place of a mail in the row.
 */
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;
using requests::kName;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kFrom = R"((?:von|vom)\s+)" + kPerson;
// "Annas letzte Mail"
const std::string kOwnersMail = R"((?P<p>(?-i:\p{Lu})[\p{L}-]{2,}?)['’]?s\s+(?:(?:letzte|neueste)\s+)?)" + kMail;
// The n makes "der zweiten Mail" match as well as "die zweite".
const std::string kWhich =
    "(?P<o>(?:erste|zweite|dritte|vierte|fünfte|sechste|siebte|achte|neunte|zehnte|letzte|nächste)n?|vorletzte)";
// The noun may be missing, so that "Lies die zweite vor" is enough.
const std::string kWhichMail = kWhich + R"((?:\s+)" + kMail + ")?";
// The sender has the group f to itself, since the person to forward to is caught in the same
// pattern by kPerson: "Leite die Mail von Tom an Anna weiter" has both.
const std::string kFromWhom = R"((?:\s+(?:von|vom)\s+(?P<f>)" + kName + "))?";
// Lazy and barred from colon and comma, so that subject and text part at the mark: " mit Betreff
// Urlaub: bin weg" gives s "Urlaub" and leaves ": bin weg" to kText.
const std::string kSubject = R"((?:\s+(?:mit\s+(?:dem\s+)?betreff|betreff)\s+(?P<s>[^:,]+?))?)";
// Three ways into the text, one of which is required. After a mark or "mit dem Text" rest begins
// behind what announces it; after a bare space the word "dass" or "ob" stays in rest, since the
// clause cannot do without it. The name rest is repeated in each branch, but only one branch takes
// part in a match.
const std::string kText = R"((?:\s*[:,]\s*(?P<rest>.+)|\s+(?P<rest>(?:dass|ob)\s+.+)|)"
                          R"(\s+(?:und|mit)\s+dem\s+(?:text|inhalt)\s*:?\s+(?P<rest>.+))$)";
// "Antworte mit ja"; "auf die Mail mit dem Brot: …" tells which mail.
const std::string kAnswer =
    "(?:" + kText + R"(|\s+mit(?:\s*:\s*(?P<rest>.+)|\s+(?P<rest>(?:[^:]|:\d)+))$|)" + kRequestEnd + ")";
// A forwarded mail may go without a note, so unlike in kText the text is optional here, and it
// needs a colon or comma before it.
const std::string kNote = R"((?:\s*[:,]\s*(?P<rest>.+))?)" + kRequestEnd;

// How an answer begins that follows without a mark: "Antworte ihr danke"
const std::string kAnswered =
    R"((?P<rest>(?:danke|vielen\s+dank|ja|nein|okay|ok|gerne?|klar|super|alles|passt|leider|ich|wir|)"
    R"(bis\s+(?:bald|dann|gleich|später))\b.*)$)";

// "Kam heute eine neue Mail", "Sind schon Mails von Tom da"
const std::string kDidCome = R"((?i)^(?:ist|sind|kam|kamen)\s+(?:heute\s+|schon\s+|noch\s+)*(?:eine\s+|die\s+)?)";
// Closes the sentence that kDidCome opened; the word at the end may be missing, as in "Kam heute
// eine neue Mail".
const std::string kCome = R"((?:\s+(?:an|da|angekommen|eingegangen|gekommen|reingekommen))?)" + kQuestionEnd;

// Ends in a space, like kTell and kWish, so the next piece follows directly.
const std::string kWrite = R"((?:schreib|schreibe|schick|schicke|sende)\s+(?:doch\s+)?(?:bitte\s+)?(?:mal\s+)?)";
// Adds "sag", "frag" and "informier", which point to mail only with kByMail behind the person;
// compose uses it in that one place.
const std::string kTell =
    R"((?:schreib|schreibe|schick|schicke|sag|sage|frag|frage|informier|informiere)\s+(?:doch\s+)?(?:bitte\s+)?(?:mal\s+)?)";
// These openings send the verb to the end, so the patterns that begin with kWish also have
// kToWrite.
const std::string kWish = R"((?:ich\s+(?:möchte|will)|(?:kannst|könntest|würdest)\s+du|kann\s+ich)\s+(?:bitte\s+)?)";
const std::string kAMail = R"((?:eine?\s+|ne\s+)?(?:neue\s+|kurze\s+)?)" + kMail;
// Asks for an article or "per", since here the mail stands behind the person. In kAMail the
// article may be missing, as in "Mail an Tom: bin da".
const std::string kByMail = R"((?:(?:eine?|ne)\s+(?:kurze\s+)?|(?:eine\s+nachricht\s+)?per\s+))" + kMail;
// The space comes first here, so that compose_open can make the whole piece optional after the
// person.
const std::string kToWrite = R"(\s+(?:schreiben|schicken|senden|verfassen))";

// The names are those of kMonths in mail_when.cpp; a month added to just one of the two would be
// found here and not understood there, or the reverse.
const std::string kMonth =
    "(?:januar|februar|märz|maerz|april|mai|juni|juli|august|september|oktober|november|dezember)";
// The closing \b keeps "Mai" from being found in "Mail".
const std::string kMonthOfYear = kMonth + R"((?:\s+\d{4})?\b)";
// Has the same number words as kNumbers in mail_when.cpp, so "fünfzehn" is no count in either.
const std::string kCount = R"((?:\d+|zwei|drei|vier|fünf|sechs|sieben|acht|neun|zehn|vierzehn|dreißig))";

// "gestern", "aus dem letzten Monat", "von Anfang Mai", "in den letzten zwei Wochen"
const std::string kPeriod = R"((?:(?:aus|von|vom|in|im)\s+(?:de[mnr]\s+)?)?(?:(?:(?:vor)?gestern|heute|)"
                            R"((?:diese|letzte|vergangene|vorige)[mnrs]?\s+(?:woche|monat|jahr)|)"
                            R"((?:letzten|vergangenen)\s+)" +
                            kCount + R"(\s+(?:tagen?|wochen))\b|(?:(?:anfang|mitte|ende)\s+)?)" + kMonthOfYear + ")";

// "seit heute" is left out, and MailWhen gives no window for it. Dates after "seit" are in kDate.
const std::string kSince = R"(seit\s+(?:(?:vor)?gestern|letzter\s+woche|letztem\s+monat|)" + kAnyWeekday + "|" +
                           kCount + R"(\s+(?:tagen|wochen))\b)";

// "am 3.5.", "seit dem 3. Mai 2024"
const std::string kDate =
    R"((?:seit|seit\s+dem|am|vom|vor\s+dem)\s+\d{1,2}\.\s*(?:\d{1,2}\.(?:\d{2,4}\b)?|)" + kMonthOfYear + ")";

// Casts wider than the pieces above: "vorletzte Woche" and "vor zwei Monaten" are caught here but
// not by them. A time that cannot be turned into a window can thus be told from no time at all.
const std::string kOtherTime =
    R"((?i)\b(?:seit|bis|vor|ab|heute|(?:vor)?gestern|tagen?|wochen|monaten?|jahren?|)" + kAnyWeekday + "|" + kMonth +
    R"(|(?:diese|(?:vor)?letzte|vergangene|vorige|nächste)[mnrs]?\s+(?:woche(?:nende)?|monat|jahr))\b)";

// In from, to and about, v is the value and rest what follows it to the end, leading space
// included. "von Tom wegen Rechnung" gives v "Tom" and rest " wegen Rechnung", in which about
// finds "Rechnung".
requests::MailSearchWords SearchWords(requests::Filter& filter) {
  // when has its own branch for "vor dem März"; without it kPeriod would find just "März", and the
  // search would cover that month, not the time before it. In attachment v is set only when a kind
  // of file is named: "mit PDF-Anhang" gives "PDF", "mit Anhang" nothing. label runs to the end of
  // the text and takes at most two words.
  return {
      .when =
          filter.Add({R"((?i)\b(?P<v>vor\s+dem\s+)" + kMonthOfYear + "|" + kPeriod + "|" + kSince + "|" + kDate + ")"}),
      .attachment = filter.Add({R"((?i)\bmit\s+(?:einem\s+|dem\s+)?(?:anhang|anhängen|anhaengen|)"
                                R"((?P<v>pdf|excel|word)(?:-datei|-anhang)?)\b)"}),
      .unread = filter.Add({R"((?i)\bungelesenen?\b)"}),
      .label = filter.Add({R"((?i)\b(?:im\s+ordner|mit\s+(?:dem\s+)?label|unter)\s+)"
                           R"((?P<v>[\p{L}\d-]+(?:\s+[\p{L}\d-]+)?)$)"}),
      .subject = filter.Add({R"((?i)\b(?:mit\s+(?:dem\s+)?betreff|zum\s+betreff|betreff)\s+(?P<v>.+?))"
                             R"((?P<rest>\s+(?:von|an|mit|seit|aus|im)\s+.*)?$)"}),
      .other_time = filter.Add({kOtherTime}),
      .from = filter.Add({R"((?i)\b(?:von|vom)\s+(?P<v>)" + kName +
                          R"()(?P<rest>\s+(?:an|mit|über|zum|zur|zu|wegen|bezüglich|betreff|im|seit|aus|die|der|das)\b)"
                          R"(.*)?$)"}),
      .to = filter.Add({R"((?i)\ban\s+(?P<v>)" + kName +
                        R"()(?P<rest>\s+(?:von|mit|über|zum|zur|zu|wegen|bezüglich|betreff|im|seit|aus|die|der|das)\b)"
                        R"(.*)?$)"}),
      .about = filter.Add({R"((?i)(?:^|\s)(?:über|zum\s+thema|zum|zur|zu|wegen|bezüglich|betreffend)\s+)"
                           R"((?:die\s+|den\s+|das\s+|dem\s+|der\s+|eine[nm]?\s+)?(?P<v>.+?))"
                           R"((?P<rest>\s+(?:von|an|mit)\s+.*)?$)"}),
  };
}

}  // namespace

// Passes its own filter on to MailQuestionWords and SearchWords. Their patterns are added at the
// places where their members stand, since the entries of a braced list are evaluated from first to
// last.
requests::MailWords MailWords(requests::Filter& filter) {
  // polite and plain fit together: "Kannst du die Mail von Tom vorlesen?" leaves rest "die Mail
  // von Tom", and between the two halves of plain it reads "lies die Mail von Tom vor". reply
  // mentions the mail or its sender, while reply_heard gets by with "Antworte ihm". compose needs
  // a text, compose_open has none. After a bare "mit" an answer may hold a colon only before a
  // digit, so "mit komme um 10:30" is kept whole. mailbox_lead and sender_lead stay plain strings
  // and are not registered here.
  return {
      .correction = filter.Add({kCorrection}),
      .polite =
          filter.Add({R"((?i)^(?:kannst|könntest|würdest|magst)\s+du\s+(?P<rest>.+?)\s+vorlesen)" + kQuestionEnd}),
      .plain = {"lies ", " vor"},
      .questions = MailQuestionWords(filter),
      .again = filter.Add({
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?die(?:se)?\s+)" + kMail + R"((?:\s+bitte)?(?:\s+vor)?)" + kRequestEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:die\s+)?ganze\s+)" + kMail + R"(\s+vor)" + kRequestEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?P<b>sie|die)\s+(?:bitte\s+)?vor)" + kRequestEnd,
          // "Lies das nochmal vor" means whatever was said last.
          R"((?i)^lies\s+(?:mir\s+)?(?:(?P<b>sie|die)|die(?:se)?\s+)" + kMail +
              R"()\s+(?:nochmal|noch\s+mal|nochmals|noch\s+einmal)(?:\s+vor)?)" + kRequestEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:sie|die|das|die(?:se)?\s+)" + kMail +
              R"()\s+(?:ganz|komplett|vollständig)(?:\s+vor)?)" + kRequestEnd,
      }),
      .any = filter.Add({
          R"((?i)^(?:hey\s+)?(?:hab|habe)\s+ich\s+(?:noch\s+|heute\s+|schon\s+)*)"
          R"((?:(?:eine\s+)?(?P<s>neue|ungelesene)\s+)?)" +
              kMailsOrPost + R"((?:\s+(?:bekommen|gekriegt|erhalten)|\s+)" + kFrom + ")?" + kQuestionEnd,
          R"((?i)^(?:hat\s+(?:mir\s+|uns\s+)?jemand|wer\s+hat(?:\s+mir|\s+uns)?)\s+(?:was\s+)?geschrieben)" +
              kQuestionEnd,
          R"((?i)^(?:meine\s+)?)" + kMail + "s" + kQuestionEnd,
          R"((?i)^(?P<s>neue|ungelesene)\s+)" + kMailsOrPost + R"((?:\s+)" + kFrom + ")?" + kQuestionEnd,
          R"((?i)^(?:check|checke|prüf|prüfe)\s+(?:mal\s+|bitte\s+)*(?:meine\s+)?(?:(?P<s>neuen|ungelesenen)\s+)?)" +
              kMailsOrPost + kRequestEnd,
          R"((?i)^(?:schau|schaue|guck|gucke|sieh)\s+(?:mal\s+|bitte\s+)*nach\s+(?:(?P<s>neuen|ungelesenen)\s+)?)" +
              kMailsOrPost + kRequestEnd,
          kDidCome + R"((?:(?P<s>neue|ungelesene)\s+)?)" + kMailsOrPost + kCome,
          kDidCome + R"((?P<s>neue|ungelesene)\s+)" + kMailsOrPost + R"(\s+)" + kFrom + kCome,
          R"((?i)^welche\s+)" + kMail + R"(s\s+sind\s+(?:noch\s+)?(?P<s>ungelesen))" + kQuestionEnd,
          R"((?i)^(?:gibt\s+es|gibt's|gibts|ist)\s+(?:was\s+|etwas\s+)?(?:(?P<s>neue|ungelesene)s?\s+)?)" +
              kMailsOrPost + R"((?:\s+(?:da|gekommen))?(?:\s+)" + kFrom + ")?" + kQuestionEnd,
      }),
      .read = filter.Add({R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:alle\s+)?(?:die\s+|meine\s+)?)"
                          R"((?:(?P<s>neuen|ungelesenen)\s+)?)" +
                          kMail + R"(s?(?:\s+von\s+)" + kPerson + R"()?\s+vor)" + kRequestEnd}),
      .wrote = filter.Add({
          R"((?i)^was\s+hat\s+)" + kPerson + R"(\s+(?:mir\s+)?(?:per|in\s+(?:der|seiner|ihrer)(?:\s+letzten)?)\s+)" +
              kMail + R"(\s+geschrieben)" + kQuestionEnd,
          R"((?i)^was\s+(?:hat\s+)" + kPerson + R"(\s+(?:mir\s+)?geschrieben|schreibt\s+)" + kPerson + ")" +
              kQuestionEnd,
          R"((?i)^hat\s+(?:mir\s+)?)" + kPerson + R"(\s+(?:mir\s+)?(?:schon\s+)?(?:was\s+)?geschrieben)" + kQuestionEnd,
          R"((?i)^hat\s+(?:mir\s+)?)" + kPerson + R"(\s+(?:mir\s+)?(?:schon\s+)?(?:eine\s+)?)" + kMail +
              R"(\s+(?:geschickt|geschrieben|gesendet))" + kQuestionEnd,
          kDidCome + kMail + R"(s?\s+)" + kFrom + kCome,
      }),
      .latest = filter.Add({
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die\s+)?(?:letzte|neueste|aktuellste)\s+)" + kMail + R"(\s+)" +
              kFrom + R"((?:\s+vor)?)" + kEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die|meine)\s+(?:neueste|aktuellste)\s+)" + kMail +
              R"((?:\s+vor)?)" + kEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?)" + kOwnersMail + R"((?:\s+vor)?)" + kEnd,
          R"((?i)^was\s+steht\s+in\s+der\s+(?:letzten|neuesten)\s+)" + kMail + R"(\s+)" + kFrom + kEnd,
          R"((?i)^was\s+steht\s+in\s+(?:der|meiner)\s+neuesten\s+)" + kMail + kQuestionEnd,
          R"((?i)^welche\s+)" + kMail + R"(\s+(?:kam|ist)\s+(?:zuletzt|als\s+letztes?)(?:\s+(?:an|rein|gekommen))?)" +
              kQuestionEnd,
          R"((?i)^was\s+steht\s+in\s+(?P<p>(?-i:\p{Lu})[\p{L}-]{2,}?)['’]?s\s+(?:(?:letzter|neuester)\s+)?)" + kMail +
              kQuestionEnd,
      }),
      .ordinal =
          filter.Add({R"((?i)^worum\s+(?:geht\s+es|geht's|gehts|ging\s+es)\s+in\s+der\s+)" + kWhichMail + kQuestionEnd,
                      R"((?i)^(?:lies\s+(?:mir\s+)?(?:bitte\s+)?)?(?:und\s+)?(?:die\s+)?)" + kWhichMail +
                          R"((?:\s+(?:ganz|komplett|vollständig))?(?:\s+vor)?)" + kEnd,
                      R"((?i)^was\s+steht\s+in\s+der\s+)" + kWhich + R"(\s+)" + kMail + kQuestionEnd}),
      .date = filter.Add(
          {R"((?i)^wann\s+(?:kam|war)\s+die\s+(?:(?P<o>letzte)\s+)?)" + kMail + R"(\s+)" + kFrom + kQuestionEnd,
           R"((?i)^(?:und\s+)?(?:von\s+wann\s+ist|wann\s+kam|wann\s+war)\s+(?:sie|die|das|die\s+)" + kMail +
               R"(|die\s+)" + kWhichMail + ")" + kQuestionEnd}),
      .forward = filter.Add({
          R"((?i)^(?:leite|leit)\s+(?:bitte\s+)?(?:die(?:se)?\s+)" + kMail + kFromWhom + R"(|das|sie|die\s+)" +
              kWhichMail + R"()(?:\s+bitte)?(?:\s+(?:an|zu)\s+)" + kPerson + R"()?\s+weiter)" + kNote,
          R"((?i)^(?:schick|schicke)\s+(?:bitte\s+)?(?:die(?:se)?\s+)" + kMail + kFromWhom + R"(|die\s+)" + kWhichMail +
              R"()\s+(?:bitte\s+)?an\s+)" + kPerson + R"((?:\s+weiter)?)" + kNote,
          R"((?i)^(?:leite|leit)\s+(?:bitte\s+)?(?P<f>(?-i:\p{Lu})[\p{L}-]{2,}?)['’]?s\s+(?:letzte\s+)?)" + kMail +
              R"(\s+an\s+)" + kPerson + R"(\s+weiter)" + kNote,
          R"((?i)^(?:weiterleiten|leite\s+weiter)\s+an\s+)" + kPerson + kNote,
      }),
      .reply = filter.Add({
          R"((?i)^(?:antworte|antwort|beantworte)\s+(?:bitte\s+)?(?:(?:ihm|ihr|darauf)\s+per\s+)" + kMail +
              R"(|(?:auf\s+)?die(?:se)?\s+(?:)" + kWhich + R"(\s+)?)" + kMail + R"((?:\s+(?:von|vom|der|des)\s+)" +
              kPerson + ")?)" + kAnswer,
          R"((?i)^(?:antworte|antwort)\s+(?:bitte\s+)?auf\s+die\s+)" + kFrom + kAnswer,
          R"((?i)^(?:antworte|antwort)\s+(?:bitte\s+)?auf\s+)" + kOwnersMail + kAnswer,
          R"((?i)^(?:antworte|antwort)\s+(?:bitte\s+)?)" + kPerson + R"(\s+auf\s+(?:die|ihre|seine)\s+(?:letzte\s+)?)" +
              kMail + kAnswer,
      }),
      .reply_heard =
          filter.Add({R"((?i)^(?:antworte|antwort)(?:\s+bitte)?(?:\s+(?P<pr>ihm|ihr|denen)|\s+darauf|)"
                      R"(\s+auf\s+die\s+)" +
                          kWhich + ")?" + kAnswer,
                      R"((?i)^(?:antworte|antwort)\s+(?:bitte\s+)?(?:(?P<pr>ihm|ihr|denen)\s+)?)" + kAnswered,
                      "(?i)^" + kWrite + "(?:(?:(?P<pr>ihm|ihr|denen)|" + kPerson + R"()\s+)?zurück)" + kAnswer}),
      .compose = filter.Add({
          "(?i)^(?:" + kWrite + ")?" + kAMail + R"(\s+an\s+)" + kPerson + kSubject + kText,
          "(?i)^" + kTell + kPerson + R"(\s+)" + kByMail + kSubject + kText,
          "(?i)^" + kWish + kPerson + R"(\s+)" + kByMail + kToWrite + kText,
          "(?i)^" + kWish + kAMail + R"(\s+an\s+)" + kPerson + kToWrite + kText,
      }),
      .compose_open = filter.Add({
          "(?i)^" + kWrite + kAMail + R"((?:\s+an\s+)" + kPerson + ")?" + kSubject + kRequestEnd,
          "(?i)^" + kWrite + kPerson + R"(\s+)" + kByMail + kSubject + kRequestEnd,
          "(?i)^" + kAMail + R"(\s+an\s+)" + kPerson + "(?:" + kToWrite + ")?" + kRequestEnd,
          "(?i)^" + kAMail + kToWrite + kRequestEnd,
          "(?i)^" + kWish + kAMail + kToWrite + kEnd,
          "(?i)^" + kWish + kPerson + R"(\s+)" + kByMail + kToWrite + kEnd,
          "(?i)^" + kWish + kAMail + R"(\s+an\s+)" + kPerson + kToWrite + kEnd,
      }),
      .task = filter.Add({"(?i)^" + kMail + R"(\s+an\s+)" + kPerson + kToWrite + kRequestEnd}),
      // The last dot is no part of the search, unless it ends a date, and neither is "bekommen".
      .search = filter.Add(
          {R"((?i)^(?P<c>wie\s*viele)\s+(?P<u>(?:ungelesene|neue)\s+)?)" + kMail +
               R"(s?\s+(?P<rest>(?:von|vom|an)\s+.+?)\s+(?:hab|habe)\s+ich(?:\s+(?:bekommen|erhalten|gekriegt))?)" +
               kQuestionEnd,
           R"((?i)^(?:hat\s+(?:mir|uns)\s+(?:schon\s+|heute\s+)*jemand|wer\s+hat\s+(?:mir|uns)(?:\s+was|\s+etwas)?)\s+)"
           R"((?P<rest>(?:wegen|über|zum|zur|bezüglich)\s+.+?)\s+(?:geschrieben|gemailt|geschickt))" +
               kQuestionEnd,
           R"((?i)^(?:(?:such|suche|find|finde|zeig|zeige)\s+(?:mir\s+)?(?:bitte\s+)?(?:mal\s+)?)"
           R"((?:nach\s+)?(?:alle(?:n)?\s+|die\s+|meine(?:n)?\s+)?(?P<u>ungelesenen?\s+)?)" +
               kMail + R"(s?|(?P<c>wie\s*viele)\s+(?P<u>(?:ungelesene|neue)\s+)?)" + kMail +
               R"(s?\s+(?:hab|habe)\s+ich|(?:hab|habe)\s+ich\s+(?:eine?\s+)?)" + kMail +
               R"(s?|gibt\s+es\s+(?:eine?\s+)?)" + kMail +
               R"(s?)\b\s*(?P<rest>.*?\d\.\d{1,2}\.|.*?)(?:\s*\b(?:bekommen|erhalten|gekriegt|bitte))*)" + kEnd}),
      .criteria = SearchWords(filter),
      .second_command = filter.Add({kSecondCommand}),
      .several_people = filter.Add(requests::SeveralNames("und")),
      .names_mail = filter.Add({"(?i)mail"}),
      .follow_up = filter.Add({"(?i)^und |^lies|nächste"}),
      .unread = {"ungelesen"},
      .this_mail = "diese",
      .mailbox_lead = R"((?:im|in|auf|aus)\s+(?:(?:dem|der|meine[mr]|unsere[mr])\s+)?)"
                      R"((?:(?:postfach|mailkonto|konto)\s+(?:vom\s+|von\s+der\s+)?)?)",
      .sender_lead = R"((?:von|vom|über|aus)\s+(?:(?:dem|der|meine[mr]?|unsere[mr])\s+)?)"
                     R"((?:(?:postfach|mailkonto|konto)\s+(?:vom\s+|von\s+der\s+)?)?)",
      .clauses = {"dass", "ob"},
  };
}

}  // namespace kesp::lang::de
