/*
 * Checks the German and English sentences spoken for mail results: lists, a single mail, search
 * hits, a briefing and answers drawn from mails. Small helpers build mail items, turn them into
 * JSON and wrap them in an action, and ExpectSaid gets that action with the German and then the
 * English wording. Most items carry kWednesday, which the expected texts read as today at 10:00,
 * so another clock or time zone would change their sentences. Text taken from a mail stays as it
 * is in both languages; only the words around it change.
 */
#include "lang/speech/speech_for_tests.h"
#include "mail/item.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using mail::Item;

// Dates the mail kWednesday, so wherever the time is spoken it comes out as today at 10:00. An
// empty subject or gist stands for a mail that has none.
Item From(std::string sender, std::string subject = "", std::string gist = "") {
  return {.from = std::move(sender), .subject = std::move(subject), .date = kWednesday, .gist = std::move(gist)};
}

// For cases where only the date matters. The date has to be valid RFC 3339, since the parsed value
// is taken without a check.
Item At(std::string_view date) { return {.from = "Eva", .date = ParseRfc3339(date).value()}; }

// Keeps order and duplicates, which the expected texts rely on: they name the mails in the order
// given here.
json::Array List(const std::vector<Item>& mails) {
  json::Array list;
  for (const Item& mail : mails) list.push_back(json::ToValue(mail));
  return list;
}

// Passing params replaces the default as a whole, so a case that sets only an offset carries no
// scope at all. The mails are set last and would overwrite any passed under that key.
core::Action Read(const std::vector<Item>& mails, Params params = {{"scope", "new"}}) {
  params.Set("mails", List(mails));
  return Done("query.mail", std::move(params));
}

// Three mails are told per turn. Of five, the first turn covers Eva, Ida and Max and ends in a
// question; offset 3 goes on with Ole and Ute, without the opening count and without a question,
// as nothing is left. An offset of 5, the length of the list, gives an empty sentence.
TEST(Mailbox, AFewMailsAtATime) {
  // The gist ends in an ellipsis and Eva's in a question mark, and neither gets a full stop after
  // it. In a list the attachment is only mentioned, not named.
  Item offer = From("Ida", "Angebot", "Gilt bis Freitag …");
  offer.attachments = {"Angebot.pdf"};
  const std::vector<Item> mails = {From("Eva", "Fest", "Kommst du?"), offer, From("Max"), From("Ole"), From("Ute")};
  // Newsletters and notices are counted apart from the list: 5 mails plus 1 and 1 are told as
  // three numbers, not as 7. With a person_name the opening uses that name, while the item keeps
  // the sender as written. An empty sender is told as unknown.
  ExpectSaid({
      {Read(mails, {{"scope", "unread"}, {"newsletters", 1}, {"notices", 1}}),
       "Du hast 5 ungelesene Mails, einen Newsletter und eine automatische Mail. Eva: „Fest“ – Kommst du? Ida: "
       "„Angebot“ – Gilt bis Freitag … Mit Anhang. Max. Soll ich weiterlesen?",
       "You have 5 unread emails, one newsletter and one automatic email. Eva: \"Fest\" – Kommst du? Ida: "
       "\"Angebot\" – Gilt bis Freitag … With an attachment. Max. Shall I go on?"},
      {Read(mails, {{"offset", 3}}), "Ole. Ute.", "Ole. Ute."},
      {Read(mails, {{"offset", 5}}), "", ""},
      {Read(mails, {{"ended", true}}), "Okay.", "Okay."},
      {Read({From("Eva")}, {{"scope", "recent"}, {"person_name", "Eva Lang"}}), "Eine Mail von Eva Lang. Eva.",
       "One email from Eva Lang. Eva."},
      {Read({From("", "Gewonnen")}), "Du hast eine neue Mail. Unbekannt: „Gewonnen“.",
       "You have one new email. Unknown: \"Gewonnen\"."},
  });
}

