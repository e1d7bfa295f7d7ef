/*
 * Keeps each phrase in a file named by a hash, and in memory an index of sizes and times of use.
 * The first operation that needs the index reads it from the folder; from then on index, sum of
 * sizes and files change together under one mutex. Put writes its file before taking that mutex,
 * under a lock for the name alone, so that a slow write does not hold up other phrases.
 */
#include "voice/phrase_cache.h"

#include <algorithm>
#include <system_error>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/hash.h"
#include "base/text.h"

namespace kesp::voice {
namespace {

namespace fs = std::filesystem;

constexpr size_t kLongestText = 80;  // characters
constexpr std::string_view kEnding = ".tts";

// The zero byte keeps voice and text apart: without it "ann" with "aErledigt." would share a file
// with "anna" and "Erledigt.".
std::string NameOf(std::string_view voice, std::string_view text) {
  std::string key(voice);
  key += '\0';
  key += text::Trim(text);
  return Sha256Hex(key) + std::string(kEnding);
}

// A file holds the type, a line feed and the sound.
std::optional<Phrase> Read(const std::string& path) {
  const Result<std::string> content = file::Read(path);
  if (!content) return std::nullopt;
  const size_t end = content->find('\n');
  // Only the first line feed divides, so the sound may hold more of them. This is why Put refuses
  // a type with a line break.
  if (end == 0 || end == std::string::npos || end + 1 == content->size()) return std::nullopt;
  return Phrase{.type = content->substr(0, end), .sound = content->substr(end + 1)};
}

}  // namespace

bool PhraseCache::Takes(std::string_view voice, std::string_view text) {
  const std::string_view said = text::Trim(text);
  return !voice.empty() && !said.empty() && text::CountCharacters(said) <= kLongestText;
}

std::optional<Phrase> PhraseCache::Get(std::string_view voice, std::string_view text) {
  if (!Takes(voice, text)) return std::nullopt;
  const std::string name = NameOf(voice, text);
  const std::unique_lock lock(mutex_);
  Load();
  const auto entry = entries_->find(name);
  if (entry == entries_->end()) return std::nullopt;
  std::optional<Phrase> phrase = Read(Path(name));
  // The file is gone or damaged: its entry goes too, or its size would count on against the cap.
  if (!phrase) {
    Drop(name);
    return std::nullopt;
  }
  entry->second.used = fs::file_time_type::clock::now();
  std::error_code ignored;  // the time matters after a restart alone
  fs::last_write_time(Path(name), entry->second.used, ignored);
  return phrase;
}

Result<> PhraseCache::Put(std::string_view voice, std::string_view text, const Phrase& phrase) {
  const bool fits = !phrase.sound.empty() && phrase.sound.size() <= kLargestSound;
  if (!Takes(voice, text) || !fits || phrase.type.find_first_of("\r\n") != std::string::npos) return {};
  if (phrase.type.empty()) return Error("tts cache: no content type");

  const std::string name = NameOf(voice, text);
  // Held to the end, so that file and entry come from the same writer. It is taken before the
  // mutex, never after it.
  const auto turn = writing_.Lock({}, name);
  TRY(file::Replace(Path(name), phrase.type + "\n" + phrase.sound));
  const std::unique_lock lock(mutex_);
  std::error_code ignored;
  if (!fs::exists(Path(name), ignored)) return {};  // it has made room for another one already
  Load();
  // A new entry has size 0. One that is there already, perhaps because Load has just found the new
  // file, is taken off the sum first, so that nothing counts twice.
  Entry& entry = (*entries_)[name];
  size_ -= entry.size;
  entry = {.size = static_cast<int64_t>(phrase.type.size() + 1 + phrase.sound.size()),
           .used = fs::file_time_type::clock::now()};
  size_ += entry.size;
  Evict();
  return {};
}

void PhraseCache::Load() {
  if (entries_) return;
  entries_.emplace();
  std::error_code error;  // what cannot be looked at is not there
  for (fs::directory_iterator file(folder_, error), end; file != end; file.increment(error)) {
    // Files with another ending are neither counted nor ever removed.
    if (file->path().extension() != kEnding || !file->is_regular_file(error)) continue;
    const auto size = static_cast<int64_t>(file->file_size(error));
    if (error) continue;
    size_ += size;
    entries_->emplace(file->path().filename(), Entry{.size = size, .used = file->last_write_time(error)});
  }
  Evict();
}

void PhraseCache::Evict() {
  if (size_ <= cap_) return;
  // Copies of the names, because Drop erases the entries they come from.
  std::vector<std::pair<fs::file_time_type, std::string>> oldest;
  for (const auto& [name, entry] : *entries_) oldest.emplace_back(entry.used, name);
  std::ranges::sort(oldest);
  for (const auto& [used, name] : oldest) {
    if (size_ <= cap_) return;
    Drop(name);
  }
}

// `name` must be in the index, and must not refer to the key there: that dies before the file is
// removed.
void PhraseCache::Drop(const std::string& name) {
  const auto entry = entries_->find(name);
  size_ -= entry->second.size;
  entries_->erase(entry);
  std::error_code ignored;
  fs::remove(Path(name), ignored);
}

}  // namespace kesp::voice
