// What the user's mailbox holds: mails read out or found, the briefing, and answers that stand in a mail.
#include <algorithm>
#include <span>
#include <string_view>
#include <vector>

#include "lang/speech/sentences.h"
#include "mail/item.h"

namespace kesp::lang::speech {
namespace {

using Mails = std::span<const mail::Item>;

// Taking more from a span than it holds is undefined, hence the minimum. The result is only a
// view, so the mails must outlive it.
Mails First(Mails mails, size_t count) { return mails.first(std::min(mails.size(), count)); }

// With a full stop, unless it ends as a sentence does.
std::string Closed(std::string text) {
  // Strings rather than characters, as "…" takes several bytes in UTF-8. A closing quotation mark
  // isn't an end: a line that stops with „Wann?“ still gets its full stop. Empty text would become
  // a lone ".", but the callers here pass none.
  constexpr std::string_view kEnds[] = {".", "…", "?", "!"};
  const bool is_closed = std::ranges::any_of(kEnds, [&](std::string_view end) { return text.ends_with(end); });
  return is_closed ? text : text + ".";
}

// Turns the parameters of an action into speech. Said picks one of several tellings, and these
// share the helpers below for sender, count and date. Nothing is fetched or changed.
class Mailbox final : Grammar {
 public:
  Mailbox(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar), action_(action), params_(action.params), mails_(params_.List<mail::Item>("mails")) {}

  // Capability first, then the flags, then "what". The flags are tested in order, so "ended" wins
  // over a briefing, and a briefing over mails told beside a chat.
  std::string Said() const {
    if (action_.capability == "mail.ask") return Answered();
    if (action_.capability == "mail.search") return Found();
    if (params_.Flag("ended")) return "Okay.";
    if (params_.Flag("briefing")) return Briefing();
    if (params_.Flag("beside")) return Beside();
    const std::string what = params_.Text("what");
    const std::optional<mail::Item> one = params_.As<mail::Item>("mail");
    if (one && what == "date") {
      return Say("Die Mail von {} kam{}.", "The email from {} came{}.", Sender(*one), Led(" {}", " {}", Came(*one)));
    }
    // "full" without a mail that goes with it falls back to reading out the list.
    return one && what == "full" ? Whole(*one) : ReadOut();
  }

 private:
  // Told of behind somebody's chat messages: "Dazu eine neue Mail: „Heute Abend“."
  std::string Beside() const {
    // The count below covers all mails, but only the first three are looked at for a subject. One
    // without a subject is skipped and not replaced by the fourth.
    std::vector<std::string> subjects;
    for (const mail::Item& mail : First(mails_, 3)) {
      if (!mail.subject.empty()) subjects.push_back(Say("„{}“", "\"{}\"", mail.subject));
    }
    return Say("Dazu {}{}.", "And {}{}.", Count(mails_.size(), Scope(params_.Text("scope"))),
               Led(": {}", ": {}", And(subjects)));
  }

  std::string ReadOut() const {
    const Excerpt part(mails_, params_);
    // Told only at the start, so that going on with the next part doesn't repeat the count. It
    // also covers an empty list, where the loop adds nothing.
    std::string said = params_.Int("offset") == 0 ? Overview() : "";
    for (const mail::Item& mail : part.items) {
      // Both parts may be missing. With the sender Eva, the subject "Freitag" and the gist "sie
      // kommt" it makes: Eva: „Freitag“ – sie kommt.
      const std::string about = Led(": „{}“", ": \"{}\"", mail.subject) + Led(" – {}", " – {}", mail.gist);
      said = Joined({said, Closed(Sender(mail) + about),
                     mail.attachments.empty() ? "" : Say("Mit Anhang.", "With an attachment.")});
    }
    return part.has_more ? Joined({said, Say("Soll ich weiterlesen?", "Shall I go on?")}) : said;
  }

