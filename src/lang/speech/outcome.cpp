// What became of an action for which no domain speaks.
#include <algorithm>
#include <string_view>
#include <vector>

#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// By the capability of what is done.
constexpr Phrase kDone[] = {
    {"feedback", "Danke, hab ich mir notiert.", "Thanks, I've noted that."},
    {"idea.create", "Idee notiert.", "Idea saved."},
    {"list.add", "Steht drauf.", "Added."},
    {"list.clear", "Die Liste ist leer.", "The list is empty."},
    {"list.remove", "Gestrichen.", "Taken off."},
    {"note.create", "Notiz gespeichert.", "Note saved."},
    {"system.help", "Ich kann dir Termine, To-dos und Erinnerungen sagen, Geräte schalten oder etwas notieren.",
     "I can tell you your calendar, to-dos and reminders, switch devices or take a note."},
    {"todo.complete", "Abgehakt.", "Done."},
};

// Reasons for a failed message that tell a listener nothing.
constexpr std::string_view kSilentReasons[] = {"agent failed", "agent reported failure", "no confirmation from agent"};

// Picks the sentence by status first and by capability second. Said() tells what became of the
// action, Confirmed() asks before it is done. An empty string means that nothing is to be said,
// and an empty Sentence that there is no question.
class Outcome final : Grammar {
 public:
  // The base is built before the members, so Name() can already be used to turn the person's id
  // into the name that is spoken.
  Outcome(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar), action_(action), params_(action.params), person_(Name(action.params.Text("person"))) {}

  // A status not listed here, such as kClarify, gives an empty string.
  std::string Said() const {
    const core::Status& status = action_.status;
    if (status == core::status::kDone) return Done();
    if (status == core::status::kDraft) return Drafted();
    if (status == core::status::kInbox) return Kept();
    if (status == core::status::kHandedOver) return HandedOver();
    if (status == core::status::kRejected) return Refused();
    if (status == core::status::kError) return Failed();
    if (status == core::status::kDiscarded) return Dropped();
    return "";
  }

  // The question before a message is sent.
  Sentence Confirmed() const {
    // Clearing a list gets a stronger question than the other actions, and it names the list.
    if (Is("list.clear")) {
      return Say("Soll ich wirklich alles von der {} streichen?", "Should I really take everything off the {}?",
                 params_.Text("list"));
    }
    if (!Is("message.send")) return ConfirmedByTitle();
    const std::string message = params_.Text("text");
    // Without a recipient or a text there is nothing the user could agree to, so no question is
    // formed here.
    if (person_.empty() || message.empty()) return std::nullopt;
    const std::string channel = params_.Text("channel");
    if (channel.empty()) return Say("An {}: {} Abschicken?", "To {}: {} Send it?", person_, QuotedSentence(message));
    // When the wanted channel is missing, that is said first, so that the user learns why another
    // one is offered. NoChannel() is empty otherwise and leaves just the question.
    return Joined({NoChannel(), Say("Per {} an {}: {} Abschicken?", "Via {} to {}: {} Send it?", Channel(channel),
                                    person_, QuotedSentence(message))});
  }

 private:
  // Whoever is not sure what was understood hears what it is about.
  Sentence ConfirmedByTitle() const {
    // The content is used only when the title is empty. With neither there is nothing to quote,
    // and no question.
    std::string title = ShortTitle(params_.Text("title"));
    if (title.empty()) title = ShortTitle(params_.Text("content"));
    if (title.empty()) return std::nullopt;
    return Say("„{}“ – soll ich das so machen?", "\"{}\" – should I go ahead?", title);
  }

  bool Is(std::string_view capability) const { return action_.capability == capability; }
  // Compares the id from the parameters with the speaker, not the spoken name in person_. An
  // action without a person counts as the speaker's own.
  bool IsForSomeoneElse() const { return !person_.empty() && params_.Text("person") != speaker(); }

