// German names of emoji.
#pragma once

#include "lang/requests/emoji.h"

namespace kesp::lang::de {

const requests::EmojiWords& Emoji();

}  // namespace kesp::lang::de
