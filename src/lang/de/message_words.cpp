#include "lang/de/emoji.h"
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kPerson;

const std::string kPersonHere = "(?P<t>" + kPerson + ")";
const std::string kWhich =
    R"((?P<o>erste|ersten|zweite|zweiten|dritte|dritten|vierte|vierten|fünfte|fünften|letzte|letzten|vorletzte))"
    R"((?:\s+nachricht)?)";
const std::string kNew = R"((?P<s>neuen|ungelesenen|offenen))";

const std::string kMine = R"((?i)^(?:hey\s+)?(?:was\s+(?:hab|habe)\s+ich\s+(?:noch\s+)?(?:an|für)\s+)" + kNew +
                          R"(\s+nachrichten|welche\s+)" + kNew +
                          R"(?\s*nachrichten\s+(?:hab|habe)\s+ich(?:\s+noch)?|)" +
                          R"((?:was|welche)\s+sind\s+meine\s+)" + kNew + R"(?\s*nachrichten|meine\s+)" + kNew +
                          R"(?\s*nachrichten)\s*[?.!]?$)";

const std::vector<std::string> kAny = {
    R"((?i)^(?:hey\s+)?(?:hab|habe)\s+ich\s+(?:noch\s+)?(?P<s>neue|ungelesene|offene)\s+nachrichten)"
    R"((?:\s+(?:von|auf|bei|über|im|in)\s+(?P<t>.+?))?\s*\??$)",
    R"((?i)^(?:gibt\s+es|gibt's|gibts)\s+(?:was\s+)?(?P<s>neue|ungelesene)s?\s+nachrichten)"
    R"((?:\s+(?:von|auf|bei)\s+(?P<t>.+?))?\s*\??$)",
};

const std::string kRead = R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?P<all>alle\s+)?(?:die\s+|meine\s+)?)" + kNew +
                          R"(?\s*nachrichten(?:\s+von\s+)" + kPersonHere + R"()?\s+vor\s*[.!]?$)";

const std::string kMarkRead = R"((?i)^markier(?:e)?\s+(?:(?:alles|alle\s+nachrichten)|die\s+nachrichten\s+von\s+)" +
                              kPersonHere + R"(|(?:die\s+)?(?P<a>[\p{L}]+?)-?nachrichten)\s+als\s+gelesen\s*[.!]?$)";

const std::vector<std::string> kLink = {
    R"((?i)^(?P<p>.+?)\s+ist\s+(?:derselbe|dieselbe|der\s+gleiche|die\s+gleiche)\s+wie\s+(?P<h>.+?)\s+)"
    R"((?:auf|bei|in)\s+(?P<v>.+?)\s*[.!]?$)",
    R"((?i)^(?P<h>\S+(?:\s+\S+)?)\s+(?:auf|bei)\s+(?P<v>.+?)\s+ist\s+(?P<p>.+?)\s*[.!]?$)",
    R"(^(?P<p>\p{Lu}\S*(?:\s+\p{Lu}\S*)?)\s+ist\s+(?P<h>\S+(?:\s+\S+)?)\s+(?:auf|bei)\s+(?P<v>.+?)\s*[.!]?$)",
};

const std::string kEmojiWords = R"([\p{L}]+(?:\s+[\p{L}]+){0,2})";
const std::string kArticle = "(?:einem|einer|einen|nem|ner|ein|eine)";

// "Wir brauchen Luftballons und Konfetti" ends in no emoji.
const std::string kTrailingEmoji = R"((?i)\s*,?\s+(?:(?:und\s+)?mit\s+(?P<e>)" + kArticle + R"(?\s*)" + kEmojiWords +
                                   R"()|und\s+(?P<e>)" + kArticle + R"(\s+)" + kEmojiWords +
                                   R"()|und\s+(?P<n>[\p{L}]+(?:\s+[\p{L}]+){1,2}))\s*[.!]?$)";

}  // namespace

requests::MessageWords MessageWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .mine = filter.Add({kMine}),
      .any = filter.Add(kAny),
      .read = filter.Add({kRead}),
      .read_account = filter.Add(
          {R"((?i)^lies\s+(?:mir\s+)?(?:bitte\s+)?(?:die\s+|meine\s+)?(?P<a>[\p{L}]+?)-?nachrichten\s+vor\s*[.!]?$)"}),
      .latest = filter.Add({R"((?i)^was\s+hat\s+)" + kPersonHere +
                            R"(\s+(?:zuletzt|als\s+letztes|eben|gerade|vorhin)\s+geschrieben\s*\??$)"}),
      .again = filter.Add({R"((?i)^lies\s+(?:mir\s+)?(?:die\s+)?)" + kWhich +
                           R"(\s+(?:nochmal|noch\s+mal|nochmals|noch\s+einmal)(?:\s+vor)?\s*[.!]?$)"}),
      .react = filter.Add({R"((?i)^reagier(?:e)?\s+(?:(?:bei|auf)\s+(?P<x>.+?)\s+)?mit\s+(?P<e>.+?)\s*[.!]?$)"}),
      .mark_read = filter.Add({kMarkRead}),
      .summarize = filter.Add({R"((?i)^fass\s+(?:mir\s+)?(?:das|die)\s+(?:dokument|datei|pdf)\s+von\s+)" + kPersonHere +
                               R"(\s+zusammen\s*[.!]?$)"}),
      .link = filter.Add(kLink),
      .unlink =
          filter.Add({R"((?i)^vergiss\s+die\s+verknüpfung(?:\s+(?:von|mit|zu)\s+)" + kPersonHere + R"()?\s*[.!]?$)"}),
      .default_network =
          filter.Add({R"((?i)^(?:schreib|schreibe)\s+)" + kPersonHere +
                      R"(\s+ab\s+(?:jetzt|sofort)\s+(?:immer\s+)?(?:per|über|via|mit|auf)\s+(?P<v>.+?)\s*[.!]?$)"}),
      .send_emoji = filter.Add(
          {R"((?i)^(?:schick|schicke)\s+)" + kPersonHere + R"(\s+(?:einen|ein|eine|nen|ne)\s+(?P<e>.+?)\s*[.!]?$)"}),
      .ordinal = filter.Add({R"((?i)^(?:die|der|den)\s+)" + kWhich + "$"}),
      .question = filter.Add({R"(\?$)", R"((?i)^(?:hey\s*,?\s+)?(?:was|we[rnm]|wessen|wie|wo|wohin|woher|wann|)"
                                        R"(warum|wieso|weshalb|welche[rmns]?)\s)"}),
      .names = {.times = filter.Add({kRecent}), .followers = kAfterNames},
      .joined = filter.Add({R"((?i)^(?P<t>.+)\s+(?:von|vom|auf|bei|über|via|per|in|im)\s+(?P<u>.+)$)"}),
      .unread = {"ungelesen", "offen"},
      .scopes = {"neuen", "ungelesenen"},
      .emoji = &Emoji(),
  };
}

requests::ViaWords ViaWords(requests::Filter& filter) {
  return {
      .trailing_emoji = filter.Add({kTrailingEmoji}),
      .identity_lead = R"((?:von|vom|über|ueber|via|aus|mit|per)\s+)"
                       R"((?:(?:der|dem|den|meinem|meiner|meinen|unserem|unserer|unseren)\s+)?)",
      .emoji = &Emoji(),
  };
}

}  // namespace kesp::lang::de
