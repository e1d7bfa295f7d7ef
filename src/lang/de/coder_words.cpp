/*
 * Builds the German patterns for questions and orders to a coding agent: what it is doing, whether
 * it is done or waits, and what work it gets. CoderWords turns the names into one pattern, puts it
 * between the shared pieces and adds the results to the filter; sentences are then read with that
 * same filter. Named groups carry the parts: p a project, r the work as told, t a task or an
 * addition for a project, v the verb.
 */
#include "base/text.h"
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;

// Opens a pattern: (?i) makes all that follows ignore case, and ^ ties it to the start, so "Hey,
// sag mal, was ..." passes but a question in the middle of a sentence does not.
const std::string kStart = R"((?i)^(?:hey\s*,?\s+)?(?:(?:sag|erzähl)\s+mal\s*,?\s+)?)";
// Matches nothing or many such words. Each brings the blank before it, so a word after kNow must
// come with its own \s+.
const std::string kNow = R"((?:\s+(?:gerade|aktuell|im\s+moment|jetzt|eigentlich|denn|so|grade|momentan))*)";
// One character and up to 40 more. It is lazy, so of "in Beta gerade" the last word is left to
// kNow.
const std::string kProject = R"((?P<p>[\p{L}\d][\p{L}\d .-]{0,40}?))";
// Built from kProject at start-up, so it must stay below it: the strings of one file are set in
// the order of their definitions.
const std::string kInProject = R"((?:\s+(?:in|im|bei|beim|mit|an|für)\s+)" + kProject + ")?";
const std::string kAlready = R"((?:\s+(?:schon|jetzt|endlich|bald))*)";
const std::string kNotify =
    R"((?:(?:sag|gib)\s+(?:mir\s+)?bescheid|sag\s+mir|melde?\s+dich|informiere?\s+mich|ping\s+mich)\s*,?\s+)"
    R"((?:wenn|sobald)\s+)";

std::vector<std::string> Doing(const std::string& agent) {
  return {
      kStart + R"(was\s+(?:läuft|passiert|tut\s+sich))" + kNow + R"(\s+auf\s+(?:dem|unserem|meinem)\s+)" +
          R"((?:dev-?server|dev\s+server|entwicklungsserver|entwicklungsrechner))" + kNow + kEnd,
      kStart + R"(was\s+wird)" + kNow + R"(\s+(?:programmiert|gecodet|entwickelt))" + kNow + kEnd,
      kStart + R"((?:was|woran|an\s+was)\s+(?:programmieren|coden|codet|entwickeln|programmiert)\s+(?:wir|ihr|man))" +
          kNow + R"((?:\s+(?:in|im|bei|an)\s+)" + kProject + ")?" + kNow + kEnd,
      kStart + R"((?:woran|an\s+was|was)\s+(?:arbeitet|macht|tut|programmiert|codet)\s+)" + agent + kNow + kInProject +
          kNow + kEnd,
      kStart + R"((?:was\s+)?gibt(?:['’]?s|\s+es)\s+(?:was\s+|etwas\s+)?neues\s+(?:von|bei)\s+)" + agent + kNow + kEnd,
      kStart + R"((?:wie\s+weit\s+ist|(?:läuft|arbeitet))\s+)" + agent + kNow + R"((?:\s+noch)?)" + kInProject + kNow +
          kEnd,
      kStart + R"(frag\s+)" + agent + R"(\s*,?\s+(?:wie\s+weit\s+(?:er|sie|es)(?:\s+gerade)?\s+ist|)" +
          R"((?:woran|was)\s+(?:er|sie|es)(?:\s+gerade)?\s+(?:arbeitet|macht|tut)))" + kEnd,
  };
}

