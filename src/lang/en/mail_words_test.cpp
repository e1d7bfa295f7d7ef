#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

std::string Understood(std::string_view text) {
  static requests::Filter filter;
  static const requests::MailWords words = MailWords(filter);
  return core::Told(requests::MailRequest(requests::Sentence(text, filter), words));
}

std::string Shared(std::string_view text) {
  static requests::Filter filter;
  static const requests::Phrases words = ShareWords(filter);
  return core::Told(requests::ShareRequest(requests::Sentence(text, filter), words));
}

TEST(EnglishMail, IsAskedForAndRead) {
  core::Expect(
      Understood,
      {
          {"-", {"", " \n", "no wait, read my emails", "the second one", "\xFF\xFE emails \xC3"}},
          {"query.mail | scope new",
           {"Do I have any new emails?", "Read my emails", "Any mail?", "New emails?", "Did I get any mail today?",
            "Check my email", "Is there a new email?", "Has any mail arrived?", "Could you check my email please?"}},
          {"query.mail | person Tom | scope recent",
           {"What did Tom write?", "Did Tom send me an email?", "Did an email from Tom arrive?"}},
          {"query.mail | person Tom | scope latest | +full", {"Read Tom's email", "Read me Tom's latest email"}},
          {"query.mail | scope latest | +full", {"Read my latest email", "What's the newest email?"}},
          {"query.mail | ordinal last | +full", {"What was the last email about?"}},
          {"query.mail | ordinal this | person Anna | +date", {"When did the email from Anna arrive?"}},
          {"query.mail | person Anna Schmidt | scope unread", {"any unread mail from Anna Schmidt?"}},
          {"query.mail | person Anna | scope recent",
           {"read my emails from Anna", "Read my emails from Anna please", "read me the mails from Anna out loud"}},
          {"query.mail | person Anna | scope unread", {"read me my unread emails from Anna"}},
          {"query.mail | person Bob | scope latest | +full",
           {"Read me the latest email from Bob", "Read the email from Bob.", "Read the email from Bob please.",
            "What did Bob e-mail me?", "read the email from Bob", "Read me the email from Bob, and send it to me"}},
          {"query.mail | person ACME Inc. | scope latest | +full", {"read the email from ACME Inc."}},
          {"query.mail | person Anna | scope latest | +full | +pick",
           {"read the one from Anna in full", "Read the one from Anna"}},
          {"query.mail | person Mr. Friday | scope new", {"Any mail from Mr. Friday?"}},
          // A time is nobody's name.
          {"-",
           {"Do I have mail from Anna today?", "Read my emails from last week", "Read the email from yesterday",
            "Any new mail from Anna this week?"}},
          {"query.mail | ordinal this | +full", {"read it again", "Read the whole email out.", "Read the email"}},
          {"query.mail | ordinal second | +full", {"read the second email"}},
          {"query.mail | ordinal second | +full | +bare", {"read the second one in full"}},
          {"query.mail | ordinal next | +full | +bare", {"the next one"}},
          {"query.mail | ordinal second | +full | +bare", {"and the second"}},
          {"query.mail | ordinal this | +date | +bare", {"When was it sent?", "When did it arrive?"}},
          {"query.mail | ordinal this | +date", {"When was the email sent?"}},
          {"query.mail | ordinal first | +date | +bare", {"what's the date of the first one"}},
      });
}

TEST(EnglishMail, IsWritten) {
  core::Expect(
      Understood,
      {
          {"mail.forward | ordinal second | person Bob Miller", {"forward the second email to Bob Miller"}},
          {"mail.forward | person Anna | text please check",
           {"Forward it to Anna: please check", "Forward it to Anna, please check"}},
          {"mail.forward | from Anna | person Tom",
           {"Forward the email from Anna to Tom", "Forward Anna's mail to Tom"}},
          {"mail.reply | person Anna | text yes",
           {"Reply to the email from Anna with yes", "Answer Anna's email: yes"}},
          {"mail.reply | ordinal second | text yes | +generic", {"Reply to the second one: yes"}},
          {"mail.reply | pronoun her | text yes | +generic", {"Answer her: yes", "Reply to her yes"}},
          {"mail.compose | person Anna | text I'm late",
           {"Write an email to Anna saying I'm late", "Send Anna an email: I'm late",
            "Could you please send Anna a quick email telling her I'm late"}},
          {"mail.compose | person Anna",
           {"Email Anna", "Send Anna an email", "Can you write an email to Anna?", "New email to Anna"}},
          {"mail.compose", {"Write an email", "I'd like to write an email"}},
          {"mail.reply | clause that | text I will come", {"Reply to the email: that I will come"}},
          {"mail.reply | clause whether | text the meeting is on", {"reply by email whether the meeting is on"}},
          {"mail.compose | person Anna | subject Lunch | text see you at noon",
           {"Write an email to Anna with subject Lunch: see you at noon"}},
          {"mail.compose | clause that | person Bob | text the package arrived",
           {"email Bob that the package arrived"}},
          {"mail.compose | person Anna | text I got the package, thank you",
           {"Write an email to Anna: I got the package, thank you"}},
          {"mail.compose | person Anna | text Bob and Carl are late",
           {"Write an email to Anna, Bob and Carl are late"}},
          // Several people, somebody else after all, or one and a time.
          {"-",
           {"Write an email to Anna, Bob and Carl: hi", "write an email to anna, bob and carl: hi",
            "Email Anna and Bob that we're late", "Forward it to Anna, Bob and Carl", "Forward it to Anna and Bob",
            "Forward it to Anna, no, to Bob", "Email Anna today that we're late", "Forward it to Anna, no to Bob",
            "Forward it to Anna actually Bob", "Forward it to Anna, Bob", "Forward it to Anna tomorrow",
            "Forward it to Anna, then delete it", "Email Anna that I'm sick and cancel my meetings",
            "Write an email to Anna cc Bob: hi"}},
      });
}

