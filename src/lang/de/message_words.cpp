/*
 * Supplies the German patterns for chat messages: asking what is new, reading aloud, marking as
 * read, reacting, and tying people to accounts. Sentence patterns are glued together from shared
 * string pieces, then two functions add them to the caller's filter and return the results as
 * tables. Named groups carry the parts a request needs out of a match. The strings are initialised
 * from top to bottom, so a piece has to stay above the patterns that use it.
 */
#include "lang/de/emoji.h"
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

// The noun is optional and outside the group, so "zweite Nachricht" and "zweite" both capture
// "zweite".
const std::string kWhich =
    R"((?P<o>(?:erste|zweite|dritte|vierte|fünfte|sechste|siebte|achte|neunte|zehnte|letzte)n?|vorletzte)(?:\s+nachricht)?)";
// Has to stay a single group, because some users put "?" right behind it to make the whole word
// optional.
const std::string kNew = R"((?P<s>neuen?|ungelesenen?|offenen?))";

// Where the adjective is optional, the space after it is \s*, since "meine\s+" has already taken
// the only space in "meine Nachrichten". The group s occurs in several alternatives, so the regex
// engine must accept a repeated name.
const std::string kMine = R"((?i)^(?:hey\s+)?(?:was\s+(?:hab|habe)\s+ich\s+(?:noch\s+)?(?:an|für)\s+)" + kNew +
                          R"(\s+nachrichten|(?:welche|wie\s*viele)\s+)" + kNew +
                          R"(?\s*nachrichten\s+(?:hab|habe)\s+ich(?:\s+noch)?|)" +
                          R"((?:hab|habe)\s+ich\s+nachrichten|zeig(?:e)?\s+(?:mir\s+)?(?:bitte\s+)?(?:die|meine)\s+)" +
                          kNew + R"(?\s*nachrichten|)" + R"((?:was|welche)\s+sind\s+meine\s+)" + kNew +
                          R"(?\s*nachrichten|meine\s+)" + kNew + R"(?\s*nachrichten))" + kEnd;

// May match nothing. Each filler takes its own trailing space, so patterns add none after it.
const std::string kAlready = R"((?:(?:schon|heute|noch|mal|nochmal|inzwischen|bei\s+(?:mir|uns))\s+)*)";

// The "hat ... geschrieben" pattern limits (?i) to its first words, because a second name word
// must start with a capital: "Hat Anna Berg geschrieben?" captures both words, while in "Hat Anna
// schon geschrieben?" the lower-case "schon" stays out of the name. "Wer hat geschrieben?" matches
// with no person captured.
const std::vector<std::string> kAny = {
    R"((?i)^(?:hey\s+)?(?:hab|habe)\s+ich\s+(?:noch\s+)?(?P<s>neue|ungelesene|offene)\s+nachrichten)"
    R"((?:\s+(?:von|auf|bei|über|im|in)\s+(?P<p>.+?))?)" +
        kQuestionEnd,
    R"((?i)^(?:gibt\s+es|gibt's|gibts)\s+(?:was\s+)?(?P<s>neue|ungelesene)s?\s+nachrichten)"
    R"((?:\s+(?:von|auf|bei)\s+(?P<p>.+?))?)" +
        kQuestionEnd,
    R"((?i)^(?:hey\s+)?(?:hab\s+ich|habe\s+ich|gibt\s+es|gibt's|gibts)\s+(?:eine\s+)?nachricht(?:en)?\s+von\s+)" +
        kPerson + kQuestionEnd,
    R"(^(?i:hey\s+)?(?i:hat)\s+(?P<p>(?:(?:die|der|das)\s+)?[\p{L}.-]+(?:\s+\p{Lu}[\p{L}.-]*)?)\s+)"
    R"((?:(?:mir|schon|noch|wieder|was|etwas)\s+)*(?:geschrieben|geantwortet))" +
        kQuestionEnd,
    R"((?i)^(?:hat\s+(?:mir|uns)\s+(?:schon\s+)?(?P<p>jemand)|wer\s+hat(?:\s+(?:mir|uns))?)\s+)"
    R"((?:(?:schon|noch|was|etwas)\s+)*(?:geschrieben|geantwortet))" +
        kQuestionEnd,
    R"((?i)^(?:hat\s+)" + kPerson + R"(\s+sich|hat\s+sich\s+)" + kAlready + kPerson + R"(|wer\s+hat\s+sich)\s+)" +
        kAlready + "gemeldet" + kQuestionEnd,
    R"((?i)^(?:hab|habe)\s+ich\s+(?:was|etwas)\s+verpasst)" + kQuestionEnd,
};

