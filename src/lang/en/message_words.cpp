/*
 * Composes the regular expressions for English requests about chat messages and registers them
 * with a filter. Fixed pieces are joined at static initialisation, in the order in which they
 * stand here, so a piece has to be defined above the constants that splice it in. MessageWords and
 * ViaWords then add the finished patterns to the caller's filter and return what Add gives back,
 * sorted by kind of request. Named groups carry the details out of a match: p the person, a the
 * account, s the scope, e the emoji, h a handle. Several patterns are deliberately wide, so a
 * match is a candidate whose groups still have to be checked.
 */
#include "lang/en/emoji.h"
#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kEnd;
using requests::kPerson;
using requests::kQuestionEnd;
using requests::kRequestEnd;

// The noun stays outside the group, so "the second one", "the second message" and plain "second"
// all give o = second.
const std::string kWhich =
    R"((?P<o>first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|last)(?:\s+(?:one|message))?)";
// Spliced into several alternatives of one pattern, so the same group name occurs there repeatedly
// and the expression engine has to allow that. Only the alternative that matches sets s.
const std::string kNew = R"((?P<s>new|unread))";

// Asks for messages without naming a person or an account. "What are my unread messages" sets s to
// unread; "my messages" leaves it unset and still counts as scope new in the tests.
const std::string kMine = R"((?i)^(?:hey\s+)?(?:what\s+(?:)" + kNew +
                          R"(\s+)?messages\s+do\s+i\s+have|what\s+are\s+my\s+(?:)" + kNew +
                          R"(\s+)?messages|(?:do\s+i\s+have\s+)?any\s+messages(?:\s+for\s+me)?|my\s+messages|)" +
                          R"(do\s+i\s+have\s+messages|(?:check|show\s+me)\s+my\s+(?:)" + kNew +
                          R"(\s+)?messages|how\s+many\s+(?:)" + kNew + R"(\s+)?messages\s+do\s+i\s+have))" + kEnd;

// The last form takes whatever follows from, on or in as p, be it person, account or both: "any
// unread messages from Anna on WhatsApp" gives p = "Anna on WhatsApp", which .joined can split
// further.
const std::vector<std::string> kAny = {
    R"((?i)^(?:hey\s+)?(?:(?:do\s+i\s+have|have\s+i\s+got|are\s+there)\s+)?(?:any|a)\s+(?:message|text)s?\s+from\s+)" +
        kPerson + kQuestionEnd,
    R"((?i)^(?:hey\s+)?(?:did|has)\s+)" + kPerson +
        R"(\s+(?:write|written|text|texted|message|messaged|reply|replied|answered|been\s+in\s+touch)(?:\s+(?:to\s+)?me)?(?:\s+(?:back|yet|again))?)" +
        kQuestionEnd,
    R"((?i)^(?:did\s+i\s+miss|have\s+i\s+missed)\s+anything)" + kQuestionEnd,
    R"((?i)^who(?:\s+has|'s|’s)?\s+(?:wrote|written|texted|messaged)(?:\s+to)?\s+me)" + kQuestionEnd,
    R"((?i)^(?:hey\s+)?(?:do\s+i\s+have|have\s+i\s+got|are\s+there|any)\s+(?:any\s+)?)" + kNew +
        R"(\s+messages(?:\s+(?:from|on|in)\s+(?P<p>.+?))?)" + kQuestionEnd,
};

// The question mark that opens the second literal makes kNew optional. The space after it is \s*
// because in "read my messages" the word "my" has already consumed it.
const std::string kRead = R"((?i)^read\s+(?:me\s+)?(?:please\s+)?(?P<all>all\s+)?(?:of\s+)?(?:my\s+|the\s+)?)" + kNew +
                          R"(?\s*messages(?:\s+from\s+)" + kPerson + ")?" + kRequestEnd;

// Here a is a single word of letters and need not be an account: "read my funny messages" fits
// with a = funny, and "read my new messages" with a = new. The reader of the match has to compare
// it with known names.
const std::vector<std::string> kReadAccount = {
    R"((?i)^read\s+(?:me\s+)?(?:my\s+|the\s+)?(?:(?P<s>new|unread)\s+)?(?P<a>[\p{L}]+)\s+messages)" + kRequestEnd,
    R"((?i)^(?:hey\s+)?(?:(?:do\s+i\s+have|have\s+i\s+got|are\s+there)\s+)?(?:any\s+)?(?:(?P<s>new|unread)\s+)?)"
    R"((?P<a>[\p{L}]+)\s+messages)" +
        kQuestionEnd,
    R"((?i)^what(?:['’]?s|\s+is)\s+new\s+on\s+(?P<a>[\p{L}]+))" + kQuestionEnd,
};

