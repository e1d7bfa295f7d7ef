// What stands below the words of a mail: farewell, signature, and what programs and lawyers add.
#pragma once

#include <span>
#include <string_view>

namespace kesp::mail {

// Whether the line only says goodbye: "Viele Grüße", "Best, Tom".
bool IsFarewell(std::string_view line);

// How many lines stand above the signature, which begins with the farewell; all when there is none. A farewell that
// says something, as "Thanks for the invitation, we'll come!", belongs to the letter, and ends nothing when sentences
// follow.
size_t CountAboveSignature(std::span<const std::string_view> lines);

// Whether a phone's mail program wrote the line.
bool IsAdvertisement(std::string_view line);

// Where a disclaimer begins in the paragraph; npos without one.
size_t FindDisclaimer(std::string_view paragraph);

}  // namespace kesp::mail
