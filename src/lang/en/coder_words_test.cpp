/*
 * Checks what the English coder patterns make of whole sentences. Each sentence goes through the
 * filter, the patterns and CoderRequest, and the outcome is compared as one line of text: first
 * the kind of request, then its fields. A dash means that nothing was understood.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

// Two projects are known. Other names, such as "invoices", test what happens with an unknown one.
bool IsProject(std::string_view text) { return text == "billing" || text == "sync"; }

std::string Understood(std::string_view text) {
  // The patterns are built once, on the first call. They share this filter with each sentence, so
  // it is static too and comes before them.
  static requests::Filter filter;
  static const requests::CoderWords words =
      CoderWords(filter, std::vector<std::string>{"claude", "claude code", "codex"});
  return core::Told(requests::CoderRequest(requests::Sentence(text, filter), IsProject, words));
}

// "How is ... doing" also fits the question for a project's state, so a person's name gets past
// the pattern and is turned down because no such project is known. The same goes for "the parser".
// Questions that name neither agent nor project ask about all.
TEST(EnglishCoder, IsAskedAndWaitedFor) {
  core::Expect(Understood,
               {
                   {"coder.status | what all",
                    {"Hey, what's Claude doing right now?", "What's running on the dev server?", "What are we building",
                     "How far is Claude?", "Ask Claude how far along it is", "Ask Claude what it's working on"}},
                   {"coder.status | project billing | what all",
                    {"What is claude code working on in the billing repo", "What's the status of billing?",
                     "How's the billing project going?"}},
                   {"coder.status | what done", {"Is Claude done yet?"}},
                   {"coder.status | project billing | what done", {"Has Claude finished the billing project yet?"}},
                   {"coder.status | what waiting",
                    {"Is Claude waiting for me", "Does Claude need my approval?", "Does Claude have a question?",
                     "What does Claude want from me?"}},
                   {"coder.notify | event done", {"Let me know when Claude is finished", "Let me know when it's done"}},
                   {"coder.notify | event needs", {"Ping me once Claude needs me"}},
                   {"-", {"What's the status of the parser", "How is Anna doing?", "Is Anna done yet?"}},
               });
}

// A known project is taken out of the work text wherever it stands: "export in billing is slow"
// becomes "export is slow". After "in" an unknown name is accepted too, but not one that begins
// with an article or a number.
TEST(EnglishCoder, IsToldWhatToDo) {
  // Looser sentences need a known project: "should" works with billing and fails with invoices,
  // and "add ... to" must not swallow the shopping list. The last row also holds a negation, a
  // request taken back, and one with a second errand for somebody else, which are refused as a
  // whole.
  core::Expect(
      Understood,
      {
          {"coder.request | text run the tests", {"Tell Claude to run the tests.", "Have claude code run the tests!!"}},
          {"coder.request | project billing | text fix the login form",
           {"Have Claude fix the login form in billing", "Tell Claude to fix the login form for the billing project",
            "Ask Codex in billing to fix the login form", "Claude should fix the login form in billing"}},
          {"coder.request | project invoices | text fix the login form",
           {"Have Claude fix the login form in invoices"}},
          {"coder.request | project project invoices | text fix the login form",
           {"Have Claude fix the login form in project invoices"}},
          // What follows "for" and "on" is seldom a project.
          {"coder.request | text look for bugs", {"Tell Claude to look for bugs"}},
          {"coder.request | text go on vacation", {"Tell Claude to go on vacation"}},
          {"coder.request | text log in to the server", {"Tell Claude to log in to the server"}},
          {"coder.request | text fix it in the parser", {"Tell Claude to fix it in the parser"}},
          {"coder.request | text restart in 10 minutes", {"Tell Claude to restart in 10 minutes"}},
          {"coder.request | text log in again", {"Tell Claude to log in again"}},
          {"coder.request | text not push", {"tell Claude to not push"}},
          {"coder.request | project billing | text export is slow",
           {"Create a ticket for billing: export is slow", "New task for the billing project: export is slow",
            "Tell Claude in billing: export is slow", "Tell Claude that export in billing is slow"}},
          {"coder.request | project sync | text add retries", {"add retries to the sync project"}},
          {"-",
           {"Tell Claude not to push", "don't tell Claude anything", "Tell Claude to push, scratch that",
            "Claude should clean up the parser in invoices", "add milk to the shopping list",
            "Tell Claude to fix the tests and call Anna"}},
      });
}

}  // namespace
}  // namespace kesp::lang::en
