// The people directory as a source of contacts.
#pragma once

#include "calls/contacts.h"
#include "people/directory.h"

namespace kesp::calls {

class Directory final : public ContactSource {
 public:
  // The directory outlives this object.
  explicit Directory(const people::Directory& people) : people_(people) {}

  std::string Name() const override { return "directory"; }

  // A company that was named goes before whoever works there, if it has a number.
  Result<std::vector<Contact>> Search(const Context& ctx, const Query& query) override;
  Result<Contact> Get(const Context& ctx, std::string_view id) override;

 private:
  std::vector<Contact> Find(const Context& ctx, const Query& query) const;
  const people::Entity& Meant(const people::Candidate& candidate) const;
  Contact ContactOf(const people::Entity& entity) const;

  const people::Directory& people_;
};

}  // namespace kesp::calls
