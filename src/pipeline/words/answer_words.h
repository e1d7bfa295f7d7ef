// Words of short answers. Both languages stand together: people answer in either.
#pragma once

#include <string_view>

namespace kesp::pipeline::words {

// clang-format off
inline constexpr std::string_view kYes[] = {
    "ja", "jaja", "jo", "yo", "joa", "joah", "jap", "jep", "jepp", "jup", "jupp", "jawohl", "jawoll", "genau",
    "richtig", "korrekt", "stimmt", "passt", "so ist es", "klar", "klaro", "alles klar", "geht klar",
    "logisch", "natürlich", "freilich", "sicher", "selbstverständlich", "unbedingt", "absolut", "auf jeden fall",
    "gern", "gerne", "warum nicht", "okay", "ok", "okey", "gut", "perfekt", "prima", "super", "in ordnung",
    "einverstanden", "von mir aus", "meinetwegen", "mach", "mach's", "machen", "tu", "tu's", "schick", "schick's",
    "schicke", "schicken", "abschicken", "absenden", "sende", "senden", "ab damit", "raus damit",

    "yes", "yeah", "yea", "yep", "yup", "aye", "uh-huh", "sure", "sure thing", "for sure", "of course", "definitely",
    "absolutely", "certainly", "exactly", "correct", "right", "fine", "good", "looks good", "sounds good", "great",
    "perfect", "all right", "alright", "i do", "i think so", "you bet", "by all means", "why not", "go ahead",
    "go for it", "do it", "do that", "please do", "send"};

inline constexpr std::string_view kNo[] = {
    "nein", "nee", "ne", "nö", "nicht", "muss nicht", "muss nicht sein", "brauchst du nicht", "musst du nicht",
    "will ich nicht", "ich will nicht", "lass", "lass gut sein", "lass sein", "lass es sein", "lass das sein",
    "auf keinen fall", "auf gar keinen fall", "keinesfalls", "niemals", "falsch", "reicht", "genug", "warte", "moment",
    "abbrechen", "abbruch", "stopp", "weiß nicht", "weiß ich nicht", "weiß ich noch nicht", "keine ahnung",

    "no", "nope", "nah", "not", "not at all", "uh-uh", "don't", "dont", "don't bother", "i don't think so",
    "i'd rather not", "never", "never mind", "nevermind", "forget it", "wrong", "enough", "that's all", "wait",
    "hold on", "cancel", "stop", "no way", "no need", "i don't know", "don't know", "not sure", "no idea"};

// Beside a yes or a no these change nothing. "Na ja" is neither.
inline constexpr std::string_view kBeside[] = {
    "bitte", "mal", "doch", "lieber", "besser", "bloß", "gar", "jetzt", "sofort", "noch", "dann", "einfach", "ruhig",
    "erst", "erstmal", "aber", "eigentlich", "sehr", "ganz", "das", "es", "sie", "ihn", "den", "die", "ist", "raus",
    "nachricht", "mail", "termin", "du kannst", "kannst du", "na ja", "nötig",

    "please", "now", "yet", "actually", "just", "then", "really", "do", "that", "that's", "it", "it's", "is", "them", "her", "him",
    "the", "message", "email", "event", "you can", "to me"};

// What a question of yes or no begins with, before the words that an answer may repeat.
inline constexpr std::string_view kAsking[] = {
    "soll ich", "soll ich wirklich", "meinst du", "should i", "should i really", "shall i", "do you mean",
    "want me to"};

// A question back, also where its mark is missing.
inline constexpr std::string_view kAskingBack[] = {
    "ist das", "ist es", "stimmt das", "passt das", "is it", "is that", "is this"};

// They part from their verb: "anrufen", but "Ruf an".
inline constexpr std::string_view kParticles[] = {"ab", "an", "auf", "aus", "ein", "los", "vor", "zu"};

// While a list is read out.
inline constexpr std::string_view kGoOn[] = {
    "weiter", "mehr", "weiterlesen", "lies weiter", "lies mal weiter", "lies bitte weiter", "und weiter",
    "die nächsten", "den rest",
    "go on", "more", "keep going", "keep reading", "read on", "continue", "next", "the rest"};
inline constexpr std::string_view kNextOne[] = {"die nächste", "nächste", "und die nächste",
                                                "the next one", "next one", "and the next one"};

// Nobody means them when something is asked for.
inline constexpr std::string_view kPlease[] = {"bitte", "danke", "please", "thanks"};
inline constexpr std::string_view kBeforeLength[] = {"für", "auf", "for"};  // "Für 10 Minuten"
inline constexpr std::string_view kNames[] = {"jo", "gut"};                 // though they may be fillers
// clang-format on

}  // namespace kesp::pipeline::words
