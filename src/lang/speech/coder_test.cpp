/*
 * Checks the German and English sentences spoken about coding sessions, wishes to be notified and
 * requests passed on to Claude. A row holds an action, the German text and the English text, and
 * ExpectSaid gets the rows of a test as one table. Small builders put the parameters together
 * first, so that a row shows just what changes the wording. Project names, summaries and request
 * texts come out unchanged in both languages, apart from capitals and closing punctuation.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kClarify;
using core::status::kDiscarded;
using core::status::kError;
using core::status::kRejected;

// The summary key is left out when the text is empty, so a row without a summary tests a session
// that has no such key, not one with an empty value.
json::Value Session(std::string_view project, std::string_view state, int minutes, std::string_view summary = "") {
  json::Object session{{"project", project}, {"state", state}, {"minutes", minutes}};
  if (!summary.empty()) session.Set("summary", summary);
  return session;
}

// The extra parameters are taken by value and moved on, so a caller's own Params stay as they
// were. The sessions are set last and would replace a "sessions" entry among the extras.
core::Action Status(const json::Array& sessions, Params more = {}) {
  more.Set("sessions", sessions);
  return Done("coder.status", std::move(more));
}

// Both the state and the minutes steer the wording. 0 is "gerade eben", 1 and 60 use the singular,
// and 150 minutes are told as 2 hours, rounded down. Closing punctuation of a summary gives way to
// the sentence's own full stop, so "Gebaut!" ends as "Gebaut." A failed session tells neither its
// summary nor its time, and a question that has a summary is told in place of the waiting time.
TEST(Coder, WhatASessionIsAt) {
  ExpectSaid({
      {Status({Session("alpha", "working", 1, "Die Tests laufen.")}),
       "Alpha arbeitet seit einer Minute: Die Tests laufen.", "Alpha has been working for a minute: Die Tests laufen."},
      {Status({Session("alpha", "working", 0)}), "Alpha arbeitet seit gerade eben.", "Alpha just started working."},
      {Status({Session("alpha", "finished", 0, "Gebaut!")}), "Alpha ist seit gerade eben fertig: Gebaut.",
       "Alpha just finished: Gebaut."},
      {Status({Session("alpha", "finished", 150)}), "Alpha ist seit 2 Stunden fertig.",
       "Alpha has been done for 2 hours."},
      {Status({Session("alpha", "failed", 59, "Kein Speicher.")}), "Alpha ist mit einem Fehler stehen geblieben.",
       "Alpha stopped with an error."},
      {Status({Session("alpha", "needs_input", 59, "Löschen?")}), "Alpha hat eine Frage an dich: Löschen.",
       "Alpha has a question for you: Löschen."},
      {Status({Session("alpha", "needs_input", 60)}), "Alpha wartet seit einer Stunde auf deine Antwort.",
       "Alpha has been waiting for an hour for your answer."},
      {Status({Session("alpha", "needs_approval", 0)}), "Alpha wartet seit gerade eben auf deine Freigabe.",
       "Alpha has been waiting for your approval."},
  });
}

// Three sessions at most are told one by one and the rest are counted, so four give "Und ein
// weiteres". The ending follows the noun that was counted: "weiteres" for Projekte, "weitere" for
// Sitzungen. A single session gets no count in front. With "what" set, the sentence answers a
// yes-or-no question instead.
TEST(Coder, Status) {
  // One failed and one working session are enough for this table. Repeating b shows that equal
  // entries are neither merged nor skipped.
  const json::Value a = Session("a", "failed", 1);
  const json::Value b = Session("b", "working", 5);
  // The part that is the same for three, four and five sessions, so that these rows differ just in
  // the count before it and the remainder after it.
  const std::string_view three =
      "A ist mit einem Fehler stehen geblieben. B arbeitet seit 5 Minuten. B arbeitet seit 5 Minuten.";
  const std::string_view three_english =
      "A stopped with an error. B has been working for 5 minutes. B has been working for 5 minutes.";
  // Naming a project changes the noun: four entries are "Vier Projekte" without it and "Vier
  // Sitzungen in Alpha" with it. In "Claude arbeitet in Alpha noch" the place comes from this
  // parameter, as the session in that row is called "b".
  const json::Member alpha{"project", "Alpha"};
  // Asks whether the work is done. A finished session gives "Ja", a working one "Nein", and a
  // failed one "Nicht ganz", since it has stopped without being finished.
  const json::Member is_done{"what", "done"};
  // Asks whether a session needs the user. A failed one counts as a yes here, and an empty list is
  // a plain no.
  const json::Member is_waiting{"what", "waiting"};
  // In the row with twelve sessions, three are told and 12 - 3 = 9 are left, said as the word
  // "neun", while the leading 12 stays in digits. The rows with no sessions check that the answer
  // still names what was asked for: the project, the waiting or the coder.
  ExpectSaid({
      {Status({a, b, b}), Format("Drei Projekte. {}", three), Format("Three projects. {}", three_english)},
      {Status({a, b, b, b}), Format("Vier Projekte. {} Und ein weiteres.", three),
       Format("Four projects. {} And one more.", three_english)},
      {Status({a, b, b, b}, {alpha}), Format("Vier Sitzungen in Alpha. {} Und eine weitere.", three),
       Format("Four sessions in Alpha. {} And one more.", three_english)},
      {Status({a, b, b, b, b}, {alpha}), Format("Fünf Sitzungen in Alpha. {} Und zwei weitere.", three),
       Format("Five sessions in Alpha. {} And two more.", three_english)},
      {Status(json::Array(12, b)),
       "12 Projekte. B arbeitet seit 5 Minuten. B arbeitet seit 5 Minuten. B arbeitet seit 5 Minuten. Und neun "
       "weitere.",
       "12 projects. B has been working for 5 minutes. B has been working for 5 minutes. B has been working for 5 "
       "minutes. And nine more."},
      {Status({a}, {is_waiting}), "Ja. A ist mit einem Fehler stehen geblieben.", "Yes. A stopped with an error."},
      {Status({b}, {alpha, is_done}), "Nein, Claude arbeitet in Alpha noch, seit 5 Minuten.",
       "No, Claude is still working in Alpha, for 5 minutes."},
      {Status({Session("Alpha", "working", 0)}, {alpha, is_done}),
       "Nein, Claude arbeitet in Alpha noch, seit gerade eben.", "No, Claude is still working in Alpha."},
      {Status({Session("Alpha", "finished", 2)}, {alpha, is_done}), "Ja. Alpha ist seit 2 Minuten fertig.",
       "Yes. Alpha has been done for 2 minutes."},
      {Status({a}, {alpha, is_done}), "Nicht ganz. A ist mit einem Fehler stehen geblieben.",
       "Not quite. A stopped with an error."},
      {Status({}, {alpha}), "In Alpha läuft gerade keine Sitzung.", "No session is running in Alpha right now."},
      {Status({}, {is_waiting}), "Nein, gerade wartet keine Sitzung auf dich.",
       "No, no session is waiting for you right now."},
      {Status({}, {{"coder", "Ada"}}), "Gerade läuft keine Ada-Sitzung.", "No Ada session is running right now."},
  });
}

// Covers both ends of a notice: the promise when it is ordered, and the news when it fires. If the
// event has "already" happened, no promise is made and the session is described as in a status
// answer.
TEST(Coder, Notices) {
  // Sets "sessions" even when the list is empty, so the promises are tested with an empty array
  // and not with a missing key.
  const auto notice = [](Params params, const json::Array& sessions = {}) {
    params.Set("sessions", sessions);
    return Done("coder.notify", std::move(params));
  };
  // Marks the news itself. Its wording puts Claude first and the project second, and a finished
  // session keeps its summary while a failed one loses it.
  const json::Member fired{"fired", true};
  ExpectSaid({
      {notice({{"event", "needs"}, {"project", "Alpha"}}),
       "Mach ich. Ich sag dir Bescheid, wenn Claude in Alpha dich braucht.",
       "Will do. I'll let you know when Claude needs you in Alpha."},
      {notice({{"event", "done"}}), "Mach ich. Ich sag dir Bescheid, wenn Claude fertig ist.",
       "Will do. I'll let you know when Claude is done."},
      {notice({{"already", true}}, {Session("alpha", "finished", 5)}), "Alpha ist seit 5 Minuten fertig.",
       "Alpha has been done for 5 minutes."},
      {notice({fired}, {Session("Alpha", "finished", 0, "Gebaut.")}), "Claude ist in Alpha fertig: Gebaut.",
       "Claude is done in Alpha: Gebaut."},
      {notice({fired}, {Session("Alpha", "needs_input", 0)}), "Claude hat in Alpha eine Frage.",
       "Claude has a question in Alpha."},
      {notice({fired}, {Session("Alpha", "failed", 0, "Kein Speicher.")}),
       "Claude ist in Alpha mit einem Fehler stehen geblieben.", "Claude stopped with an error in Alpha."},
  });
}

// A request that needs clarifying leads to one of several questions: "mode" asks for a
// confirmation, "missing" asks for the part that is absent, and "candidates" offers a choice. The
// last rows cover the results, with and without a reference for the issue.
TEST(Coder, Requests) {
  // Adds the project Alpha to whatever the row gives. Rows about a missing or ambiguous project
  // therefore call Of directly, as this helper would fill in the very thing they leave out.
  const auto request = [](std::string_view status, Params more) {
    more.Set("project", "Alpha");
    return Of("coder.request", status, std::move(more));
  };
  // The full stop is there on purpose: inside the quotation marks of the question it must be gone,
  // as in „Räum auf“?
  const json::Member text{"text", "Räum auf."};
  // Three names, so that both separators show up: "Alpha, Beta und Gamma".
  const json::Member known{"known", json::Array{"Alpha", "Beta", "Gamma"}};
  ExpectSaid({
      {request(kClarify, {text, {"mode", "issue"}}), "Soll ich für Alpha ein Issue anlegen: „Räum auf“?",
       "Shall I create an issue for Alpha: \"Räum auf\"?"},
      {request(kClarify, {text, {"mode", "run"}}), "Soll Claude in Alpha jetzt im Hintergrund loslegen: „Räum auf“?",
       "Shall Claude start on it in Alpha now: \"Räum auf\"?"},
      {request(kClarify, {{"missing", "text"}}), "Was soll Claude in Alpha tun?", "What should Claude do in Alpha?"},
      {Of("coder.request", kClarify, {{"missing", "project"}, known}),
       "In welchem Projekt soll Claude das machen? Ich kenne Alpha, Beta und Gamma.",
       "In which project should Claude do that? I know Alpha, Beta and Gamma."},
      {Of("coder.request", kClarify, {{"missing", "project"}, {"project_spoken", "Delta"}}),
       "Ein Projekt „Delta“ kenne ich nicht. In welchem Projekt soll Claude das machen?",
       "I don't know a project \"Delta\". In which project should Claude do that?"},
      {Of("coder.request", kClarify, {{"candidates", json::Array{"Alpha", "Alfa"}}}),
       "Welches Projekt meinst du: Alpha oder Alfa?", "Which project do you mean: Alpha or Alfa?"},

      {request(core::status::kDone, {{"kind", "issue"}, {"ref", "AL-7"}}),
       "Ich habe das für Alpha als Issue AL-7 angelegt.", "I created issue AL-7 for Alpha."},
      {request(core::status::kDone, {{"kind", "issue"}}), "Ich habe das für Alpha als Issue angelegt.",
       "I created an issue for Alpha."},
      {request(kDiscarded, {}), "Okay, verworfen.", "Okay, cancelled."},
  });
}

// The same failure is worded by capability and status. "unreachable" assures for a request that
// nothing was handed over, but for a status says that the state is unknown. "no_requests" adds
// that assurance for kError and drops it for kRejected. The first row has the status done and
// still tells its failure.
TEST(Coder, Failures) {
  // The project is always Alpha and no "project_spoken" is set, so the unknown_project row shows
  // that the project's name is quoted when the spoken one is absent.
  const auto failed = [](std::string_view capability, std::string_view status, std::string_view failure) {
    return Of(capability, status, {{"project", "Alpha"}, {"failure", failure}});
  };
  ExpectSaid({
      {Done("coder.status", {{"failure", "unknown_project"}, {"project_spoken", "Delta"}, {"known", "Alpha"}}),
       "Ein Projekt „Delta“ kenne ich nicht. Ich kenne Alpha.", "I don't know a project \"Delta\". I know Alpha."},
      {failed("coder.request", kError, "unknown_project"), "Ein Projekt „Alpha“ kenne ich nicht.",
       "I don't know a project \"Alpha\"."},
      {failed("coder.request", kError, "unreachable"),
       "Das hat nicht geklappt – der Dev-Server antwortet nicht. Ich habe nichts übergeben.",
       "That didn't work, the dev server isn't answering. Nothing was handed over."},
      {failed("coder.request", kError, "no_requests"),
       "In Alpha nimmt Claude keine Aufträge an. Ich habe nichts übergeben.",
       "Claude takes no requests in Alpha. Nothing was handed over."},
      {failed("coder.request", kRejected, "no_requests"), "In Alpha nimmt Claude keine Aufträge an.",
       "Claude takes no requests in Alpha."},
      {failed("coder.status", kError, "unreachable"),
       "Der Dev-Server antwortet gerade nicht – ich weiß nicht, was dort läuft.",
       "The dev server isn't answering right now, so I don't know what's running there."},
      {failed("coder.request", kRejected, "not_configured"),
       "Es ist kein Coding-Agent verbunden – das kann ich nicht an Claude geben.",
       "No coding agent is connected, so I can't pass that on to Claude."},
      {failed("coder.notify", kRejected, "not_configured"),
       "Es ist kein Coding-Agent verbunden – ich sehe nicht, woran programmiert wird.",
       "No coding agent is connected, so I can't see what is being coded."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech
