// Recognisers make text of silence and noise: the credits of subtitles, farewells of videos, one word again and again.
#pragma once

#include <string_view>

namespace kesp::voice {

// Whether nobody seems to have said this.
bool IsInvented(std::string_view transcript);

}  // namespace kesp::voice
