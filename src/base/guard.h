// The guard that keeps an exception in one piece of work from ending the process.
#pragma once

#include <exception>
#include <string>
#include <string_view>
#include <type_traits>

#include "base/error.h"

namespace kesp {

// The payload of an error made of an exception. Its error text is "<name>: panic: <value>".
struct Panic : Error::Detail {
  std::string name;   // of the guarded work
  std::string value;  // what the exception says of itself
  std::exception_ptr thrown;
  std::string stack;  // where it was thrown, a call a line; empty when another thread did and passed it on
};

// Describes the exception being handled and logs it at error level. For Do only.
Error Caught(std::string_view name);

// Runs `work` in this thread and gives back what it gives back; an exception becomes an error with the payload Panic.
// `work` returns nothing or a Result. What runs on other threads is not covered: those start through Tasks.
template <class Work>
auto Do(std::string_view name, Work&& work) {
  using Outcome = std::invoke_result_t<Work>;
  using Guarded = std::conditional_t<std::is_void_v<Outcome>, Result<>, Outcome>;
  try {
    if constexpr (std::is_void_v<Outcome>) {
      std::forward<Work>(work)();
      return Guarded();
    } else {
      return Guarded(std::forward<Work>(work)());
    }
  } catch (...) {
    return Guarded(Caught(name));
  }
}

}  // namespace kesp