std::string Needs(const std::string& agent) {
  // The three branches differ in word order: "braucht Claude was von mir", "wartet Claude auf
  // mich" and "wartet was bei Claude auf mich". A project can be named in the first two, each with
  // its own group p.
  return kStart + R"((?:(?:braucht|will)\s+)" + agent + kNow + kInProject +
         R"(\s+(?:(?:was|etwas|irgendwas)\s+von\s+mir|mich|meine\s+(?:freigabe|hilfe|antwort))|wartet\s+)" + agent +
         kNow + kInProject + R"(\s+auf\s+(?:mich|meine\s+(?:freigabe|antwort))|)" +
         R"((?:wartet|braucht)\s+(?:irgendwas|etwas|was)\s+(?:bei\s+)?)" + agent + R"(\s+(?:auf\s+mich|mich)))" + kNow +
         kEnd;
}

// What somebody else is told is no work: "Sag Claude, er soll Anna schreiben, dass ich komme".
const std::string kMessage = R"(\ssoll\s(?:(?:bitte|mal|der|dem|meiner|meinem)\s)*\p{Lu}\pL+\s)"
                             R"((?:schreiben|sagen|ausrichten),?\sdass\s)";

const std::string kAsked = kStart + R"((?:kannst|könntest)\s+du\s+(?:bitte\s+)?)";

std::vector<std::string> Tell(const std::string& agent) {
  // A sentence can fit more than one form. "Sag Claude, dass er die Tests reparieren soll" fits
  // the second, with "die Tests reparieren" as r, but also the plain "dass" form further down,
  // which keeps "er" and "soll" in r. The narrower form stands first.
  return {
      kStart + R"((?:sag|sage|richte)\s+)" + agent +
          R"(\s*,?\s+(?:er|sie|es)\s+soll(?:\s+mal|\s+bitte)*\s+(?P<r>.{3,})$)",
      kStart + R"((?:sag|sage)\s+)" + agent + R"(\s*,?\s+(?:dass|daß)\s+(?:er|sie|es)\s+(?P<r>.{3,}?)\s+soll)" + kEnd,
      kStart + R"((?:lass|lasse)\s+)" + agent + R"((?:\s+mal|\s+bitte)*\s+(?P<r>.{3,}?))" + kEnd,
      kAsked + agent + R"((?:\s+bitte)?\s+sagen\s*,?\s+(?:dass|daß)\s+(?:er|sie|es)\s+(?P<r>.{3,}?)\s+soll)" + kEnd,
      kAsked + agent + R"((?:\s+bitte)?\s+sagen\s*,?\s+(?:er|sie|es)\s+soll(?:\s+bitte)?\s+(?P<r>.{3,}?))" + kEnd,
      kStart + R"((?:sag|sage)\s+)" + agent + R"(\s*,?\s+(?:dass|daß)\s+(?P<r>.{3,}?))" + kEnd,
      kStart + R"((?:neue|eine)\s+aufgabe\s+für\s+)" + agent + R"(\s*[:,]\s*(?P<r>.{3,})$)",
  };
}

// Only one of the two branches matches, so one of the two groups p stays empty. "Leg für das
// Projekt Alpha eine Aufgabe an: ..." gives "Alpha", as "das Projekt" is taken before the group.
const std::string kProjectTask =
    kStart + R"((?:(?:leg|lege)\s+(?:für|fürs)\s+(?:das\s+projekt\s+|projekt\s+)?)" + kProject +
    R"(\s+(?:eine|ne|einen)\s+(?:aufgabe|auftrag|ticket)\s+an|)" +
    R"((?:neue|eine)\s+(?:aufgabe|auftrag)\s+(?:für|fürs)\s+(?:das\s+projekt\s+|projekt\s+)?)" + kProject +
    R"()\s*[:,]\s*(?P<t>.{3,})$)";

// For projects named inside the work. "in Ruhe" stays part of the work, with "ruhe" among
// no_projects, while "in Beta" can be taken for a project that is not known.
const requests::ProjectWords kProjects = {
    .before = {"in", "im", "bei", "beim", "für", "fürs"},
    .before_any = {"in", "im"},
    .no_projects = {"der",     "die",     "das",    "dem",     "den",    "des",     "ein",     "eine",   "einen",
                    "einem",   "einer",   "meinem", "meiner",  "meinen", "diesem",  "dieser",  "diesen", "dieses",
                    "unserem", "unserer", "ihm",    "ihr",     "ihn",    "ihnen",   "es",      "mir",    "dir",
                    "uns",     "zukunft", "ruhe",   "ordnung", "zwei",   "drei",    "allen",   "allem",  "alle",
                    "jedem",   "jeder",   "zeile",  "datei",   "ordner", "deutsch", "englisch"},
    .labels = {"projekt", "repo"},
    .article = "",
};