TEST(EnglishMail, IsSearched) {
  core::Expect(
      Understood,
      {
          {"mail.search", {"search for emails"}},
          {"mail.search | from Anna | text invoice | when since last week",
           {"Search for emails from Anna about the invoice since last week",
            "Search for emails from Anna since last week about the invoice"}},
          {"mail.search | when today | +unread | +count", {"how many unread emails did i get today"}},
          {"mail.search | filename pdf | from Bob | +attachment",
           {"do i have an email from Bob with a pdf attachment"}},
          {"mail.search | from Carl | subject Budget", {"find emails with subject Budget from Carl"}},
          {"mail.search | from Anna | to Bob | when in march 2024", {"find emails from Anna to Bob in march 2024"}},
          {"mail.search | when the last nine days", {"find emails the last nine days"}},
          {"mail.search | from Anna | when over the last nine days", {"find emails from Anna over the last nine days"}},
          {"mail.search | text my last invoice", {"find emails about my last invoice please"}},
          {"mail.search | text checking out", {"find emails about checking out"}},
          // MailWhen tells that it does not know this one; all of March would be wrong.
          {"mail.search | from Anna | when from March 3rd", {"Find emails from Anna from March 3rd"}},
          // A time that is understood in part, or not at all.
          {"-",
           {"Find emails from Anna since March 3", "Find emails from two weeks ago",
            "Find emails from Anna last Tuesday", "Find emails from the last twenty-two days",
            "Find emails from Anna tonight"}},
      });
}

TEST(EnglishMail, AnswersQuestions) {
  core::Expect(
      Understood,
      {
          {"query.mail | scope briefing",
           {"What are my new emails?", "what emails came in today", "summarize my emails", "which are my latest emails",
            "What is in my mailbox today?"}},
          {"query.mail | scope briefing | +important", {"Is there anything important in my inbox today?"}},
          {"mail.ask | fact address | person Bob | question find Bob's address in my emails | +lookup",
           {"find Bob's address in my emails"}},
          {"mail.ask | fact iban | person ACME | question what's the IBAN of ACME, look in my emails | +lookup",
           {"what's the IBAN of ACME, look in my emails"}},
          {"mail.ask | person Anna | question what is the customer number of Anna, it's in my emails | term customer "
           "number | +lookup",
           {"what is the customer number of Anna, it's in my emails"}},
          {"mail.ask | person Anna | question what the letter says | +latest | +attachment | +share",
           {"Look at the email from Anna and tell me what the letter says and send it to my phone"}},
          {"mail.ask | person Anna | question What does Anna want in her last email? | +latest",
           {"What does Anna want in her last email?"}},
          {"mail.ask | question What is in the attachment? | +context | +attachment", {"look at the attachment"}},
          {"mail.ask | question When is the delivery according to the email? | +context",
           {"When is the delivery according to the email?"}},
          {"mail.ask | person Carl | question what does the invoice in the mail from Carl say | +latest | +share",
           {"what does the invoice in the mail from Carl say, and send it to my phone"}},
          {"mail.ask | question What do my emails say about the flight | +share",
           {"What do my emails say about the flight, and send it to my phone"}},
          {"mail.ask | question When is my appointment with Dr. Miller?", {"When is my appointment with Dr. Miller?"}},
          {"mail.ask | question when Tom lands",
           {"Check my email for when Tom lands", "Can you look in my emails and tell me when Tom lands?"}},
          {"mail.ask | question When does the package for Anna arrive?", {"When does the package for Anna arrive?"}},
          {"mail.ask | question Has Anna replied yet?", {"Has Anna replied yet?"}},
          {"mail.ask | question When does the package from Acme arrive?", {"When does the package from Acme arrive?"}},
          {"mail.ask | question What is in my mailbox about the invoice?",
           {"What is in my mailbox about the invoice?"}},
          {"mail.ask | question What did I write in my email to Tom?", {"What did I write in my email to Tom?"}},
          // No mail has the answer.
          {"-",
           {"Where did I put the mailbox key?", "What did I note about the mail?", "How do I write a good email?",
            "Which mail carrier is the cheapest?"}},
          {"-", {"When did Anna reply?", "When does the package from acme arrive?", "What's the time, send it to me"}},
      });
}

TEST(EnglishSharing, TakesTheWholeRequest) {
  core::Expect(Shared, {
                           {"share.self | text send it to my phone", {" send it to my phone "}},
                           {"share.self | text text that to me", {"text that to me"}},
                           {"share.self | text send me this please", {"send me this please"}},
                           {"share.self | text Can you send me the address to my iPhone please",
                            {"Can you send me the address to my iPhone please"}},
                           {"-", {"send them to my phone", "Send Anna the address"}},
                       });
}

}  // namespace
}  // namespace kesp::lang::en
