// Calendar events: what became of a request, what was found, and what is asked before an event is changed.
#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

using core::status::kDone;
using core::status::kError;
using core::status::kInbox;
using core::status::kRejected;

// SayEvent and ConfirmEvent check this before they build an Event, so an action of another
// capability gets no sentence here. Once done, query.calendar falls through Said to nothing; it is
// listed for its other outcomes, such as failures.
constexpr std::string_view kCapabilities[] = {"event.cancel",   "event.create",       "event.delete",   "event.move",
                                              "query.calendar", "query.event_search", "query.free_time"};

constexpr Phrase kReadOnly = {"read_only", "Dein Kalender ist nur lesbar, ändern kann ich darin nichts.",
                              "Your calendar is read-only; I can't change anything in it."};

// By the kind of failure.
constexpr Phrase kFailures[] = {
    {"auth", "Der Kalender lässt mich nicht rein, die Anmeldung muss erneuert werden.",
     "The calendar won't let me in; the sign-in needs to be renewed."},
    {"forbidden", "Dafür fehlt mir im Kalender die Berechtigung.", "I don't have permission for that in the calendar."},
    {"gone", "Den Termin gibt es im Kalender nicht mehr.", "That event isn't in the calendar anymore."},
    {"no_calendar", "Diesen Kalender kenne ich nicht.", "I don't know that calendar."},
    {"rate_limited", "Der Kalender bremst mich gerade. Versuch es gleich noch einmal.",
     "The calendar is slowing me down right now. Try again in a moment."},
    kReadOnly,
    {"timeout", "Der Kalender hat nicht rechtzeitig geantwortet.", "The calendar didn't answer in time."},
    {"unavailable", "Der Kalender ist gerade nicht erreichbar.", "The calendar isn't reachable right now."},
};

// Why a request was left for later.
constexpr Phrase kObstacles[] = {
    {"no_calendar", "Dafür ist bei mir kein Kalender angebunden.", "No calendar is connected for that."},
    {"no_invite", "Einladungen kann ich über diesen Kalender nicht verschicken.",
     "This calendar can't send invitations."},
    {"not_found", "Den Termin finde ich nicht.", "I can't find that event."},
    kReadOnly,
    {"several", "Dazu passen mehrere Termine.", "Several events fit."},
};

// What needs a yes where nobody can be asked, by the capability.
constexpr Phrase kUnconfirmed[] = {
    {"event.cancel", "Termine sage ich nur nach Rückfrage ab.", "I only cancel events after asking."},
    {"event.create", "Einladungen verschicke ich nur nach Rückfrage.", "I only send invitations after asking."},
    {"event.delete", "Termine lösche ich nur nach Rückfrage.", "I only delete events after asking."},
    {"event.move", "Termine mit anderen verschiebe ich nur nach Rückfrage.",
     "I only move events with other people after asking."},
};

// ShortTitle comes first, so „Planung (Büro)“ is spoken as „Planung“. Whether a title is missing
// is asked afterwards, because one made only of separators is empty only then.
std::string Quoted(const Grammar& grammar, std::string_view title) {
  const std::string named = ShortTitle(title);
  return grammar.Say("„{}“", "\"{}\"", named.empty() ? grammar.Say("Ohne Titel", "Untitled") : named);
}

// "morgen um 15 Uhr"; of an event that takes whole days the first.
std::string Start(const Grammar& grammar, const core::Event& event) {
  return event.all_day ? grammar.Day(event.start) : grammar.Moment(event.start);
}

// The same, and how long whole days take: "am 3. April für 4 Tage".
std::string Days(const Grammar& grammar, const core::Event& event) {
  const std::string start = Start(grammar, event);
  // The end counts as the day after the last one: April 3 to April 7 gives 4 days. A single day,
  // an end before the start and an event with hours all leave the start alone.
  const int64_t days = event.all_day ? CivilDay(event.end.Reading()) - CivilDay(event.start.Reading()) : 0;
  return days > 1 ? grammar.Say("{} für {} Tage", "{} for {} days", start, days) : start;
}

