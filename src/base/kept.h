// What a component remembers when the program starts again: one record in a file.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "base/file.h"
#include "base/json.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp {

// All operations may run at once from any thread. Who only looks does not wait for the disk.
template <class Record>
class Kept final {
 public:
  // Kept in memory alone without a path. A file that cannot be read is moved aside, with a warning that says `what` was
  // lost.
  Kept(std::string path, std::string_view what) : path_(std::move(path)) {
    if (path_.empty()) return;
    const Result<std::string> text = file::Read(path_);
    if (!text && file::IsMissing(text.error())) return;
    Result<Record> record = text ? json::Read<Record>(*text) : text.error();
    if (record) {
      record_ = *std::move(record);
      return;
    }
    const Result<std::string> aside = file::SetAside(path_);
    log::Warn(Format("{} cannot be read and begins anew", what),
              {{"err", record.error()}, {"kept_as", aside ? *aside : aside.error().text()}});
  }

  // What `look` finds in the record.
  auto Look(auto look) const {
    const std::unique_lock lock(mutex_);
    return look(record_);
  }

  // `change` says whether it changed the record, which is on the disk then. What cannot be written counts all the same,
  // and is written with the next change; the error says so.
  Result<> Change(const std::function<bool(Record&)>& change) {
    const std::unique_lock turn(writing_);
    std::string text;
    {
      const std::unique_lock lock(mutex_);
      unwritten_ = change(record_) || unwritten_;
      if (!unwritten_ || path_.empty()) return {};
      text = json::Write(record_);
    }
    TRY(file::Replace(path_, text));
    unwritten_ = false;
    return {};
  }

 private:
  const std::string path_;

  std::mutex writing_;  // is held from a change until it is on the disk; taken before `mutex_`
  bool unwritten_ = false;

  mutable std::mutex mutex_;  // guards `record_`, and is never held while the disk is waited for
  Record record_;
};

}  // namespace kesp