// The account is the front of a compound: "SMS-Nachrichten" captures "SMS" without the hyphen. At
// least one letter must touch the noun, so plain "die Nachrichten" doesn't match here. Without the
// noun, "SMS" needs "neue" or "ungelesene" before it.
const std::vector<std::string> kReadAccount = {
    R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die\s+|meine\s+)?(?P<a>[\p{L}]+?)-?nachrichten\s+vor)" + kRequestEnd,
    R"((?i)^(?:hey\s+)?(?:(?:hab|habe)\s+ich|gibt\s+es|gibt['’]?s)\s+(?:noch\s+)?)"
    R"((?:(?P<s>neue|ungelesene|offene)\s+)?(?P<a>[\p{L}]+?)-?nachrichten)" +
        kQuestionEnd,
    R"((?i)^(?:hey\s+)?(?:(?:hab|habe)\s+ich|gibt\s+es|gibt['’]?s)\s+(?:eine?\s+)?)"
    R"((?P<s>neue|ungelesene)\s+(?P<a>sms|whatsapps?))" +
        kQuestionEnd,
    R"((?i)^(?:was\s+(?:gibt\s+es|gibt['’]?s)\s+neues|was\s+ist\s+neu|(?:gibt\s+es|gibt['’]?s|(?:hab|habe)\s+ich)\s+)"
    R"((?:was|etwas)\s+neues)\s+(?:auf|bei)\s+(?P<a>[\p{L}-]+))" +
        kQuestionEnd,
};

// The leading space is inside the optional part, so leaving it out leaves no gap to match.
const std::string kOnAccount = R"((?:\s+(?:auf|über|per|via|bei|in)\s+(?P<a>[\p{L}-]+(?:\s+[\p{L}-]+)?))?)";
// Not captured, as it names the listener and not the sender.
const std::string kToUs = R"((?:\s+(?:mir|uns))?)";

// What only a chat is called, so that nobody asks for a file: "in der Familiengruppe".
const std::string kInGroup = R"((?:im|in\s+(?:der|dem|unserer|unserem|meiner|meinem))\s+)"
                             R"((?P<p>[\p{L}-]*(?:gruppe|chat)|(?:gruppe|chat)\s+[\p{L}\d-]+(?:\s+[\p{L}\d-]+)?))";

// These have no word for "last", which is what separates them from kLatest. The final one takes a
// group chat in place of a person.
const std::vector<std::string> kLately = {
    R"((?i)^was\s+hat\s+)" + kPerson + kToUs + kOnAccount + R"(\s+geschrieben)" + kQuestionEnd,
    R"((?i)^was\s+(?:gibt(?:['’]?s|\s+es)\s+neues\s+(?:vo[mn]|beim?)|schreibt)\s+)" + kPerson + kOnAccount +
        kQuestionEnd,
    R"((?i)^gibt(?:['’]?s|\s+es)\s+(?:was|etwas)\s+neues\s+(?:vo[mn]|beim?)\s+)" + kPerson + kQuestionEnd,
    R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?vor\s*,?\s+was\s+)" + kPerson + kToUs + R"(\s+geschrieben\s+hat)" + kEnd,
    R"((?i)^was\s+(?:steht|gibt(?:['’]?s|\s+es)\s+neues|ist\s+neu|ist\s+los)\s+)" + kInGroup + kQuestionEnd,
};

// "Was hat Anna zuletzt geschrieben?" needs its time word, but "die Nachricht von Anna" counts as
// the latest even without "letzte", because it is singular.
const std::vector<std::string> kLatest = {
    R"((?i)^was\s+hat\s+)" + kPerson + kToUs + R"(\s+(?:zuletzt|als\s+letztes|eben|gerade|vorhin))" + kOnAccount +
        R"(\s+geschrieben)" + kQuestionEnd,
    R"((?i)^(?:lies\s+(?:mir\s+)?(?:bitte\s+)?die|was\s+steht\s+in\s+der)\s+)"
    R"((?:(?:letzte|neueste)n?\s+)?nachricht\s+vo[mn]\s+)" +
        kPerson + R"((?:\s+vor)?)" + kEnd,
};

