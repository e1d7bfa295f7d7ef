/*
 * Checks Ed25519 signatures and applies AES-256-CTR through OpenSSL's EVP functions. Both
 * functions test sizes first, and unique_ptr frees the OpenSSL objects on each way out. A failure
 * inside OpenSSL then means false for a signature, but an exception for the cipher.
 */
#include "base/crypto.h"

#include <openssl/err.h>
#include <openssl/evp.h>

#include <algorithm>
#include <memory>
#include <new>

namespace kesp {
namespace {

constexpr size_t kSignatureSize = 64;
constexpr size_t kKeySize = 32;
constexpr size_t kBlockSize = 16;

const unsigned char* Bytes(std::string_view text) { return reinterpret_cast<const unsigned char*>(text.data()); }

}  // namespace

bool VerifyEd25519(std::string_view key, std::string_view message, std::string_view signature) {
  if (key.size() != kKeySize || signature.size() != kSignatureSize) return false;
  const std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)> owner(
      EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, Bytes(key), key.size()), EVP_PKEY_free);
  const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> check(EVP_MD_CTX_new(), EVP_MD_CTX_free);
  // The order matters: a failed allocation stops the chain before the null pointer is used.
  // Results are compared with 1 because OpenSSL also reports errors as negative numbers, which
  // would count as true.
  const bool is_signed =
      owner && check && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, owner.get()) == 1 &&
      EVP_DigestVerify(check.get(), Bytes(signature), signature.size(), Bytes(message), message.size()) == 1;
  // A failed check leaves entries in the thread's error queue, where later OpenSSL calls could
  // take them for their own.
  ERR_clear_error();
  return is_signed;
}

Result<std::string> AesCtr(std::string_view key, std::string_view counter, std::string_view data) {
  if (key.size() != kKeySize || counter.size() != kBlockSize) return Error("AES: wrong size of the key or counter");
  const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  std::string out(data.size(), '\0');
  bool works = cipher && EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_ctr(), nullptr, Bytes(key), Bytes(counter)) == 1;
  constexpr size_t kPiece = 1 << 30;  // sizes are int there
  // The cipher context carries the counter on from piece to piece: 2.5 GiB take three calls and
  // give the same bytes as one. Empty data skips the loop. Counter mode needs no padding, so no
  // final call follows.
  for (size_t at = 0; works && at < data.size(); at += kPiece) {
    int size = 0;
    works = EVP_EncryptUpdate(cipher.get(), reinterpret_cast<unsigned char*>(out.data()) + at, &size, Bytes(data) + at,
                              static_cast<int>(std::min(kPiece, data.size() - at))) == 1;
  }
  // The sizes were checked above, so a failure here is treated as a lack of memory.
  if (!works) throw std::bad_alloc();
  return out;
}

}  // namespace kesp
