// Texts from those who do not say how they are written, or say it wrongly.
#pragma once

#include <string>
#include <string_view>

namespace kesp::mail {

// What the number stands for in Windows-1252, which holds all of Latin-1's letters; numbers beyond it stay.
char32_t FromWindows1252(char32_t number);

// Each byte that belongs to no character of UTF-8 is read as Windows-1252, and so are the control characters that come
// of taking such a text for Latin-1.
std::string ToUtf8(std::string_view bytes);

}  // namespace kesp::mail
