// 16-bit PCM sound in WAV files, and its way from one sample rate to another.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"
#include "voice/audio.h"

namespace kesp::voice {

struct PcmFormat {
  uint32_t rate = 0;  // samples a second of each channel
  uint16_t channels = 0;
  uint16_t bits = 16;

  bool operator==(const PcmFormat&) const = default;
};

inline constexpr uint32_t kOpenEnd = UINT32_MAX;  // the length of a sound that is still arriving

// The 44 bytes in front of `length` bytes of samples.
std::string WavHeader(const PcmFormat& format, uint32_t length);

// What the beginning of a WAV file says.
struct Wav {
  PcmFormat format;
  size_t begin = 0;     // where the samples begin
  uint32_t length = 0;  // their bytes, or kOpenEnd for all that follows
};

// `bytes` are the beginning of a file. Nothing when more of them are needed; an error when it is no PCM sound.
Result<std::optional<Wav>> ParseWav(std::string_view bytes);

// The samples behind the header of a WAV file, and their format. `next` gives the file.
struct Samples {
  PcmFormat format;
  Pieces next;
};
Result<Samples> OpenWav(const Context& ctx, Pieces next);

// 16-bit samples at another rate, mixed to one channel and given on one or two. What needs no change passes as it is.
Result<Pieces> Resample(Samples samples, uint32_t rate, uint16_t channels);

}  // namespace kesp::voice
