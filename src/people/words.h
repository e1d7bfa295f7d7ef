// The small words in and around names, in their normalized form (people/phonetic.h).
#pragma once

#include <string_view>

namespace kesp::people {

inline constexpr std::string_view kTitles[] = {
    "herr", "herrn", "frau", "dr", "doktor", "prof", "professor", "ing", "dipl",
};

inline constexpr std::string_view kCompanyWords[] = {
    "gmbh", "ag", "kg", "ohg", "ug", "ek", "e", "k", "gbr", "mbh", "co", "se", "ltd", "inc", "haftungsbeschraenkt",
    "und",
};

inline constexpr std::string_view kPossessives[] = {
    "mein", "meine", "meinem", "meinen", "meiner", "my", "unser", "unsere", "unserem", "unseren", "unserer", "our",
};

inline constexpr std::string_view kPronouns[] = {
    "er",    "ihm",    "ihn",   "sie", "ihr", "ihre", "es",  "ihnen", "seine", "der",  "die",   "dem",  "den",
    "denen", "dessen", "deren", "he",  "him", "his",  "she", "her",   "it",    "they", "their", "them",
};

// Each makes a phrase point at something said earlier: "den von gestern", "the same".
inline constexpr std::string_view kRecencyWords[] = {
    "gestern", "vorgestern", "vorhin", "eben",     "letzte",    "letzten", "letzter", "vorige",
    "vorigen", "voriger",    "selben", "gleichen", "yesterday", "earlier", "same",
};

// Said before a name without belonging to it: "auch für", "to the".
inline constexpr std::string_view kFillers[] = {
    "den", "dem", "die",  "der",  "das", "des",  "fuer", "fuers", "an",  "ans",  "am",   "zum", "zur", "mit",  "von",
    "vom", "bei", "beim", "auch", "und", "nach", "the",  "to",    "for", "with", "from", "at",  "and", "also",
};

// What speakers call themselves; whole phrases.
inline constexpr std::string_view kSelfWords[] = {
    "ich",        "mir",         "mich", "selbst", "selber", "mir selbst", "mich selbst",
    "mir selber", "mich selber", "i",    "me",     "myself", "for me",     "for myself",
};

}  // namespace kesp::people
