/*
 * Builds the German phrases for questions about mail: what is new, what a mail or its attachment
 * says, and which address or number of a person stands in one. Pieces for mail, sender and place
 * are joined into larger patterns, with Overview and Fact each making a list of them.
 * MailQuestionWords gives them to the filter and returns one table, with FactKind in it as the
 * function that sorts a caught fact word. What a pattern catches leaves it under a group name,
 * such as f for the fact word and q for the question that follows a command to look.
 */
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

// The s is added to the end of the text of kMail, so alternatives in kMail must be held in a
// group, or only the last would get the plural.
const std::string kMails = kMail + "s";
const std::string kFrom = R"((?:von|vom)\s+)" + kPerson;
// The place as it follows "wichtiges" or "neu": before the plural only "meinen" or "den" will do,
// and one of them is required.
const std::string kInMailbox = R"((?:in\s+(?:meinen|den)\s+)" + kMails + R"(|im\s+(?:postfach|posteingang)))";
// Wider than kInMailbox because it goes with "schau" and the like: "in meine Mails" and bare "in
// Mails" count as well.
const std::string kWhere = R"((?:in\s+(?:(?:den|die|meinen?)\s+)?)" + kMails + R"(|im\s+(?:postfach|posteingang)))";
// Optional and with its own trailing space, so article and noun still join when it matches
// nothing; the n covers "der letzten Mail".
const std::string kNewest = R"((?:(?:letzte|neueste|aktuelle|jüngste)n?\s+)?)";
const std::string kAttachment = "(?:anhang|anlage|pdf|dokument)";
// The leading space is inside the option, so "im Anhang" may stand alone. Otherwise it takes "der
// Mail von Anna" or only "von Anna"; the sender behind the mail may be missing too.
const std::string kOfMail =
    R"((?:\s+(?:(?:in\s+)?(?:der|dieser|seiner|ihrer)\s+)" + kMail + R"((?:\s+)" + kFrom + ")?|" + kFrom + "))?";
// A mark or "und" is required between the command and the question, "sag mir" is not. In " und sag
// mir, wann kommt sie" it takes everything up to "wann", so the question group begins with the
// question word.
const std::string kAndTellMe = R"((?:\s*[,:–-]\s*|\s+und\s+)(?:(?:sag|erzähl|verrat)\s+mir\s*,?\s*)?)";

// FactKind sorts these words, so the two have to be kept in step: a new word ending in "nummer"
// becomes "phone" there unless it is caught earlier, and one it does not know gives an empty kind.
const std::string kFact =
    "(?P<f>adresse|anschrift|postadresse|postanschrift|telefonnummer|handynummer|mobilnummer|festnetznummer|rufnummer|"
    "nummer|faxnummer|iban|bankverbindung|kontonummer|kundennummer|vertragsnummer|rechnungsnummer|auftragsnummer|"
    "steuernummer|website|webseite)";

// "schau in meinen Mails nach", behind a question that would otherwise be anybody's.
const std::string kLookInMails =
    R"((?:\s*[,.?!]\s*|\s+)(?:(?:schau|such|guck|sieh)\w*\s+(?:mal\s+|bitte\s+|doch\s+)*(?:in|bei)\s+(?:den|meinen)\s+)" +
    kMails + R"((?:\s+nach)?|laut\s+(?:den|meinen)\s+)" + kMails +
    R"(|(?:das\s+)?steht\s+(?:bestimmt\s+)?in\s+(?:den|meinen)\s+)" + kMails + R"(|aus\s+(?:den|meinen)\s+)" + kMails +
    ")" + kEnd;

