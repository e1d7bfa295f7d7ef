// Digests, random bytes and the ids made of them, and bytes written as text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kesp {

// The 32 bytes of the SHA-256 digest.
std::string Sha256(std::string_view bytes);

// The SHA-256 digest in 64 lower-case hexadecimal digits.
std::string Sha256Hex(std::string_view bytes);

// Bytes in lower-case hexadecimal digits, two each.
std::string Hex(std::string_view bytes);

// Bytes in the standard alphabet of Base64, with "=" to fill the last group.
std::string Base64(std::string_view bytes);

// In the alphabet for URLs, which has "-" and "_" for "+" and "/".
std::string Base64Url(std::string_view bytes);

// The bytes of a text in either alphabet, with or without the "=" at its end; none for any other text.
std::optional<std::string> FromBase64(std::string_view text);

// From the system's cryptographic source.
std::string RandomBytes(size_t count);

// A fresh id: 16 random bytes in 32 hexadecimal digits.
std::string NewId();

}  // namespace kesp
