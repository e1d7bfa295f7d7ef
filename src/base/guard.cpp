#include "base/guard.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <array>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <span>
#include <typeinfo>

#include "base/log.h"
#include "base/text.h"

namespace kesp {
namespace {

// What this thread threw last, and where: unwinding has destroyed the frames by the time that a guard catches it.
struct Throw {
  const void* exception = nullptr;
  std::array<void*, 64> frames;
  int depth = 0;
};
thread_local Throw last_throw;

std::string Demangled(const char* symbol) {
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr),
                                                         std::free);
  return name ? name.get() : symbol;
}

// The function's name, or its place in the program's file as addr2line takes it: what one source file hides has no name
// at run time.
std::string NameOf(const char* call) {
  Dl_info info = {};
  if (dladdr(call, &info) == 0) return "?";
  if (info.dli_sname != nullptr) return Demangled(info.dli_sname);
  const std::string_view file = info.dli_fname;
  return Format("{}+{:#x}", file.substr(file.rfind('/') + 1), call - static_cast<const char*>(info.dli_fbase));
}

// Where `thrown` was thrown; empty when that was another thread, which passed it on to this one.
std::string StackOf(const std::exception_ptr& thrown) {
  const void* exception = nullptr;
  static_assert(sizeof exception == sizeof thrown);  // it is nothing but the exception's address
  std::memcpy(&exception, &thrown, sizeof exception);
  if (exception != last_throw.exception) return "";
  std::string stack;
  for (void* const frame : std::span(last_throw.frames).first(static_cast<size_t>(last_throw.depth))) {
    if (!stack.empty()) stack += '\n';
    stack += NameOf(static_cast<const char*>(frame) - 1);  // a frame goes on behind its call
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
  Panic panic;
  panic.name = name;
  panic.thrown = std::current_exception();
  panic.stack = StackOf(panic.thrown);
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
#define KESP_BEFORE_UNWINDING() (void)0
#endif

// Stands in front of the runtime's function of this name, which every `throw` calls, those inside libraries included.
extern "C" void __cxa_throw(void* exception, std::type_info* type, void (*destroy)(void*)) {
  using Function = void (*)(void*, std::type_info*, void (*)(void*));
  static const auto next = reinterpret_cast<Function>(dlsym(RTLD_NEXT, "__cxa_throw"));
  kesp::last_throw.exception = exception;
  kesp::last_throw.depth = backtrace(kesp::last_throw.frames.data(), static_cast<int>(kesp::last_throw.frames.size()));
  KESP_BEFORE_UNWINDING();
  next(exception, type, destroy);
  __builtin_unreachable();
}