// Each pattern runs from the start of the sentence to kQuestionEnd or kRequestEnd. None of them
// catches a sender, so a question about one person's mail needs a phrase of its own elsewhere.
std::vector<std::string> Overview() {
  const std::string latest =
      R"((?:(?:neue[nrs]?|(?:neueste|letzte|aktuelle|aktuellste|jüngste|heutige|eingegangene)[nr]?)\s+)?)";
  // Used twice in the "was ist … gekommen" pattern, once before the verb and once after it, both
  // optional: "Was ist heute reingekommen?" needs no mention of mail.
  const std::string by_mail = R"((?:an\s+)" + kMailsOrPost + R"(|per\s+)" + kMail + ")";
  return {
      R"((?i)^(?:und\s+)?(?:was|welche)\s+(?:sind|waren)\s+(?:denn\s+)?(?:so\s+)?(?:meine\s+|die\s+)?)" + latest +
          kMailsOrPost + R"((?:\s+(?:von\s+heute|heute|im\s+postfach|im\s+posteingang))?)" + kQuestionEnd,
      R"((?i)^(?:zeig|zeige|nenn|nenne|sag)\s+(?:mir\s+)?(?:mal\s+|bitte\s+)*(?:meine|die)\s+)" + latest +
          kMailsOrPost + R"((?:\s+(?:von\s+heute|an))?)" + kRequestEnd,
      R"((?i)^was\s+(?:ist|kam|sind|gab\s+es)\s+(?:denn\s+)?(?:so\s+|heute\s+)?(?:)" + by_mail + R"(\s+)?(?:neu\s+)?)" +
          R"((?:reingekommen|hereingekommen|angekommen|eingegangen|gekommen|eingetrudelt)(?:\s+)" + by_mail +
          R"()?(?:\s+heute)?)" + kQuestionEnd,
      R"((?i)^was\s+(?:liegt|ist|steht|gibt's|gibt\s+es)\s+(?:denn\s+)?(?:alles\s+|so\s+)?(?:neu(?:es)?\s+)?)"
      R"((?:im|in\s+meinem)\s+(?:postfach|posteingang|mail-?postfach|mail-?eingang))" +
          kQuestionEnd,
      R"((?i)^welche\s+(?P<i>wichtigen\s+|neuen\s+)?)" + kMails +
          R"(\s+(?:gibt\s+es|hab\s+ich|habe\s+ich|sind\s+(?:da|neu|gekommen|reingekommen))(?:\s+(?:neu|heute))?)"
          R"((?:\s+(?:bekommen|gekriegt|erhalten))?)" +
          kQuestionEnd,
      R"((?i)^(?:gibt\s+es|gibt's|gibts|habe?\s+ich|hab\s+ich|sind\s+da|kam(?:en)?)\s+)"
      R"((?:irgendwelche\s+|neue\s+|heute\s+)?(?P<i>wichtigen?)\s+(?:neuen?\s+)?)" +
          kMails + R"((?:\s+(?:dabei|gekommen|da|heute))?)" + kQuestionEnd,
      R"((?i)^(?:ist|gibt\s+es|gibt's|gibts|kam)\s+(?:heute\s+)?(?:etwas|was)\s+(?P<i>wichtiges)\s+(?:)" + kInMailbox +
          R"((?:\s+dabei)?|(?:per|als)\s+)" + kMail + ")" + kQuestionEnd,
      R"((?i)^welche\s+)" + kMails + R"(\s+sind\s+(?:heute\s+)?(?P<i>wichtig))" + kQuestionEnd,
      R"((?i)^was\s+(?:ist|gibt's|gibt\s+es)\s+(?:(?P<i>wichtig(?:es)?)|neu(?:es)?)\s+)" + kInMailbox + kQuestionEnd,
      R"((?i)^(?:fass|fasse)\s+(?:mir\s+)?(?:bitte\s+)?(?:meine|die)\s+(?:neuen\s+|letzten\s+)?)" + kMails +
          R"(\s+zusammen)" + kRequestEnd,
      R"((?i)^(?:gib|mach)\s+mir\s+(?:bitte\s+)?(?:einen|ein)\s+(?:kurzen\s+|kurzes\s+)?)"
      R"((?:überblick|briefing|zusammenfassung)\s+(?:über|zu|von)\s+(?:meine(?:n)?|den|die)\s+(?:neuen\s+)?)" +
          kMails + kRequestEnd,
      R"((?i)^(?:mail-?überblick|mail-?briefing|postfach-?überblick))" + kRequestEnd,
  };
}

