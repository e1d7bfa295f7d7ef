/*
 * Turns the names said in an invitation into ids of people who can get mail. Invite looks the
 * names up one by one and stops at the first that is not settled, which AskFor either asks about
 * or puts in the inbox. The others wait in a slot of the command, and Invite starts again with
 * them once the answer is there.
 */
#include "pipeline/calendar/guests.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::pipeline {
namespace {

// The slot for those who were found while one is asked about.
constexpr char kFound[] = "invited";

// "Anna, Ben und Carla"
std::vector<std::string> Names(std::string_view said) {
  constexpr std::string_view kAnd[] = {"and", "sowie", "und"};
  std::vector<std::string> names;
  for (const std::string_view part : text::Split(said, ",")) {
    // A comma or an "und" begins a new name, other words are joined: "Peter Alt und Ben" gives
    // "Peter Alt" and "Ben".
    names.emplace_back();
    for (const std::string_view word : text::Words(part)) {
      if (Contains(kAnd, text::Lower(word))) {
        names.emplace_back();
      } else {
        names.back() += Format("{}{}", names.back().empty() ? "" : " ", word);
      }
    }
  }
  // ", und" leaves an empty name between its two separators.
  std::erase(names, "");
  return names;
}

bool HasMail(const core::PersonValue& person) {
  return Contains(person.channels, "mail") || Contains(person.channels, "email");
}

Reply AskFor(Command command, const std::string& name, const core::PersonValue& person,
             const std::vector<std::string>& others) {
  command.action.params.Set("invite", person.name.empty() ? name : person.name);
  command.action.params.Set("why", "invitee");
  command.action.rules.emplace_back("CAL7");
  command.action.reason = "CAL7: no sure invitee with an e-mail address: " + name;
  // A person who is known for sure but lacks an id or a mail address is not a matter of choice, so
  // no question is asked.
  if (person.certainty == core::certainty::kSure) return End(command, core::status::kInbox);
  command.intent.spans[kFound] = text::Join(others, ", ");
  return Ask(command, {.slot = "invite", .choices = person.candidates});
}

}  // namespace

std::optional<Reply> Invite(Command& command, const Road& road) {
  // Those kept come first, the answer last: "Anna, Peter" and then "Carla". All are looked up
  // again, as only names are kept.
  std::vector<std::string> names = Names(command.Said(kFound));
  for (std::string& name : Names(command.Said("invite"))) names.push_back(std::move(name));
  json::Array ids;
  std::vector<std::string> invited;
  for (size_t i = 0; i < names.size(); ++i) {
    const core::PersonValue person = road.Person(command, names[i], core::PersonPurpose::kMessage);
    if (person.certainty != core::certainty::kSure || person.id.empty() || !HasMail(person)) {
      const std::string name = names[i];
      // Of Anna, Wibbi and Peter, Wibbi is taken out and "Anna, Peter" is kept, including Peter,
      // who was not looked up yet.
      names.erase(names.begin() + static_cast<std::ptrdiff_t>(i));
      return AskFor(command, name, person, names);
    }
    ids.emplace_back(person.id);
    invited.push_back(person.name.empty() ? names[i] : person.name);
  }
  // Replaces the words by ids only when everyone is settled.
  command.action.params.Set("invite", std::move(ids));
  command.action.params.Set("invited", text::Join(invited, ", "));
  return std::nullopt;
}

}  // namespace kesp::pipeline
