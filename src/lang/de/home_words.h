// German words for the home and its devices.
#pragma once

#include "home/vocabulary.h"

namespace kesp::lang::de {

// As they are spoken; home::Merge makes them ready for questions.
home::Vocabulary HomeWords();

}  // namespace kesp::lang::de