// With no mails the scope and the person choose the wording. Newsletters still get a mention, so
// that an empty list with 2 of them isn't told as an empty mailbox.
TEST(Mailbox, NothingThere) {
  ExpectSaid({
      {Read({}), "Keine neuen Mails.", "No new emails."},
      {Read({}, {{"scope", "recent"}}), "Keine Mails.", "No emails."},
      {Read({}, {{"scope", "unread"}, {"newsletters", 2}}), "Keine ungelesenen persönlichen Mails, nur 2 Newsletter.",
       "No unread personal emails, only 2 newsletters."},
      {Read({}, {{"scope", "recent"}, {"person_name", "Eva"}}), "Von Eva finde ich keine Mail.",
       "I can't find an email from Eva."},
      {Read({}, {{"scope", "new"}, {"person_name", "Eva"}}), "Keine neuen Mails von Eva.", "No new emails from Eva."},
  });
}

// Today is Wednesday, 2026-03-11, one hour ahead of UTC. The day is judged in local time: 23:30Z
// on the 10th is 0:30 on the 11th and counts as today, while 23:50+01:00 on the 10th is yesterday.
TEST(Mailbox, WhenAMailCame) {
  // Weekdays reach back six days: the 5th is told as Thursday, but the 4th was a Wednesday like
  // today and gets its date. A day ahead gets its date too, and one in another year also the year.
  // German has a word for the day before yesterday where English falls back on the weekday.
  const struct {
    std::string_view date;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {"2026-03-11T08:05:00Z", "heute um 9:05", "today at 9:05 AM"},
      {"2026-03-10T23:30:00Z", "heute um 0:30", "today at 12:30 AM"},
      {"2026-03-10T23:50:00+01:00", "gestern", "yesterday"},
      {"2026-03-09T09:00:00+01:00", "vorgestern", "on Monday"},
      {"2026-03-05T09:00:00+01:00", "am Donnerstag", "on Thursday"},
      {"2026-03-04T09:00:00+01:00", "am 4. März", "on March 4"},
      {"2026-03-12T09:00:00+01:00", "am 12. März", "on March 12"},
      {"2025-12-24T09:00:00+01:00", "am 24. Dezember 2025", "on December 24, 2025"},
  };
  for (const auto& [date, german, english] : cases) {
    ExpectSaid({{Done("query.mail", {{"what", "date"}, {"mail", json::ToValue(At(date))}}),
                 Format("Die Mail von Eva kam {}.", german), Format("The email from Eva came {}.", english)}});
  }
}

// A whole mail names its attachments, and its text takes the place of the gist.
TEST(Mailbox, AWholeMail) {
  const auto whole = [](Item mail) {
    return Done("query.mail", {{"what", "full"}, {"mail", json::ToValue(mail)}, {"mails", List({mail})}});
  };
  Item offer = From("Ida", "Angebot", "Anbei");
  offer.attachments = {"Angebot.pdf"};
  // Without a subject that part of the sentence drops out. The cut flag adds the remark that the
  // rest isn't read, and two attachments are counted before they are named, while a single one is
  // just named.
  Item minutes = From("Max");
  minutes.text = "Liebe alle, …";
  minutes.cut = true;
  minutes.attachments = {"Protokoll.pdf", "Plan.pdf"};
  // The last item has neither date nor text, so no time is spoken and the missing text is said
  // outright.
  ExpectSaid({
      {whole(offer), "Mail von Ida, heute um 10:00, Betreff „Angebot“: Anbei. Im Anhang: Angebot.pdf.",
       "Email from Ida, today at 10 AM, subject \"Angebot\": Anbei. Attached: Angebot.pdf."},
      {whole(minutes),
       "Mail von Max, heute um 10:00: Liebe alle, … Der Rest ist länger, den lese ich nicht vor. Im Anhang 2 Dateien: "
       "Protokoll.pdf, Plan.pdf.",
       "Email from Max, today at 10 AM: Liebe alle, … The rest is longer; I won't read it out. 2 attachments: "
       "Protokoll.pdf, Plan.pdf."},
      {whole({.from = "Eva"}), "Mail von Eva. Sie enthält keinen Text.", "Email from Eva. It has no text."},
  });
}

