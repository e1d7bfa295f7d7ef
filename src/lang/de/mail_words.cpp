#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kParty = "(?P<p>" + kPerson + "?)";
const std::string kFrom = R"((?:von|vom)\s+)" + kParty;
const std::string kWhich = "(?P<o>(?:erste|zweite|dritte|vierte|fünfte|letzte|nächste)n?|vorletzte)";
const std::string kThisOrWhich =
    "(?:die\\s+" + kMail + "|diese\\s+" + kMail + "|das|sie|die\\s+" + kWhich + "(?:\\s+" + kMail + ")?)";
const std::string kSubject = R"((?:\s+(?:mit\s+(?:dem\s+)?betreff|betreff)\s+(?P<s>[^:,]+?))?)";
const std::string kText = R"((?:\s*[:,]\s*(?P<rest>.+)|\s+(?P<rest>(?:dass|ob)\s+.+))$)";
const std::string kNote = R"((?:\s*[:,]\s*(?P<rest>.+))?\s*[.!]?$)";

const std::string kMonth =
    "(?:januar|februar|märz|maerz|april|mai|juni|juli|august|september|oktober|november|dezember)";
const std::string kCount = R"((?:\d+|zwei|drei|vier|fünf|sechs|sieben|acht|neun|zehn|vierzehn|dreißig))";

const std::string kWhen = R"((?i)\b(?:(?:(?:aus|von|in|im)\s+der\s+)?(?:heute|gestern|vorgestern|)"
                          R"((?:diese|dieser|letzte|letzten|letzter|vergangene|vergangenen|vorige|vorigen)\s+woche|)"
                          R"((?:diesen|diesem|letzten|letztem|vergangenen|vorigen)\s+monat|)"
                          R"((?:dieses|diesem|letztes|letztem|vergangenes|vergangenem|letzten)\s+jahr|)"
                          R"((?:im\s+|vom\s+|aus\s+dem\s+|vor\s+dem\s+)?)" +
                          kMonth +
                          R"((?:\s+\d{4})?|seit\s+(?:gestern|vorgestern|letzter\s+woche|letztem\s+monat|)"
                          R"(montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag|)" +
                          kCount + R"(\s+(?:tagen|wochen))|(?:in\s+den\s+)?(?:letzten|vergangenen)\s+)" + kCount +
                          R"(\s+(?:tage|tagen|wochen))\b|(?:seit|seit\s+dem|am|vom|vor\s+dem)\s+\d{1,2}\.\s*)" +
                          R"((?:\d{1,2}\.(?:\d{2,4}\b)?|)" + kMonth + R"((?:\s+\d{4})?\b)))";

const std::string kOtherTime =
    R"((?i)\b(?:seit|bis|vor|ab|stunden|tagen?|wochen|monaten?|jahren?|)" + kMonth + R"()\b|\b\d{1,2}\.(?:\s|$))";

requests::MailSearchWords SearchWords(requests::Filter& filter) {
  return {
      .when = filter.Add({"(?P<v>" + kWhen + ")"}),
      .attachment = filter.Add({R"((?i)\bmit\s+(?:einem\s+|dem\s+)?(?:anhang|anhängen|anhaengen|)"
                                R"((?P<v>pdf|excel|word)(?:-datei|-anhang)?)\b)"}),
      .unread = filter.Add({R"((?i)\bungelesenen?\b)"}),
      .label = filter.Add({R"((?i)\b(?:im\s+ordner|mit\s+(?:dem\s+)?label|unter)\s+)"
                           R"((?P<v>[\p{L}\d-]+(?:\s+[\p{L}\d-]+)?)$)"}),
      .subject = filter.Add({R"((?i)\b(?:mit\s+(?:dem\s+)?betreff|zum\s+betreff|betreff)\s+(?P<v>.+?))"
                             R"((?P<rest>\s+(?:von|an|mit|seit|aus|im)\s+.*)?$)"}),
      .other_time = filter.Add({kRecent, kOtherTime}),
      .from =
          filter.Add({R"((?i)\b(?:von|vom)\s+(?P<v>)" + kPerson +
                      R"(?)(?P<rest>\s+(?:an|mit|über|zum|zur|zu|wegen|bezüglich|betreff|im|seit|aus|die|der|das)\b)"
                      R"(.*)?$)"}),
      .to = filter.Add({R"((?i)\ban\s+(?P<v>)" + kPerson +
                        R"(?)(?P<rest>\s+(?:von|mit|über|zum|zur|zu|wegen|bezüglich|betreff|im|seit|aus|die|der|das)\b)"
                        R"(.*)?$)"}),
      .about = filter.Add({R"((?i)(?:^|\s)(?:über|zum\s+thema|zum|zur|zu|wegen|bezüglich|betreffend)\s+)"
                           R"((?:die\s+|den\s+|das\s+|dem\s+|der\s+|eine[nm]?\s+)?(?P<v>.+?))"
                           R"((?P<rest>\s+(?:von|an|mit)\s+.*)?$)"}),
  };
}

}  // namespace

