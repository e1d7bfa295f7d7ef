// The words of home control, and what short phrases say with them.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kesp::home {

// What a colour word stands for: a coloured light, or a white one of some temperature.
struct Color {
  std::optional<std::array<int, 3>> rgb;  // 0 to 255 each
  int kelvin = 0;                         // 0 for a coloured light

  bool operator==(const Color&) const = default;
};

// A language writes its words as they are spoken. The questions below are for a merged vocabulary, and any thread may
// ask them at any time.
struct Vocabulary {
  using Words = std::vector<std::string>;

  Words generic;                               // lights of any kind: "licht"
  Words all;                                   // "alle", "ganze"
  Words any;                                   // of those, what is content with one: "any"
  std::map<std::string, std::string> plurals;  // of devices, and their singular
  Words fillers;                               // "das", "im", "bitte"
  Words device_nouns;                          // a compound that ends in one is a device too
  Words light_nouns;                           // mark a device as a light by its name
  Words dark_nouns;                            // likewise, as what gives no light: "heizung", "musik"
  std::map<std::string, Color> colors;
  std::map<std::string, int> numbers;  // "halb" is 50
  Words percent;
  Words kelvin;
  Words brighter;
  Words darker;
  std::map<std::string, Words> floor_words;       // others for the same floor
  std::map<std::string, std::string> properties;  // "warm" asks for the "temperature", "feucht" for the "humidity"
  Words mode_suffixes;                            // may be left out of a scene's name
  Words on;
  Words off;
  Words pronouns;                           // for the devices of the request before
  std::map<std::string, Words> room_words;  // by the kind of room, which all languages name alike: "bath"
  Words everywhere;
  Words here;           // the room from which it is asked
  Words lamp_kinds;     // name no place in front of a generic word: "floor lamp"
  Words ceiling_words;  // mark a light as a room's main light
  Words helper_words;   // mark a switch as no lamp
  Words possessives;
  std::map<std::string, std::string> opening_nouns;  // "window", "door" or "gate"
  Words anything;                                    // in "ist irgendwas offen"
  Words open;
  Words closed;
  Words front_door;

  // The colour that the phrase names, also "2700 Kelvin".
  std::optional<Color> ColorOf(std::string_view phrase) const;

  // The one number of the phrase, if all else in it are fillers and words for percent. It may lie beyond 0 to 100.
  std::optional<int> PercentOf(std::string_view phrase) const;

  // 1 for brighter, -1 for darker, 0 for neither.
  int ChangeOf(std::string_view phrase) const;

  // "on", "off" or empty.
  std::string_view StateOf(std::string_view phrase) const;

  // "temperature", "humidity" or empty.
  std::string_view PropertyOf(std::string_view phrase) const;

  // A normalized phrase without the fillers that it begins with.
  std::string WithoutFillers(std::string_view phrase) const;

  bool IsDeviceNoun(std::string_view phrase) const;
  bool IsDarkNoun(std::string_view phrase) const;

  // The noun for a door, window or gate that the word is or, as a compound, ends in: "fenster" of "Badfenster". With
  // its kind; null for none. A ventilator is no gate.
  const std::pair<const std::string, std::string>* OpeningNounOf(std::string_view word) const;
  bool IsOpeningNoun(std::string_view word) const { return OpeningNounOf(word) != nullptr; }

  bool IsAnything(std::string_view phrase) const;

  // Whether the word stands for a kind of room or the whole home: "garage", "haus".
  bool IsPlaceWord(std::string_view word) const;

  // Whether percent are spoken of, as a sign or a word.
  bool HasPercent(std::string_view phrase) const;
};

// All words in normalized form (people/phonetic.h) but those for rooms, which people read; those of earlier languages
// first. Where two languages have one word
// with a single meaning each, the last one's holds.
Vocabulary Merge(std::span<const Vocabulary> languages);

}  // namespace kesp::home
