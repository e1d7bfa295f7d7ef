/*
 * Measures how fast a record is written, how fast it is read, and how fast the same text is parsed
 * into a generic value. All three work on one sample and report bytes per second by its size, so
 * their figures can be compared. The writing benchmark first reads the sample and expects the very
 * same bytes back, which ties the sample to the field tables: a change to one needs the matching
 * change to the other.
 */
#include <benchmark/benchmark.h>

#include <map>
#include <optional>

#include "base/json_fields.h"
#include "base/time.h"

namespace kesp::json {
namespace {

// The shape and size of what is stored for each request.
struct Step {
  std::string name;
  // Written in key order, so the sample has to list count, private, title and when in just this
  // order.
  Object params;
  std::string status;
  std::vector<std::string> rules;
};
JSON_FIELDS(Step,
            Field("name", &Step::name),
            Field("params", &Step::params),
            Field("status", &Step::status),
            Field("rules", &Step::rules, kOmitEmpty))

struct Trace {
  std::map<std::string, std::string> by;
  std::string utterance;
  std::vector<std::string> checks;
};
// The sample has no checks; without kOmitEmpty the empty list would be written and the comparison
// in WriteRecord would fail.
JSON_FIELDS(Trace,
            Field("by", &Trace::by, kOmitEmpty),
            Field("utterance", &Trace::utterance, kOmitEmpty),
            Field("checks", &Trace::checks, kOmitEmpty))

struct Answer {
  std::string id;
  // The sample gives this one nine decimals and an offset, and both have to come back unchanged.
  Time at;
  std::string text;
  std::string audio;
  std::string device;
  Time recorded_at;
  std::string status;
  std::vector<Step> steps;
  std::string spoken;
  bool expects_reply = false;
  std::optional<Trace> trace;
  // Whole nanoseconds in the text: 1234567 is about 1.2 ms.
  std::map<std::string, Duration> timings;
};
// Entries are written in this order. The sample leaves out audio and expects_reply, which stay at
// "" and false and are therefore omitted again.
JSON_FIELDS(Answer,
            Field("id", &Answer::id),
            Field("at", &Answer::at),
            Field("text", &Answer::text, kOmitEmpty),
            Field("audio", &Answer::audio, kOmitEmpty),
            Field("device", &Answer::device, kOmitEmpty),
            Field("recorded_at", &Answer::recorded_at),
            Field("status", &Answer::status),
            Field("steps", &Answer::steps),
            Field("spoken", &Answer::spoken, kOmitEmpty),
            Field("expects_reply", &Answer::expects_reply, kOmitEmpty),
            Field("trace", &Answer::trace, kOmitEmpty),
            Field("timings", &Answer::timings, kOmitEmpty))

constexpr std::string_view kText =
    R"({"id":"8f3a1c9b2d4e5f60718293a4b5c6d7e8","at":"2026-03-14T09:26:53.589793238+01:00",)"
    R"("text":"erinnere mich morgen um neun an den Zahnarzt und die Schlüssel","device":"kitchen",)"
    R"("recorded_at":"2026-03-14T09:26:52+01:00","status":"done","steps":[{"name":"reminder.create",)"
    R"("params":{"count":1,"private":false,"title":"Zahnarzt","when":"2026-03-15T09:00:00+01:00"},"status":"done",)"
    R"("rules":["V61"]}],"spoken":"Ich erinnere dich morgen um neun an den Zahnarzt.",)"
    R"("trace":{"by":{"understood":"fastpath"},"utterance":"erinnere mich morgen um neun an den zahnarzt"},)"
    R"("timings":{"act":1234567,"total":2345678}})";

void WriteRecord(benchmark::State& state) {
  const Answer answer = Read<Answer>(kText).value();
  // Once an error is set the loop below makes no rounds, so no speed is measured for wrong output.
  if (Write(answer) != kText) state.SkipWithError("the record changed");
  for (auto _ : state) benchmark::DoNotOptimize(Write(answer));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kText.size()));
}
BENCHMARK(WriteRecord);

void ReadRecord(benchmark::State& state) {
  // Each round fills a new Answer and destroys it, so allocating and freeing its texts, lists and
  // maps counts too.
  for (auto _ : state) benchmark::DoNotOptimize(Read<Answer>(kText));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kText.size()));
}
BENCHMARK(ReadRecord);

void ParseValue(benchmark::State& state) {
  // Uses no field table: what it builds is a tree of values, whose cost can be set against that of
  // ReadRecord.
  for (auto _ : state) benchmark::DoNotOptimize(Parse(kText));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kText.size()));
}
BENCHMARK(ParseValue);

}  // namespace
}  // namespace kesp::json
