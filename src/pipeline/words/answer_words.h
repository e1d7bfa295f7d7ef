// Words of short answers. Both languages stand together: people answer in either.
#pragma once

#include <string_view>

namespace kesp::pipeline::words {

// clang-format off
inline constexpr std::string_view kYes[] = {
    "ja", "jaja", "jo", "yo", "joa", "joah", "jap", "jep", "jepp", "jup", "jupp", "jawohl", "jawoll", "genau",
    "richtig", "korrekt", "stimmt", "passt", "so ist es", "klar", "klaro", "alles klar", "geht klar", "logisch",
    "natürlich", "freilich", "sicher", "selbstverständlich", "unbedingt", "absolut", "auf jeden fall", "gern", "gerne",
    "warum nicht", "okay", "ok", "okey", "gut", "klingt gut", "hört sich gut an", "perfekt", "prima", "super",
    "in ordnung", "ich glaube schon", "ich denke schon", "einverstanden", "von mir aus", "meinetwegen", "mach",
    "mach's", "machen", "tu", "tu's", "schick", "schick's", "schicke", "schicken", "abschicken", "absenden", "sende",
    "senden", "ab damit", "raus damit", "schick los", "los", "los geht's", "hau raus", "wunderbar", "toll", "top",
    "hervorragend", "auf jeden", "bestätigen", "bestätigt", "freigeben", "alles richtig", "das wäre nett",
    "das wäre lieb", "das wäre super", "wäre gut", "wäre nett", "wenn du meinst", "lass es so", "lass so", "so lassen",

    "yes", "yeah", "yea", "yep", "yup", "aye", "uh-huh", "sure", "sure thing", "for sure", "of course", "definitely",
    "absolutely", "certainly", "exactly", "correct", "right", "fine", "good", "looks good", "sounds good", "great",
    "that works", "works for me", "perfect", "all right", "alright", "i do", "i think so", "you bet", "by all means",
    "why not", "go ahead", "go for it", "do it", "do that", "please do", "send", "looks fine", "sounds great",
    "all good", "let's do it", "confirm", "confirmed", "i guess", "i guess so", "i suppose so",
    "if you like", "fine by me", "fine with me", "send it off", "good to go", "go ahead and"};

inline constexpr std::string_view kNo[] = {
    "nein", "nee", "ne", "nö", "nicht", "muss nicht", "muss nicht sein", "brauchst du nicht", "musst du nicht",
    "will ich nicht", "ich will nicht", "lass", "lass gut sein", "lass sein", "lass es sein", "lass das sein",
    "auf keinen fall", "auf gar keinen fall", "keinesfalls", "niemals", "falsch", "reicht", "genug", "abbrechen",
    "abbruch", "stopp", "nichts", "gar nichts", "keiner", "keine", "keinen", "keins", "keiner von beiden",
    "keine von beiden", "keinen von beiden", "keins von beiden", "weder noch", "weiß nicht", "weiß ich nicht",
    "weiß ich noch nicht", "keine ahnung", "schon gut", "lass stecken", "ich möchte nicht", "möchte ich nicht",
    "ich glaube nicht", "ich denke nicht", "brauch ich nicht", "brauche ich nicht", "keine lust", "nichts da",
    "das war's", "das wars", "das war alles", "das ist alles",
    "niemand", "niemanden", "kommt nicht in frage", "quatsch", "blödsinn", "ohne mich", "um gottes willen",
    "um himmels willen", "leg auf", "auflegen", "falsche person", "falsche nummer",

    "no", "nope", "nah", "not", "not at all", "uh-uh", "don't", "dont", "don't bother", "i don't think so",
    "i'd rather not", "never", "never mind", "nevermind", "forget it", "wrong", "enough", "that's all", "nothing",
    "none", "none of them", "neither", "neither of them", "neither one", "cancel", "stop", "no way", "no need",
    "i don't know", "don't know", "not sure", "no idea", "leave it", "leave it be", "i don't want to",
    "changed my mind", "i changed my mind", "i've changed my mind", "isn't", "incorrect", "hell no", "i'm not sure",
    "i'm good", "nobody", "no one", "that was all", "that is all", "hang up",
    "wrong person", "wrong number"};

// A no to what would take something away. Elsewhere they may be dictated.
inline constexpr std::string_view kKeep[] = {
    "behalt", "behalte", "lass ihn drin", "lass ihn stehen", "lass es drin", "lass es stehen", "der bleibt",
    "die bleibt", "das bleibt", "bleibt",
    "keep", "keep it", "keep that", "keep this", "keep them"};

// Beside a yes or a no these change nothing. "Na ja" is neither.
inline constexpr std::string_view kBeside[] = {
    "bitte", "mal", "doch", "lieber", "besser", "bloß", "gar", "jetzt", "sofort", "noch", "dann", "einfach", "ruhig",
    "kurz", "erst", "erstmal", "aber", "eigentlich", "sehr", "ganz", "das", "es", "sie", "ihn", "den", "die", "ist",
    "raus", "ihr", "ihm", "ihnen", "so", "schon", "halt", "du kannst", "kannst du", "na ja", "nötig", "kesp", "eher",
    "wohl", "tschüss",

    "please", "now", "yet", "actually", "just", "then", "really", "do", "that", "that's", "it", "it's", "is", "them",
    "her", "him", "the", "you can", "to me", "but", "better", "probably", "bye"};

// So do these while there is one to speak of.
inline constexpr std::string_view kThings[] = {"nachricht", "mail", "termin", "message", "email", "event"};

// Whoever says so will answer, but not yet.
inline constexpr std::string_view kWait[] = {
    "moment", "momentchen", "einen moment", "einen kleinen moment", "kleinen moment", "augenblick", "einen augenblick",
    "sekunde", "eine sekunde", "warte", "wart", "lass mich überlegen", "lass mich kurz überlegen", "ich überlege noch",
    "mal überlegen", "ich überlege",

    "wait", "wait a minute", "hold on", "hang on", "a moment", "one moment", "a second", "a sec", "one second",
    "one sec", "give me a moment", "give me a second", "give me a sec", "let me think", "let me think about it",
    "let me see"};

// A no, unless this is what was asked about.
inline constexpr std::string_view kDrop[] = {"verwerfen", "verwirf", "löschen", "lösch", "lösche", "drop", "discard",
                                             "delete",    "scrap",   "scratch"};

// They answer, but neither yes nor no: "Danke" and "Alles gut" may be both.
inline constexpr std::string_view kNeither[] = {
    "weiter", "danke", "bitte", "alles gut", "it's okay", "it's ok", "thanks", "thank you", "please"};

// Nor do these, and not even a yes beside them is one: "Ja, später".
inline constexpr std::string_view kNotNow[] = {
    "vielleicht", "vielleicht später", "später", "gleich", "jein", "maybe", "maybe later", "later", "perhaps"};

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
    "beides", "überspringen", "die nächsten", "den rest", "der rest", "und der rest", "alle", "alles", "bitte",
    "go on", "more", "keep going", "keep reading", "read on", "continue", "next", "the rest", "and the rest", "all",
    "all of them", "both", "skip", "please"};
