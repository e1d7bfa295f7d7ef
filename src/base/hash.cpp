#include "base/hash.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "base/text.h"

namespace kesp {
namespace {

// Weak ids and keys would open what they protect, so nothing goes on without the source of randomness or digests.
void Require(bool worked, const char* what) {
  if (worked) return;
  std::fprintf(stderr, "%s: the cryptographic library failed\n", what);
  std::abort();
}

// What each digit of both alphabets stands for; -1 for all other characters.
constexpr std::array<int8_t, 256> kBase64Values = [] {
  std::array<int8_t, 256> values;
  values.fill(-1);
  int8_t next = 0;
  for (const unsigned char digit : std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789")) {
    values[digit] = next++;
  }
  values['+'] = values['-'] = 62;
  values['/'] = values['_'] = 63;
  return values;
}();

}  // namespace

std::string Sha256(std::string_view bytes) {
  std::string digest(32, '\0');
  auto* const target = reinterpret_cast<unsigned char*>(digest.data());
  Require(EVP_Digest(bytes.data(), bytes.size(), target, nullptr, EVP_sha256(), nullptr) == 1, "SHA-256");
  return digest;
}

std::string Sha256Hex(std::string_view bytes) { return Hex(Sha256(bytes)); }

std::string Hex(std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string hex;
  hex.reserve(2 * bytes.size());
  for (const unsigned char byte : bytes) {
    hex += kDigits[byte >> 4];
    hex += kDigits[byte & 15];
  }
  return hex;
}

std::string Base64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '\0');
  EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()), reinterpret_cast<const unsigned char*>(bytes.data()),
                  static_cast<int>(bytes.size()));  // also writes the zero behind the text
  return text;
}

std::string Base64Url(std::string_view bytes) {
  std::string text = Base64(bytes);
  std::ranges::replace(text, '+', '-');
  std::ranges::replace(text, '/', '_');
  return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
  text = text::TrimEnd(text, "=");
  if (text.size() % 4 == 1) return std::nullopt;
  std::string bytes;
  bytes.reserve(text.size() / 4 * 3 + 2);
  unsigned bits = 0;
  int count = 0;
  for (const unsigned char digit : text) {
    if (kBase64Values[digit] < 0) return std::nullopt;
    bits = bits << 6 | static_cast<unsigned>(kBase64Values[digit]);
    count += 6;
    if (count < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return bytes;
}

std::string RandomBytes(size_t count) {
  std::string bytes(count, '\0');
  Require(RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) == 1, "random bytes");
  return bytes;
}

std::string NewId() { return Hex(RandomBytes(16)); }

}  // namespace kesp
