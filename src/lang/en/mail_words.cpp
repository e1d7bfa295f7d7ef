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
const std::string kWhich = "(?P<o>first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|last|next)";
const std::string kWhichOne = kWhich + R"((?:\s+(?:one|)" + kEmail + "))?";
const std::string kSubject = R"((?:\s+(?:with\s+(?:the\s+)?subject|subject)\s+(?P<s>[^:,]+?))?)";
const std::string kFromWhom = R"((?:\s+from\s+(?P<f>)" + kName + "))?";
const std::string kText = R"((?:\s*[:,]\s*(?P<rest>.+)|)"
                          R"(\s+(?:saying|telling\s+(?:him|her|them)|(?:and|with)\s+the\s+text)\s*:?\s+(?P<rest>.+)|)"
                          R"(\s+(?P<rest>(?:that|whether)\s+.+))$)";
// "Reply with yes"; "to the email with the photos: …" tells which email.
const std::string kAnswer =
    "(?:" + kText + R"(|\s+with(?:\s*:\s*(?P<rest>.+)|\s+(?P<rest>(?:[^:]|:\d)+))$|)" + kRequestEnd + ")";

// How an answer begins that follows without a mark: "Reply to her thanks"
const std::string kAnswered = R"((?P<rest>(?:thanks|thank\s+you|yes|no\s+thanks|okay|ok|sure|great|sorry|see\s+you|)"
                              R"(i|i'm|i'll|we|we'll)\b.*|no)$)";

const std::string kWrite = R"((?:please\s+|(?:can|could|would)\s+you\s+(?:please\s+)?|i\s+(?:want|need|would\s+like|)"
                           R"()to\s+|i'd\s+like\s+to\s+)?(?:write|send|compose)\s+)";
const std::string kAnEmail = R"((?:an?\s+)?(?:new\s+|quick\s+|short\s+)?)" + kEmail;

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
      .to = filter.Add({R"((?i)\b(?:sent\s+)?to\s+(?P<v>)" + kName +
                        R"()(?P<rest>\s+(?:from|with|about|regarding|on|since|in)\b.*)?$)"}),
      .about = filter.Add({R"((?i)\b(?:about|regarding|re|on)\s+(?:the\s+|a\s+|an\s+)?(?P<v>.+?))"
                           R"((?P<rest>\s+(?:from|to|with)\s+.*)?$)"}),
  };
}

}  // namespace