inline constexpr std::string_view kNextOne[] = {"die nächste", "nächste", "und die nächste",
                                                "the next one", "next one", "and the next one"};

// Nobody means them when something is asked for.
inline constexpr std::string_view kPlease[] = {"bitte", "danke", "please", "thanks"};
inline constexpr std::string_view kHesitation[] = {
    "äh", "ähm", "öhm", "ehm", "em", "hm", "hmm", "uh", "um", "uhm", "er", "erm"};
inline constexpr std::string_view kBesideLength[] = {
    "für", "auf", "for", "circa", "etwa", "about", "around", "ungefähr"};  // "Für etwa 10 Minuten"
inline constexpr std::string_view kBeforeName[] = {
    "an", "der", "die", "den", "dem", "das", "ist", "für", "mit", "ich", "meine", "es", "to", "with", "for", "it's",
    "i", "mean", "meant", "meinte", "schreib", "schick", "doch", "lieber", "rather", "send", "tell", "text", "ask", "write",
    "it", "make", "that", "actually", "besser",
    "eigentlich"};
inline constexpr std::string_view kBeforeArea[] = {"der", "die", "das", "den", "the", "one"};
inline constexpr std::string_view kNames[] = {"jo", "gut"};  // though they may be fillers

// What was said before them is taken back: "Den ersten, nein, den zweiten".
inline constexpr std::string_view kCorrecting[] = {"nein", "nee", "nö", "quatsch", "sondern", "no", "nope"};
inline constexpr std::string_view kNotThis[] = {"nicht", "not"};  // up to the next comma
// clang-format on

}  // namespace kesp::pipeline::words
