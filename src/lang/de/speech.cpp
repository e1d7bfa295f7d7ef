/*
 * Gathers the German parts of speaking into one speech::Language, built on the first call and
 * shared afterwards.
 */
#include "lang/de/speech.h"

#include "lang/de/emoji.h"

namespace kesp::lang::de {

const speech::Language& Speech() {
  static const speech::Language language{
      .german = true, .home_zone = "Europe/Berlin", .task = Task, .direct = Direct, .emoji = Emoji, .words = WordLists};
  return language;
}

}  // namespace kesp::lang::de