// The group all includes the space after "alle", so it is good for testing presence, not for
// comparing text.
const std::string kRead = R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?P<all>alle\s+)?(?:die\s+|meine\s+)?)" + kNew +
                          R"(?\s*nachrichten(?:\s+vo[mn]\s+)" + kPerson + R"()?\s+vor)" + kRequestEnd;

// "alles" and "alle Nachrichten" capture neither person nor account, which is how they differ from
// the narrower forms.
const std::string kMarkRead = R"((?i)^markier(?:e)?\s+(?:(?:alles|alle\s+nachrichten)|die\s+nachrichten\s+von\s+)" +
                              kPerson + R"(|(?:die\s+)?(?P<a>[\p{L}]+?)-?nachrichten)\s+als\s+gelesen)" + kRequestEnd;

// The last pattern has no (?i), so the name must begin with a capital: "Anna ist anna_b auf SMS"
// gives p "Anna", h "anna_b" and a "SMS".
const std::vector<std::string> kLink = {
    R"((?i)^(?P<p>.+?)\s+ist\s+(?:derselbe|dieselbe|der\s+gleiche|die\s+gleiche)\s+wie\s+(?P<h>.+?)\s+)"
    R"((?:auf|bei|in)\s+(?P<a>.+?))" +
        kRequestEnd,
    R"((?i)^(?P<h>\S+(?:\s+\S+)?)\s+(?:auf|bei)\s+(?P<a>.+?)\s+ist\s+(?P<p>.+?))" + kRequestEnd,
    R"(^(?P<p>\p{Lu}\S*(?:\s+\p{Lu}\S*)?)\s+ist\s+(?P<h>\S+(?:\s+\S+)?)\s+(?:auf|bei)\s+(?P<a>.+?))" + kRequestEnd,
};

// The name is matched lazily so that the genitive ending stays outside it: "Annas Nachricht" gives
// "Anna", and "Klaus' Nachricht" gives "Klaus".
const std::vector<std::string> kWhose = {
    R"((?i)^(?:die|der|diese|dieser)\s+nachricht(?:\s+(?:von|vom)\s+(?P<p>.+))?$)",
    R"((?i)^(?P<p>ihre|seine)r?\s+(?:letzte\s+)?nachricht$)",
    R"((?i)^(?P<p>[\p{L}.-]+?(?:\s+[\p{L}.-]+?)?)(?:s|'s|’s|'|’)\s+(?:letzte\s+)?nachricht$)",
};

// One to three words made of letters alone.
const std::string kEmojiWords = R"([\p{L}]+(?:\s+[\p{L}]+){0,2})";
// After "und" an article or at least two words are required; after "mit" a single word will do.
// The article is part of the captured text.
const std::string kArticle = "(?:einem|einer|einen|nem|ner|ein|eine)";

// "Wir brauchen Luftballons und Konfetti" ends in no emoji.
const std::string kTrailingEmoji = R"((?i)\s*,?\s+(?:(?:und\s+)?mit\s+(?P<e>)" + kArticle + R"(?\s*)" + kEmojiWords +
                                   R"()|und\s+(?P<e>)" + kArticle + R"(\s+)" + kEmojiWords +
                                   R"()|und\s+(?P<n>[\p{L}]+(?:\s+[\p{L}]+){1,2})))" + kRequestEnd;

}  // namespace

