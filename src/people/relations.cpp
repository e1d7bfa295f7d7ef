/*
 * Finds the group of words that mean the same relation as a given text. Both functions normalize
 * first and then look for a row that holds the whole text as one entry. They differ in
 * possessives: Relation drops them, IsRelationWord does not, so "meine Mama" names a relation but
 * is no relation word.
 */
#include "people/relations.h"

#include <initializer_list>
#include <string>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "people/words.h"

namespace kesp::people {
namespace {

// Entries must be in normalized form, or they are never found: "bruederchen", and "mother in law"
// without hyphens. The spans handed out point into this table, which lasts as long as the program.
constexpr std::initializer_list<std::string_view> kRelations[] = {
    {"mutter", "mama", "mami", "mutti", "mum", "mom", "mommy", "mummy", "mother"},
    {"vater", "papa", "papi", "vati", "dad", "daddy", "father"},
    {"schwester", "schwesterherz", "sister", "sis"},
    {"bruder", "bruederchen", "brother", "bro"},
    {"frau", "ehefrau", "gattin", "wife"},
    {"mann", "ehemann", "gatte", "husband"},
    {"freundin", "girlfriend"},
    {"freund", "boyfriend"},
    {"partner", "partnerin"},
    {"verlobte", "verlobter", "fiancee", "fiance"},
    {"sohn", "son"},
    {"tochter", "daughter"},
    {"oma", "omi", "grossmutter", "grandma", "granny", "grandmother"},
    {"opa", "opi", "grossvater", "grandpa", "grandfather"},
    {"tante", "aunt", "auntie"},
    {"onkel", "uncle"},
    {"chef", "chefin", "boss"},
    {"schwiegermutter", "schwiegermama", "mother in law"},
    {"schwiegervater", "schwiegerpapa", "father in law"},
};

// The row that holds a normalized word.
std::span<const std::string_view> Row(std::string_view word) {
  for (const std::span<const std::string_view> row : kRelations) {
    if (Contains(row, word)) return row;
  }
  return {};
}

}  // namespace

bool IsRelationWord(std::string_view text) { return !Row(Normalize(text)).empty(); }

std::span<const std::string_view> Relation(std::string_view text) {
  std::vector<std::string> words = Tokens(text);
  // What is left must match as a whole: "Mama und Papa" is in no row, and "meine" alone leaves an
  // empty text, which is in none either.
  std::erase_if(words, [](std::string_view word) { return Contains(kPossessives, word); });
  return Row(text::Join(words, " "));
}

}  // namespace kesp::people
