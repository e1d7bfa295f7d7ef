// Questions back: what is missing, and which of several is meant.
#include <algorithm>
#include <vector>

#include "base/contains.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// By the slot that is missing.
constexpr Phrase kClockSlots[] = {
    {"duration", "Für wie lange?", "For how long?"},
    {"time", "Für wann?", "For what time?"},
};
constexpr Phrase kSlots[] = {
    {"area", "In welchem Raum?", "Which room?"},
    {"content", "Was genau?", "What exactly?"},
    {"event", "Welchen Termin meinst du?", "Which event do you mean?"},
    {"hour", "Um wie viel Uhr?", "What time?"},
    {"invite", "Wen soll ich einladen?", "Who should I invite?"},
    {"person", "Für wen?", "For whom?"},
    {"target", "Welches Licht?", "Which light?"},
    {"text", "Was soll ich schreiben?", "What should I say?"},
    {"time", "Wann?", "When?"},
    {"title", "Was genau?", "What exactly?"},
};

// By the capability, when it lacks its recipient, or whom it asks about.
constexpr Phrase kRecipients[] = {
    {"mail.compose", "Wem soll ich schreiben?", "Who should I send it to?"},
    {"mail.forward", "An wen soll ich sie weiterleiten?", "Who should I send it to?"},
    {"message.default", "Wen meinst du?", "Who do you mean?"},
    {"message.mark_read", "Von wem?", "From whom?"},
    {"message.react", "Auf wessen Nachricht?", "Whose message?"},
    {"message.send", "Wem soll ich schreiben?", "Who should I send it to?"},
    {"message.summarize", "Von wem?", "From whom?"},
    {"message.unlink", "Wen meinst du?", "Who do you mean?"},
    {"query.messages", "Von wem?", "From whom?"},
    {"query.todos", "Wen meinst du?", "Who do you mean?"},
};

// As they are named. Open to-dos come with the day by which they are due: "Brot kaufen|2026-03-12".
std::vector<std::string> Names(std::string_view capability, std::span<const std::string> candidates) {
  std::vector<std::string> names(candidates.begin(), candidates.end());
  if (capability == "todo.complete") {
    for (std::string& name : names) name.resize(std::min(name.find('|'), name.size()));
  }
  return names;
}

}  // namespace

std::string Question(const Grammar& grammar, std::string_view capability, std::span<const std::string> missing,
                     std::span<const std::string> candidates) {
  const std::string_view slot = missing.empty() ? "" : std::string_view(missing.front());
  const std::vector<std::string> names = Names(capability, candidates);
  if (capability.starts_with("clock.")) {
    if (names.size() > 1) {
      const std::string_view which = names.front().starts_with("Erinnerung") ? "Welche" : "Welchen";
      return grammar.Say("{1} meinst du: {0}?", "Which one: {}?", grammar.Or(names), which);
    }
    if (std::string asked = grammar.Find(kClockSlots, slot); !asked.empty()) return asked;
  }
  // One alone is a name that was nearly understood; it answers who or which device is missing, and nothing else.
  constexpr std::string_view kNamed[] = {"area", "invite", "person", "target"};
  const bool may_fill = std::ranges::all_of(missing, [&](std::string_view each) { return Contains(kNamed, each); });
  if (names.size() > 1 || (names.size() == 1 && may_fill)) {
    constexpr size_t kMost = 3;
    const std::span<const std::string> first(names.begin(), std::min(names.size(), kMost));
    return grammar.Say("Meinst du {}?", "Do you mean {}?", grammar.Or(first));
  }
  std::string asked = slot == "person" ? grammar.Find(kRecipients, capability) : "";
  if (asked.empty()) asked = grammar.Find(kSlots, slot);
  return asked.empty() ? grammar.Say("Wie meinst du das?", "What do you mean?") : asked;
}

}  // namespace kesp::lang::speech
