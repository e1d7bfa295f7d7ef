// What a device must not lose, in one file of its own: ratchets, keys, and what it knows of others.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

#include "base/error.h"
#include "capability/target.h"

struct sqlite3;
struct sqlite3_stmt;

namespace kesp::messaging::matrix::e2ee {

// The payload of an error when nothing helps but to log in anew.
struct Lost : capability::Failure {
  Lost() : Failure("relogin", /*last=*/true) {}
};

// All operations may run at once from any thread. Each table is made by whoever uses it.
class Store final {
 public:
  // Makes the file, and the folders above it, when they are missing.
  static Result<std::unique_ptr<Store>> Open(const std::string& path);
  ~Store();

  Store(const Store&) = delete;
  Store& operator=(const Store&) = delete;

  // What changes together: all of it once Commit has returned, nothing when that fails or is never called. There is one
  // at a time, also of those that only read; others wait, so none is held across a request.
  //
  // After a statement that failed all others do nothing and find nothing. Commit gives the error: nothing may leave
  // kesp before it has been asked.
  class Change final {
   public:
    ~Change();

    // Statements are fixed texts with a "?" for each value. Values and columns are texts or whole numbers.
    template <class... Values>
    void Run(const char* statement, const Values&... values) {
      if (sqlite3_stmt* prepared = Bound(statement, values...)) Step(prepared);
    }

    // for (const auto& [id, at] : change.Rows<std::string, int64_t>("SELECT id, at FROM seen WHERE room = ?", room))
    template <class... Columns, class... Values>
    std::vector<std::tuple<Columns...>> Rows(const char* statement, const Values&... values) {
      std::vector<std::tuple<Columns...>> rows;
      sqlite3_stmt* prepared = Bound(statement, values...);
      while (prepared != nullptr && Step(prepared)) {
        int column = 0;
        rows.push_back(std::tuple<Columns...>{Read<Columns>(prepared, column++)...});
      }
      return rows;
    }

    Result<> Commit();

   private:
    friend class Store;

    explicit Change(Store& store);

    template <class... Values>
    sqlite3_stmt* Bound(const char* statement, const Values&... values) {
      sqlite3_stmt* prepared = Prepare(statement);
      int place = 0;
      if (prepared != nullptr) (Bind(prepared, ++place, values), ...);
      return prepared;
    }

    template <class Column>
    static Column Read(sqlite3_stmt* prepared, int column) {
      if constexpr (std::is_same_v<Column, std::string>) {
        return Text(prepared, column);
      } else {
        return static_cast<Column>(Number(prepared, column));
      }
    }

    sqlite3_stmt* Prepare(const char* statement);
    static void Bind(sqlite3_stmt* prepared, int place, std::string_view text);
    static void Bind(sqlite3_stmt* prepared, int place, int64_t number);
    bool Step(sqlite3_stmt* prepared);  // whether there is a row
    static std::string Text(sqlite3_stmt* prepared, int column);
    static int64_t Number(sqlite3_stmt* prepared, int column);
    void Check(int code);

    Store& store_;
    const std::unique_lock<std::mutex> lock_;
    Result<> failure_;
    bool open_ = false;
  };

  Change Begin() { return Change(*this); }

  // What `work` gives back, once all that it has done with the change counts.
  template <class Work>
  auto Do(Work work) -> Result<std::invoke_result_t<Work&, Change&>> {
    Change change = Begin();
    if constexpr (std::is_void_v<std::invoke_result_t<Work&, Change&>>) {
      work(change);
      return change.Commit();
    } else {
      auto outcome = work(change);
      TRY(change.Commit());
      return outcome;
    }
  }

  // Ends the use of the file. Every change fails from then on.
  void Close();

 private:
  explicit Store(sqlite3* database) : database_(database) {}

  std::mutex mutex_;   // held by the change; guards what stands below
  sqlite3* database_;  // null once it is closed
  std::map<std::string, sqlite3_stmt*, std::less<>> statements_;
};

}  // namespace kesp::messaging::matrix::e2ee
