// Emoji by their spoken names.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kesp::lang::requests {

struct EmojiWords {
  std::vector<std::pair<std::string_view, std::string_view>> names;  // in lower case, and the emoji
  std::vector<std::string_view> fillers;                             // count nowhere: "mit", "einem"
};

// "mit einem Daumen hoch!" is 👍. A final "s" may be too many.
std::optional<std::string> FindEmoji(std::string_view phrase, const EmojiWords& words);

}  // namespace kesp::lang::requests
