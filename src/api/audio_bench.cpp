#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <future>
#include <string>
#include <vector>

#include "api/api_for_tests.h"
#include "api/audio.h"
#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "voice/transcription.h"

namespace kesp::api {
namespace {

// The most memory that this process had since it was last asked.
double PeakMegabytes() {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmHWM:")) {
      std::ofstream("/proc/self/clear_refs") << 5;
      return std::stod(line.substr(6)) * 1024 / 1e6;
    }
  }
  return 0;
}

// The service throws away what it gets, and devices are processes of their own: the memory is the server's alone.
void FourLongRecordings(benchmark::State& state) {
  const log::Capture quiet;
  const TempFolder folder;
  const std::string file = folder.Path("long.wav");
  if (!file::Replace(file, std::string(kLargestRecording, 'a'))) return state.SkipWithError("no file to send");
  http::Server service([](const Context&, http::Incoming& request, http::Reply& reply) {
    request.body_limit = 2 * kLargestRecording;
    for (Result<std::string> piece = request.Read(); piece && !piece->empty();) piece = request.Read();
    reply.body = R"({"text": "Licht an"})";
  });
  const voice::Transcription recognizer({.url = Format("http://127.0.0.1:{}/", *service.Listen("127.0.0.1:0"))});
  const ApiForTests api([&](Components& components) {
    components.recognizer = &recognizer;
    components.recordings = folder.Path("audio");
  });
  const std::string upload = Format("curl -sf -o {} -H 'Authorization: Bearer kitchen' -F audio=@{} {}", "/dev/null",
                                    file, api.Url("/v1/input/audio"));
  PeakMegabytes();
  double most = 0;
  for (auto _ : state) {
    std::vector<std::future<int>> devices;
    for (int i = 0; i < State::kRecordings; ++i) {
      devices.push_back(std::async(std::launch::async, [&] { return std::system(upload.c_str()); }));
    }
    for (std::future<int>& device : devices) {
      if (device.get() != 0) state.SkipWithError("a device got no answer");
    }
    most = std::max(most, PeakMegabytes());
  }
  state.counters["megabytes"] = most;
}
BENCHMARK(FourLongRecordings)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace kesp::api
