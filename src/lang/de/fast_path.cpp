/*
 * Puts together the German data from which the fast path's matcher is compiled. Spelling, the
 * shared pieces of patterns and the test for feedback are written here, while the lexicon, word
 * sets, slot kinds and templates come from the functions in fast_path_parts.h. FastPath joins the
 * general half of a table with the half for devices and passes the templates through WithMeanings.
 */
#include "lang/de/fast_path.h"

#include "base/expression.h"
#include "fastpath/meanings.h"
#include "lang/de/fast_path_parts.h"
#include "lang/de/words.h"

namespace kesp::lang::de {
namespace {

using fastpath::Joined;

fastpath::Spelling Spelling() {
  return {
      .words =
          {
              {"fuer", "für"},
              {"fuers", "fürs"},
              {"to-do", "todo"},
              {"todoo", "todo"},
              {"to-doo", "todo"},
              {"to-dos", "todos"},
          },
      .merges =
          {
              {"to do", "todo"},
              {"to dos", "todos"},
          },
      .abbreviations = {"dr", "nr", "str", "ca", "bzw", "usw", "z.b", "evtl", "inkl", "zzgl", "hr", "fr", "prof"},
      .punctuation = {{"doppelpunkt", ":"}},
  };
}

// Named pieces of patterns. A piece may use another by its name in angle brackets, as "via" uses
// "chan" and "callverb" uses "callnow", so renaming one means changing its users too. The values
// are owned strings because "capday" is put together at run time from kWeekdays.
std::vector<std::pair<std::string_view, std::string>> Rules() {
  return {
      {"todo", "todo|aufgabe"},
      {"art", "ein|eine|einen|ne|nen"},
      {"todoverb", "leg|lege|mach|mache|erstell|erstelle|trag|trage|schreib|schreibe"},
      {"self", "mir|uns"},
      {"aside", "mal|bitte|doch|noch|auch|wieder|schnell|kurz|mir|uns"},
      {"fuer", "für"},
      {"eventword", "termin|meeting|besprechung|call|telko|jour fixe"},
      {"msgverb", "schreib|schreibe|schick|schicke"},
      {"greeting",
       "guten morgen|gute nacht|gute reise|gute besserung|alles gute|liebe grüße|schöne grüße|viele grüße|herzlichen "
       "glückwunsch|"
       "danke|vielen dank|viel glück|viel erfolg|viel spaß|frohe weihnachten|bis gleich|bis später"},
      {"asking", "wie lange|wie spät|wann|warum|was|wer|wen|wie|wieso|wo|woher|wohin"},
      {"people", "{_name} [, {_name}] und {_name}"},
      {"sayverb", "sag|sage|frag|frage|schreib|schreibe"},
      {"article", "dem|der|den|an"},
      {"callnow", "lieber|besser|doch|bitte|mal|gleich|jetzt|sofort|schnell|kurz|nochmal|noch mal"},
      {"callverb", "(ruf|rufe) [<callnow>] [<callnow>] [(den|die|der|bei|beim|bei der|bei dem)]"},
      {"chan",
       "whatsapp|whatsapp-nachricht|element|element-nachricht|matrix|matrix-nachricht|mail|e-mail|email|"
       "signal|signal-nachricht|telegram|telegram-nachricht|sms"},
      {"via", "per {channel}|(über|via|auf|mit) {channel=(<chan>)}"},
      {"please", "bitte"},
      {"capday",
       "heute|morgen|übermorgen|" + fastpath::Alternatives(kWeekdays) + "|nächste woche|kommende woche|diese woche"},
      {"capnext", "nächsten|kommenden|diesen"},

      // Names that a home may replace; the longer one comes first.
      {"agent", "zededa"},
      {"coder", "claude code|cloud code|claude|klaut|codex"},
  };
}

bool Feedback(std::string_view text) {
  // The phrases in the inner group need only end at a word boundary, so "Feedback: zu langsam"
  // matches and "Feedbackbogen" does not. "merk dir das" must be the whole sentence, or "merk dir
  // das Passwort" would be taken for feedback.
  static const Expression kFeedback(
      R"((?i)^\s*(?:(?:nein|nee)[,.]?\s+)?(?:(?:)"
      R"(das\s+(?:war|ist)\s+(?:leider\s+)?(?:falsch|nicht\s+richtig|nicht\s+korrekt|verkehrt|quatsch))"
      R"(|(?:du\s+hast|hast\s+du)\s+(?:das|es|mich)\s+falsch\s+(?:gemacht|verstanden))"
      R"(|verbesser(?:e|n)?(?:\s+dich)?)"
      R"(|verbesserung(?:svorschlag)?)"
      R"(|optimier(?:e)?\s+(?:mal|dich))"
      R"(|vorschlag\s+für\s+(?:dich|kesp))"
      R"(|merk\s+dir\s+(?:das\s+)?für\s+das\s+nächste\s+mal)"
      R"(|feedback)\b|merk\s+dir\s+das\s*[.!]?\s*$))");
  return kFeedback.In(text);
}

}  // namespace

const fastpath::Language& FastPath() {
  // Built once, on the first call. The fields must keep the order in which fastpath::Language
  // declares them, as C++ demands of designated initializers.
  static const fastpath::Language kLanguage = {
      .code = "de",
      .spelling = Spelling(),
      .lexicon = Lexicon(),
      .word_sets = Joined(WordSets(), DeviceWordSets()),
      .rules = Joined(Rules(), DeviceRules()),
      .slot_kinds = Joined(SlotKinds(), DeviceSlotKinds()),
      .templates = fastpath::WithMeanings(Joined(Templates(), DeviceTemplates())),
      .capture_forms = CaptureForms(),
      .feedback = Feedback,
  };
  return kLanguage;
}

}  // namespace kesp::lang::de