// The verb comes split, as in "Bau einen Schalter in Alpha ein", and is put back behind the work:
// "einen Schalter einbauen". What begins with neither "bau" nor "füg" counts as "ergänze".
std::string Addition(std::string_view verb, const std::string& work) {
  const std::string lower = text::Lower(verb);
  if (lower.starts_with("bau")) return work + " einbauen";
  return work + (lower.starts_with("füg") ? " hinzufügen" : " ergänzen");
}

}  // namespace

requests::CoderWords CoderWords(requests::Filter& filter, std::span<const std::string> names) {
  const std::string agent = requests::NamesPattern(names);
  // In done, kInProject stands on both sides of "fertig", for "Ist Claude mit Beta fertig" and
  // "Ist Claude fertig mit Beta". The negation takes any single word for the name, so "Sag Claude
  // nichts" fits it without the agent's pattern.
  return {
      .correction = filter.Add({kCorrection, kSecondCommand}),
      .negation =
          filter.Add({R"((?i)^(?:sag|sage|lass|lasse)\s+\S+(?:\s+code)?\s+(?:nicht|nichts|kein|keine)\b)", kMessage}),
      .doing = filter.Add(Doing(agent)),
      .done = filter.Add({kStart + R"(ist\s+)" + agent + kNow + kAlready + kInProject + kAlready +
                          R"(\s+(?:fertig|durch))" + kInProject + kEnd}),
      .needs = filter.Add({Needs(agent), kStart + R"((?:hat\s+)" + agent + kInProject +
                                             R"(\s+(?:(?:eine|noch\s+eine)\s+frage|fragen)(?:\s+an\s+mich)?|)" +
                                             R"(was\s+(?:will|braucht)\s+)" + agent + R"((?:\s+von\s+mir)?))" + kNow +
                                             kEnd}),
      .project_state = filter.Add({kStart + R"((?:was|wie)\s+ist\s+(?:der|denn\s+der)\s+(?:stand|status)\s+)" +
                                   R"((?:bei|beim|in|im|von|vom|zu|zum)\s+)" + kProject + kNow + kEnd}),
      .notify_done = filter.Add({kStart + kNotify + agent + kInProject +
                                 R"((?:\s+(?:damit|mit\s+allem))?\s+(?:fertig|durch)(?:\s+ist)?)" + kEnd}),
      .notify_it =
          filter.Add({kStart + kNotify + R"((?:er|sie|es|das)(?:\s+damit)?\s+(?:fertig|durch)(?:\s+ist)?)" + kEnd}),
      .notify_needs = filter.Add({kStart + kNotify + agent + kInProject +
                                  R"(\s+(?:(?:was|etwas)\s+(?:von\s+mir\s+)?braucht|mich\s+braucht|)" +
                                  R"(auf\s+mich\s+wartet|eine\s+freigabe\s+braucht))" + kEnd}),
      .tell_in = filter.Add({kStart + R"((?:sag|sage)\s+)" + agent + R"(\s+(?:in|im|bei|für)\s+)" + kProject +
                             R"(\s*[:,]\s*(?P<t>.{3,})$)"}),
      .tell = filter.Add(Tell(agent)),
      .should = filter.Add({kStart + agent + R"(\s+soll(?:\s+mal|\s+bitte)*\s+(?P<r>.{3,}?))" + kEnd}),
      .project_task = filter.Add({kProjectTask}),
      .add_to = filter.Add({kStart + R"((?P<v>ergänze|ergänz|füge|füg|bau|baue)\s+(?P<t>.{3,300}?)\s+)" +
                            R"((?:in|zu|bei|im|ins)\s+)" + kProject + R"((?:\s+(?:hinzu|ein))?)" + kEnd}),
      .projects = kProjects,
      .addition = Addition,
  };
}

}  // namespace kesp::lang::de
