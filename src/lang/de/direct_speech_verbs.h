// German verbs as they stand at the end of a clause: "komme", "abholt", "einkaufen".
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace kesp::lang::de {

// Whom a form can follow.
enum Subject : unsigned { kIch = 1, kEr = 2, kWir = 4 };

struct Verb {
  std::string prefix;       // "ab" of "abholt"; it leaves the verb and stands last in a sentence
  std::string finite;       // "holt"
  std::string second;       // "holst"; empty when nobody would ask with it
  unsigned subjects = 0;    // any of Subject
  bool infinitive = false;  // may be one, as "holen"
  bool participle = false;  // may be one, as "bestellt"
  bool helper = false;      // may follow either: "holen will", "einkaufen gehe", "bestellt ist"
};

// Nothing for what is no form of a verb that is known here. Any thread may ask at any time.
std::optional<Verb> FindVerb(std::string_view word);

}  // namespace kesp::lang::de
