/*
 * Keeps the crypto state in one SQLite file and lets it change only in transactions. A Change
 * locks the store's mutex and begins a transaction, runs statements that are prepared once and
 * cached by their text, and remembers the first failure, after which its statements do nothing.
 * Commit reports that failure, and a Change that ends without a successful Commit is rolled back.
 */
#include "messaging/matrix/e2ee/store.h"

#include <fcntl.h>
#include <sqlite3.h>

#include <utility>

#include "base/file.h"
#include "capability/target.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

// What is deleted is overwritten, and what is committed outlasts a power failure.
constexpr const char* kSettings =
    "PRAGMA busy_timeout = 5000; PRAGMA foreign_keys = 1; PRAGMA secure_delete = 1;"
    "PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL";

// A file that is damaged or no database gives Lost, which asks for a new login; other errors count
// as storage failures.
Error Because(sqlite3* database) {
  const std::string text = std::string("crypto store: ") + sqlite3_errmsg(database);
  const int code = sqlite3_errcode(database);
  if (code == SQLITE_NOTADB || code == SQLITE_CORRUPT) return Error(text, Lost());
  return Error(text, capability::Failure("storage"));  // and no doubt whether something went out
}

}  // namespace

Result<std::unique_ptr<Store>> Store::Open(const std::string& path) {
  TRY(Wrap("crypto store", file::MakeFolder(file::Parent(path))));
  // SQLite would let others read a file that it makes itself.
  file::Handle handle = TRY(Wrap("crypto store", file::Open(path, O_RDWR | O_CREAT)));
  // Closed before SQLite opens the file, because closing a descriptor later would drop the POSIX
  // locks that this process holds on it.
  TRY(Wrap("crypto store", handle.Close(path)));

  // A name such as ":memory:" means something else to SQLite, unless a folder stands before it.
  const std::string plain = path.starts_with('/') ? path : "./" + path;
  sqlite3* database = nullptr;
  // NOMUTEX leaves the locking to `mutex_`, which each Change holds for its whole life.
  const int code = sqlite3_open_v2(plain.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
  // SQLite may hand out a connection even when opening fails; the Store owns it from here, so an
  // early return closes it.
  std::unique_ptr<Store> store(new Store(database));
  if (code != SQLITE_OK || sqlite3_exec(database, kSettings, nullptr, nullptr, nullptr) != SQLITE_OK) {
    return Because(database);
  }
  return store;
}

Store::~Store() { Close(); }

void Store::Close() {
  const std::unique_lock lock(mutex_);
  // Statements go first, as sqlite3_close refuses while there are any. A second call finds none
  // and a null database, which SQLite ignores. The calling thread must not hold a Change, or it
  // would wait for itself.
  for (const auto& [text, statement] : statements_) sqlite3_finalize(statement);
  statements_.clear();
  sqlite3_close(std::exchange(database_, nullptr));
}

Store::Change::Change(Store& store) : store_(store), lock_(store.mutex_) {
  if (store.database_ == nullptr) failure_ = Error("crypto store: it is closed");
  // IMMEDIATE takes the write lock at once, so a later write need not upgrade a read. On a closed
  // store this does nothing, as `failure_` is already set.
  Run("BEGIN IMMEDIATE");
  open_ = failure_.has_value();
}

Store::Change::~Change() {
  // Runs before `lock_` is released, so the next Change finds no transaction open.
  if (open_) sqlite3_exec(store_.database_, "ROLLBACK", nullptr, nullptr, nullptr);
}

Result<> Store::Change::Commit() {
  // Skipped after an earlier failure; `open_` then stays true and the destructor rolls back.
  Run("COMMIT");
  if (failure_) open_ = false;
  return failure_;
}

sqlite3_stmt* Store::Change::Prepare(const char* statement) {
  if (!failure_) return nullptr;
  // A reference into the map: a failed preparation leaves null there, and a later Change tries
  // again.
  sqlite3_stmt*& prepared = store_.statements_[statement];
  if (prepared == nullptr) {
    Check(sqlite3_prepare_v3(store_.database_, statement, -1, SQLITE_PREPARE_PERSISTENT, &prepared, nullptr));
  }
  return prepared;
}

void Store::Change::Bind(sqlite3_stmt* prepared, int place, std::string_view text) {
  const char* const start = text.empty() ? "" : text.data();  // null would be another value
  // SQLITE_STATIC makes no copy, so the text must live until the stepping is over; Run and Rows do
  // both within one call.
  sqlite3_bind_text64(prepared, place, start, text.size(), SQLITE_STATIC, SQLITE_UTF8);
}

void Store::Change::Bind(sqlite3_stmt* prepared, int place, int64_t number) {
  sqlite3_bind_int64(prepared, place, number);
}

// The statement is reset only when no row is left or it failed, so callers that expect rows must
// step until false.
bool Store::Change::Step(sqlite3_stmt* prepared) {
  const int code = sqlite3_step(prepared);
  if (code == SQLITE_ROW) return true;
  if (code != SQLITE_DONE) Check(code);
  sqlite3_reset(prepared);
  return false;
}

std::string Store::Change::Text(sqlite3_stmt* prepared, int column) {
  // The text is fetched before its size, so that the size is that of the UTF-8 form. SQL NULL
  // becomes an empty string.
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(prepared, column));
  return text == nullptr ? "" : std::string(text, static_cast<size_t>(sqlite3_column_bytes(prepared, column)));
}

int64_t Store::Change::Number(sqlite3_stmt* prepared, int column) { return sqlite3_column_int64(prepared, column); }

void Store::Change::Check(int code) {
  if (code != SQLITE_OK) failure_ = Because(store_.database_);
}

}  // namespace kesp::messaging::matrix::e2ee
