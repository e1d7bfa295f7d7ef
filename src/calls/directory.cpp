/*
 * Turns what the people directory resolves for a name into contacts. Search goes through Find,
 * which resolves the name, lets Meant decide between a person and their company, and builds each
 * contact with ContactOf; Get takes the short way from an id to ContactOf. No results are kept
 * here between calls.
 */
#include "calls/directory.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "calls/callee.h"
#include "core/request.h"

namespace kesp::calls {

Result<std::vector<Contact>> Directory::Search(const Context& ctx, const Query& query) {
  std::vector<Contact> contacts = Find(ctx, query);
  // The whole name goes first, so a name that really ends in "s", such as "Jonas", is not cut if
  // it is found. The check also keeps size() - 1 below from wrapping on an empty name.
  if (!contacts.empty() || !query.name.ends_with('s')) return contacts;
  contacts = Find(ctx, {query.name.substr(0, query.name.size() - 1), query.company});  // "Mamas Handy"
  // A shortened name is a guess: it counts if it leads to exactly one contact without doubt, and
  // even that one is then marked.
  if (contacts.size() != 1 || contacts[0].doubtful) return {};
  contacts[0].doubtful = true;
  return contacts;
}

std::vector<Contact> Directory::Find(const Context& ctx, const Query& query) const {
  const auto* const request = ctx.Get<core::Request>();
  const std::string_view speaker = request != nullptr ? request->speaker : std::string_view();
  const auto resolve = [&](std::string_view kind) { return people_.Resolve(query.name, kind, {.speaker = speaker}); };
  const people::Resolution found = resolve(query.company ? people::kind::kCompany : people::kind::kPerson);
  const bool is_ambiguous = found.certainty == core::certainty::kAmbiguous;
  std::vector<const people::Entity*> meant;
  for (const people::Candidate& candidate : found.candidates) {
    // If the name is ambiguous, every candidate but the speaker stays; otherwise just the entity
    // that was settled on, even if it is the speaker.
    const bool may_be_meant = is_ambiguous ? candidate.entity->id != speaker : candidate.entity == found.entity;
    if (!may_be_meant) continue;
    const people::Entity& entity = Meant(candidate);
    // Two people found through the same company both lead to that company, which is to be offered
    // once.
    if (!Contains(meant, &entity)) meant.push_back(&entity);
  }

  std::vector<Contact> contacts;
  for (const people::Entity* const entity : meant) contacts.push_back(ContactOf(*entity));
  // Of several people who work there, one company may be left: then only its own name counts.
  if (is_ambiguous && contacts.size() == 1) {
    // Resolves the name again for the kind of what is left, so that a company is no longer in
    // doubt merely because several people work there.
    contacts[0].doubtful = resolve(meant[0]->kind).certainty == core::certainty::kAmbiguous;
  }
  return contacts;
}

Result<Contact> Directory::Get(const Context&, std::string_view id) {
  const people::Entity* const entity = people_.Get(id);
  if (entity == nullptr) return Error(Format("directory: {} not found", id));
  return ContactOf(*entity);
}

// The company takes the place of a person who was found through it, provided that one of its
// numbers is not empty after CleanNumber. Otherwise the person stays.
const people::Entity& Directory::Meant(const people::Candidate& candidate) const {
  const people::Entity& entity = *candidate.entity;
  const bool was_named = candidate.stage != people::Stage::kCompanyContact;
  const people::Entity* const company = was_named ? nullptr : people_.Get(entity.company);
  const bool can_be_called = company != nullptr && std::ranges::any_of(company->phones, [](const people::Phone& phone) {
                               return !CleanNumber(phone.number).empty();
                             });
  return can_be_called ? *company : entity;
}

Contact Directory::ContactOf(const people::Entity& entity) const {
  Contact contact = {
      .source = Name(), .id = entity.id, .name = entity.name, .company = entity.kind == people::kind::kCompany};
  if (const people::Entity* const company = people_.Get(entity.company)) contact.org = company->name;
  for (const auto& [label, number, preferred] : entity.phones) contact.numbers.push_back({label, number, preferred});
  return contact;
}

}  // namespace kesp::calls
