#include "lang/de/timers.h"

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/de/durations.h"
#include "lang/de/time.h"
#include "lang/de/words.h"
#include "lang/requests/expressions.h"
#include "lang/time/clock_command.h"
#include "lang/time/words.h"

namespace kesp::lang::de {
namespace {

using time::ClockWord;
using time::kAlarm;
using time::kTimer;

constexpr std::string_view kSigns[] = {
    "timer",     "eieruhr", "weck",       "alarm",    "noch",  "übrig", "schlumm", "snooze", "wach", "erinnerung",
    "erinnerst", "denken",  "mich nicht", "bescheid", "woran", "mehr",  "länger",  "drauf",  "dazu", "extra"};

constexpr std::string_view kIdle[] = {"bitte", "mal", "einmal", "jetzt", "sofort", "endlich", "doch"};

constexpr std::string_view kNegations[] = {"nicht"};

constexpr time::Rewrite kSpelling[] = {
    {"„", ""}, {"“", ""}, {"\"", ""}, {"!", ""}, {"?", ""}, {"…", " "}, {";", ","},
};

constexpr time::Rewrite kSeries[] = {
    {"jeden werktag", "werktags"},
    {"an werktagen", "werktags"},
    {"an jedem werktag", "werktags"},
    {"jeden tag", "täglich"},
    {"montags bis freitags", "werktags"},
    {"montag bis freitag", "werktags"},
    {" auf ", " um "},
};

constexpr std::string_view kValueLeads[] = {"auf "};

const Expression kCourtesies(
    R"(^(?:(?:hey|hallo|ok|okay|also),? )?(?:(?:kannst|könntest|würdest) du (?:(?:mir|uns) )?|)"
    R"(ich (?:brauche?|hätte gerne?|möchte) )?|(?:,? danke)+$)");

const Expression kCorrection(R"((?:\s*[,–—]\s*|\s+-\s+|\s+))"
                             R"((?:(?:ich meine?|lieber|besser|)" +
                             requests::AnyPhrase(kCorrections) + R"()(?:\s*[,:]\s*|\s+))+)");

const Expression kWake(
    R"(^(?:wecke? (?:mich|uns) (?P<time>.+?)(?: auf| wieder| noch ?mal)?|(?:(?:mich|uns) )?(?P<time>.+?) (?:auf)?wecken|)"
    R"((?:sage?|gib) (?:mir|uns) (?P<time>(?:um|in) .+?) bescheid)$)");

const Expression kNotWoken(R"(^wecke? (?:mich|uns) (?P<time>.+?) nicht(?: mehr)?$)");
const Expression kCooking(
    R"(^wie lange? (?:brauch(?:t|en)|dauer(?:t|n)|geh(?:t|en)|muss|müssen) (?:der|die|das|unsere?) (?P<name>[\p{L}-]+))"
    R"( noch(?: (?:im|in den) ofen| kochen| backen)?$)");
const Expression kLonger(R"(^(?:(?:mache?|gib|leg|pack) )?(?:noch )?(?P<value>.+?) (?:mehr|länger|drauf|dazu|extra)$)");

// Words that no item is called by, beside those that tell a time.
constexpr std::string_view kNoNames[] = {
    // clang-format off
    "in", "ab", "um", "am", "an", "für", "von", "halb", "viertel", "jeden", "diesen", "nächste", "nächsten", "kommenden",
    "aus", "weg", "stopp", "stop", "stoppen", "löschen", "entfernen", "abbrechen", "beenden", "ausschalten", "ausmachen",
    "abstellen", "deaktivieren", "pause", "kurz", "wieder",
    "gleich", "bald", "später", "hier",
    // clang-format on
};

bool IsWord(std::string_view text) {
  return !text.empty() &&
         std::ranges::all_of(text::Characters(text), [](char32_t c) { return c == U'-' || text::IsLetter(c); });
}

bool IsName(std::string_view word) { return IsWord(word) && !Contains(kNoNames, word); }

const Expression kSnooze(
    R"(^(?:schlummern|schlummer|schlummertaste|snooze|(?:noch|nochmal|gib mir noch) (.+?)(?: schlafen| schlummern)?)$)");
constexpr std::string_view kAWhile[] = {"", "ein paar minuten", "ein bisschen", "kurz"};

const Expression kAwake(R"(^(?:(?:ist )?gut,? )?ich bin (?:ja )?(?:schon )?wach$)");

const Expression kTimeLeft(
    R"(^(?:wie lange? (?:noch|(?:dauert|geht|braucht) es noch)|wie viel zeit (?:ist|bleibt) (?:noch(?: übrig)?|übrig))$)");

std::optional<std::string> Snooze(std::string_view text) {
  const auto snooze = kSnooze.Find(text);
  if (!snooze) return {};
  const std::string_view length = (*snooze)[1];
  return std::string(Contains(kAWhile, length) ? "" : length);
}

constexpr struct {
  std::string_view word;
  std::string_view kind;
} kClockWords[] = {
    {"timer", kTimer},
    {"eieruhr", kTimer},
    {"wecker", kAlarm},
    {"alarm", kAlarm},
};

// They tell where an item stands, not what it is for.
constexpr std::string_view kPlaces[] = {"küchen", "radio", "reise"};

// "geburtstagswecker" is called "Geburtstag".
std::string NameBefore(std::string_view first) {
  if (Contains(kPlaces, first)) return "";
  if (text::CountCharacters(first) > 6 && first.ends_with('s') && !first.ends_with("ss")) first.remove_suffix(1);
  return std::string(first);
}

std::optional<ClockWord> FindClockWord(std::string_view word) {
  if (word == "alarme") return ClockWord{kAlarm};
  for (const auto& [end, kind] : kClockWords) {
    if (!word.ends_with(end)) continue;
    std::string_view first = word.substr(0, word.size() - end.size());
    if (first.empty()) return ClockWord{kind};
    if (text::CountCharacters(first) < 3) return {};
    if (first.ends_with('-')) first.remove_suffix(1);
    if (kind == kTimer && SpokenDuration(first)) {
      std::string length(first);
      std::ranges::replace(length, '-', ' ');
      return ClockWord{.kind = kind, .before = std::move(length)};
    }
    if (kind == kAlarm && first.ends_with("-uhr")) {
      return ClockWord{.kind = kind, .before = Format("{} uhr", first.substr(0, first.rfind('-')))};
    }
    if (!IsWord(first)) return {};
    return ClockWord{.kind = kind, .name = NameBefore(first)};
  }
  return {};
}

const Expression kQuestions[] = {
    Expression(R"(^(?:ist|sind) (?:meine?|der|die|eine?) # (?:an|aktiv|gestellt|eingestellt)$)"),
    Expression(R"(^(?:läuft|laufen)(?: noch| gerade| schon)?(?: ein| der| mein)? #(?: noch| gerade)?$)"),
    Expression(R"(^wie lange? (?:ist es |dauert es )?noch(?: ,)? bis (?:meine?|der|die) # )"
               R"((?:klingelt|abläuft|(?:fertig|aus|um) ist)$)"),
    Expression(R"(^wie (?:lange?|viel zeit) (?:läuft|dauert|hat|braucht|geht|bleibt|ist)(?: noch| es)? )"
               R"((?:der|die|das|meine?|dem|auf dem|beim)(?: noch| es)? #(?: noch)?(?: übrig)?$)"),
    Expression(R"(^(?:welche|was für|was für welche|wie viele) # )"
               R"((?:habe? ich(?: gestellt| noch| eingestellt| an| aktiv| laufen)?|laufen(?: gerade| noch)?|)"
               R"(sind (?:gestellt|aktiv|an)|gibt es|stehen an|habe? ich für (?P<day>.+?)(?: gestellt)?)$)"),
    Expression(R"(^zeige?(?: mir)?(?: meine| die| alle| meinen| den)? #$)"),
    Expression(R"(^(?:wann|um wie ?viel uhr|wie spät) (?:klingelt|läutet|geht|piept|ist) (?:meine?|der|die|das) #)"
               R"((?: fertig|(?: (?P<day>heute|morgen|übermorgen|am \pL+))?(?: los| ab)?)$)"),
    Expression(R"(^habe? ich (?:(?:für )?(?P<day>.+?) )??(?:(?:noch |schon )?einen|eine?|den|meinen) #)"
               R"((?: gestellt| an| laufen| aktiv)?(?: (?:für )?(?P<day>.+?))?(?: gestellt)?$)"),
};

// A verb of the third kind stops nothing alone: "mach den Wecker" needs its "aus".
const Expression kCancel(
    R"(^(?:(?:(?P<delete>lösch|lösche|löschen|entferne?|streiche?|deaktiviere?)|(?P<stop>stoppe?|stop|beenden?)|)"
    R"((?P<split>brich|mach|schalte?|stelle?))(?: mir)? )?)"
    R"((?:(?:den|die|das|meinen|meine?|(?P<all>alle|alle meine|sämtliche|beide|die beiden|beiden)) )?)"
    R"((?:(?P<time>.+) )?#(?: wieder)?)"
    R"((?: (?:für|am) (?P<time>.+?)| (?P<time>(?:um|von) .+?))?)"
    R"((?: (?:(?P<delete>löschen|entfernen|weg|deaktivieren)|(?P<particle>ab|aus)|)"
    R"((?P<stop>stopp|stop|abbrechen|beenden|ausschalten|ausmachen|abstellen|stoppen)))?$)");

const Expression kPause(
    R"(^(?:pausiere?(?: den| die| das| meinen| mein)? #(?: an| pausieren| anhalten| pause| kurz an| kurz anhalten)?|)"
    R"(halte?(?: den| die| das| meinen| mein)? # (?:an|pausieren|anhalten|pause|kurz an|kurz anhalten)|)"
    R"(stoppe?(?: den| die| das| meinen| mein)? # (?:pause|kurz an)|)"
    R"((?:(?:den|die|meinen) )?# (?:pausieren|anhalten|pause|kurz an|kurz anhalten))$)");

const Expression kResume(
    R"(^(?:setze?(?: den| die| das| meinen| mein)? # fort|)"
    R"((?:starte?|mache?)(?: den| die| das| meinen| mein)? # (?:wieder(?: starten| an)?|weiter)|)"
    R"((?:lasse?(?: den| die| das| meinen| mein)? |(?:den|die|meinen) )?# )"
    R"((?:fort|fortsetzen|fortfahren|weiter|weiter ?laufen|weiterlaufen lassen|weitermachen|wieder(?: starten| an)?)|)"
    R"(weiter mit (?:dem|der) #)$)");

const Expression kChange(R"(^(?:ändere?|verschiebe?|verlege?|verlängere?)(?: mir)? (?:den|meinen|mein|die) # )"
                         R"((?:(?:auf|für|fuer|über|von|mit|in) (?:um )?)?(?P<value>.+?))"
                         R"((?: (?:ein|an|stellen|einstellen|setzen|klingeln lassen|klingeln))?$)");

const Expression kSet(
    R"(^(?:(?P<verb>stelle?|setze?|mache?|starte?|lege?|schalte?|programmiere?) (?:(?:mir|uns) )?)"
    R"((?:(?:noch|schnell) )*)?(?:(?:(?:noch )?(?:einen|eine?|'?nen)(?: (?:neuen|weiteren|zweiten|dritten))?|neue[nr]?|)"
    R"((?P<definite>den|meinen|mein|die)) )?(?P<lead>.*?)$)");
const Expression kSetEnd(
    R"((?: (?:an|ein|starten|stellen|einstellen|setzen|gestellt|machen|laufen lassen|klingeln lassen|klingeln))+$)");
const Expression kValue(R"(^(?:wieder )?(?:auf|für|fuer|über|von|mit|in) (?P<value>.+)$)");
const Expression kNamed(
    R"(^(?:(?:für|fuer|zum|zur|fürs) (?:(?:die|den|das|meinen?|mein) )?(?:mich|uns|(?P<name>[\p{L}-]{3,}))|)"
    R"((?:namens|mit (?:dem )?namen|genannt) (?P<name>[\p{L}-]{3,})),?(?: (?P<rest>.*))?$)");
const Expression kNamedAfter(
    R"(^(?P<value>.+) für (?:(?:die|den|das|meinen?|mein) )?(?:mich|uns|(?P<name>[\p{L}-]{3,}))$)");

const std::string kReminder = R"((?P<name>[\p{L}-]*?)-?erinnerung(?:en)?(?: (?P<about>.+?))??)";

const Expression kWhichReminders(
    R"(^(?:(?:welche|was für|wie viele) erinnerungen(?: habe? ich| gibt es| stehen| sind)?(?: noch| alles)*)"
    R"((?: (?P<about>.+?))?(?: an| offen| gestellt)?|)"
    R"((?:was sind|zeige?(?: mir)?|lies(?: mir)?|nenne?(?: mir)?|sage?(?: mir)?) (?:meine|die|unsere|alle(?: meine)?) )"
    R"((?:nächsten? |offenen )?erinnerung(?:en)?(?: (?P<about>.+?))??(?: vor| an)?|)"
    R"((?:habe? ich|gibt es|stehen)(?: (?P<about>.+?))??(?: noch| schon)?(?: eine| irgendwelche)? erinnerung(?:en)?)"
    R"((?: (?P<about>.+?))?(?: an)?|)"
    R"(meine erinnerungen(?: (?P<about>.+))?|)"
    R"(wann (?:ist|kommt) (?:die|meine)(?: nächste)? erinnerung(?: (?P<about>.+))?|)"
    R"((?:wann|woran) erinnerst du mich(?: (?P<about>.+?))?(?: noch)?|)"
    R"(woran (?:sollst|solltest|wolltest|musst) du (?:mich|uns)(?: (?P<about>.+?))?(?: noch)? erinnern|)"
    R"((?:woran|an was) (?:soll|sollte|muss|wollte) ich(?: (?P<about>.+?))??(?: noch| alles)* (?:denken|erinnert werden))$)");
const Expression kCancelReminder(
    R"(^(?:(?:lösche?|streiche?|entferne?|vergiss|storniere?|deaktiviere?|stoppe?) )"
    R"((?:(?:(?P<all>alle(?: meine)?|sämtliche)|die|meine|diese|beide) )?)" +
    kReminder +
    R"((?: wieder)?|)"
    R"((?:nimm|mache?|stelle?) (?:(?:(?P<all>alle(?: meine)?)|die|meine|diese) )?)" +
    kReminder +
    R"( (?:raus|weg|aus|ab)|)"
    R"((?:(?:(?P<all>alle(?: meine)?)|die|meine|diese) )?)" +
    kReminder + R"( (?:löschen|streichen|entfernen|stornieren|weg|kann weg|brauche ich nicht mehr))$)");
const Expression kMoveReminder(R"(^(?:verschiebe?|verlege?|ändere?|lege?|setze?|stelle?) (?:die|meine|diese) )" +
                               kReminder + R"( (?:auf (?P<value>.+?)|(?P<value>um .+?))(?: verschieben| verlegen)?$)");
const Expression kNoReminder(
    R"(^(?:erinnere? mich|(?:du )?(?:musst|brauchst|sollst)(?: du)? mich) (?:doch )?nicht mehr )"
    R"((?P<about>(?:an|daran) .+?)(?: zu erinnern| erinnern)?$)");
const std::string kNotNeeded = "(?:keinen wecker|den wecker nicht)(?: mehr)?";
const Expression kNoAlarm("^(?:(?P<time>.+?)(?: brauche? ich)? " + kNotNeeded + "|(?:brauche? ich )?" + kNotNeeded +
                          "(?: (?:für )?(?P<time>.+))?)$");
constexpr std::string_view kAboutLeads[] = {"an", "ans", "wegen", "für", "fürs", "zum", "zur", "von", "vom", "mit"};

const time::ClockSpeech kSpeech = {
    .signs = kSigns,
    .idle = kIdle,
    .negations = kNegations,
    .max_words = 15,
    .spelling = kSpelling,
    .courtesies = kCourtesies,
    .correction = kCorrection,
    .value_leads = kValueLeads,
    .snooze = Snooze,
    .awake = kAwake,
    .time_left = kTimeLeft,
    .wake = kWake,
    .longer = kLonger,
    .cooking = kCooking,
    .not_woken = kNotWoken,
    .clock_word = FindClockWord,
    .is_name = IsName,
    .name_leads = false,
    .capital_names = true,
    .questions = kQuestions,
    .cancel = kCancel,
    .pause = kPause,
    .resume = kResume,
    .change = kChange,
    .set = kSet,
    .set_end = kSetEnd,
    .value = kValue,
    .named = kNamed,
    .named_after = kNamedAfter,
    .which_reminders = kWhichReminders,
    .cancel_reminder = kCancelReminder,
    .move_reminder = kMoveReminder,
    .no_reminder = kNoReminder,
    .no_alarm = kNoAlarm,
    .about_leads = kAboutLeads,
    .duration = SpokenDuration,
    .parse_time = ParseTime,
    .hour_lead = "um ",
    .series = kSeries,
};

}  // namespace

std::optional<core::Intent> ClockCommand(std::string_view text) { return time::ClockCommand(text, kSpeech); }

}  // namespace kesp::lang::de