  std::string Done() const {
    // The user's own sentences go before the fixed ones, so a kind from the settings can replace
    // "Notiz gespeichert." for a note.create.
    if (std::string kept = OfOwnKind(); !kept.empty()) return kept;
    // kDone is the table of phrases above, not the status core::status::kDone that Said() compares
    // with.
    if (std::string fixed = Find(kDone, action_.capability); !fixed.empty()) return fixed;
    if (Is("agent.delegate") || Is("agent.reply")) return params_.Text("reply");
    if (Is("agent.status")) return TellTasks(*this, action_);
    if (Is("calc")) return Calculated();
    if (Is("chat.reply")) return params_.Text("text");
    if (Is("event.create")) return Say("Termin{} eingetragen.", "Added to your calendar{}.", ThenWhen());
    if (Is("message.send")) return Sent();
    if (Is("nav.route")) return Routed();
    if (Is("query.calendar") || Is("query.list")) return TellCalendar(*this, action_);
    if (Is("query.time")) return TellTime(*this, action_);
    if (Is("query.todos")) return TellTodos(*this, action_);
    if (Is("reminder.create")) {
      // A reminder for the speaker says "dich", one for somebody else says the name. The time is
      // left out when IsAnyHour() holds.
      const std::string whom = IsForSomeoneElse() ? person_ : Say("dich", "you");
      return Say("Ich erinnere {}{}.", "I'll remind {}{}.", whom, IsAnyHour() ? "" : ThenWhen());
    }
    if (Is("system.undo")) {
      // What was restored needs no list of titles; otherwise each undone action is quoted by its
      // short title.
      if (params_.Flag("restored")) return Say("Okay, wieder wie vorher.", "Okay, back to how it was.");
      std::vector<std::string> undone;
      for (const std::string& title : params_.Texts("undone")) {
        undone.push_back(Say("„{}“", "\"{}\"", ShortTitle(title)));
      }
      return Say("Rückgängig gemacht: {}.", "Undone: {}.", And(undone));
    }
    if (Is("todo.create")) {
      if (IsForSomeoneElse()) return Say("To-do für {}{} angelegt.", "To-do for {}{} created.", person_, ThenWhen());
      // A to-do of one's own is told briefly, with the time after a comma. One for somebody else
      // names the person, so that a wrong one is noticed.
      return Say("Notiert{}.", "Got it{}.", Led(", {}", ", {}", When(action_)));
    }
    // Reached by capabilities without a sentence of their own. They tell an assumption that
    // matters, or nothing.
    return Assumed();
  }

  // Whether one of several hours was taken that the user does not want to hear of: else it would matter more.
  bool IsAnyHour() const {
    // All three conditions must hold for the same assumption. A time taken without alternatives is
    // still told.
    return std::ranges::any_of(action_.assumptions, [](const core::Assumption& assumed) {
      return assumed.slot == "time" && assumed.certainty == core::certainty::kMinor && !assumed.alternatives.empty();
    });
  }

  // The space belongs to the inserted part, so a sentence without a time closes up: "Termin
  // eingetragen."
  std::string ThenWhen() const { return Led(" {}", " {}", When(action_)); }

  // A kind of capture from the user's own settings, with its own sentence: "Rechnung notiert, fällig morgen."
  std::string OfOwnKind() const {
    // An empty result means that the kind has no sentence in the settings, and Done() goes on to
    // the next source.
    const std::string kind = params_.Text("kind");
    const auto noted = custom().noted.find(kind);
    if (noted == custom().noted.end()) return "";
    const auto due = custom().due.find(kind);
    const std::string when = When(action_);
    // The sentence stays as the user wrote it unless there is a time and the settings mark this
    // kind as one that falls due.
    if (when.empty() || due == custom().due.end() || !due->second) return noted->second;
    std::string_view day = when;
    // The sentence brings its own "fällig" or "due", so these leads would double it. They are
    // tried in this order, each at most once: "due on Friday" loses "due " and then "on ". The
    // view points into `when`, which has to live as long.
    for (const std::string_view lead : {"bis ", "due ", "on "}) {
      if (day.starts_with(lead)) day.remove_prefix(lead.size());
    }
    return Say("{}, fällig {}.", "{}, due {}.", WithoutStop(noted->second), day);
  }

