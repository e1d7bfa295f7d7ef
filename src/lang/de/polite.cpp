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
  std::string_view infinitive, verb, particle;
} kVerbs[] = {
    {"anrufen", "ruf", "an"},
    {"anmachen", "mach", "an"},
    {"anschalten", "schalt", "an"},
    {"antworten", "antworte", ""},
    {"aufschreiben", "schreib", "auf"},
    {"ausmachen", "mach", "aus"},
    {"ausschalten", "schalt", "aus"},
    {"dimmen", "dimm", ""},
    {"einschalten", "schalt", "ein"},
    {"erinnern", "erinnere", ""},
    {"fragen", "frag", ""},
    {"löschen", "lösch", ""},
    {"notieren", "notier", ""},
    {"sagen", "sag", ""},
    {"schicken", "schick", ""},
    {"schreiben", "schreib", ""},
    {"setzen", "setz", ""},
    {"stellen", "stell", ""},
    {"streichen", "streich", ""},
    {"vorlesen", "lies", "vor"},
    {"wecken", "weck", ""},
    {"zurückrufen", "ruf", "zurück"},
};

std::string Infinitives() {
  std::vector<std::string> all;
  for (const auto& verb : kVerbs) all.emplace_back(verb.infinitive);
  return text::Join(all, "|");
}

}  // namespace

std::string PlainCommand(std::string_view text) {
  static const Expression kPolite(
      R"((?i)^\s*(?:(?:kannst|könntest|würdest|magst)\s+du|ich\s+(?:möchte|will))\s+(?:(?:bitte|mal|doch|kurz)\s+)*)"
      R"((?P<what>.+?)(?:\s+(?:bitte|mal|kurz))*\s+(?P<verb>)" +
      Infinitives() + R"()(?P<rest>\s*[:,].+|\s+(?:dass|ob)\s.+)?\s*[?.!]*$)");
  static const Expression kDenied(R"((?i)\b(?:nicht|keine?n?|nie)\b)");
  const std::optional<Match> match = kPolite.Find(text);
  if (!match || kDenied.In((*match)["what"])) return "";
  const std::string infinitive = text::Lower((*match)["verb"]);
  const auto* const verb = std::ranges::find(kVerbs, infinitive, [](const auto& each) { return each.infinitive; });
  if (verb == std::end(kVerbs)) return "";
  std::string_view rest = (*match)["rest"];
  if (!text::Trim(rest).starts_with(':')) rest = rest.substr(0, rest.find_last_not_of("? ") + 1);
  const std::string command = text::Capitalized(Format("{} {} {}", verb->verb, (*match)["what"], verb->particle));
  return Format("{}{}", text::Trim(command), rest);
}

}  // namespace kesp::lang::de
