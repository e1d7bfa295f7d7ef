// Cities whose time is asked for, and where a question names one: "Wie spät ist es in Tokio?" Any thread may call these
// at any time.
#pragma once

#include <string_view>

namespace kesp::facts {

struct City {
  std::string_view zone;  // its name in the IANA database
  std::string_view german;
  std::string_view english;

  std::string_view Name(std::string_view language) const;
};

// The city of this name, in either language; null for one that is not known.
const City* Lookup(std::string_view place);

// The place at the end of a question, known or not: "New York" of "What time is it in New York right now?". Empty when
// it names none. Like that of FollowUp, it is a part of the text.
std::string_view PlaceIn(std::string_view question);

// The place in a short question that follows another: "Und in Tokio?", "What about Paris?". Empty for all else.
std::string_view FollowUp(std::string_view utterance);

}  // namespace kesp::facts