// Adds to the filter, so call it once per filter and read sentences with that same one. Designated
// initialisers must follow the order in which the struct declares its members, so new entries
// can't go just anywhere. In joined, the greedy first group splits at the last preposition: "Anna
// von der Arbeit auf SMS" gives "Anna von der Arbeit" and "SMS". The emoji table is held by
// address and must outlive the result.
requests::MessageWords MessageWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .mine = filter.Add({kMine}),
      .any = filter.Add(kAny),
      .read = filter.Add({kRead}),
      .read_account = filter.Add(kReadAccount),
      .lately = filter.Add(kLately),
      .latest = filter.Add(kLatest),
      .again = filter.Add(
          {R"((?i)^lies\s+(?:mir\s+)?(?:die\s+)?)" + kWhich +
               R"(\s+(?:nochmal|noch\s+mal|nochmals|noch\s+einmal)(?:\s+vor)?)" + kRequestEnd,
           R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?die\s+(?P<o>(?:erste|zweite|dritte|vierte|fünfte|sechste|siebte|achte|neunte|zehnte|)"
           R"(letzte|neueste|vorletzte|nächste))\s+nachricht\s+vor)" +
               kRequestEnd}),
      .react = filter.Add({R"((?i)^reagier(?:e)?\s+(?:(?:bei|auf)\s+(?P<x>.+?)\s+)?mit\s+(?P<e>.+?))" + kRequestEnd}),
      .mark_read = filter.Add({kMarkRead}),
      .summarize = filter.Add({R"((?i)^fass\s+(?:mir\s+)?(?:das|die)\s+(?:dokument|datei|pdf)\s+von\s+)" + kPerson +
                               R"(\s+zusammen)" + kRequestEnd}),
      .link = filter.Add(kLink),
      .unlink =
          filter.Add({R"((?i)^vergiss\s+die\s+verknüpfung(?:\s+(?:von|mit|zu)\s+)" + kPerson + ")?" + kRequestEnd}),
      .default_network = filter.Add(
          {R"((?i)^(?:schreib|schreibe)\s+)" + kPerson +
           R"(\s+(?:ab\s+(?:jetzt|sofort)(?:\s+immer)?|immer|künftig|in\s+zukunft)\s+(?:per|über|via|mit|auf)\s+(?P<a>.+?))" +
           kRequestEnd}),
      .send_emoji = filter.Add(
          {R"((?i)^(?:schick|schicke)\s+)" + kPerson + R"(\s+(?:einen|ein|eine|nen|ne)\s+(?P<e>.+?))" + kRequestEnd,
           R"((?i)^(?:schick|schicke)\s+(?:einen|ein|eine|nen|ne)\s+(?P<e>.+?)\s+an\s+)" + kPerson + kRequestEnd,
           R"((?i)^(?:antworte|antwort)\s+)" + kPerson + R"(\s+mit\s+(?:einem|einer|nem|ner)\s+(?P<e>.+?))" +
               kRequestEnd}),
      .thank = filter.Add({R"((?i)^(?:sag|sage|schreib|schreibe)\s+(?:(?:der|dem|bitte|mal)\s+)*)" + kPerson +
                           R"(\s+(?P<t>danke|dankeschön|vielen\s+dank))" + kRequestEnd}),
      .ordinal = filter.Add({R"((?i)^(?:die|der|den)\s+)" + kWhich + "$"}),
      .whose = filter.Add(kWhose),
      .question = filter.Add({R"(\?$)", R"((?i)\bnicht\b)", R"((?i)^(?:schreib|schick|sag|frag|antwort)e?\s)",
                              R"((?i)^(?:hey\s*,?\s+)?(?:was|we[rnm]|wessen|wie|wo|wohin|woher|wann|)"
                              R"(warum|wieso|weshalb|welche[rmns]?)\s)"}),
      .names = NameWords(filter),
      .joined = filter.Add({R"((?i)^(?P<p>.+)\s+(?:von|vom|auf|bei|über|via|per|in|im)\s+(?P<a>.+)$)"}),
      .unread = {"ungelesen", "offen"},
      .scopes = {"neuen", "ungelesenen"},
      .emoji = &Emoji(),
  };
}

// Unlike the other patterns, lead and tail are returned as plain regex text and not added to the
// filter. The lead needs a preposition or a bare "eine" or "ne", and ends in a space; the tail may
// be empty, so "per SMS" and "per SMS-Nachricht" both fit around the same name.
requests::ViaWords ViaWords(requests::Filter& filter) {
  return {
      .trailing_emoji = filter.Add({kTrailingEmoji}),
      .message = filter.Add({R"((?i)\s(?:dass|daß|ob)\s)"}),
      .lead = R"((?:(?:von|vom|über|ueber|via|auf|aus|mit|per)\s+)"
              R"((?:(?:das|der|dem|den|mein|meinem|meiner|meinen|unser|unserem|unserer|unseren)\s+)?|(?:eine|ne)\s+))",
      .tail = "(?:[ -]?(?:konto|nummer|nachricht))?",
      .emoji = &Emoji(),
  };
}

}  // namespace kesp::lang::de
