// Signatures and ciphers, by OpenSSL. Keys and all the rest are raw bytes.
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"

namespace kesp {

// Whether the owner of this key signed the message. False for a key or signature of the wrong size.
bool VerifyEd25519(std::string_view key, std::string_view message, std::string_view signature);

// AES-256 in counter mode, which encrypts and decrypts alike; nothing tells a wrong key from the right one. Fails when
// the key has not 32 bytes or the first counter not 16.
Result<std::string> AesCtr(std::string_view key, std::string_view counter, std::string_view data);

}  // namespace kesp
