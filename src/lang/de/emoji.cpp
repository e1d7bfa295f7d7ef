/*
 * Holds the German phrases for emoji and the small words that may stand around them, as in "mit
 * einem Herz". Several phrases may lead to one emoji, but a phrase stands in the table once. Emoji
 * only hands out the table; requests::FindEmoji searches it.
 */
#include "lang/de/emoji.h"

namespace kesp::lang::de {

const requests::EmojiWords& Emoji() {
  // Built on the first call, by one thread while others wait, and kept afterwards, so callers may
  // hold the reference.
  static const requests::EmojiWords words = {
      .names =
          {
              {"daumen hoch", "👍"},
              {"daumen nach oben", "👍"},
              {"like", "👍"},
              {"daumen runter", "👎"},
              {"daumen nach unten", "👎"},
              {"herz", "❤️"},
              {"herzchen", "❤️"},
              {"rotes herz", "❤️"},
              {"lachen", "😂"},
              {"lachendem gesicht", "😂"},
              {"tränen lachen", "😂"},
              {"smiley", "🙂"},
              {"lächeln", "🙂"},
              {"zwinkern", "😉"},
              {"kuss", "😘"},
              {"küsschen", "😘"},
              {"feuer", "🔥"},
              {"party", "🎉"},
              {"konfetti", "🎉"},
              {"ok", "👌"},
              {"okay", "👌"},
              {"betenden händen", "🙏"},
              {"danke", "🙏"},
              {"staunen", "😮"},
              {"traurig", "😢"},
              {"weinen", "😢"},
              {"klatschen", "👏"},
              {"applaus", "👏"},
          },
      .fillers = {"mit", "einem", "einer", "einen", "ein", "eine", "dem", "der", "nem", "ner"},
  };
  return words;
}

}  // namespace kesp::lang::de
