// Which appointments are with customers.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "core/event.h"

namespace kesp::calendar {

// May be used from many requests at once.
class Customers final {
 public:
  // Puts a question to a language model and gives the JSON that it answers with.
  using Model = std::function<Result<json::Value>(const Context&, const std::string& question)>;

  struct Options {
    std::vector<std::string> names = {};     // of customers and suppliers
    std::vector<std::string> keywords = {};  // with which telling words begin; "kunde", "client" … when empty
    Model model = {};                        // may be missing
  };

  Customers() : Customers(Options()) {}
  explicit Customers(Options options);

  // Those among the events that are with customers, in their order. A model is asked once for all of them; where it
  // fails, names and keywords decide.
  std::vector<core::Event> Among(const Context& ctx, const std::vector<core::Event>& events) const;

 private:
  std::vector<bool> Asked(const Context& ctx, const std::vector<core::Event>& events) const;
  bool IsKnown(const core::Event& event) const;

  const Model model_;
  std::vector<std::string> signs_;  // normalized, with a blank wherever a word has to begin or end
};

}  // namespace kesp::calendar
