// The directory, asked for whoever a request names.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/ports/person_resolver.h"
#include "people/directory.h"

namespace kesp::wire {

class People final : public core::PersonResolver {
 public:
  explicit People(const people::Directory& directory) : directory_(directory) {}

  // The name of the one with this id; empty for nobody.
  std::string NameOf(std::string_view id) const;

  std::vector<std::string> Names() const override;
  core::PersonValue Resolve(std::string_view name, core::PersonPurpose purpose, std::string_view speaker,
                            std::span<const std::string> recent) const override;

 private:
  const people::Directory& directory_;
};

}  // namespace kesp::wire
