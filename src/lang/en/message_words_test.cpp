/*
 * Runs English sentences through the message patterns and compares the outcome, written out as one
 * line of text, with an expected line. An entry pairs that line with the sentences that must
 * produce it, and "-" stands for nothing understood. Understood takes whole requests, while Split
 * takes messages to be sent and shows what is cut from them. The refused sentences matter as much
 * as the others, since many of them fit a pattern and fail only on a later check.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

// Shared by both helpers: "from Anna from work" finds the account work through it, and "text Anna
// via work" the identity work.
const requests::Identities kIdentities = {"work", "private"};

// Gives the request as text, with its parts separated by bars, for example "query.messages |
// person Anna | scope new".
std::string Understood(std::string_view text) {
  // Has to be initialised before words, which adds its patterns to it. Both are built on the first
  // call and serve later sentences too.
  static requests::Filter filter;
  static const requests::MessageWords words = MessageWords(filter);
  // The sentence is made with the same filter that holds the patterns.
  return core::Told(requests::MessageRequest(requests::Sentence(text, filter), kIdentities, words));
}

// The tense decides the scope for one person: "Did Anna write back?" asks for new messages, "What
// did Anna write last" for the latest and "What has Anna written?" for recent ones. Person and
// account are found in either order, so "on WhatsApp from Anna" equals "from Anna on WhatsApp".
// "All" sets a mark of its own and no scope.
TEST(EnglishMessages, AreReadAndAskedFor) {
  // Among the refused, "funny" fits as an account name but is none, and "you" and "I" fit as
  // persons but are listed in NameWords as no names. "Sorry" and ", no," are corrections, which
  // rules do not try to follow. "Anna today" must not pass as a name either.
  core::Expect(
      Understood,
      {
          {"query.messages | scope new",
           {"Do I have any new messages?", "my messages", "any messages for me", "Read my messages",
            "read all of my new messages"}},
          {"query.messages | scope unread", {"What are my unread messages", "read me my unread messages"}},
          {"query.messages | account WhatsApp | scope unread", {"any unread messages on WhatsApp"}},
          {"query.messages | account my work | scope new", {"any new messages on my work"}},
          {"query.messages | account Telegram | scope new",
           {"Read my Telegram messages", "Any new Telegram messages?", "What's new on Telegram?"}},
          {"query.messages | person Anna | scope new",
           {"any new messages from Anna", "Any new messages from Anna please?", "Did Anna write back?",
            "Any texts from Anna?"}},
          // One person's messages on one account, not everybody's there.
          {"query.messages | account WhatsApp | person Anna | scope unread",
           {"Any unread messages from Anna on WhatsApp?", "Do I have unread messages on WhatsApp from Anna?",
            "Read the unread messages from Anna on WhatsApp"}},
          {"query.messages | account work | person Anna | scope new", {"Any new messages from Anna from work?"}},
          {"query.messages | person Anna | +all",
           {"read all messages from Anna", "Read all messages from Anna aloud."}},
          {"query.messages | person Anna | scope latest",
           {"Read Anna's last message", "Read the last message from Anna", "What did Anna write last",
            "what was Anna's last message", "What did Anna last say?"}},
          {"query.messages | person Anna | scope recent",
           {"Any news from Anna?", "Is there anything new from Anna?", "Have we heard from Anna?",
            "What has Anna written?", "What has Anna sent me?"}},
          {"query.messages | account Signal | person Anna | scope recent", {"What has Anna written on Signal?"}},
          {"query.messages | account Signal | person Anna | scope latest", {"What did Anna write to me on Signal?"}},
          {"query.messages | person family group | scope recent",
           {"What's in the family group?", "What's new in the family group?"}},
          {"query.messages | ordinal second", {"Read the second one again", "Read the second message"}},
          {"query.messages | ordinal next", {"And the next one"}},
          {"-",
           {"read my funny messages", "Read my text messages on the train", "What did you just say?", "What did I say?",
            "Any new messages from Anna today?", "Sorry, read my messages", "Any new messages from Anna, no, from Bob?",
            "Read my text messages to me"}},
      });
}

// Different wordings of one wish have to end in the same line: a link reads alike whether the
// person or the handle comes first. "React to her message" keeps "her" as the person, so the
// pronoun is not resolved at this stage.
TEST(EnglishMessages, AreAnsweredAndSorted) {
  // "send Anna a letter" has the form of "Send Anna a heart", so only the look at the emoji can
  // refuse it. In the same way "on Tuesday" has the form of "on Signal", and "mark my text
  // messages" lacks the closing "as read".
  core::Expect(Understood,
               {
                   {"message.react | emoji a thumbs up | ordinal second", {"React to the second one with a thumbs up"}},
                   {"message.react | emoji applause | person Anna",
                    {"react to Anna with applause", "React to Anna's last message with applause",
                     "React to the message from Anna with applause"}},
                   {"message.react | emoji applause | person her", {"React to her message with applause"}},
                   {"message.mark_read", {"mark everything as read", "mark my new messages as read"}},
                   {"message.mark_read | account WhatsApp", {"Mark my WhatsApp messages as read"}},
                   {"message.mark_read | person Anna", {"Mark messages from Anna as read."}},
                   {"message.summarize | person Anna", {"Summarise the PDF from Anna"}},
                   {"message.link | account Telegram | handle anna_b | person Anna",
                    {"Anna is the same person as anna_b on Telegram", "anna_b on Telegram is Anna",
                     "Anna is anna_b on Telegram"}},
                   {"message.unlink | person Anna", {"Forget the link with Anna"}},
                   {"message.default | account Signal | person Anna",
                    {"From now on text Anna on Signal", "always message Anna over Signal from now on",
                     "Always text Anna on Signal"}},
                   {"message.send | emoji heart | person Anna",
                    {"Send Anna a heart", "Send a heart to Anna", "Reply to Anna with a heart"}},
                   {"-",
                    {"react with a rocket", "mark my old messages as read", "mark my text messages",
                     "anna is anna_b on telegram", "What is new on Netflix?", "What's up on WhatsApp is fun",
                     "from now on text Anna on Tuesday", "always text Anna on Tuesday",
                     "from now on text Anna via text", "send Anna a letter"}},
               });
}

// Gives the message without the parts that were cut out, followed by those parts, or "-" if
// nothing was cut.
std::string Split(std::string_view text) {
  static requests::Filter filter;
  static const requests::ViaWords words = ViaWords(filter);
  // Built from words and kIdentities, so it comes after words and is kept just as long.
  static const requests::MessageVia via(words, kIdentities);
  const auto split = via.Take(requests::Sentence(text, filter));
  return split ? core::Told(core::Intent{.capability = split->rest, .spans = split->spans}) : "-";
}

// A channel or identity counts only before the dictated text: "Tell Anna on Signal to call me"
// loses "on Signal", whereas "Tell Anna to call me on Signal" stays whole. An emoji is cut from
// the end instead, together with the comma before it or the full stop behind it.
TEST(EnglishMessages, LoseWhatIsNotTheirText) {
  // "and the fire" fits the pattern for a trailing emoji, as it has two words, and has to be
  // refused afterwards. "and confetti" does not fit in the first place, being a single word
  // without an article.
  core::Expect(Split,
               {
                   {"send Anna: running late | emoji a thumbs up", {"send Anna: running late, with a thumbs up"}},
                   {"send Anna: on my way | emoji a heart", {"send Anna: on my way and a heart."}},
                   {"text Anna: I'm late | identity work", {"text Anna via work: I'm late"}},
                   {"text Anna: I'm late | identity work", {"text Anna from my work account: I'm late"}},
                   {"Send Anna: I'm late | channel WhatsApp", {"Send Anna a WhatsApp: I'm late"}},
                   {"Tell Anna to call me | channel Signal", {"Tell Anna on Signal to call me"}},
                   {"-",
                    {"Tell Anna to call me on Signal", "Tell Anna that I'm on WhatsApp",
                     "Text Anna: we need balloons and confetti", "Text Anna: I love the candles and the fire",
                     "tell Anna I'm coming with a smile", "Text Anna: I'll write you from work"}},
               });
}

}  // namespace
}  // namespace kesp::lang::en
