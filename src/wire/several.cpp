#include "wire/several.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "capability/capability.h"
#include "home/named.h"
#include "pipeline/words/slots.h"
#include "wire/home.h"

namespace kesp::wire {
namespace {

using pipeline::words::Said;

constexpr size_t kLongest = 300;  // bytes
constexpr size_t kMost = 3;       // commands

// What these say has an end, and nothing behind it can be a part of it, as it can of a message or a note.
constexpr std::string_view kClosed[] = {
    "calc",        "clock.alarm",        "clock.cancel", "clock.change",   "clock.pause",
    "clock.query", "clock.resume",       "clock.stop",   "clock.timer",    "device.off",
    "device.on",   "light.set",          "list.add",     "query.calendar", "query.list",
    "query.time",  "query.device_state", "query.todos",  "scene.activate",
};

// They come later, and what is to be done then comes with them: "Weck mich um sieben und mach das Licht an".
constexpr std::string_view kLater[] = {"clock.alarm", "clock.timer", "reminder.create"};

bool BeginsLikeOrder(std::string_view text, const fastpath::Vocabulary& words) {
  const std::vector<std::string_view> said = text::Words(text);
  return !said.empty() && words.Find(text::Lower(said.front())).In(fastpath::List::kImperatives);
}

// "Mach im Bad das Licht aus und das Licht an": where, nobody can tell.
bool MayBeElsewhere(const core::Intent& before, const core::Intent& next) {
  const home::Wanted wanted = home::WantedBy(HomeWords(), Said(next, "target"));
  return wanted.generic && !wanted.pronoun && Said(next, "area").empty() && !Said(before, "area").empty();
}

bool MayFollow(const core::Intent& before, const core::Intent& next, std::string_view text,
               const fastpath::Vocabulary& words) {
  if (next.capability.starts_with("system.") || next.capability == "feedback") return false;
  const bool is_device = capability::IsDeviceCapability(next.capability) && next.capability != "query.device_state";
  if (is_device && (Contains(kLater, before.capability) || MayBeElsewhere(before, next))) return false;
  return Contains(kClosed, before.capability) ||
         (before.capability == "reminder.create" && BeginsLikeOrder(text, words));
}

// "Weck mich um sechs und mach dann das Licht an": whoever wants to be woken is woken, though nobody can do the rest.
bool IsBesideRing(const core::Intent& before, std::string_view rest, const fastpath::Vocabulary& words) {
  constexpr std::string_view kRinging[] = {"clock.alarm", "clock.timer"};
  return Contains(kRinging, before.capability) && BeginsLikeOrder(rest, words) &&
         std::ranges::none_of(text::Words(rest), [&](std::string_view word) {
           return words.Find(text::Lower(text::Trim(word, " ,.!?"))).In(fastpath::List::kCorrections);
         });
}

}  // namespace

std::vector<core::Intent> Several(std::string_view text, const fastpath::Vocabulary& words,
                                  const Understand& understand) {
  static const Expression kJoint(
      R"((?i)(?:\s*[.!,;]\s*|\s+)(?:und|and)\s+(?:(?:dann|danach|außerdem|auch|then|also)\s+)?|[.!,;]\s+)");
  if (text.size() > kLongest) return {};
  std::vector<core::Intent> commands;
  size_t count = 0;
  for (size_t start = 0; start < text.size();) {
    const std::string_view rest = text.substr(start);
    std::vector<core::Intent> next = understand(rest);
    size_t end = rest.size();
    if (next.empty()) {
      for (const Match& joint : kJoint.FindAll(rest)) {
        next = understand(rest.substr(0, joint.start()));
        end = joint.start() + joint[0].size();
        if (!next.empty()) break;
      }
    }
    const bool fits = !next.empty() && ++count <= kMost &&
                      (commands.empty() || MayFollow(commands.back(), next.front(), rest, words));
    if (!fits) {
      if (commands.empty() || !IsBesideRing(commands.back(), rest, words)) return {};
      commands.push_back({.capability = "inbox", .spans = {{"text", std::string(rest)}}});
      return commands;
    }
    std::ranges::move(next, std::back_inserter(commands));
    start += end;
  }
  return count > 1 ? commands : std::vector<core::Intent>();
}

}  // namespace kesp::wire
