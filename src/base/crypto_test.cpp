/*
 * Compares both functions with fixed keys and known results, then checks that changed or wrongly
 * sized input is refused.
 */
#include "base/crypto.h"

#include <gtest/gtest.h>

#include "base/hash.h"

namespace kesp {
namespace {

TEST(Crypto, ChecksSignatures) {
  const std::string key = FromBase64("XGX0JRS2Af3be3knz2fBiRbApjm2Dh61gXDJA8kcJNI").value();
  const std::string signature =
      FromBase64("K8280/U9SSy9IVtjBuVeLr+HpOB4BQFWbg+UZaADMtTdGYI7Geitb76LTrr5QV/7Xg4ahLwYGYZzuHGZKM5ZAQ").value();
  EXPECT_TRUE(VerifyEd25519(key, "{}", signature));
  // A single added space is another message, so the signature no longer fits.
  EXPECT_FALSE(VerifyEd25519(key, "{ }", signature));
  EXPECT_FALSE(VerifyEd25519(key, "{}", signature.substr(1)));
  EXPECT_FALSE(VerifyEd25519(key, "{}", signature + "x"));
  EXPECT_FALSE(VerifyEd25519(key.substr(1), "{}", signature));
  // Empty views may hold null pointers; the size check turns them away before OpenSSL sees them.
  EXPECT_FALSE(VerifyEd25519({}, "{}", {}));
  // Flips four different bits in each of the 64 bytes, one at a time: 256 altered signatures, and
  // none may pass.
  for (size_t byte = 0; byte < signature.size(); ++byte) {
    for (const char bit : {'\x01', '\x20', '\x40', '\x80'}) {
      std::string altered = signature;
      altered[byte] ^= bit;
      EXPECT_FALSE(VerifyEd25519(key, "{}", altered)) << byte;
    }
  }
}

TEST(Crypto, CountsBlocksLikeEverybody) {
  const std::string key = FromBase64("YD3rEBXKcb4rc67whX13gR81LAc7YQjXLZgQowkU3/Q=").value();
  const std::string counter = FromBase64("8PHy8/T19vf4+fr7/P3+/w==").value();
  const std::string plain = FromBase64("a8G+4i5An5bpPX4Rc5MXKq4tilceA6ycnrdvrEWvjlE=").value();
  // The text is two blocks of 16 bytes, so the second half of the result comes out right only if
  // the counter moves on between them.
  EXPECT_EQ(Hex(AesCtr(key, counter, plain).value()),
            "601ec313775789a5b7a7f504bbf3d228f443e3ca4d62b59aca84e990cacaf5c5");
  // No data is no error: the result is an empty string.
  EXPECT_EQ(AesCtr(key, counter, ""), std::string());
  EXPECT_FALSE(AesCtr(key.substr(1), counter, plain));
  EXPECT_FALSE(AesCtr(key, counter + "x", plain));
}

}  // namespace
}  // namespace kesp
