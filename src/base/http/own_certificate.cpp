/*
 * Makes a self-signed certificate with its key on first use, and afterwards returns the same two
 * files. OwnCertificate looks for the chain file; if it is missing, Make creates a key, has
 * MakeCertificate fill in and sign the certificate, and writes both as PEM. The chain is written
 * after the key, so its presence tells later calls that the work was done. Objects of OpenSSL are
 * held by unique_ptr with their own free functions, so that early returns release them.
 */
#include "base/http/own_certificate.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <climits>
#include <ctime>
#include <memory>

#include "base/file.h"

namespace kesp::http {
namespace {

using Key = std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)>;
using X509Ptr = std::unique_ptr<X509, void (*)(X509*)>;

std::string IpOf(const sockaddr* address) {
  // An interface may have no address, or one of another family such as a link-layer address. Both
  // give an empty text, which the caller leaves out.
  if (address == nullptr || (address->sa_family != AF_INET && address->sa_family != AF_INET6)) return "";
  const void* bytes = address->sa_family == AF_INET
                          ? static_cast<const void*>(&reinterpret_cast<const sockaddr_in*>(address)->sin_addr)
                          : &reinterpret_cast<const sockaddr_in6*>(address)->sin6_addr;
  std::array<char, INET6_ADDRSTRLEN> text = {};
  return inet_ntop(address->sa_family, bytes, text.data(), text.size());
}

// As OpenSSL reads them: "DNS:localhost,DNS:hall,IP:127.0.0.1".
std::string NamesOfThisMachine() {
  std::string names = "DNS:localhost";
  std::array<char, HOST_NAME_MAX + 1> host = {};
  // One byte less than the array is offered, so the last stays zero and ends the name even if it
  // was cut.
  if (gethostname(host.data(), host.size() - 1) == 0 && host[0] != '\0') names += std::string(",DNS:") + host.data();
  ifaddrs* found = nullptr;
  // Without the list of interfaces the certificate still gets the names found so far.
  if (getifaddrs(&found) != 0) return names;
  const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> interfaces(found, freeifaddrs);
  for (const ifaddrs* next = found; next != nullptr; next = next->ifa_next) {
    const std::string ip = IpOf(next->ifa_addr);
    if (!ip.empty()) names += ",IP:" + ip;
  }
  return names;
}

time_t TwoYearsAfter(time_t time) {
  std::tm date = {};
  gmtime_r(&time, &date);
  // Counts by the calendar, not in days. From 29 February 2028 this gives 29 February 2030, which
  // timegm turns into 1 March.
  date.tm_year += 2;
  return timegm(&date);
}

bool AddExtension(X509* certificate, int kind, const std::string& value) {
  const std::unique_ptr<X509_EXTENSION, void (*)(X509_EXTENSION*)> extension(
      X509V3_EXT_nconf_nid(nullptr, nullptr, kind, value.c_str()), X509_EXTENSION_free);
  // X509_add_ext stores a copy, so ours is freed here in either case; -1 appends it.
  return extension && X509_add_ext(certificate, extension.get(), -1) == 1;
}

// Null when OpenSSL refuses a part of it.
X509Ptr MakeCertificate(EVP_PKEY* key, const std::string& owner) {
  const auto since_1970 = std::chrono::system_clock::now().time_since_epoch();
  const time_t now = std::chrono::duration_cast<std::chrono::seconds>(since_1970).count();
  // Taken from the clock, so that a certificate made later gets a different serial number.
  const auto serial = static_cast<uint64_t>(std::chrono::nanoseconds(since_1970).count());
  X509Ptr certificate(X509_new(), X509_free);
  X509* made = certificate.get();
  const auto* name = reinterpret_cast<const unsigned char*>(owner.c_str());
  // The chain stops at the first step that fails. Issuer and subject are the same, as the
  // certificate is signed with its own key. It counts from an hour ago, for clients whose clocks
  // are a little slow. Signing comes last because the signature covers all that was set before.
  const bool is_whole =
      X509_set_version(made, X509_VERSION_3) == 1 &&
      ASN1_INTEGER_set_uint64(X509_get_serialNumber(made), serial) == 1 &&
      X509_NAME_add_entry_by_txt(X509_get_subject_name(made), "CN", MBSTRING_UTF8, name, -1, -1, 0) == 1 &&
      X509_set_issuer_name(made, X509_get_subject_name(made)) == 1 &&
      ASN1_TIME_set(X509_getm_notBefore(made), now - 3600) != nullptr &&
      ASN1_TIME_set(X509_getm_notAfter(made), TwoYearsAfter(now)) != nullptr && X509_set_pubkey(made, key) == 1 &&
      AddExtension(made, NID_key_usage, "critical,digitalSignature,keyEncipherment") &&
      AddExtension(made, NID_ext_key_usage, "serverAuth") &&
      AddExtension(made, NID_subject_alt_name, NamesOfThisMachine()) && X509_sign(made, key, EVP_sha256()) > 0;
  if (!is_whole) certificate.reset();
  return certificate;
}

// What `write` puts into a file of OpenSSL's.
template <class Write>
std::string ToPem(Write write) {
  const std::unique_ptr<BIO, int (*)(BIO*)> memory(BIO_new(BIO_s_mem()), BIO_free);
  if (write(memory.get()) != 1) return "";
  char* text = nullptr;
  const long size = BIO_get_mem_data(memory.get(), &text);
  // Copies the text, since the memory behind `text` goes away with the BIO.
  return {text, static_cast<size_t>(size)};
}

// The key comes first: a certificate is never without its own.
Result<> Make(const Certificate& files, const std::string& owner) {
  const Key key(EVP_EC_gen("P-256"), EVP_PKEY_free);
  const X509Ptr certificate = MakeCertificate(key.get(), owner);
  if (!certificate) return Error("certificate " + files.chain + " cannot be made");
  TRY(file::Replace(files.key, ToPem([&](BIO* to) {
                      return PEM_write_bio_PrivateKey_traditional(to, key.get(), nullptr, nullptr, 0, nullptr, nullptr);
                    })));
  TRY(file::Replace(files.chain, ToPem([&](BIO* to) { return PEM_write_bio_X509(to, certificate.get()); })));
  // Everybody may read the certificate, which clients are shown anyway. The key's mode is left as
  // it is.
  if (chmod(files.chain.c_str(), 0644) != 0) return file::SystemError("chmod", files.chain);
  return {};
}

}  // namespace

Result<Certificate> OwnCertificate(const std::string& folder, std::string_view name) {
  const std::string path = folder + "/" + std::string(name);
  Certificate files = {path + ".crt", path + ".key"};
  if (access(files.chain.c_str(), F_OK) == 0) return files;
  TRY(file::MakeFolder(folder));
  // This is only the name for people to read: "hall" becomes "hall (self-signed)". Clients compare
  // hosts with the alternative names. OpenSSL allows 64 characters here, so a name of more than 50
  // makes the call fail.
  TRY(Make(files, std::string(name) + " (self-signed)"));
  return files;
}

}  // namespace kesp::http
