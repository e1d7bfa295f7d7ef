// How tests of understanding are written: one answer, then all the sentences that must give it.
//
//   Expect(Understood, {{"reminder.create | person mich | time morgen um 8 | title Müll",
//                        {"Erinnere mich morgen um 8 an den Müll", "Erinner mich an den Müll morgen um 8"}},
//                       {"G06", {"Erinnere mich vielleicht morgen an den Müll"}}});
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/file.h"
#include "base/text.h"
#include "core/intent.h"

namespace kesp::core {

struct Case {
  std::string_view answer;
  std::vector<std::string_view> sentences;
};

// The capability, each span by its name, then "+feature" and "verbatim"; "-" for no intent.
inline std::string Told(const std::optional<Intent>& intent) {
  if (!intent) return "-";
  std::string told = intent->capability;
  for (const auto& [name, words] : intent->spans) told += " | " + name + " " + words;
  for (const std::string& feature : intent->features) told += " | +" + feature;
  return told + (intent->verbatim ? " | verbatim" : "");
}

// The intent that is told so.
inline Intent Read(std::string_view told) {
  const std::vector<std::string_view> parts = text::Split(told, " | ");
  Intent intent{.capability = std::string(parts.front())};
  for (const std::string_view part : std::span(parts).subspan(1)) {
    if (part.starts_with('+')) {
      intent.features.emplace_back(part.substr(1));
    } else {
      const size_t blank = part.find(' ');
      intent.spans.emplace(part.substr(0, blank), part.substr(blank + 1));
    }
  }
  return intent;
}

inline void Expect(const std::function<std::string(std::string_view sentence)>& understood,
                   const std::vector<Case>& cases) {
  for (const auto& [answer, sentences] : cases) {
    for (const std::string_view sentence : sentences) EXPECT_EQ(understood(sentence), answer) << sentence;
  }
}

// An everyday sentence that rules leave to a model, and the right understanding of it.
struct Understood {
  std::string utterance;
  std::vector<Intent> intents;
};

inline std::vector<Understood> EverydaySentences(bool german) {
  const std::string text = file::Read(german ? "testdata/understood_de.txt" : "testdata/understood_en.txt").value();
  std::vector<Understood> sentences;
  for (const std::string_view line : text::Split(text::Trim(text), "\n")) {
    if (line.starts_with("- ")) {
      sentences.back().intents.push_back(Read(line.substr(2)));
    } else {
      sentences.push_back({.utterance = std::string(line)});
    }
  }
  return sentences;
}

}  // namespace kesp::core