// This piece and the next bring their own leading space and may be absent as a whole, so they can
// follow a verb directly.
const std::string kToUs = R"((?:\s+(?:to\s+)?(?:me|us))?)";
// Two words are allowed so that "on my work" fits as well as "on Signal".
const std::string kOnAccount = R"((?:\s+(?:on|via|over|in)\s+(?P<a>[\p{L}]+(?:\s+[\p{L}]+)?))?)";

// What only a chat is called: "in the family group".
const std::string kInGroup = R"(in\s+(?:the|our|my)\s+(?P<p>(?:[\p{L}'’-]+\s+){0,3}(?:group|chat)))";

// "Any news from Berlin?" asks for no message, so whoever wrote must be known.
const std::vector<std::string> kLately = {
    R"((?i)^(?:(?:is|are)\s+there\s+|do\s+i\s+have\s+|did\s+i\s+get\s+)?(?:any\s+news|anything(?:\s+new)?)\s+from\s+)" +
        kPerson + kQuestionEnd,
    R"((?i)^have\s+(?:i|we)\s+heard\s+(?:anything\s+)?from\s+)" + kPerson + kQuestionEnd,
    R"((?i)^what\s+has\s+)" + kPerson + R"(\s+(?:written|texted|sent))" + kToUs + kOnAccount + kQuestionEnd,
    R"((?i)^what(?:['’]?s|\s+is)\s+(?:(?:new|up|going\s+on|happening)\s+)?)" + kInGroup + kQuestionEnd,
};

// "last" may stand before the verb or after it, as in "What did Anna last say" and "What did Anna
// write last". It may also be missing: "What did Anna write to me on Signal" still asks for the
// latest message.
const std::vector<std::string> kLatest = {
    R"((?i)^read\s+(?:me\s+)?(?:the\s+)?(?:(?:last|latest|newest)\s+)?message\s+from\s+)" + kPerson + kRequestEnd,
    R"((?i)^read\s+(?:me\s+)?)" + kPerson + R"((?:'s|’s|s')\s+(?:(?:last|latest|newest)\s+)?message)" + kRequestEnd,
    R"((?i)^what\s+did\s+)" + kPerson + R"(\s+(?:last\s+)?(?:write|send|say|text))" + kToUs + R"((?:\s+last)?)" +
        kOnAccount + kQuestionEnd,
    R"((?i)^what\s+was\s+)" + kPerson + R"((?:'s|’s|s')\s+last\s+message)" + kQuestionEnd,
};

// The account form takes any word: "mark my new messages as read" gives a = new, which is one of
// the .scopes and comes out without an account, while "old" must lead to nothing.
const std::string kMarkRead = R"((?i)^mark\s+(?:(?:everything|all(?:\s+messages)?)|(?:the\s+)?messages\s+from\s+)" +
                              kPerson + R"(|(?:the\s+|my\s+)?(?P<a>[\p{L}]+)\s+messages)\s+as\s+read)" + kRequestEnd;

// The last form leaves out (?i), because \p{Lu} would no longer insist on a capital otherwise.
// "Anna is anna_b on Telegram" links two names; the same words in lower case do not.
const std::vector<std::string> kLink = {
    R"((?i)^(?P<p>.+?)\s+is\s+the\s+same\s+(?:person\s+)?as\s+(?P<h>.+?)\s+on\s+(?P<a>.+?))" + kRequestEnd,
    R"((?i)^(?P<h>\S+(?:\s+\S+)?)\s+on\s+(?P<a>.+?)\s+is\s+(?P<p>.+?))" + kRequestEnd,
    R"(^(?P<p>\p{Lu}\S*(?:\s+\p{Lu}\S*)?)\s+is\s+(?P<h>\S+(?:\s+\S+)?)\s+on\s+(?P<a>.+?))" + kRequestEnd,
};

// The account is matched lazily, so a closing "from now on" stays out of it: "always message Anna
// over Signal from now on" gives a = Signal. "Tuesday" fits just as well and has to be turned down
// later.
const std::vector<std::string> kDefaultNetwork = {
    R"((?i)^from\s+now\s+on\s+(?:always\s+)?(?:text|message|write)\s+)" + kPerson +
        R"(\s+(?:on|via|over)\s+(?P<a>.+?))" + kRequestEnd,
    R"((?i)^always\s+(?:text|message|write)\s+)" + kPerson +
        R"(\s+(?:on|via|over)\s+(?P<a>.+?)(?:\s+from\s+now\s+on)?)" + kRequestEnd,
};

// Finds the person in a phrase that stands for a message, such as the x of .react: "Anna's last
// message" gives p = Anna. In "this message" p stays unset.
const std::vector<std::string> kWhose = {
    R"((?i)^(?:the|this|that)\s+message(?:\s+(?:from|by|of)\s+(?P<p>.+))?$)",
    R"((?i)^(?P<p>her|his|their)\s+(?:last\s+)?message$)",
    R"((?i)^(?P<p>.+?)(?:'s|’s|s'|s’)\s+(?:last\s+)?message$)",
};

