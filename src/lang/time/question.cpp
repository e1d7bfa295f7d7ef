#include "lang/time/question.h"

#include <span>
#include <string>
#include <utility>

#include "lang/time/grammar.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {
namespace {

// What is asked about, though nothing is set to such a time, in words that the grammar knows. English phrases come
// translated as far as they go. The first that fits wins.
constexpr Rewrite kQuestionWords[] = {
    {"jetzt gerade", "bis in 1 stunde"},
    {"jetzt", "bis in 1 stunde"},
    {"gerade", "bis in 1 stunde"},
    {"im moment", "bis in 1 stunde"},
    {"um moment", "bis in 1 stunde"},
    {"right now", "bis in 1 stunde"},
    {"now", "bis in 1 stunde"},

    {"rest der woche", "später diese woche"},
    {"rest woche", "später diese woche"},
    {"ganze woche", "diese woche"},
    {"all woche", "diese woche"},
    {"early nächste woche", "anfang nächster woche"},
    {"rest des monats", "später diesen monat"},
    {"rest monat", "später diesen monat"},
    {"rest des tages", "später"},
    {"rest tag", "später"},
    {"rest heute", "später"},
    {"im laufe der woche", "diese woche"},
    {"dieses jahr", "bis ende des jahres"},
    {"diesem jahr", "bis ende des jahres"},
    {"diesen jahr", "bis ende des jahres"},
    {"end jahr", "ende des jahres"},

    {"nach der arbeit", "abends"},
    {"nach feierabend", "abends"},
    {"nach work", "abends"},
    {"bis feierabend", "eod"},
    {"um lunch", "mittags"},
    {"um lunchtime", "mittags"},
    {"vor lunch", "bis 12 uhr"},

    {"zwischen", "von"},
    {"und", "bis"},
    {"oder", "bis"},
    {"or", "bis"},
    {"nach", "ab"},
    {"vor", "bis"},
    {"ab", "ab im"},  // "ab Mai"
    {"bis", "bis im"},
    {"um", "am"},
    {"diesem", "diesen"},
    {"diesen kommenden", "kommenden"},
    {"within nächsten", "nächsten"},
    {"within", "nächsten"},
    {"paar", "4"},
    {"few", "4"},

    {"in", ""},
    {"den", ""},
    {"der", ""},
    {"die", ""},
    {"für", ""},
    {"über", ""},
    {"anytime", ""},
    {"frühen", ""},
    {"early", ""},
    {"späten", ""},
    {"late", ""},
};

// Time from now on, where a phrase is still not understood: "die nächsten drei Tage", but not "nächsten Freitag".
constexpr Rewrite kSpanWords[] = {
    {"nächsten stunde", "bis in 1 stunde"},
    {"nächsten tage", "bis in 4 tagen"},
    {"nächsten tagen", "bis in 4 tagen"},
    {"nächsten wochen", "bis in 4 wochen"},
    {"nächsten", "bis in"},
    {"kommenden tage", "bis in 4 tagen"},
    {"kommenden tagen", "bis in 4 tagen"},
    {"kommenden wochen", "bis in 4 wochen"},
    {"kommenden", "bis in"},
};

}  // namespace

std::optional<Phrase> ReadQuestion(std::string_view phrase, const Language& language) {
  Language asked = language;
  asked.whole_months = true;
  std::string text(phrase);
  const std::span<const Rewrite> replaced[] = {language.rewrites, kQuestionWords, kSpanWords};
  for (const std::span<const Rewrite> words : replaced) {
    asked.rewrites = words;
    const Tokens tokens(text, asked);
    if (auto read = ReadPhrase(tokens, asked)) return *std::move(read);
    text = tokens.Joined();
  }
  return std::nullopt;
}

}  // namespace kesp::lang::time
