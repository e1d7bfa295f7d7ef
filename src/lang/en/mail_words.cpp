#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;
using requests::kName;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kEmail = "e-?mail";
const std::string kMails = kMail + "s?";
const std::string kFrom = R"(\s+from\s+)" + kPerson;
const std::string kNew = R"((?:(?P<s>new|unread)\s+)?)";
const std::string kWhich = "(?P<o>first|second|third|fourth|fifth|last|next)";
const std::string kWhichOne = kWhich + R"((?:\s+(?:one|)" + kEmail + "))?";
const std::string kSubject = R"((?:\s+(?:with\s+(?:the\s+)?subject|subject)\s+(?P<s>[^:,]+?))?)";
const std::string kText = R"((?:\s*[:,]\s*(?P<rest>.+)|\s+(?P<rest>(?:that|whether)\s+.+))$)";

const std::string kMonth = "(?:january|february|march|april|may|june|july|august|september|october|november|december)";

// What follows a month is taken with it, so that "March 3" is not read as all of March.
const std::string kWhen =
    R"((?:(?:(?:from|in|over|within|during)\s+)?(?:the\s+)?(?:today|yesterday|(?:this|last)\s+(?:week|month|year)|)" +
    kMonth +
    R"((?:\s+\d+(?:st|nd|rd|th)?)?|)"
    R"((?:last|past)\s+(?:\d+|two|three|four|five|six|seven|eight|nine|ten|fourteen|thirty)\s+(?:days|weeks))|)"
    R"(since\s+(?:yesterday|last\s+week|)" +
    kAnyWeekday + "))";

const std::string kOtherTime =
    R"((?i)\b(?:since|until|before|after|ago|today|yesterday|tonight|days|weeks|months|years|)" + kAnyWeekday + "|" +
    kMonth + R"(|(?:this|last|past|next)\s+(?:\S+\s+)?(?:week|weekend|month|year|night))\b)";

requests::MailSearchWords SearchWords(requests::Filter& filter) {
  return {
      .when = filter.Add({R"((?i)\b(?P<v>)" + kWhen + R"()\b)"}),
      .attachment = filter.Add(
          {R"((?i)\bwith\s+(?:an?\s+)?(?:attachments?|(?P<v>pdf|excel|word)(?:\s+(?:file|attachment))?)\b)"}),
      .unread = filter.Add({R"((?i)\bunread\b)"}),
      .subject = filter.Add({R"((?i)\b(?:with\s+(?:the\s+)?subject|subject)\s+(?P<v>.+?))"
                             R"((?P<rest>\s+(?:from|to|with|since)\s+.*)?$)"}),
      .other_time = filter.Add({kOtherTime}),
      .from = filter.Add(
          {R"((?i)\bfrom\s+(?P<v>)" + kName + R"()(?P<rest>\s+(?:to|with|about|regarding|on|since|in)\b.*)?$)"}),
      .to = filter.Add(
          {R"((?i)\bto\s+(?P<v>)" + kName + R"()(?P<rest>\s+(?:from|with|about|regarding|on|since|in)\b.*)?$)"}),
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
                      kNew + kMails + "(?:" + kFrom + ")?" + kQuestionEnd}),
      .read = filter.Add({R"((?i)^read\s+(?:me\s+)?(?:please\s+)?(?:all\s+)?(?:of\s+)?(?:my\s+|the\s+)?)" + kNew +
                          kMails + "(?:" + kFrom + ")?" + kRequestEnd}),
      .latest = filter.Add({
          R"((?i)^read\s+(?:me\s+)?(?:the\s+)?(?:last|latest|newest)\s+)" + kEmail + kFrom + kEnd,
          R"((?i)^what\s+did\s+)" + kPerson + R"(\s+(?:)" + kEmail +
              R"(\s+me|write\s+in\s+(?:the|his|her|their)\s+(?:last\s+)?)" + kEmail + ")" + kEnd,
      }),
      .again = filter.Add({R"((?i)^read\s+(?:me\s+)?(?:it|that|(?:the|the\s+whole|this)\s+)" + kEmail +
                           R"()\s+(?:again|in\s+full|out)?)" + kRequestEnd}),
      .ordinal = filter.Add(
          {R"((?i)^(?:read\s+(?:me\s+)?)?(?:and\s+)?(?:the\s+)?)" + kWhichOne + R"((?:\s+in\s+full)?)" + kEnd}),
      .date = filter.Add({
          R"((?i)^(?:and\s+)?when\s+was\s+(?:it|that|that\s+one|the\s+)" + kEmail + R"()\s+sent)" + kQuestionEnd,
          R"((?i)^(?:and\s+)?what(?:'s|\s+is)\s+the\s+date\s+of\s+(?:it|that|that\s+one|the\s+)" + kWhich +
              R"(\s+one))" + kQuestionEnd,
      }),
      .forward = filter.Add({R"((?i)^forward\s+(?:it|that|this|(?:the|this)\s+)" + kEmail + R"(|the\s+)" + kWhichOne +
                             R"()\s+to\s+)" + kPerson + R"((?:\s*[:,]\s*(?P<rest>.+))?)" + kRequestEnd}),
      .reply = filter.Add({R"((?i)^(?:reply|answer|respond)\s+(?:(?:to\s+)?(?:the|this|that)\s+(?:)" + kWhich +
                           R"(\s+)?)" + kEmail + R"(|(?:(?:to\s+)?(?:him|her|them)\s+)?by\s+)" + kEmail + ")" + kText}),
      .compose = filter.Add({
          R"((?i)^(?:write|send|compose)\s+(?:an?\s+)?)" + kEmail + R"(\s+to\s+)" + kPerson + kSubject + kText,
          "(?i)^" + kEmail + R"(\s+)" + kPerson + kText,
      }),
      .search = filter.Add({R"((?i)^(?:(?:search|find|look\s+for|show\s+me)\s+(?:for\s+)?(?:all\s+|the\s+|my\s+)?)"
                            R"((?P<u>unread\s+)?)" +
                            kMails + R"(|(?P<c>how\s+many)\s+(?P<u>unread\s+)?)" + kMails +
                            R"(\s+(?:do\s+i\s+have|did\s+i\s+get)|(?:do\s+i\s+have|is\s+there)\s+an?\s+)" + kEmail +
                            R"()\b\s*(?P<rest>.*?)(?:\s*\bplease)?)" + kEnd}),
      .criteria = SearchWords(filter),
      .second_command = filter.Add({kSecondCommand}),
      .several_people = filter.Add(requests::SeveralNames("and")),
      .names_mail = filter.Add({"(?i)^read|mail"}),
      .follow_up = filter.Add({"(?i)^and |next"}),
      .unread = {"unread"},
      .this_mail = "this",
      .clauses = {"that", "whether"},
  };
}

}  // namespace kesp::lang::en
