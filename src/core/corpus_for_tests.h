// How tests of understanding are written: one answer, then all the sentences that must give it.
//
//   Expect(Understood, {{"reminder.create | person mich | time morgen um 8 | title Müll",
//                        {"Erinnere mich morgen um 8 an den Müll", "Erinner mich an den Müll morgen um 8"}},
//                       {"G06", {"Erinnere mich vielleicht morgen an den Müll"}}});
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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

inline void Expect(const std::function<std::string(std::string_view sentence)>& understood,
                   const std::vector<Case>& cases) {
  for (const auto& [answer, sentences] : cases) {
    for (const std::string_view sentence : sentences) EXPECT_EQ(understood(sentence), answer) << sentence;
  }
}

}  // namespace kesp::core