  std::string Calculated() const {
    const std::string result = params_.Text("result");
    if (result.empty()) return "";
    std::string expression;
    // The sign is spelled out so that it can be spoken: "20% von 50" becomes "20 Prozent von 50".
    // Only the German sentence uses the expression.
    for (const char c : params_.Text("expression")) expression.append(c == '%' ? " Prozent" : std::string(1, c));
    // The numbered slots let German put the expression first and English leave it out: with the
    // result 10 it is "20 Prozent von 50 sind 10." and "That's 10."
    return Say("{1} sind {0}.", "That's {0}.", result, expression.empty() ? "Das" : text::OneLine(expression));
  }

  // Recipient and channel are each optional. Led brings the preposition along, so none is left
  // over when a value is empty.
  std::string Sent() const {
    return Say("Nachricht{}{} geschickt.", "Message sent{}{}.", Led(" an {}", " to {}", person_),
               Led(" per {}", " via {}", Channel(params_.Text("channel"))));
  }

  std::string Routed() const {
    const std::string where = Led(" zu {}", " to {}", ToldBack(params_.Text("destination")));
    // A target starting with "push:" means that the link went to the phone, so the sentence says
    // where to find it.
    return action_.target_id.starts_with("push:")
               ? Say("Route{}: Der Link ist auf deinem Handy.", "Directions{}: the link is on your phone.", where)
               : Say("Hier ist die Route{}.", "Here are the directions{}.", where);
  }

  // What was chosen for the user and matters: "Für Freitag, 15 Uhr."
  std::string Assumed() const {
    // Takes the first relevant assumption and leaves out later ones. Slots other than person and
    // time are not told.
    const auto assumed =
        std::ranges::find(action_.assumptions, core::certainty::kRelevant, &core::Assumption::certainty);
    if (assumed == action_.assumptions.end()) return "";
    if (assumed->slot == "person") return Led("Für {}.", "For {}.", Name(assumed->chosen));
    return assumed->slot == "time" ? AssumedTime(assumed->chosen) : "";
  }

  // `chosen` is "2026-03-13 15:00" or a day alone.
  std::string AssumedTime(std::string_view chosen) const {
    const std::vector<std::string_view> parts = text::Split(chosen, " ");
    const bool has_clock = parts.size() == 2;
    // Completes the value to a full timestamp so that the one parser can read it: "2026-03-13
    // 15:00" becomes "2026-03-13T15:00:00Z", and a day alone gets 00:00. A value that can't be
    // read tells nothing.
    const Result<Time> read = ParseRfc3339(Format("{}T{}:00Z", parts.front(), has_clock ? parts.back() : "00:00"));
    if (!read) return "";
    const CivilDay date(read->Reading());
    const std::string_view day = DayName(cctz::get_weekday(date));
    if (has_clock) return Say("Für {}, {}.", "For {}, {}.", day, Clock(read->Reading()));
    // German says the weekday and the number of the day, "Für Freitag, den 13."; English skips
    // that slot and takes the written date, the third one.
    return Say("Für {}, den {}.", "For {0}, {2}.", day, date.day(), Date(date));
  }

  std::string Drafted() const {
    // Checked before the capability, so a trial run names the agent whatever was to be handed
    // over.
    if (params_.Flag("dry_run") && params_.Has("agent")) {
      return Say("Testmodus: Das würde ich an {} geben.", "Test mode: I would hand this to {}.", AgentName(action_));
    }
    if (Is("message.send") && !person_.empty()) {
      // With a channel given, only a missing one is worth a word before the draft. Without any,
      // the reason is that nothing can be sent yet.
      return Joined(
          {params_.Has("channel") ? NoChannel()
                                  : Say("Ich kann noch nichts verschicken.", "I can't send messages yet."),
           Say("Die Nachricht an {} liegt als Entwurf bereit.", "Your message to {} is saved as a draft.", person_)});
    }
    if (Is("reminder.create")) {
      return Say("Notiert – Erinnerungen kann ich noch nicht zustellen.", "Noted — I can't deliver reminders yet.");
    }
    return Say("Als Entwurf gespeichert.", "Saved as a draft.");
  }

