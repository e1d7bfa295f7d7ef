// The right to work with the store of a device: one process at a time has it.
#pragma once

#include <string>

#include "base/context.h"
#include "base/file.h"
#include "messaging/matrix/client.h"

namespace kesp::messaging::matrix::e2ee {

class StoreLock final {
 public:
  // Makes the folder of the store when it is missing. Does not wait: while somebody else has the store, in this process
  // or in another, the error is of the kind "unavailable".
  static Result<StoreLock> Take(std::string store);

  // The mark of a store that somebody has put back from an older copy.
  std::string Mark() const { return store_ + ".rolled-back"; }

  // Ends the session of this client, whose keys the store holds, and deletes the store: nobody may have it open. It is
  // gone also when the error says that the session is not.
  Result<> Discard(const Context& ctx, const Client& client) const;

 private:
  StoreLock(std::string store, file::Handle handle) : store_(std::move(store)), handle_(std::move(handle)) {}

  std::string store_;
  file::Handle handle_;
};

}  // namespace kesp::messaging::matrix::e2ee
