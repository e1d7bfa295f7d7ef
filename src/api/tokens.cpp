/*
 * Keeps the SHA-256 digest of each token beside its device, and finds a device by hashing the
 * token asked for and comparing digests.
 */
#include "api/tokens.h"

#include "base/hash.h"
#include "base/text.h"

namespace kesp::api {
namespace {

bool AreEqual(std::string_view a, std::string_view b) {
  int difference = 0;
  // Gathers the differing bits without an early exit. Both texts must be equally long, as two hex
  // digests are.
  for (size_t i = 0; i < a.size(); ++i) difference |= a[i] ^ b[i];
  return difference == 0;
}

}  // namespace

Tokens::Tokens(const Devices& devices) {
  for (const auto& [token, device] : devices) entries_.push_back({Sha256Hex(token), device});
}

const Device* Tokens::Find(std::string_view token) const {
  const std::string digest = Sha256Hex(token);
  const Device* found = nullptr;
  for (const Entry& entry : entries_) {
    // A hit does not end the loop, so that every entry is compared.
    if (AreEqual(entry.digest, digest)) found = &entry.device;
  }
  return found;
}

bool IsExampleToken(std::string_view token) { return text::Lower(token).contains("change-me"); }

}  // namespace kesp::api