// The number spoken comes from the list, not from count: one mail with count 0 is still one mail
// found. A count above the list's length only turns it into "more than", so 4 mails with count 37
// give "more than 4", of which three are read.
TEST(Mailbox, FoundMails) {
  const auto found = [](const std::vector<Item>& mails, int count, bool count_only = false) {
    return Done("mail.search", {{"mails", List(mails)}, {"count", count}, {"count_only", count_only}});
  };
  const Item rent = From("Eva", "Miete");
  ExpectSaid({
      {found({}, 0), "Ich finde keine Mail, die passt.", "I can't find a matching email."},
      {found({rent}, 1), "Ich finde eine Mail. Eva, heute um 10:00: „Miete“.",
       "I found one email. Eva, today at 10 AM: \"Miete\"."},
      {found({rent, rent}, 2, true), "Ich finde 2 Mails.", "I found 2 emails."},
      {found({At("2026-03-10T09:00:00Z"), rent, rent, rent}, 37),
       "Ich finde mehr als 4 Mails. Die neuesten: Eva, gestern. Eva, heute um 10:00: „Miete“. Eva, heute um 10:00: "
       "„Miete“.",
       "I found more than 4 emails. The newest: Eva, yesterday. Eva, today at 10 AM: \"Miete\". Eva, today at 10 AM: "
       "\"Miete\"."},
      {found({rent}, 0, true), "Ich finde eine Mail.", "I found one email."},
  });
}

// Important mails are read one by one, up to four, and the rest is counted: 6 give four and "2
// more". If there are none, up to three of the others are read instead, so 4 give three and "one
// more".
TEST(Mailbox, Briefing) {
  const auto brief = [](const std::vector<Item>& important, const std::vector<Item>& other, Params params = {}) {
    params.Set("briefing", true);
    params.Set("important", List(important));
    params.Set("other", List(other));
    return Done("query.mail", std::move(params));
  };
  const Item meter = From("Stadtwerke", "Zählerstand", "Bitte bis Freitag melden.");
  const Item club = From("Verein", "Treffen");
  const Item house = From("Hausverwaltung");
  // Next to important mails, or with only_important, the others are merely counted with their
  // senders in brackets. The days are spoken only in the case where nothing came at all.
  ExpectSaid({
      {brief({meter}, {club, house},
             {{"newsletters", 3}, {"notices", 1}, {"automatic_names", json::Array{"Versandhandel", "Bahn"}}}),
       "Wichtig ist eine Mail: Stadtwerke – „Zählerstand“: Bitte bis Freitag melden. Außerdem 2 weitere persönliche "
       "Mails (Verein und Hausverwaltung). Am Ende 3 Newsletter und eine automatische Mail, unter anderem von "
       "Versandhandel und Bahn.",
       "One email looks important: Stadtwerke – \"Zählerstand\": Bitte bis Freitag melden. Also 2 other personal "
       "emails "
       "(Verein and Hausverwaltung). At the end 3 newsletters and one automatic email, among them from Versandhandel "
       "and Bahn."},
      {brief({house, house, house, house, house, house}, {}),
       "Wichtig sind 6 Mails: Hausverwaltung. Hausverwaltung. Hausverwaltung. Hausverwaltung. Und 2 weitere wichtige.",
       "6 emails look important: Hausverwaltung. Hausverwaltung. Hausverwaltung. Hausverwaltung. And 2 more important "
       "ones."},
      {brief({}, {club, house, house, house}),
       "Nichts, was dringend aussieht. Verein – „Treffen“. Hausverwaltung. Hausverwaltung. Dazu eine weitere "
       "persönliche Mail.",
       "Nothing that looks urgent. Verein – \"Treffen\". Hausverwaltung. Hausverwaltung. Plus one more personal "
       "email."},
      {brief({}, {club}, {{"only_important", true}}),
       "Nichts Wichtiges dabei. Außerdem eine weitere persönliche Mail (Verein).",
       "Nothing important. Also one other personal email (Verein)."},
      {brief({}, {}, {{"newsletters", 1}}), "Nichts, was dringend aussieht. Am Ende ein Newsletter.",
       "Nothing that looks urgent. At the end one newsletter."},
      {brief({}, {}, {{"days", 7}}), "In den letzten 7 Tagen ist keine Mail gekommen.", "No email in the last 7 days."},
  });
}

