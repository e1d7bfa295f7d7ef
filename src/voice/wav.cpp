/*
 * Writes WAV headers and reads them from streams whose length may be unknown. OpenWav gathers
 * pieces until ParseWav finds the samples, then gives their format and, through Rest, the samples
 * without header or trailer. `kOpenEnd` as a length means that the samples run until the stream
 * ends.
 */
#include "voice/wav.h"

#include <algorithm>
#include <utility>

namespace kesp::voice {
namespace {

constexpr size_t kLongestHeader = (1 << 20) + 4096;  // with texts and pictures that stand before the samples
constexpr uint32_t kPcm = 1;
constexpr uint32_t kExtensible = 0xFFFE;

// The number of `width` bytes at `place`, lowest byte first.
uint32_t Number(std::string_view bytes, size_t place, size_t width) {
  uint32_t number = 0;
  // The step through uint8_t matters where char is signed: a byte of 0x80 would otherwise set all
  // the higher bits too.
  for (size_t i = 0; i < width; ++i) number |= static_cast<uint32_t>(static_cast<uint8_t>(bytes[place + i])) << 8 * i;
  return number;
}

void Append(std::string& bytes, uint32_t number, size_t width) {
  for (size_t i = 0; i < width; ++i) bytes += static_cast<char>(number >> 8 * i);
}

Error NoPcm() { return Error("audio: not a PCM WAV stream"); }

// What is left of a sound whose first piece was looked at, until `left` bytes have passed.
Pieces Rest(std::string first, uint32_t left, Pieces next) {
  return [first = std::move(first), left, next = std::move(next)](const Context& ctx) mutable -> Result<std::string> {
    if (left == 0) return std::string();
    Result<std::string> piece = first.empty() ? next(ctx) : std::exchange(first, {});
    // With an open end nothing is counted or cut; errors pass through in either case.
    if (!piece || left == kOpenEnd) return piece;
    // Cuts off what follows the samples: with 100 bytes left, a piece of 4096 shrinks to 100 and
    // the next call reports the end.
    piece->resize(std::min<size_t>(piece->size(), left));
    left -= static_cast<uint32_t>(piece->size());
    return piece;
  };
}

}  // namespace

std::string WavHeader(const PcmFormat& format, uint32_t length) {
  const uint32_t frame = format.channels * format.bits / 8;
  std::string header = "RIFF";
  // The size leaves out its own field and the four bytes before it, so 36 of the 44 header bytes
  // count: 9600 bytes of samples give 9636.
  Append(header, length == kOpenEnd ? kOpenEnd : length + 36, 4);
  header += "WAVEfmt ";
  Append(header, 16, 4);
  Append(header, kPcm, 2);
  Append(header, format.channels, 2);
  Append(header, format.rate, 4);
  Append(header, format.rate * frame, 4);
  Append(header, frame, 2);
  Append(header, format.bits, 2);
  header += "data";
  Append(header, length, 4);
  return header;
}

// Empty means that more bytes are needed, an error that more would not help.
Result<std::optional<Wav>> ParseWav(std::string_view bytes) {
  if (bytes.size() < 12) return std::nullopt;
  if (!bytes.starts_with("RIFF") || bytes.substr(8, 4) != "WAVE") return NoPcm();

  Wav wav;
  for (size_t place = 12; place + 8 <= bytes.size();) {
    const std::string_view name = bytes.substr(place, 4);
    const uint32_t size = Number(bytes, place + 4, 4);
    place += 8;
    if (name == "data") {
      // Still zero when no format came before the samples, without which they cannot be read.
      if (wav.format.rate == 0 || wav.format.channels == 0) return NoPcm();
      wav.begin = place;
      // A size of zero is taken for a length the writer did not know, not for an empty sound.
      wav.length = size == 0 ? kOpenEnd : size;
      return wav;
    }
    if (name == "fmt ") {
      if (size < 16 || size > 4096) return NoPcm();
      if (bytes.size() - place < 16) return std::nullopt;
      const uint32_t kind = Number(bytes, place, 2);
      if (kind != kPcm && kind != kExtensible) return NoPcm();
      wav.format = {.rate = Number(bytes, place + 4, 4),
                    .channels = static_cast<uint16_t>(Number(bytes, place + 2, 2)),
                    .bits = static_cast<uint16_t>(Number(bytes, place + 14, 2))};
    }
    // Chunks are padded to an even length, so one of 5 bytes takes 6. Widening first keeps a huge
    // size from wrapping around to a small step.
    place += size_t{size} + size % 2;
    if (place > kLongestHeader) return NoPcm();
  }
  return std::nullopt;
}

Result<Samples> OpenWav(const Context& ctx, Pieces next) {
  std::string bytes;
  while (true) {
    const std::string piece = TRY(next(ctx));
    if (piece.empty()) return Error("audio: wav header: unexpected end");
    // Parsing starts over from the first byte with every piece; the limit on the header's length
    // keeps this from going on without end.
    bytes += piece;
    const std::optional<Wav> wav = TRY(ParseWav(bytes));
    if (!wav) continue;
    return Samples{.format = wav->format, .next = Rest(bytes.substr(wav->begin), wav->length, std::move(next))};
  }
}

}  // namespace kesp::voice
