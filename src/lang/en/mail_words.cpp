#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kMail = "e-?mail";
const std::string kAnyMails = "(?:e-?)?mails?";
const std::string kParty = "(?P<p>" + kPerson + "?)";
const std::string kFrom = R"(\s+from\s+)" + kParty;
const std::string kNew = R"((?:(?P<s>new|unread)\s+)?)";
const std::string kWhich = "(?P<o>first|second|third|fourth|fifth|last|next)";
const std::string kText = R"((?:\s*[:,]\s*(?P<rest>.+)|\s+(?P<rest>(?:that|whether)\s+.+))$)";

const std::string kMonth = "(?:january|february|march|april|may|june|july|august|september|october|november|december)";

// What follows a month is taken with it, so that "March 3" is not read as all of March.
const std::string kWhen =
    R"((?i)\b(?:from\s+|in\s+)?(?:today|yesterday|(?:this|last)\s+(?:week|month|year)|(?:in\s+)?)" + kMonth +
    R"((?:\s+\d+(?:st|nd|rd|th)?)?|)"
    R"(since\s+(?:yesterday|last\s+week|monday|tuesday|wednesday|thursday|friday|saturday|sunday)|)"
    R"((?:in\s+)?the\s+(?:last|past)\s+(?:\d+|two|three|four|five|six|seven|eight|nine|ten|fourteen|thirty)\s+)"
    R"((?:days|weeks))\b)";

const std::string kOtherTime =
    R"((?i)\b(?:since|until|before|after|ago|days?|weeks?|months?|years?|hours?|)" + kMonth + R"()\b)";

requests::MailSearchWords SearchWords(requests::Filter& filter) {
  return {
      .when = filter.Add({"(?P<v>" + kWhen + ")"}),
      .attachment = filter.Add(
          {R"((?i)\bwith\s+(?:an?\s+)?(?:attachments?|(?P<v>pdf|excel|word)(?:\s+(?:file|attachment))?)\b)"}),
      .unread = filter.Add({R"((?i)\bunread\b)"}),
      .subject = filter.Add({R"((?i)\b(?:with\s+(?:the\s+)?subject|subject)\s+(?P<v>.+?))"
                             R"((?P<rest>\s+(?:from|to|with|since)\s+.*)?$)"}),
      .other_time = filter.Add({kRecent, kOtherTime}),
      .from = filter.Add(
          {R"((?i)\bfrom\s+(?P<v>)" + kPerson + R"(?)(?P<rest>\s+(?:to|with|about|regarding|on|since|in)\b.*)?$)"}),
      .to = filter.Add(
          {R"((?i)\bto\s+(?P<v>)" + kPerson + R"(?)(?P<rest>\s+(?:from|with|about|regarding|on|since|in)\b.*)?$)"}),
      .about = filter.Add({R"((?i)\b(?:about|regarding|re|on)\s+(?:the\s+|a\s+|an\s+)?(?P<v>.+?))"
                           R"((?P<rest>\s+(?:from|to|with)\s+.*)?$)"}),
  };
}

}  // namespace

requests::MailWords MailWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .questions = MailQuestionWords(filter),
      .any =
          filter.Add({R"((?i)^(?:hey\s+)?(?:do\s+i\s+have|have\s+i\s+got|are\s+there|is\s+there|any)\s+(?:any\s+)?)" +
                      kNew + kAnyMails + "(?:" + kFrom + ")?" + kQuestionEnd}),
      .read = filter.Add({R"((?i)^read\s+(?:me\s+)?(?:please\s+)?(?:all\s+)?(?:of\s+)?(?:my\s+|the\s+)?)" + kNew +
                          kAnyMails + "(?:" + kFrom + ")?" + kRequestEnd}),
      .latest = filter.Add({R"((?i)^(?:read\s+(?:me\s+)?(?:the\s+)?(?:last|latest|newest)\s+)" + kMail + kFrom +
                            R"(|what\s+did\s+)" + kParty + R"(\s+(?:)" + kMail +
                            R"(\s+me|write\s+in\s+(?:the|his|her|their)\s+(?:last\s+)?)" + kMail + "))" + kEnd}),
      .again = filter.Add({R"((?i)^read\s+(?:me\s+)?(?:it|that|the\s+(?:whole\s+)?)" + kMail + R"(|this\s+)" + kMail +
                           R"()\s+(?:again|in\s+full|out)?)" + kRequestEnd}),
      .ordinal = filter.Add({R"((?i)^(?:read\s+(?:me\s+)?)?(?:and\s+)?(?:the\s+)?)" + kWhich + R"((?:\s+(?:one|)" +
                             kMail + R"())?(?:\s+in\s+full)?)" + kEnd}),
      .date = filter.Add({R"((?i)^(?:and\s+)?(?:when\s+was\s+(?:it|that|that\s+one|the\s+)" + kMail +
                          R"()\s+sent|what(?:'s|\s+is)\s+the\s+date\s+of\s+(?:it|that|that\s+one|the\s+)" + kWhich +
                          R"(\s+one)))" + kQuestionEnd}),
      .forward = filter.Add({R"((?i)^forward\s+(?:it|that|this|the\s+)" + kMail + R"(|this\s+)" + kMail + R"(|the\s+)" +
                             kWhich + R"((?:\s+(?:one|)" + kMail + R"())?)\s+to\s+)" + kParty +
                             R"((?:\s*[:,]\s*(?P<rest>.+))?)" + kRequestEnd}),
      .reply =
          filter.Add({R"((?i)^(?:reply|answer|respond)\s+(?:(?:to\s+)?(?:the|this|that)\s+(?:)" + kWhich + R"(\s+)?)" +
                      kMail + R"(|(?:to\s+)?(?:him|her|them)\s+by\s+)" + kMail + R"(|by\s+)" + kMail + ")" + kText}),
      .compose = filter.Add({
          R"((?i)^(?:write|send|compose)\s+(?:an?\s+)?)" + kMail + R"(\s+to\s+)" + kParty +
              R"((?:\s+(?:with\s+(?:the\s+)?subject|subject)\s+(?P<s>[^:,]+?))?)" + kText,
          R"((?i)^)" + kMail + R"(\s+)" + kParty + kText,
      }),
      .search = filter.Add({R"((?i)^(?:(?:search|find|look\s+for|show\s+me)\s+(?:for\s+)?(?:all\s+|the\s+|my\s+)?)"
                            R"((?P<u>unread\s+)?)" +
                            kAnyMails + R"(|(?P<c>how\s+many)\s+(?P<u>unread\s+)?)" + kAnyMails +
                            R"(\s+(?:do\s+i\s+have|did\s+i\s+get)|(?:do\s+i\s+have|is\s+there)\s+an?\s+)" + kMail +
                            R"()\b\s*(?P<rest>.*?)\s*[.?!]?$)"}),
      .criteria = SearchWords(filter),
      .several_people = filter.Add(requests::SeveralNames("and")),
      .unread = "unread",
      .read_aloud = "read",
      .next = "next",
      .follow_up = "and ",
      .this_mail = "this",
      .clauses = {"that", "whether"},
  };
}

}  // namespace kesp::lang::en
