// The forms in which the messaging service compares names, phone numbers and networks. Any thread may call these at any
// time.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace kesp::messaging {

// A contact's or an account's name as lower-case words of letters and digits with single blanks between them: "Grüne
// Wiese" becomes "gruene wiese". Other accents stay.
std::string NormalizeName(std::string_view name);

// The first word of the normalized name.
std::string FirstWord(std::string_view name);

// The digits of a phone number without a leading "00"; empty for fewer than six digits.
std::string PhoneDigits(std::string_view text);

// A chat's display name on one line, without "~", a phone number in brackets and what bridges append to names.
std::string CleanName(std::string_view name, std::span<const std::string> suffixes);

// The network that the text names anywhere: "whatsapp", "telegram", "signal", "sms" or "matrix"; empty for none.
std::string_view Network(std::string_view text);

// The name under which a channel is configured and compared: "E-Mail" is "mail", "WhatsApp-Nachricht" is "whatsapp",
// and what no network is named after stays in lower case.
std::string Canon(std::string_view channel);

}  // namespace kesp::messaging
