// Measures how fast a language's requests are understood: the matcher alone, and with all recognisers.
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file.h"
#include "base/measure_for_tests.h"
#include "base/text.h"
#include "lang/requests/language.h"

namespace kesp::lang::requests {

using Understand = std::function<void(std::string_view text)>;

struct Subject {
  Understand (*compile_matcher)() = nullptr;
  std::unique_ptr<const Language> (*requests)(std::span<const std::string> coder_names) = nullptr;
  std::string sentences;  // a file with an everyday sentence on each line

  // Texts of 64 KB, each by its start and what then stands over and over.
  std::vector<std::pair<std::string, std::string>> hostile;
};

// Asks every recogniser, whatever the others say.
inline void AskAll(const Language& language, std::string_view text) {
  const Sentence sentence(text, language.filter);
  const Identities identities = {"work", "arbeit"};
  const IsProject is_project = [](std::string_view name) { return name == "kesp"; };
  benchmark::DoNotOptimize(ShareRequest(sentence, language.share));
  benchmark::DoNotOptimize(CoderRequest(sentence, is_project, language.coder));
  benchmark::DoNotOptimize(MessageRequest(sentence, identities, language.messages));
  benchmark::DoNotOptimize(NewsRequest(sentence, identities, language.news, language.messages));
  benchmark::DoNotOptimize(MailRequest(Sentence(text, language.mail_filter), language.mail));
}

// Of a file with a sentence on each line.
inline void MeasureEach(benchmark::State& state, const std::string& file, const Understand& understand) {
  const std::string text = file::Read(file).value();
  kesp::MeasureEach(state, text::Split(text::Trim(text), "\n"), understand);
}

// Makes the benchmarks; true, so that a constant can be its result.
inline bool Measure(const Subject& subject) {
  const auto compile = [=](benchmark::State& state) {
    for (auto _ : state) {
      const Understand match = subject.compile_matcher();
      const auto language = subject.requests({});
      for (const Filter* filter : {&language->filter, &language->mail_filter}) const Sentence first("", *filter);
    }
  };
  const auto match = [=](std::string_view text) {
    static const Understand kMatch = subject.compile_matcher();
    kMatch(text);
  };
  const auto all = [=](std::string_view text) {
    static const auto kLanguage = [&] {
      auto language = subject.requests({});
      for (const Filter* filter : {&language->filter, &language->mail_filter}) filter->Warm({});
      return language;
    }();
    AskAll(*kLanguage, text);
    match(text);
  };
  benchmark::RegisterBenchmark("compile", compile)->Unit(benchmark::kMillisecond);
  const std::pair<std::string, Understand> ways[] = {{"match", match}, {"recognisers and match", all}};
  for (const auto& [name, understand] : ways) {
    benchmark::RegisterBenchmark((name + ", everyday").c_str(), [=](benchmark::State& state) {
      MeasureEach(state, subject.sentences, understand);
    })->Unit(benchmark::kMicrosecond);
    for (const auto& [start, part] : subject.hostile) {
      benchmark::RegisterBenchmark((name + ", 64 KB of " + start + part).c_str(), [=](benchmark::State& state) {
        std::string text = start;
        while (text.size() < 64 * 1024) text += part;
        understand("");
        for (auto _ : state) understand(text);
      })->Unit(benchmark::kMillisecond);
    }
  }
  return true;
}

}  // namespace kesp::lang::requests