  std::string Overview() const {
    const std::string scope = Scope(params_.Text("scope"));
    const std::string sender = params_.Text("person_name");
    if (mails_.empty()) return None(scope, sender);
    // The count opens the sentence here, so "eine Mail" has to become "Eine Mail von Eva."
    // Newsletters and automatic mails go unmentioned when one sender was asked for.
    if (!sender.empty()) return Say("{} von {}.", "{} from {}.", text::Capitalized(Count(mails_.size())), sender);
    std::vector<std::string> all = AutomaticMails("einen Newsletter");
    // Put in front, so that the mails of the list come before newsletters and notices: "Du hast 3
    // neue Mails und 2 Newsletter."
    all.insert(all.begin(), Count(mails_.size(), scope));
    return Say("Du hast {}.", "You have {}.", And(all));
  }

  std::string None(const std::string& scope, const std::string& sender) const {
    // After "Keine" the German word needs another ending: "neue" becomes "neuen". Without a scope
    // the whole piece is empty, with its blank, and "Keine Mails." remains.
    const std::string of_scope = Led("{}n ", "{} ", scope);
    if (!sender.empty()) {
      return scope.empty() ? Say("Von {} finde ich keine Mail.", "I can't find an email from {}.", sender)
                           : Say("Keine {}Mails von {}.", "No {}emails from {}.", of_scope, sender);
    }
    // Newsletters and notices aren't in the list that was found empty, so they are named here:
    // "Keine neuen persönlichen Mails, nur 2 Newsletter."
    const std::string automatic = Automatic();
    return automatic.empty()
               ? Say("Keine {}Mails.", "No {}emails.", of_scope)
               : Say("Keine {}persönlichen Mails, nur {}.", "No {}personal emails, only {}.", of_scope, automatic);
  }

  std::string Whole(const mail::Item& mail) const {
    // Without an end of its own, as it goes on either with a colon and the text or with a full
    // stop and the note that there is none.
    const std::string head = Say("Mail von {}{}{}", "Email from {}{}{}", Sender(mail), Led(", {}", ", {}", Came(mail)),
                                 Led(", Betreff „{}“", ", subject \"{}\"", mail.subject));
    // The gist stands in for a missing text. Both are members of the mail, so the reference holds
    // as long as the mail does.
    const std::string& text = mail.text.empty() ? mail.gist : mail.text;
    return Joined(
        {text.empty() ? Say("{}. Sie enthält keinen Text.", "{}. It has no text.", head) : head + ": " + Closed(text),
         mail.cut ? Say("Der Rest ist länger, den lese ich nicht vor.", "The rest is longer; I won't read it out.")
                  : "",
         Attached(mail.attachments)});
  }

  std::string Attached(std::span<const std::string> files) const {
    const std::string names = text::Join(files, ", ");
    // Without files the joined names are empty and Led gives nothing, so no case for zero is
    // needed. Two files give "Im Anhang 2 Dateien: a.pdf, b.pdf."
    return files.size() > 1 ? Say("Im Anhang {} Dateien: {}.", "{} attachments: {}.", files.size(), names)
                            : Led("Im Anhang: {}.", "Attached: {}.", names);
  }

  std::string Found() const {
    if (mails_.empty()) return Say("Ich finde keine Mail, die passt.", "I can't find a matching email.");
    // "count" may exceed the number of mails handed over. With 12 counted and 10 in the list,
    // "mehr als 10 Mails" is said, not the 12. The signed size keeps the comparison with the
    // signed parameter correct.
    const bool has_more = params_.Int("count") > std::ssize(mails_);
    const std::string kind = params_.Flag("unread") ? Scope("unread") : "";
    const std::string count = (has_more ? Say("mehr als ", "more than ") : "") + Count(mails_.size(), kind);
    std::string said = Say("Ich finde {}.", "I found {}.", count);
    if (params_.Flag("count_only")) return said;
    // Relies on the list coming with the newest first; nothing is sorted here. A single mail needs
    // the heading only if there are more behind it.
    if (has_more || mails_.size() > 1) said += Say(" Die neuesten:", " The newest:");
    for (const mail::Item& mail : First(mails_, 3)) {
      const std::string about = Led(", {}", ", {}", Came(mail)) + Led(": „{}“", ": \"{}\"", mail.subject);
      said = Joined({said, Closed(Sender(mail) + about)});
    }
    return said;
  }

