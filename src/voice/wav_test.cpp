/*
 * Checks the WAV header, the parser and the resampler against SoX, which makes or reads the sounds
 * that the code under test must agree on. Sounds go in through InPieces, cut at sizes that do not
 * fit the samples, and ReadAll joins what comes out, so whatever a reader carries from one piece
 * to the next is tested too. Bytes are compared exactly where nothing may change. After
 * resampling, ToSamples turns them into numbers, which are compared within a tolerance.
 */
#include "voice/wav.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <numbers>
#include <vector>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "voice/sound_for_tests.h"

namespace kesp::voice {
namespace {

using testing::Each;
using testing::HasSubstr;

// A second and a little silence before it, as 16-bit samples.
std::string Tone(uint32_t rate, int channels, int hertz = 440) {
  // Half volume puts the peaks near 16,384, far from the limits of 16 bits, so a filter that
  // overshoots a little does not spoil the comparison.
  return Sox(Format("-n -r {} -c {} -b 16 -t raw - pad 0.1 synth 1 sine {} vol 0.5", rate, channels, hertz));
}

// The bytes are copied because a string_view need not be aligned for int16_t. They are taken in
// the byte order of the machine, which must be little-endian as in WAV. An odd byte at the end is
// dropped: 5 bytes give 2 samples.
std::vector<int16_t> ToSamples(std::string_view bytes) {
  std::vector<int16_t> samples(bytes.size() / 2);
  std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
  return samples;
}

// A RIFF chunk is a name of four letters, the length with its lowest byte first, the content, and
// a zero byte when the content is odd. That zero is not counted: "abc" has the length 3 but takes
// 4 + 4 + 3 + 1 = 12 bytes.
std::string Chunk(std::string_view name, std::string_view content) {
  std::string chunk(name);
  for (const int shift : {0, 8, 16, 24}) chunk += static_cast<char>(content.size() >> shift);
  chunk += content;
  if (content.size() % 2 == 1) chunk += '\0';
  return chunk;
}

TEST(Wav, IsReadByOthers) {
  const TempFolder folder;
  const std::string file = folder.Path("tone.wav");
  const std::string samples = Tone(24'000, 2);
  const PcmFormat format = {.rate = 24'000, .channels = 2};
  for (const uint32_t length : {static_cast<uint32_t>(samples.size()), kOpenEnd}) {
    ASSERT_TRUE(file::Replace(file, WavHeader(format, length) + samples));
    EXPECT_EQ(Sox("--i -r " + file) + Sox("--i -c " + file) + Sox("--i -b " + file), "24000\n2\n16\n");
    // SoX reads to the end of the file here whatever the header claims, so the true length and
    // kOpenEnd must give the same samples.
    EXPECT_EQ(Sox("--ignore-length " + file + " -t raw -"), samples) << length;
  }
}

TEST(Wav, IsReadAsOthersWriteIt) {
  const TempFolder folder;
  const std::string file = folder.Path("tone.wav");
  struct Case {
    std::string arguments;
    PcmFormat format;
  };
  // More than 16 bits or two channels are where the longer, extensible form of the format chunk is
  // used, so a parser that knows just the 16-byte form would fail on two of these.
  for (const Case& each : {Case{"-r 16000 -c 1 -b 16", {16'000, 1, 16}}, Case{"-r 44100 -c 2 -b 24", {44'100, 2, 24}},
                           Case{"-r 8000 -c 1 -b 8", {8000, 1, 8}}, Case{"-r 48000 -c 6 -b 16", {48'000, 6, 16}}}) {
    // 333 samples of 8-bit mono are 333 bytes, so a padding byte follows them, which must not come
    // out as sound.
    Sox(Format("-n {} {} synth 333s sine 440 vol 0.5", each.arguments, file));
    const std::string wav = file::Read(file).value();
    // WAV keeps 8-bit samples unsigned and wider ones signed. Raw output has no header to say so,
    // hence SoX is told to leave them as they are in the file.
    const std::string encoding = each.format.bits == 8 ? "-e unsigned" : "-e signed";
    const std::string samples = Sox(Format("{} -t raw {} -", file, encoding));
    // Single bytes split the header at every place; 45 is one byte more than the plain header of
    // 44, so the first piece may end within a sample.
    for (const size_t piece : {size_t{1}, size_t{45}, wav.size()}) {
      Result<Samples> read = OpenWav({}, InPieces(wav, piece));
      ASSERT_TRUE(read) << each.arguments;
      EXPECT_EQ(read->format, each.format) << each.arguments;
      EXPECT_TRUE(ReadAll(read->next).value() == samples) << each.arguments << " in pieces of " << piece;
    }
  }

  // Floating-point samples must be an error. An empty optional, which asks for more bytes, would
  // count as success and fail this check.
  Sox("-n -r 16000 -e float " + file + " synth 0.1 sine 440");
  EXPECT_FALSE(ParseWav(file::Read(file).value()));
}

TEST(Wav, HasSamplesBehindWhateverStandsBeforeThem) {
  // Skips "RIFF", the size and "WAVE", 12 bytes together, and takes the format chunk: 8 bytes of
  // name and length and 16 of content.
  const std::string format = WavHeader({.rate = 16'000, .channels = 1}, 0).substr(12, 24);
  // The question marks stand where the size of the file belongs, so these cases pass only if the
  // parser does not rely on it.
  const std::string begin = "RIFF????WAVE";
  const std::string open = std::string("data") + std::string(4, '\xFF');
  struct Case {
    std::string name;
    std::string file;
    std::string samples;
  };
  // A data length of zero with bytes behind it counts as open, and a file that ends before its
  // stated length gives what is there: 11 bytes of the chunk are 8 of header and "abc".
  const Case cases[] = {
      {"an odd chunk", begin + format + Chunk("LIST", "odd") + Chunk("data", "abcd"), "abcd"},
      {"a chunk behind", begin + format + Chunk("data", "abcd") + Chunk("LIST", "text"), "abcd"},
      {"an odd length", begin + format + Chunk("data", "abc"), "abc"},
      {"no length", begin + format + Chunk("data", "") + "abcd", "abcd"},
      {"an open length", begin + format + open + "abcd", "abcd"},
      {"cut off", begin + format + Chunk("data", "abcdefgh").substr(0, 11), "abc"},
      {"a picture of 1 MiB", begin + format + Chunk("id3 ", std::string(1 << 20, 'x')) + Chunk("data", "ab"), "ab"},
  };
  for (const Case& each : cases) {
    Result<Samples> read = OpenWav({}, InPieces(each.file, 1000));
    ASSERT_TRUE(read) << each.name << ": " << read.error().text();
    EXPECT_EQ(ReadAll(read->next).value(), each.samples) << each.name;
  }

  // Each chunk takes 4,008 bytes, so 785 of them pass 3 MiB without any samples.
  std::string endless = begin;
  while (endless.size() < 3 << 20) endless += Chunk("fmt ", std::string(4000, '\1'));
  const std::string refused[] = {
      "<html>Too many requests</html>",
      begin + Chunk("data", "abcd") + format,
      begin + Chunk("fmt ", "short"),
      begin + Chunk("fmt ", std::string(16, '\0')) + Chunk("data", "abcd"),
      begin + format,
      "",
      endless,
  };
  // The refusal has to come from OpenWav itself, before anybody asks for samples.
  for (const std::string& file : refused) EXPECT_FALSE(OpenWav({}, InPieces(file, 1000))) << file.substr(0, 60);
}

TEST(Resample, KeepsWhatIsHeard) {
  struct Case {
    PcmFormat from;
    PcmFormat to;
  };
  for (const auto& [from, to] : {
           Case{{48'000, 1}, {16'000, 1}},
           Case{{24'000, 1}, {16'000, 2}},
           Case{{44'100, 2}, {16'000, 1}},
           Case{{16'000, 1}, {48'000, 1}},
           Case{{16'000, 2}, {16'000, 1}},
           Case{{22'050, 1}, {48'000, 2}},
       }) {
    const std::string name = Format("{} Hz × {} to {} Hz × {}", from.rate, from.channels, to.rate, to.channels);
    const std::string source = Tone(from.rate, from.channels);
    Pieces whole = Resample({from, InPieces(source, source.size())}, to.rate, to.channels).value();
    // 1001 is odd, so cuts fall inside samples and stereo frames. The result must still equal that
    // of the whole sound byte for byte.
    Pieces pieces = Resample({from, InPieces(source, 1001)}, to.rate, to.channels).value();
    const std::string heard = ReadAll(whole).value();
    EXPECT_TRUE(ReadAll(pieces).value() == heard) << name << ": the pieces are heard";

    const std::vector<int16_t> expected = ToSamples(Tone(to.rate, to.channels));
    const std::vector<int16_t> samples = ToSamples(heard);
    EXPECT_NEAR(static_cast<double>(samples.size()), static_cast<double>(expected.size()), 2.0 * to.channels) << name;
    // The filter delays by 15 samples of the source.
    const size_t delay = to.rate < from.rate ? (15 * to.rate + from.rate / 2) / from.rate * to.channels : 0;
    double noise = 0;
    double signal = 0;
    // The output lags, so it is read `delay` further on. From 24 kHz to 16 kHz on two channels
    // that is (15 * 16,000 + 12,000) / 24,000 = 10 frames, or 20 samples.
    for (size_t i = 0; i + delay < std::min(samples.size(), expected.size()); ++i) {
      noise += std::pow(samples[i + delay] - expected[i], 2);
      signal += std::pow(expected[i], 2);
    }
    // This is strict about time, too: at 16 kHz, a shift of one frame turns a tone of 440 Hz by
    // 0.17 radians, which alone makes a ratio of about 0.03.
    EXPECT_LT(noise / signal, 0.02) << name;
  }
}

TEST(Resample, RemovesWhatTheNewRateCannotCarry) {
  const std::string whistle = Tone(48'000, 1, 12'000);  // would come back as a tone of 4 kHz
  Pieces next = Resample({{48'000, 1}, InPieces(whistle, 4096)}, 16'000, 1).value();
  std::vector<int16_t> heard = ToSamples(ReadAll(next).value());
  // 2000 samples are 125 ms, more than the 100 ms of silence in front. The sudden start and end of
  // the whistle contain lower tones that may rightly pass, so both are cut off.
  heard.erase(heard.begin(), heard.begin() + 2000);
  heard.resize(heard.size() - 2000);
  EXPECT_THAT(heard, Each(testing::AllOf(testing::Gt(-200), testing::Lt(200))));
}

TEST(Resample, TakesSoundsThatAreNotWhole) {
  // The loudest there is stays the loudest, and half a frame at the end is left out.
  std::string loud;
  // A square wave: 100 samples of 32,767, then 100 of -32,768. The second needs its length given,
  // as its first byte is zero and would end a plain literal.
  for (int i = 0; i < 4000; ++i) loud += i / 100 % 2 == 0 ? "\xFF\x7F" : std::string("\x00\x80", 2);
  Pieces next = Resample({{48'000, 1}, InPieces(loud + "x", 999)}, 16'000, 1).value();
  const std::vector<int16_t> heard = ToSamples(ReadAll(next).value());
  // One frame in three is kept, beginning with the first: 0, 3, up to 3999, which makes 1334.
  EXPECT_EQ(heard.size(), 1334);
  // A half wave lasts 33.3 output samples, so steps of 33 meet each one once. The position inside
  // it moves from 60 to 21 source samples, and stays clear of the edges even after the delay of
  // 15.
  for (size_t i = 20; i < heard.size(); i += 33) EXPECT_GT(std::abs(heard[i]), 15'000) << i;

  Pieces nothing = Resample({{48'000, 1}, InPieces("", 1)}, 16'000, 1).value();
  EXPECT_EQ(ReadAll(nothing).value(), "");
  // A single frame is not lost when the rate is halved: it becomes one frame of two channels with
  // 2 bytes each.
  Pieces one = Resample({{48'000, 1}, InPieces("ab", 1)}, 24'000, 2).value();
  EXPECT_EQ(ReadAll(one).value().size(), 4);
}

TEST(Resample, RefusesFormatsThatNobodySpeaks) {
  const auto refusal = [](PcmFormat from, uint32_t rate, uint16_t channels) -> std::string {
    const Result<Pieces> pieces = Resample({from, InPieces("abcd", 4)}, rate, channels);
    return pieces ? "" : pieces.error().text();
  };
  EXPECT_EQ(refusal({16'000, 1, 24}, 16'000, 1), "audio: 24-bit samples cannot be resampled (16-bit only)");
  EXPECT_EQ(refusal({1, 1}, 16'000, 1), "audio: cannot convert 1 Hz, 1 channels to 16000 Hz, 1 channels");
  const PcmFormat fine = {16'000, 1};
  // Equal formats would need no conversion, yet the limits are checked even then.
  EXPECT_THAT(refusal({1, 1}, 1, 1), HasSubstr("cannot convert"));
  EXPECT_THAT(refusal({4'000'000'000, 1}, 16'000, 1), HasSubstr("cannot convert"));
  EXPECT_THAT(refusal({16'000, 0}, 16'000, 1), HasSubstr("cannot convert"));
  EXPECT_THAT(refusal(fine, 16'000, 3), HasSubstr("cannot convert"));
  EXPECT_EQ(refusal(fine, 16'000, 1), "");
}

}  // namespace
}  // namespace kesp::voice
