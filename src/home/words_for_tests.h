// A few words of two languages; the rooms of the languages test their own.
#pragma once

#include "home/vocabulary.h"

namespace kesp::home {

inline const Vocabulary& SomeWords() {
  static const Vocabulary kWords = Merge({{{
      .fillers = {"im", "the"},
      .light_nouns = {"lampe", "licht"},
      .floor_words = {{"og", {"oben"}}},
      .room_words = {{"bath", {"Bad", "bathroom"}},
                     {"bedroom", {"Schlafzimmer", "bedroom"}},
                     {"kitchen", {"Küche"}},
                     {"hall", {"hall"}}},
      .lamp_kinds = {"floor"},
      .ceiling_words = {"Deckenlampe", "ceiling light"},
      .helper_words = {"Automatik", "child lock"},
      .opening_nouns = {{"Fenster", "window"}, {"Tür", "door"}, {"Tor", "gate"}},
  }}});
  return kWords;
}

}  // namespace kesp::home
