// English names of emoji.
#pragma once

#include "lang/requests/emoji.h"

namespace kesp::lang::en {

const requests::EmojiWords& Emoji();

}  // namespace kesp::lang::en
