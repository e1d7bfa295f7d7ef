// German words that several lists and expressions need, in lower case. They stand here once, and each list or
// expression adds its own.
#pragma once

#include <array>
#include <string_view>

namespace kesp::lang::de {

// From Monday on.
inline constexpr auto kWeekdays =
    std::to_array<std::string_view>({"montag", "dienstag", "mittwoch", "donnerstag", "freitag", "samstag", "sonntag"});
inline constexpr auto kWeekdayAdverbs = std::to_array<std::string_view>(
    {"montags", "dienstags", "mittwochs", "donnerstags", "freitags", "samstags", "sonntags"});

// Somebody corrects himself.
inline constexpr auto kCorrections =
    std::to_array<std::string_view>({"nee", "nein", "äh", "ähm", "öh", "öhm", "quatsch", "sorry", "korrektur"});
inline constexpr auto kCorrectionPhrases = std::to_array<std::string_view>(
    {"ich meine", "oder lieber", "oder besser", "besser gesagt", "vergiss es", "ach lass", "nicht senden",
     "nicht abschicken", "schick es nicht", "schick das nicht", "schick sie nicht"});

// They begin a command: for the services that understand requests of their own, such as mail, and for all others that
// are no part of a device's name either.
inline constexpr auto kServiceVerbs = std::to_array<std::string_view>(
    {"ruf", "rufe", "schreib", "schreibe", "sag", "sage", "schick", "schicke", "erinner", "erinnere", "stell", "stelle",
     "verschieb", "verschiebe", "leit", "leite", "antworte", "lösch", "lösche"});
inline constexpr auto kCommandVerbs =
    std::to_array<std::string_view>({"mach", "mache", "schalt", "schalte", "setz", "setze", "dimm", "dimme", "leg",
                                     "lege", "trag", "trage", "frag", "frage", "spiel", "spiele", "dreh", "drehe"});

// What is done with a message, a note, a task or an appointment that there is, and what became of it.
inline constexpr auto kHandling = std::to_array<std::string_view>(
    {"suchen",       "finden",       "zeigen",     "anzeigen",   "öffnen",      "vorlesen", "lesen",
     "anhören",      "ändern",       "bearbeiten", "umbenennen", "korrigieren", "ergänzen", "verschieben",
     "löschen",      "weiterleiten", "teilen",     "drucken",    "ausdrucken",  "kopieren", "wiederherstellen",
     "zurückziehen", "delegieren",   "übergeben",  "abgeben",    "erledigen"});
inline constexpr auto kFate = std::to_array<std::string_view>({"ist", "war", "wurde", "kam", "ging", "lief", "fehlt"});

}  // namespace kesp::lang::de
