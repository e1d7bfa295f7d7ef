/*
 * Turns polite German questions and reminders into plain commands. PlainCommand first tries
 * Reminder, then looks for a question or wish that ends in a known infinitive, and Order moves
 * that verb to the front with its particle at the end. Verbs come from the table kVerbs, which
 * also feeds the expressions. An empty result means that the text is to be left as it is.
 */
#include "lang/de/polite.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "base/expression.h"
#include "base/text.h"

namespace kesp::lang::de {
namespace {

// What stands at the end of the question, and what becomes of it at both ends of the command.
constexpr struct {
  // Infinitives must be lower case, since Order lowers the spoken verb before comparing. The
  // particle is empty where the verb does not split.
  std::string_view infinitive, verb, particle;
} kVerbs[] = {
    {"absagen", "sag", "ab"},
    {"anrufen", "ruf", "an"},
    {"anmachen", "mach", "an"},
    {"anschalten", "schalt", "an"},
    {"antworten", "antworte", ""},
    {"aufschreiben", "schreib", "auf"},
    {"ausmachen", "mach", "aus"},
    {"ausschalten", "schalt", "aus"},
    {"dimmen", "dimm", ""},
    {"einschalten", "schalt", "ein"},
    {"eintragen", "trag", "ein"},
    {"erinnern", "erinnere", ""},
    {"fragen", "frag", ""},
    {"hinzufügen", "füg", "hinzu"},
    {"löschen", "lösch", ""},
    {"machen", "mach", ""},
    {"notieren", "notier", ""},
    {"packen", "pack", ""},
    {"sagen", "sag", ""},
    {"schicken", "schick", ""},
    {"schreiben", "schreib", ""},
    {"setzen", "setz", ""},
    {"stellen", "stell", ""},
    {"streichen", "streich", ""},
    {"tun", "tu", ""},
    {"verbinden", "verbinde", ""},
    {"verschieben", "verschieb", ""},
    {"vorlesen", "lies", "vor"},
    {"wecken", "weck", ""},
    {"zurückrufen", "ruf", "zurück"},
};

std::string Infinitives() {
  std::vector<std::string> all;
  for (const auto& verb : kVerbs) all.emplace_back(verb.infinitive);
  // Joined without escaping, so the table may hold plain letters only.
  return text::Join(all, "|");
}

// "Mach das Licht aus" of "das Licht ausmachen".
std::string Order(std::string_view what, std::string_view infinitive) {
  const auto* const verb =
      std::ranges::find(kVerbs, text::Lower(infinitive), [](const auto& each) { return each.infinitive; });
  if (verb == std::end(kVerbs)) return "";
  // An empty particle leaves a space at the end, which the trim removes.
  return std::string(text::Trim(Format("{} {} {}", verb->verb, what, verb->particle)));
}

// "Sag mir um acht Bescheid, dass …", "Denk bitte daran, …"
std::string Reminder(std::string_view text) {
  static const Expression kTell(R"((?i)^\s*(?:sage?|gib)\s+(?:mir|uns)\s+(?:(?:bitte|mal|doch)\s+)*)"
                                R"((?P<when>.+?)\s+bescheid,?\s+(?P<what>dass\s.+)$)");
  static const Expression kForget(
      R"((?i)^\s*(?:vergiss\s+(?:(?:bitte|aber|ja)\s+)*nicht|denke?\s+(?:(?:bitte|doch|mal)\s+)*d(?:a)?ran),?)"
      R"(\s+(?P<what>.+)$)");
  if (const std::optional<Match> match = kTell.Find(text)) {
    return Format("Erinnere mich {} daran, {}", (*match)["when"], (*match)["what"]);
  }
  // Here a thing follows, not a clause: "Nicht vergessen: Milch" becomes "Erinnere mich an Milch".
  static const Expression kNot(R"((?i)^\s*(?:bitte\s+)?nicht\s+vergessen\s*[:,]\s*(?P<what>.+)$)");
  if (const std::optional<Match> match = kNot.Find(text)) return Format("Erinnere mich an {}", (*match)["what"]);
  const std::optional<Match> match = kForget.Find(text);
  return match ? Format("Erinnere mich daran, {}", (*match)["what"]) : "";
}

}  // namespace

std::string PlainCommand(std::string_view text) {
  if (std::string reminder = Reminder(text); !reminder.empty()) return reminder;
  // The space demanded before the verb keeps "ausmachen" from being read as "machen", whatever the
  // order of the table.
  static const Expression kPolite(
      R"((?i)^\s*(?:(?:kannst|könntest|würdest|magst)\s+du|ich\s+(?:möchte|will))\s+(?:(?:bitte|mal|eben|doch|kurz)\s+)*)"
      R"((?P<what>.+?)(?:\s+(?:bitte|mal|eben|kurz|schnell))*\s+(?P<verb>)" +
      Infinitives() + R"()(?P<rest>\s*[:,].+|\s+(?:dass|ob)\s.+)?\s*[?.!]*$)");
  // Looked for only in front of the verb, so "schreiben, dass ich nicht komme" still passes.
  static const Expression kDenied(R"((?i)\b(?:nicht|keine?n?|nie)\b)");
  const std::optional<Match> match = kPolite.Find(text);
  if (!match || kDenied.In((*match)["what"])) return "";
  std::string_view rest = (*match)["rest"];
  // The question mark belongs to the polite form and goes, except behind a colon, where it is
  // dictated: "Kannst du Anna schreiben: kommst du?" keeps it.
  if (!text::Trim(rest).starts_with(':')) rest = text::TrimEnd(rest, "? ");

  static const Expression kBefore("(?i)^(?P<what>.+?)\\s+(?P<verb>" + Infinitives() + ")\\s+und\\s+");
  std::string_view what = (*match)["what"];
  std::string orders;
  // In "das Licht ausmachen und Mama", with "anrufen" as the last verb, this cuts off "das Licht
  // ausmachen und " and leaves "Mama" for the final order: "Mach das Licht aus und ruf Mama an".
  while (const std::optional<Match> before = kBefore.Find(what)) {
    orders += Order((*before)["what"], (*before)["verb"]) + " und ";
    what.remove_prefix((*before)[0].size());
  }
  // Capitalised after joining, so that only the first order gets a capital.
  return Format("{}{}", text::Capitalized(orders + Order(what, (*match)["verb"])), rest);
}

}  // namespace kesp::lang::de
