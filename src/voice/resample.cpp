#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <vector>

#include "base/text.h"
#include "voice/wav.h"

namespace kesp::voice {
namespace {

constexpr size_t kTaps = 31;
constexpr uint32_t kLowestRate = 4000;
constexpr uint32_t kHighestRate = 192'000;

// Lets pass what lies below `cutoff`, a part of the sampling rate, and leaves a constant signal as it is.
std::vector<double> LowPass(double cutoff) {
  using std::numbers::pi;
  constexpr double kLast = kTaps - 1;
  std::vector<double> taps(kTaps);
  for (size_t i = 0; i < kTaps; ++i) {
    const double place = static_cast<double>(i);
    const double offset = place - kLast / 2;
    const double ideal = offset == 0 ? 2 * cutoff : std::sin(2 * pi * cutoff * offset) / (pi * offset);
    const double window = 0.42 - 0.5 * std::cos(2 * pi * place / kLast) + 0.08 * std::cos(4 * pi * place / kLast);
    taps[i] = ideal * window;
  }
  const double sum = std::accumulate(taps.begin(), taps.end(), 0.0);
  for (double& tap : taps) tap /= sum;
  return taps;
}

class Resampler final {
 public:
  Resampler(Samples source, uint32_t rate, uint16_t channels)
      : source_(std::move(source)),
        rate_(rate),
        channels_(channels),
        taps_(rate < source_.format.rate ? LowPass(0.45 * rate / source_.format.rate) : std::vector{1.0}),
        mixed_(taps_.size() - 1) {}

  Result<std::string> operator()(const Context& ctx) {
    std::string out;
    while (out.empty() && !has_ended_) {
      const std::string piece = TRY(source_.next(ctx));
      has_ended_ = piece.empty();
      Mix(piece);
      Filter();
      Interpolate(out);
    }
    return out;
  }

 private:
  // Whole frames become mono samples; the rest waits for the next piece.
  void Mix(std::string_view piece) {
    raw_ += piece;
    const size_t channels = source_.format.channels;
    const size_t frame = channels * 2;
    size_t place = 0;
    for (; place + frame <= raw_.size(); place += frame) {
      double sum = 0;
      for (size_t i = place; i < place + frame; i += 2) {
        const auto low = static_cast<uint8_t>(raw_[i]);
        sum += static_cast<int16_t>(low | static_cast<uint8_t>(raw_[i + 1]) << 8);
      }
      mixed_.push_back(sum / static_cast<double>(channels));
    }
    raw_.erase(0, place);
  }

  // Tap by tap: sums that do not wait for each other are made several at once.
  void Filter() {
    const size_t count = mixed_.size() - (taps_.size() - 1);
    const size_t begin = filtered_.size();
    filtered_.resize(begin + count);
    for (size_t tap = 0; tap < taps_.size(); ++tap) {
      for (size_t i = 0; i < count; ++i) filtered_[begin + i] += taps_[tap] * mixed_[i + tap];
    }
    mixed_.erase(mixed_.begin(), mixed_.begin() + static_cast<ptrdiff_t>(count));
  }

  void Interpolate(std::string& out) {
    size_t place = position_ / rate_;
    for (; place + 1 < filtered_.size(); place = position_ / rate_) {
      const double share = static_cast<double>(position_ % rate_) / rate_;
      Emit((1 - share) * filtered_[place] + share * filtered_[place + 1], out);
      position_ += source_.format.rate;
    }
    if (has_ended_ && place < filtered_.size()) Emit(filtered_[place], out);
    const size_t done = std::min(place, filtered_.size());
    filtered_.erase(filtered_.begin(), filtered_.begin() + static_cast<ptrdiff_t>(done));
    position_ -= done * rate_;
  }

  void Emit(double value, std::string& out) const {
    const auto sample = static_cast<int16_t>(std::clamp(std::round(value), -32768.0, 32767.0));
    for (uint16_t i = 0; i < channels_; ++i) {
      out += static_cast<char>(sample);
      out += static_cast<char>(sample >> 8);
    }
  }

  Samples source_;
  const uint32_t rate_;
  const uint16_t channels_;
  const std::vector<double> taps_;  // a single one where nothing must be filtered out
  std::vector<double> mixed_;       // mono samples that the filter still needs
  std::vector<double> filtered_;    // those behind it, from the one before `position_` on
  uint64_t position_ = 0;           // of the next sample in `filtered_`, in parts of 1 / rate_: exact for any pieces
  std::string raw_;                 // the beginning of a frame
  bool has_ended_ = false;
};

}  // namespace

Result<Pieces> Resample(Samples samples, uint32_t rate, uint16_t channels) {
  const PcmFormat& from = samples.format;
  if (from.bits != 16) return Error(Format("audio: {}-bit samples cannot be resampled (16-bit only)", from.bits));
  const auto is_rate = [](uint32_t value) { return value >= kLowestRate && value <= kHighestRate; };
  if (!is_rate(from.rate) || !is_rate(rate) || from.channels == 0 || channels == 0 || channels > 2) {
    return Error(Format("audio: cannot convert {} Hz, {} channels to {} Hz, {} channels", from.rate, from.channels,
                        rate, channels));
  }
  if (from.rate == rate && from.channels == channels) return std::move(samples.next);
  return Resampler(std::move(samples), rate, channels);
}

}  // namespace kesp::voice