// Gives nothing where the general sentence of a status says it as well.
class Event final : Grammar {
 public:
  // A missing or unreadable resolved_start becomes an unset Time, and the other methods ask
  // IsSet() to learn whether an event was found. The end is not filled in, so only the start of
  // event_ can be told.
  Event(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        event_{.title = params_.Text("resolved"),
               .start = ParseRfc3339(params_.Text("resolved_start")).value_or(Time()),
               .all_day = params_.Flag("resolved_all_day"),
               .attendees = params_.Texts("attendees")},
        is_test_(params_.Flag("dry_run")) {}

  // The status decides before the capability: errors, kept requests and rejections have their own
  // paths, and only a finished action reaches the sentences by capability. A rejection for any
  // reason other than not_found gives nothing.
  Sentence Said() const {
    if (Ended(kError)) return Failed();
    if (Ended(kInbox)) return Kept();
    if (Ended(kRejected)) return params_.Text("why") == "not_found" ? Sentence(NotFound()) : std::nullopt;
    if (!Ended(kDone)) return std::nullopt;
    if (Is("event.cancel") || Is("event.delete")) return Removed();
    if (Is("event.create")) return Created();
    if (Is("event.move")) return Moved();
    if (Is("query.event_search")) return Found();
    return Is("query.free_time") ? Sentence(Free()) : std::nullopt;
  }

  // Creation is handled first because a new event has no resolved start and would be stopped by
  // the check that follows. The others need that start for their label.
  Sentence Asked() const {
    if (Is("event.create")) return AskedToInvite();
    if (!event_.start.IsSet()) return std::nullopt;
    const std::string label = EventLabel(*this, event_);
    if (Is("event.cancel")) {
      return Joined({Say("{} absagen?", "Cancel {}?", label), Notice(Say("eine Absage", "a cancellation"))});
    }
    if (Is("event.delete")) {
      // Notice is not used here: the question says that nobody is told, whatever the notify flag
      // holds. It says so only when attendees are known; otherwise the bare question is enough.
      const bool is_alone = event_.attendees.empty();
      return Joined({Say("{} löschen?", "Delete {}?", label),
                     is_alone ? "" : Say("Die Teilnehmer bekommen keine Nachricht.", "The attendees won't be told.")});
    }
    const std::optional<core::Event> moved = AtNewTime();
    if (!Is("event.move") || !moved) return std::nullopt;
    // To fits the new start to the words before it: "am Montag um 11 Uhr" becomes "auf Montag um
    // 11 Uhr", and "am 3. April" becomes "auf den 3. April".
    return Joined({Say("{} auf {} verschieben?", "Move {} to {}?", label, To(Start(*this, *moved))),
                   Notice(Say("eine Nachricht", "an update"))});
  }

 private:
  bool Is(std::string_view capability) const { return action_.capability == capability; }
  bool Ended(std::string_view status) const { return action_.status == status; }

  Sentence Failed() const {
    std::string failure = params_.Text("failure");
    // Before an event was found it is the calendar that is missing.
    if (failure == "not_found") failure = event_.start.IsSet() ? "gone" : "no_calendar";
    std::string why = Find(kFailures, failure);
    // Leaves an unlisted failure of query.calendar to the caller's general sentence instead of the
    // calendar sentence below.
    if (why.empty() && Is("query.calendar")) return std::nullopt;
    if (why.empty()) why = Say("Das hat im Kalender nicht geklappt.", "That didn't work in the calendar.");
    return Joined({why, action_.retry ? Say("Ich versuche es nochmal.", "I'll try again.") : ""});
  }

  Sentence Kept() const {
    const std::string why = Obstacle(params_.Text("why"));
    if (why.empty()) return std::nullopt;
    return Say("{} Ich hab's in den Eingangskorb gelegt.", "{} I put it in your inbox.", why);
  }

  // An empty result means that there are no words for the reason, and Kept then gives no sentence.
  // needs_yes is looked up by capability, most other reasons by their own name.
  std::string Obstacle(std::string_view why) const {
    if (why == "needs_yes") return Find(kUnconfirmed, action_.capability);
    if (why == "invitee") {
      return Say("Wen genau soll ich einladen?{}", "Who exactly should I invite?{}",
                 Led(" „{}“ finde ich nicht mit Mail-Adresse.", " I can't find \"{}\" with an e-mail address.",
                     params_.Text("invite")));
    }
    if (why != "event_read_only") return Find(kObstacles, why);
    const std::string title = Quoted(*this, event_.title);
    const std::string organizer = params_.Text("organizer");
    return organizer.empty() ? Say("{} kann ich nicht ändern.", "I can't change {}.", title)
                             : Say("{} ist eine Einladung von {}, die kann ich nicht ändern.",
                                   "{} is an invitation from {}; I can't change it.", title, organizer);
  }

  std::string NotFound() const {
    const std::string query = params_.Text("query");
    // The query is passed twice because German capitalizes the noun: "zahnarzt" is told back as
    // „Zahnarzt“, while {1} picks the user's own spelling for English.
    const std::string what = query.empty() ? Say("keinen passenden Termin", "a matching event")
                                           : Say("keinen Termin „{}“", "\"{1}\"", text::Capitalized(query), query);
    std::string when = ToldBack(params_.Text("when"));
    if (when.empty()) {
      const int64_t days = params_.Int("search_days");
      when = Say("in den nächsten {} Tagen", "in the next {} days", days > 0 ? days : 30);
    }
    return Say("Ich finde {} {}.", "I can't find {1} {0}.", when, what);
  }

  std::string Removed() const {
    const bool is_cancelled = Is("event.cancel");
    // Empty when no event was resolved. Led then drops the label together with its colon or space,
    // and the sentence shrinks to "Gelöscht."
    const std::string label = event_.start.IsSet() ? EventLabel(*this, event_) : "";
    if (is_test_) {
      return Say("Testmodus: Ich würde{} {}.", "Test mode: I would {1}{0}.", Led(" {}", " {}", label),
                 is_cancelled ? Say("absagen", "cancel") : Say("löschen", "delete"));
    }
    return Joined({Say("{}{}.", "{}{}.", is_cancelled ? Say("Abgesagt", "Cancelled") : Say("Gelöscht", "Deleted"),
                       Led(": {}", ": {}", label)),
                   is_cancelled ? Notice(Say("eine Absage", "a cancellation")) : ""});
  }

  // `news` is what the attendees get; empty when they are not told.
  std::string Notice(const std::string& news) const {
    constexpr size_t kMostNames = 3;
    const std::vector<std::string>& attendees = event_.attendees;
    // The flag alone decides whether anything is said. One name takes the singular verb, two or
    // three are listed, and from four on only the number is told. With no names known, the
    // attendees are mentioned in general.
    if (!params_.Flag("notify")) return "";
    if (attendees.size() == 1) return Say("{} bekommt {}.", "{} gets {}.", attendees.front(), news);
    std::string who = And(attendees);
    if (attendees.empty()) who = Say("Die Teilnehmer", "The attendees");
    if (attendees.size() > kMostNames) who = Say("Die {} Teilnehmer", "The {} attendees", attendees.size());
    return Say("{} bekommen {}.", "{} get {}.", who, news);
  }

  // As the calendar holds it now.
  std::optional<core::Event> Stored() const {
    // A stored event without a start counts as missing: Moved then turns to the requested time,
    // and Created gives no sentence.
    std::optional<core::Event> stored = params_.As<core::Event>("stored");
    return stored && stored->start.IsSet() ? stored : std::nullopt;
  }

  // The target of a move, taken from the request. Its all_day flag is read apart from
  // resolved_all_day, so an event with hours can be told as one of whole days after the move.
  std::optional<core::Event> AtNewTime() const {
    const Result<Time> start = ParseRfc3339(params_.values()["time"]["start"].TextOrEmpty());
    if (!start) return std::nullopt;
    return core::Event{.title = event_.title, .start = *start, .all_day = params_.Flag("all_day")};
  }

  std::string Moved() const {
    std::optional<core::Event> moved = Stored();
    if (!moved) moved = AtNewTime();
    if (!moved) return Say("Verschoben.", "Moved.");
    const std::string when = Start(*this, *moved);
    if (is_test_) {
      return Say("Testmodus: Ich würde {} auf {} verschieben.", "Test mode: I would move {} to {}.",
                 Quoted(*this, event_.title), To(when));
    }
    // The stored title wins unless it is empty: a stored „Zahnarzt“ is told even if the request
    // had found „Planung“.
    return Say("Verschoben: {} ist jetzt {}.", "Moved: {} is now {}.",
               Quoted(*this, moved->title.empty() ? event_.title : moved->title), when);
  }

  Sentence Created() const {
    const std::optional<core::Event> stored = Stored();
    if (!stored) return std::nullopt;
    // Days words the single date. Repeated returns it unchanged when there is no rule, extends it
    // with "und dann jede Woche", or replaces it when the rule names its own days. The flag keeps
    // clock times out of whole-day events.
    const std::string when = Repeated(params_.values()["time"]["rrule"].TextOrEmpty(), stored->start, !stored->all_day,
                                      Days(*this, *stored));
    if (is_test_) {
      return Say("Testmodus: Ich würde den Termin {} eintragen.", "Test mode: I would add it to your calendar {}.",
                 when);
    }
    const std::vector<std::string> guests = Guests();
    // One guest and several differ in the verb. Without guests And gives an empty text, and Led
    // drops the whole clause, comma included.
    return Say("Termin {} eingetragen{}.", "Added to your calendar {}{}.", when,
               guests.size() > 1 ? Say(", {} sind eingeladen", "; {} are invited", And(guests))
                                 : Led(", {} ist eingeladen", "; {} is invited", And(guests)));
  }

  Sentence AskedToInvite() const {
    const std::vector<std::string> guests = Guests();
    if (guests.empty()) return std::nullopt;
    return Say("{}{} eintragen und {} einladen?", "Add {}{} and invite {}?", Quoted(*this, params_.Text("title")),
               Led(" {}", " {}", When(action_)), And(guests));
  }

  // Who is invited to a new event.
  std::vector<std::string> Guests() const {
    // The names come as one text, "Eva, Max". The split pieces are views into this local string,
    // so they are copied into strings of their own before it goes out of scope.
    const std::string guests = params_.Text("invited");
    if (guests.empty()) return {};
    const std::vector<std::string_view> names = text::Split(guests, ", ");
    return {names.begin(), names.end()};
  }

  std::string Found() const {
    const auto events = params_.List<core::Event>("events");
    if (events.empty()) return NotFound();
    if (events.size() == 1) {
      const core::Event& event = events.front();
      return Say("{} ist {}.", "{} is {}.", Quoted(*this, event.title), Days(*this, event));
    }
    std::vector<std::string> labels;
    for (const core::Event& event : First(events)) labels.push_back(EventLabel(*this, event));
    // The count covers all hits, the labels at most three; the difference in size triggers the
    // closing hint. Four events give three labels and "Und weitere."
    return Joined(
        {Say("Ich finde {} passende Termine: {}.", "I found {} matching events: {}.", events.size(), And(labels)),
         events.size() > labels.size() ? Say("Und weitere.", "And more.") : ""});
  }

  // Answers for one moment or for a period. A readable `at` takes precedence over the wording in
  // `when`, so "morgen um 10" is answered with "morgen um 10 Uhr"; with neither, the answer says
  // "dann".
  std::string Free() const {
    const Result<Time> at = ParseRfc3339(params_.Text("at"));
    const std::string said = ToldBack(params_.Text("when"));
    const std::string when = at ? Moment(*at) : said.empty() ? Say("dann", "then") : said;
    const auto events = params_.List<core::Event>("events");
    if (events.empty()) {
      return at ? Say("Ja, {} bist du frei.", "Yes, you're free {}.", when)
                : Say("Ja, {} hast du keine Termine.", "Yes, you have nothing {}.", when);
    }
    // Over several days each event needs its day to be told apart; within one day, or at one
    // moment, it would only repeat the question.
    const bool has_days = !at && IsOverDays(params_);
    std::vector<std::string> taken;
    for (const core::Event& event : First(events)) {
      taken.push_back(Joined({has_days ? Day(event.start) : "", at || event.all_day ? "" : Clock(event.start),
                              Quoted(*this, event.title)}));
    }
    if (at) return Say("Nein, {} hast du {}.", "No, {} you have {}.", when, And(taken));
    const std::string count =
        events.size() == 1 ? Say("einen Termin", "one event") : Say("{} Termine", "{} events", events.size());
    return Say("Nein, {} hast du {}: {}.", "No, {} you have {}: {}.", when, count, And(taken));
  }

  // As many as are named.
  static std::span<const core::Event> First(std::span<const core::Event> events) {
    constexpr size_t kMost = 3;
    // span::first must not be asked for more than there is, hence the minimum. The result points
    // into the caller's events, which must stay alive while it is used.
    return events.first(std::min(events.size(), kMost));
  }

  // Members are initialized in the order of their declaration, and event_ and is_test_ read
  // params_, so it has to stand before them. The references require that the action outlives the
  // Event.
  const core::Action& action_;
  const core::Params& params_;
  const core::Event event_;  // the one that the user meant; its start is unset when none was found
  const bool is_test_;       // the calendar was not changed
};

}  // namespace

Sentence SayEvent(const Grammar& grammar, const core::Action& action) {
  return Contains(kCapabilities, action.capability) ? Event(grammar, action).Said() : std::nullopt;
}

Sentence ConfirmEvent(const Grammar& grammar, const core::Action& action) {
  return Contains(kCapabilities, action.capability) ? Event(grammar, action).Asked() : std::nullopt;
}

// Event calls this with itself as the Grammar. Gives "„Planung“ morgen um 10 Uhr", or only the day
// behind the title for a whole-day event.
std::string EventLabel(const Grammar& grammar, const core::Event& event) {
  return Joined({Quoted(grammar, event.title), Start(grammar, event)});
}

}  // namespace kesp::lang::speech
