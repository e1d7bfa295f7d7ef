#include "base/guard.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <array>
#include <cstdlib>
#include <memory>
#include <span>
#include <typeinfo>

#include "base/log.h"

namespace kesp {
namespace {

// Where this thread threw last. Unwinding has destroyed those frames by the time that a guard catches the exception.
struct Throw {
  std::array<void*, 64> frames;
  int depth = 0;
};
thread_local Throw last_throw;

std::string Demangled(const char* symbol) {
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr),
                                                         std::free);
  return name ? name.get() : symbol;
}

std::string FormatStack(std::span<void* const> frames) {
  std::string stack;
  for (void* const frame : frames) {
    Dl_info info = {};
    const bool known = dladdr(frame, &info) != 0 && info.dli_sname != nullptr;
    if (!stack.empty()) stack += '\n';
    stack += known ? Demangled(info.dli_sname) : "?";
  }
  return stack;
}

std::string Describe(const std::exception_ptr& thrown) {
  try {
    std::rethrow_exception(thrown);
  } catch (const std::exception& exception) {
    return exception.what();
  } catch (const Error& error) {
    return error.text();
  } catch (const std::string& text) {
    return text;
  } catch (const char* text) {
    return text;
  } catch (...) {
    const std::type_info* type = abi::__cxa_current_exception_type();
    return type != nullptr ? Demangled(type->name()) : "unknown exception";
  }
}

}  // namespace

Error Caught(std::string_view name) {
  const std::span<void* const> frames(last_throw.frames.data(), static_cast<size_t>(last_throw.depth));
  Panic panic;
  panic.stack = FormatStack(frames);
  panic.name = name;
  panic.thrown = std::current_exception();
  panic.value = Describe(panic.thrown);
  log::Error("recovered panic", {{"in", panic.name}, {"panic", panic.value}, {"stack", panic.stack}});
  std::string text = panic.name + ": panic: " + panic.value;
  return Error(std::move(text), std::move(panic));
}

}  // namespace kesp

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
extern "C" void __asan_handle_no_return();
#define KESP_BEFORE_UNWINDING() __asan_handle_no_return()
#endif
#endif
#ifndef KESP_BEFORE_UNWINDING
#define KESP_BEFORE_UNWINDING() static_cast<void>(0)
#endif

// Stands in front of the runtime's function of this name, which every `throw` calls, those inside libraries included.
extern "C" void __cxa_throw(void* exception, std::type_info* type, void (*destroy)(void*)) {
  using Function = void (*)(void*, std::type_info*, void (*)(void*));
  static const auto next = reinterpret_cast<Function>(dlsym(RTLD_NEXT, "__cxa_throw"));
  kesp::last_throw.depth = backtrace(kesp::last_throw.frames.data(), static_cast<int>(kesp::last_throw.frames.size()));
  KESP_BEFORE_UNWINDING();
  next(exception, type, destroy);
  __builtin_unreachable();
}
