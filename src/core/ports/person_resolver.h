// Whom a spoken name means.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/grades.h"
#include "core/question.h"

namespace kesp::core {

// Why a person is looked up: for a to-do or reminder, for a message or a call to them, or for anything else.
enum class PersonPurpose { kMention, kAssign, kMessage };

struct PersonValue {
  std::string id;  // in the directory; empty when nobody was found
  std::string name;
  std::string person_class;  // the relation to the user, such as "self", "team", "private_trusted"
  Certainty certainty;
  std::string stage;                  // of the match
  std::vector<Choice> candidates;     // who else may be meant, best first, by name and id; none when it is sure
  std::string reason;                 // why it is not sure
  std::vector<std::string> channels;  // through which the person can be reached
};

class PersonResolver {
 public:
  virtual ~PersonResolver() = default;

  // The names and aliases of all people in the directory.
  virtual std::vector<std::string> Names() const = 0;

  // `name` may also be an id of the directory, which is then sure. Relation words and "me" depend on `speaker`;
  // `recent` are the ids of people spoken of lately, which a pronoun can mean. Both may be called from many requests at
  // once.
  virtual PersonValue Resolve(std::string_view name, PersonPurpose purpose, std::string_view speaker,
                              std::span<const std::string> recent) const = 0;
};

}  // namespace kesp::core
