// What is old goes, but not what somebody still needs.
#include "store/retention.h"

#include <string_view>
#include <utility>

#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// The request that a key of the journal or of a queued job belongs to: "R" of "R#0", of "failed:R#0" and of
// "failed:route:notes:R#inbox0".
std::string_view RequestOf(std::string_view key) {
  const auto take = [&key](std::string_view start) {
    const bool has = key.starts_with(start);
    if (has) key.remove_prefix(start.size());
    return has;
  };
  take("failed:");
  if (!take("stt:") && take("route:")) key.remove_prefix(key.find(':') + 1);
  return key.substr(0, key.rfind('#'));
}

// A recording's name without its extension.
std::string_view Stem(std::string_view file) { return file.substr(0, file.rfind('.')); }

// Recordings and requests of what is still to be done.
store::Retention::Names Needed(const Stores& stores) {
  store::Retention::Names names;
  // The queue first: a job that is given up leaves it only when the journal has its entry.
  for (const store::RetryJob& job : stores.retry->Pending()) {
    names.emplace(Stem(job.file));
    names.emplace(job.request.id);
    names.emplace(RequestOf(job.id));
  }
  for (const auto& journal : {stores.journal, stores.feedback}) {
    for (const capture::Journal::EntryPtr& entry : journal->List("")) {
      if (entry->done) continue;
      names.emplace(entry->audio);
      names.emplace(RequestOf(entry->key));
    }
  }
  names.erase("");
  return names;
}

}  // namespace

Result<> AddRetention(Application& app) {
  const Stores& stores = app.stores;
  store::Retention retention = {.keep_recordings = app.options.keep_audio, .keep_cards = app.options.keep_cards};
  if (!stores.folder || !retention.Enabled()) return {};
  retention.recordings = RecordingsOf(app);
  retention.needed = [&stores] { return Needed(stores); };
  retention.prune_cards = [&stores](const Time& before, const store::Retention::KeepCard& keep) {
    return stores.cards->Prune(before, keep);
  };
  retention.prune_tasks = [&stores](const Time& before) { return stores.tasks->Prune(before); };
  retention.now = app.options.now;
  app.loops.push_back(
      {"retention sweep", [retention = std::move(retention)](const Context& ctx) { retention.Run(ctx); }});
  return {};
}

}  // namespace kesp::wire