  // The order goes from the most telling cause to the general sentence, and the first match wins.
  // An agent that can't be reached is told before a missing account, a place that can only be
  // added to, or a rest that was kept.
  std::string Kept() const {
    if (params_.Has("agent") && params_.Text("failure") == "unreachable") {
      return Say("{} ist gerade nicht erreichbar. Ich hab's gespeichert.", "{} can't be reached right now. I saved it.",
                 AgentName(action_));
    }
    if (params_.Text("failure") == "no_account" && !person_.empty()) {
      return Say("Für {} ist in Linear niemand eingetragen. Ich hab's in den Eingangskorb gelegt.",
                 "{} has no Linear account on file. I put it in your inbox.", person_);
    }
    if (params_.Has("kept_in")) {
      const std::string targets = params_.Text("kept_in");
      // Everything from the first "+" on is cut. Without a "+", find() gives npos and substr keeps
      // the whole text. The view points into `targets`, so that string must stay alive until the
      // sentence is built.
      const std::string_view place = std::string_view(targets).substr(0, targets.find('+'));  // without the copies
      // A "|" separates several places. One place is named, "in „Einkauf“", while
      // "Einkauf|Baumarkt" is only told as "woanders".
      const bool is_one = !place.contains('|');
      return Say("Das steht {}, dort kann ich nur etwas hinzufügen.", "That is kept {}, where I can only add things.",
                 is_one ? Say("in „{}“", "in \"{}\"", place) : Say("woanders", "elsewhere"));
    }
    if (params_.Has("rest")) {
      return Say("Den Rest hab ich in den Eingangskorb gelegt.", "I put the rest in your inbox.");
    }
    return action_.reason.starts_with("answer failed")
               ? Say("Das kann ich gerade nicht beantworten. Ich hab's in den Eingangskorb gelegt.",
                     "I can't answer that right now. I put it in your inbox.")
               : Say("Hab ich in den Eingangskorb gelegt.", "I put that in your inbox.");
  }

  std::string HandedOver() const {
    const std::string agent = AgentName(action_);
    // Comes before the check for "interim", so a message always names its recipient, if there is
    // one, and who has it. English numbers the slots because it starts with the agent.
    if (Is("message.send")) {
      return Say("Die Nachricht{} ist bei {}. Ich sag Bescheid, sobald sie raus ist.",
                 "{1} has your message{0}. I'll let you know once it's sent.", Led(" an {}", " to {}", person_), agent);
    }
    if (params_.Flag("interim")) return Say("Moment, ich frag {}.", "One moment, asking {}.", agent);
    return params_.Has("agent")
               ? Say("Ich geb das an {}. Ich sag Bescheid.", "I'm handing that to {}. I'll let you know.", agent)
               : Say("Ich geb das weiter. Ich sag Bescheid.", "I'm handing that off. I'll let you know.");
  }

  std::string Refused() const {
    // Comes first, so that a private matter is refused without a hint of what it was about.
    if (params_.Text("failure") == "private") {
      return Say("Das sage ich nur dir, nicht hier.", "I only tell you that in private.");
    }
    if (Is("system.undo")) {
      // The start of the reason tells an empty history from an action that can't be taken back.
      return action_.reason.starts_with("nothing")
                 ? Say("Da gibt es nichts rückgängig zu machen.", "There's nothing to undo.")
                 : Say("Das kann ich nicht rückgängig machen.", "I can't undo that.");
    }
    // A missing channel explains the refusal better than the general sentence, which is left for
    // all other causes.
    const std::string no_channel = NoChannel();
    return no_channel.empty() ? Say("Das mache ich so nicht.", "I can't do that here.") : no_channel;
  }

