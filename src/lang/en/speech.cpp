/*
 * Hands out one constant set of English speech settings, built on first call and shared by
 * reference.
 */
#include "lang/en/speech.h"

#include "lang/en/emoji.h"

namespace kesp::lang::en {

const speech::Language& Speech() {
  static const speech::Language language{
      .german = false, .home_zone = "America/New_York", .direct = Direct, .emoji = Emoji, .words = WordLists};
  return language;
}

}  // namespace kesp::lang::en
