// The sound of short phrases, kept on the disk: "Erledigt." is spoken at once.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"
#include "base/keyed_mutex.h"

namespace kesp::voice {

struct Phrase {
  std::string type;  // such as "audio/wav"
  std::string sound;
};

// The phrases used last stay. All operations may run at once from any thread.
class PhraseCache final {
 public:
  static constexpr size_t kLargestSound = 1 << 20;

  // Its files in `folder` may take up `cap` bytes.
  PhraseCache(std::string folder, int64_t cap) : folder_(std::move(folder)), cap_(cap) {}

  // Whether a text is short enough. `voice` is that of Audio; what has none is never kept.
  static bool Takes(std::string_view voice, std::string_view text);

  std::optional<Phrase> Get(std::string_view voice, std::string_view text);

  // Leaves out what it does not take.
  Result<> Put(std::string_view voice, std::string_view text, const Phrase& phrase);

 private:
  struct Entry {
    int64_t size = 0;
    std::filesystem::file_time_type used;
  };

  // With the mutex held.
  void Load();
  void Evict();
  void Drop(const std::string& name);

  std::string Path(const std::string& name) const { return folder_ + "/" + name; }

  const std::string folder_;
  const int64_t cap_;
  KeyedMutex writing_;  // by the name of the file

  std::mutex mutex_;                                     // guards what stands below
  std::optional<std::map<std::string, Entry>> entries_;  // by the name of the file; not there before the first use
  int64_t size_ = 0;
};

}  // namespace kesp::voice