  std::string Failed() const {
    if (Is("message.send") && params_.Has("via")) {
      // Only the start is compared, so a reason that goes on with details is passed over as well.
      const bool is_silent = std::ranges::any_of(
          kSilentReasons, [&](std::string_view reason) { return action_.reason.starts_with(reason); });
      // The sentence ends with its own full stop, so the one of the reason is taken off. An empty
      // reason also drops the colon.
      const std::string reason(is_silent ? "" : WithoutStop(action_.reason));
      return Say("Die Nachricht{} ist nicht rausgegangen{}.", "Your message{} was not sent{}.",
                 Led(" an {}", " to {}", person_), Led(": {}", ": {}", reason));
    }
    // Without a title there is nothing to quote, so a to-do that was not found then gets one of
    // the general sentences below.
    if (const std::string title = ShortTitle(params_.Text("title"));
        Is("todo.complete") && params_.Text("failure") == "not_found" && !title.empty()) {
      return Say("„{}“ finde ich nicht unter den offenen To-dos.", "I can't find \"{}\" among the open to-dos.", title);
    }
    if (Is("list.remove") && params_.Text("failure") == "not_found") {
      return Say("„{}“ steht auf keiner Liste.", "\"{}\" isn't on a list.", ShortTitle(params_.Text("title")));
    }
    // Has to come before the check for a retry: with a full disk the user must not hear that the
    // action was saved.
    if (params_.Text("failure") == "disk_full") {
      return Say("Das hat nicht geklappt, mein Speicher ist voll.", "That didn't work, my disk is full.");
    }
    return action_.retry ? Say("Das hat nicht geklappt. Ich hab's gespeichert und versuche es nochmal.",
                               "That didn't work. I saved it and will try again.")
                         : Say("Das hat nicht geklappt.", "That didn't work.");
  }

  // What was no command has the capability "none". Noise is passed over where the user can speak again.
  std::string Dropped() const {
    // For the inbox a discarded action is passed over in silence; other real commands get the
    // short confirmation below.
    if (Is("inbox")) return "";
    if (!Is("none")) return Say("Okay, verworfen.", "Okay, cancelled.");
    if (action_.reason.starts_with("nothing waits")) {
      return Say("Da wartet nichts mehr auf ein Ja.", "Nothing is waiting for a yes any more.");
    }
    // With "one_way" the user can't simply say it again, so the sentence adds that nothing was
    // saved.
    const bool is_final = params_.Flag("one_way");
    if (action_.reason.starts_with("fragment")) {
      return is_final ? Say("Nur ein Satzteil – nicht gespeichert.", "Only part of a sentence – not saved.")
                      : Say("Da kam nur ein Satzteil an.", "I only caught part of that.");
    }
    // Noise is mentioned only where no second try is possible. Any other reason stays silent.
    return is_final && action_.reason.starts_with("noise")
               ? Say("Nichts Verständliches – nicht gespeichert.", "Nothing I could understand – not saved.")
               : "";
  }

  // Empty when the recipient can be reached as the user asked.
  std::string NoChannel() const {
    const std::string missing = params_.Text("channel_missing");
    if (missing.empty() || person_.empty()) return "";
    // German needs the ending for SMS and mail: "keine", else "kein". English says "no" itself and
    // skips that slot, so its numbers go from 0 to 2.
    const std::string_view no = missing == "sms" || missing == "mail" ? "keine" : "kein";
    return Say("Für {} ist {} {} hinterlegt.", "{0} has no {2} on file.", person_, no, Channel(missing));
  }

  // Both references belong to the caller's action. Only the person's name is kept as a copy,
  // because Name() makes a new text.
  const core::Action& action_;
  const core::Params& params_;
  const std::string person_;
};

}  // namespace

std::string SayOutcome(const Grammar& grammar, const core::Action& action) { return Outcome(grammar, action).Said(); }

// Also asks about other actions than messages: clearing a list, and any action with a title or
// content. The result is empty when there is nothing to name in a question.
Sentence ConfirmSending(const Grammar& grammar, const core::Action& action) {
  return Outcome(grammar, action).Confirmed();
}

}  // namespace kesp::lang::speech
