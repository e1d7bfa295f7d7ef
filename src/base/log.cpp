#include "base/log.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <mutex>
#include <optional>
#include <utility>

#include "base/text.h"
#include "base/time.h"

namespace kesp::log {
namespace {

// Whoever reads the log may go away, and so may the other end of a pipe or a connection: the write fails then, and does
// not end the process. This holds from the start of every program that logs, as all with tasks or HTTP do. Child
// processes would inherit SIG_IGN, but no handler.
[[gnu::constructor]] void SurviveBrokenPipes() {
  std::signal(SIGPIPE, [](int) {});
}

struct Sink {
  std::mutex mutex;  // guards `captured`
  std::optional<std::vector<Record>> captured;
};

Sink& TheSink() {
  static Sink* const sink = new Sink;  // outlives every thread that may still log
  return *sink;
}

std::atomic<Level> least = Level::kInfo;

std::string_view Word(Level level) {
  switch (level) {
    case Level::kInfo: return "info";
    case Level::kWarn: return "warn";
    case Level::kError: return "error";
  }
  return "";
}

bool StandsBare(std::string_view value) {
  for (const unsigned char byte : value) {
    if (byte <= ' ' || byte >= 0x7f || byte == '"' || byte == '=' || byte == '\\') return false;
  }
  return !value.empty();
}

std::string Line(const Record& record) {
  std::string line = Rfc3339(SystemNow());
  line += ' ';
  line += Word(record.level);
  line += ' ';
  line += text::Quote(record.message);
  for (const Field& field : record.fields) {
    line += ' ';
    line += field.key;
    line += '=';
    line += StandsBare(field.value) ? field.value : text::Quote(field.value);
  }
  line += '\n';
  return line;
}

void Write(Level level, std::string_view message, std::initializer_list<Field> fields) {
  if (level < least) return;
  Record record{level, std::string(message), fields};
  Sink& sink = TheSink();
  {
    const std::unique_lock lock(sink.mutex);
    if (sink.captured) {
      sink.captured->push_back(std::move(record));
      return;
    }
  }
  const std::string line = Line(record);
  std::fwrite(line.data(), 1, line.size(), stderr);
}

}  // namespace

void Info(std::string_view message, std::initializer_list<Field> fields) { Write(Level::kInfo, message, fields); }
void Warn(std::string_view message, std::initializer_list<Field> fields) { Write(Level::kWarn, message, fields); }
void Error(std::string_view message, std::initializer_list<Field> fields) { Write(Level::kError, message, fields); }

void SetLeast(Level level) { least = level; }

Capture::Capture() {
  Sink& sink = TheSink();
  const std::unique_lock lock(sink.mutex);
  sink.captured.emplace();
}

Capture::~Capture() {
  Sink& sink = TheSink();
  const std::unique_lock lock(sink.mutex);
  sink.captured.reset();
}

std::vector<Record> Capture::Take() {
  Sink& sink = TheSink();
  const std::unique_lock lock(sink.mutex);
  return std::exchange(*sink.captured, {});
}

}  // namespace kesp::log
