// Dictated messages as people would have typed them.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/error.h"
#include "base/time.h"

namespace kesp::messaging {

// Corrects a dictated text in a language, soon or not at all.
using PolishModel =
    std::function<Result<std::string>(const Context&, const std::string& language, const std::string& text)>;

// The text with a capital letter in front, blanks where they belong, and a full stop after more than three words.
std::string Tidy(std::string_view text);

// Why `answer` is no correction of the dictated text: "empty", "length", "number", "link", "markup", "emoji",
// "negation", "new word", "new words" or "order". Empty when only spelling, marks and capital letters differ, an "äh"
// or a word said twice is gone, or one short word has come.
std::string_view WhyRefused(std::string_view dictated, std::string_view answer);

// All operations may run at once from any thread.
class Polisher final {
 public:
  struct Polished {
    std::string text;
    std::string rule;  // "polish:model", "polish:tidy", or "polish:rejected:" and the reason
  };

  // Without a model, texts are only tidied.
  explicit Polisher(PolishModel model = {}, Now now = SystemNow);

  // What the model makes of the text when that says the same, else the tidied text. The answer is kept for half an
  // hour.
  Polished Polish(const Context& ctx, const std::string& language, const std::string& text);

 private:
  struct Kept {
    Polished polished;
    Time at;
  };

  const PolishModel model_;
  const Now now_;

  std::mutex mutex_;                  // guards what stands below; never held while the model works
  std::map<std::string, Kept> kept_;  // by a digest of language and text
};

}  // namespace kesp::messaging
