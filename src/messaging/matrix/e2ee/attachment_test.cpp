/*
 * Encrypts a short text as a sender would, then checks that it opens, and that altered bytes or an
 * incomplete description do not.
 */
#include "messaging/matrix/e2ee/attachment.h"

#include <gtest/gtest.h>

#include "base/crypto.h"
#include "base/hash.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

TEST(AttachmentTest, OpensTheBytesThatWereSentAndNoOthers) {
  const std::string key(32, 'k');
  // AES counts in blocks of 16 bytes: eight are chosen here, and the other eight count up from
  // zero.
  const std::string counter = std::string(8, 'c') + std::string(8, '\0');
  const std::string bytes = AesCtr(key, counter, "a voice message").value();
  const json::Object keys = {{"v", "v2"},
                             {"key", json::Object{{"kty", "oct"}, {"alg", "A256CTR"}, {"k", Base64Url(key)}}},
                             {"iv", Base64(counter)},
                             {"hashes", json::Object{{"sha256", Base64(Sha256(bytes))}}}};
  EXPECT_EQ(OpenAttachment(keys, bytes), "a voice message");

  EXPECT_EQ(OpenAttachment(keys, bytes + "!").error().text(),
            "e2ee: attachment: these are not the bytes that were sent");
  for (const std::string member : {"v", "key", "iv", "hashes"}) {
    // Each round starts from a full copy, so exactly one member is missing.
    json::Object less = keys;
    less.Remove(member);
    EXPECT_FALSE(OpenAttachment(less, bytes)) << member;
  }
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee
