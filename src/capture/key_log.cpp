#include "capture/key_log.h"

#include "base/json_fields.h"
#include "base/log.h"

namespace kesp::capture {
namespace {

struct Done {
  std::string key;
  std::string id;
};
const json::Table& JsonTable(const Done*);

JSON_FIELDS(Done, Field("key", &Done::key), Field("id", &Done::id))

}  // namespace

Result<std::unique_ptr<KeyLog>> KeyLog::Open(const file::FolderLock& folder, std::string_view name) {
  auto log = std::make_unique<KeyLog>();
  log->file_.emplace(folder, name);
  TRY(log->file_->Load([&log](std::string_view line) {
    Result<Done> done = json::Read<Done>(line);
    if (done && !done->key.empty()) log->ids_.insert_or_assign(std::move(done->key), std::move(done->id));
  }));
  return log;
}

Result<std::string> KeyLog::Once(const Context& ctx, std::string_view key,
                                 const std::function<Result<std::string>()>& work) {
  const KeyedMutex::Hold turn = TRY(turns_.Lock(ctx, std::string(key)));
  if (std::optional<std::string> known = Find(key)) return *std::move(known);
  std::string id = TRY(work());
  if (const Result<> added = Add(key, id); !added) {
    log::Error("capture: recording a done key failed; a retry after restart may duplicate",
               {{"key", key}, {"err", added.error()}});
  }
  return id;
}

std::optional<std::string> KeyLog::Find(std::string_view key) const {
  const std::unique_lock lock(mutex_);
  const auto found = ids_.find(key);
  return found != ids_.end() ? std::optional(found->second) : std::nullopt;
}

Result<> KeyLog::Add(std::string_view key, std::string_view id) {
  const std::unique_lock lock(mutex_);
  ids_.insert_or_assign(std::string(key), std::string(id));
  return file_ ? file_->Append(Done{std::string(key), std::string(id)}) : Result<>();
}

}  // namespace kesp::capture
