/*
 * Decrypts a file from an encrypted room, once its kind of encryption and its hash are as the
 * event says.
 */
#include "messaging/matrix/e2ee/attachment.h"

#include "base/crypto.h"
#include "base/hash.h"

namespace kesp::messaging::matrix::e2ee {

Result<std::string> OpenAttachment(const json::Value& keys, std::string_view bytes) {
  if (keys["v"] != "v2" || keys["key"]["alg"] != "A256CTR")
    return Error("e2ee: attachment: unknown kind of encryption");
  // The hash covers the encrypted bytes, so changed ones are refused before the key is used.
  if (FromBase64(keys["hashes"]["sha256"].TextOrEmpty()) != Sha256(bytes)) {
    return Error("e2ee: attachment: these are not the bytes that were sent");
  }
  const std::string key = FromBase64(keys["key"]["k"].TextOrEmpty()).value_or("");
  const std::string counter = FromBase64(keys["iv"].TextOrEmpty()).value_or("");
  return Wrap("e2ee: attachment", AesCtr(key, counter, bytes));
}

}  // namespace kesp::messaging::matrix::e2ee
