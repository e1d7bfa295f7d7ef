/*
 * Builds the patterns that recognise English questions about mail: what has arrived, what one
 * sender wrote, a fact such as a phone number to be found in the mails, and what an attachment
 * says. Regex pieces at the top are joined into sentence patterns, Overview and Fact return the
 * two longer sets, and MailQuestionWords registers everything in the caller's filter. Named groups
 * carry the parts out: p the party, f the fact, q the question to ask of the mail and i the word
 * "important".
 */
#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;
using requests::kQuestionEnd;
using requests::kRequestEnd;

// The "s" is simply appended, so kMail has to be one closed unit; with a bare alternation only its
// last branch would become plural. These strings are built in the order they stand, so a piece
// must be defined above the pieces that use it.
const std::string kMails = kMail + "s";
const std::string kWhatCame = "(?:" + kMail + R"(s?|messages\s+in\s+my\s+inbox))";
const std::string kMailbox = R"((?:my\s+)?(?:inbox|)" + kMails + "|mailbox)";

// A person or a company.
const std::string kParty = R"((?P<p>[\p{L}][\p{L}.'’&-]*(?:\s+[\p{L}][\p{L}.'’&-]*){0,3}?))";
// The space after the word is inside the optional group, so leaving the word out leaves no stray
// space to match.
const std::string kLatest = R"((?:(?:last|latest|newest|most\s+recent)\s+)?)";
const std::string kAttachment = R"((?:attachment|pdf|attached\s+file|document))";
// Optional as a whole. The sender can follow "of the email from" or a plain "from", so the party
// stands in both branches. Parentheses open in one literal and close in another, so the pieces
// must be edited together.
const std::string kOfMail = R"((?:\s+(?:(?:of|to|in)\s+(?:the|this|that|his|her)\s+)" + kMail + R"((?:\s+from\s+)" +
                            kParty + R"()?|from\s+)" + kParty + "))?";
// The comma, colon, dash or "and" is required, only "tell me" is optional. It marks where the
// party ends: in "check the email from Anna and tell me when we meet", p is "Anna" and q is "when
// we meet".
const std::string kAndTellMe = R"((?:\s*[,:–-]\s*|\s+and\s+)(?:tell\s+me\s*,?\s*)?)";

// FactKind sorts these same words, so a word added here gets an empty kind unless it fits one of
// the cases there.
const std::string kFact =
    R"((?P<f>address|postal\s+address|mailing\s+address|phone\s+number|phone|mobile\s+number|cell\s+number|number|)"
    R"(fax\s+number|iban|bank\s+details|account\s+number|customer\s+number|contract\s+number|invoice\s+number|)"
    R"(order\s+number|website))";

// "look in my emails", behind a question that would otherwise be anybody's.
const std::string kLookInMails =
    R"((?:\s*[,.?!]\s*|\s+)(?:(?:look|check|search)\s+(?:(?:in|through)\s+)?(?:my|the)\s+)" + kMails +
    R"(|it(?:'s|\s+is)\s+in\s+my\s+)" + kMails + R"(|from\s+my\s+)" + kMails + ")" + kEnd;

std::vector<std::string> Overview() {
  const std::string new_mails = R"((?:(?:new|newest|latest|last|recent|most\s+recent|today's)\s+)?)" + kWhatCame;
  return {
      R"((?i)^(?:and\s+)?(?:what|which)\s+(?:are|were)\s+(?:my|the)\s+)" + new_mails +
          R"((?:\s+(?:today|in\s+my\s+inbox))?)" + kQuestionEnd,
      R"((?i)^(?:show|tell|list|give)\s+(?:me\s+)?(?:my|the)\s+)" + new_mails + R"((?:\s+today)?)" + kRequestEnd,
      R"((?i)^what(?:'s|\s+is|\s+has)?\s+(?:new\s+)?(?:come\s+in|came\s+in|arrived)(?:\s+(?:by|in)\s+)" + kWhatCame +
          R"()?(?:\s+today)?)" + kQuestionEnd,
      R"((?i)^what(?:'s|\s+is)\s+in\s+my\s+(?:inbox|mailbox))" + kQuestionEnd,
      R"((?i)^what\s+(?:emails|mails|mail)\s+(?:came\s+in|arrived|did\s+i\s+get)(?:\s+today)?)" + kQuestionEnd,
      R"((?i)^what(?:'s|\s+is)\s+(?:new|(?P<i>important))\s+in\s+)" + kMailbox + kQuestionEnd,
      R"((?i)^(?:are\s+there|do\s+i\s+have|did\s+i\s+get|have\s+i\s+got|any)\s+(?:any\s+)?(?:new\s+)?)"
      R"((?P<i>important)\s+(?:new\s+)?)" +
          kMails + R"((?:\s+today)?)" + kQuestionEnd,
      R"((?i)^(?:which|what)\s+)" + kMails + R"(\s+are\s+(?P<i>important))" + kQuestionEnd,
      R"((?i)^(?:is\s+there|was\s+there)\s+anything\s+(?P<i>important)\s+in\s+)" + kMailbox + R"((?:\s+today)?)" +
          kQuestionEnd,
      R"((?i)^(?:summarize|summarise)\s+(?:my|the)\s+(?:new\s+|latest\s+)?)" + kMails + kRequestEnd,
      R"((?i)^(?:give\s+me|i\s+want)\s+(?:a\s+)?(?:quick\s+|short\s+)?(?:overview|briefing|summary)\s+of\s+my\s+)"
      R"((?:new\s+)?)" +
          kMails + kRequestEnd,
      R"((?i)^brief\s+me\s+on\s+my\s+(?:new\s+)?)" + kMails + kRequestEnd,
  };
}

// Each wording comes in two orders, "the phone number of Anna" and "Anna's phone number", and has
// to mention the mails at its end. For "What's the phone number of Anna? Look in my emails", f is
// "phone number" and p is "Anna".
std::vector<std::string> Fact() {
  // Only the "find" and "get" patterns use this short ending; the "what is" ones take the wider
  // kLookInMails.
  const std::string in_mails = R"(\s+in\s+(?:my|the)\s+)" + kMails + kEnd;
  return {
      R"((?i)^what(?:'s|\s+is|\s+was)\s+(?:the\s+)?)" + kFact + R"(\s+(?:of|for)\s+)" + kParty + kLookInMails,
      R"((?i)^(?:find|look\s+up|get)\s+(?:me\s+)?(?:the\s+)?)" + kFact + R"(\s+(?:of|for)\s+)" + kParty + in_mails,
      R"((?i)^(?:find|look\s+up|get)\s+(?:me\s+)?)" + kParty + R"((?:'s|’s)\s+)" + kFact + in_mails,
      R"((?i)^what(?:'s|\s+is)\s+)" + kParty + R"((?:'s|’s)\s+)" + kFact + kLookInMails,
  };
}

// Reduces a fact word to "address", "iban" or "phone", or to an empty view when it has no such
// kind, as with "website" or "customer number". Comparison is case-sensitive and expects single
// spaces, so the word must arrive in lower case. The returned views point at string literals and
// stay valid.
std::string_view FactKind(std::string_view word) {
  if (word.contains("address")) return "address";
  if (word == "iban" || word == "bank details" || word == "account number") return "iban";
  for (const std::string_view phone : {"phone", "mobile", "cell"}) {
    if (word.contains(phone)) return "phone";
  }
  // Compared whole, not with contains: "order number" and "invoice number" also contain "number"
  // but are no phone numbers.
  return word == "number" || word == "fax number" ? "phone" : "";
}

}  // namespace

