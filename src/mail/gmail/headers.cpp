/*
 * Turns header values into readable text, addresses and times with the help of GMime. Each public
 * function takes the one lock, which also starts the library on first use, and hands it a copy of
 * the header that ends in a null byte. Results are copied into the program's own types before the
 * lock is given up, so no pointer of the library gets out.
 */
#include "mail/gmail/headers.h"

#include <gmime/gmime.h>

#include <memory>
#include <mutex>

#include "base/text.h"
#include "mail/charset.h"

namespace kesp::mail {
namespace {

constexpr size_t kLongestList = 32 << 10;  // of addresses: nested groups would use up the parser's stack

// The function is part of the type, so the deleter holds no data and a handle is as small as a
// bare pointer.
template <auto release>
struct Release {
  void operator()(auto* held) const { release(held); }
};
using Text = std::unique_ptr<char, Release<g_free>>;
using Addresses = std::unique_ptr<InternetAddressList, Release<g_object_unref>>;
using Moment = std::unique_ptr<GDateTime, Release<g_date_time_unref>>;

// The library's readers share state.
std::unique_lock<std::mutex> UseLibrary() {
  static std::mutex mutex;
  std::unique_lock lock(mutex);
  // Runs once, at the first call and with the mutex held, so no reader can come before it. The
  // comma gives the static a value to hold.
  static const bool begun = (g_mime_init(), true);
  static_cast<void>(begun);
  return lock;
}

// Conversion comes first, since a header may hold raw bytes in another charset. OneLine then keeps
// an encoded line break from starting a new line: "Hallo=0D=0ABcc:" becomes "Hallo Bcc:". Null
// gives an empty text.
std::string Readable(const char* text) { return text == nullptr ? "" : text::OneLine(ToUtf8(text)); }

// Flattens groups by recursion and drops their names. The list still owns the entries, so nothing
// is released here.
void Collect(InternetAddressList* list, std::vector<Address>& addresses) {
  for (int i = 0; i < internet_address_list_length(list); ++i) {
    InternetAddress* const one = internet_address_list_get_address(list, i);
    if (INTERNET_ADDRESS_IS_GROUP(one)) {
      Collect(internet_address_group_get_members(INTERNET_ADDRESS_GROUP(one)), addresses);
    } else {
      const char* const email = internet_address_mailbox_get_addr(INTERNET_ADDRESS_MAILBOX(one));
      addresses.push_back({.name = Readable(internet_address_get_name(one)), .email = text::Lower(Readable(email))});
    }
  }
}

}  // namespace

std::string ReadText(std::string_view header) {
  const auto lock = UseLibrary();
  return Readable(Text(g_mime_utils_header_decode_text(nullptr, std::string(header).c_str())).get());
}

std::vector<Address> ReadAddresses(std::string_view header) {
  if (header.size() > kLongestList) {
    header = header.substr(0, kLongestList);
    // Drops the address that the cut went through. Without a comma rfind gives npos and the whole
    // piece stays.
    header = header.substr(0, header.rfind(','));
  }
  // Declared before the list so that the list, destroyed first, is released while the lock is
  // still held.
  const auto lock = UseLibrary();
  std::vector<Address> addresses;
  const Addresses list(internet_address_list_parse(nullptr, std::string(header).c_str()));
  // The parser gives null where it finds no address, which leaves the result empty.
  if (list) Collect(list.get(), addresses);
  return addresses;
}

Time ReadDate(std::string_view header) {
  const auto lock = UseLibrary();
  const Moment moment(g_mime_utils_header_decode_date(std::string(header).c_str()));
  return moment ? Time(g_date_time_to_unix(moment.get())) : Time();
}

}  // namespace kesp::mail