// The first and third patterns are plain questions and demand kLookInMails at the end; the second
// opens with an order to search, so there the mails may go unmentioned.
std::vector<std::string> Fact() {
  // In "Such mir die Telefonnummer von Anna aus meinen Mails raus", f is "Telefonnummer" and the
  // optional tail takes the words from "aus" on; "Finde die IBAN von Anna" matches without it.
  return {
      R"((?i)^(?:was|wie)\s+(?:ist|lautet|war)\s+(?:die|seine|ihre)\s+)" + kFact + R"(\s+(?:von|vom|der|des|bei)\s+)" +
          kPerson + kLookInMails,
      R"((?i)^(?:such|suche|find|finde|hol|schau|guck)\s+(?:mir\s+)?(?:mal\s+|bitte\s+)*(?:in\s+(?:den|meinen)\s+)" +
          kMails + R"(\s+)?(?:nach\s+)?(?:der|die|den)\s+)" + kFact + R"(\s+(?:von|vom|der|des|bei)\s+)" + kPerson +
          R"((?:\s+(?:aus|in)\s+(?:den|meinen)\s+)" + kMails +
          R"((?:\s+(?:raus|heraus|nach))?)?(?:\s+(?:raus|heraus))?)" + kEnd,
      R"((?i)^(?:welche|was\s+für\s+eine)\s+)" + kFact + R"(\s+hat\s+)" + kPerson + kLookInMails,
  };
}

// Compares with lower-case text, so the word must be lowered before the call: "IBAN" as typed
// would pass no test here and give an empty kind.
std::string_view FactKind(std::string_view word) {
  if (word.contains("adresse") || word.contains("anschrift")) return "address";
  // Must come before the test for "nummer", which would make "kontonummer" a phone number.
  if (word == "iban" || word == "bankverbindung" || word == "kontonummer") return "iban";
  // Without this loop "kundennummer" or "rechnungsnummer" would reach the last line and come back
  // as "phone".
  for (const std::string_view own : {"kunden", "vertrags", "rechnungs", "auftrags", "steuer"}) {
    if (word.starts_with(own)) return "";
  }
  // What is left by now and ends in "nummer", from plain "nummer" to "faxnummer", counts as a
  // phone; "website" and "webseite" fall through to empty.
  return word.ends_with("nummer") ? "phone" : "";
}

}  // namespace

