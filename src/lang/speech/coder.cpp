// The coding agent: what it is at, what it was given, and what it needs.
#include <ranges>
#include <string_view>
#include <vector>

#include "base/json_fields.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// Starts at two because Count is only called for two or more; a single session or a single one
// left over has its own wording.
constexpr Phrase kNumbers[] = {
    {"2", "zwei", "two"},   {"3", "drei", "three"}, {"4", "vier", "four"},
    {"5", "fünf", "five"},  {"6", "sechs", "six"},  {"7", "sieben", "seven"},
    {"8", "acht", "eight"}, {"9", "neun", "nine"},  {"10", "zehn", "ten"},
};

// The agent's work in one project.
struct Session {
  // The member names are also the keys of the objects in the "sessions" parameter.
  std::string project;
  std::string state;    // "working", "finished", "failed", "needs_input", "needs_approval"
  int64_t minutes = 0;  // since it is in this state
  std::string summary;
};
JSON_FIELDS(Session,
            Field("project", &Session::project),
            Field("state", &Session::state),
            Field("minutes", &Session::minutes),
            Field("summary", &Session::summary))

// Gives nothing where the general sentence of a status says it as well.
class Coder final : Grammar {
 public:
  // Members are initialized in the order they are declared, not in the order written here: params_
  // has to precede the members read from it, and project_ has to precede there_. The action is
  // kept by reference and must outlive this object.
  Coder(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        sessions_(params_.List<Session>("sessions")),
        failure_(params_.Text("failure")),
        agent_(params_.Text("coder").empty() ? "Claude" : params_.Text("coder")),
        project_(params_.Text("project")),
        there_(Led(" in {}", " in {}", project_)) {}

  // Picks the sentence by failure, then by status, then by capability. A status without a branch
  // gives std::nullopt, and a finished action that is neither a notification nor a request is
  // answered as a question about sessions.
  Sentence Said() const {
    // Comes before the status checks, so an unknown project is reported the same way however the
    // action ended. The name as the user spoke it is preferred, because that is what was not
    // recognized.
    if (failure_ == "unknown_project") {
      const std::string spoken = params_.Text("project_spoken");
      return Joined({Unknown(spoken.empty() ? project_ : spoken), Known()});
    }
    if (Ended(core::status::kClarify)) return Asked();
    if (Ended(core::status::kError)) return Failed();
    if (Ended(core::status::kRejected)) return Refused();
    if (!Ended(core::status::kDone)) return std::nullopt;
    if (Is("coder.notify")) return Notified();
    return Is("coder.request") ? HandedOver() : Sessions();
  }

 private:
  bool Is(std::string_view capability) const { return action_.capability == capability; }
  bool Ended(std::string_view status) const { return action_.status == status; }

  std::string Unknown(std::string_view project) const {
    // WithoutStop is applied because the sentence brings its own punctuation after the name.
    return Led("Ein Projekt „{}“ kenne ich nicht.", "I don't know a project \"{}\".",
               std::string(WithoutStop(project)));
  }

  std::string Known() const { return Led("Ich kenne {}.", "I know {}.", And(params_.Texts("known"))); }

  // Asks for one thing at a time: first which project, then what is missing, and only when nothing
  // is missing for consent to the task.
  std::string Asked() const {
    // One candidate leaves nothing to choose, so it falls through to the questions below.
    if (const std::vector<std::string> candidates = params_.Texts("candidates"); candidates.size() > 1) {
      return Say("Welches Projekt meinst du: {}?", "Which project do you mean: {}?", Or(candidates));
    }
    const std::string missing = params_.Text("missing");
    if (missing == "project") {
      return Joined({Unknown(params_.Text("project_spoken")),
                     Say("In welchem Projekt soll {} das machen?", "In which project should {} do that?", agent_),
                     Known()});
    }
    if (missing == "text") return Say("Was soll {}{} tun?", "What should {} do{}?", agent_, there_);
    // Starts with its own colon, so it can be put straight before the question mark: a text "fix
    // the tests" ends the question with : "fix the tests"?
    const std::string task = Led(": „{}“", ": \"{}\"", std::string(WithoutStop(params_.Text("text"))));
    const std::string mode = params_.Text("mode");
    if (mode == "issue") {
      return Say("Soll ich{} ein Issue anlegen{}?", "Shall I create an issue{}{}?", For(), task);
    }
    if (mode == "run") {
      return Say("Soll {}{} jetzt im Hintergrund loslegen{}?", "Shall {} start on it{} now{}?", agent_, there_, task);
    }
    // Any mode other than "issue" and "run" means leaving the task for a later session, matching
    // the last case of HandedOver.
    return Say("Soll ich das für {}{} hinterlegen{}?", "Shall I leave this for {}{}{}?", agent_, there_, task);
  }

  std::string Failed() const {
    // Questions about sessions and notifications hand nothing over, so they only need to admit
    // that the state is unknown.
    if (!Is("coder.request")) {
      return Say("Der Dev-Server antwortet gerade nicht – ich weiß nicht, was dort läuft.",
                 "The dev server isn't answering right now, so I don't know what's running there.");
    }
    // Without an answer the request may or may not have arrived. This case has to stay apart from
    // the ones below, which state that nothing was handed over.
    if (failure_ == "unanswered") {
      return Say("Der Dev-Server hat nicht geantwortet – ich weiß nicht, ob {} den Auftrag bekommen hat.",
                 "The dev server didn't answer, so I don't know whether {} got that.", agent_);
    }
    return failure_ == "no_requests"
               ? Joined({NoRequests(), Say("Ich habe nichts übergeben.", "Nothing was handed over.")})
               : Say("Das hat nicht geklappt – der Dev-Server antwortet nicht. Ich habe nichts übergeben.",
                     "That didn't work, the dev server isn't answering. Nothing was handed over.");
  }

  std::string For() const { return Led(" für {}", " for {}", project_); }

  std::string NoRequests() const {
    return project_.empty()
               ? Say("{} nimmt keine Aufträge an.", "{} takes no requests.", agent_)
               : Say("In {} nimmt {} keine Aufträge an.", "{1} takes no requests in {0}.", project_, agent_);
  }

  // Each known failure has its own sentence. Everything else except "not_configured" ends in the
  // general refusal, so a new failure needs its check before that line.
  std::string Refused() const {
    if (failure_ == "private") return Say("Das sage ich nur dir, nicht hier.", "I only tell you that in private.");
    if (failure_ == "no_requests") return NoRequests();
    if (failure_ == "no_notify") {
      return Say("Ich kann dir hier nicht später Bescheid geben.", "I can't let you know later from here.");
    }
    if (failure_ != "not_configured") return Say("Das mache ich so nicht.", "I won't do that.");
    return Is("coder.request") ? Say("Es ist kein Coding-Agent verbunden – das kann ich nicht an {} geben.",
                                     "No coding agent is connected, so I can't pass that on to {}.", agent_)
                               : Say("Es ist kein Coding-Agent verbunden – ich sehe nicht, woran programmiert wird.",
                                     "No coding agent is connected, so I can't see what is being coded.");
  }

  // Tells what became of the task by its "kind": an issue, a run in the background or, for any
  // other value, a note for the next session.
  std::string HandedOver() const {
    const std::string kind = params_.Text("kind");
    if (kind == "issue") {
      const std::string reference = params_.Text("ref");
      const std::string issue = reference.empty() ? Say("Issue", "an issue") : Say("Issue {}", "issue {}", reference);
      return Say("Ich habe das{} als {} angelegt.", "I created {1}{0}.", For(), issue);
    }
    if (kind == "run") {
      return Say("Ich habe das an {}{} gegeben. Es läuft jetzt im Hintergrund.",
                 "I gave it to {}{}. It's running in the background now.", agent_, there_);
    }
    return Say("Ich habe das für {}{} hinterlegt. Die nächste Sitzung dort bekommt es.",
               "I left that for {}{}. The next session there gets it.", agent_, there_);
  }

  // Covers three moments: the awaited event has come, it was already so when the user asked, or it
  // is still to come. The first two need a session to talk about and use only the first in the
  // list; without one the promise is given.
  std::string Notified() const {
    if (!sessions_.empty() && params_.Flag("fired")) return News(sessions_.front());
    if (!sessions_.empty() && params_.Flag("already")) return Told(sessions_.front());
    return params_.Text("event") == "needs" ? Say("Mach ich. Ich sag dir Bescheid, wenn {}{} dich braucht.",
                                                  "Will do. I'll let you know when {} needs you{}.", agent_, there_)
                                            : Say("Mach ich. Ich sag dir Bescheid, wenn {}{} fertig ist.",
                                                  "Will do. I'll let you know when {} is done{}.", agent_, there_);
  }

  // What the user wanted to be told has come.
  std::string News(const Session& session) const {
    const std::string& project = session.project;
    if (session.state == "needs_input") {
      return Say("{} hat in {} eine Frage{}.", "{} has a question in {}{}.", agent_, project, About(session));
    }
    if (session.state == "needs_approval") {
      return Say("{} braucht dich in {}: Es wartet auf deine Freigabe.",
                 "{} needs you in {}: it's waiting for your approval.", agent_, project);
    }
    // There is no news in a session that is still working, so its plain state is told.
    if (session.state == "working") return Told(session);
    if (session.state == "failed") {
      return Say("{} ist in {} mit einem Fehler stehen geblieben.", "{} stopped with an error in {}.", agent_, project);
    }
    // Reached by "finished" and by any state not checked above.
    return Say("{} ist in {} fertig{}.", "{} is done in {}{}.", agent_, project, About(session));
  }

  // Answers from a list whose first entry matters most: a yes or no question about one project
  // looks at that entry alone.
  std::string Sessions() const {
    const std::string what = params_.Text("what");
    if (sessions_.empty()) return NoSession(what);
    const Session& first = sessions_.front();
    // Asks whether one project is done. "working" gives no and "finished" gives yes; a failed or
    // waiting session is neither, hence "Not quite" followed by its state.
    if (what == "done" && !project_.empty()) {
      if (first.state == "working") {
        // The duration is led in by a comma, as in "is still working in Alpha, for 5 minutes". For
        // a session just begun English has no duration, and the comma goes with it.
        return Say("Nein, {} arbeitet{} noch{}.", "No, {} is still working{}{}.", agent_, there_,
                   Led(", {}", ", {}", HowLong(first)));
      }
      return first.state == "finished" ? Say("Ja. {}", "Yes. {}", Told(first))
                                       : Say("Nicht ganz. {}", "Not quite. {}", Told(first));
    }
    if (what == "waiting" && project_.empty()) return Say("Ja. {}", "Yes. {}", Listed());
    if (sessions_.size() == 1) return Listed();
    // Capitalized because the number opens the sentence, as in "Two projects." From here on there
    // are at least two sessions, so the plural fits.
    const std::string count = text::Capitalized(Count(sessions_.size()));
    // Without a named project the entries are counted as projects, with one as sessions in it.
    return Joined({project_.empty() ? Say("{} Projekte.", "{} projects.", count)
                                    : Say("{} Sitzungen{}.", "{} sessions{}.", count, there_),
                   Listed()});
  }

  std::string NoSession(std::string_view what) const {
    if (!project_.empty()) {
      return Say("In {} läuft gerade keine Sitzung.", "No session is running in {} right now.", project_);
    }
    return what == "waiting"
               ? Say("Nein, gerade wartet keine Sitzung auf dich.", "No, no session is waiting for you right now.")
               : Say("Gerade läuft keine {}-Sitzung.", "No {} session is running right now.", agent_);
  }

  // Tells at most three sessions in full and only counts the rest, which keeps a spoken answer
  // short. Five sessions give three sentences and "And two more."
  std::string Listed() const {
    constexpr size_t kMost = 3;
    std::string told;
    for (const Session& session : sessions_ | std::views::take(kMost)) told = Joined({told, Told(session)});
    if (sessions_.size() <= kMost) return told;
    const size_t more = sessions_.size() - kMost;
    // The German article follows the noun meant: "ein weiteres" for Projekt, "eine weitere" for
    // Sitzung. The English text has no place for the argument.
    return Joined({told, more == 1 ? Say("Und {}.", "And one more.", project_.empty() ? "ein weiteres" : "eine weitere")
                                   : Say("Und {} weitere.", "And {} more.", Count(more))});
  }

  // "Alpha arbeitet seit 5 Minuten: Die Tests laufen."
  std::string Told(const Session& session) const {
    // The project opens the sentence here, so it is capitalized; News has it mid-sentence and
    // leaves it as it is.
    const std::string project = text::Capitalized(session.project);
    // Carries its leading space, so the sentences below place it without a gap and close up when
    // it is empty.
    const std::string since = Led(" {}", " {}", HowLong(session));
    const std::string about = About(session);
    if (session.state == "failed") {
      return Say("{} ist mit einem Fehler stehen geblieben.", "{} stopped with an error.", project);
    }
    if (session.state == "needs_approval") {
      return Say("{} wartet{} auf deine Freigabe.", "{} has been waiting{} for your approval.", project, since);
    }
    if (session.state == "needs_input") {
      // With a summary the question itself is told and the waiting time is dropped; without one
      // the waiting time is all there is to say.
      return about.empty()
                 ? Say("{} wartet{} auf deine Antwort.", "{} has been waiting{} for your answer.", project, since)
                 : Say("{} hat eine Frage an dich{}.", "{} has a question for you{}.", project, about);
    }
    if (session.state == "finished") {
      // An empty since comes from HowLong, which leaves it out in English at zero minutes. That is
      // why this sentence and the last one below are formatted in English only.
      return since.empty() ? Format("{} just finished{}.", project, about)
                           : Say("{} ist{} fertig{}.", "{} has been done{}{}.", project, since, about);
    }
    return since.empty() ? Format("{} just started working{}.", project, about)
                         : Say("{} arbeitet{}{}.", "{} has been working{}{}.", project, since, about);
  }

  // "seit 5 Minuten"; "for 5 minutes". English has no such words for what has just begun.
  std::string HowLong(const Session& session) const {
    return german() || session.minutes > 0 ? Since(session.minutes) : "";
  }

  std::string About(const Session& session) const {
    // Brings its own colon and drops the final stop of the summary, since the sentences that use
    // it add one. It is placed directly after a word, without a space.
    return Led(": {}", ": {}", std::string(WithoutStop(session.summary)));
  }

  // In words up to ten.
  std::string Count(size_t count) const {
    // The number table is keyed by digits, so the count is turned into text first; 4 is found as
    // "four", while 11 is not in the table and stays "11".
    const std::string digits = Format("{}", count);
    const std::string word = Find(kNumbers, digits);
    return word.empty() ? digits : word;
  }

  // These two refer into the caller's action, while the members below hold their own values. Keep
  // the order, as later members are built from earlier ones.
  const core::Action& action_;
  const core::Params& params_;
  const std::vector<Session> sessions_;
  const std::string failure_;
  const std::string agent_;
  const std::string project_;
  const std::string there_;  // " in Alpha"; empty when no project is named
};

}  // namespace

// Answers only for capabilities that begin with "coder." and gives std::nullopt for others, as it
// does when Said has nothing particular to say. The Coder lives just for this one call, so its
// references into the action stay valid.
Sentence SayCoder(const Grammar& grammar, const core::Action& action) {
  if (!action.capability.starts_with("coder.")) return std::nullopt;
  return Coder(grammar, action).Said();
}

}  // namespace kesp::lang::speech