  std::string Briefing() const {
    // So many important mails are told one by one, the rest is only counted: of 6, four are told,
    // followed by "Und 2 weitere wichtige."
    constexpr size_t kMost = 4;
    const auto important = params_.List<mail::Item>("important");
    const auto other = params_.List<mail::Item>("other");
    const std::string automatic = Automatic();
    // All three must be empty. A briefing with nothing but newsletters still goes on below and
    // names them at the end.
    if (important.empty() && other.empty() && automatic.empty()) {
      const int64_t days = params_.Int("days");
      return days > 1 ? Say("In den letzten {} Tagen ist keine Mail gekommen.", "No email in the last {} days.", days)
                      : None(Scope("new"), "");
    }
    const size_t more = important.size() - First(important, kMost).size();
    const std::string names =
        Led(", unter anderem von {}", ", among them from {}", And(params_.Texts("automatic_names")));
    // The other mails are told one by one only if none is important and the user didn't ask for
    // important ones alone; otherwise they get one sentence with their number.
    return Joined({Opening(important.size()), Briefly(First(important, kMost)),
                   more == 1 ? Say("Und eine weitere wichtige.", "And one more important one.") : "",
                   more > 1 ? Say("Und {} weitere wichtige.", "And {} more important ones.", more) : "",
                   Others(other, important.empty() && !params_.Flag("only_important")),
                   automatic.empty() ? "" : Say("Am Ende {}{}.", "At the end {}{}.", automatic, names)});
  }

  std::string Opening(size_t important) const {
    if (important > 1) return Say("Wichtig sind {} Mails:", "{} emails look important:", important);
    if (important == 1) return Say("Wichtig ist eine Mail:", "One email looks important:");
    return params_.Flag("only_important") ? Say("Nichts Wichtiges dabei.", "Nothing important.")
                                          : Say("Nichts, was dringend aussieht.", "Nothing that looks urgent.");
  }

  // What is not important: told where nothing else is, else only counted.
  std::string Others(Mails mails, bool is_told) const {
    // Used by both ways of telling. Of five mails, the long way tells three and adds "Dazu 2
    // weitere persönliche Mails."; the short way counts all five and names the senders of the
    // first three.
    const Mails first = First(mails, 3);
    if (is_told) {
      const size_t more = mails.size() - first.size();
      return Joined(
          {Briefly(first),
           more > 0 ? Say("Dazu {}.", "Plus {}.", Count(more, Say("weitere persönliche", "more personal"))) : ""});
    }
    // Without this the sentence would count zero mails and have empty brackets. The long way needs
    // no such check, as it is made of parts that vanish.
    if (mails.empty()) return "";
    std::vector<std::string> senders;
    for (const mail::Item& mail : first) senders.push_back(Sender(mail));
    return Say("Außerdem {} ({}).", "Also {} ({}).", Count(mails.size(), Say("weitere persönliche", "other personal")),
               And(senders));
  }

  std::string Briefly(Mails mails) const {
    std::string said;
    for (const mail::Item& mail : mails) {
      const std::string about = Led(" – „{}“", " – \"{}\"", mail.subject) + Led(": {}", ": {}", mail.gist);
      said = Joined({said, Closed(Sender(mail) + about)});
    }
    return said;
  }

