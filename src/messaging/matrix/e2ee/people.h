// Whose devices are known, and how well.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "base/context.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/own_keys.h"
#include "messaging/matrix/e2ee/store.h"
#include "messaging/matrix/e2ee/trust.h"

namespace kesp::messaging::matrix::e2ee {

struct KnownDevice {
  Identity identity;
  Trust trust = Trust::kNone;
};

// All operations may run at once from any thread. At the start everybody's list counts as out of date.
class People final {
 public:
  People(Store& store, const OwnKeys& own, Client client);  // store and keys outlive it
  static void MakeTables(Store::Change& change);

  // What an answer told: these have other devices now, or nobody will tell any more when they do. Without names it
  // holds for everybody, as after an answer that does not say what has changed since the last.
  void Changed(const std::vector<std::string>& users);
  void Changed();

  // The device of somebody that has this curve25519 key, as far as it is known. When it is not and their list is out of
  // date, the next Refresh fetches that.
  std::optional<Identity> Find(Store::Change& change, const std::string& user, const std::string& curve25519);

  // Fetches the lists that were missed.
  Result<> Refresh(const Context& ctx);

  // The devices of each of these people. Lists that are out of date are fetched before; somebody whose homeserver
  // cannot be reached has the devices that were known.
  Result<std::map<std::string, std::vector<KnownDevice>>> DevicesOf(const Context& ctx,
                                                                    const std::vector<std::string>& users);

  // The keys of the account's user, fetched now, or as they were last told.
  Result<Person> Own(const Context& ctx);
  Person LastOwn();

  // The user has compared the key of another device of theirs and, unless it is empty, their master key. Fails when the
  // homeserver tells other keys. The account's devices are told that this one trusts the master.
  Result<> Believe(const Context& ctx, const std::string& device, const std::string& key, const std::string& master);

 private:
  // A list is current when it was fetched after the last change.
  struct List {
    int64_t changes = 0;
    int64_t fetched = -1;  // how many changes were known when that began
  };

  Result<> Fetch(const Context& ctx, std::vector<std::string> users);
  Result<> FetchSome(const Context& ctx, std::span<const std::string> users);

  Person Read(Store::Change& change, const std::string& user) const;

  Store& store_;
  const OwnKeys& own_;
  const Client client_;

  std::mutex mutex_;  // guards what stands below
  std::map<std::string, List> lists_;
  std::set<std::string> missed_;
};

}  // namespace kesp::messaging::matrix::e2ee