// Registers the patterns in the given filter and returns them with the fixed words, so later
// matching has to use that same filter. FactKind is handed over as a function, which lets the
// caller classify what group f caught.
requests::MailQuestionWords MailQuestionWords(requests::Filter& filter) {
  // share_suffix keeps the real question in its first group: "What is in the mail from Anna and
  // send it to me" leaves "What is in the mail from Anna". look_and_ask needs a question after the
  // party, while look_attachment also matches without one, so q may be unset there. in_mail_from
  // finds names by their capitals and allows up to three more capitalised words; a (?i) over the
  // whole pattern would let any lower-case word pass as a name. no_mail covers phrases such as
  // "mail carrier" or "mailbox key", where the word means something other than messages.
  return {
      .share_suffix = filter.Add({R"((?i)^(.+?)\s*(?:,\s*|\s+)(?:and\s+)?(?:send|text|push)\s+(?:it|that|them)\s+)"
                                  R"((?:to\s+me|to\s+my\s+(?:phone|mobile|iphone)|me))" +
                                  kRequestEnd}),
      .mail_word = filter.Add({R"((?i)\b(?:(?:e-?)?mails?|inbox|mailbox)\b)"}),
      .overview = filter.Add(Overview()),
      .read_whole =
          filter.Add({R"((?i)^read\s+(?:me\s+)?the\s+one\s+from\s+)" + kParty + R"((?:\s+in\s+full)?)" + kRequestEnd}),
      .read_from = filter.Add({
          R"((?i)^read\s+(?:me\s+)?(?:please\s+)?the\s+)" + kMail + R"(\s+from\s+)" + kParty + kRequestEnd,
          R"((?i)^what(?:'s|\s+is|\s+was)\s+in\s+(?:the|his|her|their)\s+)" + kMail + R"(\s+from\s+)" + kParty +
              kQuestionEnd,
      }),
      .fact = filter.Add(Fact()),
      .look_and_ask = filter.Add({R"((?i)^(?:look\s+at|look\s+into|check|open|read)\s+(?:the|my)\s+)" + kLatest +
                                  kMail + R"(\s+from\s+)" + kParty + kAndTellMe + "(?P<q>.+?)" + kEnd}),
      .look_in_mails =
          filter.Add({R"((?i)^(?:(?:can|could|would)\s+you\s+)?(?:please\s+)?(?:look|check|search|see|find\s+out)\s+)"
                      R"((?:(?:in|through)\s+)?(?:my|the)\s+(?:inbox|mailbox|)" +
                      kMail +
                      R"(s?)(?:\s*,|\s+for|\s+and\s+(?:tell\s+me|see|find\s+out))?\s+)"
                      R"((?P<q>(?:when|what|where|how|who|why|whether|if|which)\b.+?))" +
                      kEnd}),
      .wants = filter.Add({R"((?i)^what\s+(?:does|did)\s+)" + kParty +
                           R"(\s+(?:want|need|ask|say|write)(?:\s+from\s+me)?\s+(?:in\s+(?:the|his|her|their)\s+)" +
                           kLatest + kMail + R"(|by\s+)" + kMail + R"()(?:\s+from\s+me)?)" + kQuestionEnd}),
      .look_attachment = filter.Add({R"((?i)^(?:look\s+at|look\s+into|check|open)\s+the\s+(?:attachments|)" +
                                     kAttachment + ")" + kOfMail + "(?:" + kAndTellMe + "(?P<q>.+?))?" + kEnd}),
      .in_attachment = filter.Add({R"((?i)^what(?:'s|\s+is)\s+in\s+the\s+)" + kAttachment + kOfMail + kQuestionEnd}),
      .question_word = filter.Add({R"((?i)^(?:when|what|where|how|who|which|whether|is|are|do|does|did|should|must|)"
                                   R"(can)\b)"}),
      // A party begins with a capital letter, so only the words around it may be written either way.
      .in_mail_from =
          filter.Add({R"(\b(?i:in|according\s+to|(?:attachment|pdf)\s+(?:of|to))\s+(?i:the|his|her|their)\s+)"
                      R"((?i:(?:last|latest|newest)\s+)?(?i:e-?mail|mail)\s+(?i:from)\s+)"
                      R"((?P<p>(?:the\s+)?\p{Lu}[\p{L}.'’&-]*)"
                      R"((?:\s+(?:\p{Lu}[\p{L}.'’&-]*|Inc\.?|Ltd\.?|LLC)){0,3}))"}),
      .in_mail = filter.Add({R"((?i)\b(?:(?:in|according\s+to)\s+(?:the|this|that)\s+)" + kMail +
                             R"(|in\s+the\s+(?:attachment|pdf|attached\s+file))\b)"}),
      .document = filter.Add({R"((?i)\b(?:attachment|attachments|attached|pdf|document|letter)\b)"}),
      .attachment_question = "What is in the attachment?",
      .fact_kind = FactKind,
      .question_start = filter.Add({R"((?i)^(?:when|what|where|how|which|who|has|have|did|does|is|are)\b.*\S)"}),
      .no_mail = filter.Add(
          {R"((?i)\b(?:mail|mailbox)\s+(?:keys?|carrier|man|slot|room|van|truck)\b)",
           R"((?i)^(?:where|what)\s+(?:did|have)\s+(?:i|we)\s+(?:put|leave|left|note|noted|(?:write|written)\s+down)\b)",
           R"((?i)^how\s+(?:do|can|could|should|does)\s+(?:i|we|you|one|people|an?\s+e?-?mail|e?-?mail)\b)",
           R"((?i)^where(?:'s|\s+is|\s+are)\s+.*\bmailbox\b)"}),
      .answered = filter.Add({R"((?i)^(?:has|have|did)\s+.+\s+(?:already\s+|yet\s+)?)"
                              R"((?:replied|answered|responded|reply|answer|respond)\b.*\??$)"}),
      .business = filter.Add({R"((?i)\b(?:delivery|shipment|package|parcel|order|quote|offer|invoice|bill|contract|)"
                              R"(booking|reservation|confirmation|tracking|payment|appointment|ticket|flight)\b)"}),
      .named_party = filter.Add(
          {R"(\b(?:from|by|at|with|of|(?:delivery|package|parcel|shipment|ticket)\s+for)\s+(?:the\s+)?\p{Lu})"}),
      .overview_words = {"what",    "which",   "are",    "were",    "is",    "was",    "any",  "my",
                         "the",     "new",     "newest", "latest",  "last",  "recent", "most", "today",
                         "today's", "in",      "e-mail", "e-mails", "email", "emails", "mail", "mails",
                         "inbox",   "mailbox", "show",   "me",      "tell",  "list",   "give", "do",
                         "i",       "have",    "there",  "came",    "come",  "arrived"},
      .names = NameWords(filter),
  };
}

}  // namespace kesp::lang::en