  // Checked in this order: only the source, then a search that still runs, then the answer. While
  // the search runs no answer is looked at.
  std::string Answered() const {
    if (params_.Flag("source_only")) return Led("Quelle: {}", "Source: {}", Source());
    if (action_.status == core::status::kHandedOver) {
      return Say(
          "Im Posteingang war nichts dabei. Ich durchsuche jetzt das ganze Postfach gründlich, das dauert einen "
          "Moment – ich melde mich.",
          "Nothing in the inbox. I'm searching the whole mailbox thoroughly now, that takes a moment – I'll get "
          "back to you.");
    }
    // Trimmed first, so that an answer of mere blanks counts as none. "found" must be set as well:
    // text alone isn't taken for an answer.
    const std::string answer(text::Trim(params_.Text("answer")));
    if (!params_.Flag("found") || answer.empty()) {
      const std::vector<std::string> scans = params_.Texts("scans");
      return Joined(
          {Unanswered(), Led("Der Anhang „{}“ ist eingescannt, den kann ich nicht lesen.",
                             "The attachment \"{}\" is a scan, I can't read it.", scans.empty() ? "" : scans.front())});
    }
    // The doubt goes before the answer, so that it is heard first; the source, the warning about a
    // scan and the sending to the phone follow.
    return Joined({params_.Text("confidence") == "low" ? Say("Ich bin nicht ganz sicher:", "I'm not quite sure:") : "",
                   Closed(answer), Led("Das steht in der {}.", "That's from {}.", Source()),
                   params_.Flag("model_read")
                       ? Say("Den eingescannten Anhang habe ich nur mit dem Sprachmodell gelesen – prüf die Angabe "
                             "lieber nach.",
                             "I could only read the scanned attachment with the language model – better double-check "
                             "it.")
                       : "",
                   params_.Has("shared") ? Shared() : ""});
  }

  std::string Shared() const {
    // The parameter says two things: that it is there means sending was tried, and empty text
    // means that it failed. The caller therefore checks with Has before it calls this.
    return params_.Text("shared").empty()
               ? Say("Aufs Handy schicken konnte ich es nicht.", "I couldn't send it to your phone.")
               : Say("Ich hab's dir aufs Handy geschickt.", "I've sent it to your phone.");
  }

  // From the narrowest search to the widest. "considered" separates mails that were read and don't
  // say it from no mails at all, which for the last mail of a sender ends in "Von Eva finde ich
  // keine Mail."
  std::string Unanswered() const {
    const std::string tier = params_.Text("tier");
    const std::string sender = params_.Text("from_name");
    const bool has_mails = params_.Int("considered") > 0;
    if (tier == "mail") return Say("In dieser Mail steht das nicht.", "That email doesn't say.");
    if (tier == "latest" && !sender.empty()) {
      return has_mails
                 ? Say("In der letzten Mail von {} steht das nicht.", "The last email from {} doesn't say.", sender)
                 : None("", sender);
    }
    if (has_mails) {
      return Say("Das steht in den Mails, die ich gefunden habe, nicht drin.", "The emails I found don't say.");
    }
    if (params_.Flag("deep")) {
      return Say("Dazu finde ich auch im ganzen Postfach keine Mail.",
                 "I can't find an email about that, not even in the whole mailbox.");
    }
    // Where it was searched is told only with the offer to go deeper, the same value for which
    // Mail::Asked asks about the whole mailbox.
    return Joined({Say("Dazu finde ich keine Mail.", "I can't find an email about that."),
                   params_.Text("offer") == "deep"
                       ? Say("Ich habe im Posteingang und in den Mails des letzten Jahres gesucht.",
                             "I looked in the inbox and in the last year's mail.")
                       : ""});
  }

  // "Mail von Eva vom 3. März, im Anhang „Rechnung“, Seite 2"; "the email from Eva March 3, …".
  std::string Source() const {
    const std::optional<mail::Item> mail = params_.As<mail::Item>("source");
    if (!mail) return "";
    const mail::Citation place = params_.As<mail::Citation>("citation").value_or(mail::Citation());
    // The first page isn't worth naming, and a page is told only together with its attachment.
    // Without a citation the default one has to serve.
    const std::string page = place.page > 1 ? Say(", Seite {}", ", page {}", place.page) : "";
    return Say("Mail von {}{}{}", "the email from {}{}{}", Sender(*mail), Led(" {}", " {}", Dated(*mail)),
               place.attachment.empty()
                   ? ""
                   : Say(", im Anhang „{}“{}", ", in the attachment \"{}\"{}", place.attachment, page));
  }

  // Never empty, which the sentences built on it rely on: each line about a mail starts with a
  // name.
  std::string Sender(const mail::Item& mail) const {
    return mail.from.empty() ? Say("Unbekannt", "Unknown") : mail.from;
  }