requests::MailWords MailWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .questions = MailQuestionWords(filter),
      .any = filter.Add({
          R"((?i)^(?:hey\s+)?(?:hab|habe)\s+ich\s+(?:noch\s+)?(?:(?P<s>neue|ungelesene)\s+)?)" + kMailsOrPost +
              R"((?:\s+)" + kFrom + ")?" + kQuestionEnd,
          R"((?i)^(?:gibt\s+es|gibt's|gibts|ist)\s+(?:was\s+|etwas\s+)?(?:(?P<s>neue|ungelesene)s?\s+)?)" +
              kMailsOrPost + R"((?:\s+(?:da|gekommen))?(?:\s+)" + kFrom + ")?" + kQuestionEnd,
      }),
      .read = filter.Add({R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:alle\s+)?(?:die\s+|meine\s+)?)"
                          R"((?:(?P<s>neuen|ungelesenen)\s+)?)" +
                          kMail + R"(s?(?:\s+von\s+)" + kParty + R"()?\s+vor)" + kRequestEnd}),
      .wrote = filter.Add({R"((?i)^was\s+hat\s+)" + kParty + R"(\s+(?:mir\s+)?(?:per\s+)" + kMail +
                           R"(\s+|in\s+(?:der|seiner|ihrer)\s+(?:letzten\s+)?)" + kMail + R"(\s+)?geschrieben)" +
                           kQuestionEnd}),
      .latest =
          filter.Add({R"((?i)^(?:lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die\s+)?(?:letzte|neueste|aktuellste)\s+)" + kMail +
                      R"(\s+)" + kFrom + R"((?:\s+vor)?|was\s+steht\s+in\s+der\s+(?:letzten|neuesten)\s+)" + kMail +
                      R"(\s+)" + kFrom + R"()\s*[.!?]?$)"}),
      .again = filter.Add({
          R"((?i)^lies\s+(?:mir\s+)?(?:die\s+)?ganze\s+)" + kMail + R"(\s+vor)" + kRequestEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:sie|die|das|die\s+)" + kMail + R"(|diese\s+)" + kMail +
              R"()\s+(?:nochmal|noch\s+mal|nochmals|noch\s+einmal|ganz|komplett|vollständig)(?:\s+vor)?)" + kRequestEnd,
      }),
      .ordinal = filter.Add({R"((?i)^(?:lies\s+(?:mir\s+)?(?:bitte\s+)?)?(?:und\s+)?(?:die\s+)?)" + kWhich +
                             R"((?:\s+)" + kMail + R"()?(?:\s+(?:ganz|komplett|vollständig))?(?:\s+vor)?\s*[.!?]?$)"}),
      .date = filter.Add({R"((?i)^(?:und\s+)?(?:von\s+wann\s+ist|wann\s+kam|wann\s+war)\s+(?:sie|die|das|die\s+)" +
                          kMail + R"(|die\s+)" + kWhich + R"((?:\s+)" + kMail + R"()?))" + kQuestionEnd}),
      .forward = filter.Add({
          R"((?i)^(?:leite|leit)\s+(?:bitte\s+)?)" + kThisOrWhich + R"(\s+(?:an|zu)\s+)" + kParty + R"(\s+weiter)" +
              kNote,
          R"((?i)^(?:weiterleiten|leite\s+weiter)\s+an\s+)" + kParty + kNote,
      }),
      .reply = filter.Add({R"((?i)^(?:antworte|antwort|beantworte)\s+(?:bitte\s+)?(?:(?:ihm|ihr|darauf)\s+per\s+)" +
                           kMail + R"(|(?:auf\s+)?(?:die|diese)\s+(?:)" + kWhich + R"(\s+)?)" + kMail +
                           R"((?:\s+von\s+)" + kParty + ")?)" + kText}),
      .reply_pronoun = filter.Add({R"((?i)^(?:antworte|antwort)\s+(?:bitte\s+)?(?P<pr>ihm|ihr|denen))" + kText}),
      .compose = filter.Add({
          R"((?i)^(?:schreib|schreibe|schick|schicke|sende)\s+(?:bitte\s+)?(?:mal\s+)?(?:eine?\s+|ne\s+)?)" + kMail +
              R"(\s+an\s+)" + kParty + kSubject + kText,
          R"((?i)^(?:schreib|schreibe|schick|schicke)\s+(?:bitte\s+)?)" + kParty + R"(\s+(?:eine?\s+|ne\s+))" + kMail +
              kSubject + kText,
      }),
      // The last dot is no part of the search, unless it ends a date.
      .search = filter.Add({R"((?i)^(?:(?:such|suche|find|finde|zeig|zeige)\s+(?:mir\s+)?(?:bitte\s+)?(?:mal\s+)?)"
                            R"((?:nach\s+)?(?:alle(?:n)?\s+|die\s+|meine(?:n)?\s+)?(?P<u>ungelesenen?\s+)?)" +
                            kMail + R"(s?|(?P<c>wie\s*viele)\s+(?P<u>ungelesene\s+)?)" + kMail +
                            R"(s?\s+(?:hab|habe)\s+ich|(?:hab|habe)\s+ich\s+(?:eine?\s+)?)" + kMail +
                            R"(s?|gibt\s+es\s+(?:eine?\s+)?)" + kMail +
                            R"(s?)\b\s*(?P<rest>.*?\d\.\d{1,2}\.|.*?)\s*[.?!]?$)"}),
      .criteria = SearchWords(filter),
      .several_people = filter.Add(requests::SeveralNames("und")),
      .unread = "ungelesen",
      .read_aloud = "lies",
      .next = "nächste",
      .follow_up = "und ",
      .this_mail = "diese",
      .clauses = {"dass", "ob"},
  };
}

}  // namespace kesp::lang::de
