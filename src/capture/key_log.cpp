/*
 * Gives each key the id its work returned and runs the work again only where none is known. Open
 * fills the ids in memory from a file of JSON lines; Once runs the work inside ids_.Do, then
 * appends the key under a lock of its own.
 */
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
    if (done && !done->key.empty()) log->ids_.Add(done->key, std::move(done->id));
  }));
  return log;
}

Result<std::string> KeyLog::Once(const Context& ctx, std::string_view key,
                                 const std::function<Result<std::string>()>& work) {
  return ids_.Do(ctx, key, [&]() -> Result<std::string> {
    std::string id = TRY(work());
    const std::unique_lock lock(writing_);
    const Result<> written = file_ ? file_->Append(Done{std::string(key), id}) : Result<>();
    // A failed write is only logged: the work is already done, and an error here would make the
    // next caller carry it out again.
    if (!written) {
      log::Error("capture: recording a done key failed; a retry after restart may duplicate",
                 {{"key", key}, {"err", written.error()}});
    }
    return id;
  });
}

}  // namespace kesp::capture