// An answer is followed by its source: sender, day, attachment and page. Page 2 is spoken, page 1
// is left out.
TEST(Mailbox, AnswersWithTheirSource) {
  const auto answer = [](Params more) {
    Params params{{"found", true},
                  {"answer", "42 Euro"},
                  {"source", json::ToValue(At("2026-03-09T09:00:00+01:00"))},
                  {"citation", json::ToValue(mail::Citation{.attachment = "Rechnung.pdf", .page = 2})}};
    // Runs after the defaults are set, so a case can replace the source or empty the citation.
    for (const auto& [key, value] : more.values()) params.Set(key, value);
    return Done("mail.ask", std::move(params));
  };
  // The key "shared" has three states: absent says nothing, a value says it went to the phone, and
  // an empty value says that sending failed. With source_only the answer is dropped and the line
  // ends without a full stop.
  ExpectSaid({
      {answer({}), "42 Euro. Das steht in der Mail von Eva von vorgestern, im Anhang „Rechnung.pdf“, Seite 2.",
       "42 Euro. That's from the email from Eva Monday, in the attachment \"Rechnung.pdf\", page 2."},
      {answer({{"source_only", true}}), "Quelle: Mail von Eva von vorgestern, im Anhang „Rechnung.pdf“, Seite 2",
       "Source: the email from Eva Monday, in the attachment \"Rechnung.pdf\", page 2"},
      {answer({{"citation", {}}, {"source", json::ToValue(At("2026-03-11T08:00:00Z"))}, {"shared", "Push"}}),
       "42 Euro. Das steht in der Mail von Eva von heute. Ich hab's dir aufs Handy geschickt.",
       "42 Euro. That's from the email from Eva today at 9 AM. I've sent it to your phone."},
      {answer({{"citation", json::ToValue(mail::Citation{.attachment = "Rechnung.pdf", .page = 1})},
               {"source", json::ToValue(At("2026-03-06T08:00:00Z"))},
               {"confidence", "low"},
               {"model_read", true},
               {"shared", ""}}),
       "Ich bin nicht ganz sicher: 42 Euro. Das steht in der Mail von Eva vom 6. März, im Anhang „Rechnung.pdf“. Den "
       "eingescannten Anhang habe ich nur mit dem Sprachmodell gelesen – prüf die Angabe lieber nach. Aufs Handy "
       "schicken konnte ich es nicht.",
       "I'm not quite sure: 42 Euro. That's from the email from Eva Friday, in the attachment \"Rechnung.pdf\". I "
       "could "
       "only read the scanned attachment with the language model – better double-check it. I couldn't send it to your "
       "phone."},
  });
}

// A considered count separates "the mails don't say" from "there is no such mail": tier latest
// with 1 considered blames the mail, without it the sender has none.
TEST(Mailbox, QuestionsWithoutAnswer) {
  const auto none = [](Params params) { return Done("mail.ask", std::move(params)); };
  // Where nothing was found, the offer of a deep search makes the sentence say where it has looked
  // so far. Of two scans only the first is named. The last case isn't finished yet, hence Of with
  // its own status instead of Done.
  ExpectSaid({
      {none({}), "Dazu finde ich keine Mail.", "I can't find an email about that."},
      {none({{"tier", "mail"}, {"considered", 1}}), "In dieser Mail steht das nicht.", "That email doesn't say."},
      {none({{"tier", "latest"}, {"from_name", "Eva"}, {"considered", 1}}),
       "In der letzten Mail von Eva steht das nicht.", "The last email from Eva doesn't say."},
      {none({{"tier", "latest"}, {"from_name", "Eva"}}), "Von Eva finde ich keine Mail.",
       "I can't find an email from Eva."},
      {none({{"considered", 3}, {"offer", "deep"}}), "Das steht in den Mails, die ich gefunden habe, nicht drin.",
       "The emails I found don't say."},
      {none({{"offer", "deep"}}),
       "Dazu finde ich keine Mail. Ich habe im Posteingang und in den Mails des letzten Jahres gesucht.",
       "I can't find an email about that. I looked in the inbox and in the last year's mail."},
      {none({{"deep", true}, {"scans", json::Array{"Brief.pdf", "Plan.pdf"}}}),
       "Dazu finde ich auch im ganzen Postfach keine Mail. Der Anhang „Brief.pdf“ ist eingescannt, den kann ich nicht "
       "lesen.",
       "I can't find an email about that, not even in the whole mailbox. The attachment \"Brief.pdf\" is a scan, I "
       "can't read it."},
      {Of("mail.ask", core::status::kHandedOver, {{"deep", true}, {"interim", true}}),
       "Im Posteingang war nichts dabei. Ich durchsuche jetzt das ganze Postfach gründlich, das dauert einen Moment – "
       "ich melde mich.",
       "Nothing in the inbox. I'm searching the whole mailbox thoroughly now, that takes a moment – I'll get back to "
       "you."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