// The designators have to follow the order of the members in the struct, as C++ demands, and the
// filter.Add calls run in that same order. NameWords gets the same filter at the end.
requests::MailQuestionWords MailQuestionWords(requests::Filter& filter) {
  // share_suffix keeps the question in its first, unnamed group: "Was steht im Anhang, und schick
  // es mir aufs Handy" leaves "Was steht im Anhang". look_in_mails wants q to begin with a
  // question word, while look_and_ask, which names a sender, takes whatever follows the joint. In
  // in_mail_from the group p includes an article and ends at the first small word after the name:
  // "laut der Mail von der Stadtwerke GmbH ist" gives "der Stadtwerke GmbH".
  return {
      .share_suffix = filter.Add({R"((?i)^(.+?)\s*(?:,\s*|\s+)(?:und\s+)?(?:schick|sende|leg)\s+)"
                                  R"((?:sie|es|das|die|ihn|den)\s+(?:mir\s+)?(?:bitte\s+)?)"
                                  R"((?:(?:aufs|auf\s+(?:mein|das)|an\s+mein)\s+(?:handy|telefon|smartphone|iphone))?)"
                                  R"((?:\s+mir)?)" +
                                  kRequestEnd}),
      .mail_word = filter.Add({R"((?i)\b(?:(?:e-?)?mails?|postfach|posteingang)\b)"}),
      .overview = filter.Add(Overview()),
      .read_whole = filter.Add({
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die|der)\s+(?:)" + kMail + R"(\s+)?)" + kFrom +
              R"(\s+(?:ganz|komplett|vollständig)(?:\s+vor)?)" + kRequestEnd,
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?die\s+)" + kFrom + R"(\s+vor)" + kRequestEnd,
      }),
      .read_from = filter.Add({
          R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:mal\s+)?(?:die\s+)?)" + kMail + R"(\s+)" + kFrom + R"(\s+vor)" +
              kRequestEnd,
          R"((?i)^(?:was\s+(?:steht|stand)|worum\s+(?:geht\s+es|geht's|gehts|ging\s+es))\s+)"
          R"(in\s+(?:der|seiner|ihrer)\s+)" +
              kMail + R"(\s+)" + kFrom + kQuestionEnd,
      }),
      .fact = filter.Add(Fact()),
      .look_and_ask =
          filter.Add({R"((?i)^(?:schau|guck|sieh|check|lies)\s+(?:dir\s+)?)"
                      R"((?:mal\s+|bitte\s+|kurz\s+|nach\s+)*(?:in\s+)?(?:die|der)\s+)" +
                      kNewest + kMail + R"(\s+)" + kFrom + R"((?:\s+nach)?)" + kAndTellMe + "(?P<q>.+?)" + kEnd}),
      .look_in_mails =
          filter.Add({R"((?i)^(?:(?:schau|guck|sieh|such|check)e?\s+(?:mir\s+)?(?:mal\s+|bitte\s+|doch\s+|kurz\s+)*)" +
                      kWhere + R"((?:\s+nach)?|(?:(?:kannst|könntest|würdest)\s+du\s+)?(?:mal\s+|bitte\s+|kurz\s+)*)" +
                      kWhere + R"(\s+(?:mal\s+)?(?:nach(?:schauen|sehen|gucken)|suchen)))" + kAndTellMe +
                      R"((?P<q>(?:(?:bis\s+|ab\s+)?wann|was|wo|wohin|wie|wer|ob|warum|welche[rsnm]?)\b.+?))" + kEnd}),
      .wants = filter.Add({R"((?i)^was\s+(?:will|möchte|wollte|schreibt|meint|fragt)\s+)" + kPerson +
                           R"(\s+(?:(?:denn\s+)?von\s+mir\s+)?(?:in\s+(?:der|seiner|ihrer)\s+)" + kNewest + kMail +
                           R"(|per\s+)" + kMail + R"()(?:\s+von\s+mir)?)" + kQuestionEnd}),
      .look_attachment = filter.Add({R"((?i)^(?:schau|guck|sieh|check)\s+(?:dir\s+)?(?:mal\s+|bitte\s+|kurz\s+)*)"
                                     R"((?:in\s+)?(?:den|die|das)\s+(?:anhänge|)" +
                                     kAttachment + ")" + kOfMail + "(?:" + kAndTellMe + "(?P<q>.+?))?" + kEnd}),
      .in_attachment = filter.Add({R"((?i)^was\s+(?:steht|ist)\s+(?:denn\s+)?(?:im|in\s+dem|in\s+der)\s+)" +
                                   kAttachment + kOfMail + kQuestionEnd}),
      .question_word = filter.Add({R"((?i)^(?:wann|was|wo|wohin|wie|wer|welche[rsnm]?|bis\s+wann|ab\s+wann|)"
                                   R"(um\s+wie\s+viel\s+uhr|ob|muss|soll|kann|gibt|steht|ist|sind)\b)"}),
      // A party begins with a capital letter, so only the words around it may be written either way.
      .in_mail_from = filter.Add({R"(\b(?i:in|laut|aus|nach|anhang|anlage|pdf)\s+(?i:der|seiner|ihrer)\s+)"
                                  R"((?i:(?:letzten|neuesten|aktuellen|jüngsten)\s+)?(?i:e-?mail|mail)\s+)"
                                  R"((?i:von|vom)\s+(?P<p>(?:(?:der|dem|den|die)\s+)?\p{Lu}[\p{L}.'’&-]*)"
                                  R"((?:\s+(?:\p{Lu}[\p{L}.'’&-]*|GmbH|AG|KG|e\.V\.)){0,3}))"}),
      .in_mail = filter.Add({R"((?i)\b(?:(?:in|laut|aus)\s+(?:der|dieser|dem)\s+)" + kMail +
                             R"(|(?:im|in\s+dem|in\s+der|laut\s+dem)\s+(?:anhang|anlage|pdf))\b)"}),
      .document = filter.Add({R"((?i)\b(?:anhang|anhänge|anlage|pdf|dokument|brief|schreiben|bescheid)\b)"}),
      .attachment_question = "Was steht im Anhang?",
      .share_before_attachment = true,
      .fact_kind = FactKind,
      .question_start = filter.Add(
          {R"((?i)^(?:(?:bis\s+|ab\s+)?wann|um\s+wie\s*viel\s+uhr|was|wo|wie|welche[rsnm]?|wer|hat|haben|ist|sind|gibt|gab|steht|kommt|)"
           R"(kam|wurde|habe|hab)\b.*\S)"}),
      .no_mail = filter.Add(
          {R"((?i)\b(?:nachrichten\s+(?:oder|und)\s+(?:e-?)?mails|mails\s+(?:oder|und)\s+nachrichten)\b)",
           R"((?i)^wie\s+(?:schreib|schick|send|lösch|mach|kann|soll|geht)\w*\s+(?:man|ich|eine?|das)\b)",
           R"((?i)^(?:wo|was)\s+habe?\s+(?:ich|wir)\s+.*\b(?:hingelegt|notiert|aufgeschrieben|gelassen)\b)"}),
      .answered = filter.Add({R"((?i)^(?:hat|haben)\s+.+\s+(?:schon\s+|bereits\s+|inzwischen\s+|mittlerweile\s+)?)"
                              R"((?:auf\s+.+\s+|wegen\s+.+\s+)?(?:geantwortet|zurückgeschrieben|reagiert))" +
                              kQuestionEnd}),
      .business =
          filter.Add({R"((?i)\b(?:[\p{L}-]*(?:angebot|bestellung|buchung|kündigung|lieferung|mahnung|paket|rechnung|)"
                      R"(ticket|vertrag)|liefertermin|lieferdatum|sendung|angebots|auftragsbestätigung|)"
                      R"(auftrag|tracking|zahlung|reservierung|bestätigung|termin|antwort|einladung|flug)\b)"}),
      .named_party = filter.Add({R"(\b(?:von|vom|bei|für|der|des|mit)\s+(?:(?:der|den|dem|die)\s+)?\p{Lu})"}),
      .overview_words = {"was",         "welche",       "welcher",       "sind",         "waren",      "ist",
                         "gibt",        "gibt's",       "gibts",         "es",           "denn",       "so",
                         "mal",         "bitte",        "mir",           "meine",        "meinen",     "mein",
                         "die",         "der",          "den",           "und",          "noch",       "alle",
                         "alles",       "da",           "heute",         "im",           "in",         "an",
                         "von",         "neu",          "neue",          "neuen",        "neuer",      "neues",
                         "neueste",     "neuesten",     "aktuell",       "aktuelle",     "aktuellen",  "aktuellste",
                         "aktuellsten", "letzte",       "letzten",       "jüngste",      "jüngsten",   "heutige",
                         "heutigen",    "eingegangene", "eingegangenen", "e-mail",       "e-mails",    "email",
                         "emails",      "mail",         "mails",         "post",         "postfach",   "posteingang",
                         "zeig",        "zeige",        "sag",           "nenn",         "nenne",      "liegt",
                         "steht",       "kam",          "gekommen",      "reingekommen", "angekommen", "eingegangen"},
      .names = NameWords(filter),
  };
}

}  // namespace kesp::lang::de
