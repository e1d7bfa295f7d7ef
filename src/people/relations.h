// Words for people by their relation to the user, German and English: "Mama", "wife", "Chef". Any thread may call these
// at any time.
#pragma once

#include <span>
#include <string_view>

namespace kesp::people {

// Whether the text is such a word, whatever its case and punctuation.
bool IsRelationWord(std::string_view text);

// All words, normalized, for the relation that the text names, possessives left aside: "Meine Mama" gives "mutter",
// "mama", "mum" and so on. Empty when it names none.
std::span<const std::string_view> Relation(std::string_view text);

}  // namespace kesp::people
