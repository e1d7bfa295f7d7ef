/*
 * Checks what is said and asked about mail, in German and in English. Each row holds an action,
 * built from a capability, a status and parameters, and the two sentences expected of it;
 * ExpectSaid takes the rows for results, ExpectAsked those for questions. Some expected sentences,
 * such as "Soll ich das so machen?", are general ones that the code for mail doesn't hold, so the
 * rows also pin down where it must stay silent. A changed wording has to be changed here in both
 * languages.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kClarify;
using core::status::kDiscarded;
using core::status::kDraft;
using core::status::kError;
using core::status::kHandedOver;
using core::status::kInbox;
using core::status::kRejected;

// A complete mail to one recipient. What is given in addition is set last and so replaces a
// default of the same key, as the forwarded mail below does with name, text and delivery.
Params ToEva(std::initializer_list<json::Member> more = {}) {
  Params params{{"to_name", "Eva Lang"}, {"to", "eva@firma.example"}, {"subject", "Freitag"}, {"text", "Ich komme."}};
  for (const auto& [key, value] : more) params.Set(key, value);
  return params;
}

TEST(Mail, Written) {
  // No "to_name" here: with a recipient, the sentence about the mail to that person would win over
  // the one about several addresses.
  const Params addresses{{"candidates", json::Array{"Eva (a.example)", "Eva (b.example)"}}};
  // A draft appears twice, as one really saved and as a test run with "dry_run". The four rows for
  // the inbox differ only in their parameters: several addresses, no person, a recipient, and a
  // recipient with a failure told first. The empty pair for kClarify means that nothing is said,
  // as the question is asked elsewhere.
  ExpectSaid({
      {Done("mail.compose", ToEva()), "Mail an Eva Lang geschickt.", "Email sent to Eva Lang."},
      {Done("mail.reply", ToEva()), "Antwort an Eva Lang geschickt.", "Reply sent to Eva Lang."},
      {Done("mail.forward", ToEva()), "An Eva Lang weitergeleitet.", "Forwarded to Eva Lang."},
      {Of("mail.reply", kDraft, ToEva()), "Die Mail an Eva Lang liegt als Entwurf in deinem Postfach.",
       "The email to Eva Lang is saved as a draft in your mailbox."},
      {Of("mail.compose", kDraft, ToEva({{"dry_run", true}, {"deliver", "draft"}})),
       "Testmodus: Die Mail an Eva Lang würde ich jetzt als Entwurf speichern.",
       "Test mode: I would now handle the email to Eva Lang."},
      {Of("mail.compose", kInbox, addresses),
       "Für diese Person kenne ich mehrere Adressen. Das kläre ich lieber im Gespräch, ich hab's in den Eingangskorb "
       "gelegt.",
       "I know several addresses for this person; I'd rather ask in a conversation, so it's in your inbox."},
      {Of("mail.compose", kInbox, {{"missing", "person"}}), "Ich hab's in den Eingangskorb gelegt.",
       "I put it in your inbox."},
      {Of("mail.compose", kInbox, ToEva()),
       "Die Mail an Eva Lang ist nicht rausgegangen. Ich hab sie in den Eingangskorb gelegt.",
       "The email to Eva Lang wasn't sent. I put it in your inbox."},
      {Of("mail.compose", kInbox, ToEva({{"failure", "auth"}})),
       "Die Anmeldung beim Postfach ist abgelaufen. Die Mail an Eva Lang ist nicht rausgegangen. Ich hab sie in den "
       "Eingangskorb gelegt.",
       "The mailbox login has expired. The email to Eva Lang wasn't sent. I put it in your inbox."},
      {Of("mail.compose", kHandedOver, ToEva()), "Das dauert gerade länger. Ich sag dir Bescheid.",
       "That's taking longer. I'll let you know."},
      {Of("mail.compose", kClarify, ToEva()), "", ""},
      {Of("share.self", kDraft), "Testmodus: Das würde ich dir jetzt aufs Handy schicken.",
       "Test mode: I would send that to your phone now."},
  });
}

TEST(Mail, Failures) {
  // Rejected rather than failed: for the same unknown failure "new" a reply that was rejected says
  // "Das schicke ich so nicht.", while one that failed blames the mailbox.
  const auto refused = [](std::string_view capability, Params params) {
    return Of(capability, kRejected, std::move(params));
  };
  // The same "timeout" is told in two ways, as a question may also fail at the language model.
  // "new" is in no table and stands for any unknown failure. A refused "query.mail" without a
  // reason falls back to the general refusal, and "unavailable" must not speak of the mailbox when
  // something was to go to the phone.
  ExpectSaid({
      {Of("mail.search", kError, {{"failure", "timeout"}}), "Das Postfach antwortet gerade nicht.",
       "The mailbox isn't answering right now."},
      {Of("mail.ask", kError, {{"failure", "timeout"}}), "Das Sprachmodell oder das Postfach antwortet gerade nicht.",
       "The language model or the mailbox isn't answering right now."},
      {Of("mail.ask", kError, {{"failure", "not_found"}}), "Die Mail finde ich nicht mehr.",
       "I can't find that email anymore."},
      {Of("mail.reply", kError, {{"failure", "new"}}), "Das hat beim Postfach nicht geklappt.",
       "That didn't work with the mailbox."},
      {refused("mail.reply", {{"failure", "new"}}), "Das schicke ich so nicht.", "I won't send that."},
      {refused("query.mail", {}), "Das mache ich so nicht.", "I can't do that here."},
      {refused("query.mail", {{"failure", "no_account"}, {"account_spoken", "Verein"}}),
       "Ein Mailkonto „Verein“ kenne ich nicht.", "I don't know a mail account \"Verein\"."},
      {refused("mail.compose", {{"failure", "no_address"}, {"person_spoken", "Opa"}}),
       "Ich finde keine Mailadresse von Opa. Ich rate keine Adressen.",
       "I can't find an email address for Opa, and I don't guess addresses."},
      {refused("mail.reply", {{"failure", "no_address"}, {"original_from", "Stadtwerke"}}),
       "Ich finde keine Mailadresse von Stadtwerke. Ich rate keine Adressen.",
       "I can't find an email address for Stadtwerke, and I don't guess addresses."},
      {refused("share.self", {{"failure", "private"}}), "Das schicke ich nur dir, nicht von hier aus.",
       "I only send that to you, not from here."},
      {Of("share.self", kError, {{"failure", "unavailable"}}), "Das konnte ich dir gerade nicht schicken.",
       "I couldn't send that to you right now."},
  });
}

// After a "no", or kept for later, an action tells nothing but that.
TEST(Mail, NoResultsOfWhatWasNotDone) {
  // Three capabilities that write no mail, so dropping them loses nothing and "Okay." is enough.
  // In the inbox they get the general sentence, and no count of mails found.
  for (const std::string_view capability : {"mail.ask", "mail.search", "query.mail"}) {
    ExpectSaid({
        {Of(capability, kDiscarded), "Okay.", "Okay."},  // nothing that was written is lost
        {Of(capability, kInbox), "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
    });
  }
  // The counterpart: a reply was already written, so its loss is named.
  ExpectSaid({{Of("mail.reply", kDiscarded), "Okay, verworfen.", "Okay, dropped."}});
}

TEST(Mail, Questions) {
  const auto ask = [](std::string_view capability, Params params) {
    return Of(capability, kClarify, std::move(params));
  };
  // Shared by two rows to show that the same candidates lead to different questions: which address
  // for a mail being written, or which sender for a search.
  const json::Member two{"candidates", json::Array{"Eva (a.example)", "Eva (b.example)"}};
  // 600 characters on 100 lines, well over the 400 that are read out, and with line breaks that
  // must turn into blanks.
  std::string letter;
  for (int i = 0; i < 100; ++i) letter += "Hallo\n";
  // What is left of it: 66 words with 65 blanks are 395 characters. One more word would make 401,
  // so the cut falls between words, and the rows add " …".
  std::string heard = "Hallo";
  for (int i = 1; i < 66; ++i) heard += " Hallo";
  // The forwarded mail checks two omissions at once: the address isn't repeated where the name is
  // the same but for its case, and a blank text leaves no "Text:" behind. The reply has neither
  // subject nor address, and both are missing from its question. The row with a failure asks to
  // try again instead of reading the mail back.
  ExpectAsked({
      {ask("mail.compose", ToEva({{"signature", true}})),
       "Mail an Eva Lang, eva at firma punkt example. Betreff: „Freitag“. Text: „Ich komme.“. Mit deiner Signatur. "
       "Senden?",
       "Email to Eva Lang, eva at firma dot example. Subject: \"Freitag\". Text: \"Ich komme.\". With your signature. "
       "Send it?"},
      {ask("mail.forward", ToEva({{"to_name", "Eva@Firma.example"}, {"text", " \n"}, {"deliver", "draft"}})),
       "Weiterleitung an Eva@Firma.example. Betreff: „Freitag“. Als Entwurf speichern?",
       "Forward to Eva@Firma.example. Subject: \"Freitag\". Save it as a draft?"},
      {ask("mail.reply", {{"to_name", "Eva"}, {"text", letter}}), "Antwort an Eva. Text: „" + heard + " …“. Senden?",
       "Reply to Eva. Text: \"" + heard + " …\". Send it?"},
      {ask("mail.compose", ToEva({{"failure", "timeout"}})),
       "Das Postfach antwortet gerade nicht. Soll ich es noch einmal versuchen?",
       "The mailbox isn't answering right now. Shall I try again?"},
      {ask("mail.compose", {two, {"person_spoken", "Eva"}}),
       "Für Eva kenne ich mehrere Adressen: Eva (a.example) oder Eva (b.example). Welche?",
       "I know several addresses for Eva: Eva (a.example) or Eva (b.example). Which one?"},
      {ask("query.mail", {two, {"person_spoken", "Eva"}, {"senders", true}}),
       "Meinst du Eva (a.example) oder Eva (b.example)?", "Do you mean Eva (a.example) or Eva (b.example)?"},
      {ask("mail.ask", {{"offer", "deep"}}), "Soll ich das ganze Postfach gründlich durchsuchen?",
       "Shall I search the whole mailbox thoroughly?"},
      {ask("mail.ask", {{"offer", "full"}}), "Soll ich dir die ganze Mail vorlesen?",
       "Shall I read you the whole email?"},
      {ask("mail.search", {}), "Soll ich das so machen?", "Should I go ahead?"},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
