// One way to compare spoken names and words with stored ones, whatever a speech recogniser made of case, umlauts,
// accents and punctuation. Any thread may call these at any time.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::people {

// The text as lower-case words of letters and digits, with single blanks between them: "Bäckerei Größer & Co." becomes
// "baeckerei groesser co". Normalizing twice changes nothing more.
std::string Normalize(std::string_view text);

// Likewise without the blanks: "Mein-Shop 2" becomes "meinshop2".
std::string Joined(std::string_view text);

// The words of the normalized text.
std::vector<std::string> Tokens(std::string_view text);

// How the text sounds in German: the Cologne phonetic code of each word between white space, with single blanks between
// them. "Meier" and "Mayr" have the same code. Words without a letter that can be coded are left out. Umlauts count as
// their vowel here, so that a text and its normalized form can have different codes.
std::string PhoneticCode(std::string_view text);

}  // namespace kesp::people
