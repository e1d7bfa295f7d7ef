/*
 * Supplies the English names by which an emoji can be asked for, together with the filler words
 * that may surround a name, as in "with a heart".
 */
#include "lang/en/emoji.h"

namespace kesp::lang::en {

const requests::EmojiWords& Emoji() {
  // Built on the first call and then shared, so the returned reference stays valid. Several names
  // may lead to one emoji, as "like" and "thumbs up" do, but each name is listed once.
  static const requests::EmojiWords words = {
      .names =
          {
              {"thumbs up", "👍"},
              {"thumb up", "👍"},
              {"like", "👍"},
              {"thumbs down", "👎"},
              {"heart", "❤️"},
              {"red heart", "❤️"},
              {"laughing face", "😂"},
              {"laugh", "😂"},
              {"tears of joy", "😂"},
              {"smiley", "🙂"},
              {"smile", "🙂"},
              {"wink", "😉"},
              {"kiss", "😘"},
              {"fire", "🔥"},
              {"party", "🎉"},
              {"confetti", "🎉"},
              {"ok", "👌"},
              {"okay", "👌"},
              {"ok hand", "👌"},
              {"praying hands", "🙏"},
              {"thanks", "🙏"},
              {"wow", "😮"},
              {"sad face", "😢"},
              {"crying", "😢"},
              {"clap", "👏"},
              {"clapping hands", "👏"},
              {"applause", "👏"},
          },
      .fillers = {"with", "a", "an", "the"},
  };
  return words;
}

}  // namespace kesp::lang::en
