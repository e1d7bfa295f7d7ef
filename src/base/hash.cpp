#include "base/hash.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <cstdio>
#include <cstdlib>

namespace kesp {
namespace {

// Weak ids and keys would open what they protect, so nothing goes on without the source of randomness or digests.
void Require(bool worked, const char* what) {
  if (worked) return;
  std::fprintf(stderr, "%s: the cryptographic library failed\n", what);
  std::abort();
}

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

std::string RandomBytes(size_t count) {
  std::string bytes(count, '\0');
  Require(RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) == 1, "random bytes");
  return bytes;
}

std::string NewId() { return Hex(RandomBytes(16)); }

}  // namespace kesp
