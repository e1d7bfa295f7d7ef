/*
 * Turns the home's data into pieces of a prompt: the slots of a capability, the time of a request,
 * and the list of messages. The functions keep no state and leave their inputs as they are.
 * SlotsLine builds on OfferedSlots, so a slot hidden there is hidden from the text, too.
 */
#include "models/house.h"

#include <utility>

#include "base/text.h"

namespace kesp::models {

std::vector<capability::Slot> OfferedSlots(const capability::Capability& capability) {
  std::vector<capability::Slot> slots = capability.slots;
  // The other slots keep their order, which is also the order in the prompt.
  std::erase_if(slots, [](const capability::Slot& slot) { return slot.name == "refers_to" || slot.name == "body"; });
  return slots;
}

std::string SlotsLine(const capability::Capability& capability) {
  std::vector<std::string> slots;
  for (const capability::Slot& slot : OfferedSlots(capability)) {
    // The reference holds only until the next emplace_back, which may move the strings.
    std::string& line = slots.emplace_back(slot.name);
    // The separator closes one quote and opens the next, and the format adds the outer pair: timer
    // and alarm become `: "timer" | "alarm"`.
    if (!slot.choices.empty()) line += Format(": \"{}\"", text::Join(slot.choices, "\" | \""));
  }
  return text::Join(slots, ", ");
}

std::string Moment(const core::Request& request, const Zone& zone, const Prompts& days, std::string_view between) {
  const CivilSecond now = request.recorded_at.In(zone).Reading();
  // cctz counts weekdays from Monday as 0, as the table does.
  const std::string_view weekday = days.weekdays[static_cast<size_t>(cctz::get_weekday(CivilDay(now)))];
  // CivilMinute drops the seconds. 08:05 UTC on 2026-12-25, read in Berlin with a space between,
  // gives "Friday 2026-12-25 09:05".
  return Format("{}{}{}", weekday, between, ToText(CivilMinute(now)));
}

std::vector<Message> Conversation(std::string system, std::span<const core::Turn> history, std::string question) {
  std::vector<Message> messages = {{"system", std::move(system)}};
  for (const core::Turn& turn : history) {
    // The turn goes as a whole, also when only its question is empty, so that user and assistant
    // keep alternating.
    if (turn.question.empty() || turn.answer.empty()) continue;
    messages.push_back({"user", turn.question});
    messages.push_back({"assistant", turn.answer});
  }
  messages.push_back({"user", std::move(question)});
  return messages;
}

}  // namespace kesp::models
