// Sounds as tests make and hear them. sox is the second opinion: it reads what we write, and writes what we read.
#pragma once

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <utility>

#include "voice/audio.h"

namespace kesp::voice {

// What a command writes; its failure ends the test.
inline std::string Run(const std::string& command) {
  const auto close = [](FILE* pipe) {
    if (pclose(pipe) != 0) std::abort();
  };
  const std::unique_ptr<FILE, decltype(close)> pipe(popen(command.c_str(), "r"), close);
  std::string out;
  std::array<char, 4096> buffer;
  while (const size_t size = fread(buffer.data(), 1, buffer.size(), pipe.get())) out.append(buffer.data(), size);
  return out;
}

inline std::string Sox(const std::string& arguments) { return Run("sox " + arguments); }

// A sound that arrives in pieces of `size` bytes.
inline Pieces InPieces(std::string sound, size_t size) {
  return [sound = std::move(sound), size](const Context&) mutable -> Result<std::string> {
    std::string piece = sound.substr(0, size);
    sound.erase(0, size);
    return piece;
  };
}

// All that is still to come.
inline Result<std::string> ReadAll(Pieces& next) {
  std::string all;
  while (true) {
    const std::string piece = TRY(next(Context()));
    if (piece.empty()) return all;
    all += piece;
  }
}

}  // namespace kesp::voice
