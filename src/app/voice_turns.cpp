/*
 * Plays one recording to a kesp server several times through a VoiceDevice and prints how long the
 * parts of each turn took. TimeVoice fills a single Options object from the environment, the flags
 * and, by way of Record, the WAV file; the device then takes that object over and runs the turns
 * one after another. A turn becomes a table row as soon as it ends, and when there were several, a
 * row of medians closes the table. The first error ends the command.
 */
#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "app/commands.h"
#include "app/print.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/http/url.h"
#include "base/text.h"
#include "eval/voice_turn.h"

namespace kesp::app {
namespace {

using eval::VoiceDevice;
using eval::VoiceTurn;

// Columns of the table. They are in milliseconds and have a median each.
constexpr Duration (*kTimes[])(const VoiceTurn&) = {
    [](const VoiceTurn& turn) { return turn.stt; },
    [](const VoiceTurn& turn) { return turn.text; },
    [](const VoiceTurn& turn) { return turn.first_byte; },
    [](const VoiceTurn& turn) { return turn.speak_all; },
    [](const VoiceTurn& turn) { return turn.ToFirstAudio(); },
};

// Heading, turns and medians all go through this format, which keeps their columns aligned.
// `times` needs five entries in the order of kTimes; the last one is printed after the cache
// column.
std::string Row(std::string_view run, const std::vector<std::string>& times, std::string_view cache) {
  return Format("{:<4} {:>8} {:>8} {:>8} {:>10} {:>10} {:>12}", run, times[0], times[1], times[2], times[3], cache,
                times[4]);
}

// Fractions are cut off, not rounded: 1.9 ms shows as "1 ms".
std::string Cell(Duration span) { return Format("{} ms", Milliseconds(span)); }

std::vector<std::string> TimesOf(const VoiceTurn& turn) {
  std::vector<std::string> times;
  for (const auto time : kTimes) times.push_back(Cell(time(turn)));
  return times;
}

// Takes the median of each column by itself, so the row need not match a turn that really
// happened. `turns` must not be empty, because the middle element is read without a check.
std::vector<std::string> Medians(const std::vector<VoiceTurn>& turns) {
  std::vector<std::string> medians;
  for (const auto time : kTimes) {
    std::vector<Duration> all;
    std::ranges::transform(turns, std::back_inserter(all), time);
    // Puts in the middle place what a full sort would put there. With an even count that is the
    // upper of the two middle values: of 4 turns, index 2, the third smallest.
    std::ranges::nth_element(all, all.begin() + all.size() / 2);
    medians.push_back(Cell(all[all.size() / 2]));
  }
  return medians;
}

// The samples of the recording, and their format.
Result<> Record(const std::string& path, VoiceDevice::Options& options) {
  std::string sound = TRY(file::Read(path));
  const std::optional<voice::Wav> wav = TRY(Wrap(path, voice::ParseWav(sound)));
  if (!wav) return Error(path + ": audio: wav header: unexpected end");
  // TimeVoice counts two bytes for each sample when it works out the length of the recording, so
  // other widths stop here.
  if (wav->format.bits != 16) {
    return Error(
        Format("{}: {}-bit samples; convert to 16-bit PCM (ffmpeg -i in -ar 16000 -ac 1 -c:a pcm_s16le out.wav)", path,
               wav->format.bits));
  }
  options.recorded = wav->format;
  // Keeps just the stretch that the parsed header points to, without the header or whatever
  // follows the samples.
  options.samples = sound.substr(wav->begin, wav->length);
  return {};
}

}  // namespace

Result<> TimeVoice(Arguments arguments) {
  // The flags below point into these variables, so the defaults have to be in place before
  // ReadFlags runs.
  VoiceDevice::Options options = {.url = Variable("KESP_URL"), .language = "de", .format = "wav", .rate = 16000};
  if (options.url.empty()) options.url = "http://127.0.0.1:8740";
  std::string token_file = Variable("KESP_TOKEN_FILE");
  std::string recording;
  int64_t runs = 3;
  bool real = false;
  const std::vector<Flag> flags = {
      {"url", &options.url, "kesp base URL"},
      {"token-file", &token_file, "file with the device token (or KESP_TOKEN); needs the scopes input and speak"},
      {"wav", &recording, "recording to send: 16-bit PCM WAV (16 kHz mono like a satellite)"},
      {"n", &runs, "runs (the second run shows the warm phrase cache)"},
      {"real", &real,
       "use the real instance instead of the isolated test mode (/test): the command is executed for real"},
      {"realtime", &options.realtime,
       "stream the recording at speaking pace and measure from its end, like a satellite"},
      {"language", &options.language, "spoken language"},
      {"format", &options.format, "speech format to ask for (wav = 16 kHz mono PCM, what ESPHome satellites stream)"},
      {"rate", &options.rate, "sample rate for -format wav"},
  };
  const std::vector<std::string_view> words = TRY(ReadFlags("voice-bench", flags, arguments));
  if (!words.empty()) return Error("voice-bench takes no words: " + text::Quote(words.front()));
  if (recording.empty()) return Error("-wav file.wav is required");
  std::string token = TRY(Secret(token_file, ""));
  // KESP_TOKEN counts only when no token file is named; a file that gives an empty token is an
  // error even if the variable is set.
  if (token_file.empty()) token = Variable("KESP_TOKEN");
  if (token.empty()) return Error("no token: -token-file or KESP_TOKEN (never on the command line)");
  options.token = std::move(token);
  TRY(Record(recording, options));
  options.url = http::WithoutSlash(std::move(options.url));
  if (!real) options.url += "/test";

  // Refers into `options`, so it may be read only until the device takes them over below.
  const voice::PcmFormat& format = options.recorded;
  Print("kesp voice-bench: {}, {:.1f} s of audio ({} Hz), {} run(s){}\n", options.url,
        static_cast<double>(options.samples.size()) / format.rate / format.channels / 2, format.rate, runs,
        options.realtime ? ", paced like speech" : "");
  Print("{}  {}", Row("run", {"stt", "text", "tts 1st", "tts total", "speech→audio"}, "cache"), "transcript → answer");
  const VoiceDevice device(std::move(options));
  std::vector<VoiceTurn> turns;
  // With a count of zero or less no turn runs, and just the heading and the legend appear.
  for (int64_t run = 1; run <= runs; ++run) {
    // The error names the run it came from. Rows already printed stay, but no medians follow.
    const VoiceTurn turn = TRY(Wrap(Format("run {}", run), device.Run({})));
    Print("{}  {} → {}", Row(Format("{}", run), TimesOf(turn), turn.cache), text::Quote(turn.transcript),
          text::Quote(turn.spoken));
    if (turn.no_speech) Print("     no speech recognized: the turn ends here");
    turns.push_back(turn);
  }
  // The medians of a single turn would only repeat its row, and without turns there is nothing to
  // take them from.
  if (turns.size() > 1) Print("{}", Row("med", Medians(turns), ""));
  Print("\nstt: end of upload → transcript; text: transcript → answer; tts 1st: request → first audio byte.");
  return {};
}

}  // namespace kesp::app
