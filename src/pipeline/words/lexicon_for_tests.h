// The lexicons that tests ask, with a kind of capture of the user's own: "Fahrtenbuch: 20 Kilometer".
#pragma once

#include "lang/de/speech.h"
#include "lang/en/speech.h"
#include "lang/speech/speech.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

inline const lang::speech::Speech& InGerman() {
  static const lang::speech::Speech speech(
      lang::de::Speech(), {.custom = {.words = {{"capture:kind:trips", {"Fahrtenbuch", "Notiz Fahrt"}}}}});
  return speech;
}

inline const lang::speech::Speech& InEnglish() {
  static const lang::speech::Speech speech(lang::en::Speech(), {});
  return speech;
}

inline const Lexicon& German() {
  static const Lexicon lexicon(InGerman(), {{"trips", "capture.trips"}});
  return lexicon;
}

inline const Lexicon& English() {
  static const Lexicon lexicon(InEnglish());
  return lexicon;
}

}  // namespace kesp::pipeline::words