  // "eine neue Mail", "3 neue Mails"; "one new email", "3 new emails".
  std::string Count(size_t count, const std::string& kind = "") const {
    // The kind brings its own blank, so "eine Mail" has no gap when there is none. Zero takes the
    // plural.
    const std::string what = Led("{} ", "{} ", kind);
    return count == 1 ? Say("eine {}Mail", "one {}email", what) : Say("{} {}Mails", "{} {}emails", count, what);
  }

  // "2 Newsletter und eine automatische Mail"; empty when there are none.
  std::string Automatic() const { return And(AutomaticMails("ein Newsletter")); }

  // The caller gives the German form, as the case differs: "Du hast einen Newsletter", but "nur
  // ein Newsletter". The English pattern has no placeholder and ignores it.
  std::vector<std::string> AutomaticMails(std::string_view one_newsletter) const {
    const int64_t newsletters = params_.Int("newsletters");
    const int64_t notices = params_.Int("notices");
    std::vector<std::string> parts;
    if (newsletters == 1) parts.push_back(Say("{}", "one newsletter", one_newsletter));
    if (newsletters > 1) parts.push_back(Say("{} Newsletter", "{} newsletters", newsletters));
    // Checked to be positive before the cast, as a negative number would turn into a huge unsigned
    // one.
    if (notices > 0) parts.push_back(Count(static_cast<size_t>(notices), Say("automatische", "automatic")));
    return parts;
  }

  // "heute um 9:05", "gestern", "am Montag", "am 3. März 2025"; empty for a mail without a date.
  std::string Came(const mail::Item& mail) const {
    if (!mail.date.IsSet()) return "";
    const CivilSecond clock = mail.date.In(zone()).Reading();
    // Counts calendar days in the user's time zone, not spans of 24 hours: at 0:10 a mail from
    // 23:50 is already "gestern".
    const int64_t ago = CivilDay(now().In(zone()).Reading()) - CivilDay(clock);
    // The German pattern takes hour and minute, with 5 minutes written as "05"; the English one
    // skips both and picks the third argument.
    if (ago == 0) return Say("heute um {}:{:02}", "today at {2}", clock.hour(), clock.minute(), Clock(mail.date));
    if (ago == 1) return Say("gestern", "yesterday");
    if (ago == 2 && german()) return "vorgestern";
    // Ends at six days, since after seven the weekday would be the same as today's. English comes
    // here for two days ago as well. A date in the future matches none of these cases and is told
    // in full.
    if (2 <= ago && ago <= 6) return Say("am {}", "on {}", DayName(cctz::get_weekday(CivilDay(clock))));
    return Say("am {}", "on {}", Date(mail));
  }

  // "von gestern", "vom 3. März"; "yesterday", "Monday", "March 3".
  std::string Dated(const mail::Item& mail) const {
    const std::string came = Came(mail);
    if (came.empty()) return "";
    if (!german()) return Bare(came);
    if (came.starts_with("heute")) return "von heute";
    // A weekday is replaced by the date: "am Montag" becomes "vom 3. März", while "gestern" only
    // gets "von" before it. The time of a mail from today was dropped above.
    return came.starts_with("am ") ? "vom " + Date(mail) : "von " + came;
  }

  // "3. März", "March 3"; with the year when it is another one.
  std::string Date(const mail::Item& mail) const {
    const CivilSecond date = mail.date.In(zone()).Reading();
    const bool is_this_year = date.year() == now().In(zone()).Reading().year();
    // Named with its class, because this method hides the one of the same name in Grammar. The
    // year is compared in the user's time zone and joined as "3. März 2025" or "March 3, 2025".
    return Grammar::Date(CivilDay(date)) + (is_this_year ? "" : Say(" {}", ", {}", date.year()));
  }

  const core::Action& action_;
  const core::Params& params_;
  // Held by value, as the views made by First point into it. Read from params_, so it has to be
  // declared after it.
  const std::vector<mail::Item> mails_;
};

}  // namespace

// Checks neither capability nor status; Mail::Said calls it only for what is done or handed over.
std::string TellMail(const Grammar& grammar, const core::Action& action) { return Mailbox(grammar, action).Said(); }

}  // namespace kesp::lang::speech
