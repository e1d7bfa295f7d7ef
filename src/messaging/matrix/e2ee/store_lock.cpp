/*
 * Gives out the store to one holder at a time through a lock on a file beside it, and deletes the
 * store on request. The lock hangs on the file handle that the object keeps, and Discard is a
 * member, so that it takes a lock from Take to get there.
 */
#include "messaging/matrix/e2ee/store_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "messaging/provider.h"

namespace kesp::messaging::matrix::e2ee {

Result<StoreLock> StoreLock::Take(std::string store) {
  TRY(Wrap("e2ee: store directory", file::MakeFolder(file::Parent(store))));
  const std::string path = store + ".lock";  // stays for good: whoever deleted it could take away another's lock
  file::Handle handle = TRY(Wrap("e2ee: store lock", file::Open(path, O_RDWR | O_CREAT)));
  // The lock belongs to this opening of the file, so a second Take in the same process is refused
  // as well.
  if (::flock(handle.get(), LOCK_EX | LOCK_NB) == 0) return StoreLock(std::move(store), std::move(handle));
  if (errno != EWOULDBLOCK) return Wrap("e2ee: store lock", file::SystemError("lock", path));
  return Failed("unavailable", "e2ee: the crypto store is in use by another kesp process");
}

Result<> StoreLock::Discard(const Context& ctx, const Client& client) const {
  const Result<> left = client.LogOut(ctx);
  // A file that is already missing is no error, so a Discard that stopped halfway can be repeated.
  for (const std::string& path : {store_, store_ + "-wal", store_ + "-shm", Mark()}) {
    if (::unlink(path.c_str()) != 0 && errno != ENOENT) return file::SystemError("delete", path);
  }
  const Refused* const refused = left ? nullptr : left.error().As<Refused>();
  // An unknown token means that the session has ended already, which is what was wanted.
  const bool was_gone = refused != nullptr && refused->code == "M_UNKNOWN_TOKEN";
  if (left || was_gone) return {};
  return Wrap("store deleted, but signing the device out failed (remove the session \"kesp\" in Element)",
              left.error());
}

}  // namespace kesp::messaging::matrix::e2ee
