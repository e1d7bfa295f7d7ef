// Errors are values: whoever can fail returns a Result, whoever calls handles it or passes it on with TRY.
#pragma once

#include <concepts>
#include <expected>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace kesp {

// What went wrong, as a text for people and, for code, the causes and payloads below it. Copies are cheap and share.
class Error final {
 public:
  // What an error can carry for code to look at. A payload may have further base classes (facets); As finds it by each.
  struct Detail {
    virtual ~Detail() = default;
  };

  explicit Error(std::string text);

  template <std::derived_from<Detail> T>
  Error(std::string text, T detail) : Error(std::move(text), std::make_shared<const T>(std::move(detail)), {}) {}

  const std::string& text() const { return node_->text; }

  // The first payload of type or facet T in the tree: this error's own, then those of its causes in their order.
  // It lives as long as any copy of this error.
  template <class T>
  const T* As() const {
    const T* found = nullptr;
    Each([&found](const Error& error) {
      if (found == nullptr) found = dynamic_cast<const T*>(error.node_->detail.get());
    });
    return found;
  }

  template <class T>
  bool Is() const {
    return As<T>() != nullptr;
  }

  // Calls `visit` with this error and every error below it, causes after the error that they caused.
  template <class Visit>
  void Each(Visit&& visit) const {
    visit(*this);
    for (const Error& cause : node_->causes) cause.Each(visit);
  }

  // An error of this text that was caused by `causes`.
  static Error Because(std::string text, std::vector<Error> causes);

 private:
  struct Node {
    std::string text;
    std::shared_ptr<const Detail> detail;
    std::vector<Error> causes;
  };

  Error(std::string text, std::shared_ptr<const Detail> detail, std::vector<Error> causes);

  std::shared_ptr<const Node> node_;
};

// A value, or the error that stands in its place. Result<> carries no value.
template <class T = void>
class [[nodiscard]] Result : public std::expected<T, Error> {
 public:
  using std::expected<T, Error>::expected;
  Result(Error error) : std::expected<T, Error>(std::unexpect, std::move(error)) {}
};

// A function whose caller takes nothing back. Work that gives back something, such as its error, does not fit: nobody
// would see it.
template <class... Args>
class Procedure final : public std::function<void(Args...)> {
 public:
  Procedure() = default;

  template <class Work>
    requires std::is_void_v<std::invoke_result_t<Work&, Args...>>
  Procedure(Work work) : std::function<void(Args...)>(std::move(work)) {}
};

// The error with `prefix`, a colon and a blank in front of its text; a value as it is.
Error Wrap(std::string_view prefix, Error error);
template <class T>
Result<T> Wrap(std::string_view prefix, Result<T> result) {
  if (!result) return Wrap(prefix, std::move(result).error());
  return result;
}

// One error for several: their texts a line each, in their order. No error when there are none.
Result<> Combine(std::vector<Error> errors);

}  // namespace kesp

// The value of a Result, or an early return with its error. It stands as a whole statement or as the whole initialiser
// of a local variable: elsewhere compilers leak what the statement had already built.
#define TRY(expression)                              \
  ({                                                 \
    auto result_ = (expression);                     \
    if (!result_) return std::move(result_).error(); \
    *std::move(result_);                             \
  })