requests::MailWords MailWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .polite = filter.Add({R"((?i)^(?:can|could|would|will)\s+you\s+(?:please\s+)?(?P<rest>(?:check|read)\s+.+?))"
                            R"((?:\s+please)?)" +
                            kQuestionEnd}),
      .questions = MailQuestionWords(filter),
      .again = filter.Add({
          R"((?i)^read\s+(?:me\s+)?(?:it|that)\s+(?:again|in\s+full|out))" + kRequestEnd,
          R"((?i)^read\s+(?P<b>it|that)(?:\s+to\s+me)?)" + kRequestEnd,
          R"((?i)^read\s+(?:me\s+)?(?:the|the\s+whole|this|that)\s+)" + kEmail +
              R"((?:\s+(?:again|in\s+full|out|to\s+me))?)" + kRequestEnd,
      }),
      .any = filter.Add({
          R"((?i)^(?:hey\s+)?(?:do\s+i\s+have|have\s+i\s+got|did\s+i\s+get|are\s+there|is\s+there|any)\s+(?:any\s+)?)" +
              kNew + kMails + "(?:" + kFrom + R"(|\s+today)?)" + kQuestionEnd,
          R"((?i)^(?:do\s+i\s+have|have\s+i\s+got|did\s+i\s+get|is\s+there)\s+an?\s+(?P<s>new|unread)\s+)" + kEmail +
              "(?:" + kFrom + ")?" + kQuestionEnd,
          R"((?i)^(?:did|has|have)\s+(?:any\s+|an?\s+|the\s+)?)" + kNew + kMails +
              R"(\s+(?:come(?:\s+in)?|arrived?)(?:\s+today)?)" + kQuestionEnd,
          R"((?i)^(?P<s>new|unread)\s+)" + kMails + "(?:" + kFrom + ")?" + kQuestionEnd,
          R"((?i)^check\s+(?:my\s+|the\s+|for\s+)?)" + kNew + kMails + kRequestEnd,
      }),
      .read = filter.Add({R"((?i)^read\s+(?:me\s+)?(?:please\s+)?(?:all\s+)?(?:of\s+)?(?:my\s+|the\s+)?)" + kNew +
                          kMails + "(?:" + kFrom + ")?" + kRequestEnd}),
      .wrote = filter.Add({
          R"((?i)^what\s+did\s+)" + kPerson + R"(\s+write(?:\s+(?:to\s+)?me)?)" + kQuestionEnd,
          R"((?i)^(?:did\s+i\s+get|have\s+i\s+got)\s+an\s+)" + kEmail + kFrom + kQuestionEnd,
          R"((?i)^(?:did|has)\s+(?:an?|the)\s+)" + kEmail + kFrom + R"(\s+(?:come(?:\s+in)?|arrived?))" + kQuestionEnd,
          R"((?i)^did\s+)" + kPerson + R"(\s+(?:email\s+me|(?:send|write)\s+(?:me\s+)?an?\s+)" + kEmail + ")" +
              kQuestionEnd,
      }),
      .latest = filter.Add({
          R"((?i)^read\s+(?:me\s+)?(?:the\s+)?(?:last|latest|newest)\s+)" + kEmail + kFrom + kEnd,
          R"((?i)^(?:read\s+(?:me\s+)?|what(?:'s|\s+is)\s+)(?:the|my)\s+(?:latest|newest)\s+)" + kEmail + kEnd,
          R"((?i)^(?:read|what(?:'s|\s+is)\s+in)\s+(?:me\s+)?)" + kPerson +
              R"(['’]s\s+(?:(?:last|latest|newest)\s+)?)" + kMail + kEnd,
          R"((?i)^what\s+did\s+)" + kPerson + R"(\s+(?:)" + kEmail +
              R"(\s+me|write\s+in\s+(?:the|his|her|their)\s+(?:last\s+)?)" + kEmail + ")" + kEnd,
      }),
      .ordinal = filter.Add(
          {R"((?i)^what(?:'s|\s+is|\s+was)\s+the\s+)" + kWhich + R"(\s+)" + kEmail + R"(\s+about)" + kQuestionEnd,
           R"((?i)^what(?:'s|\s+is|\s+was)\s+in\s+the\s+)" + kWhich + R"(\s+)" + kEmail + kQuestionEnd,
           R"((?i)^(?:read\s+(?:me\s+)?)?(?:and\s+)?(?:the\s+)?)" + kWhichOne + R"((?:\s+in\s+full)?)" + kEnd}),
      .date = filter.Add({
          R"((?i)^when\s+did\s+the\s+(?:(?P<o>last)\s+)?)" + kEmail + kFrom + R"(\s+(?:come(?:\s+in)?|arrive))" +
              kQuestionEnd,
          R"((?i)^(?:and\s+)?when\s+did\s+(?:it|that(?:\s+one)?|the\s+)" + kEmail + R"(|the\s+)" + kWhichOne +
              R"()\s+(?:come(?:\s+in)?|arrive))" + kQuestionEnd,
          R"((?i)^(?:and\s+)?when\s+was\s+(?:it|that|that\s+one|the\s+)" + kEmail + R"()\s+sent)" + kQuestionEnd,
          R"((?i)^(?:and\s+)?what(?:'s|\s+is)\s+the\s+date\s+of\s+(?:it|that|that\s+one|the\s+)" + kWhich +
              R"(\s+one))" + kQuestionEnd,
      }),
      .forward =
          filter.Add({R"((?i)^forward\s+(?:it|that|this|(?:the|this)\s+)" + kEmail + kFromWhom + R"(|the\s+)" +
                          kWhichOne + R"()(?:\s+to\s+)" + kPerson + R"()?(?:\s*[:,]\s*(?P<rest>.+))?)" + kRequestEnd,
                      R"((?i)^forward\s+(?P<f>(?-i:\p{Lu})[\p{L}-]+)['’]s\s+(?:(?:last|latest)\s+)?)" + kMail +
                          R"(\s+to\s+)" + kPerson + R"((?:\s*[:,]\s*(?P<rest>.+))?)" + kRequestEnd}),
      .reply = filter.Add({
          R"((?i)^(?:reply|answer|respond)\s+(?:(?:to\s+)?(?:the|this|that)\s+(?:)" + kWhich + R"(\s+)?)" + kEmail +
              "(?:" + kFrom + R"()?|(?:(?:to\s+)?(?:him|her|them)\s+)?by\s+)" + kEmail + ")" + kAnswer,
          R"((?i)^(?:reply|respond)\s+to\s+the\s+one)" + kFrom + kAnswer,
          R"((?i)^(?:reply|answer|respond)\s+(?:to\s+)?)" + kPerson + R"(['’]s\s+(?:(?:last|latest)\s+)?)" + kMail +
              kAnswer,
      }),
      .reply_heard = filter.Add({
          R"((?i)^(?:reply|respond)(?:\s+to\s+(?:(?P<pr>him|her|them)|it|that|the\s+)" + kWhich + R"((?:\s+one)?))?)" +
              kAnswer,
          R"((?i)^(?:reply|respond|answer)\s+(?:(?:to\s+)?(?P<pr>him|her|them)\s+)?)" + kAnswered,
          R"((?i)^answer\s+(?:(?P<pr>him|her|them)|it|that))" + kAnswer,
          R"((?i)^write\s+(?:(?:(?P<pr>him|her|them)|)" + kPerson + R"()\s+)?back)" + kAnswer,
      }),
      .compose = filter.Add({
          "(?i)^(?:" + kWrite + ")?" + kAnEmail + R"(\s+to\s+)" + kPerson + kSubject + kText,
          "(?i)^" + kWrite + kPerson + R"(\s+an?\s+(?:quick\s+|short\s+)?)" + kEmail + kSubject + kText,
          R"((?i)^(?:(?:please|(?:can|could)\s+you)\s+)?)" + kEmail + R"(\s+)" + kPerson + kText,
          R"((?i)^(?:tell|ask|send|write)\s+)" + kPerson + R"((?:\s+a\s+message)?\s+by\s+)" + kEmail + kText,
      }),
      .compose_open = filter.Add({
          "(?i)^" + kWrite + kAnEmail + R"((?:\s+to\s+)" + kPerson + ")?" + kSubject + kEnd,
          "(?i)^" + kWrite + kPerson + R"(\s+an?\s+)" + kEmail + kSubject + kEnd,
          R"((?i)^(?:new\s+)" + kEmail + R"((?:\s+to\s+)" + kPerson + ")?|" + kEmail +
              R"(\s+(?P<p>(?-i:\p{Lu})[\p{L}'’-]+(?:\s+(?-i:\p{Lu})[\p{L}'’-]+)?)))" + kRequestEnd,
      }),
      .search = filter.Add(
          {R"((?i)^(?P<c>how\s+many)\s+(?P<u>(?:unread|new)\s+)?)" + kMails +
               R"(\s+(?P<rest>(?:from|to)\s+.+?)\s+(?:do\s+i\s+have|did\s+i\s+get))" + kQuestionEnd,
           R"((?i)^(?:has|have|did)\s+any(?:one|body)\s+(?:written|emailed|write|email|been\s+in\s+touch)(?:\s+(?:to\s+)?)"
           R"((?:me|us))?\s+(?P<rest>(?:about|regarding)\s+.+?))" +
               kQuestionEnd,
           R"((?i)^(?:(?:search|find|look\s+for|show\s+me)\s+(?:for\s+)?(?:all\s+|the\s+|my\s+)?)"
           R"((?P<u>unread\s+)?)" +
               kMails + R"(|(?P<c>how\s+many)\s+(?P<u>(?:unread|new)\s+)?)" + kMails +
               R"(\s+(?:do\s+i\s+have|did\s+i\s+get)|(?:do\s+i\s+have|is\s+there|are\s+there)\s+(?:an?|any)\s+)" +
               kEmail + R"(s?)\b\s*(?P<rest>.*?)(?:\s*\bplease)?)" + kEnd}),
      .criteria = SearchWords(filter),
      .second_command = filter.Add({kSecondCommand}),
      .several_people = filter.Add(requests::SeveralNames("and")),
      .names_mail = filter.Add({"(?i)mail"}),
      .follow_up = filter.Add({"(?i)^(?:and|read) |next"}),
      .unread = {"unread"},
      .this_mail = "this",
      .mailbox_lead = R"((?:in|on|from)\s+(?:(?:the|my|our)\s+)?)",
      .sender_lead = R"((?:from|via|using)\s+(?:(?:the|my|our)\s+)?)",
      .clauses = {"that", "whether"},
  };
}

}  // namespace kesp::lang::en
