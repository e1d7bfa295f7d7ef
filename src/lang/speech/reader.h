// Who will read a message: that decides whom "he" and "she" in it can mean.
#pragma once

#include <string_view>

namespace kesp::lang::speech {

enum class Reader { kAnybody, kWoman, kMan };

// By how the user named the recipient: "Mama", "meinen Bruder", "Anna Berg", "him". Of many names nobody can tell.
Reader ReaderOf(std::string_view recipient);

}  // namespace kesp::lang::speech
