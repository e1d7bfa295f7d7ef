/*
 * Holds the exact German and English wording for phone calls: what is said of an outcome, how a
 * call is confirmed, and what is asked when the person or the number is open. Each case gives an
 * action and its text in both languages, so a change to either shows. Outcomes and confirmations
 * go through the shared helpers, while questions with options are put to the language directly.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kError;
using core::status::kRejected;

TEST(Calls, Outcomes) {
  // Has both a name and the spoken words, to show that the name wins: "Mama", not "deine Mutter".
  const Params mama{{"name", "Mama"}, {"spoken", "meine Mutter"}};
  // Beside the usual outcomes these cover the edges: a failed call without a callee loses " bei"
  // and " to" along with the name, "my boss" is told back as "your boss" in both languages, and a
  // draft is met with silence.
  ExpectSaid({
      {Done("call.start", mama), "Ich rufe Mama an. Dein Telefon klingelt gleich.",
       "Calling Mama. Your phone will ring in a moment."},
      {Done("call.start", {{"name", "Mama"}, {"dry_run", true}}),
       "Probelauf: Ich würde jetzt Mama anrufen. Es wird nicht wirklich gewählt.",
       "Dry run: I would call Mama now. Nothing is actually dialed."},
      {Of("call.start", kError, mama), "Der Anruf bei Mama hat nicht geklappt.", "The call to Mama didn't go through."},
      {Of("call.start", kError), "Der Anruf hat nicht geklappt.", "The call didn't go through."},
      {Of("call.start", kError, {{"name", "Mama"}, {"failure", "unanswered"}}),
       "Die Telefonanlage hat nicht geantwortet – ich weiß nicht, ob der Anruf bei Mama zustande kommt.",
       "The phone server didn't answer, so I don't know whether the call to Mama will go through."},
      {Of("call.start", kRejected, mama, "no number"), "Für Mama ist keine Telefonnummer hinterlegt.",
       "There's no phone number for Mama."},
      {Of("call.start", kRejected, {}, "calls not configured"), "Anrufen ist bei mir nicht eingerichtet.",
       "Calling isn't set up."},
      {Of("call.start", kRejected, {{"spoken", "my boss"}}, "contact not found"),
       "Ich finde your boss nicht im Adressbuch.", "I can't find your boss in the contacts."},
      {Of("call.start", core::status::kInbox, {{"failure", "private"}}),
       "Anrufen kann ich nur für dich, nicht hier. Hab's in den Eingangskorb gelegt.",
       "I only make calls for you, not here. I put it in the inbox."},
      {Of("call.start", core::status::kDraft, mama), "", ""},
  });
}

// First the yes-or-no question before a call, then the questions that offer a choice.
TEST(Calls, Questions) {
  const auto to = [](Params params) { return Of("call.start", core::status::kClarify, std::move(params)); };
  // An empty phone leaves no stray comma. The spoken "meine Mutter" turns into "deine Mutter" even
  // in the English sentence, and has a capital only where it begins the sentence. Without name and
  // spoken words the general question is expected.
  ExpectAsked({
      {to({{"name", "Mama"}, {"phone", "mobile"}}), "Mama, Handy, anrufen?", "Call Mama, mobile?"},
      {to({{"name", "Mama"}, {"phone", ""}}), "Mama anrufen?", "Call Mama?"},
      {to({{"spoken", "meine Mutter"}}), "Deine Mutter anrufen?", "Call deine Mutter?"},
      {to({}), "Soll ich das so machen?", "Should I go ahead?"},
  });
  // The cases follow the branches of the question in order: no options, options without a name,
  // several numbers of a known person, and a kind of number that this person lacks. The first has
  // a name and still asks whom to call.
  const struct {
    Params params;
    std::vector<std::string> options;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {{{"name", "Mama"}}, {}, "Wen soll ich anrufen?", "Who should I call?"},
      {{{"spoken", "Anna"}}, {"Anna", "Anja"}, "Wen meinst du: Anna oder Anja?", "Who do you mean: Anna or Anja?"},
      {{{"name", "Mama"}},
       {"a", "b", "c"},
       "Welche Nummer von Mama: a, b oder c?",
       "Which number for Mama: a, b or c?"},
      {{{"name", "Mama"}, {"missing", true}, {"phone", "work"}},
       {"a", "b"},
       "Für Mama ist keine Nummer „Büro“ hinterlegt. A oder b?",
       "There's no work number for Mama. A or b?"},
  };
  for (const auto& [params, options, german, english] : cases) {
    const core::Action action = Of("call.start", core::status::kClarify, params);
    // True stands for German, false for English.
    EXPECT_EQ(InLanguage(true).CallQuestion(action, options), german);
    EXPECT_EQ(InLanguage(false).CallQuestion(action, options), english);
  }
}

}  // namespace
}  // namespace kesp::lang::speech