// One to three words, which covers "heart" and "thumbs up".
const std::string kEmojiWords = R"([\p{L}]+(?:\s+[\p{L}]+){0,2})";

// "We need balloons and confetti" ends in no emoji.
const std::string kTrailingEmoji = R"((?i)\s*,?\s+(?:(?:and\s+)?with\s+(?P<e>(?:a|an)?\s*)" + kEmojiWords +
                                   R"()|and\s+(?P<e>(?:a|an)\s+)" + kEmojiWords +
                                   R"()|and\s+(?P<n>[\p{L}]+(?:\s+[\p{L}]+){1,2})))" + kRequestEnd;

}  // namespace

// In .joined the first group is greedy, so the split falls at the last preposition: "Anna from
// work" gives p = Anna and a = work. For "WhatsApp from Anna" the two change roles, so p need not
// be the person. Only the address of Emoji() is stored, which means that the object has to outlive
// the returned words.
requests::MessageWords MessageWords(requests::Filter& filter) {
  return {
      .correction = filter.Add({kCorrection}),
      .mine = filter.Add({kMine}),
      .any = filter.Add(kAny),
      .read = filter.Add({kRead}),
      .read_account = filter.Add(kReadAccount),
      .lately = filter.Add(kLately),
      .latest = filter.Add(kLatest),
      .again = filter.Add({R"((?i)^read\s+(?:me\s+)?the\s+)" + kWhich + R"((?:\s+again)?)" + kRequestEnd,
                           R"((?i)^(?:and\s+)?the\s+(?P<o>next)(?:\s+(?:one|message))?)" + kRequestEnd}),
      .react = filter.Add({R"((?i)^react\s+(?:to\s+(?P<x>.+?)\s+)?with\s+(?P<e>.+?))" + kRequestEnd}),
      .mark_read = filter.Add({kMarkRead}),
      .summarize =
          filter.Add({R"((?i)^summari[sz]e\s+(?:the\s+)?(?:document|file|pdf)\s+from\s+)" + kPerson + kRequestEnd}),
      .link = filter.Add(kLink),
      .unlink =
          filter.Add({R"((?i)^forget\s+(?:the|that)\s+link(?:\s+(?:to|of|with)\s+)" + kPerson + ")?" + kRequestEnd}),
      .default_network = filter.Add(kDefaultNetwork),
      .send_emoji = filter.Add(
          {R"((?i)^send\s+)" + kPerson + R"(\s+(?:a|an)\s+(?P<e>.+?))" + kRequestEnd,
           R"((?i)^send\s+(?:a|an)\s+(?P<e>.+?)\s+to\s+)" + kPerson + kRequestEnd,
           R"((?i)^(?:reply|respond)\s+to\s+)" + kPerson + R"(\s+with\s+(?:a|an)\s+(?P<e>.+?))" + kRequestEnd}),
      .thank = filter.Add(
          {R"((?i)^(?:tell|text|message|write)\s+)" + kPerson + R"(\s+(?P<t>thanks|thank\s+you))" + kRequestEnd}),
      .ordinal = filter.Add({R"((?i)^the\s+)" + kWhich + "$"}),
      .whose = filter.Add(kWhose),
      .question = filter.Add({R"(\?$)", R"((?i)\bnot\b)", R"((?i)^(?:text|message|write|tell|send|ask|reply)\s)",
                              R"((?i)^(?:hey\s*,?\s+)?(?:what|who|whom|whose|how|where|when|why|which)(?:'s|’s)?\s)"}),
      .names = NameWords(filter),
      .joined = filter.Add({R"((?i)^(?P<p>.+)\s+(?:from|on|in|via|over|using)\s+(?P<a>.+)$)"}),
      .unread = {"unread"},
      .scopes = {"new", "unread"},
      .text_is_network = false,
      .emoji = &Emoji(),
  };
}

// .message marks where dictated text has begun: "Tell Anna to" fits, but "Tell Anna on Signal to"
// has too many words before "to", so the channel can still be cut out there. In kTrailingEmoji the
// article may be missing after "with"; after "and" there must be an article or at least two words.
// .lead and .tail are plain pattern text and are not added to the filter.
requests::ViaWords ViaWords(requests::Filter& filter) {
  return {
      .trailing_emoji = filter.Add({kTrailingEmoji}),
      .message = filter.Add({R"((?i)\s(?:that|if|whether|about)\s)", R"((?i)^(?:tell|ask)\s+\S+(?:\s+\S+)?\s+to\s)"}),
      .lead = R"((?:(?:from|via|on|over|using)\s+(?:(?:my|the|our)\s+)?|an?\s+))",
      .tail = "(?: (?:account|number|message))?",
      .emoji = &Emoji(),
  };
}

}  // namespace kesp::lang::en
