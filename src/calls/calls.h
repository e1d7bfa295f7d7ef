// Phone calls: whom the words of a request mean, and the one dialer that calls them.
//
//   words → name and label → a contact of the first source that knows one → its number → dialer
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/once.h"
#include "calls/callee.h"
#include "calls/contacts.h"
#include "calls/dialer.h"

namespace kesp::calls {

// All operations may be called from many requests at once.
class Calls final {
 public:
  struct Options {
    std::vector<std::shared_ptr<ContactSource>> sources;  // asked in this order
    std::shared_ptr<Dialer> dialer;                       // never null
    bool confirms = true;                                 // a clear request is read back, too
  };

  explicit Calls(Options options) : options_(std::move(options)) {}

  // `who` may also be a contact's Ref, and `phone` one of the numbers that it was said to have. Fails when that one is
  // gone, or when nobody is found because a source failed.
  Result<Callee> Find(const Context& ctx, std::string_view who, std::string_view phone);

  // Gives the dialer's id of the call. Whoever comes with the same key waits for the first, and gets its id; a key
  // whose call failed may be dialled again.
  Result<std::string> Dial(const Context& ctx, const Call& call);

  // Likewise. Of a long text the first 300 characters are read out.
  Result<std::string> Announce(const Context& ctx, Announcement announcement);

  const Dialer& dialer() const { return *options_.dialer; }
  bool confirms() const { return options_.confirms; }

 private:
  ContactSource* SourceOf(std::string_view ref) const;

  const Options options_;
  Once<std::string> dialled_{1000};
  Once<std::string> announced_{1000};
};

}  // namespace kesp::calls
